/** The earnings and expenses of a branch. */
import { pageParams } from '../pages.ts';
import { adds, does, reads, service, takesBack } from '../service.ts';

const sees = ['earnings', 'expenses', 'finance'] as const;
const type = 'type:earning-C|expense-D' as const;
/** `mode`: a way of paying, or `anyMode`; both days belong to the range. */
const query = `$bid ${type} status:active-A|cancelled-C mode from to $otype` as const;
export const anyMode = 'X';
/** In the place of both days of `deleteBookings`. */
export const everyDay = '0';

export const ledgerService = service('dwrCoachingOVService', {
  /** One row for each mode and for what was cancelled of it, whatever `status` and `mode` ask for. */
  totals: reads('getLdgrTransCount', sees, query, { totals: 'schRes: mode amount cancelled:yes count#' }),
  /** `fixed`: it can't be cancelled here. */
  bookings: reads('getLdgrTransList', sees, `${query} ${pageParams}`, {
    rows: 'schRes: id note mode amount cancelled:yes day fixed:yes?',
  }),
  cancelBooking: takesBack('cnclTran', sees, 'booking:booking $otype'),
  addBooking: adds(
    'addLdgrTrans',
    'addBooking',
    `mode:mode day:day amount:paise note:text50 ${type} $bid $otype $eovid`,
  ),

  /** Sends the password that a deletion asks for. */
  sendDeletionCode: does('addOtp', 'finance', '$eovid $bid $otype'),
  deleteBookings: takesBack('delBranchTrans', 'finance', '$eovid $bid code from to $otype'),
});
