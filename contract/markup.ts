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
