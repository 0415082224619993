/** Looking for a name in a list that is here: `searchBox('Classes', state.search, text => (state.search = text))`. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { typed } from './typed.ts';

export const searchBox = (label: string, text: string, write: (text: string) => unknown, hint = label) =>
  html`<input class="input search" type="search" aria-label=${label} placeholder=${hint} .value=${live(text)}
    @input=${(event: Event) => write(typed(event))}>`;
/** Phones put a blank behind every word that they propose. */
export const nameContains = (name: string, text: string) => name.toLowerCase().includes(text.trim().toLowerCase());
