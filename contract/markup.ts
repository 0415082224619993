/**
 * Texts of the module services travel as markup that shows them as they were typed, letter for letter: a reader that puts
 * one into a page runs nothing. What is to be read as markup is for whoever draws it.
 */

/** A text that reads like an escape already gets its "&" escaped, and only that. */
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

/** Texts of a value, changed wherever they stand; the caller's own lists and records stay as they are. */
function mapTexts(value: unknown, change: (text: string) => string): unknown {
  if (typeof value === 'string') return change(value);
  if (Array.isArray(value)) return value.map(item => mapTexts(item, change));
  if (value && Object.getPrototypeOf(value) === Object.prototype)
    return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, mapTexts(field, change)]));
  return value;
}

/** For the texts of calls on their way; some parts of the platform take them as they are. */
export const textsThatTravel = (asMarkup: boolean) => ({
  write: (value: unknown) => (asMarkup ? mapTexts(value, toMarkup) : value),
  read: (value: unknown) => (asMarkup ? mapTexts(value, fromMarkup) : value),
});
