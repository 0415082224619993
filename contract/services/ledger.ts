/** The earnings and expenses of a branch. */
import { pageParams } from '../pages.ts';
import { adds, does, reads, service, takesBack } from '../service.ts';

/** One of these rights is enough to open the ledger and to cancel bookings. */
const ledgerRights = ['earnings', 'expenses', 'finance'] as const;
const type = 'type:earning-C|expense-D' as const;
/** `mode` is a way of paying, or `anyMode`. The days `from` and `to` are included. */
const query = `$bid ${type} status:active-A|cancelled-C mode from to $otype` as const;
export const anyMode = 'X';
/** Sent as `from` and `to` to delete the bookings of all days. */
export const everyDay = '0';

export const ledgerService = service('dwrCoachingOVService', {
  /** Two sums for each way of paying: active and cancelled bookings. `status` and `mode` are ignored here. */
  totals: reads('getLdgrTransCount', ledgerRights, query, { totals: 'schRes: mode amount cancelled:yes count#' }),
  /** A booking that is `fixed` can't be cancelled in the ledger. */
  bookings: reads('getLdgrTransList', ledgerRights, `${query} ${pageParams}`, {
    rows: 'schRes: id note mode amount cancelled:yes day fixed:yes?',
  }),
  cancelBooking: takesBack('cnclTran', ledgerRights, 'booking:booking $otype'),
  addBooking: adds(
    'addLdgrTrans',
    'addBooking',
    `mode:mode day:day amount:paise note:text50 ${type} $bid $otype $eovid`,
  ),

  /** Sends the one-time password that `deleteBookings` needs as its `code`. */
  sendDeletionCode: does('addOtp', 'finance', '$eovid $bid $otype'),
  deleteBookings: takesBack('delBranchTrans', 'finance', '$eovid $bid code from to $otype'),
});
