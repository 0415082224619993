/** The forms that hand out an assignment and change one. */
import { html } from 'lit-html';
import { unescapeName } from '../../../../contract/attachments.ts';
import { required, text } from '../../../../contract/rules.ts';
import type { AssignmentRow } from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { splitChoices } from '../../../kit/fields.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go, isOnTop } from '../../../kit/screens.ts';
import { nameContains, searchBox } from '../../../kit/search.ts';
import { type Option, optionsOf } from '../../../kit/select.ts';
import type { Call } from '../../../remote/client.ts';
import { courses } from '../courses/server.ts';
import { notPast } from '../months.ts';
import { service } from './assignment.ts';

/** The options of a select field. Undefined until they have loaded. */
type Options = readonly Option[] | undefined;
const lists = store({
  subjects: [] as Options,
  chapters: [] as Options,
  /** The files of the chosen chapter that can be handed out. */
  worksheets: [] as Options,
  places: [] as Options,
  students: [] as Options,
});
/** The name that somebody types to find a student of the class. */
const search = store({ student: '' });

/** For each of these fields, the lists that depend on its choice. They are empty while nothing is chosen. */
const dependentLists = { subject: ['chapters', 'places'], chapter: ['worksheets'], place: ['students'] } as const;
type FieldWithLists = keyof typeof dependentLists;
function setLists(field: FieldWithLists, options: Options) {
  for (const name of dependentLists[field]) lists[name] = options;
}
const emptyLists = () => {
  for (const field of ['subject', 'chapter', 'place'] as const) setLists(field, []);
};
/** Loads the lists that depend on the choice in `field`. `call` gets the chosen key. */
async function fillLists<Reply>(
  field: FieldWithLists,
  call: (key: string) => Call<Reply>,
  toLists: (reply: Reply) => Partial<typeof lists>,
) {
  const key = form.values[field];
  if (!key) return setLists(field, []);
  setLists(field, undefined);
  const reply = await ask(call(key));
  const wasChangedMeanwhile = form.values[field] !== key;
  if (wasChangedMeanwhile) return;
  if (reply) {
    Object.assign(lists, toLists(reply));
    return;
  }
  // The call has failed. The field is emptied, so that the person can choose again, which loads the lists again.
  form.fill({ [field]: '' });
  setLists(field, []);
}
function chooseSubject() {
  form.fill({ chapter: '', file: '', place: '', students: '' });
  emptyLists();
  return loadSubjectLists();
}
function loadSubjectLists() {
  return fillLists(
    'subject',
    subject => service.chaptersAndPlaces({ subject }),
    ({ chapters, places }) => ({
      chapters: optionsOf(chapters, 'key'),
      places: optionsOf(places, 'key'),
    }),
  );
}
function chooseChapter() {
  form.fill({ file: '' });
  return loadChapterLists();
}
function loadChapterLists() {
  return fillLists(
    'chapter',
    chapter => service.worksheets({ chapter }),
    ({ worksheets }) => ({ worksheets: optionsOf(worksheets, 'key') }),
  );
}
function choosePlace() {
  form.fill({ students: '' });
  return loadPlaceLists();
}
async function loadPlaceLists() {
  search.student = '';
  await fillLists(
    'place',
    place => service.students({ place }),
    ({ students }) => ({ students: optionsOf(students, 'key') }),
  );
  // On a phone all students are chosen at first, because most assignments are for the whole class. In the web edition
  // nobody is chosen at first, because the names of a few students are quickly typed on a keyboard.
  if (!WEB && !form.values.students) form.fill({ students: everybody() });
}
const everybody = () => (lists.students ?? []).map(({ value }) => value).join();

/** Each class can have its own subject of the same name. Only then are the classes shown too: "English (7)". */
const subjectOptions = (subjects: readonly { key: string; name: string; classes: string }[]) =>
  subjects.map(({ key, name, classes }) => {
    const isOnlyOne = subjects.filter(other => other.name === name).length === 1;
    return { value: key, label: isOnlyOne || !classes ? name : `${name} (${unescapeName(classes)})` };
  });

const mustBeChosen = (problem: string) => (value: string) => (value ? undefined : problem);
/**
 * A draft can name a worksheet that was deleted since. The field then looks as if nothing were chosen. While the list
 * loads, the worksheet counts as there.
 */
const isWorksheetThere = (file: string) => lists.worksheets?.some(({ value }) => value === file) ?? true;
const problemOfDue = (day: string) => (day ? notPast(day) : 'Please select Submit Date');
function studentOptions() {
  if (!WEB) return lists.students;
  return lists.students?.map(option => ({ ...option, hidden: !nameContains(option.label, search.student) }));
}
const form = createForm([
  { name: 'title', label: 'Assignment Title', rule: text(1, 50) },
  { name: 'subject', label: 'Subject', kind: 'select', options: () => lists.subjects, onChange: chooseSubject },
  { name: 'chapter', label: 'Chapter', kind: 'select', options: () => lists.chapters, onChange: chooseChapter },
  {
    name: 'file',
    label: 'Assignment',
    kind: 'select',
    options: () => lists.worksheets,
    check: file => (file && isWorksheetThere(file) ? undefined : 'Please select Assignment'),
  },
  {
    name: 'due',
    label: 'Submit By',
    kind: 'date',
    min: schoolDay,
    check: problemOfDue,
  },
  {
    name: 'place',
    label: 'Class',
    kind: 'select',
    options: () => lists.places,
    onChange: choosePlace,
    check: mustBeChosen('Please select Class'),
  },
  {
    name: 'students',
    label: 'Students',
    kind: 'several',
    options: studentOptions,
    check: mustBeChosen('Please select at least one student'),
  },
  { name: 'instructions', label: 'Instructions', kind: 'area', rule: text(0, 500) },
]);
/** Enter in the search box ticks the first student who was found. Without this function, Enter would save the form. */
function tickFirstFound(event: KeyboardEvent) {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  if (!search.student.trim()) return;
  const firstFound = lists.students?.find(({ label }) => nameContains(label, search.student));
  if (!firstFound) return;
  const chosen = new Set([...splitChoices(form.values.students), firstFound.value]);
  form.write('students', [...chosen].join());
  search.student = '';
}
const studentSearch = () =>
  html`<div class="field" @keydown=${tickFirstFound}>${searchBox('Search student', search.student, text => {
    search.student = text;
  })}</div>`;

const noWorksheetHint = () =>
  html`<p class="hint">This chapter has no file to hand out. Open the chapter under "Files", and add one with the tag
    "Assignment".</p>`;
const allOrNone = () => html`<p class="all-or-none">
  <button class="quiet" @click=${() => form.write('students', everybody())}>All students</button>
  <button class="quiet" @click=${() => form.write('students', '')}>None</button></p>`;

function addingView() {
  const hasNoWorksheet = form.values.chapter && lists.worksheets?.length === 0;
  const hasStudents = !!lists.students?.length;
  const studentsField = form.values.place ? form.fields(['students']) : '';
  return html`<div class="form">
    ${form.fields(['title', 'subject', 'chapter', 'file'])}
    ${hasNoWorksheet ? noWorksheetHint() : ''}
    ${form.fields(['due', 'place'])}
    ${WEB && hasStudents ? studentSearch() : ''}${studentsField}${hasStudents ? allOrNone() : ''}
    ${form.fields(['instructions'])}</div>`;
}
/**
 * Opens the form for a new assignment. `refresh` reads the list again after a failure, because the assignment may have
 * been added although no reply came. `showDue` opens the tab and month that list assignments due on a day.
 */
export async function handOut(refresh: () => unknown, showDue: (due: string) => unknown) {
  const reply = await ask(courses.subjects(), { coversPage: true });
  if (!reply) return;
  form.openDraft('assignment new');
  emptyLists();
  lists.subjects = subjectOptions(reply.subjects);
  go(
    formScreen({
      title: 'Assign Assignment',
      form,
      keepsDraft: true,
      view: addingView,
      async save({ students, ...values }) {
        const call = service.addAssignment({ ...values, students: splitChoices(students) }, form);
        const isAdded = await ask(call, { successText: texts.created, onFailure: refresh });
        if (!isAdded) return false;
        emptyLists();
        void showDue(values.due);
        return true;
      },
    }),
  );
  // The form still has what was entered earlier and not saved: its fields need their options.
  const { subject, chapter, place } = form.values;
  if (subject) void loadSubjectLists();
  if (chapter) void loadChapterLists();
  if (place) void loadPlaceLists();
}

const changeForm = createForm([
  { name: 'title', label: 'Title', rule: text(1, 50) },
  {
    name: 'due',
    label: 'Submit By',
    kind: 'date',
    rule: required,
    // An assignment that is over can be changed without giving it a new day.
    check: due => (changeForm.changed().includes('due') ? notPast(due) : undefined),
  },
  { name: 'instructions', label: 'Instructions', kind: 'area', rule: text(0, 500) },
]);
const fieldsOf = ({ title, due, instructions }: AssignmentRow) => ({ title, due: due.slice(0, 10), instructions });
export function changeAssignment(row: AssignmentRow, showDue: (due: string) => unknown) {
  const { id, key: assignment } = row;
  changeForm.openDraft(`assignment ${id}`, fieldsOf(row));
  const screen = formScreen({
    title: 'Edit Assignment',
    form: changeForm,
    editsRecord: true,
    async save(values) {
      const changes = { changed: changeForm.changed(), seen: changeForm.seen() };
      const reply = await ask(service.changeAssignment({ ...values, assignment, ...changes }), {
        successText: texts.updated,
        // A colleague may have changed the assignment meanwhile: the form then shows the newer texts.
        async onFailure() {
          const newer = (await ask(service.assignment({ assignment }), { quiet: true }))?.assignments[0];
          // The teacher may have opened another assignment in the same form since.
          if (newer && isOnTop(screen)) changeForm.takeNewer(fieldsOf(newer));
        },
      });
      if (reply) void showDue(values.due);
      return reply;
    },
  });
  go(screen);
}
