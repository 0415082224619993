/** The server's clock, which tests can set. Days and times are those of India. A moment is a number of milliseconds. */
import { dayLength } from '../../contract/dates.ts';

export { dayLength, plusDays } from '../../contract/dates.ts';

export const minute = 60_000;
export const hour = 60 * minute;
/** Stands for the last day of something that has no end. As a text it is later than every date. */
export const noLastDay = '9999';

/** How far a test has moved the clock. */
let offset = 0;
export const now = () => Date.now() + offset;
export const setClock = (time: number) => {
  offset = time - Date.now();
};

/** India is ahead of UTC by this much. */
const indianOffset = 5.5 * hour;
/** A moment in the wire's format, "2026-07-15 09:30:00". */
export const wireTime = (moment: number) =>
  new Date(moment + indianOffset).toISOString().slice(0, 19).replace('T', ' ');
/** The day of a moment, as "2026-07-15". */
export const dayOf = (moment: number) => wireTime(moment).slice(0, 10);
/** The time of a moment, as "09:30". */
export const timeOf = (moment: number) => wireTime(moment).slice(11, 16);
/** The moment of a day and a time, "09:30" or "09:30:15". */
export const momentOf = (day: string, time = '00:00') => Date.parse(`${day}T${time}+05:30`);
/** The month that a day belongs to: the moment when it begins, and the moment when the next month begins. */
export function monthSpan(day: string) {
  const [year, month] = day.split('-').map(Number) as [number, number];
  return { from: Date.UTC(year, month - 1) - indianOffset, until: Date.UTC(year, month) - indianOffset };
}

/** The date so many days before today. */
export const daysAgo = (days: number) => dayOf(now() - days * dayLength);
let cachedToday = '';
let minuteOfCache = Number.NaN;
/** Today's date. An SQL statement can call `today()` for each of its rows, so the date is cached for a minute. */
export function today() {
  const thisMinute = Math.floor(now() / minute);
  if (thisMinute !== minuteOfCache) {
    minuteOfCache = thisMinute;
    cachedToday = daysAgo(0);
  }
  return cachedToday;
}
