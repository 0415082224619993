/** Converts dates: people type "17/04/2018", screens show "17-Apr-2018", and the server sends "2018-04-17". */
import { dateText, dayLength, monthName, monthNames, plusDays } from '../../contract/dates.ts';
import { serverNow } from '../device/clock.ts';

export { dateText, plusDays };

const twoDigits = (number: number) => String(number).padStart(2, '0');

/** [17, 4, 2018] for the typed date "17/4/2018". */
const dateNumbers = (text: string) =>
  text.split('/').map(part => Number.parseInt(part, 10)) as [number, number, number];
/** The moment at which a typed date begins on the device's clock. */
const midnight = (text: string) => {
  const [date, month, year] = dateNumbers(text);
  return new Date(year, month - 1, date);
};

export const isValidDateFormat = (text: string) => /^\d{1,2}\/\d{1,2}\/\d{4}$/.test(text);
/** Whether a typed date exists in the calendar: "31/04/2018" doesn't. */
export function isValidDate(text: string) {
  const [date, month, year] = dateNumbers(text);
  const parsed = midnight(text);
  return parsed.getFullYear() === year && parsed.getMonth() === month - 1 && parsed.getDate() === date;
}
/** Compares a typed date with today: -1 before today, 0 today, 1 after today. */
export function isToday(text: string) {
  const today = schoolDay().split('-').reverse().join('/');
  return Math.sign(midnight(text).getTime() - midnight(today).getTime());
}
/** Turns "17/4/2018" into "17-Apr-2018". Any other text is returned unchanged. */
export function convertMMM(text: string) {
  if (!isValidDateFormat(text) || !isValidDate(text)) return text;
  const [date, month, year] = dateNumbers(text);
  return `${twoDigits(date)}-${monthName(month)}-${year}`;
}
/** Turns "17-Apr-2018" into "17/04/2018". Any other text is returned unchanged. */
export function convertMM(text: string) {
  const [date = '', month = '', year = ''] = text.split('-');
  const typed = `${date}/${twoDigits(monthNames.indexOf(month) + 1)}/${year}`;
  return isValidDateFormat(typed) && isValidDate(typed) ? typed : text;
}
/**
 * Whole days from the second date to the first. Rounded, because a day on which the clocks change has 23 or 25 hours.
 */
export function dateDiff(date1: string, date2: string) {
  // Of the two forms that are accepted, only "17-Apr-2018" has 11 characters.
  const timeOf = (text: string) => midnight(text.length === 11 ? convertMM(text) : text).getTime();
  return Math.round((timeOf(date1) - timeOf(date2)) / dayLength);
}
/** "17-Apr-2018" for a date or time of the server, or "" when there is none. */
export const formatDateForJsp = (text: string | null | undefined) => dateText(text);

/** Reads a time of the server, "2018-04-17 21:30:00", which is always India Standard Time. */
export const serverTime = (text: string) => new Date(`${text.slice(0, 19).replace(' ', 'T')}+05:30`);
/** Writes a moment as "2018-04-17 21:30:00", in the device's time zone or in one that is `minutesAhead` of UTC. */
export const clockText = (time: number, minutesAhead = -new Date(time).getTimezoneOffset()) =>
  new Date(time + minutesAhead * 60_000).toISOString().slice(0, 19).replace('T', ' ');
/** India Standard Time is 330 minutes ahead of UTC. */
const indiaMinutes = 330;
/** Writes a moment as the server does, in India Standard Time. */
export const serverText = (time: number) => clockText(time, indiaMinutes);
/** "09:30 PM" for "2018-04-17 21:30". */
export function hourText(time: string | null | undefined) {
  const [, hour = '', minute = ''] = /\b(\d\d):(\d\d)/.exec(time ?? '') ?? [];
  if (!hour) return '';
  const hourOnDial = Number(hour) % 12 || 12;
  return `${twoDigits(hourOnDial)}:${minute} ${Number(hour) < 12 ? 'AM' : 'PM'}`;
}
/** "17-Apr-2018 09:30 PM", by the device's clock. */
export function fullTime(time: Date) {
  const text = clockText(time.getTime());
  return `${dateText(text)} ${hourText(text)}`;
}
/**
 * Today's date "YYYY-MM-DD" in the device's time zone. For the times of messages and the like: whatever belongs to a
 * day of the institute goes by `schoolDay`.
 */
export const dayHere = () => clockText(serverNow()).slice(0, 10);
/** Today's date "YYYY-MM-DD" in India, where the institutes are. The server uses the same date. */
export const schoolDay = () => serverText(serverNow()).slice(0, 10);

/** Created on first use, because the browser needs as long for its first `Intl` format as for drawing a page. */
let format: Intl.RelativeTimeFormat | undefined;
const relativeText = (count: number, unit: Intl.RelativeTimeFormatUnit) => {
  format ??= new Intl.RelativeTimeFormat('en');
  return format.format(count, unit);
};
/** The units of `timeAgo` and `daysAway` with their lengths in milliseconds, longest first. */
const timeUnits: [Intl.RelativeTimeFormatUnit, number][] = [
  ['year', 365 * dayLength],
  ['month', 30 * dayLength],
  ['day', dayLength],
  ['hour', 3_600_000],
  ['minute', 60_000],
];
/** "5 minutes ago", or "just now" within the last minute. */
export function timeAgo(time: Date) {
  const passed = serverNow() - time.getTime();
  const [unit, length] = timeUnits.find(([, length]) => passed >= length) ?? [];
  return unit && length ? relativeText(-Math.floor(passed / length), unit) : 'just now';
}
/** The distance of a day from today: "Today", "in 3 days", "2 months ago". */
export function daysAway(date: string, today = schoolDay()) {
  const away = Date.parse(date.slice(0, 10)) - Date.parse(today);
  const [unit, length] = timeUnits.find(([, length]) => Math.abs(away) >= length) ?? [];
  return unit && length ? relativeText(Math.trunc(away / length), unit) : 'Today';
}
