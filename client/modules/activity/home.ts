/** The home of an institute: dashboard tiles, then the tabs of the account's role. */
import { html } from 'lit-html';
import { store } from '../../kit/draw.ts';
import type { Screen } from '../../kit/screens.ts';
import { dashboardView } from './dashboard.ts';
import { profile } from './profile.ts';

const tabs = profile.tabs.filter(tab => tab.shown ?? true);
const state = store({ tab: tabs[0]! });

export const home: Screen = {
  title: 'ERP',
  view: () => html`
    ${dashboardView()}
    <div class="tabs" role="tablist">${tabs.map(
      tab =>
        html`<button role="tab" aria-selected=${tab === state.tab} @click=${() => {
          state.tab = tab;
        }}>${tab.label}</button>`,
    )}</div>
    <div class="tab" role="tabpanel" aria-label=${state.tab.label}>${state.tab.view()}</div>`,
};
