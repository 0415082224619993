/** What the lists of students and teachers share: when an exam is, and the days between the rows. */
import './exams.css';
import { html } from 'lit-html';
import { clockText, dateText, serverTime } from '../../../kit/dates.ts';

interface Times {
  startDay: string;
  startTime: string;
  endDay: string;
  endTime: string;
}
export const startOf = ({ startDay, startTime }: Times) => serverTime(`${startDay} ${startTime}:00`).getTime();
export const endOf = ({ endDay, endTime }: Times) => serverTime(`${endDay} ${endTime}:00`).getTime();

/** "09:30 AM" of the device's clock. */
export function hourText(time: number) {
  const [hour = 0, minute = ''] = clockText(time)
    .slice(11, 16)
    .split(':')
    .map((part, at) => (at ? part : Number(part)));
  return `${String(Number(hour) % 12 || 12).padStart(2, '0')}:${minute} ${Number(hour) < 12 ? 'AM' : 'PM'}`;
}
const moment = (time: number) => `${dateText(clockText(time), 'dd-Mmm')} ${hourText(time)}`;
/** "05-Jan 09:30 AM to 11:00 AM" */
export function whenOf(exam: Times) {
  const end = endOf(exam);
  return `${moment(startOf(exam))} to ${exam.startDay === exam.endDay ? hourText(end) : moment(end)}`;
}

/** A line with the day over the first exam that starts on it; days are the server's, as it sent them. */
export const dayOver = <Row extends Times>(exam: Row, list: readonly Row[] = []) =>
  exam.startDay === list[list.indexOf(exam) - 1]?.startDay
    ? ''
    : html`<li class="day">${dateText(exam.startDay, 'dd-Mmm')}</li>`;
