/**
 * Helps to fill the demo's past. What happened on earlier days is done by the app's own functions, with the clock set
 * back.
 */
import { momentOf, now, plusDays, setClock, today } from '../domain/clock.ts';
import { weekdayOf } from '../domain/timetable.ts';
import { store } from '../store/store.ts';

/** Counts school days from today: 1 is the next one, and -1 the one before today. Sundays are no school days. */
export function schoolDayFrom(days: number) {
  let date = today();
  let daysLeft = Math.abs(days);
  while (daysLeft) {
    date = plusDays(date, Math.sign(days));
    const isSunday = weekdayOf(date) === 0;
    if (!isSunday) daysLeft--;
  }
  return date;
}
/** `momentAgo(2, '17:30')` is half past five in the afternoon, two school days ago. */
export const momentAgo = (days: number, time: string) => momentOf(schoolDayFrom(-days), time);
/** Runs an action with the clock set to `momentAgo(days, time)`. */
export function doInThePast(days: number, time: string, action: () => unknown) {
  const present = now();
  setClock(momentAgo(days, time));
  action();
  setClock(present);
}

/**
 * Adds the items of all feeds again in the order of their times, because feeds show the item that was added last on
 * top.
 */
export function orderFeed() {
  // Deleting an item also deletes the rows that say who sees it, so the rows are read first.
  const audienceRows = store.all<{ topic: string; item: number }>('select topic, item from feed_audience');
  const items = store.all<{ id: number; time: number; title: string; text: string; files: string }>(
    'select * from feed_item order by time, id',
  );
  store.run('delete from feed_item');
  const newIds = new Map(
    items.map(({ id, time, title, text, files }) => [id, store.add('feed_item', { time, title, text, files })]),
  );
  for (const { topic, item } of audienceRows) store.addWithoutId('feed_audience', { topic, item: newIds.get(item) });
}
