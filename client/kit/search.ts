/** Looking for a name in a list that is here: `searchBox('Classes', state.search, text => (state.search = text))`. */
import { html } from 'lit-html';

export const searchBox = (label: string, text: string, write: (text: string) => unknown) =>
  html`<input class="input search" type="search" aria-label=${label} placeholder=${label} .value=${text}
    @input=${(event: Event) => write((event.target as HTMLInputElement).value)}>`;
export const bears = (name: string, text: string) => name.toLowerCase().includes(text.toLowerCase());
