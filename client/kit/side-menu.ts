/**
 * The menu beside a page's screens in a wide window: from the page's own tables it leads where tabs, tiles and lists
 * lead on a phone.
 */
import { html, type TemplateResult } from 'lit-html';
import { mount, store } from './draw.ts';
import { goBack, isOnTop, recordsOpen, type Screen, screenOnTop } from './screens.ts';

export interface MenuEntry {
  /** The entry is found by it after a reload. */
  name: string;
  label: string;
  /** Under the label, in small: what there is. */
  note?: string;
  /** Without it the label only stands over its entries. */
  open?(): unknown;
  /** A part of the first screen knows whether it is on view. */
  isShown?(): boolean;
  /** Chosen again, it opens anew. */
  renews?: boolean;
  /** What else it leads to, under its name. */
  entries?: readonly MenuEntry[];
}

/** All entries, each with its way through the menu. */
const waysOf = (all: readonly MenuEntry[], above = ''): [string, MenuEntry][] =>
  all.flatMap(entry => {
    const way = `${above}/${entry.name}`;
    return [[way, entry], ...waysOf(entry.entries ?? [], way)];
  });

/** Shows the menu. Answers a function that opens a screen as the entry for it does, so that the entry is marked. */
export function showSideMenu(name: string, home: Screen, entries: () => readonly MenuEntry[], heading = name) {
  /** The entry that was chosen, by its way through the menu, and what it led to. */
  const state = store({ chosen: '', busy: false, screen: home });
  /** Every screen on the way may ask whether it can be left. */
  async function leaveAll() {
    while (!isOnTop(home)) {
      const screen = screenOnTop();
      await goBack();
      if (isOnTop(screen)) return false;
    }
    return true;
  }
  async function choose(way: string, entry: MenuEntry) {
    if (isCurrent(way, entry) && isOnTop(state.screen) && !entry.renews) return;
    if (!(await leaveAll())) return;
    Object.assign(state, { chosen: way, busy: true });
    try {
      await entry.open?.();
    } finally {
      Object.assign(state, { busy: false, screen: screenOnTop() });
    }
  }
  /** One is always marked: what was opened from the first screen itself belongs to that. */
  function isCurrent(way: string, { isShown }: MenuEntry) {
    const hasLeftHome = state.busy || !isOnTop(home);
    if (state.chosen && hasLeftHome) return !isShown && state.chosen === way;
    return !!isShown?.();
  }
  /** Opens what lay over the entry's own screen, as far as it is still there. */
  async function reopen(records: readonly string[]) {
    for (let at = recordsOpen().length; records[at]; at++) {
      await screenOnTop().reopen?.(records[at]!);
      if (recordsOpen()[at] !== records[at]) return;
    }
  }
  /** A reload leads back to the entry that was on view, as soon as the menu has it, and to the records open there. */
  const keptUnder = `menu ${name}`;
  let [wantedEntry, ...records] = sessionStorage.getItem(keptUnder)?.split('\n') ?? [];
  function keepPlace(all: readonly MenuEntry[]) {
    if (!isOnTop(home)) wantedEntry = '';
    const found = waysOf(all).find(([way, entry]) => (wantedEntry ? way === wantedEntry : isCurrent(way, entry)));
    if (!wantedEntry) return sessionStorage.setItem(keptUnder, [found?.[0] ?? '', ...recordsOpen()].join('\n'));
    if (!found) return;
    wantedEntry = '';
    queueMicrotask(async () => {
      await choose(...found);
      await reopen(records);
    });
  }
  const list = (all: readonly MenuEntry[], above = ''): TemplateResult =>
    html`<ul>${all.map(entry => {
      const way = `${above}/${entry.name}`;
      return html`<li>${
        entry.open
          ? html`<button aria-current=${isCurrent(way, entry) ? 'page' : 'false'} @click=${() => choose(way, entry)}>${entry.label}${entry.note ? html`<small>${entry.note}</small>` : ''}</button>`
          : html`<h3>${entry.label}</h3>`
      }${entry.entries?.length ? list(entry.entries, way) : ''}</li>`;
    })}</ul>`;

  const menu = document.createElement('nav');
  menu.className = 'side-menu';
  menu.ariaLabel = name;
  document.body.prepend(menu);
  mount(menu, () => {
    // What is opened from the first screen itself is no entry's.
    if (isOnTop(home) && !state.busy && state.chosen) state.chosen = '';
    const all = entries();
    keepPlace(all);
    return html`<h2>${heading}</h2>${list(all)}`;
  });
  return (open: () => unknown) => {
    const found = waysOf(entries()).find(([, entry]) => entry.open === open);
    return found ? choose(...found) : open();
  };
}
