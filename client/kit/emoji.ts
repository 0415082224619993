/** Older posts hold marks for line breaks and for emoji pictures, which no page has any more. */
export const withoutMarks = (text: string) =>
  text.replace(/~i\|i(.*?)(\|~|(?=~i\|i)|$)/gs, (_, mark: string) =>
    mark === '0' ? '\n' : /^\d/.test(mark) ? '' : mark,
  );
