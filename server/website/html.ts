/** Templates for the websites' pages. Values are escaped, unless they are templates themselves. */
import { webAddress } from '../../contract/addresses.ts';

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
export const mailAddress = (text = '') =>
  /^[^\s@:?&]+@[^\s@:?&]+$/.test(text.trim()) ? `mailto:${text.trim()}` : undefined;
/** The address of a link that dials a number. Undefined when the text isn't a phone number. */
export const phoneAddress = (text = '') =>
  /^\+?[\d\s()-]{3,20}$/.test(text.trim()) ? `tel:${text.replace(/[^\d+]/g, '')}` : undefined;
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
/** Turns web addresses within a text into links. A full stop or bracket behind an address is not a part of it. */
export const withLinks = (text: string) =>
  text
    .split(/(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)'])/i)
    // `split` puts the addresses at the odd indexes.
    .map((part, index) => (index % 2 ? link(webAddress(part), part) : part));
