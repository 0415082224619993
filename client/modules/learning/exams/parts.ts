/** When an exam is, for students and staff. */
import { html } from 'lit-html';
import { clockText, dateText, hourText, serverTime } from '../../../kit/dates.ts';

interface Times {
  startDay: string;
  startTime: string;
  endDay: string;
  endTime: string;
}
export const endOf = ({ endDay, endTime }: Times) => serverTime(`${endDay} ${endTime}:00`).getTime();

/** The device's "YYYY-MM-DD HH:mm:ss" of a server time. */
export const here = (time: string) => clockText(serverTime(time).getTime());
/** "05-Jan 09:30 AM to 11:00 AM": the day of its end only where that is another one. */
export function whenText({ startDay, startTime, endDay, endTime }: Times) {
  const [start, end] = [here(`${startDay} ${startTime}:00`), here(`${endDay} ${endTime}:00`)];
  const full = (time: string) => `${dateText(time, 'dd-Mmm')} ${hourText(time)}`;
  return `${full(start)} to ${startDay === endDay ? hourText(end) : full(end)}`;
}

/** A line with the day over the first exam that starts on it; days are the server's, as it sent them. */
export const dayOver = <Row extends Times>(exam: Row, list: readonly Row[] = []) =>
  exam.startDay === list[list.indexOf(exam) - 1]?.startDay
    ? ''
    : html`<li class="day">${dateText(exam.startDay, 'dd-Mmm')}</li>`;
