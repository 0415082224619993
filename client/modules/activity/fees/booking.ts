/** Books a payment, a charge or a discount against the balance of a coaching student, and shows what made it up. */
import './fees.css';
import { html } from 'lit-html';
import { type PayMode, payModes } from '../../../../contract/modes.ts';
import { paise, rupees, signedPaise } from '../../../../contract/money.ts';
import type { Reply } from '../../../../contract/service.ts';
import { accountService } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateBlock } from '../../../kit/dateblock.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { splitName } from '../../../kit/people.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go } from '../../../kit/screens.ts';
import { refreshInstitute } from '../institute.ts';
import type { Place } from '../people/places.ts';
import { isSum, wayOfPaying } from './way-of-paying.ts';

const server = serviceOf(accountService);

interface Owing {
  name: string;
  /** The opaque id. */
  student: string;
  phones: string;
  balance: string;
}
let owing: Owing;
let place: Place;
let changed: (balance: string) => void;

const form = createForm([
  {
    name: 'type',
    label: 'Type',
    kind: 'choice',
    start: 'P',
    options: [
      { value: 'P', label: 'Paid' },
      { value: 'D', label: 'Charged' },
      { value: 'C', label: 'Discount' },
    ],
  },
  {
    ...wayOfPaying,
    options: wayOfPaying.options.map(one => (one.value === 'D' ? { ...one, label: 'DD' } : one)),
    when: ({ type }) => type === 'P',
  },
  { name: 'day', label: 'Date', kind: 'date', rule: 'O_X_X_10_10', start: schoolDay },
  { name: 'amount', label: 'Amount', kind: 'amount', rule: 'O_1._X_1_12' },
  { name: 'note', label: 'Remark', rule: 'O_X_X_0_50' },
]);

type Line = Reply<(typeof accountService)['methods']['getUnbldTrans']['reply']>['schRes'][number] & { id: number };
const lines = createRecords<Line>();
const state = store({ listed: false });
const showLines = () => {
  state.listed = true;
  return lines.load(async () => {
    const reply = await ask(server.getUnbldTrans({ student: owing.student }), { cover: true });
    return reply?.schRes.map((line, id) => ({ ...line, id }));
  });
};
const lineRow = (line: Line) =>
  recordRow({
    title: line.note || 'Paid',
    note: [payModes[line.mode as PayMode], line.type === 'C' ? 'Credit' : 'Debit'].filter(Boolean).join(', '),
    start: dateBlock(line.day),
    end: html`<b class="figure ${line.type === 'C' ? 'credit' : 'debit'}">${amount(line.amount)}</b>`,
  });

const booking = formScreen({
  title: 'Receive Fee',
  look: 'fees',
  form,
  async save({ type, mode, day, amount: typed, note }) {
    if (!isSum(typed)) return false;
    const sum = paise(typed) ?? 0;
    const { student, phones, name, balance } = owing;
    const call = server.addFees({
      ...{ type, day, note, student, mode: mode || wayOfPaying.start, amount: Number(typed) },
      ...{ place: place.id, classId: place.classId, phone: phones.split(',')[0], first: splitName(name).first },
    });
    if (!(await ask(call, { cover: true, done: 'Transaction Completed Successfully' }))) return false;
    owing = { ...owing, balance: rupees(signedPaise(balance) + (type === 'D' ? sum : -sum)) };
    changed(owing.balance);
    void refreshInstitute();
    if (state.listed) void showLines();
    return true;
  },
  more: () => html`
    ${
      state.listed
        ? lines.view(lineRow, { label: 'Transactions', none: { text: 'No transactions yet' } })
        : html`<button type="button" class="quiet" @click=${showLines}>Show Transactions</button>`
    }`,
});

/** `then` gets the balance after each booking. */
export function bookFee(student: Owing, of: Place, then: typeof changed) {
  [owing, place, changed] = [student, of, then];
  state.listed = false;
  form.reset();
  form.fill({ amount: student.balance });
  go(booking);
}
