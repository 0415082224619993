/**
 * Tabs, and switches that turn something on and off.
 *
 *   tabBar(['Earning', 'Expense'], state.tab, tab => load(tab))
 *   tabBar(days, state.day, day => load(day), shortDay)
 *   labelledSwitch('Active', row.active, () => switchActive(row))
 */
import { html } from 'lit-html';

export const tabBar = <Tab>(
  tabs: readonly Tab[],
  openTab: NoInfer<Tab>,
  choose: (tab: Tab) => unknown,
  labelOf = (tab: Tab) => String(tab),
) =>
  html`<div class="tabs" role="tablist">${tabs.map(
    tab =>
      html`<button role="tab" aria-selected=${tab === openTab} @click=${() => choose(tab)}>${labelOf(tab)}</button>`,
  )}</div>`;

/**
 * A switch with its label. `flip` saves the change; the switch moves once `on` has changed. `row` names the row for
 * screen readers.
 */
export const labelledSwitch = (label: string, on: boolean, flip: () => unknown, row = '') =>
  drawSwitch(label, row ? `${label}, ${row}` : label, on, flip);
/** A switch without a label, for a table whose column has a heading. `name` is for screen readers. */
export const switchButton = (name: string, on: boolean, flip: () => unknown) => drawSwitch('', name, on, flip);

const drawSwitch = (label: string, name: string, on: boolean, flip: () => unknown) =>
  html`<button class="switch" aria-pressed=${on} aria-label=${name} @click=${flip}><i></i>${label}</button>`;
