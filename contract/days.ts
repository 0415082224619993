/**
 * Attendance is a text with one letter for each day. It starts on the session's first day, or on 1 January for the
 * lessons of a coaching institute. A stored text always has a letter for 29 February. The attendance sheets of a school
 * are sent without that letter when the session has no such day (`toSheet`). This file alone knows a day's position in
 * the text: all other files ask for a letter by its date.
 *
 * The letters: "X" not taken, "Z" not counted, "A" absent. Students also have "P" present and "L" late. Staff have
 * the letters of `staffLetters`, where "P" is a whole day with a late start. They also have "Q" while they are at work:
 * from a check-in on time until the check-out.
 */
import { dayLength, plusDays } from './dates.ts';
import { roles } from './records.ts';

/** Positions are counted in a leap year, so that 29 February always has one. */
const leapYear = 2016;
const yearLength = 366;

/** 1 January of the leap year, in days since 1970. */
const newYear = Date.UTC(leapYear, 0, 1) / dayLength;
/** The position of a day in a leap year: 0 for 1 January. */
const dayNumber = (month: number, day: number) => Date.UTC(leapYear, month - 1, day) / dayLength - newYear;
/** [4, 17] for "2018-04-17". */
const monthAndDay = (date: string) => [Number(date.slice(5, 7)), Number(date.slice(8, 10))] as const;

/** The days from `start` to a date in a leap year. The years are ignored: from 10 April to 9 April it is 365 days. */
function positionInYear(date: string, start: string) {
  const days = dayNumber(...monthAndDay(date)) - dayNumber(...monthAndDay(start));
  return days < 0 ? days + yearLength : days;
}
/**
 * The position of a date's letter in a stored attendance text. A session can last more than a year: its second year
 * follows behind the first 366 letters.
 */
function storedPosition(date: string, start: string) {
  const secondYearStarts = `${Number(start.slice(0, 4)) + 1}${start.slice(4)}`;
  const position = positionInYear(date, start);
  return date < secondYearStarts ? position : position + yearLength;
}
/** The position of a date's letter in an attendance sheet: the days since `start`, negative for an earlier date. */
const sheetPosition = (date: string, start: string) => (Date.parse(date) - Date.parse(start)) / dayLength;

/** The attendance sheets of a school are sent in the format "sheet", all other texts as they are stored. */
export type DaysFormat = 'stored' | 'sheet';
const positionIn = { stored: storedPosition, sheet: sheetPosition };

/** The letter of a date, or "" when the text ends before it. */
export const letterOn = (days: string | null | undefined, date: string, start: string, format: DaysFormat = 'stored') =>
  days?.[positionIn[format](date, start)] ?? '';
/** Replaces the letter of one date. Without a text yet, it begins with a year of "X". */
export function withLetter(
  days: string | null | undefined,
  letter: string,
  date: string,
  start: string,
  format: DaysFormat = 'stored',
) {
  const position = positionIn[format](date, start);
  const letters = (days || 'X'.repeat(yearLength)).padEnd(position, 'X');
  return letters.slice(0, position) + letter + letters.slice(position + 1);
}
/** Rearranges a text that began on `formerStart`, so that it begins on `start` and each date keeps its letter. */
export function startingOn(start: string, days: string, formerStart: string) {
  const first = positionInYear(start, formerStart);
  const letters = days.padEnd(yearLength, 'X');
  return letters.slice(first) + letters.slice(0, first);
}

/** One text from 1 January on: this year's letters up to the end of today's month, then last year's letters. */
export function lastTwelveMonths(today: string, thisYear: string | null, lastYear: string | null) {
  const [month] = monthAndDay(today);
  // In December this is the end of the text.
  const monthEnd = dayNumber(month + 1, 1);
  const wholeYear = (days: string | null) => (days ?? '').padEnd(yearLength, 'X');
  return wholeYear(thisYear).slice(0, monthEnd) + wholeYear(lastYear).slice(monthEnd);
}

interface EarlierDays {
  /** The attendance in the student's batch. */
  days: string | null;
  /** The attendance in the batch from which the student came. */
  earlier: string;
  /** The day on which both texts begin. */
  start: string;
  before: string;
}
/** Fills each "X" in `days` with the letter that `earlier` has for that day, but only on days before the day `before`. */
export function withEarlierDays({ days, earlier, start, before }: EarlierDays) {
  const end = storedPosition(before, start);
  const filled = (letter: string, position: number) =>
    letter === 'X' && position < end ? earlier[position] || letter : letter;
  return [...(days ?? '').padEnd(yearLength, 'X')].map(filled).join('');
}

/** The last day of absence until the day `until`, as "MM-DD". */
export function lastAbsence(days: string, start: string, until: string): string | undefined {
  const position = days.lastIndexOf('A', storedPosition(until, start));
  if (position < 0) return undefined;
  const dayInYear = (dayNumber(...monthAndDay(start)) + position) % yearLength;
  return new Date((newYear + dayInYear) * dayLength).toISOString().slice(5, 10);
}

/** The absences of a month "YYYY-MM" as days of the month: [10, 30]. */
export function absencesIn(days: string, start: string, month: string): number[] {
  return Array.from({ length: lengthOfMonth(month) }, (_, index) => index + 1).filter(day => {
    const date = `${month}-${String(day).padStart(2, '0')}`;
    return date >= start && letterOn(days, date, start) === 'A';
  });
}

/** The percentage of the counted days on which somebody was present, "92.5", or "" when no day counts. */
export function presencePercentage(days: string, role: string): string {
  const count = (letters: RegExp) => days.match(letters)?.length ?? 0;
  const counted = days.length - count(/[XZ]/g);
  // Only staff have letters for half a day.
  const halfDays = role === roles.student ? 0 : [...days].filter(hasMissedHalf).length;
  const missed = count(/A/g) + halfDays / 2;
  return counted ? (((counted - missed) / counted) * 100).toFixed(1) : '';
}

/** The attendance in the lessons of one subject. */
export interface Lessons {
  subject: string;
  days: string;
}
/** Joins the attendance of several subjects into the one text that is sent: "PPA@@Maths,PXP@@Physics". */
export const lessonsText = (lessons: readonly Lessons[]) =>
  lessons.map(({ subject, days }) => `${days}@@${subject}`).join();
/** 1 January of any year, for functions that ignore the year. */
const firstOfJanuary = '0000-01-01';
/**
 * Splits the text of `lessonsText` into subjects again. Their days are sent from 1 January on, and are returned from
 * `start` on. A comma can also belong to the name of a subject.
 */
export const lessonsFromText = (text: string, start: string): Lessons[] =>
  text.split(/,(?=[A-Z]+@@)/).flatMap(lesson => {
    const [, days, subject] = /^([A-Z]+)@@(.*)$/s.exec(lesson) ?? [];
    return days && subject ? [{ subject, days: startingOn(start, days, firstOfJanuary) }] : [];
  });

/** Turns a stored text into the format of a sheet: drops the letter of 29 February if the session has no such day. */
export function toSheet(days: string, start: string) {
  // Any year will do here, because `positionInYear` ignores it.
  const position = positionInYear('0000-02-29', start);
  // For a session from 1 April the position is 334. Then 334 days after 1 April 2027 it is 29 February, but 334 days
  // after 1 April 2026 it is 1 March.
  const hasLeapDay = plusDays(start, position).endsWith('-02-29');
  return hasLeapDay ? days : days.slice(0, position) + days.slice(position + 1);
}

/** The month after a month "YYYY-MM": 31 days after the first day of a month, the next month has always begun. */
const monthAfter = (month: string) => plusDays(`${month}-01`, 31).slice(0, 7);
/** The months of a session, as ["2019-12", "2020-01"]. */
export function monthsBetween(starts: string, ends: string) {
  const lastMonth = ends.slice(0, 7);
  const months = [starts.slice(0, 7)];
  while (months.at(-1)! < lastMonth) months.push(monthAfter(months.at(-1)!));
  return months;
}
/** The number of days in a month "YYYY-MM". */
function lengthOfMonth(month: string) {
  const [year, number] = month.split('-').map(Number) as [number, number];
  return new Date(Date.UTC(year, number, 0)).getUTCDate();
}

/** The halves of the day for which a colleague was there, by the letter of the day, and "late" after a late start. */
export const staffLetters: Record<string, readonly ('first' | 'second' | 'late')[]> = {
  p: ['first', 'second'],
  P: ['first', 'second', 'late'],
  f: ['first'],
  F: ['first', 'late'],
  s: ['second'],
  S: ['second', 'late'],
  A: [],
};
/** Whether a colleague was there for only one half of the day. */
const hasMissedHalf = (letter: string) => staffLetters[letter]?.filter(half => half !== 'late').length === 1;
/** The attendance text of a session, in the format of a sheet, with the session's first and last day. */
interface SheetDays {
  days: string;
  starts: string;
  ends: string;
}
/**
 * How many days a colleague was absent or late in a month "YYYY-MM". The days of all `sessions` are counted together,
 * because one session can end and the next one begin in the same month.
 */
export function monthFigures(month: string, sessions: readonly SheetDays[]) {
  const lettersIn = ({ days, starts, ends }: SheetDays) => {
    const first = sheetPosition(`${month}-01`, starts);
    const end = Math.min(first + lengthOfMonth(month), sheetPosition(ends, starts) + 1);
    // `first` is negative when the session begins in the middle of the month.
    return days.slice(Math.max(0, first), Math.max(0, end));
  };
  const letters = sessions.map(lettersIn).join('');
  const count = (wanted: string) => [...letters].filter(letter => wanted.includes(letter)).length;
  // Half a day counts as half an absence. When the colleague also came late, it counts as half a late day instead.
  return { absent: count('A') + count('fs') / 2, late: count('P') + count('FS') / 2 };
}
