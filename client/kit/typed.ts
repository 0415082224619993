/** The text or the tick of the field that an event comes from. */
import { latinDigits } from '../../contract/digits.ts';

export const typed = (event: Event) => (event.target as HTMLInputElement).value;
export const ticked = (event: Event) => (event.target as HTMLInputElement).checked;
/** The text of a field for numbers. Digits of another script, as "१२" from a Hindi keyboard, turn into "12" at once. */
export function typedNumber(event: Event) {
  const field = event.target as HTMLInputElement;
  const text = latinDigits(field.value);
  if (text !== field.value) {
    // Setting the value moves the cursor to the end.
    const cursor = field.selectionStart;
    field.value = text;
    field.setSelectionRange(cursor, cursor);
  }
  return text;
}
