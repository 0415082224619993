import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  absencesIn,
  lastAbsence,
  letterOn,
  monthFigures,
  monthsBetween,
  presencePercentage,
  startingOn,
  toSheet,
  withLetter,
} from './days.ts';
import { roles } from './records.ts';

/** The attendance of a student who was present in the whole session but for some dates. */
const daysWithAbsences = (absences: string[], start: string) =>
  absences.reduce((days, date) => withLetter(days, 'A', date, start), 'P'.repeat(366));

test('the letter of a date is found in the stored text and in the sheet that is sent', () => {
  // The stored text has a letter for 29 February in every year, and the sheet only in leap years. So after February, the
  // position in the sheet is usually one lower.
  for (const { date, start, stored, inSheet } of [
    { start: '2026-04-01', date: '2026-04-01', stored: 0, inSheet: 0 },
    { start: '2026-04-10', date: '2026-05-01', stored: 21, inSheet: 21 },
    { start: '2026-04-01', date: '2027-01-01', stored: 275, inSheet: 275 },
    { start: '2026-04-01', date: '2027-02-28', stored: 333, inSheet: 333 },
    { start: '2026-04-01', date: '2027-03-01', stored: 335, inSheet: 334 },
    { start: '2026-04-01', date: '2027-03-31', stored: 365, inSheet: 364 },
    { start: '2026-01-10', date: '2026-03-01', stored: 51, inSheet: 50 },
    // 2028 is a leap year.
    { start: '2027-04-01', date: '2028-02-29', stored: 334, inSheet: 334 },
    { start: '2027-04-01', date: '2028-03-01', stored: 335, inSheet: 335 },
    // The first day of a session's second year.
    { start: '2026-04-10', date: '2027-04-10', stored: 366, inSheet: 365 },
  ]) {
    const days = withLetter(null, 'A', date, start);
    const sheet = toSheet(days, start);
    assert.deepEqual([days.indexOf('A'), sheet.indexOf('A')], [stored, inSheet], date);
    assert.deepEqual([letterOn(days, date, start), letterOn(sheet, date, start, 'sheet')], ['A', 'A'], date);
    // Written into the sheet itself, the letter gets the same position.
    const emptySheet = toSheet(withLetter(null, 'X', date, start), start);
    assert.equal(withLetter(emptySheet, 'A', date, start, 'sheet'), sheet);
  }
  // The text ends before this date.
  assert.equal(letterOn('P', '2026-04-02', '2026-04-01'), '');
  // The text of a session whose first day is moved from 1 to 10 April.
  const days = daysWithAbsences(['2026-04-12', '2027-03-05'], '2026-04-01');
  const moved = startingOn('2026-04-10', days, '2026-04-01');
  assert.deepEqual(absencesIn(moved, '2026-04-10', '2026-04'), [12]);
  assert.deepEqual(absencesIn(moved, '2026-04-10', '2027-03'), [5]);
});

test('absences are found up to today, and month by month', () => {
  const start = '2026-04-10';
  const days = daysWithAbsences(['2026-04-10', '2026-04-30', '2027-02-28', '2027-03-05'], start);
  assert.equal(lastAbsence(days, start, '2027-03-04'), '02-28');
  assert.equal(lastAbsence(days, start, '2027-03-05'), '03-05');
  assert.equal(lastAbsence(days, start, '2027-04-12'), '03-05');
  assert.equal(lastAbsence('PPP', start, '2026-04-12'), undefined);
  assert.deepEqual(absencesIn(days, start, '2026-04'), [10, 30]);
  assert.deepEqual(absencesIn(days, start, '2027-02'), [28]);
  assert.deepEqual(absencesIn(days, start, '2026-05'), []);
  // A session of a year and a day has the month of its beginning twice.
  const longest = withLetter(withLetter(days, 'A', '2027-04-02', start), 'A', '2027-04-10', start);
  assert.deepEqual(absencesIn(longest, start, '2026-04'), [10, 30]);
  assert.deepEqual(absencesIn(longest, start, '2027-04'), [2, 10]);
  assert.equal(lastAbsence(longest, start, '2027-04-11'), '04-10');
});

test('half days count for staff only', () => {
  // 20 counted days: 2 of absence, "A", and 2 on which only the first half was attended, "f".
  const days = `${'X'.repeat(5)}AAff${'P'.repeat(16)}`;
  assert.equal(presencePercentage(days, roles.staff), '85.0');
  assert.equal(presencePercentage(days, roles.student), '90.0');
  assert.equal(presencePercentage('PPPA', roles.student), '75.0');
  // No day is counted, so there is no percentage.
  assert.equal(presencePercentage('XXZ', roles.student), '');
  assert.equal(presencePercentage('', roles.staff), '');
});

test('the months of a session are listed, each with the days on which a colleague was absent or late', () => {
  assert.equal(monthsBetween('2019-06-15', '2020-05-31').length, 12);
  assert.deepEqual(monthsBetween('2019-12-01', '2020-01-31'), ['2019-12', '2020-01']);
  assert.deepEqual(monthsBetween('2020-06-01', '2020-06-30'), ['2020-06']);
  // What each letter of a colleague's day counts.
  const session = { starts: '2019-06-01', ends: '2020-05-31' };
  for (const [letter, absent, late] of [
    ['p', 0, 0],
    ['P', 0, 1],
    ['A', 1, 0],
    // Half a day. After a late start it counts as half a late day, and not as half an absence.
    ['f', 0.5, 0],
    ['s', 0.5, 0],
    ['F', 0, 0.5],
    ['S', 0, 0.5],
  ] as const)
    assert.deepEqual(monthFigures('2019-06', [{ ...session, days: letter }]), { absent, late }, letter);

  // One session ends in the middle of June, and the next one begins.
  const withAbsences = (starts: string, ends: string, absences: string[]) => {
    const days = absences.reduce((letters, date) => withLetter(letters, 'A', date, starts, 'sheet'), '');
    return { starts, ends, days };
  };
  // The first session has a letter for the day after its end, which doesn't count.
  const first = withAbsences('2018-06-15', '2019-06-14', ['2019-06-14', '2019-06-15']);
  const second = withAbsences('2019-06-15', '2020-06-14', ['2019-06-15', '2019-06-30', '2019-07-01', '2019-07-08']);
  const absencesOf = (month: string, sessions = [second]) => monthFigures(month, sessions).absent;
  assert.equal(absencesOf('2019-05'), 0, 'before the session');
  assert.equal(absencesOf('2019-06'), 2);
  assert.equal(absencesOf('2019-07'), 2);
  assert.equal(absencesOf('2019-08'), 0);
  assert.equal(absencesOf('2019-06', [second, first]), 3);
});
