/** A batch: its name, days and fees, and its lessons on each day of the week. */
import '../timetable/slots.css';
import './batch.css';
import { html } from 'lit-html';
import { money, required, text } from '../../../../contract/rules.ts';
import { batchService, type CourseBatches, type Slot } from '../../../../contract/services/batches.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm, type Field } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { texts } from '../../../kit/messages.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { optionsOf } from '../../../kit/select.ts';
import type { Class } from '../classes/choosing.ts';
import { refreshInstitute } from '../institute.ts';
import { wayTo } from '../ways.ts';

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
  { name: 'monthlyFee', label: 'Monthly Fee', kind: 'amount', rule: money(0, 12) },
] as const satisfies Field[];
type Entered = Record<(typeof fields)[number]['name'], string>;
/** Converts the form's values for a call, which takes the fees as numbers. */
const toBatch = ({ admissionFee, monthlyFee, ...others }: Entered) => ({
  ...others,
  admissionFee: Number(admissionFee),
  monthlyFee: Number(monthlyFee),
});

const newBatch = createForm(fields);
export function addBatch(course: Class) {
  newBatch.openDraft(`batch of ${course.id}`);
  go(
    formScreen({
      title: `Add Batch - ${course.name}`,
      form: newBatch,
      async save(entered, written) {
        // To add a batch, the call takes the id of the course.
        const batch = { ...toBatch(entered), id: Number(course.id), change: 'add', changed: '' };
        // `saveBatch` can also change a batch. "adds" makes sure that a batch which is sent twice is added once.
        const call = server.saveBatch(batch, { ...written, effect: 'adds' });
        const saved = await ask(call, { successText: texts.added });
        if (saved) void refreshInstitute();
        return saved;
      },
    }),
  );
}

const days = ['SUN', 'MON', 'TUE', 'WED', 'THU', 'FRI', 'SAT'];
const mustBeChosen = (chosen: string) => (chosen ? undefined : 'Please select all options');
/**
 * The weekly lessons of a batch, which calls name "slots". A lesson can have the `teachers` and `subjects` of the
 * course. The lessons of `openingWeekday` are shown first.
 */
function createLessons(batchId: string, { teachers, subjects }: CourseBatches, openingWeekday: number) {
  /** The weekday whose lessons are on view; 0 is Sunday. */
  const state = store({ day: openingWeekday });
  const slots = createRecords<Slot>();
  // Teachers who have left the institute are listed only for the lessons that still name them.
  const currentTeachers = teachers.filter(({ gone }) => !gone);
  const form = createForm([
    { name: 'teacher', label: 'Staff', kind: 'select', options: optionsOf(currentTeachers), check: mustBeChosen },
    { name: 'subject', label: 'Subject', kind: 'select', options: optionsOf(subjects), check: mustBeChosen },
    { name: 'starts', label: 'Starts at', kind: 'time', rule: required },
    {
      name: 'ends',
      label: 'Ends at',
      kind: 'time',
      rule: required,
      check: (ends, { starts = '' }) => (ends <= starts ? 'The lesson ends before it begins' : undefined),
    },
  ]);
  const nameIn = (list: readonly { id: string; name: string }[], id: string) =>
    list.find(one => one.id === id)?.name ?? '';

  async function add() {
    if (!form.isValid()) return;
    const slot = { ...form.read(), weekday: String(state.day) };
    const saved = await ask(server.addSlot({ ...slot, batch: batchId }, form), { successText: texts.added });
    if (!saved) return;
    slots.add({ ...slot, id: String(saved.id) });
    form.reset();
  }
  function handleSubmit(event: Event) {
    event.preventDefault();
    void add();
  }
  async function remove(slot: Slot) {
    const question = `Delete: ${nameIn(subjects, slot.subject)}, ${slot.starts}`;
    if (!(await askSure(question, { danger: true }))) return;
    if (await ask(server.deleteSlot({ slot: slot.id }))) slots.remove(slot);
  }
  function slotRow(slot: Slot) {
    const subject = nameIn(subjects, slot.subject);
    // This form asks for the end of a lesson, but the server also takes lessons without one.
    const times = [slot.starts, slot.ends].filter(Boolean).join(' - ');
    return recordRow({
      title: subject,
      note: nameIn(teachers, slot.teacher),
      afterTitle: html`<time>${times}</time>
        <button class="tool" aria-label="Delete ${subject} at ${slot.starts}" @click=${() => remove(slot)}>${icon('bin')}</button>`,
    });
  }
  const formView = () => html`<form class="form" @submit=${handleSubmit}>
    ${form.fields()}<button class="main soft">${icon('plus')}Add lesson</button></form>`;
  const dayButton = (name: string, day: number) =>
    html`<button aria-pressed=${day === state.day} @click=${() => {
      state.day = day;
    }}>${name}</button>`;
  function view() {
    const shown = slots.rows.filter(({ weekday }) => weekday === String(state.day));
    return html`<section class="lessons">
      <h2 class="section">Batch Slot</h2>
      <div class="week" role="group" aria-label="Day">${days.map(dayButton)}</div>
      ${
        shown.length
          ? html`<ul class="list" aria-label="Lessons">${shown.map(slotRow)}</ul>`
          : html`<p class="none">No lessons on this day</p>`
      }
      ${
        subjects.length
          ? formView()
          : html`<p class="none">A lesson needs a subject, and this course has none yet. ${
              // Not everybody who plans lessons can also change the courses.
              wayTo('courses') ? 'Add it first: More, Course.' : 'Your administrator adds it.'
            }</p>`
      }
    </section>`;
  }
  return { form, add, fill: slots.fill, view };
}

/** `course` has the teachers and subjects that the batch's lessons can choose from. */
export async function openBatch({ id }: { id: string }, course: CourseBatches) {
  const reply = await ask(server.batch({ batch: id }), { coversPage: true });
  const [batch] = reply?.batches ?? [];
  if (!reply || !batch) return;
  const { ends, until, ...others } = batch;
  const form = createForm(fields);
  form.openDraft(`batch ${id}`, { ...others, ends: ends ?? '', until: until ?? '' });
  const lessons = createLessons(id, course, reply.weekday);
  lessons.fill(reply.slots, async () => (await ask(server.batch({ batch: id })))?.slots);
  const editing = formScreen({
    title: () => form.values.name,
    cssClass: 'slots batch',
    form,
    otherForms: [lessons],
    editsRecord: true,
    async save(entered) {
      const call = server.saveBatch({ ...toBatch(entered), id: Number(id), change: 'save', changed: form.changed() });
      const saved = await ask(call, { successText: texts.updated });
      if (saved) void refreshInstitute();
      return saved;
    },
  });
  go({ ...editing, view: () => html`<h2 class="section">Batch Details</h2>${editing.view()}${lessons.view()}` });
}
