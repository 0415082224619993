/** The results of an exam. */
import { store } from '../store/store.ts';

/** Before the exams, which name them. */
export function addMarkedSubjects(main: number) {
  const classes = store.all<{ id: number }>(
    'select c.id from class c join running_session y on y.id = c.academic_session where y.branch = ?',
    main,
  );
  for (const { id } of classes) {
    for (const name of ['Science Practical', 'Drawing'])
      store.addWithoutId('subject', { branch: main, class: id, name });
  }
}
export function fillMarks() {
  for (const { id } of store.all<{ id: number }>("select id from term_exam where name = 'Unit Test' order by id"))
    markAll(id);
}

/** Marks for everybody in every subject; one in twenty was absent. */
function markAll(exam: number) {
  const rows = store.all<{ subject: number; graded: number; account: number; most: number }>(
    `select s.id subject, s.graded, e.account, coalesce(m.maximum, x.theory) most
     from term_exam x join subject s on s.class = x.class join enrolment e on e.class = x.class
       left join term_maximum m on m.exam = x.id and m.subject = s.id
     where x.id = ? order by e.account, s.id`,
    exam,
  );
  for (const [at, { subject, graded, account, most }] of rows.entries()) {
    const absent = at % 20 === 17;
    const share = 0.55 + ((at * 37) % 43) / 100;
    const marks = absent ? null : graded ? [10, 9, 8, 7][at % 4]! : Math.round(most * share);
    store.addWithoutId('mark', { exam, subject, account, marks, absent: Number(absent) });
  }
}
