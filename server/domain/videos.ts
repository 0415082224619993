/** Titles and pictures of videos: what a chapter has already is known, the video site is asked for the rest. */
import { isVideo } from '../../contract/video-links.ts';
import { store } from '../store/store.ts';

interface SiteVideo {
  title: string;
  picture: string;
}
const patience = 5000;

export async function siteVideo(id: string): Promise<SiteVideo | undefined> {
  if (!isVideo(id)) return undefined;
  const known = store.one<SiteVideo>(
    "select title, text picture from material where kind = 'V' and link = ? order by text = '' limit 1",
    id,
  );
  if (known?.picture) return known;
  try {
    const watch = encodeURIComponent(`https://www.youtube.com/watch?v=${id}`);
    const answer = await fetch(`https://www.youtube.com/oembed?format=json&url=${watch}`, {
      signal: AbortSignal.timeout(patience),
    });
    const { title, thumbnail_url: picture } = (await answer.json()) as { title?: string; thumbnail_url?: string };
    return title && picture ? { title, picture } : known;
  } catch {
    return known;
  }
}
