/** Checks the value of a field by its rule. Of several faults, the first one gives the message. */
import { isMail, webAddress } from '../../contract/addresses.ts';
import { isName } from '../../contract/names.ts';
import type { Rule } from '../../contract/rules.ts';
import { isToday as compareWithToday, isValidDate, isValidDateFormat, convertMM as toTypedDate } from './dates.ts';
import { texts } from './messages.ts';

/**
 * For each format of a rule: the pattern of right values, and the message for wrong ones. An empty value is right
 * unless the format has `emptyFails`.
 */
const textFormats: Record<string, { pattern: { test(text: string): boolean }; text: string; emptyFails?: true }> = {
  lettersAndDigits: { pattern: /^[a-z0-9]+( [a-z0-9]+)*$/i, text: texts.onlyLettersAndDigits },
  money: { pattern: /^[0-9]+(\.[0-9]{1,2})?$/, text: 'Only numbers with up to two decimals allowed' },
  name: { pattern: { test: isName }, text: texts.onlyLetters },
  digits: { pattern: /^[0-9]*$/, text: texts.onlyDigits },
  mail: { pattern: { test: text => isMail(text, 254) }, text: texts.noMail },
  mobile: { pattern: /^([0-9]{10,11})$/, text: texts.noMobile },
  phone: { pattern: /^\d{3,6}[- ]?\d{5,8}$/, text: texts.noPhone },
  postcode: { pattern: /^[0-9]{6}$/, text: texts.noPostcode },
  webPage: { pattern: { test: text => !!webAddress(text) }, text: texts.noWebAddress },
  password: {
    pattern: /^(?=.*\d)(?=.*[a-z])(?=.*[A-Z]).{8,16}$/,
    text: '8 to 16 characters with a digit, a small and a capital letter',
  },
  time: { pattern: /^([0-1]?\d|2[0-3]):([0-5]?\d)$/, text: 'Only a time such as 09:30 allowed', emptyFails: true },
  // Any text with a digit is accepted, such as "17.38 N".
  coordinates: { pattern: /[0-9]/, text: 'Invalid coordinates', emptyFails: true },
  bloodGroup: { pattern: /^(A|B|AB|O)[+-]$/, text: 'Only a blood group such as AB+ allowed', emptyFails: true },
};
/**
 * The days that each format of a date allows: -1 stands for days before today, 0 for today, 1 for later days. An empty
 * value is always wrong.
 */
const dateFormats: Record<string, { allowed: number[]; text: string }> = {
  past: { allowed: [-1], text: texts.onlyPast },
  today: { allowed: [0], text: texts.onlyToday },
  future: { allowed: [1], text: texts.onlyFuture },
  notPast: { allowed: [0, 1], text: texts.notPast },
  day: { allowed: [-1, 0, 1], text: texts.noDate },
};
/** The characters that `mustContain` of a rule can ask for, each by one letter. */
const characterClasses: [letter: string, RegExp, name: string][] = [
  ['1', /\d/, 'Digit'],
  ['a', /[a-z]/, 'Lowercase-Letter'],
  ['A', /[A-Z]/, 'Uppercase-Letter'],
  ['@', /[#?!@$%^&*-]/, 'Special-Symbol'],
];

function checkDate(value: string, format: string) {
  // A date may be given as screens show it, "17-Apr-2018", which always has 11 characters. The checks need it as people
  // type it, "17/04/2018".
  const date = value.length === 11 ? toTypedDate(value) : value;
  if (!isValidDateFormat(date)) return texts.noDateFormat;
  if (!isValidDate(date)) return texts.noDate;
  const { allowed, text } = dateFormats[format]!;
  return allowed.includes(compareWithToday(date)) ? undefined : text;
}
/** With the `mustContain` "1A", one line of the value must have both a digit and a capital letter. */
function checkCharacters(value: string, mustContain: string) {
  const wanted = characterClasses.filter(([letter]) => mustContain.includes(letter));
  if (!value || !wanted.length) return undefined;
  if (value.split('\n').some(line => wanted.every(([, pattern]) => pattern.test(line)))) return undefined;
  const names = wanted.map(([, , name]) => name);
  const last = names.pop();
  return `${texts.mustContain}One ${names.length ? `${names.join(', ')} and ` : ''}${last}`;
}

/** The message for a value that breaks the rule; undefined when the value is right. */
export function checkRule(value: string, rule: Rule | undefined): string | undefined {
  if (!rule) return undefined;
  const { format = '', minLength, maxLength = Infinity, mustContain } = rule;
  // A value of blanks alone counts as empty.
  if (minLength === 1 && !value.trim()) return texts.empty;
  if (value.length < minLength) return texts.tooShort + minLength;
  if (value.length > maxLength) return texts.tooLong + maxLength;
  const dateProblem = format in dateFormats ? checkDate(value, format) : undefined;
  if (dateProblem) return dateProblem;
  const textFormat = textFormats[format];
  const isChecked = value || textFormat?.emptyFails;
  if (textFormat && isChecked && !textFormat.pattern.test(value)) return textFormat.text;
  return mustContain && checkCharacters(value, mustContain);
}
