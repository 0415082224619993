/** Links to the public video site, in all forms in which people copy them, and what the site says about a video. */

export const isVideo = (id: string) => /^[\w-]{11}$/.test(id);
const siteHosts = /^(?:www\.|m\.|music\.)?youtube(?:-nocookie)?\.com$/;

/** The id of the video that a link leads to; an id alone stands for itself. Phones share a link with words around it. */
export function videoOf(link: string): string | undefined {
  const text = /https?:\/\/[^\s"'<>]+/i.exec(link)?.[0] ?? link.trim();
  if (isVideo(text)) return text;
  let address: URL;
  try {
    address = new URL(/^https?:\/\//i.test(text) ? text : `https://${text}`);
  } catch {
    return undefined;
  }
  const [first = '', second = ''] = address.pathname.split('/').filter(Boolean);
  const short = /^(www\.)?youtu\.be$/.test(address.hostname) ? first : undefined;
  const long = first === 'watch' ? address.searchParams.get('v') : /^(embed|shorts|live|v)$/.test(first) && second;
  const found = short ?? (siteHosts.test(address.hostname) ? long : undefined);
  return found && isVideo(found) ? found : undefined;
}

export const watchAddress = (video: string) => `https://www.youtube.com/watch?v=${encodeURIComponent(video)}`;
/** From where it shows a picture of each video. */
export const pictureSite = 'https://i.ytimg.com';
/** Its player is a page of another origin, which keeps no cookies: a page that frames it shares nothing with it. */
export const playerSite = 'https://www.youtube-nocookie.com';
export const playerOf = (video: string, fillsScreen = false) =>
  `${playerSite}/embed/${encodeURIComponent(video)}?autoplay=1&playsinline=1&rel=0&fs=${Number(fillsScreen)}`;

export interface SiteVideo {
  title: string;
  picture: string;
  /** Its owner lets it play within other pages. */
  embeddable: boolean;
}
export const toSiteData = ({ title, picture, embeddable }: SiteVideo) =>
  JSON.stringify({
    items: [{ snippet: { localized: { title }, thumbnails: { medium: { url: picture } } }, status: { embeddable } }],
  });
/** Nothing when the site didn't say what the video is. */
export function readSiteData(text: string): SiteVideo | undefined {
  try {
    const [{ snippet, status }] = JSON.parse(text).items;
    const { localized, thumbnails } = snippet;
    const title = String(localized.title);
    return { title, picture: String(thumbnails.medium.url), embeddable: status?.embeddable !== false };
  } catch {
    return undefined;
  }
}
