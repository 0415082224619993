/** The frame of every page of a website, with the contact at its end, and the pages of news, videos and albums. */
import { webAddress } from '../../contract/addresses.ts';
import { type Attachment, readStoredList } from '../../contract/attachments.ts';
import { beginningOf } from '../../contract/beginning.ts';
import { dateText } from '../../contract/dates.ts';
import { fileKind, sizeText } from '../../contract/files.ts';
import { pictureSite, watchAddress } from '../../contract/video-links.ts';
import type { Design } from '../../contract/website.ts';
import { dayOf } from '../domain/clock.ts';
import { type Site, type WebsiteNews, websiteNewsOf } from '../domain/published.ts';
import { websiteVideosOf } from '../domain/videos.ts';
import type { Part, Texts } from '../domain/website.ts';
import { type Content, html, link, mailAddress, phoneLinks, raw, unlessEmpty, withLinks } from './html.ts';
import { styleOf } from './looks.ts';

/** What the pages of a website are drawn from. */
export interface View {
  site: Site;
  /** What the office has written on the website. */
  parts: readonly Part[];
  design: Design;
  /** "?design=Harbour" while the office previews a design, else empty. All links within the website carry it on. */
  previewQuery: string;
}
export const addressOf = ({ site, previewQuery }: View, path = '') => `/site/${site.branch}${path}${previewQuery}`;
export const nameOf = ({ site: { instituteName, branchName } }: View) =>
  branchName ? `${instituteName}, ${branchName}` : instituteName;

/**
 * What the office has entered in a section of the website's editor. Some sections have several parts, such as "album"
 * with one part for each album. The names of the texts are those of `forms` in `contract/website.ts`.
 */
export const partsOf = ({ parts }: View, section: string) => parts.filter(part => part.section === section);
/** The texts of a section that has only one part, such as "about". */
export const textsOf = (view: View, section: string): Texts => partsOf(view, section)[0]?.texts ?? {};

/** Ends a text that is too long after a whole word: "Swimming lessons on …". */
const shortened = (text: string, maxLength: number) =>
  text.length > maxLength ? `${beginningOf(text, maxLength).replace(/\s+\S*$/, '')} …` : text;

/** The address, working days, phone numbers and mail address of the institute or of a branch. */
export const contactLines = ({ line1, line2, phone, mail, days: workingDays, map }: Texts) => html`
  <p>${unlessEmpty([line1, line2], lines => lines.map(line => html`${line}<br>`))}${workingDays}</p>
  <p>${phoneLinks(phone)}<br>${link(mailAddress(mail), mail)}</p>
  ${webAddress(map) && html`<p><a href="${webAddress(map)}">Show on the map</a></p>`}`;
const networks = { facebook: 'Facebook', youtube: 'YouTube', twitter: 'Twitter', linkedin: 'LinkedIn' };
/** The end of every page: how to reach the institute. Undefined while the office has entered nothing about that. */
export function contact(view: View) {
  const social = textsOf(view, 'social');
  const links = Object.entries(networks).map(([name, title]) => {
    const address = webAddress(social[name]);
    return address && html`<li><a href="${address}">${title}</a></li>`;
  });
  const texts = textsOf(view, 'contact');
  return unlessEmpty(
    [
      // The form requires a phone number, so without one nothing was entered.
      texts.phone && html`<address>${contactLines(texts)}</address>`,
      unlessEmpty(links, list => html`<ul>${list}</ul>`),
    ],
    contents =>
      html`<footer id="contact"><section><h2>Contact</h2><div class="columns">${contents}</div></section></footer>`,
  );
}

type MenuLink = readonly [address: string, name: string];
interface Page {
  title?: string;
  /** What search engines show below the title. */
  description?: string | undefined;
  menu?: readonly MenuLink[];
  main: Content;
}
const logoOf = ({ site }: View) =>
  site.hasLogo === 1 && html`<img src="/School/downloadOrg/${site.organisation}.jpeg" alt="">`;
const menuLink = ([address, name]: MenuLink) => html`<li><a href="${address}">${name}</a></li>`;
const menuOf = (links: readonly MenuLink[]) =>
  links.length > 0 && html`<nav aria-label="Sections"><ul>${links.map(menuLink)}</ul></nav>`;
export const pageOf = (view: View, { title, description, menu = [], main }: Page) =>
  html`<!doctype html>
<html lang="en"><head><meta charset="utf-8"><meta name="viewport" content="width=device-width">
<title>${title && `${title} - `}${nameOf(view)}</title>
${description && html`<meta name="description" content="${shortened(description, 160)}">`}
<style>${raw(styleOf(view.design))}</style></head>
<body><a class="skip" href="#main">To the content</a>
<header class="top"><a href="${addressOf(view)}">${logoOf(view)}${nameOf(view)}</a>${menuOf(menu)}</header>
${main}${contact(view)}</body></html>`.text;

/** A picture is stored in two sizes. `width`, the width on the page, tells the browser which one to load. */
export const picture = ({ id }: Attachment, width: string, alternativeText = '') =>
  html`<img loading="lazy" src="/Upload/thumbnail/${id}" sizes="${width}" alt="${alternativeText}"
    srcset="/Upload/thumbnail/${id} 400w, /Upload/download/${id} 1200w">`;
const newsWidth = '(min-width: 48rem) 46rem, 100vw';
/** The width of a picture beside a text, which takes half of the page. */
export const halfWidth = '(min-width: 48rem) 36rem, 100vw';
/**
 * Cards are narrower the more of them there are. With "auto", browsers use the real width. Those that don't know the word
 * take the width of a card that is alone or one of two.
 */
export const cardWidth = `auto, ${halfWidth}`;
const albumPictureWidth = '(min-width: 48rem) 24rem, 100vw';

const fileLink = ({ id, name, size }: Attachment) =>
  html`<p><a href="/Upload/download/${id}">${name}</a> <small>${sizeText(size)}</small></p>`;
const dateOf = ({ time }: WebsiteNews) => {
  const day = dayOf(time);
  return html`<time datetime="${day}">${dateText(day)}</time>`;
};
const isPicture = ({ name }: Attachment) => fileKind(name) === 'image';
/** An item of the page "News". The cards of the first page link to its `anchor`. */
const newsItem = (news: WebsiteNews) => html`<li id="${news.anchor}">${dateOf(news)}<p>${withLinks(news.text)}</p>
  ${webAddress(news.video) && html`<p><a href="${webAddress(news.video)}">Watch the video</a></p>`}
  ${news.files.filter(isPicture).map(file => picture(file, newsWidth))}
  ${news.files.filter(file => !isPicture(file)).map(fileLink)}</li>`;
/** The beginning of a news item, for the first page. Its link covers the whole card. */
export const newsCard = (view: View, news: WebsiteNews) => {
  const firstPicture = news.files.find(isPicture);
  const address = `${addressOf(view, '/news')}#${news.anchor}`;
  const text = shortened(news.text, 180) || 'Pictures';
  return html`<li>${dateOf(news)}<p><a class="whole" href="${address}">${text}</a></p>
    ${firstPicture && picture(firstPicture, cardWidth)}</li>`;
};

/** A page that has only one section, with the page's title as its heading. */
const singleSectionPage = (view: View, title: string, content: Content) =>
  pageOf(view, { title, main: html`<main id="main"><section><h1>${title}</h1>${content}</section></main>` });
/** For links to an album or page that the office has deleted since. The school's name above leads to the first page. */
export const missingPage = (view: View) =>
  singleSectionPage(view, 'Not found', html`<p>There is no such page here any more.</p>`);
export const newsPage = (view: View) =>
  singleSectionPage(view, 'News', html`<ul class="news">${websiteNewsOf(view.site).map(newsItem)}</ul>`);

type Videos = ReturnType<typeof websiteVideosOf>;
/** The card links to the video site, because the pages of a website run no scripts and so can't have a player. */
function videoCard({ video, title, category, picture: preview }: Videos[number]) {
  // The policy in `serve.ts` lets browsers load previews only from `pictureSite`.
  const isAllowed = preview.startsWith(`${pictureSite}/`);
  const image = isAllowed && html`<img loading="lazy" referrerpolicy="no-referrer" src="${preview}" alt="">`;
  return html`<li><h3><a class="whole" href="${watchAddress(video)}">${title}</a></h3>
      <small>${category}</small>${image}</li>`;
}
export const videoCards = (videos: Videos) => html`<ul class="cards videos">${videos.map(videoCard)}</ul>`;
/** Undefined when the website has no videos: it has no such page then. */
export function videosPage(view: View) {
  const videos = websiteVideosOf(view.site);
  return videos.length ? singleSectionPage(view, 'Videos', videoCards(videos)) : undefined;
}
/** Undefined when there is no album with this number, or no picture in it. */
export function albumPage(view: View, number: string) {
  const album = view.parts.find(part => part.section === 'album' && part.number === Number(number));
  const name = album?.texts.name ?? '';
  const pictures = readStoredList(album?.texts.files);
  if (!pictures.length) return undefined;
  const pictureViews = pictures.map((file, index) =>
    picture(file, albumPictureWidth, `${name}, picture ${index + 1} of ${pictures.length}`),
  );
  return singleSectionPage(view, name, html`<div class="pictures">${pictureViews}</div>`);
}
