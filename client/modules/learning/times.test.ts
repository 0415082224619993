import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openingText, whenText } from './times.ts';

test('an exam has the same hours everywhere, and phones outside India name the time zone', () => {
  const exam = { startDay: '2027-01-05', startTime: '08:00', endDay: '2027-01-05', endTime: '23:30' };
  for (const [zone, note] of [
    ['Asia/Kolkata', ''],
    ['Asia/Dubai', ' IST'],
    ['America/New_York', ' IST'],
  ] as const) {
    process.env.TZ = zone;
    assert.equal(whenText(exam), `05-Jan 08:00 AM to 11:30 PM${note}`);
    assert.equal(openingText('2027-01-05 08:00:00'), `on 05-Jan at 08:00 AM${note}`);
  }
});
