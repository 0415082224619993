/** Earnings ("C") and expenses ("D") of a branch. */
import { adds, does, reads, service, takesBack } from '../service.ts';

const sees = ['earnings', 'expenses', 'finance'] as const;
/** `status`: "A" active, "C" cancelled; `mode`: a payment mode, or "X" for all; both days belong to the range. */
const query = '$bid type status mode from to $otype';

export const ledgerService = service('dwrCoachingOVService', {
  /** One row for each mode and for what was cancelled of it, whatever `status` and `mode` ask for. */
  totals: reads('getLdgrTransCount', sees, query, { totals: 'schRes: mode amount cancelled:yes count#' }),
  /** `fixed`: it can't be cancelled here. */
  bookings: reads('getLdgrTransList', sees, `${query} direction anchor`, {
    rows: 'schRes: id note mode amount cancelled:yes day fixed:yes?',
  }),
  cancelBooking: takesBack('cnclTran', sees, 'id:booking $otype'),
  addBooking: adds(
    'addLdgrTrans',
    'addBooking',
    'mode:mode day:day amount:paise note:text50 type:C|D $bid $otype $eovid',
  ),

  /** Sends the password that a deletion asks for. */
  sendDeletionCode: does('addOtp', 'finance', '$eovid $bid $otype'),
  /** Both days are "0" for everything. */
  deleteBookings: takesBack('delBranchTrans', 'finance', '$eovid $bid code from to $otype'),
});
