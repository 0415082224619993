/** Counts and times as questions show them. */
import { shortAmount } from '../../../kit/amounts.ts';
import { clockText, dayHere, serverTime, timeAgo } from '../../../kit/dates.ts';

/** 1234 is "1.23K". */
export const shortCount = (count: number) => shortAmount(count).replace(' ', '');

/** A server's time: "today", or how long ago. */
export function todayOrAgo(text: string) {
  const time = serverTime(text);
  return clockText(time.getTime()).startsWith(dayHere()) ? 'today' : timeAgo(time);
}
