/** The students of a section or batch: who they are, what the office changes about them, and their leaving. */
import './people.css';
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Reply } from '../../../../contract/service.ts';
import { peopleService } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, showConfirm } from '../../../kit/screens.ts';
import { detailFields, entriesOf, saveDetails } from './details.ts';
import { personRow } from './person-row.ts';
import { choosePlace, type Place, placeName, places } from './places.ts';

const server = serviceOf(peopleService);

type Student = Reply<(typeof peopleService)['methods']['getStuList']['reply']>['schRes'][number] & {
  /** Where the student is now, which can be another place than the one whose list is open. */
  place: string;
};
const state = store({ students: [] as Student[], open: '' });
const opened = () => state.students.find(({ id }) => id === state.open)!;
const change = (values: Partial<Student>) => {
  state.students = state.students.map(one => (one.id === state.open ? { ...one, ...values } : one));
};

export const showStudents = () => choosePlace(openPlace);
async function openPlace(place: Place) {
  const reply = await ask(server.getStuList({ place: place.id }), { cover: true });
  if (!reply) return;
  state.students = reply.schRes.map(student => ({ ...student, place: place.id }));
  go({
    title: 'Student List',
    look: 'people',
    view: () =>
      html`<h2 class="section">${placeName(place)}</h2>${
        state.students.length
          ? html`<ul class="list" aria-label="Students">${repeat(
              state.students,
              ({ id }) => id,
              student => personRow(student, () => openStudent(student)),
            )}</ul>`
          : noRows('people', true, { text: 'No students yet' })
      }`,
  });
}

const form = createForm([
  ...detailFields,
  {
    name: 'place',
    label: 'Class',
    kind: 'select',
    options: () => places.all.map(place => ({ value: place.id, label: placeName(place) })),
    start: '-',
    when: () => isSchool,
  },
  { name: 'mother', label: 'Mother', rule: 'O_X_X_0_50', when: () => isSchool },
  { name: 'father', label: 'Father', rule: 'O_X_X_0_50', when: () => isSchool },
  { name: 'address', label: 'Address', rule: 'O_X_X_0_100', when: () => isSchool },
]);
const details = formScreen({
  title: 'Student Details',
  look: 'people',
  form,
  edits: true,
  async save(entered) {
    const saved = await saveDetails(opened(), entered, { from: opened().place, to: entered.place });
    if (saved) change(saved);
    return saved;
  },
  more() {
    // A coaching institute ends a student's batches instead.
    if (!isSchool) return '';
    return opened().ended
      ? html`<button type="button" class="main soft" @click=${takeBack}>Revert Termination</button>`
      : html`<button type="button" class="main ends" @click=${() => go(termination)}>Terminate</button>`;
  },
});
function openStudent(student: Student) {
  state.open = student.id;
  form.fill({ ...entriesOf(student), place: student.place });
  go(details);
}

const termination = formScreen({
  title: 'Student Terminate',
  form: createForm([{ name: 'reason', label: 'Termination Reason', kind: 'area', rule: 'O_X_X_1_500' }]),
  closes: true,
  async save({ reason }) {
    if (!(await showConfirm())) return false;
    const { id } = opened();
    const done = await ask(server.terminateStudent({ id: [id], reason }), {
      cover: true,
      done: 'Terminated Successfully',
    });
    if (done) change({ ended: '1' });
    return done;
  },
});
async function takeBack() {
  if (!(await showConfirm())) return;
  const { id, place } = opened();
  const done = await ask(server.revertTer({ id, place }), { cover: true, done: 'Termination Reverted Successfully' });
  if (done) change({ ended: null });
}
