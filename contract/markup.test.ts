import assert from 'node:assert/strict';
import { test } from 'node:test';
import { fromMarkup, toMarkup } from './markup.ts';

test('texts travel as safe markup and come back as they were', () => {
  const cases = [
    ['a > b', 'a &gt; b'],
    ['a<b and c>d', 'a&lt;b and c&gt;d'],
    ['<b>x</b> & y', '<b>x</b> & y'],
    ['&lt;b&gt;', '&amp;lt;b&amp;gt;'],
    ['<script>alert(1)</script>', '&lt;script&gt;alert(1)&lt;/script&gt;'],
    ['<img src=x onerror=alert(1)>', '&lt;img src=x onerror=alert(1)&gt;'],
    ['<video src="/x" autoplay></video>', '&lt;video src="/x" autoplay&gt;&lt;/video&gt;'],
    ['<audio src=/x>', '&lt;audio src=/x&gt;'],
  ] as const;
  for (const [text, markup] of cases) {
    assert.equal(toMarkup(text), markup);
    assert.equal(fromMarkup(markup), text);
  }
});

test('tags that are allowed lose what they may not carry', () => {
  assert.equal(toMarkup('<b onclick="x()">q</b>'), '<b>q</b>');
  assert.equal(toMarkup('<a href="javascript:x">y</a>'), '<a href>y</a>');
});
