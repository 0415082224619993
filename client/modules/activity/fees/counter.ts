/** Receives money from a student at the counter, for the chosen fees and the balance of earlier receipts. */
import './fees.css';
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import { type PayMode, payMode, payModeNames } from '../../../../contract/payment-modes.ts';
import { digits, lettersAndDigits, text } from '../../../../contract/rules.ts';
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
import { say, texts } from '../../../kit/messages.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import { lastSaveHadNoReply } from '../../../kit/waiting.ts';
import type { Student } from '../people/student.ts';
import { payerCard } from './payer.ts';
import { addTransaction } from './transaction.ts';
import { moneyDay, renewDay } from './way-of-paying.ts';

const server = serviceOf(counterService);

/** An open fee. A receipt names it by its `key`, and the call that deletes it by its `id`. */
type Line = OpenFee & { chosen: boolean };
/** "Notebooks [3*50]" for three notebooks at Rs. 50, "Tuition Fee" for a single thing. */
const lineTitle = ({ name, quantity, amount }: Line) =>
  quantity > 1 ? `${name} [${quantity}*${rupees(signedPaise(amount) / quantity)}]` : name;
/** Whether no part of a fee has been paid. Only then it can be deleted. */
function isUnpaid({ amount, waivedByRule, waivedByHand, due }: Line) {
  const paid = signedPaise(amount) - signedPaise(waivedByRule) - signedPaise(waivedByHand) - signedPaise(due);
  return paid === 0;
}

const { cash, cheque, demandDraft, voucher, online, paytm, transfer } = payMode;
/**
 * A field for the number of the cheque, the draft and so on. The form shows the one that fits the chosen way of paying.
 * Phones store unsaved forms by the names of their fields, so these names can't change.
 */
const referenceField = (label: string, ...modes: PayMode[]) => ({
  name: `reference${modes[0]}`,
  label,
  isShown: ({ mode }: Record<string, string>) => modes.includes(mode as PayMode),
});
const referenceRule = lettersAndDigits(1, 30);
const referenceFields = [
  { ...referenceField('Receipt No.', cash), rule: text(0, 50), placeholder: 'Optional' },
  { ...referenceField('Cheque No.', cheque), rule: referenceRule },
  { ...referenceField('DD No.', demandDraft), rule: referenceRule },
  { ...referenceField('Voucher No.', voucher), rule: referenceRule },
  { ...referenceField('Transaction ID', online, paytm, transfer), rule: referenceRule },
] satisfies Field[];
const emptyReferences = Object.fromEntries(referenceFields.map(({ name }) => [name, '']));
/** The ledger of a coaching institute knows only four ways of paying. */
const offeredModes = isSchool
  ? [cash, cheque, demandDraft, voucher, online, paytm, transfer]
  : [cash, cheque, demandDraft, online];

/** The open fees of a student, of which some or all are chosen for the receipt. */
function createBill({ key: student, classId }: Student) {
  const state = store({
    /** The balance that earlier receipts left open. */
    balance: '0',
    /** The key of that balance, which the new receipt has as its last line. */
    balanceKey: '',
    lines: [] as Line[],
  });
  const chosen = () => state.lines.filter(line => line.chosen);
  return {
    state,
    chosen,
    /** The sum of the chosen fees in paise, less the chosen credits. */
    sum: () => chosen().reduce((total, line) => total + signedDue(line), 0),
    /** What the student has to pay for the chosen fees and the earlier balance, in paise. */
    payable() {
      return signedPaise(state.balance) + this.sum();
    },
    /** Loads the open fees. When they are loaded again, fees that the person has deselected stay deselected. */
    async read() {
      const reply = await ask(server.openFees({ student, classId }), { coversPage: true });
      if (!reply) return false;
      const deselected = state.lines.filter(line => !line.chosen).map(({ key }) => key);
      const lines = reply.lines.map(line => ({ ...line, chosen: !deselected.includes(line.key) }));
      Object.assign(state, { balance: reply.balance, balanceKey: reply.key, lines });
      return true;
    },
  };
}
type Bill = ReturnType<typeof createBill>;

function createPaymentForm(bill: Bill, banks: readonly { name: string }[]) {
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
    { ...moneyDay, initialValue: schoolDay },
    {
      name: 'mode',
      label: 'Payment Mode',
      kind: 'select',
      initialValue: cash,
      options: offeredModes.map(value => ({ value, label: payModeNames[value] })),
      // The details of the former way of paying don't belong to the new one.
      onChange: () => form.fill({ ...emptyReferences, bank: '' }),
    },
    ...referenceFields,
    {
      name: 'bank',
      label: 'Bank Name',
      kind: 'select',
      options: optionsOf(banks, 'name'),
      isShown: ({ mode }) => mode === cheque || mode === demandDraft,
      check: bank => (bank ? undefined : 'Please select Bank Name'),
    },
    {
      name: 'chequeDay',
      label: 'Cheque Date',
      kind: 'date',
      isShown: ({ mode }) => mode === cheque,
      check: day => (day ? undefined : 'Please select date'),
    },
  ]);
  return form;
}

type PaymentForm = ReturnType<typeof createPaymentForm>;

/** The lines of the new receipt: the chosen fees, and at the end the balance that earlier receipts left open. */
function receiptLines(bill: Bill) {
  const { balance, balanceKey } = bill.state;
  const earlierBalance = signedPaise(balance);
  const feeLines = bill.chosen().map(fee => ({
    key: fee.key,
    name: lineTitle(fee),
    day: fee.day,
    amount: fee.due,
    type: fee.type,
    waived: fee.waivedByHand || '0',
  }));
  const balanceLine = {
    key: balanceKey,
    name: 'PBal',
    day: schoolDay(),
    amount: rupees(Math.abs(earlierBalance)),
    type: earlierBalance < 0 ? 'paidBefore' : 'owedBefore',
    waived: '0',
  };
  return [...feeLines, balanceLine];
}
function addReceipt({ key, name, classId }: Student, bill: Bill, form: PaymentForm) {
  const { paid, mode, day, bank, chequeDay, ...references } = form.read();
  // Only the field of the chosen way of paying can be filled in.
  const reference = referenceFields.map(({ name }) => (references as Record<string, string>)[name]).find(Boolean);
  const lines = receiptLines(bill);
  return server.addReceipt(
    {
      names: lines.map(({ name }) => name),
      days: lines.map(({ day }) => day),
      amounts: lines.map(({ amount }) => amount),
      total: rupees(bill.sum()),
      types: lines.map(({ type }) => type),
      student: key,
      lines: lines.map(({ key }) => key),
      details: [reference, bank, chequeDay],
      classId,
      waived: lines.map(({ waived }) => waived),
      previous: bill.state.balance,
      payable: rupees(bill.payable()),
      // The method has two parameters for the student's name.
      name,
      sameName: name,
      paid,
      mode,
      day,
    },
    form,
  );
}

async function deleteFee(line: Line, { key: student, name }: Student) {
  if (!(await askSure(`Delete: ${lineTitle(line)}, ${amount(line.due)}`, { danger: true }))) return;
  const { id, due, type } = line;
  await ask(server.deleteCharge({ charge: id, student, amount: due, type, name }));
}
/** An open fee with a box that chooses it for the receipt. A tap on the box calls `toggle`. */
function feeRow(line: Line, student: Student, toggle: () => unknown) {
  const title = lineTitle(line);
  const deleteButton = () =>
    html`<button class="tool" aria-label="Delete ${title}" @click=${() => deleteFee(line, student)}>${icon('bin')}</button>`;
  return html`<li class="row">
    <label class="text"><input type="checkbox" .checked=${line.chosen} @change=${toggle}>
      <b>${title}</b><small>${dateText(line.day)}, ${line.type === 'credit' ? 'Credit' : 'Debit'}</small></label>
    <b>${amount(line.due)}</b>
    ${isUnpaid(line) ? deleteButton() : ''}</li>`;
}

export async function receiveFee(student: Student) {
  const bill = createBill(student);
  const [isBillRead, bankReply] = await Promise.all([bill.read(), ask(server.banks(), { coversPage: true })]);
  if (!isBillRead || !bankReply) return;
  const form = createPaymentForm(bill, bankReply.banks);
  /** The counter takes whole rupees, so the amount is rounded up. The difference counts for the next receipt. */
  const proposedPayment = () => ({ paid: String(Math.max(0, Math.ceil(bill.payable() / 100))) });
  /**
   * Called when the bill has changed. An amount that the person has typed is the money that was received, so it stays, and
   * `fill` only removes a problem that the change has solved.
   */
  const fillPayment = (isTyped: boolean) => form.fill(isTyped ? {} : proposedPayment());
  /** Whether a receipt was sent since the bill was last read. */
  let isReceiptSent = false;
  async function refreshBill() {
    renewDay(form);
    const proposedBefore = proposedPayment().paid;
    if (!(await bill.read())) return;
    // The person was asked to try again, and would now look for fees that are not there any more. Nobody knows yet whether
    // this receipt was saved, or only one of a colleague or of an online payment.
    const arePaid = isReceiptSent && lastSaveHadNoReply() && !bill.chosen().length;
    if (arePaid) say('These fees are paid now. Please check the receipt.');
    isReceiptSent = false;
    const isTyped = form.values.paid !== proposedBefore;
    // Without any fees there is nothing to receive money for.
    fillPayment(isTyped && bill.chosen().length > 0);
  }
  function chooseOrLeaveOut(line: Line) {
    const proposedBefore = proposedPayment().paid;
    bill.state.lines = bill.state.lines.map(one => (one === line ? { ...one, chosen: !one.chosen } : one));
    // Who has only emptied the field gets the new amount.
    fillPayment(form.values.paid !== '' && form.values.paid !== proposedBefore);
  }

  function feeList() {
    const { lines, balance } = bill.state;
    if (lines.length)
      return html`<ul class="list" aria-label="Fees">
        ${lines.map(line => feeRow(line, student, () => chooseOrLeaveOut(line)))}</ul>`;
    return html`<div class="none"><p>There are no fees to receive. Add a transaction first.</p>
      <button class="quiet" @click=${() => addTransaction(student, balance, 'debit')}>Add Transaction</button></div>`;
  }
  const paymentScreen = formScreen({
    title: 'Receive Fee',
    cssClass: 'fees',
    form,
    closesAfterSave: true,
    save() {
      isReceiptSent = true;
      return ask(addReceipt(student, bill, form), { successText: texts.created });
    },
  });
  form.openDraft(`receipt ${student.key}`, proposedPayment());
  go({
    ...paymentScreen,
    // A colleague may have received these fees meanwhile, or charged the student for something else.
    refresh: refreshBill,
    view() {
      const payable = rupees(bill.payable());
      // "Current" includes the previous balance, so it is the same sum as the payable amount.
      const otherSums = { 'Previous Balance': bill.state.balance, Current: payable };
      return html`${payerCard(student, { label: 'Payable Amount', figure: payable, otherSums })}
        ${feeList()}${paymentScreen.view()}`;
    },
  });
}
