/** Templates for the websites' pages. Values are escaped, unless they are templates themselves. */
import { withoutInvisibleMarks } from '../../contract/addresses.ts';
import { linksToTap } from '../../contract/links.ts';

/** A piece of a page that is already HTML, so it isn't escaped again. */
class Markup {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
  }
}
export type Content = Markup | string | number | undefined | false | readonly Content[];

const markupOf = (content: Content): string => {
  if (content instanceof Markup) return content.text;
  if (Array.isArray(content)) return content.map(markupOf).join('');
  if (content === undefined || content === false) return '';
  return String(content).replace(/[&<>"']/g, sign => `&#${sign.charCodeAt(0)};`);
};
/** Puts a text into a page without escaping it. Only for texts that are written in the code. */
export const raw = (text: string) => new Markup(text);
/** The tag for templates: html`<p>${text}</p>`. `String.raw` joins the template's pieces and values. */
export const html = (strings: TemplateStringsArray, ...contents: Content[]) =>
  new Markup(String.raw({ raw: strings }, ...contents.map(markupOf)));

/** Puts the contents that aren't empty into the markup that `wrap` returns. Undefined when all of them are empty. */
export function unlessEmpty(contents: readonly Content[], wrap = (filled: readonly Content[]): Content => filled) {
  const filled = contents.filter(Boolean);
  return filled.length ? wrap(filled) : undefined;
}

/** The address of a link that writes a mail. Undefined when the text isn't a mail address. */
export function mailAddress(typed = '') {
  const text = withoutInvisibleMarks(typed);
  return /^[^\s@:?&]+@[^\s@:?&]+$/.test(text) ? `mailto:${text}` : undefined;
}
/**
 * The address of a link that dials a number. Undefined when the text isn't a phone number. Word processors turn the
 * hyphens of a number into dashes.
 */
export const phoneAddress = (text = '') =>
  /^\+?[\d\s()\p{Pd}]{3,20}$/u.test(withoutInvisibleMarks(text)) ? `tel:${text.replace(/[^\d+]/g, '')}` : undefined;
/** The text as a link, or without one when the address is undefined. */
export const link = (address: string | undefined, text: Content) =>
  address ? html`<a href="${address}">${text}</a>` : html`${text}`;
/**
 * Separates the numbers where people write several into one field: "040 555 1234 / 98765 43210". The outer brackets make
 * `split` return the separators too, so that `phoneLinks` shows them between the links.
 */
const numberSeparator = /(\s*[,;]\s*|\s+\/\s+)/;
export const firstPhone = (text = '') => text.split(numberSeparator).find(phoneAddress);
export const phoneLinks = (text = '') => text.split(numberSeparator).map(part => link(phoneAddress(part), part));
/** Turns the web and mail addresses within a text into links, as the app does. */
export function withLinks(text: string): Content {
  const contents: Content[] = [];
  let end = 0;
  for (const { at, typed, address } of linksToTap(text)) {
    contents.push(text.slice(end, at), link(address, typed));
    end = at + typed.length;
  }
  return [...contents, text.slice(end)];
}
