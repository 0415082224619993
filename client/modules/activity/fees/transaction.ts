/** Charges a student for something of its own, or gives a credit. */
import { html } from 'lit-html';
import { counterService } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say, texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { type Option, optionsOf } from '../../../kit/select.ts';
import { opened, refreshStudent, type Student } from '../people/open-student.ts';
import { payerCard } from './payer.ts';
import { moneyDay, sumProblem } from './way-of-paying.ts';

const server = serviceOf(counterService);
const state = store({
  components: [] as Option[],
  student: undefined as Student | undefined,
  /** What the student owed when the form was opened. */
  seen: '' as string | undefined,
});

const form = createForm([
  {
    name: 'component',
    label: 'Component',
    kind: 'select',
    options: () => state.components,
    check: component => (component ? undefined : 'Please select component'),
  },
  {
    name: 'amount',
    label: 'Amount',
    kind: 'number',
    rule: 'O_1_X_1_7',
    check: sumProblem,
    placeholder: 'Enter amount here',
  },
  {
    name: 'type',
    label: 'Trans Type',
    kind: 'choice',
    start: 'C',
    options: [
      { value: 'C', label: 'Credit' },
      { value: 'D', label: 'Debit' },
    ],
  },
  { name: 'note', label: 'Remark', rule: 'O_X_X_1_30', placeholder: 'Enter remark here' },
  moneyDay,
]);
const adding = formScreen({
  title: 'Add Transaction',
  form,
  closes: true,
  async save({ component, amount, type, note, day }) {
    const { key, classId } = state.student!;
    const saved = await ask(
      server.addCharge(
        {
          names: [state.components.find(({ value }) => value === component)?.label],
          components: [component],
          days: [day],
          amounts: [amount],
          types: [type],
          notes: [note],
          none: [],
          ...{ student: key, class: classId, billed: 'N', draft: 'Y', seen: state.seen },
        },
        form,
      ),
      {
        done: texts.saved,
        codes: {
          2000({ reason, owed }) {
            say(String(reason));
            if (!owed) return;
            state.seen = String(owed);
            void refreshStudent();
          },
        },
      },
    );
    if (saved) await refreshStudent();
    return saved;
  },
});
export async function addTransaction(student: Student) {
  const reply = await ask(server.feeKinds(), { cover: true });
  if (!reply) return;
  const seen = opened.known?.students[0]?.fees;
  Object.assign(state, { student, seen, components: optionsOf(reply.kinds, 'key') });
  form.reset();
  form.fill({ day: schoolDay() });
  go({ ...adding, view: () => html`${payerCard(student)}${adding.view()}` });
}
