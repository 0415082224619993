/** Takes money from a student at the counter, for the fees that are chosen and whatever was left open before. */
import './fees.css';
import { html } from 'lit-html';
import { type PayMode, payModes } from '../../../../contract/modes.ts';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import { counterService, type OpenFee } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { askSure, go, type Screen } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import { refreshStudent, type Student } from '../people/open-student.ts';
import { payerCard } from './payer.ts';
import { moneyDay } from './way-of-paying.ts';

const server = serviceOf(counterService);

type Line = OpenFee & {
  chosen: boolean;
};
const state = store({
  student: undefined as Student | undefined,
  /** What the receipts so far have left open, and the id under which the next one takes it over. */
  balance: '0',
  carried: '',
  lines: [] as Line[],
  banks: [] as { name: string }[],
});
const signed = ({ due, type }: Line) => (type === 'C' ? -1 : 1) * signedPaise(due);
const chosen = () => state.lines.filter(line => line.chosen);
const sum = () => chosen().reduce((total, line) => total + signed(line), 0);
const payable = () => signedPaise(state.balance) + sum();

/** What the receipt says of the money, by the way in which it is paid. */
const rule = 'O_A1_X_1_30';
const ways: [modes: PayMode[], label: string, rule: string][] = [
  [['B'], 'Receipt No.', ''],
  [['C'], 'Cheque No.', rule],
  [['D'], 'DD No.', rule],
  [['V'], 'Voucher No.', rule],
  [['O', 'P', 'N'], 'Transaction ID', rule],
];
/** The ledger of a coaching institute knows four of them. */
const order: PayMode[] = isSchool ? ['B', 'C', 'D', 'V', 'O', 'P', 'N'] : ['B', 'C', 'D', 'O'];
/** Another way of paying begins with its own details. */
const forgetDetails = (): void =>
  form.fill({ ...Object.fromEntries(ways.map(([[way]]) => [`reference${way}`, ''])), bank: '' });
const form = createForm([
  {
    name: 'paid',
    label: 'Paid Amount',
    kind: 'number',
    rule: 'O_1_X_1_7',
    placeholder: 'Enter amount here',
    check(paid) {
      if (!chosen().length) return 'No Component to save';
      return Number(paid) * 100 < payable() ? `Paid Amount cannot be less than ${rupees(payable())}` : undefined;
    },
  },
  moneyDay,
  {
    name: 'mode',
    label: 'Payment Mode',
    kind: 'select',
    start: 'B',
    options: order.map(value => ({ value, label: payModes[value] })),
    changed: forgetDetails,
  },
  ...ways.map(([modes, label, rule]) => ({
    name: `reference${modes[0]}`,
    label,
    rule,
    when: ({ mode }: Record<string, string>) => modes.includes(mode as PayMode),
  })),
  {
    name: 'bank',
    label: 'Bank Name',
    kind: 'select',
    options: () => optionsOf(state.banks, 'name'),
    when: ({ mode }) => mode === 'C' || mode === 'D',
    check: bank => (bank ? undefined : 'Please select Bank Name'),
  },
  {
    name: 'chequeDay',
    label: 'Cheque Date',
    kind: 'date',
    when: ({ mode }) => mode === 'C',
    check: day => (day ? undefined : 'Please select date'),
  },
]);
type Entry = ReturnType<typeof form.read>;

/** Whole rupees are taken: what is paid too much counts for the next time. */
const proposePaid = () => form.fill({ paid: String(Math.max(0, Math.ceil(payable() / 100))) });

async function receive(entry: Entry) {
  const { student, balance, carried } = state;
  const { key, name, classId } = student!;
  const lines = chosen();
  const before = signedPaise(balance);
  const { paid, mode, day, bank, chequeDay } = entry;
  const reference = ways.map(([[way]]) => (entry as Record<string, string>)[`reference${way}`]).find(Boolean);
  const saved = await ask(
    server.addReceipt(
      {
        names: [...lines.map(shownName), 'PBal'],
        days: [...lines.map(({ day }) => day), schoolDay()],
        amounts: [...lines.map(({ due }) => due), rupees(Math.abs(before))],
        total: rupees(sum()),
        types: [...lines.map(({ type }) => type), before < 0 ? 'N' : 'P'],
        student: key,
        lines: [...lines.map(({ key }) => key), carried],
        details: [reference, bank, chequeDay],
        class: classId,
        waived: [...lines.map(({ byHand }) => byHand || '0'), '0'],
        previous: balance,
        payable: rupees(payable()),
        ...{ name, sameName: name, paid, mode, day },
      },
      form,
    ),
    { done: texts.created },
  );
  // Also when it was refused: a colleague may have received the fees meanwhile.
  await refreshStudent();
  return saved;
}

async function remove(line: Line) {
  if (!(await askSure(`Delete: ${shownName(line)}, ${amount(line.due)}`, true))) return;
  const { key: student, name } = state.student!;
  const { id, due, type } = line;
  const call = server.deleteCharge({ id, student, amount: due, type, name });
  if (!(await ask(call))) return;
  state.lines = state.lines.filter(one => one !== line);
  proposePaid();
  await refreshStudent();
}

/** "Notebooks [3*50]" where there are several. */
const shownName = ({ name, quantity, amount }: Line) =>
  Number(quantity) > 1 ? `${name} [${quantity}*${rupees(signedPaise(amount) / Number(quantity))}]` : name;
/** What was settled in part stays. */
const isWhole = ({ amount, waived, due, byHand }: Line) =>
  signedPaise(amount) - signedPaise(waived) === signedPaise(due) + signedPaise(byHand);
function lineRow(line: Line) {
  const name = shownName(line);
  return html`<li class="row">
    <label class="text"><input type="checkbox" .checked=${line.chosen} @change=${() => {
      state.lines = state.lines.map(one => (one === line ? { ...one, chosen: !one.chosen } : one));
      proposePaid();
    }}><b>${name}</b><small>${dateText(line.day)}, ${line.type === 'C' ? 'Credit' : 'Debit'}</small></label>
    <b>${amount(line.due)}</b>
    ${
      isWhole(line)
        ? html`<button class="tool" aria-label="Delete ${name}" @click=${() => remove(line)}>${icon('bin')}</button>`
        : ''
    }</li>`;
}

const entry = formScreen({ title: 'Receive Fee', look: 'fees', form, save: receive, closes: true });
const sheet: Screen = {
  ...entry,
  view: () => html`
    ${payerCard(state.student!, {
      label: 'Payable Amount',
      figure: rupees(payable()),
      parts: { 'Previous Balance': state.balance, Current: rupees(payable()) },
    })}
    ${
      state.lines.length
        ? html`<ul class="list" aria-label="Fees">${state.lines.map(lineRow)}</ul>`
        : html`<p class="none">There are no fees to receive. Add a transaction first.</p>`
    }
    ${entry.view()}`,
};
export async function receiveFee(student: Student) {
  const call = Promise.all([server.openFees({ student: student.key, class: student.classId }), server.banks()]);
  const replies = await ask(call, { cover: true });
  if (!replies) return;
  const [{ balance, key: carried, lines }, { banks }] = replies;
  Object.assign(state, { student, banks, balance, carried, lines: lines.map(line => ({ ...line, chosen: true })) });
  form.reset();
  form.fill({ day: schoolDay() });
  proposePaid();
  go(sheet);
}
