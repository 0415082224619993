/** When an exam is, for students and staff. */
import { html } from 'lit-html';
import { clockText, dateText, hourText, serverTime } from '../../kit/dates.ts';

interface Times {
  startDay: string;
  startTime: string;
  endDay: string;
  endTime: string;
}
export const startOf = ({ startDay, startTime }: Times) => serverTime(`${startDay} ${startTime}:00`).getTime();
export const endOf = ({ endDay, endTime }: Times) => serverTime(`${endDay} ${endTime}:00`).getTime();

/** A server time as the device's clock has it, "YYYY-MM-DD HH:mm:ss". */
export const here = (time: string) => clockText(serverTime(time).getTime());
/** "05-Jan 09:30 AM to 11:00 AM": the day of the end only where that is another one. Times as "YYYY-MM-DD HH:mm". */
export function spanText(start: string, end: string) {
  const full = (time: string) => `${dateText(time, 'dd-Mmm')} ${hourText(time)}`;
  return `${full(start)} to ${start.slice(0, 10) === end.slice(0, 10) ? hourText(end) : full(end)}`;
}
export const whenText = ({ startDay, startTime, endDay, endTime }: Times) =>
  spanText(here(`${startDay} ${startTime}:00`), here(`${endDay} ${endTime}:00`));

/** Tells teachers that an answer came only after the end, and when. */
export const lateText = (time: string | null) =>
  time
    ? html`<small class="tag warn">Arrived late, ${dateText(here(time), 'dd-Mmm')} ${hourText(here(time))}</small>`
    : '';

/** The line with the day, over the first exam of a list that starts on it. Days are the server's. */
export function dayLine<Row extends Times>(exam: Row, list: readonly Row[] = []) {
  const before = list[list.indexOf(exam) - 1];
  if (exam.startDay === before?.startDay) return '';
  return html`<li class="day">${dateText(exam.startDay, 'dd-Mmm')}</li>`;
}
