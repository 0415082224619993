/**
 * Removes the marks that old posts have in their text. "~i|i0|~" stands for a line break. Other numbers stand for emoji
 * pictures, which the app no longer has: such a mark is removed with everything in it. Of marks with words, the words
 * stay. A mark without its "|~" ends where the next mark or the text ends.
 */
export const withoutMarks = (text: string) =>
  text.replace(/~i\|i(.*?)(\|~|(?=~i\|i)|$)/gs, (_, mark: string) => {
    if (mark === '0') return '\n';
    return /^\d/.test(mark) ? '' : mark;
  });
