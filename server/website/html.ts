/** Pages as text. Whatever is put into a template is text there, unless it is a template itself. */
import { webAddress } from '../../contract/addresses.ts';

class Markup {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
  }
}
export type Content = Markup | string | number | undefined | false | readonly Content[];

const write = (content: Content): string => {
  if (content instanceof Markup) return content.text;
  if (Array.isArray(content)) return content.map(write).join('');
  return content === undefined || content === false
    ? ''
    : String(content).replace(/[&<>"']/g, sign => `&#${sign.charCodeAt(0)};`);
};
/** Our own text, as it stands. */
export const raw = (text: string) => new Markup(text);
export const html = (strings: TemplateStringsArray, ...contents: Content[]) =>
  new Markup(String.raw({ raw: strings }, ...contents.map(write)));

/** Contents, with what goes around them; nothing where all of them are empty. */
export function unlessEmpty(contents: readonly Content[], around = (filled: readonly Content[]): Content => filled) {
  const filled = contents.filter(Boolean);
  return filled.length ? around(filled) : undefined;
}

export const mailAddress = (text = '') =>
  /^[^\s@:?&]+@[^\s@:?&]+$/.test(text.trim()) ? `mailto:${text.trim()}` : undefined;
export const phoneAddress = (text = '') =>
  /^\+?[\d\s()-]{3,20}$/.test(text.trim()) ? `tel:${text.replace(/[^\d+]/g, '')}` : undefined;
/** A link, or the text alone where the address is none. */
export const link = (address: string | undefined, text: Content) =>
  address ? html`<a href="${address}">${text}</a>` : html`${text}`;
/** People write several numbers into one field; each can be dialled. */
const between = /(\s*[,;]\s*|\s+\/\s+)/;
export const firstPhone = (text = '') => text.split(between).find(phoneAddress);
export const phoneLinks = (text = '') => text.split(between).map(part => link(phoneAddress(part), part));
/** Addresses within a text can be followed; the sign that ends its sentence is none of theirs. */
export const withLinks = (text: string) =>
  text
    .split(/(https?:\/\/[^\s<>"]*[^\s<>".,;:!?)'])/i)
    .map((part, at) => (at % 2 ? link(webAddress(part), part) : part));
