/** The students of a section or batch: who they are, what the office changes about them, and their leaving. */
import './people.css';
import { html } from 'lit-html';
import { text } from '../../../../contract/rules.ts';
import { peopleService, type StudentRow } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { createRecords } from '../../../kit/records.ts';
import { askSure, go } from '../../../kit/screens.ts';
import { enrolmentsOf, setEnrolments } from '../batches/enrolments.ts';
import { detailFields, entriesOf, personalFields, saveDetails } from './details.ts';
import { documentsOf, setDocuments } from './documents.ts';
import { memberScreen, portrait } from './member.ts';
import { contacts, personRow } from './person-row.ts';
import { choosePlace, type Place, placeName, places } from './places.ts';

const server = serviceOf(peopleService);

type Student = StudentRow & {
  /** Where the student is now, which can be another place than the one whose list is open. */
  place: string;
};
const students = createRecords<Student>();
const opened = () => students.current()!;

const load = (place: string) =>
  students.load(async () => {
    const reply = await ask(server.students({ place }), { cover: true });
    return reply?.students.map(student => ({ ...student, place }));
  });
const columns = {
  ...contacts,
  ...(isSchool && {
    Father: ({ father }: Student) => father,
    Mother: ({ mother }: Student) => mother,
    Address: ({ address }: Student) => address,
  }),
};
export const showStudents = () => choosePlace(openPlace, { all: true });
async function openPlace(place: Place) {
  if (!(await load(place.id))) return;
  go({
    title: 'Student List',
    look: 'people',
    stays: true,
    view: () => html`<h2 class="section">${placeName(place)}</h2>
      ${students.view(student => personRow(student, () => openStudent(student), students.isBeside(student)), {
        label: 'Students',
        icon: 'people',
        none: { text: 'No students yet' },
        table: WEB && { columns, open: openStudent, struck: ({ ended }) => !!ended },
      })}`,
  });
}

const form = createForm([
  ...detailFields,
  {
    name: 'place',
    label: 'Class',
    kind: 'select',
    // Into another academic session students are promoted.
    options: () => {
      const own = places.all.find(({ id }) => id === opened().place)?.earlier;
      return places.all
        .filter(({ id, earlier }) => (own ? id === opened().place : !earlier))
        .map(place => ({ value: place.id, label: placeName(place) }));
    },
    start: '-',
    when: () => isSchool,
  },
  ...personalFields,
]);
const details = formScreen({
  title: '',
  form,
  edits: true,
  async save({ place: to, ...entered }) {
    const { place: from } = opened();
    // A coaching institute's page has no choice of the place.
    const place = to || from;
    const saved = await saveDetails(opened(), entered, { from, to: place });
    if (saved) students.change(opened(), { ...saved, place });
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
const studentScreen = memberScreen({
  title: 'Student Details',
  top: () => portrait(opened(), 'STUDP', photo => students.change(opened(), { photo })),
  parts: {
    Details: details,
    ...(!isSchool && {
      // Who has left the batch whose list is open is struck through there.
      Batch: enrolmentsOf(opened, (place, ended) => place === opened().place && students.change(opened(), { ended })),
    }),
    Documents: documentsOf(opened, 'STUDOCS'),
  },
});
async function openStudent(student: Student) {
  const reply = await ask(server.details({ role: 'S', id: student.id }), { cover: true });
  if (!reply) return;
  students.open(student);
  form.fill({ ...entriesOf(student), place: student.place });
  setDocuments(reply.documents);
  setEnrolments(reply.enrolments);
  go(studentScreen);
}
/** Somebody who has just been admitted there. */
export async function openNew(id: string, place: string) {
  if (!(await load(place))) return;
  const student = students.rows.find(one => one.id === id);
  if (student) await openStudent(student);
}

const termination = formScreen({
  title: 'Student Terminate',
  form: createForm([{ name: 'reason', label: 'Termination Reason', kind: 'area', rule: text(1, 500) }]),
  closes: true,
  async save({ reason }) {
    if (!(await askSure(`Terminate: ${opened().name}`, true))) return false;
    const call = server.endStudents({ id: [opened().id], reason });
    return students.save(opened(), { ended: true }, call, 'Terminated Successfully');
  },
});
async function takeBack() {
  if (!(await askSure(`Revert termination: ${opened().name}`))) return;
  const { id, place } = opened();
  await students.save(
    opened(),
    { ended: null },
    server.takeBackStudent({ id, place }),
    'Termination Reverted Successfully',
  );
}
