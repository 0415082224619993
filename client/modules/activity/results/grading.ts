/** What a student's marks come to: sums, grades and remarks, as a table for each exam. */
import {
  type ResultPart,
  type ResultSubject,
  type Results,
  readLook,
  readSubjectTexts,
} from '../../../../contract/services/marks.ts';

type Bands = Results['grades'];
type Mark = string | number;

/** Grades begin and end at hundredths of a percent: nothing lies between two of them. */
const percent = (mark: Mark, of: number) => Math.round((Number(mark) / of) * 10_000) / 100;
const holds = (share: number) => (band: Bands[number]) => band.from <= share && share <= band.to;
const isNumber = (mark: Mark) => mark !== '' && Number.isFinite(Number(mark));

/** The grade of a mark out of a maximum; a mark can be a grade itself. */
export const gradeOf = (mark: Mark, of: number, bands: Bands) =>
  bands.find(isNumber(mark) ? holds(percent(mark, of)) : ({ grade }) => grade === mark);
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

const isNone = (value: string | undefined) => value === undefined || Number(value) === -1;
/** What stands where there is no mark: nothing follows from it. */
const noMark: Line = { Marks: '-', 'Grade Pt.': '-', Grade: '-' };
const isUnmarked = (subjects: readonly ResultSubject[]) =>
  subjects.every(({ mark, absent }) => !absent && isNone(mark));

/** `own`: the student reads them; staff see marks as they were sent. */
export function panelOf(exam: Results['exams'][number], results: Results, own: boolean): Panel {
  const { grades: bands, maxima, highest: tops, totals } = results;
  const subjects = readSubjectTexts(exam);
  const group = own ? subjects.at(-1)?.group : undefined;
  const ownMaximum = ({ id }: ResultSubject) =>
    maxima.findLast(one => one.exam === exam.id && one.subject === id && one.maximum !== -1)?.maximum;
  const highest = ({ id }: ResultSubject) =>
    tops.findLast(one => one.exam === exam.id && one.subject === id && !isNone(one.highest))?.highest ?? '';
  const best = (of: 'marks' | 'points') =>
    Math.max(0, ...totals.filter(one => one.exam === exam.id).map(one => one[of]));
  const { theory, practical } = exam;
  /** An exam without a practical part marks such a subject as any other. */
  const isPractical = ({ name }: ResultSubject) => practical > 0 && name.includes('Practical');
  const graded = subjects.filter(one => one.graded);
  const onlyGrades = graded.length > 0 && graded.length === subjects.length;

  function lineOf(subject: ResultSubject): Line {
    const { name: Subject, mark, absent } = subject;
    const Highest = highest(subject);
    if (absent)
      return {
        ...{ Subject, Marks: 'Abs', 'Grade Pt.': 'Abs', Grade: 'Abs' },
        Highest: onlyGrades ? gradeOfPoint(Highest, bands) : Highest,
      };
    if (subject.graded) {
      if (isNone(mark)) return { Subject, ...noMark };
      const Grade = gradeOfPoint(mark, bands);
      return { Subject, Marks: Grade, 'Grade Pt.': mark, Grade, Highest: gradeOf(Highest, 10, bands)?.grade ?? '' };
    }
    if (isNone(mark)) return { Subject, ...noMark, Highest };
    const maximum = ownMaximum(subject) ?? (isPractical(subject) ? practical : undefined);
    const grade = gradeOf(mark, maximum ?? theory + practical, bands);
    const Marks = `${own ? Number(mark) : mark}/${maximum ?? theory}`;
    if (group === 'C') return { Subject, Marks, Highest, 'Grade Pt.': 'A', Grade: 'A' };
    return grade ? { Subject, Marks, Highest, 'Grade Pt.': grade.point, Grade: grade.grade } : { Subject, Marks };
  }

  const withoutBands: ResultPart[] =
    group === 'C' && !onlyGrades ? ['marks', 'highest'] : ['marks', 'highest', 'grades', 'grade points'];
  const parts = bands[0] ? readLook(bands[0].look) : withoutBands;
  const gradesAlone = !parts.includes('marks');
  const hidden = new Set<Column>(
    gradesAlone
      ? ['Highest', 'Grade Pt.']
      : optional.flatMap(([column, part]) => (parts.includes(part) ? [] : [column])),
  );
  const table = (sum: Line, names: Partial<Record<Column, string>> = {}) => {
    const shown = columns.filter(column => !hidden.has(column));
    return {
      columns: shown.map(column => names[column] ?? column),
      rows: [...subjects.map(lineOf), sum].map(line => shown.map(column => line[column] ?? '')),
      summed: true,
    };
  };

  if (onlyGrades) {
    const points = graded.reduce(
      (sum, { mark, absent }) => sum + (absent || isNone(mark) ? 0 : Number.parseInt(mark, 10)),
      0,
    );
    const total = gradeOf(points / graded.length, 10, bands);
    const top = gradeOf(best('points') / graded.length, 10, bands)?.grade ?? '';
    // The grades stand in the place of the marks.
    hidden.add('Grade');
    const none = isUnmarked(graded);
    const result = none ? noMark : { Marks: total?.grade ?? '', 'Grade Pt.': total?.point ?? '' };
    return {
      title: exam.name,
      note: gradesAlone || none ? '' : top,
      ...table({ Subject: 'Total', ...result, Highest: top }, { Marks: 'Grade' }),
      lines: gradesAlone || none ? [] : [remarkOf(percent(points, graded.length * 10), bands)],
    };
  }

  if (gradesAlone) hidden.add('Marks');
  const marked = subjects.filter(one => !one.graded);
  if (isUnmarked(marked)) return { title: exam.name, ...table({ Subject: 'Total', ...noMark }) };
  let [sum, most] = [0, 0];
  for (const subject of marked) {
    if (!subject.absent && !isNone(subject.mark)) sum += Number(subject.mark);
    most += ownMaximum(subject) ?? (isPractical(subject) ? 0 : theory + practical);
  }
  // Halves and tenths add up without a tail.
  sum = Math.round(sum * 100) / 100;
  const total = gradeOf(sum, most, bands);
  const share = most ? percent(sum, most) : undefined;
  return {
    title: exam.name,
    note: total && !gradesAlone ? `${sum}/${most}` : '',
    ...table({
      ...{ Subject: 'Total', Marks: `${sum}/${most}` },
      ...(total && { 'Grade Pt.': total.point, Highest: `${best('marks')}/${most}`, Grade: total.grade }),
    }),
    lines: [
      ...(gradesAlone ? [] : [`Percentage : ${share === undefined ? '' : share.toFixed(2)}`]),
      parts.includes('remarks') && share !== undefined ? remarkOf(share, bands) : '',
    ],
  };
}
