/** Books a payment, a charge or a discount for a coaching student, and lists the transactions behind the balance. */
import { commonCodes } from '../../../../contract/codes.ts';
import './fees.css';
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import { type PayMode, payMode, payModeNames } from '../../../../contract/payment-modes.ts';
import { money, text } from '../../../../contract/rules.ts';
import { type AccountBooking, accountService, counterService, signedDue } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateBlock } from '../../../kit/dateblock.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { splitName } from '../../../kit/people.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { payerCard } from './payer.ts';
import { moneyDay, sumProblem, wayOfPaying } from './way-of-paying.ts';

const server = serviceOf(accountService);
const counter = serviceOf(counterService);

interface StudentWithBalance {
  name: string;
  /** The student's opaque id. */
  key: string;
  /** The phone numbers, separated by commas. */
  phones: string;
  balance: string;
}
/** The batch for which the money is booked. */
interface Batch {
  id: string;
  classId: string;
  name: string;
}
type Transaction = AccountBooking & { id: number };

/** The balance of a student, with the transactions that make it up. */
function createBalance({ key: student, name, balance }: StudentWithBalance, { classId }: Batch) {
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
    const { note, mode, type, day, receipt } = transaction;
    const title = note || 'Paid';
    const cancelButton = html`<button type="button" class="quiet" aria-label="Cancel ${title}"
      @click=${() => cancel(transaction)}>Cancel</button>`;
    return recordRow({
      title,
      note: [payModeNames[mode as PayMode], type === 'credit' ? 'Credit' : 'Debit'].filter(Boolean).join(', '),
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
    view,
  };
}

export function bookFee(student: StudentWithBalance, batch: Batch) {
  const { key, name, phones } = student;
  const balance = createBalance(student, batch);
  const form = createForm([
    {
      name: 'type',
      label: 'Type',
      kind: 'choice',
      initialValue: 'payment',
      options: optionsFromLabels({ payment: 'Paid', charge: 'Charged', discount: 'Discount' }),
      oldDraftValues: { P: 'payment', D: 'charge', C: 'discount' },
      onChange: propose,
    },
    {
      ...wayOfPaying,
      // As in the ledger, a demand draft is called "DD" here.
      options: wayOfPaying.options.map(option =>
        option.value === payMode.demandDraft ? { ...option, label: 'DD' } : option,
      ),
      isShown: ({ type }) => type === 'payment',
    },
    { ...moneyDay, initialValue: schoolDay },
    { name: 'amount', label: 'Amount', kind: 'amount', rule: money(1, 12), check: sumProblem },
    { name: 'note', label: 'Remark', rule: text(0, 50) },
  ]);
  /** The amount that the form has filled in by itself. */
  let proposed = '';
  /** Fills in the balance as the amount of a payment, unless the person has typed another amount. */
  function propose() {
    const { type, amount: typed } = form.values;
    if (typed !== proposed) return;
    proposed = type === 'payment' ? balance.toPay() : '';
    form.fill({ amount: proposed });
  }
  /** Shows the new balance after a refused booking, and the transactions, which include what was booked meanwhile. */
  function showNewBalance(owed: string) {
    balance.state.isListed = true;
    balance.takeBalance(owed);
    if (form.values.type !== 'payment') return;
    // The amount was meant for the old balance, so `propose` may replace it.
    proposed = form.values.amount;
    propose();
  }

  const entryScreen = formScreen({
    title: 'Receive Fee',
    cssClass: 'fees',
    form,
    async save({ type, mode, day, amount: typed, note }) {
      const call = server.book({
        type,
        day,
        note,
        student: key,
        seen: balance.basis(),
        // A charge or a discount has no way of paying, but the call has to name one.
        mode: mode || wayOfPaying.initialValue,
        amount: Number(typed),
        batch: batch.id,
        classId: batch.classId,
        phone: phones.split(',')[0],
        first: splitName(name).first,
      });
      const saved = await ask(call, {
        successText: 'Transaction Completed Successfully',
        onErrorCode: {
          [commonCodes.withReason]({ reason, owed }) {
            say(String(reason));
            if (owed) showNewBalance(String(owed));
          },
        },
      });
      if (!saved) return false;
      // After the save the form is empty, so no amount is proposed any more.
      proposed = '';
      balance.takeBalance(saved.owed);
      return true;
    },
    belowFields: balance.view,
  });
  form.openDraft(`booking ${key}`);
  propose();
  const payer = { name, placeLabel: batch.name };
  go({
    ...entryScreen,
    refresh: balance.readBalance,
    view: () => html`${payerCard(payer, { label: 'Balance', figure: balance.state.current })}${entryScreen.view()}`,
  });
}
