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
  for (const [date, start, storedPosition, sheetPosition] of [
    ['2026-04-01', '2026-04-01', 0, 0],
    ['2026-05-01', '2026-04-10', 21, 21],
    ['2027-01-01', '2026-04-01', 275, 275],
    ['2027-02-28', '2026-04-01', 333, 333],
    ['2027-03-01', '2026-04-01', 335, 334],
    ['2027-03-31', '2026-04-01', 365, 364],
    ['2026-03-01', '2026-01-10', 51, 50],
    ['2028-02-29', '2027-04-01', 334, 334],
    ['2028-03-01', '2027-04-01', 335, 335],
    // The first day of a session's second year.
    ['2027-04-10', '2026-04-10', 366, 365],
  ] as const) {
    const days = withLetter(null, 'A', date, start);
    const sheet = toSheet(days, start);
    assert.deepEqual([days.indexOf('A'), sheet.indexOf('A')], [storedPosition, sheetPosition], date);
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
  // The letters of staff: "p" is a whole day, and "P" a whole day with a late start. In June "f" and "s" are half an
  // absence each, and "F" and "S" half a late day each.
  const days = `${'X'.repeat(10)}fFsSPpA${'X'.repeat(5)}A`;
  const session = { days, starts: '2019-06-15', ends: '2020-06-14' };
  // 30 June is the "p" at position 15: the "A" behind it belongs to July.
  assert.deepEqual(monthFigures('2019-06', [session]), { absent: 1, late: 2 });
  assert.deepEqual(monthFigures('2019-07', [session]), { absent: 2, late: 0 });
  assert.deepEqual(monthFigures('2019-08', [{ ...session, days: 'X'.repeat(366) }]), { absent: 0, late: 0 });
  // May is before the session.
  assert.deepEqual(monthFigures('2019-05', [{ ...session, days: 'A' }]), { absent: 0, late: 0 });
  // The session before ended on 14 June, with an absence on that day. The last "A" is behind the end and doesn't count.
  const before = { days: `${'X'.repeat(364)}AA`, starts: '2018-06-15', ends: '2019-06-14' };
  assert.deepEqual(monthFigures('2019-06', [session, before]), { absent: 2, late: 2 });
});
