/** Older posts hold marks: 0 for a line break, other numbers for emoji pictures, which no page has any more. */
export const withoutMarks = (text: string) =>
  text.replace(/~i\|i(.*?)(\|~|(?=~i\|i)|$)/gs, (_, mark: string) => {
    if (mark === '0') return '\n';
    return /^\d/.test(mark) ? '' : mark;
  });
