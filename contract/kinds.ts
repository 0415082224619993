/**
 * Values that are no texts: what handlers and screens have of them, and what travels and is kept on devices.
 *
 * - `yes`: a boolean, "Y" or "N"; others name their letters, as `published:P/W` or `current:1/0`
 * - `number`
 * - `open-O|closed-C`: one of the words, by its letter; without one it travels as it is
 */
export type Flag = 'yes' | `${string}/${string}`;
type Word<W> = W extends `${infer Own}-${string}` ? Own : W;
export type Choice<K> = K extends `${infer One}|${infer Rest}` ? Word<One> | Choice<Rest> : Word<K>;
/** What a screen gets for a text and for a boolean; a handler may give what the database says. */
export interface Read {
  text: string;
  yes: boolean;
}
export interface Given {
  text: string | number;
  yes: boolean | number;
}
export type Valued<K, By extends Given = Read> = K extends `${infer One}?`
  ? Valued<One, By> | null
  : K extends Flag
    ? By['yes']
    : K extends 'number'
      ? number
      : Choice<K>;

interface Kind {
  toWire(value: unknown): string;
  /** Devices have kept replies with our words and booleans too: such a value stays as it is. */
  fromWire(value: unknown): unknown;
}
const kinds = new Map<string, Kind>([['number', { toWire: String, fromWire: Number }]]);
/** The letters that stand for yes and for no. */
export const lettersOf = (kind: string) => (kind === 'yes' ? 'Y/N' : kind).split('/') as [yes: string, no?: string];
function flagOf(kind: string): Kind {
  const [yes, no = ''] = lettersOf(kind);
  return { toWire: value => (value ? yes : no), fromWire: value => value === yes || value === true };
}
/** The words of a choice by their letters. */
export const wordsOf = (kind: string) =>
  new Map(
    kind.split('|').map(option => {
      const [word = '', letter = word] = option.split('-');
      return [letter, word];
    }),
  );
function choiceOf(kind: string): Kind {
  const words = wordsOf(kind);
  const letters = new Map([...words].map(([letter, word]) => [word, letter]));
  return {
    toWire: value => letters.get(String(value)) ?? String(value),
    fromWire: value => words.get(String(value)) ?? value,
  };
}
export function wireKind(name: string): Kind {
  let found = kinds.get(name);
  if (!found) {
    found = name.includes('|') ? choiceOf(name) : flagOf(name);
    kinds.set(name, found);
  }
  return found;
}
/** Tables keep the letters that travel: the word for one of them, and the letter of a word. */
export const wordOf = <K extends string>(kind: K, letter: string) => wireKind(kind).fromWire(letter) as Choice<K>;
export const letterOf = <K extends string>(kind: K, word: Choice<K>) => wireKind(kind).toWire(word);
