/** The start and end of exams and tests, as numbers to compare and as texts to read. */
import { html } from 'lit-html';
import { clockText, dateText, hourText, serverText, serverTime } from '../../kit/dates.ts';

/** Days are "YYYY-MM-DD" and times "HH:mm", in the server's time zone. */
interface Times {
  startDay: string;
  startTime: string;
  endDay: string;
  endTime: string;
}
/** The start and the end of an exam, in milliseconds since 1970. */
export const startOf = ({ startDay, startTime }: Times) => serverTime(`${startDay} ${startTime}:00`).getTime();
export const endOf = ({ endDay, endTime }: Times) => serverTime(`${endDay} ${endTime}:00`).getTime();

/**
 * Everybody reads the hours that the teacher typed, which are those of India. Where clocks show another hour, "IST" says
 * so: a student in Dubai would otherwise come too late.
 */
function zoneNote() {
  const now = Date.now();
  return clockText(now) === serverText(now) ? '' : ' IST';
}
/**
 * "05-Jan 09:30 AM to 11:00 AM", with a second date if it ends on another day. The arguments are texts like
 * "YYYY-MM-DD HH:mm".
 */
export function spanText(start: string, end: string) {
  const dayAndHour = (time: string) => `${dateText(time, 'dd-Mmm')} ${hourText(time)}`;
  const endsOnSameDay = start.slice(0, 10) === end.slice(0, 10);
  return `${dayAndHour(start)} to ${endsOnSameDay ? hourText(end) : dayAndHour(end)}${zoneNote()}`;
}
/** The start and end of an exam, as `spanText` writes them. */
export const whenText = ({ startDay, startTime, endDay, endTime }: Times) =>
  spanText(`${startDay} ${startTime}`, `${endDay} ${endTime}`);
/** Tells students who come too early when an exam opens: "on 05-Jan at 09:30 AM". */
export const openingText = (start: string) => `on ${dateText(start, 'dd-Mmm')} at ${hourText(start)}${zoneNote()}`;

/** Tells teachers that an answer arrived after the exam's end, and when. `time` is null for answers in time. */
export function lateText(time: string | null) {
  if (!time) return '';
  return html`<small class="tag warn">Arrived late, ${dateText(time, 'dd-Mmm')} ${hourText(time)}</small>`;
}

/** The heading that stands above the first exam of each day in a list: "05-Jan". Empty for the day's other exams. */
export function dayLine(exam: Times, list: readonly Times[]) {
  const previous = list[list.indexOf(exam) - 1];
  if (exam.startDay === previous?.startDay) return '';
  return html`<li class="day">${dateText(exam.startDay, 'dd-Mmm')}</li>`;
}
