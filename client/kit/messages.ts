/**
 * The short messages that pages show. Our own code shows a text by its name: `say(texts.updated)`. The server answers
 * with a number, which can mean different things on different pages: `say(reply.code)` finds the text for this page.
 */
import { commonCodes } from '../../contract/codes.ts';
import { tell } from '../frame/shell.ts';
import { settings } from './settings.ts';

/**
 * `codes` has the server's number for each name, and every text needs such a name. Returns the `texts` by their names,
 * and `byCode` by these numbers.
 */
export function textTable<Code extends string, Name extends Code>(
  codes: Record<Code, number>,
  texts: Record<Name, string>,
) {
  const byCode: Record<number, string> = {};
  for (const name of Object.keys(texts) as Name[]) byCode[codes[name]] = texts[name];
  return { texts, byCode };
}

// The texts stay as people know them, even where a word is misspelt.
const common = textTable(commonCodes, {
  tooShort: 'Minimum allowed length - ',
  tooLong: 'Maximum allowed lentgh - ',
  onlyLetters: 'Only alphabets allowed',
  onlyDigits: 'Only numbers allowed ',
  onlyLettersAndDigits: 'Only numbers and alphabets allowed',
  noMobile: 'Invalid contact number',
  noPhone: 'Invalid phone number',
  noPostcode: 'Invalid pin code',
  noMail: 'Invalid email id',
  noWebAddress: 'Invalid URL',
  onlyPast: 'Only past date allowed',
  onlyToday: 'Only current date allowed',
  onlyFuture: 'Only future date allowed',
  notPast: 'Only current and future date allowed',
  atLeast: 'Must be greater or equal to ',
  moreThan: 'Must be greater than ',
  mustContain: 'Must contain ',
  otherPassword: 'Confirm password mismatch',
  noDateFormat: 'Only DD/MM/YYYY format allowed',
  noDate: 'Invalid date',
  chooseOne: 'At least one must be selected',
  empty: 'Can not be empty',
  nothingChanged: 'No modifications to save in the current form',
  nothingOpen: 'No editable form selected',
  submitted: 'Submitted Successfully',
  updated: 'Updated Successfully',
  created: 'Created Successfully',
  deleted: 'Deleted Successfully',
  notAllowed: 'You are not authorised to perform this action',
  notValid: 'validation failed',
  changedMeanwhile: 'Somebody else has changed this meanwhile. Read the new text, then save again.',
  serverFailed: 'Server side exception occured',
});
/** Texts that every page shares. */
export const texts = {
  ...common.texts,
  emptyDate: 'Please enter a date',
  added: 'Added Successfully',
  saved: 'Saved Successfully',
  fileLost: 'A file was lost before it was sent. Please add it again.',
} as const;

/** The text for one of the server's numbers. */
export const message = (code: number) =>
  settings.textsByCode[code] ?? common.byCode[code] ?? `Something went wrong (${code}). Please try again.`;

/**
 * Shows a text, or the text for a number of the server, in the shell's toast. Without a `kind` it counts as a
 * failure, unless it ends in "Successfully". The shell's function is called `showError`, but shows good news too.
 */
export function say(what: string | number, kind?: 'good' | 'note' | 'empty' | 'bad') {
  const text = typeof what === 'number' ? message(what) : what;
  tell('showError', text, kind ?? (text.endsWith('Successfully') ? 'good' : 'bad'));
}
