/** Texts for ages, "5 minutes", and for counts, "2 loves". */
import { serverNow } from '../../device/clock.ts';

/** From `limit` on, a count is told in the next larger unit: "44 minutes", then "1 hour". */
const units: [unit: string, seconds: number, limit: number][] = [
  ['minute', 60, 45],
  ['hour', 3600, 22],
  ['day', 86_400, 26],
  ['month', 2_629_800, 11],
  ['year', 31_557_600, Number.POSITIVE_INFINITY],
];
/**
 * How long ago a moment was, "5 minutes". On a slow clock, a new post seems to be from the future. It gets
 * "a few seconds" too.
 */
export function timeSince(time: Date, now = serverNow()) {
  const age = Math.round((now - time.getTime()) / 1000);
  if (age < 45) return 'a few seconds';
  for (const [unit, seconds, limit] of units) {
    const count = Math.round(age / seconds);
    if (count >= limit) continue;
    if (count > 1) return `${count} ${unit}s`;
    return unit === 'hour' ? '1 hour' : `a ${unit}`;
  }
  // Never reached, because years have no limit.
  return '';
}

/** "0 love", "1 love", "2 loves". */
export const countText = (count: number, word: string) => `${count} ${word}${count > 1 ? 's' : ''}`;
