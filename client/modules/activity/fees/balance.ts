/** The balance of a coaching student, with the transactions behind it. */
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import { type PayMode, payModeNames } from '../../../../contract/payment-modes.ts';
import { type AccountBooking, accountService, counterService, signedDue } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateBlock } from '../../../kit/dateblock.ts';
import { store } from '../../../kit/draw.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { askSure } from '../../../kit/screens.ts';

const server = serviceOf(accountService);
const counter = serviceOf(counterService);

export interface StudentWithBalance {
  name: string;
  /** The student's signed id. */
  key: string;
  /** The phone numbers, separated by commas. */
  phones: string;
  balance: string;
}
/** The batch for which the money is booked. */
export interface Batch {
  id: string;
  classId: string;
  name: string;
}
type Transaction = AccountBooking & { id: number };

export function createBalance({ key: student, name, balance }: StudentWithBalance, { classId }: Batch) {
  const state = store({ current: balance, isListed: false });
  /** The balance on which the next booking is based. The server refuses the booking if the balance has changed since. */
  let basis = balance;

  const transactions = createRecords<Transaction>();
  function loadTransactions() {
    state.isListed = true;
    return transactions.load(async () => {
      const reply = await ask(server.bookings({ student }), { coversPage: true });
      // The server sends no ids, but each row of the list needs one.
      return reply?.bookings.map((transaction, index) => ({ ...transaction, id: index }));
    });
  }
  /** Takes over the balance from the server's reply to a booking. The next booking is based on this balance. */
  function takeBalance(newer: string) {
    basis = newer;
    state.current = newer;
    if (state.isListed) void loadTransactions();
  }
  /**
   * Shows what is owed now, but leaves `basis` as it is. If the reply to a booking was lost and the person tries again,
   * the server therefore refuses the second attempt, and the money isn't booked twice.
   */
  async function readBalance() {
    const reply = await ask(counter.openFees({ student, classId }));
    if (!reply) return;
    // `reply.balance` is what earlier receipts left open. The fees that are on no receipt yet come on top.
    const due = reply.lines.reduce((sum, line) => sum + signedDue(line), 0);
    state.current = rupees(signedPaise(reply.balance) + due);
  }

  async function cancel({ receipt, amount: paid }: Transaction) {
    if (!(await askSure(`Cancel: ${amount(paid)} of ${name}`, { danger: true }))) return;
    const call = counter.cancelReceipt({ student, classId, receipt, paid, name });
    const reply = await ask(call, { successText: 'Receipt Cancelled Successfully' });
    if (reply) takeBalance(reply.owed);
  }
  function transactionRow(transaction: Transaction) {
    const { mode, type, day, receipt } = transaction;
    const title = transaction.note || 'Paid';
    const wayOfPaying = payModeNames[mode as PayMode];
    const cancelButton = html`<button type="button" class="quiet" aria-label="Cancel ${title}"
      @click=${() => cancel(transaction)}>Cancel</button>`;
    return recordRow({
      title,
      note: [wayOfPaying, type === 'credit' ? 'Credit' : 'Debit'].filter(Boolean).join(', '),
      beforeTitle: dateBlock(day),
      afterTitle: html`<b class="figure ${type}">${amount(transaction.amount)}</b>${receipt ? cancelButton : ''}`,
    });
  }
  function view() {
    if (!state.isListed)
      return html`<button type="button" class="quiet" @click=${loadTransactions}>Show Transactions</button>`;
    return transactions.view(transactionRow, { label: 'Transactions', whenEmpty: { text: 'No transactions yet' } });
  }

  return {
    state,
    basis: () => basis,
    /** The balance, or "0" for a student who has paid too much. */
    toPay: () => (state.current.startsWith('-') ? '0' : state.current),
    takeBalance,
    readBalance,
    loadTransactions,
    view,
  };
}
