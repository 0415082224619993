/** The table of a test's results. */
import type { Choices } from './services/tests.ts';

export interface Ranked<Taker> {
  taker: Taker;
  /** Undefined for a student who did not take the test. */
  marks: number | undefined;
  rank: number | undefined;
}
/**
 * Sorts students by their marks, the highest first and those who did not take the test last. Students with equal marks
 * share a rank, and the next lower marks get the next rank: 1, 1, 2. A question without a right option gives no marks.
 */
export function ranked<Taker extends { choices: Choices | null }>(
  takers: readonly Taker[],
  answerKey: readonly { id: number; answer: number | null }[],
): Ranked<Taker>[] {
  const marksOf = ({ choices }: Taker) =>
    choices ? answerKey.filter(({ id, answer }) => answer !== null && choices[id] === answer).length : undefined;
  const rows = takers
    .map(taker => ({ taker, marks: marksOf(taker) }))
    .sort((a, b) => (b.marks ?? -1) - (a.marks ?? -1));
  const differentMarks = [...new Set(rows.map(({ marks }) => marks))];
  const rankOf = (marks: number | undefined) => (marks === undefined ? undefined : differentMarks.indexOf(marks) + 1);
  return rows.map(row => ({ ...row, rank: rankOf(row.marks) }));
}
