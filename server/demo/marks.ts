/** What a school marks by, an exam with its results, and the one whose marks are being entered. */
import { store } from '../store/store.ts';

/** Name, lowest and highest percentage, point and remark. */
const grades = [
  ['A1', 91, 100, 10, 'Outstanding'],
  ['A2', 81, 90.99, 9, 'Excellent'],
  ['B1', 71, 80.99, 8, 'Very good'],
  ['B2', 61, 70.99, 7, 'Good'],
  ['C1', 51, 60.99, 6, 'Steady work'],
  ['C2', 41, 50.99, 5, 'Can do better'],
  ['D', 33, 40.99, 4, 'Needs help'],
  ['E', 0, 32.99, 0, 'Needs much help'],
] as const;

export function fillMarks(main: number) {
  for (const grade of grades)
    store.run(
      'insert into grade(branch, name, lowest, highest, point, remark) values (?, ?, ?, ?, ?, ?)',
      ...[main, ...grade],
    );
  const classes = store.all<{ id: number }>(
    'select c.id from class c join running_session y on y.id = c.academic_session where y.branch = ?',
    main,
  );
  for (const { id } of classes) {
    const subject = (name: string, graded = 0) =>
      store.insert('insert into subject(branch, class, name, graded) values (?, ?, ?, ?)', main, id, name, graded);
    const practical = subject('Science Practical');
    subject('Drawing', 1);
    const exam = (name: string, active: number) => {
      const exam = store.insert(
        'insert into term_exam(class, name, theory, active, published) values (?, ?, 100, ?, 1)',
        ...[id, name, active],
      );
      store.run('insert into term_maximum(exam, subject, maximum) values (?, ?, 30)', exam, practical);
      return exam;
    };
    markAll(exam('Unit Test', 0));
    exam('First Term', 1);
  }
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
    store.run(
      'insert into mark(exam, subject, account, marks, absent) values (?, ?, ?, ?, ?)',
      ...[exam, subject, account, marks, Number(absent)],
    );
  }
}
