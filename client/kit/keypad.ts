/**
 * Keys and texts to tap that write into a field of a form.
 *
 *   ${keypad(form, 'amount')}
 *   ${quickTexts(form, 'remark', ['Food', 'Travel'])}
 */
import { html } from 'lit-html';
import { icon } from './icons.ts';

interface Form<Name extends string> {
  values: Record<Name, string>;
  write(name: Name, value: string): void;
}

/** The keys stand in rows of three. The empty text leaves a gap, so that 0 stands in the middle. */
export const digitKeys = ['1', '2', '3', '4', '5', '6', '7', '8', '9', '', '0'] as const;
export const keyButtons = (labels: readonly string[], press: (key: string) => unknown) =>
  labels.map(label =>
    label ? html`<button type="button" @click=${() => press(label)}>${label}</button>` : html`<span></span>`,
  );

export const keypad = <Name extends string>({ values, write }: Form<Name>, name: NoInfer<Name>) => html`
  <div class="keypad" role="group" aria-label="Keypad">
    ${keyButtons(digitKeys, key => write(name, values[name] + key))}
    <button type="button" aria-label="Remove last" @click=${() => write(name, values[name].slice(0, -1))}>${icon('erase')}</button>
  </div>`;

/** Buttons with texts that people write often. A tap puts the text into the field. */
export const quickTexts = <Name extends string>(form: Form<Name>, name: NoInfer<Name>, texts: readonly string[]) =>
  html`<div class="choices quick-texts" role="group" aria-label="Texts">${texts.map(
    text => html`<button type="button" @click=${() => form.write(name, text)}>${text}</button>`,
  )}</div>`;
