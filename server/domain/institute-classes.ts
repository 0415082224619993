/** What an institute's file says of its classes: what they cost, their exams and grades, and what they are asked. */
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';
import { today } from './clock.ts';
import { type InstituteInWork, type NamedRow, syncRows } from './institute-rows.ts';
import type { Grade } from './marks.ts';
import { tellPeople } from './news.ts';

const runningSessionSql = '(select id from running_session where branch = c.branch)';
/** The classes of the running academic session and of later ones; a coaching institute's courses always. */
export const classesToSet = (head: number) =>
  store.all<NamedRow & { runs: number }>(
    `select c.id, c.name, case when y.id is null or y.id = ${runningSessionSql} then 1 else 0 end runs
     from class c left join academic_session y on y.id = c.academic_session
     where c.branch = ? and (y.id is null or y.id = ${runningSessionSql} or y.starts > ?) order by y.starts, c.position, c.id`,
    head,
    today(),
  );
const isFor = (chosen: readonly string[], { name }: NamedRow) => !chosen.length || chosen.includes(name);

export function savePrices(
  { 'fee names': names, 'class prices': prices }: Institute,
  { headBranch: head, report, isUnchanged }: InstituteInWork,
) {
  syncRows(
    { table: 'fee_component', where: { branch: head }, what: 'the fee name' },
    names.map(name => ({ name })),
    report,
  );
  for (const schoolClass of classesToSet(head)) {
    const own = prices.filter(({ classes }) => isFor(classes, schoolClass));
    if (isUnchanged && !own.length) continue;
    const wanted = own.flatMap(one =>
      (['new students', 'every year'] as const).flatMap(kind =>
        one[kind].map(({ name, value: amount }) => ({ name, amount, once: Number(kind === 'new students') })),
      ),
    );
    syncRows(
      { table: 'class_fee', where: { class: schoolClass.id }, what: `for ${schoolClass.name} the price` },
      wanted,
      report,
    );
  }
}

/** A subject in which somebody has more marks than the file allows. */
function findTooManyMarks({ id }: NamedRow, { name, value }: Institute['term exams'][number]) {
  const marked = store.all<NamedRow & { highest: number }>(
    `select s.id, s.name, max(m.marks) highest from term_exam x join mark m on m.exam = x.id
       join subject s on s.id = m.subject
     where x.class = ? and x.name = ? and s.graded = 0 and m.marks is not null group by s.id, s.name order by s.id`,
    id,
    name,
  );
  const most = (subject: string) =>
    value['other maximum'].find(one => one.name === subject)?.value ?? value.marks + value.practical;
  return marked.find(subject => subject.highest > most(subject.name));
}
/** Who was given a grade keeps it when it counts other points: in graded subjects marks are those of the grade. */
function keepGrades(head: number, bands: readonly Pick<Grade, 'name' | 'point'>[]) {
  const before = store.all<Pick<Grade, 'name' | 'point'>>('select name, point from grade where branch = ?', head);
  const moved = before.flatMap(({ name, point }) => {
    const now = bands.find(band => band.name === name)?.point ?? point;
    const isSure = before.filter(other => other.point === point).length === 1;
    return now !== point && isSure ? [[point, now]] : [];
  });
  if (moved.length) {
    store.run(
      `update mark set marks = case marks ${moved.map(() => 'when ? then ?').join(' ')} else marks end where subject in (
         select s.id from subject s join class c on c.id = s.class where c.branch = ? and s.graded = 1)`,
      ...moved.flat(),
      head,
    );
  }
}
const isRatedBy = (area: number) =>
  !!store.one(
    'select 1 from session_area where area = ? union all select 1 from rating where area = ? limit 1',
    area,
    area,
  );
const publishedIn = ({ id }: NamedRow) =>
  store.all<NamedRow>('select id, name from term_exam where class = ? and published = 1', id);
/** Tells those who have marks in an exam. */
function tellResults({ id, name }: NamedRow) {
  const marked = store.all<{ account: number }>('select distinct account from mark where exam = ?', id);
  tellPeople(
    'Examination',
    marked.map(({ account }) => account),
    { text: `${name}: the results are there, under Exam.`, record: `term-${id}` },
  );
}
const hasMarks = (exam: number) => !!store.one('select 1 from mark where exam = ? limit 1', exam);
type Exam = Institute['term exams'][number];
type Told = Pick<InstituteInWork, 'report'>;

/** Which subjects are marked in grades. Those that have marks already stay as they are. */
function gradeSubjects(
  schoolClass: NamedRow,
  graded: readonly string[],
  { report, isUnchanged }: Pick<InstituteInWork, 'report' | 'isUnchanged'>,
) {
  const subjects = store.all<NamedRow & { graded: number }>(
    'select id, name, graded from subject where class = ?',
    schoolClass.id,
  );
  for (const subject of subjects) {
    const isGraded = Number(graded.includes(subject.name));
    if (isGraded === subject.graded || (isUnchanged && !isGraded)) continue;
    if (store.one('select 1 from mark where subject = ? limit 1', subject.id)) {
      report.push(`${subject.name} of ${schoolClass.name} has marks and stays as it is.`);
      continue;
    }
    store.run('update subject set graded = ? where id = ?', isGraded, subject.id);
    report.push(`${subject.name} of ${schoolClass.name} is marked in ${isGraded ? 'grades' : 'numbers'}.`);
  }
}
/** The exams whose maximum marks can be those of the file: nobody has more already. */
const openExams = (schoolClass: NamedRow, exams: readonly Exam[], { report }: Told) =>
  exams.filter(exam => {
    const found = findTooManyMarks(schoolClass, exam);
    if (found) {
      report.push(
        `${found.name} of ${schoolClass.name} has a mark of ${found.highest} in ${exam.name}: its maximum marks stay as they are.`,
      );
    }
    return !found;
  });
/** Teachers enter marks for one exam of a class at a time: the exam before makes room. */
function closeOther(schoolClass: NamedRow, active: string, { report }: Told) {
  const closed = store.one<NamedRow>(
    'select id, name from term_exam where class = ? and active = 1 and name <> ?',
    schoolClass.id,
    active,
  );
  if (!closed) return;
  store.run('update term_exam set active = 0 where id = ?', closed.id);
  report.push(`Teachers enter no more marks of ${schoolClass.name} for ${closed.name}.`);
}
/** The subjects in which an exam has other maximum marks than in the rest. */
function setMaxima(schoolClass: NamedRow, { name, value }: Exam, { report }: Told) {
  const maxima = value['other maximum'];
  const { id } = store.one<NamedRow>(
    'select id, name from term_exam where class = ? and name = ?',
    schoolClass.id,
    name,
  )!;
  for (const { name: subject, value: maximum } of maxima) {
    const found = store.one<NamedRow>(
      'select id, name from subject where class = ? and name = ?',
      schoolClass.id,
      subject,
    );
    if (!found) continue;
    const isNew = store.run(
      `insert into term_maximum(exam, subject, maximum) values (?, ?, ?)
       on conflict(exam, subject) do update set maximum = excluded.maximum where term_maximum.maximum <> excluded.maximum`,
      id,
      found.id,
      maximum,
    );
    if (isNew) report.push(`${subject} of ${schoolClass.name} has ${maximum} marks in ${name}.`);
  }
  const gone = store
    .all<NamedRow>('select s.id, s.name from term_maximum m join subject s on s.id = m.subject where m.exam = ?', id)
    .filter(one => !maxima.some(({ name }) => name === one.name));
  for (const subject of gone) {
    store.run('delete from term_maximum where exam = ? and subject = ?', id, subject.id);
    report.push(`${subject.name} of ${schoolClass.name} has as many marks in ${name} as the others.`);
  }
}
function saveExamsOf(schoolClass: NamedRow, exams: readonly Exam[], told: Told) {
  const open = openExams(schoolClass, exams, told);
  const wanted = exams.map(exam => ({
    name: exam.name,
    ...(open.includes(exam) && { theory: exam.value.marks, practical: exam.value.practical }),
    active: Number(exam.value['teachers enter marks']),
    published: Number(exam.value['students see results']),
  }));
  closeOther(schoolClass, wanted.find(({ active }) => active)?.name ?? '', told);
  const shown = publishedIn(schoolClass);
  syncRows(
    { table: 'term_exam', where: { class: schoolClass.id }, what: `for ${schoolClass.name} the exam` },
    wanted,
    told.report,
    id => !hasMarks(id),
  );
  for (const exam of publishedIn(schoolClass).filter(({ id }) => !shown.some(one => one.id === id))) tellResults(exam);
  for (const exam of open) setMaxima(schoolClass, exam, told);
}
export function saveExams(
  { 'graded subjects': graded, grades, 'term exams': exams, 'rating areas': areas }: Institute,
  place: InstituteInWork,
) {
  const { headBranch: head, report, isUnchanged } = place;
  const bands = grades.map(({ name, value: { from, to, point, remark } }) => ({
    name,
    point,
    remark,
    lowest: from,
    highest: to,
  }));
  keepGrades(head, bands);
  syncRows({ table: 'grade', where: { branch: head }, what: 'the grade' }, bands, report);
  syncRows(
    { table: 'rating_area', where: { branch: head }, what: 'the rating area' },
    areas.value.map(name => ({ name })),
    report,
    id => !isRatedBy(id),
  );
  for (const schoolClass of classesToSet(head).filter(({ runs }) => runs)) {
    gradeSubjects(schoolClass, graded.value, place);
    const own = exams.filter(({ value }) => isFor(value.classes, schoolClass));
    if (own.length || !isUnchanged) saveExamsOf(schoolClass, own, place);
  }
}

type Questions = Institute['polls'][number]['questions'];
/** Puts the file's questions in the place of a poll's. Answers whether they stood there already. */
function keepQuestions(poll: number, questions: Questions) {
  const asked = questions.map(({ name: text, value }) => [
    text,
    ...Array.from({ length: 5 }, (_, at) => value[at] ?? null),
  ]);
  const before = store.all<{ id: number } & Record<string, string | null>>(
    'select id, text, a, b, c, d, e from poll_question where poll = ? order by id',
    poll,
  );
  let isSame = before.length === asked.length;
  for (const [at, question] of asked.entries()) {
    const { id, ...row } = before[at] ?? {};
    if (id && Object.values(row).every((value, at) => value === question[at])) continue;
    isSame = false;
    if (!id) {
      store.run('insert into poll_question(poll, text, a, b, c, d, e) values (?, ?, ?, ?, ?, ?, ?)', poll, ...question);
      continue;
    }
    // Answers belong to the question as it was; those to the others stay.
    store.run('delete from poll_answer where question = ?', id);
    store.run('update poll_question set text = ?, a = ?, b = ?, c = ?, d = ?, e = ? where id = ?', ...question, id);
  }
  for (const { id } of before.slice(asked.length)) store.run('delete from poll_question where id = ?', id);
  return isSame;
}
/** A poll is known by its text. When the file has it no more it is closed, and its answers stay. */
export function savePolls(
  { polls, branches }: Institute,
  { id, headBranch: head, report, isUnchanged }: InstituteInWork,
) {
  const classes = classesToSet(head).filter(({ runs }) => runs);
  const open: number[] = [];
  for (const poll of polls) {
    const schoolClass = classes.find(({ name }) => name === poll.class);
    if (!poll.open || (poll.class && !schoolClass)) continue;
    for (const { name } of branches.filter(({ name }) => [name, ''].includes(poll.branch.value))) {
      const branch = store.one<{ branch: number }>(
        `select i.branch from institute_branch i join branch b on b.id = i.branch where b.organisation = ? and i.name = ?`,
        id,
        name,
      )!.branch;
      const known = store.one<NamedRow>(
        'select id from poll where branch = ? and class is ? and text = ?',
        branch,
        schoolClass?.id ?? null,
        poll.text.value,
      );
      const found = known?.id ?? store.add('poll', { branch, class: schoolClass?.id ?? null, text: poll.text.value });
      open.push(found);
      if (keepQuestions(found, poll.questions)) continue;
      report.push(`${known ? 'Changed' : 'Asks'} in ${name}: ${poll.text.value}`);
    }
  }
  const all = store.all<{ id: number; open: number; text: string }>(
    'select p.id, p.open, p.text from poll p join branch b on b.id = p.branch where b.organisation = ?',
    id,
  );
  for (const poll of all) {
    const isOpen = Number(open.includes(poll.id));
    if (isOpen === poll.open || (isUnchanged && !isOpen)) continue;
    store.run('update poll set open = ? where id = ?', isOpen, poll.id);
    report.push(`${isOpen ? 'Opened' : 'Closed'} the poll: ${poll.text}`);
  }
}
