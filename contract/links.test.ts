import assert from 'node:assert/strict';
import { test } from 'node:test';
import { linksIn } from './links.ts';

test('addresses are found as people write them, without what ends a sentence', () => {
  const cases: [text: string, ...addresses: string[]][] = [
    ['See example.com/a?b=c#d, or https://example.org.', 'https://example.com/a?b=c#d', 'https://example.org'],
    ['(https://example.org/wiki/Foo_(bar))', 'https://example.org/wiki/Foo_(bar)'],
    ['HTTP://localhost:3000/x! www.example.in:80', 'HTTP://localhost:3000/x', 'https://www.example.in:80'],
    ['Mail a.b+c@school.co.in; हिन्दी.com', 'mailto:a.b+c@school.co.in', 'https://हिन्दी.com'],
    ['"https://example.org/a" <https://example.org/b>', 'https://example.org/a', 'https://example.org/b'],
    // Times, abbreviations, handles and incomplete addresses are no links.
    ['From 9:00 to 10.30, e.g. at @home.in, ftp://example.com or https://'],
  ];
  for (const [text, ...addresses] of cases) {
    assert.deepEqual(
      linksIn(text).map(({ address }) => address),
      addresses,
    );
  }
});

test('links are found within seconds even in 100,000 letters without a blank', () => {
  const mostMicroseconds = 4_000_000;
  const start = process.cpuUsage();
  const long = (part: string) => part.repeat(100_000 / part.length);
  // Each text looks like the beginning of an address at every letter, or has an end that is removed letter by letter.
  const longBeginnings = ['a', 'a.', 'a%', 'aa-a.', '.a@b-'].map(long);
  const longEnd = `https://x${long(')')}`;
  for (const text of [...longBeginnings, longEnd]) linksIn(text);
  assert.ok(process.cpuUsage(start).user < mostMicroseconds);
});
