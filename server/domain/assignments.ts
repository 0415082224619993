/** Who has which assignments: staff their own, those who run the courses all of the branch, students what they got. */
import type { AssignmentRow, GivenRow, SubmissionRow } from '../../contract/services/assignments.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { sessionOf } from './classes.ts';
import { indianTime, now, wireTime } from './clock.ts';
import { managesCourses, sqlValues } from './courses.ts';
import { addFeedItem } from './feed.ts';
import { nameOf } from './names.ts';
import { allPlacesOf, type Place, staysUntil } from './places.ts';
import { refuse } from './refusals.ts';
import { opaque, reveal } from './secrets.ts';

/** A day's last second, since readers expect a time. */
const endOf = (day: string) => `${day} 23:59:59`;

interface StoredAssignment {
  id: number;
  title: string;
  subject: string;
  place: string;
  due: string;
  author: number;
  author_name: string;
  class: number;
  material: number;
  created: number;
  instructions: string;
  students: number;
  submitted: number;
  accepted: number;
}
const fromSql = `
  from assignment t join material m on m.id = t.material join chapter c on c.id = m.chapter
    join learning_subject s on s.id = c.learning_subject`;
const isTheirsSql = ({ student }: Caller) =>
  `s.branch = :branch and ${
    student
      ? 'exists (select 1 from submission where assignment = t.id and account = :account)'
      : '(:all or t.author = :account)'
  }`;
const assignmentsSql = `
  select t.*, s.name subject, ${nameOf('p')} author_name,
    (select count(*) from submission where assignment = t.id) students,
    (select count(*) from submission where assignment = t.id and state <> 'N') submitted,
    (select count(*) from submission where assignment = t.id and state = 'Y') accepted
  ${fromSql} join account a on a.id = t.author join person p on p.id = a.person`;

const findAssignments = (caller: Caller, condition: string, more = {}) =>
  store.all<StoredAssignment>(
    `${assignmentsSql} where ${isTheirsSql(caller)} and ${condition} order by t.created desc, t.id desc`,
    {
      ...sqlValues(caller),
      ...more,
    },
  );
export type Assignment = StoredAssignment;
/** A teacher may have deleted what is still open elsewhere. */
function refusalIfDeleted(table: 'assignment' | 'submission', id: string | undefined) {
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return refuse('This assignment was deleted meanwhile.');
}
const assignmentById = (caller: Caller, id: number | string | undefined): Assignment | undefined =>
  findAssignments(caller, 't.id = :id', { id: id ?? null })[0];
export function assignmentByKey(caller: Caller, key: string) {
  const id = reveal('assignment', key);
  return refusalIfDeleted('assignment', id) ?? assignmentById(caller, id);
}

export const assignmentRow = (caller: Caller, row: Assignment): AssignmentRow => ({
  id: String(row.id),
  title: row.title,
  subject: row.subject,
  place: row.place,
  due: endOf(row.due),
  submitted: `${row.submitted}/${row.students}`,
  reviewed: `${row.accepted}/${row.students}`,
  author: row.author_name,
  classId: String(row.class),
  created: wireTime(row.created),
  instructions: row.instructions,
  mayChange: row.author === caller.account || managesCourses(caller),
  key: opaque('assignment', row.id),
});

/** An assignment belongs to every month from the day on which it was given to its last day, and at least to the first. */
const wasInMonthSql = 't.created < :ends and (t.due >= :month or t.created >= :begins)';
/** The moments at which a month begins and ends in India. */
function momentsOf(month: string) {
  const next = new Date(month);
  next.setUTCMonth(next.getUTCMonth() + 1);
  return { begins: Date.parse(month) - indianTime, ends: next.getTime() - indianTime };
}
export const runningAssignments = (caller: Caller) => findAssignments(caller, 't.due >= today()');
export const pastAssignments = (caller: Caller, month: string) =>
  findAssignments(caller, `t.due < today() and ${wasInMonthSql}`, { month, ...momentsOf(month) });

/** How many run, for a student how many wait for an answer, and how many there are. */
export const countAssignments = (caller: Caller) =>
  store.one<{ active: number; total: number }>(
    `select count(*) total, count(*) filter (where ${
      caller.student
        ? "exists (select 1 from submission where assignment = t.id and account = :account and state = 'N')"
        : 't.due >= today()'
    }) active ${fromSql} where ${isTheirsSql(caller)}`,
    sqlValues(caller),
  )!;

const states = { N: 'open', S: 'sent', Y: 'accepted' } as const;
interface StoredSubmission {
  id: number;
  assignment: number;
  account: number;
  state: keyof typeof states;
  text: string;
  files: string;
  submitted: number | null;
  rating: number;
  comment: string;
  reviewed: number | null;
}
export type Submission = StoredSubmission;
/** An answer is expected. */
export const isOpen = ({ state }: Submission) => state === 'N';
/** Students have their own alone. */
export function submissionByKey(caller: Caller, key: string) {
  const id = reveal('submission', key);
  const found = store.one<Submission>('select * from submission where id = ?', id);
  if (!found) return refusalIfDeleted('submission', id);
  const isHidden = caller.student && found.account !== caller.account;
  return isHidden || !assignmentById(caller, found.assignment) ? undefined : found;
}
export const submissionsTo = (caller: Caller, { id }: Assignment) =>
  store
    .all<Submission & { name: string; admission: string | null }>(
      `select u.*, ${nameOf('p')} name, d.admission_id admission from submission u join account a on a.id = u.account
         join person p on p.id = a.person left join details d on d.account = a.id
       where u.assignment = ? and (? or u.account = ?) order by name, u.id`,
      id,
      Number(!caller.student),
      caller.account,
    )
    .map((row): SubmissionRow => {
      const isNew = caller.student ? row.reviewed === null : isOpen(row);
      return {
        state: isNew ? 'open' : row.state === 'Y' ? 'accepted' : 'sent',
        student: row.name + (row.admission ? ` (${row.admission})` : ''),
        text: row.text,
        files: row.files,
        comment: row.comment,
        rating: row.rating,
        account: String(row.account),
        key: opaque('submission', row.id),
      };
    });

/** What a student got, the newest first; what waits for an answer in the order of its date. */
export const givenTo = (caller: Caller, kind: 'open' | 'submitted' | 'all', month: string) =>
  store
    .all<StoredAssignment & Submission & { submission: number }>(
      `select t.*, s.name subject, u.id submission, u.state, u.submitted, u.comment, u.rating, u.reviewed
       ${fromSql} join submission u on u.assignment = t.id and u.account = :account
       where s.branch = :branch and ${
         kind === 'open'
           ? "u.state = 'N' order by t.due, t.id"
           : `(:kind = 'all' or u.state <> 'N') and (${wasInMonthSql} or t.created < :ends and u.submitted >= :begins)
              order by t.created desc, t.id desc`
       }`,
      kind === 'open'
        ? { account: caller.account, branch: caller.branch }
        : { account: caller.account, branch: caller.branch, kind, month, ...momentsOf(month) },
    )
    .map(
      (row): GivenRow => ({
        id: String(row.id),
        title: row.title,
        subject: row.subject,
        due: endOf(row.due),
        submitted: row.submitted ? wireTime(row.submitted) : null,
        remark: row.comment,
        created: wireTime(row.created),
        state: states[row.state],
        // Stars are for what was reviewed, not for what was sent since.
        rating: row.reviewed === null ? 0 : row.rating,
        instructions: row.instructions,
        key: opaque('assignment', row.id),
        submission: opaque('submission', row.submission),
      }),
    );

export const labelOf = ({ name, className }: Place) => [className, name].filter(Boolean).join('-');
/** Where a subject is studied: the sections of its classes. */
export function studyPlaces(caller: Caller, subject: number) {
  const classes = new Set(
    store
      .all<{ class: number }>('select class from subject_class where learning_subject = ?', subject)
      .map(row => row.class),
  );
  return allPlacesOf(caller, sessionOf(caller, caller.academicSession)).filter(place => classes.has(place.class));
}
export const studentsIn = ({ branch, academicSession: session }: Caller, place: Place) =>
  store.all<{ id: number; name: string }>(
    `select a.id, ${nameOf('p')} name from enrolment e join account a on a.id = e.account
       join person p on p.id = a.person
     where e.class = ? and e.section is ? and e.ended = 0 and a.active = 1 and a.branch = ? and ${staysUntil('?')}
     order by name, a.id`,
    place.class,
    place.section,
    branch,
    session,
  );

export interface NewAssignment {
  material: number;
  place: Place;
  title: string;
  instructions: string;
  due: string;
  students: readonly number[];
}
export function handOut(
  author: number,
  { material, place, title, instructions, due, students }: NewAssignment,
  time = now(),
) {
  return store.transaction(() => {
    const id = store.add('assignment', {
      material,
      author,
      class: place.class,
      place: labelOf(place),
      title,
      instructions,
      due,
      created: time,
    });
    for (const student of new Set(students)) store.addWithoutId('submission', { assignment: id, account: student });
    return id;
  });
}

/** Students hear of what waits for them. */
export const tellStudents = ({ type, branch }: Caller, students: readonly number[], text: string) =>
  addFeedItem({
    type,
    kind: 'Assignment',
    text,
    audience: students.map(account => ({ account })),
    mailedFrom: branch,
  });

/** The worksheet that was handed out. */
export const handedOutFile = ({ material }: Assignment) =>
  store.one<{ id: number; title: string; size: number; link: string; duration: string }>(
    'select id, title, size, link, duration from material where id = ?',
    material,
  )!;
type Typed = Record<'title' | 'instructions' | 'due', string>;
export const changeAssignment = ({ id }: Assignment, { title, instructions, due }: Typed) =>
  store.run('update assignment set title = ?, instructions = ?, due = ? where id = ?', title, instructions, due, id);
export const removeAssignment = ({ id }: Assignment) => store.run('delete from assignment where id = ?', id);

export const titleOf = ({ assignment }: Submission) =>
  store.one<{ title: string }>('select title from assignment where id = ?', assignment)!.title;
export const review = (
  { id }: Submission,
  { accepted, rating, comment }: { accepted: boolean; rating: number; comment: string },
) =>
  store.run(
    'update submission set state = ?, rating = ?, comment = ?, reviewed = ? where id = ?',
    accepted ? 'Y' : 'N',
    rating,
    comment,
    now(),
    id,
  );
export const submit = ({ id }: Submission, text: string, files: string) =>
  store.run(
    "update submission set state = 'S', text = ?, files = ?, submitted = ?, reviewed = null where id = ?",
    text,
    files,
    now(),
    id,
  );
