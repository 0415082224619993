/**
 * Texts in the modules' calls are escaped: a "<" travels as "&lt;", and the receiver turns it back into "<". If a page
 * puts a received text into its markup as it came, people still see what was typed, and no script in it runs.
 */

/**
 * typed      travels as
 * a < b      a &lt; b
 * A & B      A & B
 * &lt;       &amp;lt;
 * &amp;lt;   &amp;amp;lt;
 *
 * An "&" gets an "amp;" only where "lt;", "gt;" or more "amp;" and then one of these follow. Without it, a typed "&lt;"
 * would arrive as "<".
 */
export const toMarkup = (text: string) =>
  text
    .replace(/&(?=(amp;)*(lt|gt);)/g, '&amp;')
    .replace(/</g, '&lt;')
    .replace(/>/g, '&gt;');
export const fromMarkup = (markup: string) =>
  markup.includes('&')
    ? markup
        .replace(/&lt;/g, '<')
        .replace(/&gt;/g, '>')
        .replace(/&amp;(?=(amp;)*(lt|gt);)/g, '&')
    : markup;

/** A copy of the value in which every text is changed, also those within its lists and records. */
function mapTexts(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value);
  if (Array.isArray(value)) return value.map(item => mapTexts(item, change));
  if (value && Object.getPrototypeOf(value) === Object.prototype)
    return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, mapTexts(field, change)]));
  return value;
}

/**
 * Escapes the texts that calls send, and unescapes those that they receive. For calls of the shell and the website,
 * `asMarkup` is false, and the texts stay as they are.
 */
export const textsThatTravel = (asMarkup: boolean) => ({
  write: (value: unknown) => (asMarkup ? mapTexts(value, toMarkup) : value),
  read: (value: unknown) => (asMarkup ? mapTexts(value, fromMarkup) : value),
});
