/** Charges a student for a single thing, such as a uniform, or gives the student a credit. */
import { html } from 'lit-html';
import { commonCodes } from '../../../../contract/codes.ts';
import { digits, text } from '../../../../contract/rules.ts';
import { type ChargeType, counterService } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say, texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { optionsFromLabels, optionsOf } from '../../../kit/select.ts';
import type { Student } from '../people/student.ts';
import { payerCard } from './payer.ts';
import { moneyDay, renewDay, sumProblem } from './way-of-paying.ts';

const server = serviceOf(counterService);

/**
 * `balance` is what the student owes, as the screen shows it: the server refuses an entry that is based on an old
 * balance.
 */
export async function addTransaction(student: Student, balance: string, type: ChargeType = 'credit') {
  const reply = await ask(server.feeKinds(), { coversPage: true });
  if (!reply) return;
  let seenBalance = balance;
  const form = createForm([
    {
      name: 'component',
      label: 'Component',
      kind: 'select',
      options: optionsOf(reply.kinds, 'key'),
      check: component => (component ? undefined : 'Please select component'),
    },
    {
      name: 'amount',
      label: 'Amount',
      kind: 'number',
      rule: digits(1, 7),
      check: sumProblem,
      placeholder: 'Enter amount here',
    },
    {
      name: 'type',
      label: 'Trans Type',
      kind: 'choice',
      initialValue: type,
      options: optionsFromLabels({ credit: 'Credit', debit: 'Debit' }),
      oldDraftValues: { C: 'credit', D: 'debit' },
    },
    { name: 'note', label: 'Remark', rule: text(1, 30), placeholder: 'Enter remark here' },
    { ...moneyDay, initialValue: schoolDay },
  ]);
  form.openDraft(`transaction ${student.key}`);
  const adding = formScreen({
    title: 'Add Transaction',
    subtitle: 'Debit is charged, Credit is taken off',
    form,
    closesAfterSave: true,
    save({ component, amount, type, note, day }) {
      const call = server.addCharge(
        {
          // The call takes lists, but adds only one charge.
          names: [reply.kinds.find(({ key }) => key === component)?.name],
          kinds: [component],
          days: [day],
          amounts: [amount],
          types: [type],
          notes: [note],
          // The server makes no use of `none`, `billed` and `draft`, but the call has to send them.
          none: [],
          student: student.key,
          classId: student.classId,
          billed: false,
          draft: true,
          seen: seenBalance,
        },
        form,
      );
      return ask(call, {
        successText: texts.saved,
        onErrorCode: {
          [commonCodes.withReason]({ reason, owed }) {
            say(String(reason));
            // The reason names the new balance, so the next try is based on it.
            if (owed) seenBalance = String(owed);
          },
        },
      });
    },
  });
  go({ ...adding, refresh: () => renewDay(form), view: () => html`${payerCard(student)}${adding.view()}` });
}
