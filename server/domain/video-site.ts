/** Asks the public video site about its videos, and caches each answer for a day. */
import { isVideo, type SiteVideo, watchAddress } from '../../contract/video-links.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { dayLength, now } from './clock.ts';

const longestAnswerMs = 3000;
/** The demo also runs where the site can't be reached. */
const demoVideo: SiteVideo = { title: 'Demo: the video site is out of reach', picture: '', embeddable: true };

type Row = Omit<SiteVideo, 'embeddable'> & { embeddable: number; time: number };

/** What the site says about a video. If the site can't be asked again after a day, its last answer is used. */
export async function siteVideo(id: string): Promise<SiteVideo | undefined> {
  if (!isVideo(id)) return undefined;
  const row = store.one<Row>('select title, picture, embeddable, time from site_video where id = ?', id);
  const cached = row && { title: row.title, picture: row.picture, embeddable: row.embeddable === 1 };
  if (row && row.time > now() - dayLength) return cached;
  try {
    const video = await askSite(id);
    if (!video) return cached;
    const { title, picture, embeddable } = video;
    store.upsert('site_video', { id }, { title, picture, embeddable: Number(embeddable), time: now() });
    return video;
  } catch {
    return cached ?? (settings.demo ? demoVideo : undefined);
  }
}

/** Undefined when the site does not know the video. */
async function askSite(id: string): Promise<SiteVideo | undefined> {
  const answer = await fetch(`${settings.videoSite}?format=json&url=${encodeURIComponent(watchAddress(id))}`, {
    signal: AbortSignal.timeout(longestAnswerMs),
  });
  // With this status the owner lets the video play on the site alone. Title and picture are not sent.
  if (answer.status === 401) return { title: '', picture: '', embeddable: false };
  if (!answer.ok) return undefined;
  const said = (await answer.json()) as { title?: string; thumbnail_url?: string };
  return { title: said.title ?? '', picture: said.thumbnail_url ?? '', embeddable: true };
}
