/** A keypad with the field for a mobile number or a code. A real keyboard works too. */
import { html } from 'lit-html';
import { phoneNumber } from '../../contract/phones.ts';
import { icon } from '../kit/icons.ts';
import { digitKeys, keyButtons } from '../kit/keypad.ts';
import { liveText, numberTyped } from '../kit/typed.ts';

interface Pad {
  label: string;
  value: string;
  length: number;
  /** The country code before a mobile number: "+91". A field without a prefix is for a code. */
  prefix?: string;
  /** Shows a dot in place of each digit. */
  hidesDigits?: boolean;
  /** The code that was sent last. It stays in the field until the next digit begins a new code. */
  lastSentCode?: string;
  onChange(value: string): void;
}

/** Handles `pointerdown` on a button near a field: otherwise a tap would take the cursor out of the field. */
export const keepCursor = (event: Event) => event.preventDefault();

export function keypad({ label, value, length, prefix, hidesDigits, lastSentCode, onChange }: Pad) {
  /** A code has a box for each digit. More than four boxes don't fit on a phone. */
  const hasBoxes = length <= 4;
  const write = (text: string) => {
    // The first digit after a code that was sent begins a new code. `text` then has the old code and this digit.
    const beginsNewCode = value === lastSentCode && text.length > length;
    const entered = beginsNewCode ? text.replace(value, '') : text;
    // A mobile number that was pasted may begin with the country code.
    const digits = prefix ? phoneNumber(entered) : entered;
    onChange(digits.replace(/\D/g, '').slice(0, length));
  };
  const shown = (digit = '') => (hidesDigits && digit ? '•' : digit);
  const boxes = () =>
    Array.from(
      { length },
      (_, index) => html`
        <span class="box ${index === value.length ? 'next' : ''}" aria-hidden="true">${shown(value[index])}</span>`,
    );
  return html`
    <div class="entry ${hasBoxes ? 'boxes' : 'line'}">
      ${prefix ? html`<span class="prefix">${prefix}</span>` : ''}
      <label>
        ${hasBoxes ? boxes() : ''}
        <input aria-label=${label} inputmode="none" autocomplete=${prefix ? 'tel-national' : 'one-time-code'} autofocus
          .value=${liveText(value)} @input=${numberTyped(write)}>
      </label>
      <button type="button" class="erase" aria-label="Backspace" @pointerdown=${keepCursor}
        @click=${() => onChange(value.slice(0, -1))}>${icon('erase')}</button>
    </div>
    <div class="pad" @pointerdown=${keepCursor}>${keyButtons(digitKeys, key => write(value + key))}</div>`;
}
