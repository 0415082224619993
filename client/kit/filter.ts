/**
 * Choices over a list that leave some of its rows; "All" shows every row.
 *
 *   html`<div class="narrows">${filter('Class', classes, state.class, key => (state.class = key))}</div>`
 */
import { html } from 'lit-html';
import { icon } from './icons.ts';

/** `options` are the names by key. */
export const filter = (
  label: string,
  options: ReadonlyMap<string, string>,
  chosen: string,
  choose: (key: string) => unknown,
) =>
  html`<label><small>${label}</small><span class="select"><select aria-label=${label}
    @change=${(event: Event) => choose((event.target as HTMLSelectElement).value)}>
    <option value="" .selected=${!chosen}>All</option>
    ${[...options].map(([key, name]) => html`<option value=${key} .selected=${key === chosen}>${name}</option>`)}
  </select>${icon('down')}</span></label>`;
