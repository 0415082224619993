/** The back button. It works while the page waits for an answer, and takes the next tap sooner than other buttons. */
import { html } from 'lit-html';
import { icon } from './icons.ts';

/** `takesFocus`: the button has the focus when its layer opens. */
export const backButton = (goBack: () => unknown, takesFocus = false) =>
  html`<button type="button" class="back" aria-label="Back" ?data-focus=${takesFocus} @click=${goBack}>${icon('back')}</button>`;
export const isBack = (element: Element | null) => !!element?.matches('.back');
