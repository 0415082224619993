/** The beginning of a text, with at most `length` characters. An emoji that has no room for both of its halves is left out. */
export const beginningOf = (text: string, length: number) => text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
