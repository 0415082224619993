/** The students of a section or batch. The office changes their details here, and terminates those who leave. */
import './people.css';
import { html } from 'lit-html';
import { uploadModules } from '../../../../contract/files.ts';
import { roles } from '../../../../contract/records.ts';
import { text } from '../../../../contract/rules.ts';
import type { ReplyOf } from '../../../../contract/service.ts';
import { peopleService, type StudentRow } from '../../../../contract/services/people.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { ask } from '../../../kit/ask.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { say } from '../../../kit/messages.ts';
import { wideText } from '../../../kit/record-table.ts';
import { createRecords } from '../../../kit/records.ts';
import { rowOpener } from '../../../kit/reopen.ts';
import { askSure, go, type Screen } from '../../../kit/screens.ts';
import { enrolmentsOf } from '../batches/enrolments.ts';
import { classesTitle } from '../classes/choosing.ts';
import { may } from '../institute.ts';
import { detailFields, formValuesOf, personalFields, saveDetails } from './details.ts';
import { documentsTab } from './documents.ts';
import { memberScreen, portrait } from './member.ts';
import { contactColumns, personRow } from './person-row.ts';
import { choosePlace, type Place, placeName, places } from './places.ts';

const server = serviceOf(peopleService);

type Student = StudentRow & {
  /** The id of the student's section or batch. Once the student was moved, it differs from that of the open list. */
  place: string;
};
const students = createRecords<Student>();

const loadStudents = (place: string) =>
  students.load(async () => {
    const reply = await ask(server.students({ place }), { coversPage: true });
    return reply?.students.map(student => ({ ...student, place }));
  });
const columns = {
  ...contactColumns,
  ...(isSchool && {
    Father: ({ father }: Student) => father,
    Mother: ({ mother }: Student) => mother,
    Address: ({ address }: Student) => wideText(address),
  }),
};
/** Nobody can be admitted to a class of an earlier academic session. */
const mayAdmitTo = (place: Place) => !place.earlier && may('addStudent');
async function admit(place: Place) {
  const { admitTo } = await import('./admission.ts');
  students.markOpened();
  return admitTo(place, id => students.markOpened({ id }));
}
export const showStudents = () => choosePlace(openPlace, { title: classesTitle, withLastYear: true });
async function openPlace(place: Place) {
  if (!(await loadStudents(place.id))) return;
  const list: Screen = {
    title: 'Student List',
    cssClass: 'people',
    staysBeside: true,
    // On phones, students are admitted only from the home page.
    actions: () => (WEB && mayAdmitTo(place) ? [{ label: '+ Student', run: () => admit(place) }] : []),
    view: () => html`<h2 class="section">${placeName(place)}</h2>
      ${students.view(student => personRow(student, () => openStudent(student), students.isOpenBeside(student)), {
        label: 'Students',
        icon: 'people',
        whenEmpty: { text: 'No students yet' },
        table: WEB && { columns, open: openStudent, isCrossedOut: ({ ended }) => !!ended },
      })}`,
    ...(WEB && { reopen: rowOpener(() => students.rows, openStudent) }),
  };
  go(list, place.id);
}

/** Terminates a student who leaves the school, or takes this back. `current` returns the student's newest row. */
function createTermination(student: Student, current: () => Student) {
  const { id } = student;
  const form = createForm([{ name: 'reason', label: 'Termination Reason', kind: 'area', rule: text(1, 500) }]);
  form.openDraft(`termination ${id}`);
  const screen = formScreen({
    title: 'Student Terminate',
    form,
    closesAfterSave: true,
    async save({ reason }) {
      if (!(await askSure(`Terminate: ${current().name}`, { danger: true }))) return false;
      const call = server.endStudents({ students: [id], reason });
      return students.save(student, { ended: true }, call, 'Terminated Successfully');
    },
  });
  async function takeBack() {
    const { name, place } = current();
    if (!(await askSure(`Revert termination: ${name}`))) return;
    const call = server.takeBackStudent({ student: id, place });
    await students.save(student, { ended: false }, call, 'Termination Reverted Successfully');
  }
  return {
    button: () =>
      current().ended
        ? html`<button type="button" class="main soft" @click=${takeBack}>Revert Termination</button>`
        : html`<button type="button" class="main ends" @click=${() => go(screen)}>Terminate</button>`,
  };
}

/** What the server tells about a student in addition to the row in the list. */
type StoredDetails = ReplyOf<typeof peopleService, 'details'>;
const readDetails = ({ id }: Student) => ask(server.details({ role: roles.student, member: id }), { coversPage: true });
/** Says after a change of class that its fees and marks don't follow. The sections of a class share both. */
function tellWhatStays(fromId: string, toId: string) {
  const [from, to] = [fromId, toId].map(id => places.all.find(place => place.id === id));
  if (!from || !to || from.classId === to.classId) return;
  say(`Fees and marks from ${from.className} stay as they were.`, 'note');
}
/** Each student gets a new screen, so that a slow save can't end up on the student who was opened after it. */
function studentScreen(student: Student, { documents, enrolments }: StoredDetails) {
  const { id } = student;
  /** Returns the student's row with everything that was saved since this screen was opened. */
  const current = students.follow(student);
  const form = createForm([
    ...detailFields,
    {
      name: 'place',
      label: 'Class',
      kind: 'select',
      // Offers only places of the student's academic session. Students get to a later session by promotion.
      options: () => {
        const ownPlace = places.all.find(({ id }) => id === current().place);
        const offered = ownPlace?.earlier ? [ownPlace] : places.all.filter(({ earlier }) => !earlier);
        return offered.map(place => ({ value: place.id, label: placeName(place) }));
      },
      // Any initial value keeps the list from offering an empty choice: a student always has a class.
      initialValue: '-',
      isShown: () => isSchool,
    },
    ...personalFields,
  ]);
  form.openDraft(`student ${id}`, { ...formValuesOf(student), place: student.place });
  const termination = createTermination(student, current);
  const details = formScreen({
    title: '',
    form,
    editsRecord: true,
    async save({ place: chosenPlace, ...entered }) {
      const from = current().place;
      const changedFields = form.changed();
      // The form may still show the class from which a colleague has moved the student meanwhile. So the student is moved
      // only if the person has chosen another class here.
      const isOtherChosen = changedFields.split(',').includes('place');
      const to = isOtherChosen ? chosenPlace : from;
      const saved = await saveDetails(id, entered, changedFields, { from, to });
      if (saved) students.change(student, { ...saved, place: to });
      if (saved) tellWhatStays(from, to);
      return saved;
    },
    // Coaching institutes don't terminate students. They end a student's batches, in the tab "Batch".
    belowFields: () => (isSchool ? termination.button() : ''),
  });
  /**
   * Called when the student has left a batch or come back to it. The list from which this screen was opened has the
   * students of a single batch, and crosses out only those who have left that batch.
   */
  const markEnded = (batch: string, ended: boolean) => {
    const isListedBatch = batch === current().place;
    if (isListedBatch) students.change(student, { ended });
  };
  const readEnrolments = async () => (await readDetails(student))?.enrolments;
  const readDocuments = async () => (await readDetails(student))?.documents;
  return memberScreen({
    title: 'Student Details',
    top: () => portrait(current(), uploadModules.studentPhoto, photo => students.change(student, { photo })),
    tabs: {
      Details: details,
      ...(!isSchool && { Batch: enrolmentsOf(current, enrolments, readEnrolments, markEnded) }),
      Documents: documentsTab(id, uploadModules.studentDocuments, documents, readDocuments),
    },
  });
}
/** `record` is the student's id if the screen below is a list of students, which can open the student again. */
async function showStudent(student: Student, record?: string) {
  const reply = await readDetails(student);
  if (!reply) return;
  students.markOpened(student);
  go(studentScreen(student, reply), record);
}
const openStudent = (student: Student) => showStudent(student, student.id);
/** Opens a student who has just been admitted to a batch. The screen below can be the list of batches. */
export async function openAdmitted(id: string, place: string) {
  if (!(await loadStudents(place))) return;
  const student = students.rows.find(one => one.id === id);
  if (student) await showStudent(student);
}
