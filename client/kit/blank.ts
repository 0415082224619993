/** Draws grey outlines in place of rows that are still loading. */
import { html } from 'lit-html';

export const blankRows = (label: string, count = 4) =>
  html`<ul class="list" role="status" aria-label=${label}>${Array.from(
    { length: count },
    () => html`<li class="blank"><i></i><i></i></li>`,
  )}</ul>`;
