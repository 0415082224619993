/** Marks: typed by those who teach a class, in its active exam; read as results once the exam is published. */
import { noMark, toLook } from '../../contract/services/marks.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Group } from './chat.ts';
import { teaches } from './chat-members.ts';
import { type ClassPart, type Named, subjectOf } from './classes.ts';
import type { Pupil } from './pupils.ts';
import { refuse } from './refusals.ts';
import { rulesOf } from './rules.ts';

export interface TermExam extends ClassPart {
  theory: number;
  practical: number;
  /** Teachers type the marks of this exam now. */
  active: number;
  className: string;
}
const examsSql = `select x.id, x.class, x.name, x.theory, x.practical, x.active, c.name className
  from term_exam x join class c on c.id = x.class`;
/** An exam of the caller's institute. */
export const termExamOf = ({ head }: Caller, id: string) =>
  store.one<TermExam>(`${examsSql} where x.id = ? and c.branch = ?`, id, head);
export const activeExam = ({ class: classId }: Group) =>
  store.one<TermExam>(`${examsSql} where x.class = ? and x.active = 1`, classId);

export type MarkedSubject = ClassPart & { graded: number };
/** The subjects of a class with how they are marked: in numbers, or in grades. */
export const markedSubjects = ({ class: classId }: Pick<Group, 'class'>) =>
  store.all<MarkedSubject>('select id, name, class, graded from subject where class = ? order by name', classId);
export interface Grade {
  name: string;
  lowest: number;
  highest: number;
  point: number;
  remark: string;
}
export const gradesOf = ({ head }: Caller) =>
  store.all<Grade>('select name, lowest, highest, point, remark from grade where branch = ? order by id', head);

/** What a subject is marked out of, when that isn't what the exam says. */
export const ownMaximum = (exam: TermExam, subject: Named) =>
  store.one<{ maximum: number }>('select maximum from term_maximum where exam = ? and subject = ?', exam.id, subject.id)
    ?.maximum;

export interface Mark {
  account: number;
  /** None while nothing was entered, and for who was absent. */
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

/** Marks have no ids of their own. */
export const markId = (exam: Named, subject: Named, student: number) => [exam.id, subject.id, student].join('-');
/** A mark of somebody whom the caller teaches. */
export function markOf(caller: Caller, id: string) {
  const [examId = '', subjectId = '', student] = id.split('-');
  const exam = termExamOf(caller, examId);
  const subject = subjectOf(caller, subjectId);
  return exam && subject && teaches(caller, Number(student), exam.class)
    ? { exam, subject, student: Number(student) }
    : undefined;
}

export interface Entered {
  student: number;
  /** `noMark` where nothing was typed; the point of the grade in a graded subject. */
  marks: number;
  absent: boolean;
}
/** Why these marks can't be those of the subject. */
export function wrongMarks(caller: Caller, exam: TermExam, subject: ClassPart, entered: readonly Entered[]) {
  const { graded } = store.one<MarkedSubject>('select graded from subject where id = ?', subject.id)!;
  const maximum = ownMaximum(exam, subject) ?? exam.theory + exam.practical;
  const points = gradesOf(caller).map(({ point }) => point);
  function isRight({ marks }: Entered) {
    if (marks === noMark) return true;
    if (graded) return points.includes(marks);
    return Number.isInteger(marks) && marks >= 0 && marks <= maximum;
  }
  if (entered.every(isRight)) return undefined;
  return refuse(graded ? 'There is no such grade' : `Maximum marks is ${maximum}`);
}
/** The marks of others, and in other subjects, stay as they are. */
export const saveMarks = (exam: TermExam, subject: ClassPart, entered: readonly Entered[]) =>
  store.transaction(() => {
    for (const { student, marks, absent } of entered) {
      const key = { exam: exam.id, subject: subject.id, account: student };
      store.upsert('mark', key, { marks: absent || marks === noMark ? null : marks, absent: Number(absent) });
    }
  });

/** The students who are listed with a student. Other branches of the institute have the same classes, and don't count. */
const fellowsSql = `select e.account from enrolment e join account a on a.id = e.account
  where e.class = @class and e.section is @section and e.ended = 0
    and a.branch = (select branch from account where id = @id)`;

export const publishedExams = ({ class: classId }: Pupil) =>
  store.all<TermExam>(`${examsSql} where x.class = ? and x.published = 1 order by x.id desc`, classId);
/** The student's marks in every subject in which anybody of the class has any. */
export const marksOfPupil = (exam: TermExam, pupil: Pupil) =>
  store.all<MarkedSubject & Mark & { maximum: number | null; highest: number | null }>(
    `select s.id, s.name, s.graded, own.marks, coalesce(own.absent, 0) absent, x.maximum, max(m.marks) highest
     from mark m join subject s on s.id = m.subject
       left join mark own on own.exam = m.exam and own.subject = m.subject and own.account = @id
       left join term_maximum x on x.exam = m.exam and x.subject = m.subject
     where m.exam = @exam and (m.marks is not null or m.absent = 1) and m.account in (${fellowsSql})
     group by s.id, own.marks, own.absent, x.maximum order by s.graded, s.name`,
    { ...pupil, exam: exam.id },
  );
/** The best sums that a student of the class has. */
export const bestSums = (exam: TermExam, pupil: Pupil) =>
  store.one<{ marks: number | null; points: number | null }>(
    `select max(marks) marks, max(points) points from (
       select coalesce(sum(m.marks) filter (where s.graded = 0), 0) marks,
         coalesce(sum(m.marks) filter (where s.graded = 1), 0) points
       from mark m join subject s on s.id = m.subject where m.exam = @exam and m.account in (${fellowsSql}) group by m.account) s`,
    { ...pupil, exam: exam.id },
  )!;
/** Without grades there is one that no mark gets: with it comes what results show. */
const noGrade: Grade = { name: '', lowest: -1, highest: -1, point: -1, remark: '' };
export function gradesWithLook(caller: Caller) {
  const grades = gradesOf(caller);
  // The other columns say something beside a grade alone.
  const look = toLook(grades.length ? rulesOf(caller.organisation)['results show'] : ['marks']);
  return (grades.length ? grades : [noGrade]).map(grade => ({ ...grade, look }));
}
