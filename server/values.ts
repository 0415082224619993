/** Turns the texts of a call into values, by the kinds that the method tables name, as "day:day" or "amount:paise". */
import { isDay } from '../contract/dates.ts';
import { booleanLetters, wordsByLetter } from '../contract/kinds.ts';
import { paise } from '../contract/money.ts';
import { isPayMode } from '../contract/payment-modes.ts';
import { readName } from './domain/names.ts';

/**
 * Reads a boolean that is sent as one of two letters, as "Y" and "N". An empty text stands for false, any other text
 * gives undefined.
 */
function readFlag(text: string, [yes, no]: [string, string]) {
  if (text === yes) return true;
  return text === no || !text ? false : undefined;
}
const readers: Record<string, (text: string) => unknown> = {
  day: text => (isDay(text) ? text : undefined),
  time: text => (/^([01]\d|2[0-3]):[0-5]\d$/.test(text) ? text : undefined),
  // An amount of 0 is refused.
  paise: text => paise(text) || undefined,
  // An amount of 0 is allowed.
  sum: text => paise(text),
  mode: text => (isPayMode(text) ? text : undefined),
};
/** The value, or undefined when the text is not one that the app's pages send. */
export function readValue(kind: string, text: string): unknown {
  // One of several words, as "open-O|closed-C".
  if (kind.includes('|')) return wordsByLetter(kind).get(text);
  const isBoolean = kind === 'yes' || kind.includes('/');
  if (isBoolean) return readFlag(text, booleanLetters(kind));
  // A text with its greatest length, as "words50" for a name or "text500".
  const [, shape, longest] = /^(words|text)(\d+)$/.exec(kind) ?? [];
  if (shape === 'words') return readName(text, Number(longest));
  if (shape === 'text') return text.trim().length <= Number(longest) ? text.trim() : undefined;
  return readers[kind]!(text);
}
