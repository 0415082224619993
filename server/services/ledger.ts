/** The service of the ledger. */
import { activityCodes } from '../../contract/codes.ts';
import { isDay } from '../../contract/dates.ts';
import { rupees } from '../../contract/money.ts';
import { everyDay, ledgerService } from '../../contract/services/ledger.ts';
import { sendConfirmation, tryConfirmation, useConfirmation } from '../domain/confirmation.ts';
import { book, cancelBooking, deleteBookings, ledgerPage, ledgerSums, refusalOfDay } from '../domain/ledger.ts';
import { cancelReceipt } from '../domain/receipts.ts';
import { codeNotSent, invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

/** What the one-time password is for. Its SMS says: "123456 is the password to delete transaction records." */
const deletion = 'delete transaction records';
const askedTooSoon = refuse('Please wait half a minute, then ask for another password.');

serve(ledgerService, {
  totals: (caller, query) => ({
    totals: ledgerSums(caller, query).map(sum => ({ ...sum, amount: rupees(sum.amount) })),
  }),

  bookings: (caller, query) => ({
    rows: ledgerPage(caller, query).map(({ amount, fixed, ...booking }) => ({
      ...booking,
      amount: rupees(amount),
      // This column stays empty for bookings that can be cancelled.
      fixed: fixed ? true : null,
    })),
  }),

  cancelBooking(_, { booking }) {
    if (booking.cancelled) return {};
    if (booking.fixed) return notAllowed;
    if (booking.receipt) {
      // `cancelReceipt` also cancels the booking, and tells the student.
      const obstacle = cancelReceipt({ id: booking.receipt });
      return obstacle ? notAllowed : {};
    }
    cancelBooking(booking);
    return {};
  },

  addBooking(caller, { mode, day, amount, note, type }) {
    const refusal = refusalOfDay(caller, day);
    if (refusal) return refusal;
    book(caller, { type, day, mode, amount, note });
    return {};
  },

  async sendDeletionCode(caller) {
    const outcome = await sendConfirmation(caller, deletion, caller.phone);
    if (outcome === 'unsent') return codeNotSent;
    return outcome === 'ready' ? {} : askedTooSoon;
  },

  async deleteBookings(caller, { code, from, to }) {
    const deletesAll = from === everyDay && to === everyDay;
    if (!deletesAll && !(isDay(from) && isDay(to))) return invalid;
    if (from > to) return { errorCode: activityCodes.endsTooSoon };
    // `codeHash` is undefined when the code is wrong.
    const codeHash = await tryConfirmation(caller, deletion, code);
    return () => {
      if (!codeHash || !useConfirmation(caller, deletion, codeHash)) return { errorCode: activityCodes.wrongOtp };
      deleteBookings(caller, deletesAll ? undefined : { from, to });
      return {};
    };
  },
});
