/** Finds web addresses, also those without "https://", and mail addresses in a text. The app and websites show them. */

const webPattern = String.raw`(?<![\p{L}\p{N}])https?://[\p{L}\p{N}][^\s<>"]*`;
/** Each part of an address has a maximum length: otherwise a long text without blanks would take seconds. */
const mailPattern = String.raw`[\p{L}\p{N}_][\p{L}\p{N}_.%+-]{0,63}@(?:[a-z\d-]{1,63}\.){1,5}[a-z]{2,20}`;
const hostPattern = String.raw`(?:[\p{L}\p{N}][\p{L}\p{M}\p{N}-]{0,62}\.){1,5}\p{L}{2,20}(?![\p{L}\p{N}])(?::\d{1,5})?`;
/** A web address without "https://", as "example.com/a". */
const barePattern = String.raw`${hostPattern}(?:[/?#][^\s<>"]*)?`;
/** Mail addresses and addresses without "https://" don't begin in the middle of a word. */
const anyAddress = new RegExp(
  String.raw`${webPattern}|(?<![\p{L}\p{N}@/])(?:(?<mail>${mailPattern})|(?<bare>${barePattern}))`,
  'giu',
);

/** Removes what ends a sentence, as a full stop, and a closing bracket that was opened before the address. */
function withoutEnd(word: string) {
  // How many more ")" than "(" the word has.
  let unopenedBrackets = word.split(')').length - word.split('(').length;
  let end = word.length;
  for (; end > 0; end--) {
    const lastLetter = word[end - 1]!;
    if (lastLetter === ')' && unopenedBrackets > 0) unopenedBrackets--;
    else if (!/[.,:;!?'’”…*\]}]/.test(lastLetter)) break;
  }
  return word.slice(0, end);
}

export interface Link {
  /** The index of the link in the text. */
  at: number;
  /** The link as it stands in the text. */
  typed: string;
  /** The full address, which begins with "https://" or "mailto:". */
  address: string;
  /** Typed without "https://": it may be no address at all, as "notes.txt". */
  isBare: boolean;
}
export const linksIn = (text: string): Link[] =>
  Array.from(text.matchAll(anyAddress), match => {
    const typed = withoutEnd(match[0]);
    const isBare = !!match.groups?.bare;
    let scheme = '';
    if (isBare) scheme = 'https://';
    if (match.groups?.mail) scheme = 'mailto:';
    return { at: match.index, typed, address: scheme + typed, isBare };
  });

/**
 * Texts have many words with just a dot between them, as "at ten.Bring a pen". So an address without "https://" becomes
 * a link only with one of these endings.
 */
const linkEndings = new Set(
  (
    'com in net org youtube co biz live app info xyz online club site io travel us aisa asia me website store space ' +
    'world shop work tech one gl'
  ).split(' '),
);
/** The ending of the host: "org" for "https://example.org/notes.pdf". */
const hostEnding = (address: string) => address.split('/')[2]!.split('.').at(-1)!;
/** What follows the last dot, up to a "/" or "-": "org" for "example.org/notes", "pdf" for "example.org/notes.pdf". */
const lastEnding = (typed: string) => typed.split('.').at(-1)!.split(/[/-]/)[0]!;
/**
 * The addresses in a text that people can tap. "example.org/notes" always becomes a link, "example.org/notes.pdf" only
 * with `linksFiles`.
 */
export const linksToTap = (text: string, { linksFiles = true } = {}) =>
  linksIn(text).filter(
    ({ typed, address, isBare }) => !isBare || linkEndings.has(linksFiles ? hostEnding(address) : lastEnding(typed)),
  );
