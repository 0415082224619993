/**
 * Marks of exams at school. Teachers type them in a class's active exam; students read them once it is published. A
 * `Pupil` is a student in one class.
 */
import { noMark, writeShownParts } from '../../contract/services/marks.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import { type ClassPart, type Named, subjectOf } from './classes.ts';
import type { Pupil } from './pupils.ts';
import { refuse } from './refusals.ts';
import { rulesOf } from './rules.ts';

export interface TermExam extends ClassPart {
  /** The maximum marks of the theory paper. */
  theory: number;
  /** The maximum marks of the practical part, 0 if there is none. */
  practical: number;
  /** Teachers type the marks of this exam now. */
  active: number;
  className: string;
}
const examsSql = `select exam.id, exam.class, exam.name, exam.theory, exam.practical, exam.active, c.name className
  from term_exam exam join class c on c.id = exam.class`;
/** An exam of the caller's institute. */
export const termExamOf = ({ head }: Caller, id: string) =>
  store.one<TermExam>(`${examsSql} where exam.id = ? and c.branch = ?`, id, head);
export const activeExam = ({ class: classId }: Group) =>
  store.one<TermExam>(`${examsSql} where exam.class = ? and exam.active = 1`, classId);

export type MarkedSubject = ClassPart & { graded: number };
/** The subjects of a class. `graded` is 1 for a subject that is marked in grades instead of numbers. */
export const markedSubjects = ({ class: classId }: Pick<Group, 'class'>) =>
  store.all<MarkedSubject>('select id, name, class, graded from subject where class = ? order by lower(name)', classId);
export interface Grade {
  name: string;
  /** The grade stands for the marks from `lowest` to `highest` percent. */
  lowest: number;
  highest: number;
  /** The number that is stored as the mark when a subject is marked in grades. */
  point: number;
  remark: string;
}
export const gradesOf = ({ head }: Caller) =>
  store.all<Grade>('select name, lowest, highest, point, remark from grade where branch = ? order by id', head);

/** The maximum marks of a subject in an exam. Undefined if the exam's own maximum applies. */
export const ownMaximum = (exam: TermExam, subject: Named) =>
  store.one<{ maximum: number }>('select maximum from term_maximum where exam = ? and subject = ?', exam.id, subject.id)
    ?.maximum;

export interface Mark {
  account: number;
  /** Null until a mark is entered, and for a student who was absent. */
  marks: number | null;
  absent: number;
}
export const marksIn = (exam: TermExam, subject: Named, students: readonly Named[]) =>
  store.all<Mark>(
    `select account, marks, absent from mark
     where exam = ? and subject = ? and account in (select cast(value as integer) from json_each(?))`,
    exam.id,
    subject.id,
    JSON.stringify(students.map(({ id }) => id)),
  );

/** Names a mark in calls, "4-12-301". The table of marks has no ids. */
export const markId = (exam: Named, subject: Named, student: number) => [exam.id, subject.id, student].join('-');
/** Reads a `markId`. Undefined if the subject isn't one of the exam's class. */
export function markOf(caller: Caller, id: string) {
  const [examId = '', subjectId = '', student] = id.split('-');
  const exam = termExamOf(caller, examId);
  const subject = subjectOf(caller, subjectId);
  if (!exam || subject?.class !== exam.class) return undefined;
  return { exam, subject, student: Number(student) };
}

/** What a teacher has entered for a student in a subject. */
export interface EnteredMark {
  student: number;
  /** `noMark` if nothing was typed. In a graded subject these are the grade's points. */
  marks: number;
  absent: boolean;
}
/** The refusal if one of the marks is not possible in the subject, otherwise undefined. */
export function refuseWrongMarks(caller: Caller, exam: TermExam, subject: ClassPart, entered: readonly EnteredMark[]) {
  const { graded } = store.one<MarkedSubject>('select graded from subject where id = ?', subject.id)!;
  const maximum = ownMaximum(exam, subject) ?? exam.theory + exam.practical;
  const points = gradesOf(caller).map(({ point }) => point);
  function isPossible({ marks }: EnteredMark) {
    if (marks === noMark) return true;
    if (graded) return points.includes(marks);
    return Number.isInteger(marks) && marks >= 0 && marks <= maximum;
  }
  if (entered.every(isPossible)) return undefined;
  return refuse(graded ? 'There is no such grade' : `Maximum marks is ${maximum}`);
}
/** Saves the marks of some students in a subject. All other marks stay as they are. */
export const saveMarks = (exam: TermExam, subject: ClassPart, entered: readonly EnteredMark[]) =>
  store.transaction(() => {
    for (const { student, marks, absent } of entered) {
      const whose = { exam: exam.id, subject: subject.id, account: student };
      store.upsert('mark', whose, { marks: absent || marks === noMark ? null : marks, absent: Number(absent) });
    }
  });

/**
 * SQL condition: the row of the table `mark` has a mark. A teacher who clears one, perhaps because it was typed in the
 * wrong class, leaves a row without it.
 */
export const isMarkedSql = (row: string) => `(${row}.marks is not null or ${row}.absent = 1)`;
/**
 * The students of a student's class and section, in the same branch: several branches can have the same class. For a
 * coaching student they are those of all his or her batches of the course.
 */
const classmatesSql = `select e.account from enrolment e join account a on a.id = e.account
  where e.class = :class and e.ended = 0 and a.branch = (select branch from account where id = :id)
    and coalesce(e.section, 0) in (
      select coalesce(section, 0) from enrolment where account = :id and class = :class and ended = 0)`;

export const publishedExams = ({ class: classId }: Pupil) =>
  store.all<TermExam>(`${examsSql} where exam.class = ? and exam.published = 1 order by exam.id desc`, classId);
/**
 * A student's marks in an exam, each with the highest mark of the class. Subjects in which nobody of the class has
 * marks are left out. In the statement, `m` are the marks of the whole class and `own` those of the student.
 */
export const marksOfPupil = (exam: TermExam, pupil: Pupil) =>
  store.all<MarkedSubject & Mark & { maximum: number | null; highest: number | null }>(
    `select s.id, s.name, s.graded, own.marks, coalesce(own.absent, 0) absent, term_maximum.maximum,
       max(m.marks) highest
     from mark m join subject s on s.id = m.subject
       left join mark own on own.exam = m.exam and own.subject = m.subject and own.account = :id
       left join term_maximum on term_maximum.exam = m.exam and term_maximum.subject = m.subject
     where m.exam = :exam and ${isMarkedSql('m')} and m.account in (${classmatesSql})
     group by s.id, own.marks, own.absent, term_maximum.maximum order by s.graded, lower(s.name)`,
    { ...pupil, exam: exam.id },
  );
/** The highest sum of marks in a student's class, and the highest sum of grade points. */
export const bestSums = (exam: TermExam, pupil: Pupil) =>
  store.one<{ marks: number | null; points: number | null }>(
    `select max(marks) marks, max(points) points from (
       select coalesce(sum(m.marks) filter (where s.graded = 0), 0) marks,
         coalesce(sum(m.marks) filter (where s.graded = 1), 0) points
       from mark m join subject s on s.id = m.subject
       where m.exam = :exam and m.account in (${classmatesSql}) group by m.account) sums`,
    { ...pupil, exam: exam.id },
  )!;
/**
 * Sent if the institute has no grades. Each grade also carries the `shownParts` of a result, so the page needs at least
 * one grade. No mark ever gets this one.
 */
const noGrade: Grade = { name: '', lowest: -1, highest: -1, point: -1, remark: '' };
/** The grades of the caller's institute, each with the parts of a result that the page shows. */
export function gradesWithShownParts(caller: Caller) {
  const grades = gradesOf(caller);
  // An institute without grades shows only marks: all other parts of a result need grades.
  const shownParts = writeShownParts(grades.length ? rulesOf(caller.organisation)['results show'] : ['marks']);
  return (grades.length ? grades : [noGrade]).map(grade => ({ ...grade, shownParts }));
}
