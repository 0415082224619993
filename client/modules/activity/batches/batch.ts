/** A batch: its name, days and fees, and its lessons on each day of the week. */
import '../timetable/slots.css';
import './batch.css';
import { html } from 'lit-html';
import { money, required, text } from '../../../../contract/rules.ts';
import { batchService, type Slot } from '../../../../contract/services/batches.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm, type Field } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { askSure, go, type Screen } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import type { Class } from '../classes/choosing.ts';
import { refreshInstitute } from '../institute.ts';
import type { Listing } from './batches.ts';

const server = serviceOf(batchService);

const fields = [
  { name: 'name', label: 'Name', rule: text(1, 50) },
  { name: 'starts', label: 'From', kind: 'date', rule: required },
  {
    name: 'ends',
    label: 'To',
    kind: 'date',
    rule: required,
    check: (ends, { starts = '' }) => (ends < starts ? 'To date must be greater' : undefined),
  },
  {
    name: 'until',
    label: 'Login till',
    kind: 'date',
    rule: required,
    placeholder: 'Student Access: the last day on which they can sign in',
  },
  { name: 'admissionFee', label: 'Admission Fee', kind: 'amount', rule: money(0, 12), placeholder: 'One Time Fee' },
  { name: 'monthlyFee', label: 'Monthly Fee', kind: 'amount', rule: money(0, 12), placeholder: 'Monthly Fee' },
] as const satisfies Field[];
type Entered = Record<(typeof fields)[number]['name'], string>;

/** `change`: "1" saves a batch, "2" adds one to a course. */
async function save(id: string, change: '1' | '2', entered: Entered, { entry, changed }: typeof form) {
  const { admissionFee, monthlyFee, ...others } = entered;
  const fees = { admissionFee: Number(admissionFee), monthlyFee: Number(monthlyFee) };
  const batch = { ...others, ...fees, id: Number(id), change };
  const call =
    change === '1'
      ? server.saveBatch({ ...batch, changed: changed() })
      : server.saveBatch({ ...batch, changed: '' }, { entry, effect: 'adds' });
  const saved = await ask(call, { done: change === '1' ? texts.updated : texts.added });
  if (saved) void refreshInstitute();
  return saved;
}

const state = store({ course: undefined as Class | undefined, batch: '', day: 0, choices: {} as Partial<Listing> });
const newBatch = createForm(fields);
const adding = formScreen({
  title: () => `Add Batch - ${state.course!.name}`,
  form: newBatch,
  save: entered => save(state.course!.id, '2', entered, newBatch),
});
export function addBatch(course: Class) {
  state.course = course;
  newBatch.begin(`batch of ${course.id}`);
  go(adding);
}

const slots = createRecords<Slot>();
const nameIn = (list: 'teachers' | 'subjects', id: string) =>
  state.choices[list]?.find(one => one.id === id)?.name ?? '';
const optionsIn = (list: 'teachers' | 'subjects') => () => state.choices[list] && optionsOf(state.choices[list]);
const check = (chosen: string) => (chosen ? undefined : 'Please select all options');
const lesson = createForm([
  { name: 'teacher', label: 'Staff', kind: 'select', options: optionsIn('teachers'), check },
  { name: 'subject', label: 'Subject', kind: 'select', options: optionsIn('subjects'), check },
  { name: 'starts', label: 'Starts at', kind: 'time', rule: required },
  {
    name: 'ends',
    label: 'Ends at',
    kind: 'time',
    rule: required,
    check: (ends, { starts = '' }) => (ends <= starts ? 'The lesson ends before it begins' : undefined),
  },
]);
async function addLesson() {
  if (!lesson.isValid()) return;
  const slot = { ...lesson.read(), weekday: String(state.day) };
  const call = server.addSlot({ ...slot, batch: state.batch }, lesson);
  const saved = await ask(call, { done: texts.added });
  if (!saved) return;
  slots.add({ ...slot, id: String(saved.id) });
  lesson.reset();
}
async function removeLesson(slot: Slot) {
  if (
    (await askSure(`Delete: ${nameIn('subjects', slot.subject)}, ${slot.starts}`, true)) &&
    (await ask(server.deleteSlot({ id: slot.id })))
  )
    slots.remove(slot);
}

const days = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT'];
function lessonRow(slot: Slot) {
  const subject = nameIn('subjects', slot.subject);
  return recordRow({
    title: subject,
    note: nameIn('teachers', slot.teacher),
    end: html`<time>${[slot.starts, slot.ends].filter(Boolean).join(' - ')}</time>
      <button class="tool" aria-label="Delete ${subject} at ${slot.starts}" @click=${() => removeLesson(slot)}>${icon('bin')}</button>`,
  });
}
const lessons = () => {
  const shown = slots.rows.filter(({ weekday }) => weekday === String(state.day));
  return html`<section class="lessons">
    <h2 class="section">Batch Slot</h2>
    <div class="week" role="group" aria-label="Day">${days.map(
      (name, day) =>
        html`<button aria-pressed=${day === state.day} @click=${() => {
          state.day = day;
        }}>${name}</button>`,
    )}</div>
    ${
      shown.length
        ? html`<ul class="list" aria-label="Lessons">${shown.map(lessonRow)}</ul>`
        : html`<p class="none">No lessons on this day</p>`
    }
    <form class="form" @submit=${(event: Event) => {
      event.preventDefault();
      void addLesson();
    }}>${lesson.fields()}<button class="main soft">${icon('plus')}Add lesson</button></form>
  </section>`;
};

const form = createForm(fields);
const editing = formScreen({
  title: () => form.values.name,
  look: 'slots batch',
  form,
  beside: [lesson],
  edits: true,
  save: entered => save(state.batch, '1', entered, form),
});
const details: Screen = { ...editing, view: () => html`${editing.view()}${lessons()}` };

/** `choices`: who can teach in it, and what. */
export async function openBatch({ id }: { id: string }, choices: Listing) {
  const reply = await ask(server.batch({ id }), { cover: true });
  const [batch] = reply?.batches ?? [];
  if (!reply || !batch) return;
  const { ends, until, ...rest } = batch;
  form.fill({ ...rest, ends: ends ?? '', until: until ?? '' });
  lesson.reset();
  Object.assign(state, { batch: id, choices, day: Number(reply.weekday) });
  await slots.load(async () => reply.slots);
  go(details);
}
