/**
 * Attendance as a text with a letter for each day, from the session's first day on, or from 1 January for the lessons of
 * a coaching institute. Days are counted as in a leap year, so that 29 February always has its place. The sheets of a
 * school are sent with the days that there really are, as `toSheet` makes them. Where a day stands in either is known
 * here alone: all others ask for its letter by its date.
 *
 * "X" nothing taken, "Z" not counted, "A" absent. Students: "P" present, "L" late. Staff: `staffLetters`, and "Q" for
 * those who only checked in.
 */
import { dayLength } from './dates.ts';
import { roles } from './records.ts';

const leapYear = 2016;
const yearLength = 366;

const newYear = Date.UTC(leapYear, 0, 1) / dayLength;
const dayNumber = (month: number, day: number) => Date.UTC(leapYear, month - 1, day) / dayLength - newYear;
/** Month and day of "YYYY-MM-DD". */
const monthAndDay = (date: string) => [Number(date.slice(5, 7)), Number(date.slice(8, 10))] as const;

/** How many days of a leap year lie between two dates, whatever their years. */
function positionOf(date: string, start: string) {
  const days = dayNumber(...monthAndDay(date)) - dayNumber(...monthAndDay(start));
  return days < 0 ? days + yearLength : days;
}
/** The same for a session, which may end a year after it began or later: those days follow the others. */
const placeIn = (date: string, start: string) =>
  positionOf(date, start) + (date < `${Number(start.slice(0, 4)) + 1}${start.slice(4)}` ? 0 : yearLength);
/** Days from the first to the other; negative when that is earlier. */
const indexOn = (date: string, start: string) => (Date.parse(date) - Date.parse(start)) / dayLength;

/** "kept": as days are stored, and sent for all but the sheets of a school. */
export type DayCount = 'kept' | 'sheet';
const placeOfDay = { kept: placeIn, sheet: indexOn };

/** The letter of a day, or nothing when the text doesn't reach it. */
export const letterOn = (days: string | null | undefined, date: string, start: string, count: DayCount = 'kept') =>
  days?.[placeOfDay[count](date, start)] ?? '';
/** The days with another letter on one of them; before there are any, a whole year of which nothing was taken. */
export function withLetter(
  days: string | null | undefined,
  letter: string,
  date: string,
  start: string,
  count: DayCount = 'kept',
) {
  const place = placeOfDay[count](date, start);
  const all = (days || 'X'.repeat(yearLength)).padEnd(place, 'X');
  return all.slice(0, place) + letter + all.slice(place + 1);
}
/** The same days of a session that begins on another one. */
export function startingOn(start: string, days: string, before: string) {
  const first = positionOf(start, before);
  const all = days.padEnd(yearLength, 'X');
  return all.slice(first) + all.slice(0, first);
}

/** The days of a calendar year until the end of a month, and behind them those of the year before. */
export function lastTwelveMonths(month: string, days: string | null, before: string | null) {
  const place = dayNumber(Number(month.slice(5, 7)) + 1, 1);
  const [now, then] = [days, before].map(text => (text ?? '').padEnd(yearLength, 'X')) as [string, string];
  return now.slice(0, place) + then.slice(place);
}

/** The days, and where they have nothing before a date, those of another text that starts on the same day. */
export function withEarlier(days: string | null, earlier: string, start: string, date: string) {
  const end = placeIn(date, start);
  const all = [...(days ?? '').padEnd(yearLength, 'X')];
  return all.map((letter, place) => (letter === 'X' && place < end && earlier[place]) || letter).join('');
}

/** The last absence up to a day, as "MM-DD". */
export function lastAbsence(days: string, start: string, until: string): string | undefined {
  const position = days.lastIndexOf('A', placeIn(until, start));
  if (position < 0) return undefined;
  const day = (dayNumber(...monthAndDay(start)) + position) % yearLength;
  return new Date((newYear + day) * dayLength).toISOString().slice(5, 10);
}

/** The days of a month "YYYY-MM" on which somebody was absent. */
export function absencesIn(days: string, start: string, month: string): number[] {
  const [year, number] = month.split('-').map(Number) as [number, number];
  const count = new Date(Date.UTC(year, number, 0)).getUTCDate();
  return Array.from({ length: count }, (_, at) => at + 1).filter(day => {
    const date = `${month}-${String(day).padStart(2, '0')}`;
    return date >= start && letterOn(days, date, start) === 'A';
  });
}

/** The share of the counted days on which somebody was there, as "92.5"; empty when no day counts. */
export function presence(days: string, role: string): string {
  const count = (letters: RegExp) => days.match(letters)?.length ?? 0;
  const counted = days.length - count(/[XZ]/g);
  // Among students "S" and "F" mean nothing: only staff have half days.
  const halfDays = role === roles.student ? 0 : [...days].filter(hasMissedHalf).length;
  const missed = count(/A/g) + halfDays / 2;
  return counted ? (((counted - missed) / counted) * 100).toFixed(1) : '';
}

interface Lessons {
  subject: string;
  days: string;
}
/** The days of several subjects as one text. */
export const lessonsText = (lessons: readonly Lessons[]) =>
  lessons.map(({ subject, days }) => `${days}@@${subject}`).join();
/** With the days from a date on. Names of subjects can have commas. */
export const lessonsIn = (text: string, start: string): Lessons[] =>
  text.split(/,(?=[A-Z]+@@)/).flatMap(one => {
    const [, days, subject] = /^([A-Z]+)@@(.*)$/s.exec(one) ?? [];
    return days && subject ? [{ subject, days: startingOn(start, days, '0000-01-01') }] : [];
  });

/** Without the place of a 29 February that the session doesn't have. */
export function toSheet(days: string, start: string) {
  const place = positionOf('0000-02-29', start);
  const isThere = new Date(Date.parse(start) + place * dayLength).toISOString().slice(5, 10) === '02-29';
  return isThere ? days : days.slice(0, place) + days.slice(place + 1);
}

/** The months "YYYY-MM" of a session. */
export function monthsBetween(starts: string, ends: string) {
  const months: string[] = [];
  const [first, month] = starts.split('-').map(Number) as [number, number];
  for (let at = month - 1, key = ''; key < ends.slice(0, 7); at++) {
    key = new Date(Date.UTC(first, at)).toISOString().slice(0, 7);
    months.push(key);
  }
  return months;
}

/** The halves of a colleague's day that each letter stands for, and whether the colleague came late. */
export const staffLetters: Record<string, readonly ('first' | 'second' | 'late')[]> = {
  p: ['first', 'second'],
  P: ['first', 'second', 'late'],
  f: ['first'],
  F: ['first', 'late'],
  s: ['second'],
  S: ['second', 'late'],
  A: [],
};
/** Whether a colleague was there for one half of the day alone. */
const hasMissedHalf = (letter: string) => staffLetters[letter]?.filter(half => half !== 'late').length === 1;
/** Days on which a colleague was absent or late in a month "YYYY-MM" of a sheet's text. */
export function monthFigures(days: string, month: string, start: string) {
  const [year, number] = month.split('-').map(Number) as [number, number];
  const first = indexOn(`${month}-01`, start);
  const end = first + new Date(Date.UTC(year, number, 0)).getUTCDate();
  const letters = days.slice(Math.max(0, first), Math.max(0, end));
  const count = (wanted: string) => [...letters].filter(letter => wanted.includes(letter)).length;
  // Half a day counts once: as absence, or as a late arrival where the colleague came late as well.
  return { absent: count('A') + count('fs') / 2, late: count('P') + count('FS') / 2 };
}
