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

/** "7.5/10" */
const scored = ({ score }: CheckingRow) => score.split('/').map(Number) as [number, number];
/** Those who did not appear count with nothing. */
export function statistics(rows: readonly CheckingRow[]) {
  const scores = rows.map(row => scored(row)[0]);
  const total = rows.map(row => scored(row)[1]).findLast(Boolean);
  const sum = scores.reduce((all, one) => all + one, 0);
  const best = Math.max(0, ...scores);
  const least = rows.length ? Math.min(...scores) : 0;
  const of = (score: number) => (rows.length && total ? `${score}/${total}` : String(score));
  return {
    appeared: `${rows.filter(({ appeared }) => appeared).length}/${rows.length}`,
    average: sum ? (sum / rows.length).toFixed(2) : '0',
    most: of(best),
    least: of(least),
    /** Who has them: the first of several. */
    first: best ? rows[scores.indexOf(best)] : undefined,
    last: rows[scores.indexOf(least)],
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

/** What a version of an answer changed, with so many photos more or fewer. */
export const changeText = (text: boolean, photos: number) =>
  `${text ? 'Answer text updated | ' : ''}${photos > 0 ? 'Image added by User' : photos < 0 ? 'Image deleted by User' : ''}`;
