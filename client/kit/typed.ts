/** The text or the tick of the field that an event comes from. */
import { noChange } from 'lit-html';
import { Directive, directive, type PropertyPart } from 'lit-html/directive.js';
import { live } from 'lit-html/directives/live.js';
import { latinDigits } from '../../contract/digits.ts';

export const typed = (event: Event) => (event.target as HTMLInputElement).value;
export const ticked = (event: Event) => (event.target as HTMLInputElement).checked;

/** The field in which a keyboard is composing digits of another script. */
let composingField: EventTarget | null = null;
/** Once the keyboard has composed a character, the listeners of its field read the text again. */
function repeatInput({ target }: Event) {
  composingField = null;
  target!.dispatchEvent(new Event('input', { bubbles: true }));
}
/**
 * Makes the `input` listener of a field for numbers. Digits of another script, as "१२" from a Hindi keyboard, turn into
 * "12" before `use` gets the text.
 */
export const numberTyped = (use: (text: string, field: HTMLInputElement) => unknown) => (event: Event) => {
  const field = event.target as HTMLInputElement;
  const text = latinDigits(field.value);
  if (text !== field.value) {
    // Some keyboards compose digits as they do words. If the text changed meanwhile, they would write the digits twice.
    if ((event as InputEvent).isComposing) {
      composingField = field;
      return field.addEventListener('compositionend', repeatInput, { once: true });
    }
    // Setting the value moves the cursor to the end.
    const cursor = field.selectionStart;
    field.value = text;
    field.setSelectionRange(cursor, cursor);
  }
  return use(text, field);
};
/** Like `live`, but leaves the digits that a keyboard is composing in their field: drawing the old value would lose them. */
export const liveText = directive(
  class extends Directive {
    render(value: string): unknown {
      return live(value);
    }
    override update({ element }: PropertyPart, [value]: [string]) {
      return element === composingField ? noChange : this.render(value);
    }
  },
);
