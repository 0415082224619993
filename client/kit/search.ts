/** Searches a loaded list by name: `searchBox('Classes', state.search, text => (state.search = text))`. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { typed } from './typed.ts';

export const searchBox = (label: string, text: string, write: (text: string) => unknown, hint = label) =>
  html`<input class="input search" type="search" aria-label=${label} placeholder=${hint} .value=${live(text)}
    @input=${(event: Event) => write(typed(event))}>`;
/** Blanks around the typed text don't count: phones add one after every word that they suggest. */
export const nameContains = (name: string, text: string) => name.toLowerCase().includes(text.trim().toLowerCase());
