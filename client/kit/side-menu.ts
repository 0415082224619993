/** The menu beside the screens in a wide window. It opens everything that tabs, tiles and lists open on a phone. */
import { html, type TemplateResult } from 'lit-html';
import { shell } from '../frame/shell.ts';
import { drawn, mount, store } from './draw.ts';
import { goBackTo, isOnTop, recordsOpen, type Screen, screenOnTop } from './screens.ts';
import { settings } from './settings.ts';
import { scrollToTop } from './sight.ts';
import { stack } from './stack.ts';

export interface MenuEntry {
  /** The name by which the entry is found again after a reload. */
  name: string;
  label: string;
  /** A small text under the label. */
  note?: string;
  /** Opens the entry. An entry without this function is a heading over its own entries. */
  open?(): unknown;
  /** For an entry that shows a part of the first screen: whether that part is on view. */
  isShown?(): boolean;
  /** The entries under this one. */
  entries?: readonly MenuEntry[];
}

/** All entries, each with its path through the menu, as "/fees/dues". */
const pathsOf = (all: readonly MenuEntry[], above = ''): [string, MenuEntry][] =>
  all.flatMap(entry => {
    const path = `${above}/${entry.name}`;
    return [[path, entry], ...pathsOf(entry.entries ?? [], path)];
  });

/**
 * Opens the records that were open before a reload, up to one that no longer exists. The list has one for each screen
 * over the first. It begins with the screen of the menu's entry, which is open again already.
 */
async function reopenRecords(records: readonly string[]) {
  for (const record of records.slice(recordsOpen().length)) {
    await screenOnTop().reopen?.(record);
    if (recordsOpen().at(-1) !== record) return;
  }
}

/**
 * Shows the menu. Returns a function that opens something as its entry in the menu does, so that the entry is marked.
 */
export function showSideMenu(name: string, home: Screen, entries: () => readonly MenuEntry[], heading = name) {
  const state = store({
    /** The path of the entry that is being opened. */
    opening: '',
  });
  /** The path of the entry that was chosen last. */
  let chosenPath = '';

  /** An entry that is open already opens anew: on its first tab, and with what colleagues have saved meanwhile. */
  async function choose(path: string, entry: MenuEntry) {
    if (!(await goBackTo(home))) return;
    state.opening = chosenPath = path;
    try {
      await entry.open?.();
    } finally {
      // While a list was loading, the person may have chosen another entry, to which the open screen then belongs. After
      // two clicks on the same entry, either of them can be the one that opens the screen.
      if (chosenPath === path) {
        state.opening = '';
        if (stack[1]) stack[1].menuPath = path;
      }
    }
    // All parts of the first screen scroll together. Without this, the homework would open as far down as the news were.
    if (!entry.isShown) return;
    await drawn();
    scrollToTop();
  }
  /** The path of the entry whose screen is open or being opened. Empty if the menu has opened none. */
  const openPath = () => state.opening || stack[1]?.menuPath || '';
  /** Whether the entry is marked. */
  function isCurrent(path: string, { isShown }: MenuEntry) {
    // Entries with `isShown` open no screen, but show a part of the first one.
    if (isShown) return !openPath() && isShown();
    return openPath() === path;
  }

  const storageKey = `menu ${name}`;
  /**
   * The path of the entry that was open before a reload, and the ids of the records over it. They are opened once the
   * menu has the entry.
   */
  let [wantedPath, ...wantedRecords] = sessionStorage.getItem(storageKey)?.split('\n') ?? [];
  /** Stores which entry and records are open, so that a reload can open them again. */
  function storeOpen(all: readonly MenuEntry[]) {
    const [currentPath = ''] = pathsOf(all).find(([path, entry]) => isCurrent(path, entry)) ?? [];
    sessionStorage.setItem(storageKey, [currentPath, ...recordsOpen()].join('\n'));
  }
  /** Opens what was open before the reload, if the menu has its entry by now. */
  async function openWanted(all: readonly MenuEntry[]) {
    const pathAndEntry = pathsOf(all).find(([path]) => path === wantedPath);
    if (!pathAndEntry) return;
    wantedPath = '';
    await choose(...pathAndEntry);
    await reopenRecords(wantedRecords);
  }

  function entryButton(path: string, entry: MenuEntry) {
    const press = () => {
      // The first screen stays open, so it only reads its records again.
      if (entry.isShown && isOnTop(home)) void home.refresh?.();
      return choose(path, entry);
    };
    return html`<button aria-current=${isCurrent(path, entry) ? 'page' : 'false'} @click=${press}>${entry.label}${
      entry.note ? html`<small>${entry.note}</small>` : ''
    }</button>`;
  }
  /** Draws entries that lie under the path `above`. */
  const list = (all: readonly MenuEntry[], above = ''): TemplateResult =>
    html`<ul>${all.map(entry => {
      const path = `${above}/${entry.name}`;
      const caption = entry.open ? entryButton(path, entry) : html`<h3>${entry.label}</h3>`;
      return html`<li>${caption}${entry.entries?.length ? list(entry.entries, path) : ''}</li>`;
    })}</ul>`;

  const menu = document.createElement('nav');
  menu.className = 'side-menu';
  menu.ariaLabel = name;
  document.body.prepend(menu);
  mount(menu, () => {
    const all = entries();
    // The person has opened a screen already. What was open before the reload would get in the way.
    if (!isOnTop(home)) wantedPath = '';
    // In a small frame beside another module, the menu and its screens wait until there is room for them. The frame stays
    // small while a third module hides it.
    const isSmall = document.body.matches('.miniLayout') || shell.isBeside?.(settings.menuItem);
    if (!isSmall) {
      if (wantedPath) void openWanted(all);
      else storeOpen(all);
    }
    return html`<h2>${heading}</h2>${list(all)}`;
  });
  return (open: () => unknown, wanted?: string) => {
    const pathAndEntry = pathsOf(entries()).find(([path, entry]) => (wanted ? path === wanted : entry.open === open));
    return pathAndEntry ? choose(...pathAndEntry) : open();
  };
}
