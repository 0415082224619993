/** The first screen: what waits, and the way to the subjects. */
import { html, type TemplateResult } from 'lit-html';
import { isStudent } from '../../../frame/session.ts';
import { store } from '../../../kit/draw.ts';
import type { Screen } from '../../../kit/screens.ts';
import { loadMissing } from '../courses/subjects.ts';
import { type CounterEntry, shown } from '../entries.ts';
import { createTabs } from '../tabs.ts';
import { loadStats, stats } from './stats.ts';

const tabs = createTabs('home');
const extra = store({ search: undefined as (() => TemplateResult) | undefined });
function search() {
  if (!extra.search) void import('./search.ts').then(({ searchView }) => (extra.search = searchView));
  return extra.search?.();
}

const counter = ({ label, figures, open }: CounterEntry) => html`<li><button @click=${open}>
  <b>${label}</b>${(stats.reply ? figures(stats.reply) : ['Loading...']).map(text => html`<span>${text}</span>`)}
</button></li>`;
const counters = () => {
  const entries = shown('counter');
  return entries.length ? html`<ul class="figures" aria-label="Figures">${entries.map(counter)}</ul>` : '';
};

export const home: Screen = {
  title: 'LMS',
  look: 'home',
  corner: () => ({ label: 'Refresh', icon: 'refresh', run: startHome }),
  view: () => html`${counters()}${isStudent && window.OVConfig.learnSearch ? search() : ''}${tabs.view(undefined)}`,
};
export async function startHome() {
  await Promise.all([tabs.load(), shown('counter').length && loadStats()]);
  // The figures are asked for until they come: a list that failed beside them can come now too.
  await loadMissing();
}
