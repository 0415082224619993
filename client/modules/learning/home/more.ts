/** What is needed now and then. */
import { html } from 'lit-html';
import { icon } from '../../../kit/icons.ts';
import { shown } from '../entries.ts';

export const moreView = () =>
  html`<ul class="list">${shown('more').map(
    ({ label, open }) =>
      html`<li><button class="row" @click=${open}><span class="text"><b>${label}</b></span>${icon('next')}</button></li>`,
  )}</ul>`;
