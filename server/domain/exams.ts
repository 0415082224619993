/**
 * Exams, and who may see them. Staff see their own exams and all exams in subjects whose authors they are; colleagues
 * who may publish exams see every exam of the branch; students see the published exams that they sit.
 */
import { escapeName } from '../../contract/attachments.ts';
import { holds } from '../../contract/rights.ts';
import { examStateLetters, toStudentExams } from '../../contract/services/courses.ts';
import { type ExamRow, toSections } from '../../contract/services/exams.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { sessionOf } from './classes.ts';
import { dayOf, monthSpan, now, timeOf } from './clock.ts';
import { managesCourses, sqlValues } from './courses.ts';
import { fullNameSql } from './names.ts';
import { tellPeople } from './news.ts';
import { allPlacesOf, notPromotedBySql } from './places.ts';
import { idOfKey, signedKey } from './secrets.ts';

export interface ExamFields {
  title: string;
  starts: number;
  ends: number;
  shuffle: number;
  instructions: string;
  /** 1 for a practice, which anybody who writes exams may publish. */
  practice: number;
}
export interface Exam extends ExamFields {
  id: number;
  branch: number;
  author: number;
  /** A letter of `examStateLetters`. */
  state: 'D' | 'P';
  /** 1 once the exam has been published, also after it became a draft again. */
  locked: number;
  /** 1 while the results are published. */
  results: number;
  /** 1 once a student has read the right answers. */
  revealed: number;
  /** 1 while students may ask the teacher to check an answer again. */
  rechecks: number;
  /** 1 if the published results leave out the marks. */
  marks_hidden: number;
  created: number;
}
export const isPublished = ({ state }: Pick<Exam, 'state'>) => state === examStateLetters.published;
export const isOver = ({ ends }: Pick<Exam, 'ends'>) => now() >= ends;

/*
 * The table `exam_student` has the students who were chosen for an exam. The view `exam_sitter` has those of them who
 * really sit it: students who have left their class before they began the exam are missing there.
 */

/** Whether "exam e" is published and the student sits it. */
const sitsSql = `e.state = '${examStateLetters.published}' and exists (
  select 1 from exam_part p join exam_sitter sitter on sitter.part = p.id
  where p.exam = e.id and sitter.account = :account)`;
/** Whether a colleague may see "exam e". `:seesAll` is 1 for colleagues who see all exams of the branch. */
const staffSeesSql = `(:seesAll or e.author = :account or exists (
  select 1 from exam_part p join subject_author on subject_author.learning_subject = p.learning_subject
  where p.exam = e.id and subject_author.account = :account))`;
/** The exams that the caller may see and that meet a condition, such as "e.id = :id" with the values `{ id: 5 }`. */
export const examsWhere = (caller: Caller, conditionSql: string, values = {}) =>
  store.all<Exam>(
    `select e.* from exam e
     where e.branch = :branch and ${caller.student ? sitsSql : staffSeesSql} and ${conditionSql}
     order by e.starts, e.id`,
    {
      ...sqlValues(caller),
      // Everybody may publish a practice. Whoever may also publish other exams sees all of them.
      seesAll: Number(mayPublish(caller, { practice: 0 })),
      ...values,
    },
  );
/**
 * Whether "exam e" takes place in a month. A practice that runs from 20 March to 10 April is listed in both months.
 * `monthSpan` returns the values `:from` and `:until`.
 */
export const isInMonthSql = 'e.starts < :until and e.ends > :from';
export const examsOfMonth = (caller: Caller, day: string, state: keyof typeof examStateLetters) =>
  examsWhere(caller, `e.state = :state and ${isInMonthSql}`, {
    state: examStateLetters[state],
    ...monthSpan(day),
  });
export const examById = (caller: Caller, id: number | string | undefined) =>
  examsWhere(caller, 'e.id = :id', { id: id ?? null })[0];
export const examByKey = (caller: Caller, key: string) => examById(caller, idOfKey('exam', key));
/**
 * Whether the caller is the author of an exam. If the author has left, colleagues who manage the courses take his or her
 * place: otherwise nobody could correct a mistake in the paper any more.
 */
const isAuthorOf = (caller: Caller, { author }: Exam) =>
  author === caller.account ||
  (managesCourses(caller) && !store.one('select 1 from account where id = ? and active = 1', author));
/** Only its author changes an exam, and only while it is not published. */
export const isDraftOf = (caller: Caller, exam: Exam) => isAuthorOf(caller, exam) && !isPublished(exam);
export function draftByKey(caller: Caller, key: string) {
  const exam = examByKey(caller, key);
  return exam && isDraftOf(caller, exam) ? exam : undefined;
}

/**
 * The authors of a subject also write exams. Exams are published by colleagues who manage the courses or have the
 * right `publishExams` from the institute's file. Anybody may publish a practice.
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
  /** The section's id, or "c7" for the class 7 without sections. */
  id: string;
  /** The section's name; null for a class without sections. */
  name: string | null;
}
/**
 * The sections whose students sit an exam, or one `part` of it. A class without sections is listed itself.
 *
 * A student may attend several batches of a course, and nothing says for which of them the exam is meant. A batch is
 * `certain` when somebody sits the exam who attends only that batch. For students who attend no certain batch, all
 * their batches are listed. For example, Lena attends "Morning" and "Late". If Arjun, who attends only "Morning", sits
 * the exam too, "Morning" alone is listed. Without him, both are.
 */
export const placesIn = (exam: Pick<Exam, 'id'>, part: number | null = null) =>
  store.all<ExamPlace>(
    `with sitter as (
       select part.class, exam_sitter.account, e.section,
         count(*) over (partition by part.id, exam_sitter.account) batches
       from exam_part part join exam_sitter on exam_sitter.part = part.id
         left join enrolment e on e.account = exam_sitter.account and e.class = part.class and e.ended = 0
       where part.exam = ? and (cast(? as integer) is null or part.id = ?)),
     certain as (select distinct class, section from sitter where batches = 1),
     placed_sitter as (
       select sitter.class, sitter.account from sitter
         join certain on certain.class = sitter.class and certain.section = sitter.section),
     listed as (
       select class, section from certain union
       select class, section from sitter where (class, account) not in (select class, account from placed_sitter))
     select listed.class, c.name className, coalesce(cast(s.id as text), 'c' || c.id) id, s.name
     from listed join class c on c.id = listed.class left join section s on s.id = listed.section
     order by c.position, c.id, lower(s.name)`,
    exam.id,
    part,
    part,
  );

/**
 * Whether a question `q` of a student's sheet, with the answer `a`, waits for a teacher. The column `checked` is null
 * until a teacher marks the answer, and 0 while it has to be marked again, as after the student has asked for a re-check.
 * Questions with options (type "O") are marked automatically, so they wait only for that.
 */
const waitsForTeacherSql = `q.marks > 0 and (a.checked = 0 or (a.checked is null and q.type <> 'O'))`;
/**
 * The number of students who sit an exam, of those who have opened it, and of those whose answers are all checked. A
 * sheet with `reset` = 1 is left out, because its student has started anew.
 */
const countProgress = ({ id }: Exam) =>
  store.one<{ students: number; appeared: number; checked: number }>(
    `select count(distinct exam_sitter.account) students, count(distinct s.account) appeared,
       count(distinct s.account) filter (where not exists (
         select 1 from exam_question q left join exam_answer a on a.sheet = s.id and a.question = q.id
         where q.exam = s.exam and ${waitsForTeacherSql})) checked
     from exam_part p join exam_sitter on exam_sitter.part = p.id
       left join exam_sheet s on s.exam = p.exam and s.account = exam_sitter.account and s.reset = 0 where p.exam = ?`,
    id,
  )!;

export function examRow(caller: Caller, exam: Exam): ExamRow {
  const parts = partsOf(exam);
  const places = placesIn(exam);
  // Several classes may sit the exam in the same subject, which is listed once.
  const subjects = new Map(parts.map(({ subject, subjectName }) => [subject, subjectName]));
  const { students, appeared, checked } = countProgress(exam);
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
    // By this the page knows whether the caller is the author.
    author: String(isAuthorOf(caller, exam) ? caller.account : exam.author),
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
    key: signedKey('exam', exam.id),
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
/** Publishes an exam and locks it: it can't be deleted any more. */
export function publish(exam: Exam) {
  const { id } = exam;
  // `published_exam` is not a table. When a phone sends this call again, `replies.ts` recognises the name and asks
  // `isStillPublished` whether the exam has to be published once more.
  store.noteAdded('published_exam', id);
  store.change('exam', id, { state: examStateLetters.published, locked: 1 });
  // An exam that was published before can have results already. While it was a draft, its marks may have changed.
  if (exam.results && !isPublished(exam)) tellOfResults(exam, true);
}
/**
 * Whether an exam has not become a draft again since it was published. If it has, a second call to publish it is no
 * retry of the first one: the author wants to publish the exam again.
 */
export function isStillPublished(id: string) {
  const exam = store.one<Exam>('select state from exam where id = ?', id);
  return !!exam && isPublished(exam);
}
/** Makes a draft of an exam again, which hides it from its students, together with their results. */
export function makeDraft(exam: Exam) {
  store.change('exam', exam.id, { state: examStateLetters.draft });
  if (exam.results && isPublished(exam)) tellOfResults(exam, false);
}
export const allowRechecks = ({ id }: Exam, isAllowed: boolean) =>
  store.change('exam', id, { rechecks: Number(isAllowed) });
export const hideMarks = ({ id }: Pick<Exam, 'id'>, isHidden: boolean) =>
  store.change('exam', id, { marks_hidden: Number(isHidden) });
/** Records that a student has read the right answers. */
export const noteRevealed = ({ id }: Exam) => store.change('exam', id, { revealed: 1 });

/* Who sits an exam */

/**
 * The sections of each class in the caller's session, by the class's id. A class without sections is its own section.
 */
export function sectionsOfClasses(caller: Caller) {
  const sectionsByClass = new Map<number, { id: string; name: string }[]>();
  for (const place of allPlacesOf(caller, sessionOf(caller, caller.academicSession))) {
    const sections = sectionsByClass.get(place.class) ?? [];
    sectionsByClass.set(place.class, [...sections, { id: String(place.id), name: place.name ?? place.className }]);
  }
  return sectionsByClass;
}
export interface Candidate {
  id: number;
  name: string;
  /** The admission id. */
  admission: string | null;
  /** The section's id, or "c7" for the class 7 without sections. */
  section: string;
  /** 1 if the student was chosen for the part. */
  chosen: number;
}
/**
 * The students of a class who can be chosen for a part of an exam: those who have not been promoted and whose batch of
 * this course still lets them sign in, and those who are chosen already. Many students who have gone on to another
 * course still stand in last season's batch.
 */
export const candidatesFor = ({ branch }: Pick<Caller, 'branch'>, classId: number, part: number) =>
  store.all<Candidate>(
    `select * from (select a.id, ${fullNameSql} name, d.admission_id admission,
       coalesce(cast(e.section as text), 'c' || e.class) section,
       exists (select 1 from exam_student where part = ? and account = a.id) chosen,
       ${notPromotedBySql('(select id from running_session where branch = a.branch)')}
         and not exists (select 1 from batch where batch.section = e.section and until < today()) available
     from enrolment e join account a on a.id = e.account join person p on p.id = a.person
       left join details d on d.account = a.id
     where e.class = ? and e.ended = 0 and a.active = 1 and a.branch = ?) candidate
     where chosen or available order by lower(name), id`,
    part,
    classId,
    branch,
  );
/** The number of students who sit a part. A student of several batches counts once. */
export const countSitters = ({ id }: Pick<Part, 'id'>) =>
  store.one<{ count: number }>('select count(*) count from exam_sitter where part = ?', id)!.count;
export const findPart = (exam: Pick<Exam, 'id'>, classId: number, subject: string | number) =>
  partsOf(exam).find(part => part.class === classId && part.subject === Number(subject));

/**
 * Stores that of the `candidates` only the `students` sit a part. Students who began the exam and then left the class
 * are no candidates any more, but they still sit it.
 */
export const chooseStudents = (part: number, students: readonly number[], candidates: readonly number[]) =>
  store.transaction(() => {
    for (const candidate of candidates)
      store.run('delete from exam_student where part = ? and account = ?', part, candidate);
    for (const student of new Set(students)) store.addWithoutId('exam_student', { part, account: student });
  });
/** Lets all students of a class sit the exam in a subject. The author can then leave out some of them. */
export function addPart(caller: Pick<Caller, 'branch'>, exam: Pick<Exam, 'id'>, classId: number, subject: number) {
  if (findPart(exam, classId, subject)) return;
  const part = store.add('exam_part', { exam: exam.id, class: classId, learning_subject: subject });
  const candidates = candidatesFor(caller, classId, part).map(({ id }) => id);
  chooseStudents(part, candidates, candidates);
}
export const removePart = ({ id }: Pick<Part, 'id'>) => store.run('delete from exam_part where id = ?', id);

/** Tells the students who sit an exam. A later message about the same `record` replaces the earlier one. */
export function tellSitters(
  { id, title }: Exam,
  text: string,
  news: { lockScreenText: string; record?: string } = { lockScreenText: 'Exam' },
) {
  const sitters = store.all<{ account: number }>(
    'select distinct exam_sitter.account from exam_part p join exam_sitter on exam_sitter.part = p.id where p.exam = ?',
    id,
  );
  const accounts = sitters.map(({ account }) => account);
  tellPeople('Examination', accounts, { text: `${title}: ${text}`, ...news });
}

/** Tells the students of an exam that they can read their results, or that they can't any more. */
function tellOfResults(exam: Exam, areShown: boolean) {
  // "online" tells this exam from a school's term exam with the same id, whose news are about "term-5".
  const record = `online-${exam.id}`;
  if (areShown) tellSitters(exam, 'the results are in Learn.', { lockScreenText: 'Exam results', record });
  else tellSitters(exam, 'the results are not published yet.', { lockScreenText: 'No exam results yet', record });
}
/** Publishes the results or takes them back, and tells the exam's students. */
export function publishResults(exam: Exam, isWanted: boolean) {
  if (isWanted === !!exam.results) return;
  store.change('exam', exam.id, { results: Number(isWanted) });
  tellOfResults(exam, isWanted);
}

/** The numbers of exams on the home of Learn. Staff get a row for each state, students the figures of their own exams. */
export function countExams(caller: Caller) {
  const exams = examsWhere(caller, 'true');
  if (caller.student)
    return toStudentExams({ active: exams.filter(({ ends }) => ends > now()).length, total: exams.length });
  return Object.values(examStateLetters).map(state => ({
    count: exams.filter(exam => exam.state === state).length,
    state,
  }));
}
