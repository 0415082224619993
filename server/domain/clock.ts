/** The server's clock. Tests set it; everything else only reads it. Days and times of a day are those of India. */
import { dayLength } from '../../contract/dates.ts';

export { dayLength, plusDays } from '../../contract/dates.ts';

export const minute = 60_000;
export const hour = 60 * minute;
/** In the place of the last day of something that has no end: it is later than every day. */
export const noLastDay = '9999';

let offset = 0;
export const now = () => Date.now() + offset;
export const setClock = (time: number) => {
  offset = time - Date.now();
};

const indianOffset = 330 * minute;
/** A moment as the wire writes it: "YYYY-MM-DD HH:mm:ss". */
export const wireTime = (moment: number) =>
  new Date(moment + indianOffset).toISOString().slice(0, 19).replace('T', ' ');
/** "2026-07-15" of a moment. */
export const dayOf = (moment: number) => wireTime(moment).slice(0, 10);
/** "09:30" of a moment. */
export const timeOf = (moment: number) => wireTime(moment).slice(11, 16);
/** The moment of a day and a time, which can have seconds. */
export const momentOf = (day: string, time = '00:00') => Date.parse(`${day}T${time}+05:30`);
/** The month of a day: its first moment, and the first one of the next month. */
export function monthSpan(day: string) {
  const [year, month] = day.split('-').map(Number) as [number, number];
  return { from: Date.UTC(year, month - 1) - indianOffset, until: Date.UTC(year, month) - indianOffset };
}

export const daysAgo = (days: number) => dayOf(now() - days * dayLength);
let minuteOfToday = Number.NaN;
let dayOfToday = '';
/** Statements ask for it once a row, so the day is worked out once a minute. */
export function today() {
  const thisMinute = Math.floor(now() / minute);
  if (thisMinute !== minuteOfToday) {
    minuteOfToday = thisMinute;
    dayOfToday = daysAgo(0);
  }
  return dayOfToday;
}
