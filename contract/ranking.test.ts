import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ranked } from './ranking.ts';

/** Who has so many of seven right; -1 was absent. */
const table = (...marks: number[]) =>
  ranked(
    marks.map((count, at) => ({
      name: String(at),
      choices: count < 0 ? null : Object.fromEntries([1, 2, 3, 4, 5, 6, 7].map(id => [id, id <= count ? 1 : 2])),
    })),
    [...[1, 2, 3, 4, 5, 6, 7].map(id => ({ id, answer: 1 })), { id: 8, answer: null }],
  ).map(({ taker: { name }, marks, rank }) => [name, marks, rank]);

test('equal marks share a rank, and the next mark takes the next one', () => {
  assert.deepEqual(table(5, 7, -1, 7, 3), [
    ['1', 7, 1],
    ['3', 7, 1],
    ['0', 5, 2],
    ['4', 3, 3],
    ['2', undefined, undefined],
  ]);
  assert.deepEqual(table(-1, 0), [
    ['1', 0, 1],
    ['0', undefined, undefined],
  ]);
});
