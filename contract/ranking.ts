/** The table of a test's results. */
import type { Choices } from './services/tests.ts';

export interface Ranked<Taker> {
  taker: Taker;
  /** None for who did not take part. */
  marks: number | undefined;
  rank: number | undefined;
}
/**
 * The highest marks first, who did not take part last; equals stay in their order and share a rank, and no rank is left
 * out. A question without a right option gives nobody a mark.
 */
export function ranked<Taker extends { choices: Choices | null }>(
  takers: readonly Taker[],
  key: readonly { id: number; answer: number | null }[],
): Ranked<Taker>[] {
  const marksOf = ({ choices }: Taker) =>
    choices ? key.filter(({ id, answer }) => answer !== null && choices[id] === answer).length : undefined;
  const rows = takers
    .map(taker => ({ taker, marks: marksOf(taker) }))
    .sort((a, b) => (b.marks ?? -1) - (a.marks ?? -1));
  const steps = [...new Set(rows.map(({ marks }) => marks))];
  return rows.map(row => ({ ...row, rank: row.marks === undefined ? undefined : steps.indexOf(row.marks) + 1 }));
}
