/** Counts and times as questions show them. */
import { clockText, serverTime, timeAgo, today } from '../../../kit/dates.ts';

const sizes = [
  [10_000_000, 'Cr'],
  [100_000, 'L'],
  [1000, 'K'],
] as const;
/** 1234 is "1.23K"; lakhs and crores have their own signs. */
export function shortCount(count: number) {
  const [size, sign] = sizes.find(([size]) => count >= size) ?? [1, ''];
  return `${Number((count / size).toFixed(2))}${sign}`;
}

/** A server's time: "today", or how long ago. */
export function age(text: string) {
  const time = serverTime(text);
  return clockText(time.getTime()).startsWith(today()) ? 'today' : timeAgo(time);
}
