/** A list of labels and values, such as "DOB" with a date. A dash stands for a value that is missing. */
import { html } from 'lit-html';

export const facts = (values: Record<string, string | null | undefined>) =>
  html`<dl class="facts">${Object.entries(values).map(
    ([label, value]) => html`<div><dt>${label}</dt><dd>${value || '–'}</dd></div>`,
  )}</dl>`;
