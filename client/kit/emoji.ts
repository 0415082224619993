/**
 * Removes the marks that old posts have in their text: "~i|i0|~" stands for a line break, other numbers for emoji
 * pictures that the app no longer has. Any other text in a mark stays. A mark without its "|~" ends where the next mark
 * or the text ends.
 */
export const withoutMarks = (text: string) =>
  text.replace(/~i\|i(.*?)(\|~|(?=~i\|i)|$)/gs, (_, mark: string) => {
    if (mark === '0') return '\n';
    return /^\d/.test(mark) ? '' : mark;
  });
