/** Books a payment, a charge or a discount against the balance of a coaching student, and shows what made it up. */
import { commonCodes } from '../../../../contract/codes.ts';
import { labelled } from '../../../kit/select.ts';
import './fees.css';
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import { type PayMode, payModes } from '../../../../contract/payment-modes.ts';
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
import { payerCard } from './payer.ts';
import { moneyDay, sumProblem, wayOfPaying } from './way-of-paying.ts';

const server = serviceOf(accountService);
const counter = serviceOf(counterService);

export interface Owing {
  name: string;
  /** The opaque id. */
  student: string;
  phones: string;
  balance: string;
}
/** The batch that it is for. */
interface Batch {
  id: string;
  classId: string;
  name: string;
}
type Line = AccountBooking & { id: number };

export function bookFee({ student, name, phones, balance }: Owing, batch: Batch) {
  const state = store({ balance, listed: false });
  /** The balance on which an entry is based, which can be older: then the server refuses it. */
  let seen = balance;
  /** Whoever has paid too much owes nothing. */
  const owed = () => state.balance.replace(/^-.*/, '0');

  const form = createForm([
    {
      name: 'type',
      label: 'Type',
      kind: 'choice',
      start: 'P',
      options: labelled({ P: 'Paid', D: 'Charged', C: 'Discount' }),
      changed: propose,
    },
    {
      ...wayOfPaying,
      options: wayOfPaying.options.map(one => (one.value === 'D' ? { ...one, label: 'DD' } : one)),
      when: ({ type }) => type === 'P',
    },
    { ...moneyDay, start: schoolDay },
    { name: 'amount', label: 'Amount', kind: 'amount', rule: money(1, 12), check: sumProblem },
    { name: 'note', label: 'Remark', rule: text(0, 50) },
  ]);
  let proposed = '';
  /** What is owed is what is paid, most of the time; it is no sum to charge. What was typed stays. */
  function propose() {
    const { type, amount: typed } = form.values;
    if (typed !== proposed) return;
    proposed = type === 'P' ? owed() : '';
    form.fill({ amount: proposed });
  }

  const lines = createRecords<Line>();
  const showLines = () => {
    state.listed = true;
    return lines.load(async () => {
      const reply = await ask(server.bookings({ student }), { cover: true });
      return reply?.bookings.map((line, id) => ({ ...line, id }));
    });
  };
  /** The server alone works out what is owed. */
  function take(newer: string) {
    seen = newer;
    state.balance = newer;
    if (state.listed) void showLines();
  }

  /** Whoever books next hears of it first: the answer to this entry may have been lost. */
  async function readBalance() {
    const reply = await ask(counter.openFees({ student, class: batch.classId }));
    if (!reply) return;
    const due = reply.lines.reduce((sum, line) => sum + signedDue(line), 0);
    state.balance = rupees(signedPaise(reply.balance) + due);
  }

  async function cancel({ receipt, amount: paid }: Line) {
    if (!(await askSure(`Cancel: ${amount(paid)} of ${name}`, true))) return;
    const call = counter.cancelReceipt({ student, class: batch.classId, id: receipt, paid, name });
    const reply = await ask(call, { done: 'Receipt Cancelled Successfully' });
    if (reply) take(reply.owed);
  }
  const lineRow = (line: Line) => {
    const title = line.note || 'Paid';
    return recordRow({
      title,
      note: [payModes[line.mode as PayMode], line.type === 'credit' ? 'Credit' : 'Debit'].filter(Boolean).join(', '),
      start: dateBlock(line.day),
      end: html`<b class="figure ${line.type}">${amount(line.amount)}</b>${
        line.receipt
          ? html`<button type="button" class="quiet" aria-label="Cancel ${title}" @click=${() => cancel(line)}>Cancel</button>`
          : ''
      }`,
    });
  };

  const entry = formScreen({
    title: 'Receive Fee',
    look: 'fees',
    form,
    async save({ type, mode, day, amount: typed, note }) {
      const { id: place, classId } = batch;
      const call = server.book({
        type,
        day,
        note,
        student,
        seen,
        mode: mode || wayOfPaying.start,
        amount: Number(typed),
        place,
        classId,
        phone: phones.split(',')[0],
        first: splitName(name).first,
      });
      const saved = await ask(call, {
        done: 'Transaction Completed Successfully',
        codes: {
          [commonCodes.withReason]({ reason, owed: newer }) {
            say(String(reason));
            if (!newer) return;
            // What was booked meanwhile, here or by a colleague, stands among the transactions.
            state.listed = true;
            take(String(newer));
            if (type !== 'P') return;
            proposed = form.values.amount;
            propose();
          },
        },
      });
      if (!saved) return false;
      proposed = '';
      take(saved.owed);
      return true;
    },
    more: () => html`
      ${
        state.listed
          ? lines.view(lineRow, { label: 'Transactions', none: { text: 'No transactions yet' } })
          : html`<button type="button" class="quiet" @click=${showLines}>Show Transactions</button>`
      }`,
  });
  form.begin(`booking ${student}`);
  propose();
  go({
    ...entry,
    refresh: readBalance,
    view: () =>
      html`${payerCard({ name, where: batch.name }, { label: 'Balance', figure: state.balance })}${entry.view()}`,
  });
}
