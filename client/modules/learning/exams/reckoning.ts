/** What the staff's exam screens work out: class lines, sets of students, the figures of a class. */
import { readName } from '../../../../contract/attachments.ts';
import type { CheckingRow } from '../../../../contract/services/exams.ts';

/** The names of a list. */
export const namesIn = (list: string) => list.split(',').map(readName);

/** "7 - A,7 - B,8 - A" is read as "7 - A,B, 8 - A". */
export function classLine(places: string) {
  const sections = new Map<string, string[]>();
  for (const place of namesIn(places).filter(Boolean)) {
    const at = place.lastIndexOf(' - ');
    const [name, section] = at < 0 ? [place, ''] : [place.slice(0, at), place.slice(at + 3)];
    sections.set(name, [...(sections.get(name) ?? []), section]);
  }
  return [...sections].map(([name, all]) => (all[0] ? `${name} - ${all.join()}` : name)).join(', ');
}

/** "2A" to "4D": every second, third or fourth student, from the first, the second ... */
export const formulas = [2, 3, 4].flatMap(size => [...'ABCD'].slice(0, size).map(set => `${size}${set}`));
/** Whether the student at this place of a section belongs to a set. */
export const isInSet = (formula: string, place: number) =>
  place % Number(formula[0]) === 'ABCD'.indexOf(formula[1] ?? '');

/** "7.5/10" as the marks that a student has, and those of the paper. */
function readScore({ score }: CheckingRow) {
  const [marks = 0, total = 0] = score.split('/').map(Number);
  return { marks, total };
}
/** The figures of a class. Students who did not appear count with no marks. */
export function statistics(rows: readonly CheckingRow[]) {
  const scores = rows.map(readScore);
  const marks = scores.map(score => score.marks);
  const total = scores.findLast(score => score.total)?.total;
  const sum = marks.reduce((all, one) => all + one, 0);
  const most = Math.max(0, ...marks);
  const least = rows.length ? Math.min(...marks) : 0;
  const scoreText = (own: number) => (total ? `${own}/${total}` : String(own));
  return {
    appeared: `${rows.filter(({ appeared }) => appeared).length}/${rows.length}`,
    average: sum ? (sum / rows.length).toFixed(2) : '0',
    most: scoreText(most),
    least: scoreText(least),
    /** The student with the most marks, and the one with the least: the first of several. */
    best: most ? rows[marks.indexOf(most)] : undefined,
    lowest: rows[marks.indexOf(least)],
  };
}

/** "1 hr 30 min" */
export function lengthText({
  startDay,
  startTime,
  endDay,
  endTime,
}: Record<'startDay' | 'startTime' | 'endDay' | 'endTime', string>) {
  const minutes = (Date.parse(`${endDay}T${endTime}Z`) - Date.parse(`${startDay}T${startTime}Z`)) / 60_000;
  return `${Math.floor(minutes / 60)} hr ${String(minutes % 60).padStart(2, '0')} min`;
}

/** What a version of an answer has changed, with so many photos more, or fewer where `morePhotos` is below 0. */
export function changeText(hasOtherText: boolean, morePhotos: number) {
  const text = hasOtherText ? 'Answer text updated | ' : '';
  if (morePhotos > 0) return `${text}Image added by User`;
  return morePhotos < 0 ? `${text}Image deleted by User` : text;
}
