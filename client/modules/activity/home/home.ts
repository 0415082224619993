/** The home of an institute: counters, quick-add buttons, dashboard tiles, and the tabs of the account's role. */
import { html, type TemplateResult } from 'lit-html';
import { account, isSchool, isStudent, nameAndClass } from '../../../frame/session.ts';
import { amount, shortAmount } from '../../../kit/amounts.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { byMenu } from '../../../kit/menu.ts';
import { room } from '../../../kit/room.ts';
import { type Screen, titleOf } from '../../../kit/screens.ts';
import type { MenuEntry } from '../../../kit/side-menu.ts';
import { dashboardView, refreshDashboard } from '../dashboard/dashboard.ts';
import { refreshDrive } from '../drive/open-folder.ts';
import { type CounterEntry, shown, type TabEntry } from '../entries.ts';
import { refreshFeed, showKind } from '../feed/feed.ts';
import { institute, loadInstitute } from '../institute.ts';
import { guide } from './guide.ts';
import { chooseSession } from './sessions.ts';

const state = store({ tab: 'Activity' });
export function showActivity() {
  state.tab = 'Activity';
  showKind('');
}

function counter({ label, figure, money, open }: CounterEntry) {
  const value = institute.figures?.[figure] ?? undefined;
  const shownAs = isSchool ? shortAmount : amount;
  const text = html`<b>${(money && value !== undefined ? shownAs(value) : value) ?? '–'}</b>${label}`;
  return html`<li>${open ? html`<button @click=${byMenu(label, open)}>${text}</button>` : html`<span>${text}</span>`}</li>`;
}
function counters() {
  const entries = shown('counter');
  if (!entries.length) return '';
  return html`<ul class="figures" aria-label="Figures">${entries.map(counter)}</ul>
    ${institute.loading && !institute.figures ? html`<p class="none" role="status">Loading please wait ... </p>` : ''}`;
}
function quickAdd() {
  const entries = shown('add');
  if (!entries.length) return '';
  return html`<div class="quick-add" role="group" aria-label="Add">${entries.map(
    ({ label, open }) => html`<button @click=${open}>${icon('plus')}${label}</button>`,
  )}</div>`;
}

const moreView = () =>
  html`<ul class="list">${shown('more').map(
    ({ label, open }) =>
      html`<li><button class="row" @click=${open}><span class="text"><b>${label}</b></span>${icon('next')}</button></li>`,
  )}</ul>`;
function tabs(): TabEntry[] {
  const more: TabEntry = { place: 'tab', label: 'More', right: 'anyone', view: moreView };
  return [...shown('tab'), ...(shown('more').length ? [more] : [])];
}
const tabButton = ({ label, open }: TabEntry) =>
  open
    ? html`<button role="tab" aria-selected="false" @click=${open}>${label}</button>`
    : html`<button role="tab" aria-selected=${label === state.tab} @click=${() => {
        state.tab = label;
      }}>${label}</button>`;

/** As offices know it. What a student finds under "PTM" are reports; for staff it is something to set up. */
const order = () => [
  ...['Home', 'Profile', 'Drive', 'Homework', 'Slots', 'Leave Application', 'Fee Summary', 'Fee Receipt', 'Exam'],
  ...(isStudent ? ['PTM'] : []),
  ...['Suggestion Box', 'Calendar', 'Promote Students', 'Session', 'Branch', 'Course', 'Setup', 'Notice', 'Suggestion'],
  ...['Smart Attendance', 'Finance', 'PTM', 'Class', 'Section', 'Subject', 'Monthly', 'Batch Wise', 'Delete', 'Area'],
];
function inOrder(all: readonly MenuEntry[]) {
  const known = order();
  const placeOf = ({ label }: MenuEntry) => known.indexOf(label) + 1 || known.length + 1;
  return all.toSorted((one, other) => placeOf(one) - placeOf(other));
}
/** The tabs with what the home counts, and what stands under "More". */
export const menu = () =>
  inOrder([
    ...shown('tab').map(({ label, open }) => ({
      ...(label === 'Activity' ? { label: 'Home', entries: shown('counter') } : { label }),
      open: open ?? (() => (state.tab = label)),
      ...(!open && { isShown: () => state.tab === label }),
    })),
    // What a phone asks for stands there already.
    ...shown('more').map(({ label, menu = label, open, entries }) => ({
      label: menu,
      ...(entries ? { entries: inOrder(entries) } : { open }),
    })),
  ]);

const refresh = {
  label: 'Refresh',
  icon: 'refresh' as const,
  run: () => Promise.all([loadInstitute(), refreshDashboard(), refreshFeed(), refreshDrive()]),
};
/** What the menu beside the page has an entry for stands there alone. */
const alone = () => (WEB && room.hasMenu && state.tab !== 'Activity' ? state.tab : '');
const title = () => alone() || (institute.session?.name ?? 'ERP');

export const home: Screen = {
  title,
  look: 'home',
  heading: (): TemplateResult =>
    alone()
      ? titleOf(title())
      : html`${
          institute.session
            ? html`<h1><button class="session" @click=${chooseSession}><span>${title()}</span>${icon('down')}</button></h1>`
            : html`<h1>${title()}</h1>`
        }${shown('heading').map(
          entry => html`<button aria-label=${entry.label} @click=${entry.open}>${icon(entry.icon)}</button>`,
        )}`,
  purpose: isStudent ? nameAndClass : undefined,
  // A coaching student has no figures that could be refreshed.
  corner: () => (isStudent && account.type === 'C' ? undefined : refresh),
  /** What was done there counts here. */
  again: () => isStudent || loadInstitute(),
  view() {
    const all = tabs();
    const open = all.find(({ label }) => label === state.tab) ?? all[0]!;
    return html`
      ${alone() ? '' : html`${guide()}${counters()}${quickAdd()}${dashboardView()}`}
      <div class="tabs" role="tablist">${all.map(tabButton)}</div>
 ${WEB && open.label === 'Activity' ? html`<h2 class="section">Recent Activity</h2>` : ''}
      <div class="tab" role="tabpanel" aria-label=${open.label}>${open.view?.()}</div>`;
  },
};
