/** What may be markup in messages, posts and notices. None of it runs anything or makes a reader's device call an address. */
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

/** What can be a tag; these have no end. */
const tags = /<(\/?)([a-z][a-z0-9]*)(?:\s+(?:[\w-]+\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'<>]+)|open|href))*\s*\/?>/gi;
const single = /^(br|hr|col|area)$/;

/**
 * The markup of a text, safe to be drawn. A tag without its other half was meant to be read, as was every other "<":
 * "a<b and c>d" must not lose its middle.
 */
export function sanitise(text: string): string {
  const opened: { name: string; at: number }[] = [];
  /** Where each kind stands in it. */
  const places = new Map<string, number[]>();
  const meant = new Set<number>();
  for (const { 1: ends, 2: tag = '', index: at } of text.matchAll(tags)) {
    const name = tag.toLowerCase();
    if (single.test(name)) meant.add(at);
    else if (!ends) {
      if (!places.has(name)) places.set(name, []);
      places.get(name)!.push(opened.push({ name, at }) - 1);
    } else {
      const half = places.get(name)?.at(-1);
      if (half === undefined) continue;
      meant.add(opened[half]!.at).add(at);
      // What was opened since and has no end was no tag.
      while (opened.length > half) places.get(opened.pop()!.name)!.pop();
    }
  }
  return filter.process(text.replace(/</g, (sign, at) => (meant.has(at) ? sign : '&lt;')));
}
