import assert from 'node:assert/strict';
import { test } from 'node:test';
import { absencesIn, lastAbsence, positionOf, presence } from './days.ts';

const session = (absent: string[], start: string) => {
  const days = [...'P'.repeat(366)];
  for (const date of absent) days[positionOf(date, start)] = 'A';
  return days.join('');
};

test('a day keeps its place in every year', () => {
  const cases = [
    ['2026-04-01', '2026-04-01', 0],
    ['2027-01-01', '2026-04-01', 275],
    ['2027-03-05', '2026-04-01', 339],
    ['2027-03-31', '2026-04-01', 365],
    ['2026-05-01', '2026-04-10', 21],
  ] as const;
  for (const [date, start, position] of cases) assert.equal(positionOf(date, start), position, date);
});

test('absences are found up to today, and month by month', () => {
  const start = '2026-04-10';
  const days = session(['2026-04-10', '2026-04-30', '2027-02-28', '2027-03-05'], start);
  assert.equal(lastAbsence(days, start, '2027-03-04'), '02-28');
  assert.equal(lastAbsence(days, start, '2027-03-05'), '03-05');
  assert.equal(lastAbsence(days, start, '2026-04-09'), '03-05');
  assert.equal(lastAbsence('PPP', start, '2026-04-12'), undefined);
  assert.deepEqual(absencesIn(days, start, 4), [10, 30]);
  assert.deepEqual(absencesIn(days, start, 2), [28]);
  assert.deepEqual(absencesIn(days, start, 5), []);
});

test('half days count for staff only', () => {
  const days = `${'X'.repeat(5)}AAff${'P'.repeat(16)}`;
  assert.equal(presence(days, 'E'), '85.0');
  assert.equal(presence(days, 'S'), '90.0');
  assert.equal(presence('PPPA', 'S'), '75.0');
  assert.equal(presence('XXZ', 'S'), '');
  assert.equal(presence('', 'E'), '');
});
