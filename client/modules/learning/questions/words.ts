/** Short counts and times for questions. */
import { shortAmount } from '../../../kit/amounts.ts';
import { clockText, dayHere, serverTime, timeAgo } from '../../../kit/dates.ts';

/** 1234 is "1.23K". */
export const shortCount = (count: number) => shortAmount(count).replace(' ', '');

/** Turns a time of the server into "today" or "3 days ago". */
export function todayOrAgo(text: string) {
  const time = serverTime(text);
  const [day] = clockText(time.getTime()).split(' ');
  return day === dayHere() ? 'today' : timeAgo(time);
}
