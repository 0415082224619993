/** Texts by code: those that every page shares, and the page's own over them. */
import { tell } from '../frame/shell.ts';
import { settings } from './settings.ts';

const common: Record<number, string> = {
  1: 'Minimum allowed length - ',
  2: 'Maximum allowed lentgh - ',
  3: 'Only alphabets allowed',
  4: 'Only numbers allowed ',
  5: 'Only numbers and alphabets allowed',
  6: 'Invalid contact number',
  7: 'Invalid phone number',
  8: 'Invalid pin code',
  9: 'Invalid email id',
  10: 'Invalid URL',
  11: 'Only past date allowed',
  12: 'Only current date allowed',
  13: 'Only future date allowed',
  14: 'Only current and future date allowed',
  15: 'Must be greater or equal to ',
  16: 'Must be greater than ',
  17: 'Must contain ',
  18: 'Confirm password mismatch',
  19: 'Only DD/MM/YYYY format allowed',
  20: 'Invalid date',
  21: 'At least one must be selected',
  22: 'Can not be empty',
  23: 'No modifications to save in the current form',
  24: 'No editable form selected',
  100: 'Submitted Successfully',
  101: 'Updated Successfully',
  102: 'Created Successfully',
  103: 'Deleted Successfully',
  1001: 'You are not authorised to perform this action',
  1002: 'validation failed',
  5001: 'Server side exception occured',
};

export const message = (code: number) =>
  settings.messages[code] ?? common[code] ?? `Something went wrong (${code}). Please try again.`;

/** Shows a text, or the text of a code, in the shell's toast: as a failure unless it is told to be something else. */
export const say = (text: string | number, kind: 'good' | 'note' | 'bad' = isDone(text) ? 'good' : 'bad') =>
  tell('showError', typeof text === 'number' ? message(text) : text, kind);
/** The codes of what went well */
const isDone = (text: string | number) => typeof text === 'number' && text >= 100 && text < 104;
