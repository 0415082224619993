/** Asks the public video site about its videos, and caches each answer for a day. */
import { isVideo, type SiteVideo, watchAddress } from '../../contract/video-links.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { dayLength, now } from './clock.ts';

const longestAnswerMs = 3000;
/** What the demo shows for every video when it can't reach the site. */
const demoVideo: SiteVideo = { title: 'Demo: the video site is out of reach', picture: '', embeddable: true };

/** A cached answer. `time` says when the site gave it. */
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

/** Asks the site about a video. Returns undefined when the site doesn't know it. */
async function askSite(id: string): Promise<SiteVideo | undefined> {
  const answer = await fetch(`${settings.videoSite}?format=json&url=${encodeURIComponent(watchAddress(id))}`, {
    signal: AbortSignal.timeout(longestAnswerMs),
  });
  // The site answers with 401 when the owner of a video lets it play only on the site itself. This answer has neither
  // title nor picture.
  if (answer.status === 401) return { title: '', picture: '', embeddable: false };
  if (!answer.ok) return undefined;
  const details = (await answer.json()) as { title?: string; thumbnail_url?: string };
  return { title: details.title ?? '', picture: details.thumbnail_url ?? '', embeddable: true };
}
