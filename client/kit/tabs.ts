/**
 * Tabs over what they show, and switches for what a row is or is not.
 *
 *   tabBar(['Earning', 'Expense'], state.tab, tab => load(tab))
 *   tabBar(days, state.day, day => load(day), shortDay)
 *   toggle('Active', row.active, () => switchActive(row))
 */
import { html } from 'lit-html';

export const tabBar = <Tab>(
  tabs: readonly Tab[],
  open: NoInfer<Tab>,
  choose: (tab: Tab) => unknown,
  labelOf = (tab: Tab) => String(tab),
) =>
  html`<div class="tabs" role="tablist">${tabs.map(
    tab => html`<button role="tab" aria-selected=${tab === open} @click=${() => choose(tab)}>${labelOf(tab)}</button>`,
  )}</div>`;

/** Shows what the server has: it changes when the save that `flip` makes has changed the row. */
export const labelledSwitch = (label: string, on: boolean, flip: () => unknown, of = '') =>
  switchButton(of ? `${label}, ${of}` : label, on, flip, label);
/** A switch in a table, whose column says what it switches. */
export const switchButton = (name: string, on: boolean, flip: () => unknown, label = '') =>
  html`<button class="switch" aria-pressed=${on} aria-label=${name} @click=${flip}><i></i>${label}</button>`;
