/** The layers over the screens: overlays, Yes/No questions and the options of a row. */
import { html, type TemplateResult } from 'lit-html';
import { drawn } from './draw.ts';
import { icon } from './icons.ts';
import { afterViewChange, focusAgain } from './on-view.ts';
import { keepPlaces } from './sight.ts';
import { type Layer, layers, newKey } from './stack.ts';

/** Closes all layers. The caller then opens or closes something else, which also draws the page and moves the focus. */
export function closeLayers() {
  for (const layer of layers.splice(0)) layer.dismiss?.();
}
/** The element that had the focus before the first layer opened. It gets the focus back. */
let focusBelowLayers: Element | null = null;
/** Scrolls the screen to where it was before the first layer opened. */
let returnToPlaces = () => {};
/**
 * Opens a layer over all others, and returns the function that closes it. The first element with `data-focus` gets the
 * focus, or else the layer's panel.
 */
function openLayer(layer: Omit<Layer, 'key'>) {
  const opened = { ...layer, key: newKey() };
  if (!layers.length) {
    focusBelowLayers = document.activeElement;
    returnToPlaces = keepPlaces();
  }
  layers.push(opened);
  afterViewChange();
  void drawn().then(() => {
    const panel = document.querySelector<HTMLElement>('.layer:last-of-type .panel');
    // A form in the layer may have put the focus into its first field already.
    if (!panel?.contains(document.activeElement)) (panel?.querySelector<HTMLElement>('[data-focus]') ?? panel)?.focus();
  });
  return () => {
    const index = layers.indexOf(opened);
    const isClosedAlready = index < 0;
    if (isClosedAlready) return;
    layers.splice(index, 1);
    afterViewChange();
    if (layers.length) return;
    returnToPlaces();
    void focusAgain(focusBelowLayers);
  };
}

interface OverlayOptions extends Partial<Pick<Layer, 'kind' | 'ignoresTapsBeside'>> {
  /** Called when the person closes the overlay or something else opens, but not when the caller closes it. */
  onDismiss?(): void;
}
/** Opens an overlay in place of all other layers, and returns the function that closes it. */
export function showOverlay(
  label: string,
  view: () => TemplateResult,
  { kind = 'box', ignoresTapsBeside = false, onDismiss = () => {} }: OverlayOptions = {},
) {
  closeLayers();
  const close = openLayer({
    label,
    kind,
    view,
    ignoresTapsBeside,
    dismiss() {
      close();
      onDismiss();
    },
  });
  return close;
}

interface QuestionOptions {
  /** Stands over the question and says what it is about, as "Delete: Asha Rao". */
  about?: string;
  /** Yes does something that can't be undone. */
  danger?: boolean | undefined;
  /** Yes loses unsaved work, so No is the main button. */
  losesWork?: boolean;
  /** Once this promise resolves, the question closes by itself, as if the person had chosen No. */
  closesAfter?: Promise<unknown>;
}
/** Asks a Yes/No question, and returns whether the person chose Yes. */
export function showConfirm(
  question = 'Are you sure ?',
  { about = '', danger = false, losesWork = false, closesAfter }: QuestionOptions = {},
): Promise<boolean> {
  const red = danger || losesWork ? 'danger' : '';
  return new Promise(answer => {
    const answerWith = (yes: boolean) => {
      close();
      answer(yes);
    };
    const close = openLayer({
      label: about ? `${about}. ${question}` : question,
      kind: 'box',
      ignoresTapsBeside: true,
      dismiss: () => answerWith(false),
      view: () => html`${about ? html`<p class="of-what ${red}">${about}</p>` : ''}<p class="ask">${question}</p>
        <div class="answers"><button class="main ${losesWork ? '' : 'soft'}" data-focus @click=${() => answerWith(false)}>No</button>
          <button class="main ${losesWork ? 'soft' : ''} ${red}" @click=${() => answerWith(true)}>Yes</button></div>`,
    });
    void closesAfter?.then(() => answerWith(false));
  });
}
/** Asks "Are you sure ?": `askSure('Terminate: Asha Rao', { danger: true })`. */
export const askSure = (about: string, { danger }: Pick<QuestionOptions, 'danger'> = {}) =>
  showConfirm(undefined, { about, danger });

export interface MenuItem {
  label: string;
  run(): unknown;
  /** A question that is asked before the item runs. */
  confirm?: string;
  /** The item does something that can't be undone, so it is red. */
  danger?: boolean;
}
/** Opens the options of a row, under its name. The caller passes false or undefined for options that don't apply. */
export function showMenu(items: readonly (MenuItem | false | undefined)[], name = '') {
  closeLayers();
  async function choose(item: MenuItem) {
    close();
    const about = name && `${item.label}: ${name}`;
    if (!item.confirm || (await showConfirm(item.confirm, { about, danger: item.danger }))) await item.run();
  }
  const row = (item: MenuItem) => html`<li><button class=${item.danger ? 'danger' : ''} data-focus
    @click=${() => choose(item)}>${item.label}</button></li>`;
  const close = openLayer({
    label: name || 'Options',
    kind: 'sheet',
    dismiss: () => close(),
    view: () => html`${name ? html`<h2 class="options-of">${name}</h2>` : ''}<ul class="options">
      ${items.map(item => (item ? row(item) : ''))}
      <li><button class="cancel" @click=${() => close()}>Cancel</button></li></ul>`,
  });
}

/** The button of a row or card that opens its options. */
export const optionsButton = (name: string, open: () => unknown) =>
  html`<button class="tool" aria-label="Options, ${name}" @click=${open}>${icon('more')}</button>`;
