/** The pad of digits, with a line for a number or boxes for a code. Keys of a real keyboard do the same. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { phoneNumber } from '../../contract/phones.ts';
import { icon } from '../kit/icons.ts';
import { digitKeys, keyButtons } from '../kit/keypad.ts';
import { typed } from '../kit/typed.ts';

interface Pad {
  label: string;
  value: string;
  length: number;
  /** For a mobile number; anything else is a code. */
  prefix?: string;
  hidden?: boolean;
  /** The code that was sent last: it stays on view, and the next digit begins another. */
  sent?: string;
  change(value: string): void;
}

/** For buttons below a field: without it the field would lose its cursor with every tap. */
export const keepCursor = (event: Event) => event.preventDefault();

export function keypad({ label, value, length, prefix, hidden, sent, change }: Pad) {
  /** A code has a box for each digit; more than four don't fit. */
  const hasBoxes = length <= 4;
  const write = (text: string) => {
    const entered = value === sent && text.length > length ? text.replace(value, '') : text;
    change((prefix ? phoneNumber(entered) : entered).replace(/\D/g, '').slice(0, length));
  };
  const shown = (digit = '') => (hidden && digit ? '•' : digit);
  return html`
    <div class="entry ${hasBoxes ? 'boxes' : 'line'}">
      ${prefix ? html`<span class="prefix">${prefix}</span>` : ''}
      <label>
        ${
          hasBoxes
            ? Array.from(
                { length },
                (_, at) => html`
                <span class="box ${at === value.length ? 'next' : ''}" aria-hidden="true">${shown(value[at])}</span>`,
              )
            : ''
        }
        <input aria-label=${label} inputmode="none" autocomplete=${prefix ? 'tel-national' : 'one-time-code'} autofocus
          .value=${live(value)} @input=${(event: Event) => write(typed(event))}>
      </label>
      <button type="button" class="erase" aria-label="Backspace" @pointerdown=${keepCursor}
        @click=${() => change(value.slice(0, -1))}>${icon('erase')}</button>
    </div>
    <div class="pad" @pointerdown=${keepCursor}>${keyButtons(digitKeys, key => write(value + key))}</div>`;
}
