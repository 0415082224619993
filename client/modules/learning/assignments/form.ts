/** Handing out an assignment, and changing one. */
import { html } from 'lit-html';
import { required, text } from '../../../../contract/rules.ts';
import type { AssignmentRow } from '../../../../contract/services/assignments.ts';
import { ask } from '../../../kit/ask.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { picked } from '../../../kit/fields.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { texts } from '../../../kit/messages.ts';
import { go } from '../../../kit/screens.ts';
import { nameContains, searchBox } from '../../../kit/search.ts';
import { type Option, optionsOf } from '../../../kit/select.ts';
import { courses } from '../courses/server.ts';
import { notPast } from '../months.ts';
import { service } from './assignment.ts';

/** Nothing while a list is on its way. */
type Options = readonly Option[] | undefined;
const none = { chapters: [] as Options, files: [] as Options, places: [] as Options, students: [] as Options };
const lists = store({ ...none, subjects: [] as Options });
/** The name that is looked for among a class. */
const search = store({ student: '' });

const follow = { subject: { chapters: [], places: [] }, chapter: { files: [] }, place: { students: [] } } as const;
/** Fills lists from a call; an answer for what was chosen before is dropped. */
async function fill<Reply>(
  name: keyof typeof follow,
  call: (key: string) => Promise<Reply>,
  read: (reply: Reply) => Partial<typeof lists>,
) {
  const key = form.values[name];
  if (!key) return undefined;
  const reply = await ask(call(key));
  if (form.values[name] !== key) return undefined;
  // It can be chosen once more, and is asked for again then.
  if (!reply) form.fill({ [name]: '' });
  Object.assign(lists, reply ? read(reply) : follow[name]);
  return reply;
}
function chooseSubject() {
  form.fill({ chapter: '', file: '', place: '', students: '' });
  Object.assign(lists, none);
  return readSubject();
}
function readSubject() {
  Object.assign(lists, { chapters: undefined, places: undefined });
  return fill(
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
  return readChapter();
}
function readChapter() {
  lists.files = undefined;
  return fill(
    'chapter',
    chapter => service.worksheets({ chapter }),
    ({ worksheets }) => ({ files: optionsOf(worksheets, 'key') }),
  );
}
function choosePlace() {
  form.fill({ students: '' });
  return readPlace();
}
async function readPlace() {
  lists.students = undefined;
  search.student = '';
  await fill(
    'place',
    place => service.students({ place }),
    ({ students }) => ({ students: optionsOf(students, 'key') }),
  );
  // With keys a few are found sooner than the others are taken out.
  if (!WEB && !form.values.students) form.fill({ students: everybody() });
}
const everybody = () => (lists.students ?? []).map(({ value }) => value).join();

const wanted = (text: string) => (value: string) => (value ? undefined : text);
const isDue = (day: string) => (day ? notPast(day) : 'Please select Submit Date');
const form = createForm([
  { name: 'title', label: 'Assignment Title', rule: text(1, 50) },
  { name: 'subject', label: 'Subject', kind: 'select', options: () => lists.subjects, changed: chooseSubject },
  { name: 'chapter', label: 'Chapter', kind: 'select', options: () => lists.chapters, changed: chooseChapter },
  {
    name: 'file',
    label: 'Assignment',
    kind: 'select',
    options: () => lists.files,
    check: wanted('Please select Assignment'),
  },
  {
    name: 'due',
    label: 'Submit By',
    kind: 'date',
    min: schoolDay,
    check: isDue,
  },
  {
    name: 'place',
    label: 'Class',
    kind: 'select',
    options: () => lists.places,
    changed: choosePlace,
    check: wanted('Please select Class'),
  },
  {
    name: 'students',
    label: 'Students',
    kind: 'several',
    options: () =>
      WEB ? lists.students?.map(one => ({ ...one, hidden: !nameContains(one.label, search.student) })) : lists.students,
    check: wanted('Please select at least one student'),
  },
  { name: 'instructions', label: 'Instructions', kind: 'area', rule: text(0, 500) },
]);
/** Enter takes the first one that was found, and does not save yet. */
function takeFound(event: KeyboardEvent) {
  if (event.key !== 'Enter') return;
  event.preventDefault();
  const found = search.student.trim() && lists.students?.find(({ label }) => nameContains(label, search.student));
  if (!found) return;
  const chosen = new Set([...picked(form.values.students), found.value]);
  form.write('students', [...chosen].join());
  search.student = '';
}
const studentSearch = () =>
  html`<div class="field" @keydown=${takeFound}>${searchBox('Search student', search.student, text => {
    search.student = text;
  })}</div>`;

const addingView = () => html`<div class="form">
    ${form.fields(['title', 'subject', 'chapter', 'file'])}
    ${
      form.values.chapter && lists.files?.length === 0
        ? html`<p class="hint">This chapter has no file to hand out. Open the chapter under "Files", and add one with the tag
            "Assignment".</p>`
        : ''
    }
    ${form.fields(['due', 'place'])}
    ${WEB && lists.students?.length ? studentSearch() : ''}${form.values.place ? form.fields(['students']) : ''}${
      lists.students?.length
        ? html`<p class="all-or-none">
            <button class="quiet" @click=${() => form.write('students', everybody())}>All students</button>
            <button class="quiet" @click=${() => form.write('students', '')}>None</button></p>`
        : ''
    }
    ${form.fields(['instructions'])}</div>`;
/** `show` opens the list where what is due on a day stands. */
export async function handOut(reload: () => unknown, show: (due: string) => unknown) {
  const reply = await ask(courses.subjects(), { cover: true });
  if (!reply) return;
  form.begin('assignment new');
  Object.assign(lists, none, { subjects: optionsOf(reply.subjects, 'key') });
  go(
    formScreen({
      title: 'Assign Assignment',
      form,
      keeps: true,
      view: addingView,
      async save({ students, ...values }) {
        const call = service.addAssignment({ ...values, students: picked(students) }, form);
        const done = await ask(call, { done: texts.created, failed: reload });
        if (!done) return false;
        Object.assign(lists, none);
        void show(values.due);
        return true;
      },
    }),
  );
  // What was begun earlier is there again, and needs its lists.
  const { subject, chapter, place } = form.values;
  if (subject) void readSubject();
  if (chapter) void readChapter();
  if (place) void readPlace();
}

const fields = createForm([
  { name: 'title', label: 'Title', rule: text(1, 50) },
  {
    name: 'due',
    label: 'Submit By',
    kind: 'date',
    rule: required,
    check: due => (fields.changed().includes('due') ? notPast(due) : undefined),
  },
  { name: 'instructions', label: 'Instructions', kind: 'area', rule: text(0, 500) },
]);
const fieldsOf = ({ title, due, instructions }: AssignmentRow) => ({ title, due: due.slice(0, 10), instructions });
export function change(row: AssignmentRow, show: (due: string) => unknown) {
  const { id, key: assignment } = row;
  fields.begin(`assignment ${id}`, fieldsOf(row));
  go(
    formScreen({
      title: 'Edit Assignment',
      form: fields,
      edits: true,
      async save(values) {
        const written = { changed: fields.changed(), seen: fields.seen() };
        const reply = await ask(service.changeAssignment({ ...values, assignment, ...written }), {
          done: texts.updated,
          async failed() {
            const newer = (await ask(service.assignment({ assignment }), { quiet: true }))?.assignments[0];
            if (newer) fields.takeNewer(fieldsOf(newer));
          },
        });
        if (reply) void show(values.due);
        return reply;
      },
    }),
  );
}
