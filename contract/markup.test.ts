import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fromMarkup, toMarkup } from './markup.ts';

test('escaped texts come back letter for letter', () => {
  const cases = [
    ['a > b', 'a &gt; b'],
    ['<a href="x"> <!-- hi --> 3<4', '&lt;a href="x"&gt; &lt;!-- hi --&gt; 3&lt;4'],
    // An "&" is escaped only where somebody has typed "&lt;" or "&gt;".
    ['<b>x</b> & y', '&lt;b&gt;x&lt;/b&gt; & y'],
    ['&lt;b&gt;', '&amp;lt;b&amp;gt;'],
  ] as const;
  for (const [text, markup] of cases) {
    assert.equal(toMarkup(text), markup);
    assert.equal(fromMarkup(markup), text);
  }
});
