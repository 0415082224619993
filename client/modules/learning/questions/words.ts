/** Short counts and times for questions. */
import { shortAmount } from '../../../kit/amounts.ts';
import { dayHere, serverTime, timeAgo } from '../../../kit/dates.ts';
import { toDeviceTime } from '../times.ts';

/** 1234 is "1.23K". */
export const shortCount = (count: number) => shortAmount(count).replace(' ', '');

/** Turns a time of the server into "today" or "3 days ago". */
export function todayOrAgo(time: string) {
  const day = toDeviceTime(time).slice(0, 10);
  return day === dayHere() ? 'today' : timeAgo(serverTime(time));
}
