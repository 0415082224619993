/** Books a payment, a charge or a discount for a coaching student. */
import './fees.css';
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import { payMode } from '../../../../contract/payment-modes.ts';
import { money, text } from '../../../../contract/rules.ts';
import { accountService } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { splitName } from '../../../kit/people.ts';
import { go } from '../../../kit/screens.ts';
import { optionsFromLabels } from '../../../kit/select.ts';
import { type Batch, createBalance, type StudentWithBalance } from './balance.ts';
import { payerCard } from './payer.ts';
import { moneyDay, renewDay, sumProblem, wayOfPaying } from './way-of-paying.ts';

const server = serviceOf(accountService);

const createBookingForm = (onTypeChange: () => void) =>
  createForm([
    {
      name: 'type',
      label: 'Type',
      kind: 'choice',
      initialValue: 'payment',
      options: optionsFromLabels({ payment: 'Paid', charge: 'Charged', discount: 'Discount' }),
      oldDraftValues: { P: 'payment', D: 'charge', C: 'discount' },
      onChange: onTypeChange,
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

export function bookFee(student: StudentWithBalance, batch: Batch) {
  const { key, name, phones } = student;
  const balance = createBalance(student, batch);
  const form = createBookingForm(proposeAmount);
  /** The amount that the form has filled in by itself. */
  let proposed = '';
  /** Fills in the balance as the amount of a payment. Other bookings begin without an amount. */
  function fillInAmount() {
    proposed = form.values.type === 'payment' ? balance.toPay() : '';
    form.fill({ amount: proposed });
  }
  /** Fills in the amount, unless the person has typed another one. */
  function proposeAmount() {
    if (form.values.amount === proposed) fillInAmount();
  }
  /** Shows the new balance after a refused booking, and the transactions, which include what was booked meanwhile. */
  function showNewBalance(owed: string) {
    balance.state.isListed = true;
    balance.takeBalance(owed);
    if (form.values.type !== 'payment') return;
    // A typed part payment is the money that was received, so it stays. More than is owed now was meant for the old balance.
    if (Number(form.values.amount) > Number(balance.toPay())) fillInAmount();
    else proposeAmount();
  }

  const entryScreen = formScreen({
    title: 'Receive Fee',
    cssClass: 'fees',
    form,
    async save({ type, mode, day, amount: typed, note }) {
      const call = server.book(
        {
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
        },
        form,
      );
      const saved = await ask(call, {
        successText: 'Transaction Completed Successfully',
        onErrorCode: {
          [commonCodes.withReason]({ reason, owed }) {
            say(String(reason));
            // Without a new balance, the reason can be that this was booked before and only the reply was lost. Then the
            // person looks for it in the transactions.
            if (owed) showNewBalance(String(owed));
            else void balance.loadTransactions();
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
  proposeAmount();
  const payer = { name, placeLabel: batch.name };
  go({
    ...entryScreen,
    refresh() {
      renewDay(form);
      return balance.readBalance();
    },
    view: () => html`${payerCard(payer, { label: 'Balance', figure: balance.state.current })}${entryScreen.view()}`,
  });
}
