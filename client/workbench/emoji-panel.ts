/**
 * A panel of emoji that takes the place of a phone's keyboard, and is as high. The field keeps the focus and its
 * cursor, because the panel only sets its `inputMode`, which hides the keyboard.
 *
 *   const emojiPanel = createEmojiPanel(() => document.querySelector('textarea')!);
 *   html`${emojiPanel.button()} ... ${emojiPanel.view()}`
 */
import { html } from 'lit-html';
import { storage } from '../device/storage.ts';
import { store } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { tabBar } from '../kit/tabs.ts';
import { emoji } from './emoji.ts';

type Field = HTMLTextAreaElement | HTMLInputElement;

/** The key under which the height of the device's keyboard is stored. */
const heightKey = 'kybrdheight';
/** Pixels. When the window shrinks by less, the browser has shown an address bar and no keyboard. */
const minKeyboardHeight = 120;
let fullHeight = window.innerHeight;
window.addEventListener('resize', () => {
  fullHeight = Math.max(fullHeight, window.innerHeight);
  const keyboardHeight = fullHeight - window.innerHeight;
  if (keyboardHeight > minKeyboardHeight) storage.writeText(heightKey, String(keyboardHeight));
});

/** Splits a text into the letters and emoji that people see. One emoji can be several characters. */
const segmenter = new Intl.Segmenter();
/** Replaces the selection, or the text between `from` and the cursor, as if the new text had been typed. */
function write(field: Field, text: string, from = field.selectionStart!) {
  field.setRangeText(text, from, field.selectionEnd!, 'end');
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
/** Erases the selected text, or the letter or emoji before the cursor. */
function erase(field: Field) {
  const { selectionStart: start, selectionEnd: end, value } = field;
  if (start !== end) return write(field, '');
  const lastLetter = [...segmenter.segment(value.slice(0, start!))].at(-1);
  write(field, '', lastLetter?.index ?? start!);
}

const picturesOf = (group: string) => emoji.find(({ name }) => name === group)!.pictures;

export function createEmojiPanel(field: () => Field) {
  const state = store({ open: false, group: emoji[0]!.name });
  /** Closes the panel. Returns false when it was not open. */
  function close() {
    if (!state.open) return false;
    state.open = false;
    field().inputMode = '';
    // A phone shows or hides its keyboard only when a field gets the focus.
    field().blur();
    return true;
  }
  function toggle() {
    const wasOpen = close();
    if (!wasOpen) {
      state.open = true;
      field().inputMode = 'none';
      field().blur();
    }
    field().focus();
  }
  window.addEventListener('pointerdown', ({ target }) => {
    const isInPanel = (target as Element).closest('.emoji, .emoji-button');
    if (!isInPanel) close();
  });
  /** Keeps the focus and the cursor in the field when somebody taps the panel. */
  const keepFocus = (event: Event) => event.preventDefault();
  return {
    close,
    button: () => html`<button type="button" class="tool emoji-button" aria-pressed=${state.open} aria-label="Emoji"
      @pointerdown=${keepFocus} @mousedown=${keepFocus} @click=${toggle}>${emoji[0]!.pictures[0]}</button>`,
    view: () =>
      state.open
        ? html`<div class="emoji" style="height:${storage.readText(heightKey) ?? 200}px"
          @pointerdown=${keepFocus} @mousedown=${keepFocus}>
          <header>${tabBar(
            emoji.map(({ name }) => name),
            state.group,
            name => {
              state.group = name;
            },
          )}<button type="button" class="tool" aria-label="Erase" @click=${() => erase(field())}>${icon('erase')}</button></header>
          <ul class=${state.group === 'Stickers' ? 'large' : ''}>${picturesOf(state.group).map(
            picture => html`<li><button type="button" @click=${() => write(field(), picture)}>${picture}</button></li>`,
          )}</ul></div>`
        : '',
  };
}
