/** What happened in the demo before today comes about by the app's own rules, on its day. */
import { momentOf, now, plusDays, setClock, today } from '../domain/clock.ts';
import { weekdayOf } from '../domain/timetable.ts';
import { store } from '../store/store.ts';

/** The date so many school days from today, or before it: nobody is absent, or has a test, on a Sunday. */
export function schoolDayFrom(days: number) {
  let date = today();
  for (let left = Math.abs(days); left; ) {
    date = plusDays(date, Math.sign(days));
    if (weekdayOf(date)) left--;
  }
  return date;
}
/** So many school days ago, at "17:30". */
export const momentAgo = (days: number, time: string) => momentOf(schoolDayFrom(-days), time);
export function doInThePast(days: number, time: string, happens: () => unknown) {
  const today = now();
  setClock(momentAgo(days, time));
  happens();
  setClock(today);
}

/** Feeds show what was told last on top, whatever the demo was filled with first. */
export function orderFeed() {
  const audience = store.all<{ topic: string; item: number }>('select topic, item from feed_audience');
  const items = store.all<Record<'id' | 'time', number> & Record<'title' | 'text' | 'files', string>>(
    'select * from feed_item order by time, id',
  );
  store.run('delete from feed_item');
  const ids = new Map(
    items.map(({ id, time, title, text, files }) => [id, store.add('feed_item', { time, title, text, files })]),
  );
  for (const { topic, item } of audience) store.addWithoutId('feed_audience', { topic, item: ids.get(item) });
}
