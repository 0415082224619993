/** Works out the results of a student: a table for each exam, with marks, sums, grades and remarks. */
import {
  noMark,
  type ResultPart,
  type ResultSubject,
  type Results,
  readShownParts,
  readSubjectTexts,
} from '../../../../contract/services/marks.ts';

/** The institute's grades. Each one stands for a band of marks in percent, `from` and `to` included. */
type Bands = Results['grades'];
type Mark = string | number;
/** The grade points of the best grade. */
const highestPoint = 10;

/** Rounds to two decimals like the limits of grades, so that no mark falls between "60 to 80.99" and "81 to 100". */
const percent = (mark: Mark, maximum: number) => Math.round((Number(mark) / maximum) * 10_000) / 100;
const includesPercent = (percentage: number) => (band: Bands[number]) =>
  band.from <= percentage && percentage <= band.to;
const isNumber = (mark: Mark) => mark !== '' && Number.isFinite(Number(mark));

/** The grade for a mark out of `maximum`. The mark can also be the name of a grade, such as "A". */
export function gradeOf(mark: Mark, maximum: number, bands: Bands) {
  if (!isNumber(mark)) return bands.find(({ grade }) => grade === mark);
  return bands.find(includesPercent(percent(mark, maximum)));
}
/** The name of the grade that is worth this many grade points. Decimals are cut off. */
const gradeOfPoint = (point: Mark | undefined, bands: Bands) =>
  bands.findLast(band => Number(band.point) === Number.parseInt(String(point ?? 0), 10))?.grade ?? '';
/**
 * On the border of two grades, a mark gets the name of the first grade but the remark of the last. Institutes are used
 * to that.
 */
export const remarkOf = (percentage: number, bands: Bands) => bands.findLast(includesPercent(percentage))?.remark ?? '';

type Column = 'Subject' | 'Marks' | 'Highest' | 'Grade Pt.' | 'Grade';
/** The cells of a row of the table, by column. */
type Line = Partial<Record<Column, string>>;
/** A row of the screen that opens a table, such as the one of an exam. */
export interface Panel {
  title: string;
  /**
   * Stands to the right of the title: the student's total marks, or the best grade in the class when an exam has only
   * grades.
   */
  note?: string;
  columns: readonly string[];
  rows: readonly (readonly string[])[];
  /** Whether the last row has the total. */
  hasTotalRow?: boolean;
  textsBelow?: readonly string[];
}

const isMissing = (value: string | undefined) => value === undefined || Number(value) === noMark;
/** The cells of a subject in which the student has no mark. */
const unmarked: Line = { Marks: '-', 'Grade Pt.': '-', Grade: '-' };
const haveNoMarks = (subjects: readonly ResultSubject[]) =>
  subjects.every(({ mark, absent }) => !absent && isMissing(mark));

/**
 * An exam with everything in the reply that belongs to it. `isOwn` is true for students who read their own results:
 * they see "45.5" where staff see the mark as it was sent, "45.50".
 */
function examOf(exam: Results['exams'][number], results: Results, isOwn: boolean) {
  const { grades: bands, maxima, highest, totals } = results;
  const { id, name, theory: theoryMaximum, practical: practicalMaximum } = exam;
  const subjects = readSubjectTexts(exam);
  return {
    name,
    theoryMaximum,
    practicalMaximum,
    /** The maximum marks of a subject that has none of its own. */
    maximum: theoryMaximum + practicalMaximum,
    subjects,
    bands,
    isOwn,
    /**
     * Whether all subjects with marks get the grade "A". That is so in a group of the type "C", and every subject repeats
     * the type of the group. Staff read the real grades even then.
     */
    allGetA: isOwn && subjects.at(-1)?.groupType === 'C',
    onlyGrades: subjects.length > 0 && subjects.every(({ graded }) => graded),
    /**
     * Whether a subject is marked out of the exam's practical marks. If the exam has none, "Lab Practical" is marked
     * like any other subject.
     */
    isPractical: (subject: ResultSubject) => practicalMaximum > 0 && subject.name.includes('Practical'),
    /** The maximum marks of the subject itself. Undefined if it has none, and those of the exam apply. */
    ownMaximum: (subject: ResultSubject) =>
      maxima.findLast(one => one.exam === id && one.subject === subject.id && one.maximum !== noMark)?.maximum,
    highest: (subject: ResultSubject) =>
      highest.findLast(one => one.exam === id && one.subject === subject.id && !isMissing(one.highest))?.highest ?? '',
    /** The highest sum of marks or of grade points in the class. */
    highestSum: (kind: 'marks' | 'points') =>
      Math.max(0, ...totals.filter(one => one.exam === id).map(one => one[kind])),
  };
}
type Exam = ReturnType<typeof examOf>;

function lineOf(exam: Exam, subject: ResultSubject): Line {
  const line = { Subject: subject.name };
  if (subject.absent) return { ...line, ...cellsOfAbsent(exam, subject) };
  return { ...line, ...(subject.graded ? cellsOfGrade(exam, subject) : cellsOfMark(exam, subject)) };
}
function cellsOfAbsent({ bands, onlyGrades, highest }: Exam, subject: ResultSubject): Line {
  const best = highest(subject);
  return { Marks: 'Abs', 'Grade Pt.': 'Abs', Grade: 'Abs', Highest: onlyGrades ? gradeOfPoint(best, bands) : best };
}
/** The cells of a subject that is marked in grades. Its `mark` has the grade points. */
function cellsOfGrade({ bands, highest }: Exam, subject: ResultSubject): Line {
  const { mark: point } = subject;
  if (isMissing(point)) return unmarked;
  const grade = gradeOfPoint(point, bands);
  // Here 9 of 10 points count as 90 percent, whatever grade 9 points stand for. Institutes are used to that.
  const best = gradeOf(highest(subject), highestPoint, bands)?.grade ?? '';
  return { Marks: grade, 'Grade Pt.': point, Grade: grade, Highest: best };
}
/**
 * The maximum that is shown behind a mark, and the one by which the mark is graded. In an exam with 80 theory and 20
 * practical marks, English is shown as "45/80", but graded as 45 of 100.
 */
function maximaFor(exam: Exam, subject: ResultSubject) {
  const own = exam.ownMaximum(subject);
  if (own !== undefined) return { shown: own, graded: own };
  if (exam.isPractical(subject)) return { shown: exam.practicalMaximum, graded: exam.practicalMaximum };
  // Teachers can also enter 90 marks here. These are shown as "90/100", since nobody has 90 of 80.
  const exceedsTheory = Number(subject.mark) > exam.theoryMaximum;
  return { shown: exceedsTheory ? exam.maximum : exam.theoryMaximum, graded: exam.maximum };
}
function cellsOfMark(exam: Exam, subject: ResultSubject): Line {
  const { bands, isOwn, allGetA } = exam;
  const { mark } = subject;
  const best = exam.highest(subject);
  if (isMissing(mark)) return { ...unmarked, Highest: best };
  const maximum = maximaFor(exam, subject);
  const marks = `${isOwn ? Number(mark) : mark}/${maximum.shown}`;
  if (allGetA) return { Marks: marks, Highest: best, 'Grade Pt.': 'A', Grade: 'A' };
  const grade = gradeOf(mark, maximum.graded, bands);
  // A mark outside all grades stands alone in its row.
  if (!grade) return { Marks: marks };
  return { Marks: marks, Highest: best, 'Grade Pt.': grade.point, Grade: grade.grade };
}

/** The parts of a result that the institute shows. */
function partsOf({ bands, allGetA, onlyGrades }: Exam): readonly ResultPart[] {
  // The institute's choice is sent with its grades, and is the same in each of them.
  if (bands[0]) return readShownParts(bands[0].shownParts);
  // Without grades there is no choice, and the usual parts are shown. If every mark gets an "A", the grades tell nothing and are left out.
  const hidesGrades = allGetA && !onlyGrades;
  return hidesGrades ? ['marks', 'highest'] : ['marks', 'highest', 'grades', 'grade points'];
}
function columnsOf({ onlyGrades }: Exam, parts: readonly ResultPart[]): readonly Column[] {
  // An institute that hides the marks shows grades alone, whatever else it has chosen.
  if (!parts.includes('marks')) return ['Subject', 'Grade'];
  const highest = parts.includes('highest') ? (['Highest'] as const) : [];
  const points = parts.includes('grade points') ? (['Grade Pt.'] as const) : [];
  if (onlyGrades) return ['Subject', 'Grade', ...highest, ...points];
  const grade = parts.includes('grades') ? (['Grade'] as const) : [];
  return ['Subject', 'Marks', ...highest, ...points, ...grade];
}
function table(exam: Exam, parts: readonly ResultPart[], totalCells: Line): Panel {
  const columns = columnsOf(exam, parts);
  const lines = [...exam.subjects.map(subject => lineOf(exam, subject)), { Subject: 'Total', ...totalCells }];
  return {
    title: exam.name,
    columns,
    rows: lines.map(line => columns.map(column => line[column] ?? '')),
    hasTotalRow: true,
  };
}

function panelOfGrades(exam: Exam, parts: readonly ResultPart[]): Panel {
  const { subjects, bands } = exam;
  const pointsIn = ({ mark, absent }: ResultSubject) => (absent || isMissing(mark) ? 0 : Number.parseInt(mark, 10));
  const points = subjects.reduce((sum, subject) => sum + pointsIn(subject), 0);
  const totalGrade = gradeOf(points / subjects.length, highestPoint, bands);
  const bestInClass = gradeOf(exam.highestSum('points') / subjects.length, highestPoint, bands)?.grade ?? '';
  const hasNoMarks = haveNoMarks(subjects);
  const totalCells = hasNoMarks ? unmarked : { Grade: totalGrade?.grade ?? '', 'Grade Pt.': totalGrade?.point ?? '' };
  const panel = table(exam, parts, { ...totalCells, Highest: bestInClass });
  // Where the institute hides marks, the best grade and the remark are left out here too. The part "remarks" isn't asked
  // for, because it only concerns exams with marks.
  if (hasNoMarks || !parts.includes('marks')) return { ...panel, note: '', textsBelow: [] };
  const remark = remarkOf(percent(points, subjects.length * highestPoint), bands);
  return { ...panel, note: bestInClass, textsBelow: [remark] };
}
/** The student's marks in these subjects together, and the most that they could be. */
function sumOfMarks(exam: Exam, subjects: readonly ResultSubject[]) {
  let sum = 0;
  let maximum = 0;
  for (const subject of subjects) {
    if (!subject.absent && !isMissing(subject.mark)) sum += Number(subject.mark);
    // A practical subject without a maximum of its own adds nothing: the maximum of the other subjects already includes
    // its marks.
    const usualMaximum = exam.isPractical(subject) ? 0 : exam.maximum;
    maximum += exam.ownMaximum(subject) ?? usualMaximum;
  }
  // Added as binary fractions, 0.1 and 0.2 would be shown as 0.30000000000000004.
  return { sum: Math.round(sum * 100) / 100, maximum };
}
/** The percentage and its remark, as far as the institute shows them. Without a maximum there are none. */
function percentageTexts(sum: number, maximum: number, bands: Bands, parts: readonly ResultPart[]) {
  const percentage = maximum ? percent(sum, maximum) : undefined;
  const remark = parts.includes('remarks') && percentage !== undefined ? remarkOf(percentage, bands) : '';
  return parts.includes('marks') ? [`Percentage : ${percentage?.toFixed(2) ?? ''}`, remark] : [remark];
}
function panelOfMarks(exam: Exam, parts: readonly ResultPart[]): Panel {
  const { subjects, bands } = exam;
  const notGraded = subjects.filter(({ graded }) => !graded);
  if (haveNoMarks(notGraded)) return table(exam, parts, unmarked);
  const { sum, maximum } = sumOfMarks(exam, notGraded);
  const totalMarks = `${sum}/${maximum}`;
  const totalGrade = gradeOf(sum, maximum, bands);
  const gradeCells = totalGrade && {
    'Grade Pt.': totalGrade.point,
    Highest: `${exam.highestSum('marks')}/${maximum}`,
    Grade: totalGrade.grade,
  };
  return {
    ...table(exam, parts, { Marks: totalMarks, ...gradeCells }),
    note: totalGrade && parts.includes('marks') ? totalMarks : '',
    textsBelow: percentageTexts(sum, maximum, bands, parts),
  };
}
/** The table of one of the exams in `results`. `isOwn` says whether the reader is the student. */
export function panelOf(sentExam: Results['exams'][number], results: Results, isOwn: boolean): Panel {
  const exam = examOf(sentExam, results, isOwn);
  const parts = partsOf(exam);
  return exam.onlyGrades ? panelOfGrades(exam, parts) : panelOfMarks(exam, parts);
}
