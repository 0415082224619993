/**
 * Who has which exams. Staff see those that they wrote and those about subjects that they write, whoever manages the
 * courses all of the branch; students the published ones that they sit.
 */
import { escapeName } from '../../contract/attachments.ts';
import { holds } from '../../contract/rights.ts';
import type { ExamRow } from '../../contract/services/exams.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { sessionOf } from './classes.ts';
import { indianTime, now, wireTime } from './clock.ts';
import { managesCourses, valuesOf } from './courses.ts';
import { fullName } from './names.ts';
import { tellPeople } from './news.ts';
import { allPlacesOf, staysUntil } from './places.ts';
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
  state: 'D' | 'P';
  locked: number;
  results: number;
  revealed: number;
  rechecks: number;
  marks_hidden: number;
  created: number;
}
const sits = `exists (select 1 from exam_part p join exam_sitter t on t.part = p.id
  where p.exam = e.id and t.account = :account)`;
const isTheirs = ({ student }: Caller) =>
  `e.branch = :branch and ${
    student
      ? `e.state = 'P' and ${sits}`
      : `(:all or e.author = :account or exists (select 1 from exam_part p
           join subject_author w on w.learning_subject = p.learning_subject where p.exam = e.id and w.account = :account))`
  }`;
export const examsWhere = (caller: Caller, condition: string, more = {}) =>
  store.all<Exam>(`select e.* from exam e where ${isTheirs(caller)} and ${condition} order by e.starts, e.id`, {
    ...valuesOf(caller),
    all: Number(publishes(caller, { practice: 0 })),
    ...more,
  });
export const examById = (caller: Caller, id: number | string | undefined) =>
  examsWhere(caller, 'e.id = :id', { id: id ?? null })[0];
export const examByKey = (caller: Caller, key: string) => examById(caller, reveal('exam', key));
/** Only its author changes an exam, and only while it is not published. */
export const isDraftOf = ({ account }: Caller, { author, state }: Exam) => author === account && state === 'D';
export function draftByKey(caller: Caller, key: string) {
  const exam = examByKey(caller, key);
  return exam && isDraftOf(caller, exam) ? exam : undefined;
}

/** Whoever writes a subject writes exams; the courses' managers publish them, with whom the institute's file names; everybody publishes practices. */
export const writesExams = (caller: Caller) =>
  managesCourses(caller) || Boolean(store.one('select 1 from subject_author where account = ?', caller.account));
export const publishes = (caller: Caller, { practice }: Pick<Exam, 'practice'>) =>
  practice === 1 || managesCourses(caller) || holds(caller, 'publishExams');

/** "2026-07-15" and "09:30" of a moment, as people in India read them. */
export const dayOf = (time: number) => wireTime(time).slice(0, 10);
export const hourOf = (time: number) => wireTime(time).slice(11, 16);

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
 * The sections whose students sit an exam; a class without sections stands for itself. A student of several batches is in
 * the exam of one of them, if others of that sit it as well.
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

/** Students who sit it, who appeared, and whose sheets are checked. */
const countsOf = ({ id }: Exam) =>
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
  const { students, appeared, checked } = countsOf(exam);
  return {
    id: String(exam.id),
    title: exam.title,
    classIds: places.map(({ class: id }) => id).join(','),
    places: places.map(({ className, name }) => escapeName(name ? `${className} - ${name}` : className)).join(','),
    subjectIds: [...subjects.keys()].join(','),
    subject: [...subjects.values()].join(', '),
    startDay: dayOf(exam.starts),
    startTime: hourOf(exam.starts),
    endDay: dayOf(exam.ends),
    endTime: hourOf(exam.ends),
    shuffle: !!exam.shuffle,
    instructions: exam.instructions,
    author: String(exam.author),
    students,
    appeared,
    checked,
    results: !!exam.results,
    rechecks: !!exam.rechecks,
    sections: places.map(({ id, name, className }) => `${id}@@${escapeName(name ?? className)}`).join(','),
    locked: !!exam.locked,
    subjects: [...subjects.values()].map(escapeName).join(','),
    marksHidden: !!exam.marks_hidden,
    kind: exam.practice ? 'practice' : 'exam',
    key: opaque('exam', exam.id),
  };
}

/** "2026-07-01" -> from when to when it lasts, in India. */
export function monthFrom(day: string) {
  const [year, month] = day.split('-').map(Number);
  const first = (offset: number) => Date.UTC(year!, month! - 1 + offset, 1) - indianTime;
  return { from: first(0), until: first(1) };
}

export const addExam = (
  { account, branch }: Pick<Caller, 'account' | 'branch'>,
  { title, starts, ends, shuffle, instructions, practice }: ExamFields,
) =>
  store.add('exam', { branch, author: account, title, starts, ends, shuffle, instructions, practice, created: now() });
export const changeExam = ({ id }: Exam, change: Partial<Omit<Exam, 'id' | 'branch' | 'author' | 'created'>>) => {
  const columns = Object.keys(change);
  store.run(`update exam set ${columns.map(name => `${name} = ?`)} where id = ?`, ...Object.values(change), id);
};
/** From the first time on it can't be deleted. */
export const publish = (exam: Exam) => changeExam(exam, { state: 'P', locked: 1 });

/* Who sits it. */

/** The places in which a class is taught today, as "id@@name" joined by ",". */
export function sectionsOfClasses(caller: Caller) {
  const found = new Map<number, string[]>();
  for (const { class: classId, id, name, className } of allPlacesOf(caller, sessionOf(caller, caller.academicSession)))
    found.set(classId, [...(found.get(classId) ?? []), `${id}@@${escapeName(name ?? className)}`]);
  return found;
}
export interface Candidate {
  id: number;
  name: string;
  admission: string | null;
  section: string;
  chosen: number;
}
/** The branch's students of a class who have not gone on to the next one, and who sits a part of an exam. */
export const candidatesFor = ({ branch }: Pick<Caller, 'branch'>, of: number, part: number) =>
  store.all<Candidate>(
    `select * from (select a.id, ${fullName} name, d.admission_id admission,
       coalesce(cast(e.section as text), 'c' || e.class) section,
       exists (select 1 from exam_student where part = ? and account = a.id) chosen,
       ${staysUntil('(select id from running_session where branch = a.branch)')} stays
     from enrolment e join account a on a.id = e.account join person p on p.id = a.person
       left join details d on d.account = a.id
     where e.class = ? and e.ended = 0 and a.active = 1 and a.branch = ?) s
     where chosen or stays order by lower(name), id`,
    part,
    of,
    branch,
  );
/** How many sit a part: a student can be in several batches of a course. */
export const studentsOf = ({ id }: Pick<Part, 'id'>) =>
  store.one<{ count: number }>('select count(*) count from exam_sitter where part = ?', id)!.count;
export const partOf = (exam: Pick<Exam, 'id'>, of: number, subject: string | number) =>
  partsOf(exam).find(part => part.class === of && part.subject === Number(subject));

/** Chooses some of those who can sit a part; whoever began it and has left the class since stays with it. */
export const choose = (part: number, students: readonly number[], among = students) =>
  store.transaction(() => {
    for (const student of among) store.run('delete from exam_student where part = ? and account = ?', part, student);
    for (const student of new Set(students)) store.addWithoutId('exam_student', { part, account: student });
  });
/** A class sits the exam in a subject, at first with all its students. */
export function addPart(caller: Pick<Caller, 'branch'>, exam: Pick<Exam, 'id'>, of: number, subject: number) {
  if (partOf(exam, of, subject)) return;
  const part = store.add('exam_part', { exam: exam.id, class: of, learning_subject: subject });
  choose(
    part,
    candidatesFor(caller, of, part).map(({ id }) => id),
  );
}

/** Those who sit it. */
function tell({ id, title }: Exam, text: string, more: { locked: string; record?: string }) {
  const sitters = store.all<{ account: number }>(
    'select distinct t.account from exam_part p join exam_sitter t on t.part = p.id where p.exam = ?',
    id,
  );
  const accounts = sitters.map(({ account }) => account);
  tellPeople('Examination', accounts, { text: `${title}: ${text}`, ...more });
}
export const tellStudents = (exam: Exam, text: string) => tell(exam, text, { locked: 'Exam' });

/** Who sat it hears that the results are there, or that this was too early. */
export function publishResults(exam: Exam, isWanted: boolean) {
  if (isWanted === !!exam.results) return;
  changeExam(exam, { results: Number(isWanted) });
  const record = `online-${exam.id}`;
  if (isWanted) tell(exam, 'the results are in Learn.', { locked: 'Exam results', record });
  else tell(exam, 'the results are not published yet.', { locked: 'No exam results yet', record });
}

/** For staff how many there are of each state, for students how many are not over, and all. */
export function countExams(caller: Caller) {
  const all = examsWhere(caller, 'true');
  if (caller.student) return [{ count: all.filter(({ ends }) => ends > now()).length, state: String(all.length) }];
  return (['D', 'P'] as const).map(state => ({
    count: all.filter(exam => exam.state === state).length,
    state,
  }));
}
export const removePart = ({ id }: Pick<Part, 'id'>) => store.run('delete from exam_part where id = ?', id);
