/** What a student's marks come to: sums, grades and remarks, as a table for each exam. */
import {
  noMark,
  type ResultPart,
  type ResultSubject,
  type Results,
  readLook,
  readSubjectTexts,
} from '../../../../contract/services/marks.ts';

type Bands = Results['grades'];
type Mark = string | number;

/** Grades begin and end at hundredths of a percent: nothing lies between two of them. */
const percent = (mark: Mark, maximum: number) => Math.round((Number(mark) / maximum) * 10_000) / 100;
const holds = (share: number) => (band: Bands[number]) => band.from <= share && share <= band.to;
const isNumber = (mark: Mark) => mark !== '' && Number.isFinite(Number(mark));

/** The grade of a mark out of a maximum; a mark can be a grade itself. */
export const gradeOf = (mark: Mark, maximum: number, bands: Bands) =>
  bands.find(isNumber(mark) ? holds(percent(mark, maximum)) : ({ grade }) => grade === mark);
/** The grade that a point stands for. */
export const gradeOfPoint = (point: Mark | undefined, bands: Bands) =>
  bands.findLast(band => Number(band.point) === Number.parseInt(String(point ?? 0), 10))?.grade ?? '';
export const remarkOf = (share: number, bands: Bands) => bands.findLast(holds(share))?.remark ?? '';

const columns = ['Subject', 'Marks', 'Highest', 'Grade Pt.', 'Grade'] as const;
export type Column = (typeof columns)[number];
/** Columns that only some institutes show. */
const optional = [
  ['Grade', 'grades'],
  ['Grade Pt.', 'grade points'],
  ['Highest', 'highest'],
] as const;
export type Line = Partial<Record<Column, string>>;
export interface Panel {
  title: string;
  /** Right of the title. */
  note?: string;
  columns: readonly string[];
  rows: readonly (readonly string[])[];
  /** The last row is their sum. */
  summed?: boolean;
  /** Below the table. */
  lines?: readonly string[];
}

const isNone = (value: string | undefined) => value === undefined || Number(value) === noMark;
/** What stands where there is no mark: nothing follows from it. */
const unmarked: Line = { Marks: '-', 'Grade Pt.': '-', Grade: '-' };
const isUnmarked = (subjects: readonly ResultSubject[]) =>
  subjects.every(({ mark, absent }) => !absent && isNone(mark));

/** One exam with what the server tells beside it. `isOwn`: the student reads it; staff see marks as they were sent. */
function examOf(exam: Results['exams'][number], results: Results, isOwn: boolean) {
  const { grades: bands, maxima, highest, totals } = results;
  const { id, name, theory, practical } = exam;
  const subjects = readSubjectTexts(exam);
  return {
    name,
    theory,
    practical,
    subjects,
    bands,
    isOwn,
    /** Students read it from the last subject. */
    type: isOwn ? subjects.at(-1)?.type : undefined,
    onlyGrades: subjects.length > 0 && subjects.every(({ graded }) => graded),
    /** An exam without a practical part marks such a subject as any other. */
    isPractical: (subject: ResultSubject) => practical > 0 && subject.name.includes('Practical'),
    ownMaximum: (subject: ResultSubject) =>
      maxima.findLast(one => one.exam === id && one.subject === subject.id && one.maximum !== noMark)?.maximum,
    highest: (subject: ResultSubject) =>
      highest.findLast(one => one.exam === id && one.subject === subject.id && !isNone(one.highest))?.highest ?? '',
    /** The best sum that anybody has. */
    best: (sum: 'marks' | 'points') => Math.max(0, ...totals.filter(one => one.exam === id).map(one => one[sum])),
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
function cellsOfGrade({ bands, highest }: Exam, subject: ResultSubject): Line {
  const { mark: point } = subject;
  if (isNone(point)) return unmarked;
  const grade = gradeOfPoint(point, bands);
  const best = gradeOf(highest(subject), 10, bands)?.grade ?? '';
  return { Marks: grade, 'Grade Pt.': point, Grade: grade, Highest: best };
}
function cellsOfMark(exam: Exam, subject: ResultSubject): Line {
  const { bands, isOwn, type, theory, practical } = exam;
  const { mark } = subject;
  const best = exam.highest(subject);
  if (isNone(mark)) return { ...unmarked, Highest: best };
  const maximum = exam.ownMaximum(subject) ?? (exam.isPractical(subject) ? practical : undefined);
  const marks = `${isOwn ? Number(mark) : mark}/${maximum ?? theory}`;
  if (type === 'C') return { Marks: marks, Highest: best, 'Grade Pt.': 'A', Grade: 'A' };
  const grade = gradeOf(mark, maximum ?? theory + practical, bands);
  return grade ? { Marks: marks, Highest: best, 'Grade Pt.': grade.point, Grade: grade.grade } : { Marks: marks };
}

/** What the institute shows of results. */
function partsOf({ bands, type, onlyGrades }: Exam): readonly ResultPart[] {
  if (bands[0]) return readLook(bands[0].look);
  return type === 'C' && !onlyGrades ? ['marks', 'highest'] : ['marks', 'highest', 'grades', 'grade points'];
}
/** Where marks are hidden, grades stand alone. */
const hiddenWithout = (parts: readonly ResultPart[]): readonly Column[] =>
  parts.includes('marks')
    ? optional.flatMap(([column, part]) => (parts.includes(part) ? [] : [column]))
    : ['Highest', 'Grade Pt.'];
function table(exam: Exam, hidden: readonly Column[], sum: Line, names: Partial<Record<Column, string>> = {}) {
  const shown = columns.filter(column => !hidden.includes(column));
  const lines = [...exam.subjects.map(subject => lineOf(exam, subject)), { Subject: 'Total', ...sum }];
  return {
    title: exam.name,
    columns: shown.map(column => names[column] ?? column),
    rows: lines.map(line => shown.map(column => line[column] ?? '')),
    summed: true,
  };
}

function panelOfGrades(exam: Exam, parts: readonly ResultPart[]): Panel {
  const { subjects, bands } = exam;
  const points = subjects.reduce(
    (sum, { mark, absent }) => sum + (absent || isNone(mark) ? 0 : Number.parseInt(mark, 10)),
    0,
  );
  const total = gradeOf(points / subjects.length, 10, bands);
  const top = gradeOf(exam.best('points') / subjects.length, 10, bands)?.grade ?? '';
  const none = isUnmarked(subjects);
  const sum = none ? unmarked : { Marks: total?.grade ?? '', 'Grade Pt.': total?.point ?? '' };
  const isTold = parts.includes('marks') && !none;
  return {
    // The grades stand in the place of the marks.
    ...table(exam, [...hiddenWithout(parts), 'Grade'], { ...sum, Highest: top }, { Marks: 'Grade' }),
    note: isTold ? top : '',
    lines: isTold ? [remarkOf(percent(points, subjects.length * 10), bands)] : [],
  };
}
function panelOfMarks(exam: Exam, parts: readonly ResultPart[]): Panel {
  const { subjects, bands, theory, practical } = exam;
  const showsMarks = parts.includes('marks');
  const hidden = [...hiddenWithout(parts), ...(showsMarks ? [] : (['Marks'] as const))];
  const marked = subjects.filter(one => !one.graded);
  if (isUnmarked(marked)) return table(exam, hidden, unmarked);
  let sum = 0;
  let most = 0;
  for (const subject of marked) {
    if (!subject.absent && !isNone(subject.mark)) sum += Number(subject.mark);
    most += exam.ownMaximum(subject) ?? (exam.isPractical(subject) ? 0 : theory + practical);
  }
  // Halves and tenths add up without a tail.
  sum = Math.round(sum * 100) / 100;
  const total = gradeOf(sum, most, bands);
  const share = most ? percent(sum, most) : undefined;
  return {
    ...table(exam, hidden, {
      Marks: `${sum}/${most}`,
      ...(total && { 'Grade Pt.': total.point, Highest: `${exam.best('marks')}/${most}`, Grade: total.grade }),
    }),
    note: total && showsMarks ? `${sum}/${most}` : '',
    lines: [
      ...(showsMarks ? [`Percentage : ${share === undefined ? '' : share.toFixed(2)}`] : []),
      parts.includes('remarks') && share !== undefined ? remarkOf(share, bands) : '',
    ],
  };
}
export function panelOf(...about: Parameters<typeof examOf>): Panel {
  const exam = examOf(...about);
  return (exam.onlyGrades ? panelOfGrades : panelOfMarks)(exam, partsOf(exam));
}
