/** Dates as people type them (dd/mm/yyyy), as screens show them (dd-Mmm-yyyy) and as the server sends them. */
import { dateText, dayLength, monthName, monthNames, plusDays } from '../../contract/dates.ts';
import { serverNow } from '../device/clock.ts';

export { dateText, plusDays };

const twoDigits = (number: number) => String(number).padStart(2, '0');

const numbers = (text: string) => text.split('/').map(part => Number.parseInt(part, 10)) as [number, number, number];
const midnight = (text: string) => {
  const [date, month, year] = numbers(text);
  return new Date(year, month - 1, date);
};

export const isValidDateFormat = (text: string) => /^\d{1,2}\/\d{1,2}\/\d{4}$/.test(text);
/** Whether day, month and year name a day of the calendar. */
export function isValidDate(text: string) {
  const [date, month, year] = numbers(text);
  const found = midnight(text);
  return found.getFullYear() === year && found.getMonth() === month - 1 && found.getDate() === date;
}
/** -1 before today, 0 today, 1 after today. */
export function isToday(text: string) {
  const today = schoolDay().split('-').reverse().join('/');
  return Math.sign(midnight(text).getTime() - midnight(today).getTime());
}
/** d/m/yyyy becomes dd-Mmm-yyyy; any other text stays. */
export function convertMMM(text: string) {
  if (!isValidDateFormat(text) || !isValidDate(text)) return text;
  const [date, month, year] = numbers(text);
  return `${twoDigits(date)}-${monthName(month)}-${year}`;
}
/** dd-Mmm-yyyy becomes dd/mm/yyyy; any other text stays. */
export function convertMM(text: string) {
  const [date = '', month = '', year = ''] = text.split('-');
  const typed = `${date}/${twoDigits(monthNames.indexOf(month) + 1)}/${year}`;
  return isValidDateFormat(typed) && isValidDate(typed) ? typed : text;
}
/** Whole days from the second date to the first; a day of 23 or 25 hours counts as one. */
export function dateDiff(date1: string, date2: string) {
  const read = (text: string) => midnight(text.length === 11 ? convertMM(text) : text).getTime();
  return Math.round((read(date1) - read(date2)) / dayLength);
}
/** "17-Apr-2018" of a date or moment of the server; nothing when there is none. */
export const formatDateForJsp = (text: string | null | undefined) => dateText(text);

/** The moment that a server time means: the server speaks India Standard Time. */
export const serverTime = (text: string) => new Date(`${text.slice(0, 19).replace(' ', 'T')}+05:30`);
/** "YYYY-MM-DD HH:mm:ss" of the device's clock, or of one that is some minutes ahead of the world's. */
export const clockText = (time: number, minutes = -new Date(time).getTimezoneOffset()) =>
  new Date(time + minutes * 60_000).toISOString().slice(0, 19).replace('T', ' ');
/** India Standard Time, by which the server speaks, is so many minutes ahead of the world's. */
const indiaMinutes = 330;
/** A moment as the server writes it. */
export const serverText = (time: number) => clockText(time, indiaMinutes);
/** "09:30 PM" of a "YYYY-MM-DD HH:mm". */
export function hourText(time: string | null | undefined) {
  const [, hour = '', minute = ''] = /\b(\d\d):(\d\d)/.exec(time ?? '') ?? [];
  return hour && `${twoDigits(Number(hour) % 12 || 12)}:${minute} ${Number(hour) < 12 ? 'AM' : 'PM'}`;
}
/** Date and time on the device's clock: "17-Apr-2018 09:30 PM". */
export function fullTime(time: Date) {
  const text = clockText(time.getTime());
  return `${dateText(text)} ${hourText(text)}`;
}
/** The date where the device is, "YYYY-MM-DD": for moments, which people read there. Days are the institute's. */
export const dayHere = () => clockText(serverNow()).slice(0, 10);
/** Today's date where the institutes are, by which the server keeps each day and month. */
export const schoolDay = () => serverText(serverNow()).slice(0, 10);

/** Made when it is needed: the browser takes as long for the first one as a page for its first drawing. */
let format: Intl.RelativeTimeFormat | undefined;
const inWords = (count: number, unit: Intl.RelativeTimeFormatUnit) => {
  format ??= new Intl.RelativeTimeFormat('en');
  return format.format(count, unit);
};
const steps: [Intl.RelativeTimeFormatUnit, number][] = [
  ['year', 365 * dayLength],
  ['month', 30 * dayLength],
  ['day', dayLength],
  ['hour', 3_600_000],
  ['minute', 60_000],
];
/** How long ago, as "5 minutes ago". */
export function timeAgo(time: Date) {
  const passed = serverNow() - time.getTime();
  const [unit, length] = steps.find(([, length]) => passed >= length) ?? [];
  return unit && length ? inWords(-Math.floor(passed / length), unit) : 'just now';
}
/** How far a day lies from today: "Today", "in 3 days", "2 months ago". */
export function daysAway(date: string, today = schoolDay()) {
  const away = Date.parse(date.slice(0, 10)) - Date.parse(today);
  const [unit, length] = steps.find(([, length]) => Math.abs(away) >= length) ?? [];
  return unit && length ? inWords(Math.trunc(away / length), unit) : 'Today';
}
