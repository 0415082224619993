import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ranked } from './ranking.ts';

const questionIds = [1, 2, 3, 4, 5, 6, 7];
const answerKey = [
  ...questionIds.map(id => ({ id, answer: 1 })),
  // A question without a right option gives nobody marks.
  { id: 8, answer: null },
];
/**
 * Ranks students by the number of their right answers, -1 for a student who was absent. Each row has the student's
 * index among the arguments, the marks and the rank.
 */
const rankingOf = (...rightAnswers: number[]) =>
  ranked(
    rightAnswers.map((count, index) => ({
      name: String(index),
      choices: count < 0 ? null : Object.fromEntries(questionIds.map(id => [id, id <= count ? 1 : 2])),
    })),
    answerKey,
  ).map(({ taker: { name }, marks, rank }) => [name, marks, rank]);

test('students with equal marks share a rank, and the next lower marks get the next rank', () => {
  assert.deepEqual(rankingOf(5, 7, -1, 7, 3), [
    ['1', 7, 1],
    ['3', 7, 1],
    ['0', 5, 2],
    ['4', 3, 3],
    ['2', undefined, undefined],
  ]);
  assert.deepEqual(rankingOf(-1, 0), [
    ['1', 0, 1],
    ['0', undefined, undefined],
  ]);
});
