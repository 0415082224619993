/** Applies what an institute's file says about its classes: prices, exams and grades. */
import type { Institute } from '../institute-file.ts';
import { store } from '../store/store.ts';
import { correctNames, type InstituteInWork, type NamedRow, syncRows } from './institute-rows.ts';
import { type Grade, isMarkedSql } from './marks.ts';
import { tellPeople } from './news.ts';

type Exam = Institute['term exams'][number];
type WithReport = Pick<InstituteInWork, 'report'>;
type ReportAndChange = Pick<InstituteInWork, 'report' | 'isUnchanged' | 'lastFile'>;

const runningSessionSql = '(select id from running_session where branch = c.branch)';
interface ClassToSet extends NamedRow {
  nameInFile: string | null;
  /** 1 if its academic session is the running one. */
  runs: number;
  /** 1 if its session is over, but goes on running until students are promoted. */
  isOver: number;
}
/**
 * The classes that the file applies to: those of the running academic session, where `runs` is 1, and of later ones. In
 * the first days of a year last year's session still runs until students are promoted, who then pay the new prices. The
 * courses of a coaching institute have no session and always count as running.
 */
export const classesToSet = (headBranch: number) =>
  store.all<ClassToSet>(
    `select c.id, c.name, c.name_in_file nameInFile, case when year.ends < today() then 1 else 0 end isOver,
       case when year.id is null or year.id = ${runningSessionSql} then 1 else 0 end runs
     from class c left join academic_session year on year.id = c.academic_session
     where c.branch = ? and (
       year.id is null or year.starts >= (select starts from running_session where branch = c.branch))
     order by year.starts, c.position, c.id`,
    headBranch,
  );
/** Whether a list of class names in the file includes this class. An empty list stands for all classes. */
const includesClass = (classNames: readonly string[], { name }: Pick<NamedRow, 'name'>) =>
  !classNames.length || classNames.includes(name);
/** Something that the file gives to classes, such as an exam. An empty list stands for all classes. */
interface Given {
  name: string;
  classes: readonly string[];
}
/** Whether a class loses the exam or price with this name when the file doesn't give it any more. */
type MayLose = (name: string) => boolean;
const mayLoseAll: MayLose = () => true;
/**
 * Protects classes with a new name: the file gives an exam to "Class 7", and the office renames this class to "Grade 7"
 * in the app. The file then gives it nothing, but it must not lose its exam.
 */
function lossRuleFor(schoolClass: NamedRow, given: readonly Given[], givenBefore: readonly Given[] = []): MayLose {
  const isNamed = given.some(({ classes }) => classes.includes(schoolClass.name));
  const isNoClassNamed = given.every(({ classes }) => !classes.length);
  if (isNamed || isNoClassNamed) return mayLoseAll;
  // The file names only other classes, so this one may have been renamed. It loses only what the last file gave to a
  // class of its present name. If the last file is unknown, it loses nothing.
  const givenToClass = givenBefore.filter(({ classes }) => includesClass(classes, schoolClass));
  return name => givenToClass.some(one => one.name === name);
}

export const saveFeeNames = ({ 'fee names': names }: Institute, { headBranch, report }: InstituteInWork) =>
  syncRows(
    { table: 'fee_component', where: { branch: headBranch }, what: 'the fee name' },
    names.map(name => ({ name })),
    report,
  );
const pricesIn = ({ 'class prices': prices }: Institute): Given[] =>
  prices.flatMap(price =>
    [...price['new students'], ...price['every year']].map(({ name }) => ({ name, classes: price.classes })),
  );
const hasStudents = ({ id }: NamedRow) => !!store.one('select 1 from enrolment where class = ? limit 1', id);
export function savePrices(institute: Institute, { headBranch, report, lastFile }: InstituteInWork) {
  const given = pricesIn(institute);
  const givenBefore = lastFile && pricesIn(lastFile);
  const classes = classesToSet(headBranch);
  const linesBefore = report.length;
  for (const schoolClass of classes) {
    const pricesOfClass = institute['class prices'].filter(({ classes }) => includesClass(classes, schoolClass));
    const wanted = pricesOfClass.flatMap(price =>
      (['new students', 'every year'] as const).flatMap(kind =>
        price[kind].map(({ name, value: amount }) => ({ name, amount, once: Number(kind === 'new students') })),
      ),
    );
    syncRows(
      {
        table: 'class_fee',
        where: { class: schoolClass.id },
        what: `for ${schoolClass.name} the price`,
        mayRemove: lossRuleFor(schoolClass, given, givenBefore),
      },
      wanted,
      report,
    );
  }
  // Without this sentence the office would wait for fees that nobody was charged.
  if (report.length > linesBefore && classes.some(hasStudents))
    report.push(
      'Students pay these prices when they join a class. All others owe what they did before: "Add Transaction" changes it.',
    );
}

/** Finds a subject in which a student has more marks in the exam than the file's maximum. */
function findSubjectAboveMaximum({ id }: NamedRow, { name, value }: Exam) {
  const markedSubjects = store.all<NamedRow & { highest: number; own: number | null }>(
    `select s.id, s.name, max(m.marks) highest, own.maximum own from term_exam exam join mark m on m.exam = exam.id
       join subject s on s.id = m.subject left join term_maximum own on own.exam = exam.id and own.subject = s.id
     where exam.class = ? and exam.name = ? and s.graded = 0 and m.marks is not null
     group by s.id, s.name, own.maximum order by s.id`,
    id,
    name,
  );
  // A subject with marks keeps its own maximum when the file doesn't name it any more, see `saveOtherMaxima`.
  const maximumOf = (subject: (typeof markedSubjects)[number]) =>
    value['other maximum'].find(({ name }) => name === subject.name)?.value ??
    subject.own ??
    value.marks + value.practical;
  return markedSubjects.find(subject => subject.highest > maximumOf(subject));
}
type GradeInFile = Pick<Grade, 'name' | 'point' | 'lowest' | 'highest'>;
/**
 * The grade of the new file that students get in place of an old one. If no grade has its name any more, it is one for
 * the same marks, so that nobody's result becomes empty when the office joins two grades.
 */
function successorOf({ name, point, lowest, highest }: GradeInFile, newGrades: readonly GradeInFile[]) {
  const gradesForSameMarks = newGrades.filter(grade => grade.lowest <= highest && lowest <= grade.highest);
  return (
    newGrades.find(grade => grade.name === name) ??
    gradesForSameMarks.find(grade => grade.point === point) ??
    gradesForSameMarks[0]
  );
}
/**
 * Lets students keep their grades when the file changes the points of a grade. In graded subjects a student's mark is
 * the point of the grade, so the marks change from the old point to the new one.
 */
function keepGrades(headBranch: number, newGrades: readonly GradeInFile[]) {
  const oldGrades = store.all<GradeInFile>(
    'select name, point, lowest, highest from grade where branch = ?',
    headBranch,
  );
  const changedPoints = oldGrades.flatMap(grade => {
    const { point } = grade;
    const newPoint = successorOf(grade, newGrades)?.point ?? point;
    // Where two grades had the same point, nobody can tell which of them a mark stands for.
    const isUnique = oldGrades.filter(other => other.point === point).length === 1;
    return newPoint !== point && isUnique ? [[point, newPoint]] : [];
  });
  if (changedPoints.length) {
    const cases = changedPoints.map(() => 'when ? then ?').join(' ');
    store.run(
      `update mark set marks = case marks ${cases} else marks end where subject in (
         select s.id from subject s join class c on c.id = s.class where c.branch = ? and s.graded = 1)`,
      ...changedPoints.flat(),
      headBranch,
    );
  }
}
/** Whether no academic session has a rating area, such as "Homework", and no student was rated in it. */
const isAreaUnused = (area: number) =>
  !store.one(
    'select 1 from session_area where area = ? union all select 1 from rating where area = ? limit 1',
    area,
    area,
  );
/** The values of `published_late` for results that were published after the end of the year. It is 0 for all others. */
const publishedLate = { afterPromotion: 1, beforePromotion: 2 };
const publishedExamsOf = ({ id }: NamedRow) =>
  store.all<NamedRow & { published_late: number }>(
    'select id, name, published_late from term_exam where class = ? and published = 1',
    id,
  );
/** Tells all students with marks in an exam that they can see their results, or that they can't any more. */
function announceResults({ id, name }: NamedRow, arePublished: boolean) {
  const students = store.all<{ account: number }>('select distinct account from mark where exam = ?', id);
  const accounts = students.map(({ account }) => account);
  const record = `term-${id}`;
  if (arePublished) {
    tellPeople('Examination', accounts, { text: `${name}: the results are there, under Exam.`, record });
  } else {
    const text = `${name}: the results are not published yet.`;
    tellPeople('Examination', accounts, { text, record, lockScreenText: 'No exam results yet' });
  }
}
const isExamUnused = (exam: number) => !store.one('select 1 from mark where exam = ? limit 1', exam);

/** Saves whether teachers give grades or marks in each subject. Subjects that have marks already stay as they are. */
function saveGradedSubjectsOf(schoolClass: NamedRow, graded: readonly string[], { report, lastFile }: ReportAndChange) {
  const gradedBefore = lastFile?.['graded subjects'].value;
  const subjects = store.all<NamedRow & { graded: number }>(
    'select id, name, graded from subject where class = ?',
    schoolClass.id,
  );
  for (const subject of subjects) {
    const isGraded = Number(graded.includes(subject.name));
    if (isGraded === subject.graded) continue;
    // A graded subject that the last file didn't name either was renamed by the office in the app. It stays graded, unless
    // the institute gives no grades from now on.
    const isRenamed = gradedBefore && !gradedBefore.includes(subject.name);
    if (subject.graded && isRenamed && graded.length) continue;
    if (store.one('select 1 from mark where subject = ? limit 1', subject.id)) {
      report.push(`${subject.name} of ${schoolClass.name} has marks and stays as it is.`);
      continue;
    }
    store.run('update subject set graded = ? where id = ?', isGraded, subject.id);
    report.push(`${subject.name} of ${schoolClass.name} is marked in ${isGraded ? 'grades' : 'numbers'}.`);
  }
}
export function saveGradedSubjects({ 'graded subjects': graded }: Institute, inWork: InstituteInWork) {
  for (const schoolClass of classesToSet(inWork.headBranch)) saveGradedSubjectsOf(schoolClass, graded.value, inWork);
}
/**
 * The exams whose maximum marks can be changed, because no student has more marks than the new maximum. All other exams
 * are reported.
 */
const examsWithChangeableMaximum = (schoolClass: NamedRow, exams: readonly Exam[], { report }: WithReport) =>
  exams.filter(exam => {
    const subject = findSubjectAboveMaximum(schoolClass, exam);
    if (subject) {
      report.push(
        `${subject.name} of ${schoolClass.name} has a mark of ${subject.highest} in ${exam.name}: its maximum marks stay as they are.`,
      );
    }
    return !subject;
  });
/**
 * Teachers can enter marks for only one exam of a class at a time. This ends the entry of marks for the exam that is open
 * in this class, unless it is `activeExam`.
 */
function closeOtherExam(
  schoolClass: NamedRow,
  activeExam: string | undefined,
  mayLose: MayLose,
  { report }: WithReport,
) {
  const openExam = store.one<NamedRow>(
    'select id, name from term_exam where class = ? and active = 1 and name <> ?',
    schoolClass.id,
    activeExam ?? '',
  );
  if (!openExam) return;
  // If no other exam takes its place, a class that the office has renamed in the app keeps its open exam.
  if (!activeExam && !mayLose(openExam.name)) return;
  store.run('update term_exam set active = 0 where id = ?', openExam.id);
  report.push(`Teachers enter no more marks of ${schoolClass.name} for ${openExam.name}.`);
}
/** Saves the maximum marks of subjects in which they differ from those of the exam. */
function saveOtherMaxima(
  schoolClass: NamedRow,
  { name, value }: Exam,
  { report, isUnchanged, lastFile }: ReportAndChange,
) {
  const maxima = value['other maximum'];
  const maximaBefore = lastFile?.['term exams'].find(exam => exam.name === name)?.value['other maximum'];
  const { id } = store.one<NamedRow>(
    'select id, name from term_exam where class = ? and name = ?',
    schoolClass.id,
    name,
  )!;
  for (const { name: subject, value: maximum } of maxima) {
    const knownSubject = store.one<NamedRow>(
      'select id, name from subject where class = ? and name = ?',
      schoolClass.id,
      subject,
    );
    if (!knownSubject) continue;
    const isChanged = store.run(
      `insert into term_maximum(exam, subject, maximum) values (?, ?, ?)
       on conflict(exam, subject) do update set maximum = excluded.maximum where term_maximum.maximum <> excluded.maximum`,
      id,
      knownSubject.id,
      maximum,
    );
    if (isChanged) report.push(`${subject} of ${schoolClass.name} has ${maximum} marks in ${name}.`);
  }
  // Nothing was deleted from an unchanged file. So subjects that it doesn't name keep their maximum, such as those that
  // the office has renamed in the app.
  if (isUnchanged) return;
  const subjectsNotInFile = store
    .all<NamedRow>('select s.id, s.name from term_maximum m join subject s on s.id = m.subject where m.exam = ?', id)
    .filter(subject => !maxima.some(({ name }) => name === subject.name));
  for (const subject of subjectsNotInFile) {
    // Nobody's 25 of 30 marks may become 25 of 100.
    if (store.one('select 1 from mark where exam = ? and subject = ? limit 1', id, subject.id)) {
      report.push(`${subject.name} of ${schoolClass.name} has marks in ${name} and keeps its maximum.`);
      continue;
    }
    // The last file didn't name a renamed subject either. It keeps its maximum, unless the new file names no subjects
    // at all for this exam.
    const isRenamed = maximaBefore && !maximaBefore.some(({ name }) => name === subject.name);
    if (isRenamed && maxima.length) continue;
    store.run('delete from term_maximum where exam = ? and subject = ?', id, subject.id);
    report.push(`${subject.name} of ${schoolClass.name} has as many marks in ${name} as the others.`);
  }
}
const examsIn = ({ 'term exams': exams }: Institute): Given[] =>
  exams.map(({ name, value }) => ({ name, classes: value.classes }));
/**
 * Saves the exams of one class, and tells its students of results that they can see from now on. Results that were
 * published before the end of the year stay, as in `publishLastYearsExam`.
 */
function saveExamsOf(schoolClass: ClassToSet, exams: readonly Exam[], mayLose: MayLose, inWork: ReportAndChange) {
  const where = { class: schoolClass.id };
  const what = `for ${schoolClass.name} the exam`;
  const names = exams.map(({ name }) => name);
  correctNames({ table: 'term_exam', where, what }, names, inWork.report, isExamUnused);
  const changeable = examsWithChangeableMaximum(schoolClass, exams, inWork);
  const publishedBefore = publishedExamsOf(schoolClass);
  const settledNames = schoolClass.isOver
    ? publishedBefore.filter(exam => !exam.published_late).map(({ name }) => name)
    : [];
  for (const { name, value } of exams) {
    if (settledNames.includes(name) && !value['students see results'])
      inWork.report.push(`Students of ${schoolClass.name} still see last year's results of ${name}.`);
  }
  const wanted = exams.map(exam => {
    const published = Number(exam.value['students see results']);
    return {
      name: exam.name,
      ...(changeable.includes(exam) && { theory: exam.value.marks, practical: exam.value.practical }),
      active: Number(exam.value['teachers enter marks']),
      ...(!settledNames.includes(exam.name) && {
        published,
        published_late: published && schoolClass.isOver && publishedLate.beforePromotion,
      }),
    };
  });
  closeOtherExam(schoolClass, wanted.find(({ active }) => active)?.name, mayLose, inWork);
  syncRows({ table: 'term_exam', where, what, mayRemove: mayLose }, wanted, inWork.report, isExamUnused);
  const published = publishedExamsOf(schoolClass);
  const isIn = (exams: readonly NamedRow[], { id }: NamedRow) => exams.some(exam => exam.id === id);
  for (const exam of published) if (!isIn(publishedBefore, exam)) announceResults(exam, true);
  for (const exam of publishedBefore) if (!isIn(published, exam)) announceResults(exam, false);
  for (const exam of changeable) saveOtherMaxima(schoolClass, exam, inWork);
}
/** The academic session before the running one. */
const lastSessionOf = (headBranch: number) =>
  store.one<{ id: number }>(
    `select id from academic_session where branch = :headBranch
       and starts < (select starts from running_session where branch = :headBranch) order by starts desc limit 1`,
    { headBranch },
  );
const hasMarksInRunningSession = (headBranch: number) =>
  !!store.one(
    `select 1 from running_session r join class c on c.academic_session = r.id join term_exam exam on exam.class = c.id
       join mark on mark.exam = exam.id where r.branch = ? and ${isMarkedSql('mark')} limit 1`,
    headBranch,
  );
/** The last exam of a class in which students have marks. */
const lastExamOf = ({ id }: NamedRow) =>
  store.one<NamedRow & { active: number; published: number; published_late: number }>(
    `select id, name, active, published, published_late from term_exam e
     where class = ? and exists (select 1 from mark where exam = e.id and ${isMarkedSql('mark')}) order by id desc limit 1`,
    id,
  );
/**
 * Many schools finish the marks of their last exam in April, when the next session runs already. So the exam that the
 * file publishes is also published for last year's classes, if it was their last one. The file can withdraw these
 * results again, but none that were published before the promotion: the office may only have prepared the file for the
 * new exams. If it opens the exam for marks, teachers can correct last year's too. Once students have marks in the new
 * session, the file means only the new exams, and can only end the correction of last year's.
 */
function publishLastYearsExam(exams: readonly Exam[], { headBranch, report }: InstituteInWork) {
  const lastSession = lastSessionOf(headBranch);
  if (!lastSession) return;
  const areNewExamsMarked = hasMarksInRunningSession(headBranch);
  const lastYearsClasses = store.all<NamedRow>(
    'select id, name from class where branch = ? and academic_session = ? order by position, id',
    headBranch,
    lastSession.id,
  );
  for (const schoolClass of lastYearsClasses) {
    const lastExam = lastExamOf(schoolClass);
    const exam =
      lastExam && exams.find(({ name, value }) => name === lastExam.name && includesClass(value.classes, schoolClass));
    if (!exam) continue;
    const isSettled =
      areNewExamsMarked || (lastExam.published === 1 && lastExam.published_late !== publishedLate.afterPromotion);
    const arePublished = isSettled ? lastExam.published === 1 : exam.value['students see results'];
    const active = Number(exam.value['teachers enter marks']);
    // Until the results are published, teachers may still be entering marks, also when the file opens a new exam.
    const mayChangeEntry = active ? !areNewExamsMarked : arePublished;
    if (active !== lastExam.active && mayChangeEntry) {
      if (active) closeOtherExam(schoolClass, lastExam.name, mayLoseAll, { report });
      store.change('term_exam', lastExam.id, { active });
      const enter = active ? 'also enter' : 'enter no more';
      report.push(`Teachers ${enter} marks of last year's ${schoolClass.name} for ${lastExam.name}.`);
    }
    const published = Number(arePublished);
    if (published === lastExam.published) continue;
    const published_late = arePublished ? publishedLate.afterPromotion : 0;
    store.change('term_exam', lastExam.id, { published, published_late });
    announceResults(lastExam, arePublished);
    const see = arePublished ? 'see' : 'no longer see';
    report.push(`Students who were in ${schoolClass.name} last year ${see} their results of ${lastExam.name}.`);
  }
}
export function saveGrades({ grades, 'rating areas': areas }: Institute, { headBranch, report }: InstituteInWork) {
  const wantedGrades = grades.map(({ name, value: { from, to, point, remark } }) => ({
    name,
    point,
    remark,
    lowest: from,
    highest: to,
  }));
  keepGrades(headBranch, wantedGrades);
  syncRows({ table: 'grade', where: { branch: headBranch }, what: 'the grade' }, wantedGrades, report);
  const where = { branch: headBranch };
  const what = 'the rating area';
  correctNames({ table: 'rating_area', where, what }, areas.value, report, isAreaUnused);
  syncRows(
    { table: 'rating_area', where, what },
    areas.value.map(name => ({ name })),
    report,
    isAreaUnused,
  );
}
/**
 * Reports exams that are opened for marks while the file still publishes them, as last year: students would see each mark
 * before the others are there.
 */
function reportOpenResults({ 'term exams': exams }: Institute, { report, lastFile }: ReportAndChange) {
  for (const { name, value } of exams) {
    const before = lastFile?.['term exams'].find(exam => exam.name === name)?.value;
    const isOpened = value['teachers enter marks'] && !before?.['teachers enter marks'];
    if (!isOpened || !value['students see results']) continue;
    report.push(
      `Students see the marks of ${name} as soon as teachers enter them. With "students see results: no" they wait.`,
    );
  }
}
export function saveExams(institute: Institute, inWork: InstituteInWork) {
  const { headBranch, lastFile } = inWork;
  const given = examsIn(institute);
  const givenBefore = lastFile && examsIn(lastFile);
  for (const schoolClass of classesToSet(headBranch).filter(({ runs }) => runs)) {
    const examsOfClass = institute['term exams'].filter(({ value }) => includesClass(value.classes, schoolClass));
    saveExamsOf(schoolClass, examsOfClass, lossRuleFor(schoolClass, given, givenBefore), inWork);
  }
  publishLastYearsExam(institute['term exams'], inWork);
  reportOpenResults(institute, inWork);
}
