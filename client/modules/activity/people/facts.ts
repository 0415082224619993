/** What is known of somebody, name by name. */
import { html } from 'lit-html';

export const facts = (all: Record<string, string | null | undefined>) =>
  html`<dl class="facts">${Object.entries(all).map(
    ([name, value]) => html`<div><dt>${name}</dt><dd>${value || '–'}</dd></div>`,
  )}</dl>`;
