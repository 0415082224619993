/** Scores of people, and what can be typed as a score: on a phone's keypad and in the cells of a wide window. */

export interface ScoreRow {
  id: string;
  name: string;
  /** The scores of the person, one for each column, and "" where there is none yet. */
  cells: readonly string[];
  absent?: boolean;
}
/**
 * What can be typed as a score:
 * - numbers up to `maximum`. With a maximum of 50, the keypad goes on to the next person after a "6", because no digit
 *   can follow it. Where lower numbers are expected, as for the practical marks of an exam, `expectedMaximum` decides
 *   when it goes on, but higher numbers up to `maximum` can still be typed;
 * - `grades`, each with a key;
 * - ratings from 1 to 5 for each of the `ratedAreas`;
 * - nothing, if the pad is a text. That text tells people why, when they tap a score (`isLocked`).
 */
export type Pad =
  | { maximum: number; expectedMaximum?: number }
  | { grades: readonly string[] }
  | { ratedAreas: readonly string[] }
  | string;
export type OpenPad = Exclude<Pad, string>;
/** Whether no scores can be typed. The pad is then the text that says why. */
export const isLocked = (pad: Pad): pad is string => typeof pad === 'string';

/** The text of a cell. Of an absent person, the first cell says "Abs" and the others are empty. */
export const scoreText = ({ cells, absent }: Pick<ScoreRow, 'cells' | 'absent'>, column: number) => {
  if (!absent) return cells[column] ?? '';
  return column === 0 ? 'Abs' : '';
};
export const ratings = ['1', '2', '3', '4', '5'];

/** The scores that have keys of their own; none where a number is typed. */
export function scoreKeys(pad: OpenPad): readonly string[] {
  if ('grades' in pad) return pad.grades;
  return 'ratedAreas' in pad ? ratings : [];
}
