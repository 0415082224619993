/** The marks of the demo's exam "Unit Test". */
import { store } from '../store/store.ts';

/**
 * Adds two more subjects to every class. This runs before the institute's file is applied, because the exams in that
 * file name these subjects.
 */
export function addMarkedSubjects(branch: number) {
  const classes = store.all<{ id: number }>(
    `select class.id from class join running_session session on session.id = class.academic_session
     where session.branch = ?`,
    branch,
  );
  for (const { id } of classes) {
    for (const name of ['Science Practical', 'Drawing']) store.addWithoutId('subject', { branch, class: id, name });
  }
}
export function fillMarks() {
  for (const { id } of store.all<{ id: number }>("select id from term_exam where name = 'Unit Test' order by id"))
    markAll(id);
}

/** Adds a mark for every student in every subject. One in twenty of these marks is an absence. */
function markAll(exam: number) {
  // A subject without maximum marks of its own has those of the exam's written part, "theory".
  const rows = store.all<{ subject: number; graded: number; account: number; maximum: number }>(
    `select subject.id subject, subject.graded, enrolment.account, coalesce(of_subject.maximum, exam.theory) maximum
     from term_exam exam
       join subject on subject.class = exam.class
       join enrolment on enrolment.class = exam.class
       left join term_maximum of_subject on of_subject.exam = exam.id and of_subject.subject = subject.id
     where exam.id = ? order by enrolment.account, subject.id`,
    exam,
  );
  for (const [index, { subject, graded, account, maximum }] of rows.entries()) {
    const isAbsent = index % 20 === 17;
    // In subjects that are marked in grades, the points of the grade are stored as marks.
    const gradePoints = [10, 9, 8, 7][index % 4]!;
    // From 55 to 97 percent of the maximum marks.
    const share = 0.55 + ((index * 37) % 43) / 100;
    const marks = graded ? gradePoints : Math.round(maximum * share);
    store.addWithoutId('mark', { exam, subject, account, marks: isAbsent ? null : marks, absent: Number(isAbsent) });
  }
}
