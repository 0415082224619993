import assert from 'node:assert/strict';
import { test } from 'node:test';
import { timeSince } from './words.ts';

test('ages are rounded to the nearest unit, so 23 hours are "a day"', () => {
  const minute = 60;
  const hour = 60 * minute;
  const day = 24 * hour;
  const cases: [seconds: number, words: string][] = [
    // On a slow clock, a new post seems to be from the future.
    [-30, 'a few seconds'],
    [44, 'a few seconds'],
    [45, 'a minute'],
    [5 * minute, '5 minutes'],
    [44 * minute, '44 minutes'],
    [46 * minute, '1 hour'],
    [3 * hour, '3 hours'],
    [23 * hour, 'a day'],
    [25 * day, '25 days'],
    [27 * day, 'a month'],
    [300 * day, '10 months'],
    [400 * day, 'a year'],
    [800 * day, '2 years'],
  ];
  const now = Date.parse('2026-12-27T10:00:00Z');
  for (const [seconds, words] of cases) assert.equal(timeSince(new Date(now - seconds * 1000), now), words);
});
