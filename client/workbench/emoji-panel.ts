/**
 * Pictures to tap in the place of the keyboard. The field keeps its focus and its caret: it only asks for no keyboard
 * meanwhile, and the panel is as high as that was.
 *
 *   const pictures = createEmojiPanel(() => document.querySelector('textarea')!);
 *   html`${pictures.button()} ... ${pictures.view()}`
 */
import { html } from 'lit-html';
import { storage } from '../device/storage.ts';
import { store } from '../kit/draw.ts';
import { icon } from '../kit/icons.ts';
import { tabBar } from '../kit/tabs.ts';
import { emoji } from './emoji.ts';

type Field = HTMLTextAreaElement | HTMLInputElement;

/** Under this name the device keeps the height of its keyboard. */
const heightKey = 'kybrdheight';
/** Pixels. Whatever else a browser shows and hides at the edge of a window is lower than any keyboard. */
const lowestKeyboard = 120;
let tallest = window.innerHeight;
window.addEventListener('resize', () => {
  tallest = Math.max(tallest, window.innerHeight);
  if (tallest - window.innerHeight > lowestKeyboard) storage.set(heightKey, String(tallest - window.innerHeight));
});

const signs = new Intl.Segmenter();
/** Writes at the caret, as if it had been typed. */
function write(field: Field, text: string, from = field.selectionStart!) {
  field.setRangeText(text, from, field.selectionEnd!, 'end');
  field.dispatchEvent(new Event('input', { bubbles: true }));
}
/** Erases the picture or letter before the caret, or what is selected. A picture can be made of several signs. */
function erase(field: Field) {
  const { selectionStart: start, selectionEnd: end, value } = field;
  const last = start === end ? ([...signs.segment(value.slice(0, start!))].at(-1)?.index ?? start!) : start!;
  write(field, '', last);
}

export function createEmojiPanel(field: () => Field) {
  const state = store({ open: false, group: emoji[0]!.name });
  /** Answers false when the panel was not open. */
  function close() {
    if (!state.open) return false;
    state.open = false;
    field().inputMode = '';
    // A phone shows or hides its keyboard only when a field gets the focus.
    field().blur();
    return true;
  }
  function toggle() {
    if (!close()) {
      state.open = true;
      field().inputMode = 'none';
      field().blur();
    }
    field().focus();
  }
  window.addEventListener(
    'pointerdown',
    ({ target }) => (target as Element).closest('.emoji, .emoji-button') || close(),
  );
  /** Without this a tap would take the focus from the field, and the caret with it. */
  const hold = (event: Event) => event.preventDefault();
  return {
    close,
    button: () => html`<button type="button" class="tool emoji-button" aria-pressed=${state.open} aria-label="Emoji"
      @pointerdown=${hold} @mousedown=${hold} @click=${toggle}>${emoji[0]!.pictures[0]}</button>`,
    view: () =>
      state.open
        ? html`<div class="emoji" style="height:${storage.get(heightKey) ?? 200}px" @pointerdown=${hold} @mousedown=${hold}>
          <header>${tabBar(
            emoji.map(({ name }) => name),
            state.group,
            name => {
              state.group = name;
            },
          )}<button type="button" class="tool" aria-label="Erase" @click=${() => erase(field())}>${icon('erase')}</button></header>
          <ul class=${state.group === 'Stickers' ? 'large' : ''}>${emoji
            .find(({ name }) => name === state.group)!
            .pictures.map(
              picture =>
                html`<li><button type="button" @click=${() => write(field(), picture)}>${picture}</button></li>`,
            )}</ul></div>`
        : '',
  };
}
