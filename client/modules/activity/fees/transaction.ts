/** Charges a student for something of its own, or gives a credit. */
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
import { refreshStudent, type Student } from '../people/open-student.ts';
import { isSum } from './way-of-paying.ts';

const server = serviceOf(counterService);
const state = store({ components: [] as Option[], student: undefined as Student | undefined });

const form = createForm([
  { name: 'component', label: 'Component', kind: 'select', options: () => state.components },
  { name: 'amount', label: 'Amount', kind: 'number', rule: 'O_1_X_1_7', placeholder: 'Enter amount here' },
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
  { name: 'day', label: 'Date', kind: 'date' },
]);
const adding = formScreen({
  title: 'Add Transaction',
  form,
  closes: true,
  async save({ component, amount, type, note, day }) {
    if (!isSum(amount)) return false;
    if (!component) return say('Please select component');
    if (!day) return say('Please select date');
    const { key, classId } = state.student!;
    const saved = await ask(
      server.saveDraftS({
        names: [state.components.find(({ value }) => value === component)?.label],
        components: [component],
        days: [day],
        amounts: [amount],
        types: [type],
        notes: [note],
        none: [],
        ...{ student: key, class: classId, billed: 'N', draft: 'Y' },
      }),
      { cover: true, done: texts.saved },
    );
    if (saved) await refreshStudent();
    return saved;
  },
});
export async function addTransaction(student: Student) {
  const reply = await ask(server.retrieveFeeComponentList(), { cover: true });
  if (!reply) return;
  Object.assign(state, { student, components: optionsOf(reply.feeComponentList, 'key') });
  form.reset();
  form.fill({ day: schoolDay() });
  go(adding);
}
