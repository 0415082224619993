import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ranked } from './ranking.ts';

const rightOption = 1;
const wrongOption = 2;
const absent = -1;
const questionIds = [1, 2, 3, 4, 5, 6, 7];
const answerKey = [
  ...questionIds.map(id => ({ id, answer: rightOption })),
  // A question without a right option gives nobody marks.
  { id: 8, answer: null },
];
/**
 * Ranks students, each given by the number of right answers or as `absent`. Each row of the result has the student's
 * index among the arguments, the marks and the rank.
 */
const rankingOf = (...rightAnswers: number[]) =>
  ranked(
    rightAnswers.map((count, index) => ({
      name: String(index),
      choices:
        count === absent
          ? null
          : Object.fromEntries(questionIds.map(id => [id, id <= count ? rightOption : wrongOption])),
    })),
    answerKey,
  ).map(({ taker: { name }, marks, rank }) => [name, marks, rank]);

test('students with equal marks share a rank, and the next lower marks get the next rank', () => {
  assert.deepEqual(rankingOf(5, 7, absent, 7, 3), [
    ['1', 7, 1],
    ['3', 7, 1],
    ['0', 5, 2],
    ['4', 3, 3],
    ['2', undefined, undefined],
  ]);
  // A student without a right answer still comes before one who was absent.
  assert.deepEqual(rankingOf(absent, 0), [
    ['1', 0, 1],
    ['0', undefined, undefined],
  ]);
});
