import assert from 'node:assert/strict';
import { test } from 'node:test';
import { endOfBeginning } from './beginning.ts';

test('a long text is cut between two words, and outside of all tags', () => {
  const words = 'word '.repeat(2000);
  const someWords = 'word '.repeat(200);
  /** The beginning has at most 1500 letters, and the blank after them is left out. */
  const untilLastBlank = (text: string) => text.slice(0, text.lastIndexOf(' ', 1500));
  const wordsWithSign = `a < b ${words}`;
  const wordsAfterTag = `${someWords}<b>bold</b> ${words}`;
  const boldWords = `<b>${words}</b>`;
  const longWord = 'x'.repeat(9000);
  const cases: [description: string, text: string, beginning: string][] = [
    ['6000 letters are drawn whole', words.slice(0, 6000), words.slice(0, 6000)],
    ['the cut is at the last blank', words, untilLastBlank(words)],
    ['a "<" alone begins no tag', wordsWithSign, untilLastBlank(wordsWithSign)],
    ['the cut is before a tag that ends too late', `${someWords}${boldWords}`, someWords.trimEnd()],
    ['the cut is behind a tag that has ended', wordsAfterTag, untilLastBlank(wordsAfterTag)],
    ['a text within one tag is not cut', boldWords, boldWords],
    ['a text without a blank is not cut', longWord, longWord],
  ];
  for (const [description, text, beginning] of cases) {
    assert.equal(text.slice(0, endOfBeginning(text)), beginning, description);
  }
});
