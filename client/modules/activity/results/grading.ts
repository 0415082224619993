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
export const gradeOfPoint = (point: Mark | undefined, bands: Bands) =>
  bands.findLast(band => Number(band.point) === Number.parseInt(String(point ?? 0), 10))?.grade ?? '';
/**
 * On the border of two grades, a mark gets the name of the first grade but the remark of the last. Institutes are used
 * to that.
 */
export const remarkOf = (percentage: number, bands: Bands) => bands.findLast(includesPercent(percentage))?.remark ?? '';

const columns = ['Subject', 'Marks', 'Highest', 'Grade Pt.', 'Grade'] as const;
export type Column = (typeof columns)[number];
/** The columns that an institute can hide, each with the part of a result that it shows. */
const optionalColumns = [
  ['Grade', 'grades'],
  ['Grade Pt.', 'grade points'],
  ['Highest', 'highest'],
] as const;
/** The cells of a row of the table, by column. */
export type Line = Partial<Record<Column, string>>;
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
    /** Whether all subjects with marks get the grade "A". Staff read the real grades even then. */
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
function cellsOfMark(exam: Exam, subject: ResultSubject): Line {
  const { bands, isOwn, allGetA, theoryMaximum } = exam;
  const { mark } = subject;
  const best = exam.highest(subject);
  if (isMissing(mark)) return { ...unmarked, Highest: best };
  const specialMaximum = exam.ownMaximum(subject) ?? (exam.isPractical(subject) ? exam.practicalMaximum : undefined);
  // In all other subjects the mark is shown out of the exam's theory marks, but graded out of theory and practical marks
  // together. Teachers can also enter more than the theory marks: such a mark is shown out of both, since nobody has 90
  // of 80.
  const usualMaximum = Number(mark) > theoryMaximum ? exam.maximum : theoryMaximum;
  const marks = `${isOwn ? Number(mark) : mark}/${specialMaximum ?? usualMaximum}`;
  if (allGetA) return { Marks: marks, Highest: best, 'Grade Pt.': 'A', Grade: 'A' };
  const grade = gradeOf(mark, specialMaximum ?? exam.maximum, bands);
  // A mark outside all grades stands alone in its row.
  if (!grade) return { Marks: marks };
  return { Marks: marks, Highest: best, 'Grade Pt.': grade.point, Grade: grade.grade };
}

/** The parts of a result that the institute shows. */
function partsOf({ bands, allGetA, onlyGrades }: Exam): readonly ResultPart[] {
  // The institute's choice is sent with its grades, and is the same in each of them.
  if (bands[0]) return readShownParts(bands[0].shownParts);
  // Without grades there was nothing to choose. An "A" in every subject would tell nothing, so it is left out.
  return allGetA && !onlyGrades ? ['marks', 'highest'] : ['marks', 'highest', 'grades', 'grade points'];
}
/**
 * The columns that are left out if the institute shows only these parts. "Marks" is never among them: in an exam with
 * grades alone, that column has the grades.
 */
function hiddenColumns(parts: readonly ResultPart[]): readonly Column[] {
  // An institute that hides the marks shows grades alone, whatever else it has chosen.
  if (!parts.includes('marks')) return ['Highest', 'Grade Pt.'];
  return optionalColumns.filter(([, part]) => !parts.includes(part)).map(([column]) => column);
}
/** `headings` has other names for some of the columns. */
function table(
  exam: Exam,
  hidden: readonly Column[],
  totalCells: Line,
  headings: Partial<Record<Column, string>> = {},
): Panel {
  const shown = columns.filter(column => !hidden.includes(column));
  const lines = [...exam.subjects.map(subject => lineOf(exam, subject)), { Subject: 'Total', ...totalCells }];
  return {
    title: exam.name,
    columns: shown.map(column => headings[column] ?? column),
    rows: lines.map(line => shown.map(column => line[column] ?? '')),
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
  const totalCells = hasNoMarks ? unmarked : { Marks: totalGrade?.grade ?? '', 'Grade Pt.': totalGrade?.point ?? '' };
  const showsTotal = parts.includes('marks') && !hasNoMarks;
  return {
    // In these exams the column "Marks" has the grades, so its heading is "Grade".
    ...table(exam, [...hiddenColumns(parts), 'Grade'], { ...totalCells, Highest: bestInClass }, { Marks: 'Grade' }),
    note: showsTotal ? bestInClass : '',
    // The part "remarks" only concerns exams with marks.
    textsBelow: showsTotal ? [remarkOf(percent(points, subjects.length * highestPoint), bands)] : [],
  };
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
  const showsMarks = parts.includes('marks');
  const hidden = showsMarks ? hiddenColumns(parts) : [...hiddenColumns(parts), 'Marks' as const];
  const notGraded = subjects.filter(({ graded }) => !graded);
  if (haveNoMarks(notGraded)) return table(exam, hidden, unmarked);
  const { sum, maximum } = sumOfMarks(exam, notGraded);
  const totalMarks = `${sum}/${maximum}`;
  const totalGrade = gradeOf(sum, maximum, bands);
  const gradeCells = totalGrade && {
    'Grade Pt.': totalGrade.point,
    Highest: `${exam.highestSum('marks')}/${maximum}`,
    Grade: totalGrade.grade,
  };
  return {
    ...table(exam, hidden, { Marks: totalMarks, ...gradeCells }),
    note: totalGrade && showsMarks ? totalMarks : '',
    textsBelow: percentageTexts(sum, maximum, bands, parts),
  };
}
/** The table of one of the exams in `results`. `isOwn` says whether the reader is the student. */
export function panelOf(sentExam: Results['exams'][number], results: Results, isOwn: boolean): Panel {
  const exam = examOf(sentExam, results, isOwn);
  const parts = partsOf(exam);
  return exam.onlyGrades ? panelOfGrades(exam, parts) : panelOfMarks(exam, parts);
}
