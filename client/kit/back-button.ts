/** The way back: it works under the cover of a page that waits, and again sooner than other buttons. */
import { html } from 'lit-html';
import { icon } from './icons.ts';

export const backButton = (goBack: () => unknown, isFirst = false) =>
  html`<button type="button" class="back" aria-label="Back" ?data-first=${isFirst} @click=${goBack}>${icon('back')}</button>`;
export const isBack = (element: Element | null) => !!element?.matches('.back');
