/** The markup that messages, posts and notices may have. None of it runs a script or loads anything from an address. */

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

/**
 * An attribute needs a value, because "a<b and c>" has no tag. Exceptions are "<details open>", and "<a href>", which
 * separately installed pages leave of a link whose address is not allowed.
 */
const attributeForm = /[\w-]+\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'<>]+)|open|href/.source;
/** Finds everything that has the form of a tag, and every "<" and ">" that belongs to no tag. */
const tagsAndBrackets = new RegExp(`<(/?)([a-z][a-z0-9]*)((?:\\s+(?:${attributeForm}))*)\\s*/?>|[<>]`, 'gi');
const attributePattern = /([\w-]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s"'<>]+)))?/g;
/** Tags without an end tag. */
const withoutEndTag = /^(br|hr|col|area)$/;
/** The addresses that a link may have: web, mail and phone. */
const allowedAddress = /^(https?:|mailto:|tel:)/i;

const escapeBrackets = (text: string) => text.replace(/</g, '&lt;').replace(/>/g, '&gt;');

/** Writes a start tag anew. Of the attributes in `text` it keeps those that are allowed. */
function startTag(name: string, text: string) {
  const allowedAttributes = allowed.get(name)!.split(' ');
  const written = Array.from(text.matchAll(attributePattern), ([, word = '', inQuotes, inApostrophes, unquoted]) => {
    const attribute = word.toLowerCase();
    if (!allowedAttributes.includes(attribute)) return '';
    const value = (inQuotes || inApostrophes || unquoted || '').trim();
    if (/^(href|cite)$/.test(attribute) && !allowedAddress.test(value)) return '';
    return ` ${attribute}="${escapeBrackets(value).replace(/"/g, '&quot;')}"`;
  });
  return `<${name}${written.join('')}>`;
}

/**
 * Finds the positions of the real tags in a text: start tags that have an end tag, their end tags, and tags that need
 * none, such as "<br>". In "<b>one <i>two</b>", the "<i>" is no real tag.
 */
function findRealTags(text: string) {
  const realTags = new Set<number>();
  /** The start tags before this point that have no end tag yet. */
  const opened: { name: string; position: number }[] = [];
  /** For each tag name, the indexes of its start tags in `opened`. Searching `opened` would be slow in a long text. */
  const openedByName = new Map<string, number[]>();
  for (const { 1: slash, 2: tag = '', index: position } of text.matchAll(tagsAndBrackets)) {
    const name = tag.toLowerCase();
    if (!allowed.has(name)) continue;
    if (withoutEndTag.test(name)) {
      realTags.add(position);
      continue;
    }
    const openedWithName = openedByName.get(name) ?? [];
    if (!slash) {
      openedByName.set(name, openedWithName);
      openedWithName.push(opened.length);
      opened.push({ name, position });
      continue;
    }
    const startIndex = openedWithName.at(-1);
    if (startIndex === undefined) continue;
    realTags.add(opened[startIndex]!.position).add(position);
    // Start tags between these two have no end tag, so they stay text.
    while (opened.length > startIndex) openedByName.get(opened.pop()!.name)!.pop();
  }
  return realTags;
}

/**
 * Turns a text into markup that is safe to draw. A start tag without an end tag is shown as text, like any other "<":
 * otherwise "a<b and c>d" would lose its middle.
 */
export function sanitise(text: string): string {
  const realTags = findRealTags(text);
  return text.replace(tagsAndBrackets, (sign, slash: string, name: string, attributes: string, position: number) => {
    if (!realTags.has(position)) return escapeBrackets(sign);
    return slash ? `</${name.toLowerCase()}>` : startTag(name.toLowerCase(), attributes);
  });
}

const escapes: Record<string, string> = { lt: '<', gt: '>', quot: '"', amp: '&' };
/**
 * The text without markup, as mails have it. A link becomes "Plan (https://example.org)". Each "&" is escaped first and
 * restored at the end, so an "&lt;" that somebody typed stays as it is.
 */
export const withoutTags = (text: string) =>
  sanitise(text.replace(/&/g, '&amp;'))
    .replace(/<a [^>]*?href="([^"]*)"[^>]*>(.*?)<\/a>/gs, (_, address: string, words: string) =>
      words === address ? address : `${words} (${address})`,
    )
    .replace(/<(br|\/(p|div|li|tr|h\d))>/g, '\n')
    .replace(/<[^>]*>/g, '')
    .replace(/&(lt|gt|quot|amp);/g, (_, name: string) => escapes[name]!);
