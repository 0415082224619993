/** The home of an institute: counters, quick-add buttons, dashboard tiles, and the tabs of the account's role. */
import { html, type TemplateResult } from 'lit-html';
import { onAccounts } from '../../../device/accounts.ts';
import { account, branchOfSeveral, isSchool, isStudent, nameAndClass } from '../../../frame/session.ts';
import { amount, shortAmount } from '../../../kit/amounts.ts';
import { drawn, redraw, store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { byMenu } from '../../../kit/menu.ts';
import { room } from '../../../kit/room.ts';
import { type Screen, titleOf } from '../../../kit/screens.ts';
import { dashboardView, refreshDashboard } from '../dashboard/dashboard.ts';
import { refreshDrive } from '../drive/open-folder.ts';
import { type CounterEntry, type EntryName, shown, type TabEntry } from '../entries.ts';
import { refreshFeed, showKind } from '../feed/feed.ts';
import { institute, loadInstitute, refreshInstitute } from '../institute.ts';
import { guide } from './guide.ts';
import { chooseSession } from './sessions.ts';

type Tab = Omit<TabEntry, 'right'> & { name: EntryName | 'more' };
const state = store({ tab: 'activity' as Tab['name'] });
export function showActivity() {
  state.tab = 'activity';
  showKind('');
}

function counter({ label, figure, money, open }: CounterEntry) {
  const value = institute.figures?.[figure] ?? undefined;
  const shownAs = isSchool ? shortAmount : amount;
  const text = html`<b>${(money && value !== undefined ? shownAs(value) : value) ?? '–'}</b>${label}`;
  return html`<li>${open ? html`<button @click=${byMenu(open)}>${text}</button>` : html`<span>${text}</span>`}</li>`;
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
    ({ label, note, open }) =>
      html`<li><button class="row" @click=${open}><span class="text"><b>${label}</b>${
        note ? html`<small>${note}</small>` : ''
      }</span>${icon('next')}</button></li>`,
  )}</ul>`;
function tabs(): Tab[] {
  const more: Tab = { name: 'more', place: 'tab', label: 'More', view: moreView };
  return [...shown('tab'), ...(shown('more').length ? [more] : [])];
}
const openTab = () => tabs().find(({ name }) => name === state.tab) ?? tabs()[0]!;
/** With large letters what a tab shows lies below the screen. */
const low = 0.6;
const choose = (name: Tab['name']) => async (event: Event) => {
  const bar = (event.currentTarget as Element).parentElement!;
  state.tab = name;
  await drawn();
  if (bar.getBoundingClientRect().top > low * innerHeight) bar.scrollIntoView({ block: 'start' });
};
const tabButton = ({ name, label, open }: Tab) =>
  open
    ? html`<button role="tab" aria-selected="false" @click=${open}>${label}</button>`
    : html`<button role="tab" aria-selected=${name === state.tab} @click=${choose(name)}>${label}</button>`;

/** As offices know it: what is not named here stands at the end. */
const order: readonly EntryName[] = [
  ...(['activity', 'profile', 'drive', 'homework', 'slots', 'ownLeave', 'receipts'] as const),
  ...(['ownResults', 'ownMeetings', 'suggestionBox', 'calendar', 'promotion', 'sessions'] as const),
  ...(['branches', 'courses', 'setUp', 'notices', 'suggestions', 'checkIn', 'finance', 'meetings'] as const),
];
const placeOf = ({ name }: { name: EntryName }) => order.indexOf(name) + 1 || order.length + 1;
/** The tabs with what the home counts, and what stands under "More". */
export const menu = () =>
  [
    ...shown('tab').map(({ name, label, open }) => ({
      name,
      ...(name === 'activity' ? { label: 'Home', entries: shown('counter') } : { label }),
      open:
        open ??
        (() => {
          state.tab = name;
        }),
      ...(!open && { isShown: () => state.tab === name }),
    })),
    // What a phone asks for stands there already, and the chat beside this menu.
    ...shown('more')
      .filter(({ name }) => name !== 'classWork')
      .map(({ name, label, menu = label, open, entries }) => ({
        name,
        label: menu,
        ...(entries ? { entries } : { open }),
      })),
  ].toSorted((one, other) => placeOf(one) - placeOf(other));

const refresh = {
  label: 'Refresh',
  icon: 'refresh' as const,
  run: () => Promise.all([loadInstitute(), refreshDashboard(), refreshFeed(), refreshDrive()]),
};
/** What the menu beside the page has an entry for stands there alone. */
const alone = () => (WEB && room.hasMenu && state.tab !== 'activity' ? openTab().label : '');
const title = () => alone() || (institute.session?.name ?? 'ERP');

// A student's class may be another one.
onAccounts(redraw);

export const home: Screen = {
  title,
  look: 'home erp',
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
  purpose: isStudent ? nameAndClass : branchOfSeveral(),
  // A coaching student has no figures that could be refreshed.
  corner: () => (isStudent && account.type === 'C' ? undefined : refresh),
  /** What was done there counts here. */
  refresh: () => isStudent || refreshInstitute(),
  view() {
    const open = openTab();
    return html`
      ${alone() ? '' : html`${guide()}${counters()}${quickAdd()}${dashboardView()}`}
      <div class="tabs" role="tablist">${tabs().map(tabButton)}</div>
 ${WEB && open.name === 'activity' ? html`<h2 class="section">Recent Activity</h2>` : ''}
      <div class="tab" role="tabpanel" aria-label=${open.label}>${open.view?.()}</div>`;
  },
};
