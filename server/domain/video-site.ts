/** Asks the public video site about its videos, and keeps for a day what it answered. */
import { isVideo, type SiteVideo, watchAddress } from '../../contract/video-links.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { now } from './clock.ts';

const patience = 3000;
const day = 86_400_000;
/** The demo also runs where the site can't be reached. */
const demo: SiteVideo = { title: 'Demo: the video site is out of reach', picture: '', embeddable: true };

export async function siteVideo(id: string): Promise<SiteVideo | undefined> {
  if (!isVideo(id)) return undefined;
  const row = store.one<Omit<SiteVideo, 'embeddable'> & { embeddable: number; time: number }>(
    'select title, picture, embeddable, time from site_video where id = ?',
    id,
  );
  const known = row && { title: row.title, picture: row.picture, embeddable: row.embeddable === 1 };
  if (row && row.time > now() - day) return known;
  try {
    const watch = encodeURIComponent(watchAddress(id));
    const answer = await fetch(`${settings.videoSite}?format=json&url=${watch}`, {
      signal: AbortSignal.timeout(patience),
    });
    // So it says that the owner wants a video to play on the site alone; more it doesn't say of that.
    const embeddable = answer.status !== 401;
    if (!answer.ok && embeddable) return known;
    const said = (embeddable ? await answer.json() : {}) as { title?: string; thumbnail_url?: string };
    const video = { title: said.title ?? '', picture: said.thumbnail_url ?? '', embeddable };
    store.run(
      `insert into site_video(id, title, picture, embeddable, time) values (?, ?, ?, ?, ?)
       on conflict(id) do update set title = excluded.title, picture = excluded.picture,
         embeddable = excluded.embeddable, time = excluded.time`,
      id,
      video.title,
      video.picture,
      Number(embeddable),
      now(),
    );
    return video;
  } catch {
    return known ?? (settings.demo ? demo : undefined);
  }
}
