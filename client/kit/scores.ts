/** Scores of people, and what can be typed as one: the same on the pad of a phone and in the cells at a desk. */

export interface ScoreRow {
  id: string;
  name: string;
  /** One for each column, "" while there is none. */
  cells: readonly string[];
  absent?: boolean;
}
/**
 * `digits`: the highest number. Once another digit would lead above it, or above `goesOnAbove`, the next person is on.
 * `grades`: the keys. `heads`: a line of keys from 1 to 5 for each column. A text is said instead.
 */
export type Pad =
  { digits: number; goesOnAbove?: number } | { grades: readonly string[] } | { heads: readonly string[] } | string;

/** What stands in a cell: of somebody who was absent the first one says so. */
export const scoreText = ({ cells, absent }: ScoreRow, column: number) => {
  if (!absent) return cells[column] ?? '';
  return column === 0 ? 'Abs' : '';
};
export const ratings = ['1', '2', '3', '4', '5'];

/** The scores that have keys of their own; none where a number is typed. */
export function scoreKeys(pad: Exclude<Pad, string>): readonly string[] {
  if ('grades' in pad) return pad.grades;
  return 'heads' in pad ? ratings : [];
}
