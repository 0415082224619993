/** Finds the addresses in a text: of the web, also without "https://", and of mail. */

const web = String.raw`(?<![\p{L}\p{N}])https?://[\p{L}\p{N}][^\s<>"]*`;
/** Names have a length, so that no text takes long. */
const mail = String.raw`[\p{L}\p{N}_][\p{L}\p{N}_.%+-]{0,63}@(?:[a-z\d-]{1,63}\.){1,5}[a-z]{2,20}`;
const host = String.raw`(?:[\p{L}\p{N}][\p{L}\p{M}\p{N}-]{0,62}\.){1,5}\p{L}{2,20}(?![\p{L}\p{N}])(?::\d{1,5})?`;
const bare = String.raw`${host}(?:[/?#][^\s<>"]*)?`;
/** The latter two don't begin in the middle of something else. */
const addresses = new RegExp(String.raw`${web}|(?<![\p{L}\p{N}@/])(?:(${mail})|(${bare}))`, 'giu');

/** What ends a sentence is no part of an address, nor is a bracket that was opened before it. */
function withoutEnd(word: string) {
  let unopened = word.split(')').length - word.split('(').length;
  let end = word.length;
  while (/[.,:;!?'’”…*\]}]/.test(word[end - 1]!) || (word[end - 1] === ')' && unopened-- > 0)) end--;
  return word.slice(0, end);
}

export interface Link {
  /** Where it stands in the text, and how it was typed there. */
  at: number;
  typed: string;
  address: string;
  /** Without "https://": it may be none, as "notes.txt". */
  isBare: boolean;
}
export const linksIn = (text: string): Link[] =>
  Array.from(text.matchAll(addresses), ({ 0: word, 1: mail, 2: bare, index: at }) => {
    const typed = withoutEnd(word);
    const scheme = (mail && 'mailto:') || (bare && 'https://') || '';
    return { at, typed, address: scheme + typed, isBare: !!bare };
  });
