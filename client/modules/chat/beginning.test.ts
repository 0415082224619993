import assert from 'node:assert/strict';
import { test } from 'node:test';
import { endOfBeginning } from './beginning.ts';

test('a long text is cut between two words, and outside of all tags', () => {
  /** 10,000 letters, of which every fifth is a blank: those with the indexes 4, 9 and so on. */
  const words = 'word '.repeat(2000);
  const boldWords = `<b>${words}</b>`;
  const cases: [description: string, text: string, end: number][] = [
    ['6000 letters are drawn whole', words.slice(0, 6000), 6000],
    ['the cut is at the last blank of the first 1500 letters', words, 1499],
    ['a "<" alone begins no tag', `a < b ${words}`, 1500],
    ['the cut is before a tag that ends too late', `${words.slice(0, 1000)}<b>${words}</b>`, 999],
    ['the cut is behind a tag that has ended', `${words.slice(0, 1000)}<b>bold</b> ${words}`, 1496],
    ['a text within one tag is not cut', boldWords, boldWords.length],
    ['a text without a blank is not cut', 'x'.repeat(9000), 9000],
  ];
  for (const [description, text, end] of cases) assert.equal(endOfBeginning(text), end, description);
});
