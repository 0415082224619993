/**
 * A box to type a search, and the test whether a name matches it.
 *
 *   searchBox('Classes', state.search, text => { state.search = text; })
 *   classes.filter(({ name }) => nameContains(name, state.search))
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { plainName, withoutTypography } from '../../contract/names.ts';
import { typed } from './typed.ts';

export const searchBox = (label: string, text: string, change: (text: string) => unknown, placeholder = label) =>
  html`<input class="input search" type="search" aria-label=${label} placeholder=${placeholder} .value=${live(text)}
    @input=${(event: Event) => change(typed(event))}>`;
/** Blanks around the typed text don't count: phones add one after every word that they suggest. */
export const nameContains = (name: string, text: string) =>
  withoutTypography(name).includes(withoutTypography(plainName(text)));
