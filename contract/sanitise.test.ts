import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sanitise, withoutTags } from './sanitise.ts';

test('allowed tags that are closed stay markup, without forbidden attributes; everything else is text', () => {
  const cases = [
    ['<b>x</b><br>y', '<b>x</b><br>y'],
    ['<b onclick="x()">q</b>', '<b>q</b>'],
    ['<a href="javascript:x">y</a>', '<a>y</a>'],
    ['<a href=" https://a.in ">y</a>', '<a href="https://a.in">y</a>'],
    // A tag within a quoted value is part of that value.
    [
      `<a TITLE='"<b>" onclick=x' href=https://a.in>y</a>`,
      '<a title="&quot;&lt;b&gt;&quot; onclick=x" href="https://a.in">y</a>',
    ],
    // The two pairs overlap, so only the first stays markup.
    ['<b><i>x</b></i>', '<b>&lt;i&gt;x</b>&lt;/i&gt;'],
    ['a<b and c>d', 'a&lt;b and c&gt;d'],
    // The link has no end tag.
    ['<a href="x"> <!-- hi --> 3<4', '&lt;a href="x"&gt; &lt;!-- hi --&gt; 3&lt;4'],
    // These tags are not allowed at all.
    ['<script>alert(1)</script>', '&lt;script&gt;alert(1)&lt;/script&gt;'],
    ['<img src=x onerror=alert(1)>', '&lt;img src=x onerror=alert(1)&gt;'],
    ['<video src="/x" autoplay></video>', '&lt;video src="/x" autoplay&gt;&lt;/video&gt;'],
  ] as const;
  for (const [text, markup] of cases) assert.equal(sanitise(text), markup);
});

test('a text without its tags keeps its words, and shows where its links lead', () => {
  const text = '<p>A &amp; <b>B</b></p><a href="https://a.in?b=1&c=2">Plan</a>, 3<4';
  assert.equal(withoutTags(text), 'A &amp; B\nPlan (https://a.in?b=1&c=2), 3<4');
});

test('a text full of start tags is read quickly', () => {
  // This time doesn't grow when other programs keep the machine busy.
  const start = process.cpuUsage();
  // "constructor" is a property of every object. It must not be taken for the name of an allowed tag.
  sanitise(`<b>${'<constructor><i></u>'.repeat(20_000)}`);
  const seconds = process.cpuUsage(start).user / 1_000_000;
  // Searching all start tags for each end tag would take ten times as long.
  assert.ok(seconds < 4);
});
