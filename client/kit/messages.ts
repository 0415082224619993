/**
 * What pages say. Our own code says texts by name, `say(texts.updated)`; a code is an answer of the server, and can mean
 * another thing on another page.
 */
import { tell } from '../frame/shell.ts';
import { settings } from './settings.ts';

type Table = Record<string, readonly [code: number, text: string]>;
/** A table of names, codes and texts: the texts by name, and as the server's codes find them. */
export function textTable<const T extends Table>(table: T) {
  const all = Object.entries(table);
  return {
    texts: Object.fromEntries(all.map(([name, [, text]]) => [name, text])) as { [Name in keyof T]: T[Name][1] },
    codes: Object.fromEntries(all.map(([, entry]) => entry)) as Record<number, string>,
  };
}

const common = textTable({
  tooShort: [1, 'Minimum allowed length - '],
  tooLong: [2, 'Maximum allowed lentgh - '],
  onlyLetters: [3, 'Only alphabets allowed'],
  onlyDigits: [4, 'Only numbers allowed '],
  onlyLettersAndDigits: [5, 'Only numbers and alphabets allowed'],
  noMobile: [6, 'Invalid contact number'],
  noPhone: [7, 'Invalid phone number'],
  noPin: [8, 'Invalid pin code'],
  noMail: [9, 'Invalid email id'],
  noAddress: [10, 'Invalid URL'],
  onlyPast: [11, 'Only past date allowed'],
  onlyToday: [12, 'Only current date allowed'],
  onlyFuture: [13, 'Only future date allowed'],
  notPast: [14, 'Only current and future date allowed'],
  atLeast: [15, 'Must be greater or equal to '],
  moreThan: [16, 'Must be greater than '],
  mustContain: [17, 'Must contain '],
  otherPassword: [18, 'Confirm password mismatch'],
  noDateFormat: [19, 'Only DD/MM/YYYY format allowed'],
  noDate: [20, 'Invalid date'],
  chooseOne: [21, 'At least one must be selected'],
  empty: [22, 'Can not be empty'],
  nothingChanged: [23, 'No modifications to save in the current form'],
  nothingOpen: [24, 'No editable form selected'],
  submitted: [100, 'Submitted Successfully'],
  updated: [101, 'Updated Successfully'],
  created: [102, 'Created Successfully'],
  deleted: [103, 'Deleted Successfully'],
  notAllowed: [1001, 'You are not authorised to perform this action'],
  notValid: [1002, 'validation failed'],
  changedMeanwhile: [1005, 'Somebody else has changed this meanwhile. Read the new text, then save again.'],
  serverFailed: [5001, 'Server side exception occured'],
});
/** Those that every page shares. */
export const texts = {
  ...common.texts,
  emptyDate: 'Please enter a date',
  added: 'Added Successfully',
  saved: 'Saved Successfully',
} as const;

export const message = (code: number) =>
  settings.messages[code] ?? common.codes[code] ?? `Something went wrong (${code}). Please try again.`;

/** Shows a text, or that of the server's code, in the shell's toast: as a failure unless it tells of a success. */
export function say(what: string | number, kind?: 'good' | 'note' | 'bad') {
  const text = typeof what === 'number' ? message(what) : what;
  tell('showError', text, kind ?? (text.endsWith('Successfully') ? 'good' : 'bad'));
}
