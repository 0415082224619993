import assert from 'node:assert/strict';
import { test } from 'node:test';

const stored = new Map<string, string>();
Object.assign(globalThis, {
  localStorage: { getItem: (key: string) => stored.get(key) ?? null, setItem: stored.set.bind(stored) },
});
const { learnServerTime } = await import('./clock.ts');
const { schoolDay } = await import('../kit/dates.ts');

test('today is the day of the server, however far the clock of the phone is off', t => {
  t.mock.timers.enable({ apis: ['Date'], now: Date.parse('2026-03-09T06:00:00Z') });
  assert.equal(schoolDay(), '2026-03-09');
  // The server's clock is a day ahead of the phone's.
  learnServerTime('Tue, 10 Mar 2026 06:00:01 GMT');
  assert.equal(schoolDay(), '2026-03-10');
  // A difference of a few seconds changes nothing, and neither does a reply without the header `Date`.
  learnServerTime('Tue, 10 Mar 2026 06:00:09 GMT');
  learnServerTime(null);
  assert.equal(schoolDay(), '2026-03-10');
  // Somebody corrects the phone's clock.
  t.mock.timers.setTime(Date.parse('2026-03-10T06:00:10Z'));
  learnServerTime('Tue, 10 Mar 2026 06:00:09 GMT');
  assert.equal(schoolDay(), '2026-03-10');
});
