/** The start and end of exams and tests, as numbers to compare and as texts to read. */
import { html } from 'lit-html';
import { clockText, dateText, hourText, serverTime } from '../../kit/dates.ts';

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

/** Converts a server time to the device's time zone, "YYYY-MM-DD HH:mm:ss". */
export const toDeviceTime = (time: string) => clockText(serverTime(time).getTime());
/**
 * "05-Jan 09:30 AM to 11:00 AM", with a second date if it ends on another day. The arguments are texts like
 * "YYYY-MM-DD HH:mm".
 */
export function spanText(start: string, end: string) {
  const dayAndHour = (time: string) => `${dateText(time, 'dd-Mmm')} ${hourText(time)}`;
  const endsOnSameDay = start.slice(0, 10) === end.slice(0, 10);
  return `${dayAndHour(start)} to ${endsOnSameDay ? hourText(end) : dayAndHour(end)}`;
}
const startInDeviceTime = ({ startDay, startTime }: Times) => toDeviceTime(`${startDay} ${startTime}:00`);
/** The start and end of an exam in the device's time zone, as `spanText` writes them. */
export const whenText = (exam: Times) =>
  spanText(startInDeviceTime(exam), toDeviceTime(`${exam.endDay} ${exam.endTime}:00`));

/** Tells teachers that an answer arrived after the exam's end, and when. `time` is null for answers in time. */
export function lateText(time: string | null) {
  if (!time) return '';
  const arrived = toDeviceTime(time);
  return html`<small class="tag warn">Arrived late, ${dateText(arrived, 'dd-Mmm')} ${hourText(arrived)}</small>`;
}

/** The heading that stands above the first exam of each day in a list: "05-Jan". Empty for the day's other exams. */
export function dayLine(exam: Times, list: readonly Times[]) {
  const previous = list[list.indexOf(exam) - 1];
  const day = dateText(startInDeviceTime(exam), 'dd-Mmm');
  return previous && dateText(startInDeviceTime(previous), 'dd-Mmm') === day ? '' : html`<li class="day">${day}</li>`;
}
