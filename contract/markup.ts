/**
 * Safe markup: the form in which texts of the module services travel. Only tags of the whitelist stay tags; the rest
 * is text with its "<" and ">" escaped. None of them makes a reader's device call an address. `toMarkup` and
 * `fromMarkup` give back every text that is not markup.
 */
import { FilterXSS, type IWhiteList } from 'xss';

const align = ['align', 'valign'];
const whiteList: IWhiteList = {
  a: ['target', 'href', 'title'],
  abbr: ['title'],
  area: ['shape', 'coords', 'href', 'alt'],
  bdi: ['dir'],
  bdo: ['dir'],
  blockquote: ['cite'],
  col: [...align, 'span', 'width'],
  colgroup: [...align, 'span', 'width'],
  del: ['datetime'],
  ins: ['datetime'],
  details: ['open'],
  font: ['color', 'size', 'face'],
  table: ['width', 'border', ...align],
  tbody: align,
  tfoot: align,
  thead: align,
  td: ['width', 'rowspan', 'colspan', ...align],
  th: ['width', 'rowspan', 'colspan', ...align],
  tr: ['rowspan', ...align],
};
const plainTags =
  'address article aside b big br caption center cite code dd div dl dt em footer h1 h2 h3 h4 h5 h6 header hr i li ' +
  'mark nav ol p pre s section small span sub sup strong tt u ul';
for (const tag of plainTags.split(' ')) whiteList[tag] = [];

const filter = new FilterXSS({ whiteList, css: false });

/** A "<" that begins no tag is text: "a<b and c>d" must not lose its middle. */
const notATag = /<(?!!--)(?!\/?[a-z][a-z0-9]*(\s+([\w-]+\s*=\s*("[^"]*"|'[^']*'|[^\s"'<>]+)|open|href))*\s*\/?>)/gi;

/** What is missing, false, 0 or empty becomes the empty text. */
export function sanitise(value: unknown): string {
  const text = value ? String(value) : '';
  return /[<>]/.test(text) ? filter.process(text.replace(notATag, '&lt;')) : text;
}

/** A text that reads like an escape already gets its "&" escaped, and only that. */
export const toMarkup = (text: string) => sanitise(text.replace(/&(?=(amp;)*(lt|gt);)/g, '&amp;'));
export const fromMarkup = (markup: string) =>
  markup.includes('&')
    ? markup
        .replace(/&lt;/g, '<')
        .replace(/&gt;/g, '>')
        .replace(/&amp;(?=(amp;)*(lt|gt);)/g, '&')
    : markup;
