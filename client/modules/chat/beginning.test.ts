import assert from 'node:assert/strict';
import { test } from 'node:test';
import { endOfBeginning } from './beginning.ts';

test('a long text is cut between two words, and outside of all tags', () => {
  const words = 'word '.repeat(2000);
  for (const [text, end] of [
    [words.slice(0, 6000), 6000],
    [words, 1499],
    [`a < b ${words}`, 1500],
    [`${words.slice(0, 1000)}<b>${words}</b>`, 999],
    [`${words.slice(0, 1000)}<b>bold</b> ${words}`, 1496],
    [`<b>${words}</b>`, 10_007],
    ['x'.repeat(9000), 9000],
  ] as const)
    assert.equal(endOfBeginning(text), end, text.slice(0, 10));
});
