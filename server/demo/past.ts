/** What happened in the demo before today comes about by the app's own rules, on its day. */
import { indianTime, now, setClock } from '../domain/clock.ts';
import { store } from '../store/store.ts';

const day = 24 * 60 * 60_000;
/** So many days ago, at "17:30". */
export function momentAgo(days: number, time: string) {
  const midnight = Math.floor((now() + indianTime) / day) * day - indianTime;
  const [hour = 0, minute = 0] = time.split(':').map(Number);
  return midnight - days * day + (hour * 60 + minute) * 60_000;
}
export function ago(days: number, time: string, happens: () => unknown) {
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
  for (const { topic, item } of audience) store.put('feed_audience', { topic, item: ids.get(item) });
}
