/** Looking for a name in a list that is here: `searchBox('Classes', state.search, text => (state.search = text))`. */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';

export const searchBox = (label: string, text: string, write: (text: string) => unknown, hint = label) =>
  html`<input class="input search" type="search" aria-label=${label} placeholder=${hint} .value=${live(text)}
    @input=${(event: Event) => write((event.target as HTMLInputElement).value)}>`;
export const bears = (name: string, text: string) => name.toLowerCase().includes(text.toLowerCase());
