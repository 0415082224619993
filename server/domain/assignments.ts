/**
 * The rules of assignments. Teachers see the assignments that they have handed out, and students the ones that they
 * were given. Staff who manage the courses see all assignments of the branch.
 */
import {
  type AssignmentRow,
  type GivenRow,
  reviewedText,
  type SubmissionRow,
} from '../../contract/services/assignments.ts';
import { store } from '../store/store.ts';
import { type Caller, mayOpenSql } from './accounts.ts';
import { sessionOf } from './classes.ts';
import { dayLength, monthSpan, now, today, wireTime } from './clock.ts';
import { findAll, findOne, managesCourses } from './courses.ts';
import { addFeedItem } from './feed.ts';
import { fullNameSql } from './names.ts';
import { allPlacesOf, notPromotedBySql, type Place, placeName } from './places.ts';
import { refuse } from './refusals.ts';
import { idOfKey, signedKey } from './secrets.ts';

/** "2027-03-31 23:59:59": pages expect a due day with a time. */
const endOf = (day: string) => `${day} 23:59:59`;

/** The letters of a submission's state in the table. A submission that was given back is `open` again. */
export const stateLetters = { open: 'N', sent: 'S', accepted: 'Y' } as const;
type StateLetter = (typeof stateLetters)[keyof typeof stateLetters];
const stateOf = (letter: StateLetter) => {
  if (letter === stateLetters.accepted) return 'accepted';
  return letter === stateLetters.open ? 'open' : 'sent';
};

export interface Assignment {
  id: number;
  title: string;
  subject: string;
  /** The name of the section, batch or class, such as "7-B". */
  place: string;
  /** The last day for answers: "2027-03-31". */
  due: string;
  /** The account of the teacher who handed it out. */
  author: number;
  author_name: string;
  class: number;
  /** The id of the worksheet. */
  material: number;
  created: number;
  instructions: string;
  /** How many students have the assignment, and how many of their answers were submitted and accepted. */
  students: number;
  submitted: number;
  accepted: number;
}
/** The tables of an assignment, with its worksheet `m`, chapter `c` and subject `s`. */
const fromAssignmentsSql = `
  from assignment join material m on m.id = assignment.material join chapter c on c.id = m.chapter
    join learning_subject s on s.id = c.learning_subject`;
/**
 * Whether a submission counts. Students who have left the class since, or the institute, need not answer any more: of
 * them only those count who did.
 */
const countsSql = `(submission.submitted is not null or exists (
  select 1 from enrolment e join account student on student.id = e.account
  where e.account = submission.account and e.class = assignment.class and e.ended = 0 and student.active = 1))`;
const fromSubmissionsSql = `from submission where submission.assignment = assignment.id and ${countsSql}`;
const wasGivenSql = `exists (select 1 ${fromSubmissionsSql} and account = :account)`;
/** `:seesAll` is 1 for staff who manage the courses. */
const isForStaffSql = '(:seesAll or assignment.author = :account)';
/** Whether the caller may see an assignment. */
const isForCallerSql = ({ student }: Caller) => `s.branch = :branch and ${student ? wasGivenSql : isForStaffSql}`;
const assignmentsSql = `
  select assignment.*, s.name subject, ${fullNameSql} author_name,
    (select count(*) ${fromSubmissionsSql}) students,
    (select count(*) ${fromSubmissionsSql} and state <> '${stateLetters.open}') submitted,
    (select count(*) ${fromSubmissionsSql} and state = '${stateLetters.accepted}') accepted
  ${fromAssignmentsSql} join account a on a.id = assignment.author join person p on p.id = a.person`;

const assignmentsWhere = (caller: Caller, conditionSql: string, values = {}) =>
  findAll<Assignment>(
    caller,
    `${assignmentsSql} where ${isForCallerSql(caller)} and ${conditionSql}
     order by assignment.created desc, assignment.id desc`,
    values,
  );
/** The refusal for somebody who still has a deleted assignment on the screen. Undefined if it was not deleted. */
function refusalIfDeleted(table: 'assignment' | 'submission', id: string | undefined) {
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return refuse('This assignment was deleted meanwhile.');
}
const assignmentById = (caller: Caller, id: number | string | undefined): Assignment | undefined =>
  assignmentsWhere(caller, 'assignment.id = :id', { id: id ?? null })[0];
export function assignmentByKey(caller: Caller, key: string) {
  const id = idOfKey('assignment', key);
  return refusalIfDeleted('assignment', id) ?? assignmentById(caller, id);
}

export const assignmentRow = (caller: Caller, row: Assignment): AssignmentRow => ({
  id: String(row.id),
  title: row.title,
  subject: row.subject,
  place: row.place,
  due: endOf(row.due),
  submitted: `${row.submitted}/${row.students}`,
  // An answer that was given back counts as neither submitted nor reviewed, until the student sends a new one.
  reviewed: `${row.accepted}/${row.students}`,
  author: row.author_name,
  classId: String(row.class),
  created: wireTime(row.created),
  instructions: row.instructions,
  mayChange: row.author === caller.account || managesCourses(caller),
  key: signedKey('assignment', row.id),
});

/*
 * An assignment is listed in each month from the one in which it was given to that of its last day. `:month` is the
 * month's first day, `:from` and `:until` are the moments when it begins and ends.
 */
const wasGivenByThenSql = 'assignment.created < :until';
/** An assignment whose last day was moved to an earlier month is still listed in the month in which it was given. */
const isNotOverBeforeSql = '(assignment.due >= :month or assignment.created >= :from)';
export const runningAssignments = (caller: Caller) => assignmentsWhere(caller, 'assignment.due >= today()');
/**
 * An assignment with late answers is listed in each month up to that of the last one. Otherwise teachers would look for
 * them in vain in the month that the page opens with. Answers that come after more than a year don't count here: the list
 * would become slower with every year of a school.
 */
export const pastAssignments = (caller: Caller, month: string) =>
  assignmentsWhere(
    caller,
    `assignment.due < today() and ${wasGivenByThenSql}
     and (${isNotOverBeforeSql} or assignment.created + ${365 * dayLength} >= :from
       and exists (select 1 from submission where assignment = assignment.id and submitted >= :from))`,
    { month, ...monthSpan(month) },
  );

const waitsForAnswerSql = `exists (
  select 1 ${fromSubmissionsSql} and account = :account and state = '${stateLetters.open}')`;
/** Counts the caller's assignments. `active`: the running ones, for a student the ones that still need an answer. */
export function countAssignments(caller: Caller) {
  const isActiveSql = caller.student ? waitsForAnswerSql : 'assignment.due >= today()';
  return findOne<{ active: number; total: number }>(
    caller,
    `select count(*) total, count(*) filter (where ${isActiveSql}) active
     ${fromAssignmentsSql} where ${isForCallerSql(caller)}`,
  )!;
}

export interface Submission {
  id: number;
  assignment: number;
  account: number;
  state: StateLetter;
  text: string;
  /** The files of the answer, in the form that `contract/attachments.ts` describes. */
  files: string;
  /** When the student sent the answer. */
  submitted: number | null;
  /** The stars and the remark that the teacher gave. */
  rating: number;
  comment: string;
  /** When the teacher reviewed the answer. Null again once the student has sent a new one. */
  reviewed: number | null;
}
/** Whether the student still has to answer. */
export const isOpen = ({ state }: Submission) => state === stateLetters.open;
/** Undefined if the caller may not see the submission. Students may only see their own. */
export function submissionByKey(caller: Caller, key: string) {
  const id = idOfKey('submission', key);
  const submission = store.one<Submission>('select * from submission where id = ?', id);
  if (!submission) return refusalIfDeleted('submission', id);
  const isHidden = caller.student && submission.account !== caller.account;
  return isHidden || !assignmentById(caller, submission.assignment) ? undefined : submission;
}
/**
 * The `state` in the list of an assignment's answers. Staff get the stored one. The page of students shows the teacher's
 * stars beside every answer that isn't `open`, so for them it depends on whether the answer was reviewed.
 */
function stateInAnswers({ student }: Caller, { state, reviewed }: Submission) {
  if (!student) return stateOf(state);
  if (reviewed === null) return 'open';
  const wasGivenBack = state !== stateLetters.accepted;
  return wasGivenBack ? 'sent' : 'accepted';
}
/** The answers to an assignment, for its teacher. A student gets only their own answer. */
export const submissionsTo = (caller: Caller, { id }: Assignment) =>
  store
    .all<Submission & { name: string; admission: string | null }>(
      `select submission.*, ${fullNameSql} name, d.admission_id admission
       from assignment join submission on submission.assignment = assignment.id
         join account a on a.id = submission.account join person p on p.id = a.person
         left join details d on d.account = a.id
       where assignment.id = :assignment and (:isStaff = 1 or submission.account = :account) and ${countsSql}
       order by lower(${fullNameSql}), submission.id`,
      { assignment: id, isStaff: Number(!caller.student), account: caller.account },
    )
    .map(
      (row): SubmissionRow => ({
        state: stateInAnswers(caller, row),
        student: row.admission ? `${row.name} (${row.admission})` : row.name,
        text: row.text,
        files: row.files,
        comment: row.comment,
        rating: row.rating,
        account: String(row.account),
        key: signedKey('submission', row.id),
      }),
    );

/** An assignment with the submission of one student. */
interface GivenAssignment
  extends Pick<Assignment, 'id' | 'title' | 'subject' | 'due' | 'created' | 'instructions'>,
    Pick<Submission, 'state' | 'submitted' | 'comment' | 'rating' | 'reviewed'> {
  /** The id of the submission. */
  submission: number;
}
/** Assignments that were given to the caller, who is a student. */
const givenWhere = ({ account, branch }: Caller, conditionSql: string, orderSql: string, values = {}) =>
  store
    .all<GivenAssignment>(
      `select assignment.*, s.name subject, submission.id submission, submission.state, submission.submitted,
         submission.comment, submission.rating, submission.reviewed
       ${fromAssignmentsSql} join submission on submission.assignment = assignment.id and submission.account = :account
       where s.branch = :branch and ${countsSql} and ${conditionSql} order by ${orderSql}`,
      { account, branch, ...values },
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
        state: stateOf(row.state),
        // After an answer was given back and sent again, the stored stars are still those of the first answer.
        rating: row.reviewed === null ? 0 : row.rating,
        instructions: row.instructions,
        key: signedKey('assignment', row.id),
        submission: signedKey('submission', row.submission),
      }),
    );
/** The assignments that wait for a student's answer, ordered by the day on which they are due. */
export const waitingFor = (caller: Caller) =>
  givenWhere(caller, `submission.state = '${stateLetters.open}'`, 'assignment.due, assignment.id');
/**
 * A student's assignments of a month, the newest first. An assignment that was submitted late is listed in each month
 * up to that of its submission.
 */
export function givenInMonth(caller: Caller, month: string, { onlySubmitted }: { onlySubmitted: boolean }) {
  const isWantedSql = onlySubmitted ? `submission.state <> '${stateLetters.open}'` : 'true';
  return givenWhere(
    caller,
    `${isWantedSql} and ${wasGivenByThenSql} and (${isNotOverBeforeSql} or submission.submitted >= :from)`,
    'assignment.created desc, assignment.id desc',
    { month, ...monthSpan(month) },
  );
}

/** The sections of the classes that study a subject. A class without sections is listed itself. */
export function studyPlaces(caller: Caller, subject: number) {
  const classes = new Set(
    store
      .all<{ class: number }>('select class from subject_class where learning_subject = ?', subject)
      .map(row => row.class),
  );
  return allPlacesOf(caller, sessionOf(caller, caller.academicSession)).filter(place => classes.has(place.class));
}
/** The students of a place, without those who were already promoted to a later class. */
export const studentsIn = ({ branch, academicSession: session }: Caller, { class: classId, section }: Place) =>
  store.all<{ id: number; name: string; maySignIn: number }>(
    `select a.id, ${fullNameSql} name, ${mayOpenSql} "maySignIn" from enrolment e join account a on a.id = e.account
       join person p on p.id = a.person
     where e.class = :class and e.section is :section and e.ended = 0 and a.active = 1 and a.branch = :branch
       and ${notPromotedBySql(':session')}
     order by lower(${fullNameSql}), a.id`,
    { class: classId, section, branch, session },
  );
/** The students to whom an assignment can be given. Those whose batches are all over can't sign in to read it. */
export const studentsToChoose = (caller: Caller, place: Place) =>
  studentsIn(caller, place).filter(({ maySignIn }) => maySignIn);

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
      place: placeName(place, '-'),
      title,
      instructions,
      due,
      created: time,
    });
    // A call can name the same student twice.
    for (const student of new Set(students)) store.addWithoutId('submission', { assignment: id, account: student });
    return id;
  });
}

/** Tells students something. In their feeds, newer news about the same `record` replaces this. */
export const tellStudents = ({ type, branch }: Caller, students: readonly number[], text: string, record?: number) =>
  addFeedItem({
    type,
    kind: 'Assignment',
    record,
    text,
    audience: students.map(account => ({ account })),
    mailedBy: branch,
  });

/** The worksheet that was handed out. */
export const handedOutFile = ({ material }: Assignment) =>
  store.one<{ id: number; title: string; size: number; link: string; duration: string }>(
    'select id, title, size, link, duration from material where id = ?',
    material,
  )!;
export const changeAssignment = (
  { id }: Assignment,
  { title, instructions, due }: Record<'title' | 'instructions' | 'due', string>,
) => store.change('assignment', id, { title, instructions, due });
const textOf = ({ subject, title }: Pick<Assignment, 'subject' | 'title'>) => `${subject}: ${title}`;
const studentsOf = ({ id }: Assignment) =>
  store
    .all<{ account: number }>('select account from submission where assignment = ?', id)
    .map(({ account }) => account);
/** Tells the students of a new assignment about it. */
export function announce(caller: Caller, id: number) {
  const assignment = assignmentById(caller, id)!;
  tellStudents(caller, studentsOf(assignment), textOf(assignment), id);
}
/** Deletes an assignment. Students who could still answer it are told, since they would look for it in vain. */
export function removeAssignment(caller: Caller, assignment: Assignment) {
  if (assignment.due >= today()) {
    const text = `${textOf(assignment)} was taken back.`;
    tellStudents(caller, studentsOf(assignment), text, assignment.id);
  }
  store.run('delete from assignment where id = ?', assignment.id);
}

export const titleOf = ({ assignment }: Submission) =>
  store.one<{ title: string }>('select title from assignment where id = ?', assignment)!.title;
/** The `reviewedText` of an answer as it is now. */
export const currentText = (submission: Submission) =>
  reviewedText({ ...submission, state: stateOf(submission.state) });
export const review = (
  { id }: Submission,
  { accepted, rating, comment }: { accepted: boolean; rating: number; comment: string },
) =>
  store.change('submission', id, {
    state: accepted ? stateLetters.accepted : stateLetters.open,
    rating,
    comment,
    reviewed: now(),
  });
export const submit = ({ id }: Submission, text: string, files: string) =>
  store.change('submission', id, { state: stateLetters.sent, text, files, submitted: now(), reviewed: null });
