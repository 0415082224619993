/**
 * Field rules: type, allowed characters, required classes, minimum and maximum length, joined by "_"; "X" checks
 * nothing, as in "O_X_X_1_50". The first part that fails gives the one message.
 */
import { convertMM, isToday, isValidDate, isValidDateFormat } from './dates.ts';
import { texts } from './messages.ts';

const types: Record<string, { pattern: RegExp; text: string; emptyFails?: true }> = {
  E: { pattern: /^\b[A-Z0-9._%-]+@[A-Z0-9.-]+\.[A-Z]{2,4}\b$/i, text: texts.noMail },
  M: { pattern: /^([0-9]{10,11})$/, text: texts.noMobile },
  L: { pattern: /^\d{3,6}[- ]?\d{5,8}$/, text: texts.noPhone },
  P: { pattern: /^[0-9]{6}$/, text: texts.noPin },
  U: {
    pattern: /(\b(https?|ftp|file):\/\/[-A-Z0-9+&@#/%?=~_|!:,.;]*[-A-Z0-9+&@#/%=~_|])/i,
    text: texts.noAddress,
  },
  W: {
    pattern: /^(?=.*\d)(?=.*[a-z])(?=.*[A-Z]).{8,16}$/,
    text: '8 to 16 characters with a digit, a small and a capital letter',
  },
  I: { pattern: /^([0-1]?\d|2[0-3]):([0-5]?\d)$/, text: 'Only a time such as 09:30 allowed', emptyFails: true },
  G: { pattern: /-?[0-9]+[.]{0,1}[0-9]*/, text: 'Invalid coordinates', emptyFails: true },
  B: { pattern: /^(A|B|AB|O)[+-]$/, text: 'Only a blood group such as AB+ allowed', emptyFails: true },
};
/** Which side of today a date may be on: before, today, after. */
const dates: Record<string, { sides: number[]; text: string }> = {
  H: { sides: [-1], text: texts.onlyPast },
  T: { sides: [0], text: texts.onlyToday },
  F: { sides: [1], text: texts.onlyFuture },
  C: { sides: [0, 1], text: texts.notPast },
  A: { sides: [-1, 0, 1], text: texts.noDate },
};
const allowed: Record<string, { pattern: RegExp; text: string }> = {
  A1: { pattern: /^[a-z0-9]+( [a-z0-9]+)*$/i, text: texts.onlyLettersAndDigits },
  '1.': { pattern: /^[0-9]+(\.[0-9]{1,2})?$/, text: 'Only numbers with up to two decimals allowed' },
  A: { pattern: /^[a-z]+( [a-z]+)*$/i, text: texts.onlyLetters },
  '1': { pattern: /^[0-9]*$/, text: texts.onlyDigits },
};
const classes: [string, RegExp, string][] = [
  ['1', /\d/, 'Digit'],
  ['a', /[a-z]/, 'Lowercase-Letter'],
  ['A', /[A-Z]/, 'Uppercase-Letter'],
  ['@', /[#?!@$%^&*-]/, 'Special-Symbol'],
];

function checkDate(value: string, type: string) {
  const date = value.length === 11 ? convertMM(value) : value;
  if (!isValidDateFormat(date)) return texts.noDateFormat;
  if (!isValidDate(date)) return texts.noDate;
  const { sides, text } = dates[type]!;
  return sides.includes(isToday(date)) ? undefined : text;
}
function checkMust(value: string, part: string) {
  const wanted = classes.filter(([letter]) => part.includes(letter));
  if (!value || !wanted.length) return undefined;
  if (value.split('\n').some(line => wanted.every(([, pattern]) => pattern.test(line)))) return undefined;
  const names = wanted.map(([, , name]) => name);
  const last = names.pop();
  return `${texts.mustContain}One ${names.length ? `${names.join(', ')} and ` : ''}${last}`;
}

/** The message for a value that breaks its rule, or nothing. */
export function checkRule(value: string, rule: string): string | undefined {
  if (!rule) return undefined;
  const [type = 'X', letters = 'X', must = 'X', minimum = 'X', maximum = 'X'] = rule.split('_');
  if (minimum !== 'X') {
    // Blanks alone are no content, though they stay as they were typed.
    if (minimum === '1' && !value.trim()) return texts.empty;
    if (value.length < Number.parseInt(minimum, 10)) return texts.tooShort + minimum;
  }
  if (maximum !== 'X' && value.length > Number.parseInt(maximum, 10)) return texts.tooLong + maximum;
  if (type in dates) {
    const wrong = checkDate(value, type);
    if (wrong) return wrong;
  }
  const kind = types[type];
  if (kind && (value || kind.emptyFails) && !kind.pattern.test(value)) return kind.text;
  const set = allowed[letters];
  if (set && value && !set.pattern.test(value)) return set.text;
  return must === 'X' ? undefined : checkMust(value, must);
}
