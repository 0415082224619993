/** Takes money from a student at the counter, for the fees that are chosen and whatever was left open before. */
import './fees.css';
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import { type PayMode, payMode, payModes } from '../../../../contract/payment-modes.ts';
import { digits, lettersAndDigits } from '../../../../contract/rules.ts';
import { counterService, type OpenFee, signedDue } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm, type Field } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import type { Student } from '../people/student.ts';
import { payerCard } from './payer.ts';
import { addTransaction } from './transaction.ts';
import { moneyDay } from './way-of-paying.ts';

const server = serviceOf(counterService);

type Line = OpenFee & { chosen: boolean };
/** "Notebooks [3*50]" where there are several. */
const shownName = ({ name, quantity, amount }: Line) =>
  quantity > 1 ? `${name} [${quantity}*${rupees(signedPaise(amount) / quantity)}]` : name;
/** What was settled in part stays. */
const isWhole = ({ amount, waived, due, byHand }: Line) =>
  signedPaise(amount) - signedPaise(waived) === signedPaise(due) + signedPaise(byHand);

const { cash, cheque, draft, voucher, online, paytm, transfer } = payMode;
/** The number that the receipt notes, which is another one for each way of paying. Drafts know these fields by name. */
const reference = (label: string, ...modes: PayMode[]) => ({
  name: `reference${modes[0]}`,
  label,
  when: ({ mode }: Record<string, string>) => modes.includes(mode as PayMode),
});
const rule = lettersAndDigits(1, 30);
const references = [
  { ...reference('Receipt No.', cash), placeholder: 'Optional' },
  { ...reference('Cheque No.', cheque), rule },
  { ...reference('DD No.', draft), rule },
  { ...reference('Voucher No.', voucher), rule },
  { ...reference('Transaction ID', online, paytm, transfer), rule },
] satisfies Field[];
/** The ledger of a coaching institute has four ways of paying. */
const offeredModes = isSchool ? [cash, cheque, draft, voucher, online, paytm, transfer] : [cash, cheque, draft, online];

/** What a student has to pay, and what of it is chosen. */
function createBill({ key: student, classId }: Student) {
  const state = store({
    /** What the receipts so far have left open, and the id under which the next one takes it over. */
    balance: '0',
    carried: '',
    lines: [] as Line[],
  });
  const chosen = () => state.lines.filter(line => line.chosen);
  return {
    state,
    chosen,
    sum: () => chosen().reduce((total, line) => total + signedDue(line), 0),
    payable() {
      return signedPaise(state.balance) + this.sum();
    },
    /** What the person has left out stays so. */
    async read() {
      const reply = await ask(server.openFees({ student, classId }), { cover: true });
      if (!reply) return false;
      const left = state.lines.filter(line => !line.chosen).map(({ key }) => key);
      const lines = reply.lines.map(line => ({ ...line, chosen: !left.includes(line.key) }));
      Object.assign(state, { balance: reply.balance, carried: reply.key, lines });
      return true;
    },
  };
}
type Bill = ReturnType<typeof createBill>;

function createPayment(bill: Bill, banks: readonly { name: string }[]) {
  const form = createForm([
    {
      name: 'paid',
      label: 'Paid Amount',
      kind: 'number',
      rule: digits(1, 7),
      placeholder: 'Enter amount here',
      check(paid) {
        if (!bill.chosen().length) return 'No Component to save';
        const payable = bill.payable();
        return Number(paid) * 100 < payable ? `Paid Amount cannot be less than ${rupees(payable)}` : undefined;
      },
    },
    { ...moneyDay, start: schoolDay },
    {
      name: 'mode',
      label: 'Payment Mode',
      kind: 'select',
      start: cash,
      options: offeredModes.map(value => ({ value, label: payModes[value] })),
      // Another way of paying begins with its own details.
      changed: () => form.fill({ ...Object.fromEntries(references.map(({ name }) => [name, ''])), bank: '' }),
    },
    ...references,
    {
      name: 'bank',
      label: 'Bank Name',
      kind: 'select',
      options: optionsOf(banks, 'name'),
      when: ({ mode }) => mode === cheque || mode === draft,
      check: bank => (bank ? undefined : 'Please select Bank Name'),
    },
    {
      name: 'chequeDay',
      label: 'Cheque Date',
      kind: 'date',
      when: ({ mode }) => mode === cheque,
      check: day => (day ? undefined : 'Please select date'),
    },
  ]);
  return form;
}

export async function receiveFee(student: Student) {
  const { key, name, classId } = student;
  const bill = createBill(student);
  const [isRead, listed] = await Promise.all([bill.read(), ask(server.banks(), { cover: true })]);
  if (!isRead || !listed) return;
  const form = createPayment(bill, listed.banks);
  /** Whole rupees are taken: what is paid too much counts for the next time. */
  const proposal = () => ({ paid: String(Math.max(0, Math.ceil(bill.payable() / 100))) });
  const proposePaid = () => form.fill(proposal());
  async function readAgain() {
    const before = bill.payable();
    if ((await bill.read()) && bill.payable() !== before) proposePaid();
  }

  async function remove(line: Line) {
    if (!(await askSure(`Delete: ${shownName(line)}, ${amount(line.due)}`, true))) return;
    const { id, due, type } = line;
    await ask(server.deleteCharge({ charge: id, student: key, amount: due, type, name }));
  }
  function lineRow(line: Line) {
    const title = shownName(line);
    return html`<li class="row">
      <label class="text"><input type="checkbox" .checked=${line.chosen} @change=${() => {
        bill.state.lines = bill.state.lines.map(one => (one === line ? { ...one, chosen: !one.chosen } : one));
        proposePaid();
      }}><b>${title}</b><small>${dateText(line.day)}, ${line.type === 'credit' ? 'Credit' : 'Debit'}</small></label>
      <b>${amount(line.due)}</b>
      ${
        isWhole(line)
          ? html`<button class="tool" aria-label="Delete ${title}" @click=${() => remove(line)}>${icon('bin')}</button>`
          : ''
      }</li>`;
  }

  const entry = formScreen({
    title: 'Receive Fee',
    look: 'fees',
    form,
    closesAfterSave: true,
    async save({ paid, mode, day, bank, chequeDay, ...rest }) {
      const lines = bill.chosen();
      const { balance, carried } = bill.state;
      const before = signedPaise(balance);
      const reference = references.map(({ name }) => (rest as Record<string, string>)[name]).find(Boolean);
      const call = server.addReceipt(
        {
          names: [...lines.map(shownName), 'PBal'],
          days: [...lines.map(({ day }) => day), schoolDay()],
          amounts: [...lines.map(({ due }) => due), rupees(Math.abs(before))],
          total: rupees(bill.sum()),
          types: [...lines.map(({ type }) => type), before < 0 ? 'paidBefore' : 'owedBefore'],
          student: key,
          lines: [...lines.map(({ key }) => key), carried],
          details: [reference, bank, chequeDay],
          classId,
          waived: [...lines.map(({ byHand }) => byHand || '0'), '0'],
          previous: balance,
          payable: rupees(bill.payable()),
          name,
          sameName: name,
          paid,
          mode,
          day,
        },
        form,
      );
      return ask(call, { done: texts.created });
    },
  });
  form.begin(`receipt ${key}`, proposal());
  go({
    ...entry,
    // A colleague may have received the fees meanwhile, or charged others.
    refresh: readAgain,
    view: () => html`
      ${payerCard(student, {
        label: 'Payable Amount',
        figure: rupees(bill.payable()),
        parts: { 'Previous Balance': bill.state.balance, Current: rupees(bill.payable()) },
      })}
      ${
        bill.state.lines.length
          ? html`<ul class="list" aria-label="Fees">${bill.state.lines.map(lineRow)}</ul>`
          : html`<div class="none"><p>There are no fees to receive. Add a transaction first.</p>
              <button class="quiet" @click=${() => addTransaction(student, bill.state.balance, 'debit')}>Add Transaction</button></div>`
      }
      ${entry.view()}`,
  });
}
