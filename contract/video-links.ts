/** Links to the public video site, in all forms in which people copy them, and what the site says about a video. */

/** Whether a text has the form of a video's id at the site, such as "WUvTyaaNkzM". */
export const isVideo = (id: string) => /^[\w-]{11}$/.test(id);
const siteHosts = /^(?:www\.|m\.|music\.)?youtube(?:-nocookie)?\.com$/;

function idInAddress({ hostname, pathname, searchParams }: URL) {
  const [first = '', second = ''] = pathname.split('/').filter(Boolean);
  // "youtu.be/WUvTyaaNkzM"
  if (/^(www\.)?youtu\.be$/.test(hostname)) return first;
  if (!siteHosts.test(hostname)) return undefined;
  // "youtube.com/watch?v=WUvTyaaNkzM"
  if (first === 'watch') return searchParams.get('v');
  // "youtube.com/shorts/WUvTyaaNkzM"
  return /^(embed|shorts|live|v)$/.test(first) ? second : undefined;
}
/** The id of the video in a text: the id alone, or a link. When phones share a link, it has words around it. */
export function videoOf(text: string): string | undefined {
  const link = /https?:\/\/[^\s"'<>]+/i.exec(text)?.[0] ?? text.trim();
  if (isVideo(link)) return link;
  let address: URL;
  try {
    address = new URL(/^https?:\/\//i.test(link) ? link : `https://${link}`);
  } catch {
    return undefined;
  }
  const id = idInAddress(address);
  return id && isVideo(id) ? id : undefined;
}

export const watchAddress = (video: string) => `https://www.youtube.com/watch?v=${encodeURIComponent(video)}`;
/** The host of the pictures that the video site has of each video. */
export const pictureSite = 'https://i.ytimg.com';
/** The host of the site's player that sets no cookies. Our pages show the player in a frame. */
export const playerSite = 'https://www.youtube-nocookie.com';
export const playerAddress = (video: string, hasFullScreenButton = false) =>
  `${playerSite}/embed/${encodeURIComponent(video)}?autoplay=1&playsinline=1&rel=0&fs=${Number(hasFullScreenButton)}`;

export interface SiteVideo {
  title: string;
  picture: string;
  /** Whether the video's owner lets other pages play it. */
  embeddable: boolean;
}
/** What our server tells pages about a video, in the form that the video site itself uses. `readSiteData` reads it. */
export const toSiteData = ({ title, picture, embeddable }: SiteVideo) =>
  JSON.stringify({
    items: [{ snippet: { localized: { title }, thumbnails: { medium: { url: picture } } }, status: { embeddable } }],
  });
/** Undefined when the site didn't say what the video is. */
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
