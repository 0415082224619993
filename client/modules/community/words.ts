/** Ages and counts as the community writes them. */
import { serverNow } from '../../device/clock.ts';

const steps: [unit: string, size: number, next: number][] = [
  ['minute', 60, 45],
  ['hour', 3600, 22],
  ['day', 86_400, 26],
  ['month', 2_629_800, 11],
  ['year', 31_557_600, Number.POSITIVE_INFINITY],
];
/** How long ago a moment was: "5 minutes". A clock that runs late makes no future of it. */
export function timeSince(time: Date, now = serverNow()) {
  const seconds = Math.round((now - time.getTime()) / 1000);
  if (seconds < 45) return 'a few seconds';
  for (const [unit, size, next] of steps) {
    const count = Math.round(seconds / size);
    if (count >= next) continue;
    return count > 1 ? `${count} ${unit}s` : unit === 'hour' ? '1 hour' : `a ${unit}`;
  }
  return '';
}

/** "0 love", "1 love", "2 loves". */
export const countText = (count: number, word: string) => `${count} ${word}${count > 1 ? 's' : ''}`;
