/** What may be markup in messages, posts and notices. None of it runs anything or makes a reader's device call an address. */

const align = 'align valign';
/** The tags, and the attributes that they may have. */
const allowed = new Map(
  Object.entries({
    a: 'target href title',
    abbr: 'title',
    area: 'shape coords href alt',
    bdi: 'dir',
    bdo: 'dir',
    blockquote: 'cite',
    col: `${align} span width`,
    colgroup: `${align} span width`,
    del: 'datetime',
    ins: 'datetime',
    details: 'open',
    font: 'color size face',
    table: `width border ${align}`,
    tbody: align,
    tfoot: align,
    thead: align,
    td: `width rowspan colspan ${align}`,
    th: `width rowspan colspan ${align}`,
    tr: `rowspan ${align}`,
  }),
);
const plainTags =
  'address article aside b big br caption center cite code dd div dl dt em footer h1 h2 h3 h4 h5 h6 header hr i li ' +
  'mark nav ol p pre s section small span sub sup strong tt u ul';
for (const tag of plainTags.split(' ')) allowed.set(tag, '');

/** What can be a tag, or else a sign that looks like a part of one. */
const signs = /<(\/?)([a-z][a-z0-9]*)((?:\s+(?:[\w-]+\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'<>]+)|open|href))*)\s*\/?>|[<>]/gi;
const attributes = /([\w-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'<>]+)))?/g;
/** These have no end. */
const single = /^(br|hr|col|area)$/;
/** Addresses of the web, mail and phone. */
const isLive = /^(https?:|mailto:|tel:)/i;

const asText = (text: string) => text.replace(/</g, '&lt;').replace(/>/g, '&gt;');

/** A tag is made anew, of nothing but what it may have. */
function tagOf(name: string, text: string) {
  const known = allowed.get(name)!.split(' ');
  const written = Array.from(text.matchAll(attributes), ([, word = '', ...values]) => {
    const attribute = word.toLowerCase();
    if (!known.includes(attribute)) return '';
    const value = (values.find(Boolean) ?? '').trim();
    if (/^(href|cite)$/.test(attribute) && !isLive.test(value)) return '';
    return ` ${attribute}="${asText(value).replace(/"/g, '&quot;')}"`;
  });
  return `<${name}${written.join('')}>`;
}

/**
 * The markup of a text, safe to be drawn. A tag without its other half was meant to be read, as was every other "<":
 * "a<b and c>d" must not lose its middle.
 */
export function sanitise(text: string): string {
  const opened: { name: string; at: number }[] = [];
  /** Where each kind stands in it. */
  const places = new Map<string, number[]>();
  const meant = new Set<number>();
  for (const { 1: ends, 2: tag = '', index: at } of text.matchAll(signs)) {
    const name = tag.toLowerCase();
    if (!allowed.has(name)) continue;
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
  return text.replace(signs, (sign, ends: string, name: string, written: string, at: number) => {
    if (!meant.has(at)) return asText(sign);
    return ends ? `</${name.toLowerCase()}>` : tagOf(name.toLowerCase(), written);
  });
}

const signsOf: Record<string, string> = { lt: '<', gt: '>', quot: '"', amp: '&' };
/** The text alone, for where nothing is drawn: links tell where they lead. */
export const withoutTags = (text: string) =>
  sanitise(text.replace(/&/g, '&amp;'))
    .replace(/<a [^>]*?href="([^"]*)"[^>]*>(.*?)<\/a>/gs, (_, address: string, words: string) =>
      words === address ? address : `${words} (${address})`,
    )
    .replace(/<(br|\/(p|div|li|tr|h\d))>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(lt|gt|quot|amp);/g, (_, name: string) => signsOf[name]!);
