/** What the staff's exam screens share. */
import './staff.css';
import { type ExamRow, examService, sittingService } from '../../../../contract/services/exams.ts';
import { serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { clockText, dateText, hourText, serverTime } from '../../../kit/dates.ts';

/** Writing exams, and checking them. */
export const exams = serviceOf(examService);
export const sittings = serviceOf(sittingService);

export const titleOf = ({ title, subject }: ExamRow) => [title, subject].filter(Boolean).join(' - ');
export const isAuthor = ({ author }: ExamRow) => author === account.ovid;

/** The device's "YYYY-MM-DD HH:mm:ss" of a server time. */
export const here = (time: string) => clockText(serverTime(time).getTime());
/** When it is: the day of its end only where that is another one. */
export function whenText({ startDay, startTime, endDay, endTime }: ExamRow) {
  const [start, end] = [here(`${startDay} ${startTime}:00`), here(`${endDay} ${endTime}:00`)];
  const full = (time: string) => `${dateText(time, 'dd-Mmm')} ${hourText(time)}`;
  return `${full(start)} to ${startDay === endDay ? hourText(end) : full(end)}`;
}
