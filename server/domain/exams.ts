/**
 * Exams, and who has which. Staff see those that they wrote and those about subjects that they write; those who manage
 * the courses see all of the branch; students see the published ones that they sit.
 */
import { escapeName } from '../../contract/attachments.ts';
import { holds } from '../../contract/rights.ts';
import { type ExamRow, toSections } from '../../contract/services/exams.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { sessionOf } from './classes.ts';
import { dayOf, monthSpan, now, timeOf } from './clock.ts';
import { managesCourses, sqlValues } from './courses.ts';
import { fullNameSql } from './names.ts';
import { tellPeople } from './news.ts';
import { allPlacesOf, staysUntilSql } from './places.ts';
import { opaque, reveal } from './secrets.ts';

export interface ExamFields {
  title: string;
  starts: number;
  ends: number;
  shuffle: number;
  instructions: string;
  practice: number;
}
export interface Exam extends ExamFields {
  id: number;
  branch: number;
  author: number;
  /** A letter of `stateLetters`. */
  state: 'D' | 'P';
  /** It was published once. */
  locked: number;
  results: number;
  /** A student has read the right answers. */
  revealed: number;
  rechecks: number;
  marks_hidden: number;
  created: number;
}
/** As an exam's `state` is kept. */
const stateLetters = { draft: 'D', published: 'P' } as const;
export const isPublished = ({ state }: Pick<Exam, 'state'>) => state === stateLetters.published;

const sitsSql = `e.state = 'P' and exists (
  select 1 from exam_part p join exam_sitter t on t.part = p.id where p.exam = e.id and t.account = :account)`;
const writesSql = `(:all or e.author = :account or exists (
  select 1 from exam_part p join subject_author w on w.learning_subject = p.learning_subject
  where p.exam = e.id and w.account = :account))`;
/** Those of a caller's exams for which a piece of SQL holds, with its values. */
export const examsWhere = (caller: Caller, conditionSql: string, more = {}) =>
  store.all<Exam>(
    `select e.* from exam e
     where e.branch = :branch and ${caller.student ? sitsSql : writesSql} and ${conditionSql} order by e.starts, e.id`,
    { ...sqlValues(caller), all: Number(mayPublish(caller, { practice: 0 })), ...more },
  );
export const examsOfMonth = (caller: Caller, day: string, state: keyof typeof stateLetters) =>
  examsWhere(caller, 'e.state = :state and e.starts >= :from and e.starts < :until', {
    state: stateLetters[state],
    ...monthSpan(day),
  });
export const examById = (caller: Caller, id: number | string | undefined) =>
  examsWhere(caller, 'e.id = :id', { id: id ?? null })[0];
export const examByKey = (caller: Caller, key: string) => examById(caller, reveal('exam', key));
/** Only its author changes an exam, and only while it is not published. */
export const isDraftOf = ({ account }: Caller, exam: Exam) => exam.author === account && !isPublished(exam);
export function draftByKey(caller: Caller, key: string) {
  const exam = examByKey(caller, key);
  return exam && isDraftOf(caller, exam) ? exam : undefined;
}

/**
 * Whoever writes a subject writes exams. They are published by those who manage the courses and by whom the institute's
 * file names; practices by everybody.
 */
export const mayWriteExams = (caller: Caller) =>
  managesCourses(caller) || Boolean(store.one('select 1 from subject_author where account = ?', caller.account));
export const mayPublish = (caller: Caller, { practice }: Pick<Exam, 'practice'>) =>
  practice === 1 || managesCourses(caller) || holds(caller, 'publishExams');

/** A class that sits an exam, and the subject in which it does. */
interface Part {
  id: number;
  class: number;
  className: string;
  subject: number;
  subjectName: string;
}
export const partsOf = (exam: Pick<Exam, 'id'>) =>
  store.all<Part>(
    `select p.id, p.class, c.name className, s.id subject, s.name subjectName from exam_part p
       join class c on c.id = p.class join learning_subject s on s.id = p.learning_subject
     where p.exam = ? order by c.position, c.id, p.id`,
    exam.id,
  );
interface ExamPlace {
  class: number;
  className: string;
  id: string;
  /** Of the section, where there is one. */
  name: string | null;
}
/**
 * The sections whose students sit an exam; a class without sections stands for itself. A student of several batches is
 * in the exam of one of them, if others of that sit it as well.
 */
export const placesIn = (exam: Pick<Exam, 'id'>, part: number | null = null) =>
  store.all<ExamPlace>(
    `with sitter as (
       select p.class, t.account, e.section, count(*) over (partition by p.id, t.account) batches
       from exam_part p join exam_sitter t on t.part = p.id
         left join enrolment e on e.account = t.account and e.class = p.class and e.ended = 0
       where p.exam = ? and (cast(? as integer) is null or p.id = ?)),
     sure as (select distinct class, section from sitter where batches = 1)
     select x.class, c.name className, coalesce(cast(b.id as text), 'c' || c.id) id, b.name
     from (select class, section from sure union select class, section from sitter s
         where batches > 1 and not exists (
           select 1 from sitter o join sure u on u.class = o.class and u.section = o.section
           where o.account = s.account and o.class = s.class)) x
       join class c on c.id = x.class left join section b on b.id = x.section
     order by c.position, c.id, b.name`,
    exam.id,
    part,
    part,
  );

/** How many students sit an exam, have appeared, and have a sheet that is checked. */
const countSitters = ({ id }: Exam) =>
  store.one<{ students: number; appeared: number; checked: number }>(
    `select count(distinct t.account) students, count(distinct s.account) appeared,
       count(distinct s.account) filter (where not exists (select 1 from exam_question q
         left join exam_answer a on a.sheet = s.id and a.question = q.id
         where q.exam = s.exam and q.marks > 0 and (a.checked = 0 or a.checked is null and q.type <> 'O'))) checked
     from exam_part p join exam_sitter t on t.part = p.id
       left join exam_sheet s on s.exam = p.exam and s.account = t.account and s.reset = 0 where p.exam = ?`,
    id,
  )!;

export function examRow(exam: Exam): ExamRow {
  const parts = partsOf(exam);
  const places = placesIn(exam);
  // Each subject and each class once; a class's label stands where its id does.
  const subjects = new Map(parts.map(({ subject, subjectName }) => [subject, subjectName]));
  const { students, appeared, checked } = countSitters(exam);
  return {
    id: String(exam.id),
    title: exam.title,
    classIds: places.map(({ class: id }) => id).join(','),
    places: places.map(({ className, name }) => escapeName(name ? `${className} - ${name}` : className)).join(','),
    subjectIds: [...subjects.keys()].join(','),
    subject: [...subjects.values()].join(', '),
    startDay: dayOf(exam.starts),
    startTime: timeOf(exam.starts),
    endDay: dayOf(exam.ends),
    endTime: timeOf(exam.ends),
    shuffle: !!exam.shuffle,
    instructions: exam.instructions,
    author: String(exam.author),
    students,
    appeared,
    checked,
    results: !!exam.results,
    rechecks: !!exam.rechecks,
    sections: toSections(places.map(({ id, name, className }) => ({ id, name: name ?? className }))),
    locked: !!exam.locked,
    subjects: [...subjects.values()].map(escapeName).join(','),
    marksHidden: !!exam.marks_hidden,
    kind: exam.practice ? 'practice' : 'exam',
    key: opaque('exam', exam.id),
  };
}

export const addExam = ({ account, branch }: Pick<Caller, 'account' | 'branch'>, fields: ExamFields) =>
  store.add('exam', {
    branch,
    author: account,
    title: fields.title,
    starts: fields.starts,
    ends: fields.ends,
    shuffle: fields.shuffle,
    instructions: fields.instructions,
    practice: fields.practice,
    created: now(),
  });
export const changeExam = ({ id }: Exam, { title, starts, ends, shuffle, instructions, practice }: ExamFields) =>
  store.change('exam', id, { title, starts, ends, shuffle, instructions, practice });
/** An exam that was published once can't be deleted any more. */
export function publish({ id }: Exam) {
  store.noteAdded('published_exam', id);
  store.change('exam', id, { state: stateLetters.published, locked: 1 });
}
/** Whether an exam that was published is no draft again: then a call that publishes it asks for nothing new. */
export function isStillPublished(id: string) {
  const exam = store.one<Exam>('select state from exam where id = ?', id);
  return !!exam && isPublished(exam);
}
export const makeDraft = ({ id }: Exam) => store.change('exam', id, { state: stateLetters.draft });
export const allowRechecks = ({ id }: Exam, isAllowed: boolean) =>
  store.change('exam', id, { rechecks: Number(isAllowed) });
export const hideMarks = ({ id }: Exam, isHidden: boolean) =>
  store.change('exam', id, { marks_hidden: Number(isHidden) });
/** Notes that a student has read the right answers. */
export const noteRevealed = ({ id }: Exam) => store.change('exam', id, { revealed: 1 });

/* Who sits an exam */

/** The sections in which each class is taught today, by its id. A class without sections stands for itself. */
export function sectionsOfClasses(caller: Caller) {
  const found = new Map<number, { id: string; name: string }[]>();
  for (const place of allPlacesOf(caller, sessionOf(caller, caller.academicSession))) {
    const sections = found.get(place.class) ?? [];
    found.set(place.class, [...sections, { id: String(place.id), name: place.name ?? place.className }]);
  }
  return found;
}
export interface Candidate {
  id: number;
  name: string;
  admission: string | null;
  section: string;
  chosen: number;
}
/** The branch's students of a class who have not gone on to the next one, and whoever sits a part of an exam already. */
export const candidatesFor = ({ branch }: Pick<Caller, 'branch'>, classId: number, part: number) =>
  store.all<Candidate>(
    `select * from (select a.id, ${fullNameSql} name, d.admission_id admission,
       coalesce(cast(e.section as text), 'c' || e.class) section,
       exists (select 1 from exam_student where part = ? and account = a.id) chosen,
       ${staysUntilSql('(select id from running_session where branch = a.branch)')} stays
     from enrolment e join account a on a.id = e.account join person p on p.id = a.person
       left join details d on d.account = a.id
     where e.class = ? and e.ended = 0 and a.active = 1 and a.branch = ?) s
     where chosen or stays order by lower(name), id`,
    part,
    classId,
    branch,
  );
/** How many students sit a part. A student who is in several batches of the course counts once. */
export const countStudents = ({ id }: Pick<Part, 'id'>) =>
  store.one<{ count: number }>('select count(*) count from exam_sitter where part = ?', id)!.count;
export const findPart = (exam: Pick<Exam, 'id'>, classId: number, subject: string | number) =>
  partsOf(exam).find(part => part.class === classId && part.subject === Number(subject));

/**
 * Chooses some of those who can sit a part. `among`: whoever has begun it and left the class since is not asked, and
 * stays.
 */
export const chooseStudents = (part: number, students: readonly number[], among = students) =>
  store.transaction(() => {
    for (const student of among) store.run('delete from exam_student where part = ? and account = ?', part, student);
    for (const student of new Set(students)) store.addWithoutId('exam_student', { part, account: student });
  });
/** A class sits the exam in a subject, at first with all its students. */
export function addPart(caller: Pick<Caller, 'branch'>, exam: Pick<Exam, 'id'>, classId: number, subject: number) {
  if (findPart(exam, classId, subject)) return;
  const part = store.add('exam_part', { exam: exam.id, class: classId, learning_subject: subject });
  const students = candidatesFor(caller, classId, part).map(({ id }) => id);
  chooseStudents(part, students);
}

function tellSitters({ id, title }: Exam, text: string, more: { locked: string; record?: string }) {
  const sitters = store.all<{ account: number }>(
    'select distinct t.account from exam_part p join exam_sitter t on t.part = p.id where p.exam = ?',
    id,
  );
  const accounts = sitters.map(({ account }) => account);
  tellPeople('Examination', accounts, { text: `${title}: ${text}`, ...more });
}
export const tellStudents = (exam: Exam, text: string) => tellSitters(exam, text, { locked: 'Exam' });

/** Whoever sat the exam hears that the results are there, or that they were published too early. */
export function publishResults(exam: Exam, isWanted: boolean) {
  if (isWanted === !!exam.results) return;
  store.change('exam', exam.id, { results: Number(isWanted) });
  const record = `online-${exam.id}`;
  if (isWanted) tellSitters(exam, 'the results are in Learn.', { locked: 'Exam results', record });
  else tellSitters(exam, 'the results are not published yet.', { locked: 'No exam results yet', record });
}

/** The exams in a person's figures, as `figures` of the courses' service describes them. */
export function countExams(caller: Caller) {
  const all = examsWhere(caller, 'true');
  if (caller.student) return [{ count: all.filter(({ ends }) => ends > now()).length, state: String(all.length) }];
  return Object.values(stateLetters).map(state => ({ count: all.filter(exam => exam.state === state).length, state }));
}
export const removePart = ({ id }: Pick<Part, 'id'>) => store.run('delete from exam_part where id = ?', id);
