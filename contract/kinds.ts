/**
 * Kinds of values that aren't texts. Handlers and screens work with booleans, numbers and words; the wire and devices
 * have letters for them. The tables of `services/` name the kind behind the value's name, as in `website:yes`:
 *
 * - `yes`: a boolean that travels as "Y" or "N". Other letters are named: `published:P/W`, `current:1/0`.
 * - `number`
 * - `open-O|closed-C`: one of these words, which travels as its letter. A word without a letter travels as it is.
 */
export type BooleanKind = 'yes' | `${string}/${string}`;
type WithoutLetter<W> = W extends `${infer Word}-${string}` ? Word : W;
/** The words of a kind: 'open-O|closed-C' -> 'open' | 'closed'. */
export type WordOf<Kind> = Kind extends `${infer One}|${infer Rest}`
  ? WithoutLetter<One> | WordOf<Rest>
  : WithoutLetter<Kind>;
/** The types that a screen receives for a text and for a boolean. */
export interface ScreenTypes {
  text: string;
  yes: boolean;
}
/** The types that a handler may return. SQL gives numbers for ids and for booleans. */
export interface HandlerTypes {
  text: string | number;
  yes: boolean | number;
}
/** The type of a value of kind Kind. A kind that ends in "?" may be null. */
export type ValueOf<Kind, Types extends HandlerTypes = ScreenTypes> = Kind extends `${infer One}?`
  ? ValueOf<One, Types> | null
  : Kind extends BooleanKind
    ? Types['yes']
    : Kind extends 'number'
      ? number
      : WordOf<Kind>;

interface Conversion {
  toWire(value: unknown): string;
  /** Leaves booleans and words as they are, because replies that devices have kept contain them. */
  fromWire(value: unknown): unknown;
}
/** The conversions that were used so far, by kind. `conversionOf` adds the others. */
const conversions = new Map<string, Conversion>([['number', { toWire: String, fromWire: Number }]]);
/** The letters of a boolean: "P/W" -> ["P", "W"]. */
export const booleanLetters = (kind: string) => (kind === 'yes' ? 'Y/N' : kind).split('/') as [yes: string, no: string];
function booleanConversion(kind: string): Conversion {
  const [yes, no] = booleanLetters(kind);
  return { toWire: value => (value ? yes : no), fromWire: value => value === yes || value === true };
}
/** "open-O|closed-C" -> a map from "O" to "open" and from "C" to "closed". */
export const wordsByLetter = (kind: string) =>
  new Map(
    kind.split('|').map(option => {
      const [word = '', letter = word] = option.split('-');
      return [letter, word];
    }),
  );
function wordConversion(kind: string): Conversion {
  const words = wordsByLetter(kind);
  const letters = new Map([...words].map(([letter, word]) => [word, letter]));
  return {
    toWire: value => letters.get(String(value)) ?? String(value),
    fromWire: value => words.get(String(value)) ?? value,
  };
}
/** How values of a kind travel. `kind` has no "?" here, because the callers handle null themselves. */
export function conversionOf(kind: string): Conversion {
  let conversion = conversions.get(kind);
  if (!conversion) {
    conversion = kind.includes('|') ? wordConversion(kind) : booleanConversion(kind);
    conversions.set(kind, conversion);
  }
  return conversion;
}
/** Tables of the database keep the letters that travel. `wordOf` translates a letter into its word, `letterOf` back. */
export const wordOf = <Kind extends string>(kind: Kind, letter: string) =>
  conversionOf(kind).fromWire(letter) as WordOf<Kind>;
export const letterOf = <Kind extends string>(kind: Kind, word: WordOf<Kind>) => conversionOf(kind).toWire(word);
