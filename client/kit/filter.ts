/**
 * A select over a list, to show only some of its rows. "All" shows every row.
 *
 *   html`<div class="narrows">${filterSelect('Class', classes, state.class, key => (state.class = key))}</div>`
 */
import { html } from 'lit-html';
import { select } from './select.ts';

/** Options for a filter that goes by names. Several classes or subjects can have the same name, which is offered once. */
export const namesToFilter = (names: readonly string[]) => new Map(names.map(name => [name, name]));
/** `options` has the name of each option by its key. */
export const filterSelect = (
  label: string,
  options: ReadonlyMap<string, string>,
  chosen: string,
  choose: (key: string) => unknown,
) =>
  html`<label><small>${label}</small>${select({
    label,
    options: [...options].map(([value, label]) => ({ value, label })),
    chosen,
    choose,
    emptyLabel: 'All',
  })}</label>`;
