/**
 * The first page of a website: pictures and headings, then all sections that have content.
 *
 * What the office has not entered is left out. `unlessEmpty([a, b])` returns those of the contents that are there, and
 * undefined when none is. `unlessEmpty([a, b], wrap)` puts them into the markup of `wrap`.
 */
import { readStoredList } from '../../contract/attachments.ts';
import { daysText } from '../../contract/dates.ts';
import { comingEntries, websiteNewsOf } from '../domain/published.ts';
import { websiteVideosOf } from '../domain/videos.ts';
import type { Part, Texts } from '../domain/website.ts';
import { type Content, firstPhone, html, phoneAddress, unlessEmpty } from './html.ts';
import {
  addressOf,
  cardWidth,
  contact,
  contactLines,
  halfWidth,
  nameOf,
  newsCard,
  pageOf,
  partsOf,
  picture,
  textsOf,
  type View,
  videoCards,
} from './pages.ts';

/** The first picture of a part. `width` is how wide the page shows it, such as "100vw". */
const firstPicture = ({ files }: Texts, width = cardWidth) => {
  const [file] = readStoredList(files);
  return file && picture(file, width);
};
/** A titled text as an entry of a list. Empty when there is no text. */
const titledEntry = (title: string, text: string | undefined) => text && html`<li><h3>${title}</h3><p>${text}</p></li>`;
const cards = (list: readonly Content[]) => html`<ul class="cards">${list}</ul>`;
const slideRow = (slides: readonly Content[]) =>
  html`<ul class="slides" tabindex="0" aria-label="Pictures">${slides.map(slide => html`<li>${slide}</li>`)}</ul>`;

/** The top of the page. The section "slider" has its headings, and each part of "slide" has a picture. */
function hero(view: View) {
  const { heading, subHeading } = textsOf(view, 'slider');
  const phone = firstPhone(textsOf(view, 'contact').phone);
  // The first slide lies behind the heading. The other slides are in a row below the heading.
  const [slide, ...others] = partsOf(view, 'slide').map(({ texts }, index) =>
    firstPicture(texts, index ? 'auto, 100vw' : '100vw'),
  );
  return html`<header class="hero${slide && ' pictured'}">${slide}<div><h1>${heading || nameOf(view)}</h1>
    ${subHeading && html`<p>${subHeading}</p>`}
    ${phone && html`<a class="button" href="${phoneAddress(phone)}">Call ${phone}</a>`}</div></header>
    ${unlessEmpty(others, slideRow)}`;
}
function about(view: View) {
  const aboutText = textsOf(view, 'about').text;
  return unlessEmpty([
    aboutText && html`<p class="lead">${aboutText}</p>`,
    unlessEmpty(
      [
        titledEntry('Our aim', textsOf(view, 'aim').text),
        titledEntry('Our mission', textsOf(view, 'mission').text),
        titledEntry('Our vision', textsOf(view, 'vision').text),
      ],
      cards,
    ),
  ]);
}
/** A message of the principal. It can be a picture alone. */
const message = ({ title, content, files }: Texts) =>
  unlessEmpty(
    [firstPicture({ files }, halfWidth), content && html`<div><h3>${title}</h3><p>${content}</p></div>`],
    contents => html`<article class="message">${contents}</article>`,
  );
const programme = ({ texts: { title, age, content, files } }: Part) =>
  content && html`<li><h3>${title}</h3><span class="tag">${age}</span><p>${content}</p>${firstPicture({ files })}</li>`;
function admission(view: View) {
  const { content, requirements, files } = textsOf(view, 'admission');
  const downloads = readStoredList(files).map(
    ({ id, name }) => html`<a class="button" href="/Upload/download/${id}">Download ${name}</a>`,
  );
  const texts = unlessEmpty(
    [titledEntry('How it works', content), titledEntry('What to bring', requirements)],
    list => html`<ul class="columns">${list}</ul>`,
  );
  return unlessEmpty([texts, ...downloads]);
}
/** The first page shows at most this many news, and as many videos. Other pages show all news and all videos. */
const mostShown = 6;
/** A link to the page with all news or all videos, if the first page has left some out. */
const linkToAll = (view: View, all: readonly unknown[], path: string, label: string) =>
  all.length > mostShown && html`<p class="more"><a href="${addressOf(view, path)}">${label}</a></p>`;
function videos(view: View) {
  const allVideos = websiteVideosOf(view.site);
  if (!allVideos.length) return undefined;
  return [videoCards(allVideos.slice(0, mostShown)), linkToAll(view, allVideos, '/videos', 'All videos')];
}
function news(view: View) {
  const calendarRows = comingEntries(view.site).map(
    ({ name, starts, ends }) => html`<li><b>${daysText(starts, ends)}</b>${name}</li>`,
  );
  const allNews = websiteNewsOf(view.site);
  return unlessEmpty([
    unlessEmpty(calendarRows, list => html`<ul class="days">${list}</ul>`),
    unlessEmpty(
      allNews.slice(0, mostShown).map(item => newsCard(view, item)),
      cards,
    ),
    linkToAll(view, allNews, '/news', 'All news'),
  ]);
}
const gallery = (view: View) =>
  unlessEmpty(
    partsOf(view, 'album').map(({ number, texts }) => {
      const { length } = readStoredList(texts.files);
      if (!length) return undefined;
      return html`<li><h3><a class="whole" href="${addressOf(view, `/album/${number}`)}">${texts.name}</a></h3>
          <small>${length === 1 ? '1 picture' : `${length} pictures`}</small>${firstPicture(texts)}</li>`;
    }),
    cards,
  );
/** The section "franchise" has only a picture. The texts about the franchise are the parts of "detail". */
const franchise = (view: View) =>
  unlessEmpty(
    partsOf(view, 'detail').map(
      ({ texts: { heading, content } }) => html`<li><h3>${heading}</h3><p>${content}</p></li>`,
    ),
    list =>
      html`<div class="message">${firstPicture(textsOf(view, 'franchise'), halfWidth)}<ul class="columns">${list}</ul></div>`,
  );

/** A section of the page, with a heading and a link in the menu. Without content, both are left out. */
interface Section {
  id: string;
  title: string;
  /** The section stands out by a background of its own. */
  tinted?: true;
  content(view: View): Content;
}
const sections: Section[] = [
  { id: 'about', title: 'About us', content: about },
  {
    id: 'why',
    title: 'Why us',
    tinted: true,
    content: view => unlessEmpty(['message1', 'message2'].map(name => message(textsOf(view, name)))),
  },
  {
    id: 'features',
    title: 'Our strengths',
    content: view =>
      unlessEmpty(
        partsOf(view, 'feature').map(({ texts }) => html`<li>${texts.text}</li>`),
        list => html`<ul class="features">${list}</ul>`,
      ),
  },
  {
    id: 'programmes',
    title: 'Programmes',
    content: view => unlessEmpty(partsOf(view, 'programme').map(programme), cards),
  },
  { id: 'admission', title: 'Admission', tinted: true, content: admission },
  { id: 'news', title: 'News', content: news },
  { id: 'videos', title: 'Videos', content: videos },
  { id: 'gallery', title: 'Gallery', content: gallery },
  { id: 'franchise', title: 'Franchise', tinted: true, content: franchise },
  {
    id: 'branches',
    title: 'Branches',
    content: view =>
      unlessEmpty(
        partsOf(view, 'branch').map(({ texts }) => html`<li><h3>${texts.name}</h3>${contactLines(texts)}</li>`),
        cards,
      ),
  },
];

export function firstPage(view: View) {
  const filledSections = sections.flatMap(({ id, title, tinted, content }) => {
    const markup = content(view);
    return markup ? [{ id, title, tinted, markup }] : [];
  });
  return pageOf(view, {
    description: textsOf(view, 'about').text,
    menu: [
      ...filledSections.map(({ id, title }) => [`#${id}`, title] as const),
      ...(contact(view) ? [['#contact', 'Contact'] as const] : []),
    ],
    main: html`<main id="main">${hero(view)}${filledSections.map(
      ({ id, title, tinted, markup }) =>
        html`<section id="${id}" class="${tinted && 'tinted'}"><h2>${title}</h2>${markup}</section>`,
    )}</main>`,
  });
}
