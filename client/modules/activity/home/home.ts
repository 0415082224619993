/** The home of an institute: counters, quick-add buttons, dashboard tiles, and the tabs of the account's role. */
import { html, type TemplateResult } from 'lit-html';
import { onAccountsStored } from '../../../device/accounts.ts';
import { accountIfSeveral, isSchool, isStudent, nameAndClass } from '../../../frame/session.ts';
import { amount, shortAmount } from '../../../kit/amounts.ts';
import { drawn, redraw, store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { openViaMenu } from '../../../kit/menu.ts';
import { room } from '../../../kit/room.ts';
import { type Screen, titleView } from '../../../kit/screens.ts';
import { dashboardView, refreshDashboard } from '../dashboard/dashboard.ts';
import { type ActionEntry, type CounterEntry, type EntryName, shownEntries, type TabEntry } from '../entries.ts';
import { refreshFeed, showKind } from '../feed/feed.ts';
import { institute, loadInstitute, refreshInstitute } from '../institute.ts';
import { guide } from './guide.ts';
import { showSessions } from './sessions.ts';

type Tab = Omit<TabEntry, 'right'> & { name: EntryName | 'more' };
const state = store({ tab: 'activity' as Tab['name'] });
export function showActivity() {
  state.tab = 'activity';
  // An empty kind stands for news of all kinds.
  showKind('');
}

function figureText(value: string | number | null | undefined, isMoney = false) {
  // A dash stands in place of each figure until the home has loaded.
  if (value == null) return '–';
  if (!isMoney) return value;
  return isSchool ? shortAmount(value) : amount(value);
}
function counter({ label, figure, money, open }: CounterEntry) {
  const text = html`<b>${figureText(institute.figures?.[figure], money)}</b>${label}`;
  return html`<li>${open ? html`<button @click=${openViaMenu(open)}>${text}</button>` : html`<span>${text}</span>`}</li>`;
}
function counters() {
  const entries = shownEntries('counter');
  if (!entries.length) return '';
  return html`<ul class="figures" aria-label="Figures">${entries.map(counter)}</ul>
    ${institute.loading && !institute.figures ? html`<p class="none" role="status">Loading please wait ... </p>` : ''}`;
}
function quickAdd() {
  const entries = shownEntries('add');
  if (!entries.length) return '';
  return html`<div class="quick-add" role="group" aria-label="Add">${entries.map(
    ({ label, open }) => html`<button @click=${open}>${icon('plus')}${label}</button>`,
  )}</div>`;
}

function moreRow({ label, note, open }: ActionEntry) {
  const text = html`<b>${label}</b>${note ? html`<small>${note}</small>` : ''}`;
  return html`<li><button class="row" @click=${open}><span class="text">${text}</span>${icon('next')}</button></li>`;
}
const moreView = () => html`<ul class="list">${shownEntries('more').map(moreRow)}</ul>`;
function tabs(): Tab[] {
  const more: Tab = { name: 'more', place: 'tab', label: 'More', view: moreView };
  return [...shownEntries('tab'), ...(shownEntries('more').length ? [more] : [])];
}
const currentTab = () => tabs().find(({ name }) => name === state.tab) ?? tabs()[0]!;
/**
 * With large letters the row of tabs can be so far down that the chosen tab's content is below the screen. When the row
 * is lower than this share of the screen's height, a tap on a tab scrolls the row to the top.
 */
const lowestBar = 0.6;
async function chooseTab(name: Tab['name'], event: Event) {
  const bar = (event.currentTarget as Element).parentElement!;
  state.tab = name;
  await drawn();
  if (bar.getBoundingClientRect().top > lowestBar * innerHeight) bar.scrollIntoView({ block: 'start' });
}
/** A tab with `open` opens a screen of its own, so it is never the selected one. */
const tabButton = ({ name, label, open }: Tab) =>
  open
    ? html`<button role="tab" aria-selected="false" @click=${open}>${label}</button>`
    : html`<button role="tab" aria-selected=${name === state.tab}
        @click=${(event: Event) => chooseTab(name, event)}>${label}</button>`;

/** The entries of a wide window's menu, in the order that offices are used to. Any other entry follows at the end. */
const menuOrder: readonly EntryName[] = [
  'activity',
  'profile',
  'drive',
  'homework',
  'slots',
  'ownLeave',
  'receipts',
  'ownResults',
  'ownMeetings',
  'suggestionBox',
  'calendar',
  'promotion',
  'sessions',
  'branches',
  'courses',
  'setUp',
  'notices',
  'suggestions',
  'checkIn',
  'finance',
  'meetings',
];
function placeInMenu({ name }: { name: EntryName }) {
  const index = menuOrder.indexOf(name);
  return index < 0 ? menuOrder.length : index;
}

type Named<Entry> = Entry & { name: EntryName };
function tabInMenu({ name, label, open, restart }: Named<TabEntry>) {
  if (open) return { name, label, open };
  const tab = {
    name,
    label,
    open() {
      state.tab = name;
      return restart?.();
    },
    isShown: () => state.tab === name,
  };
  // The lists behind the home's counters stand below "Home" in the menu.
  return name === 'activity' ? { ...tab, label: 'Home', entries: shownEntries('counter') } : tab;
}
/** On a phone an entry with several screens asks which screen to open. The menu lists these screens below the entry. */
const actionInMenu = ({ name, label, menuLabel = label, open, entries }: Named<ActionEntry>) =>
  entries ? { name, label: menuLabel, entries } : { name, label: menuLabel, open };
/** The entries of a wide window's menu: the tabs of the home, and the actions of its tab "More". */
export const menuEntries = () =>
  [
    ...shownEntries('tab').map(tabInMenu),
    // `classWork` only leads to the chat, which a wide window offers beside this menu anyway.
    ...shownEntries('more')
      .filter(({ name }) => name !== 'classWork')
      .map(actionInMenu),
  ].toSorted((one, other) => placeInMenu(one) - placeInMenu(other));

const refreshButton = {
  label: 'Refresh',
  icon: 'refresh' as const,
  run: () => Promise.all([loadInstitute(), refreshDashboard(), refreshFeed()]),
};
/** In a wide window each tab but the first is a page of its own, without the figures and buttons of the home. */
const isTabPage = () => WEB && room.hasMenu && state.tab !== 'activity';
const title = () => (isTabPage() ? currentTab().label : (institute.session?.name ?? 'ERP'));
function heading(): TemplateResult {
  if (isTabPage()) return titleView(title());
  const sessionButton = html`<button class="session" @click=${showSessions}><span>${title()}</span>${icon('down')}</button>`;
  return html`<h1>${institute.session ? sessionButton : title()}</h1>${shownEntries('heading').map(
    entry => html`<button aria-label=${entry.label} @click=${entry.open}>${icon(entry.icon)}</button>`,
  )}`;
}

// The line below the title names the student's class, which can change while the home is open.
onAccountsStored(redraw);

export const home: Screen = {
  title,
  cssClass: 'home erp',
  heading,
  subtitle: isStudent ? nameAndClass : accountIfSeveral,
  // The home of a coaching student has no "Refresh" button.
  corner: () => (isStudent && !isSchool ? undefined : refreshButton),
  /** Other screens can have changed the figures, which only the home of staff shows. */
  refresh() {
    if (!isStudent) void refreshInstitute();
  },
  view() {
    const tab = currentTab();
    return html`
      ${isTabPage() ? '' : html`${guide()}${counters()}${quickAdd()}${dashboardView()}`}
      <div class="tabs" role="tablist">${tabs().map(tabButton)}</div>
      ${WEB && tab.name === 'activity' ? html`<h2 class="section">Recent Activity</h2>` : ''}
      <div class="tab" role="tabpanel" aria-label=${tab.label}>${tab.view?.()}</div>`;
  },
};
