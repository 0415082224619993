/**
 * Values that are no texts: what handlers and screens have of them, and what travels and is kept on devices.
 *
 * - `yes`: a boolean, "Y" or "N"; `bit`: the same, "1" or "0"
 * - `number`
 * - `open-O|closed-C`: one of the words, by its letter; without one it travels as it is
 */
type Word<W> = W extends `${infer Own}-${string}` ? Own : W;
export type Choice<K> = K extends `${infer One}|${infer Rest}` ? Word<One> | Choice<Rest> : Word<K>;
/** `Yes` is what stands for a boolean: to handlers a database says 1 or 0. */
export type Valued<K, Yes = boolean> = K extends 'yes' | 'bit' ? Yes : K extends 'number' ? number : Choice<K>;

interface Kind {
  toWire(value: unknown): string;
  /** What an earlier version kept is read as well: a value that is read already stays as it is. */
  fromWire(value: unknown): unknown;
}
const flag = (yes: string, no: string): Kind => ({
  toWire: value => (value ? yes : no),
  fromWire: value => value === yes || value === true,
});
const kinds = new Map<string, Kind>([
  ['yes', flag('Y', 'N')],
  ['bit', flag('1', '0')],
  ['number', { toWire: String, fromWire: Number }],
]);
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
export function kindOf(name: string): Kind {
  let found = kinds.get(name);
  if (!found) {
    found = choiceOf(name);
    kinds.set(name, found);
  }
  return found;
}
