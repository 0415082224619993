/**
 * The menu beside a page's screens in a wide window: from the page's own tables it leads where tabs, tiles and lists lead
 * on a phone.
 */
import { html, type TemplateResult } from 'lit-html';
import { mount, store } from './draw.ts';
import { goBack, isOnTop, type Screen, screenOnTop } from './screens.ts';

export interface MenuEntry {
  label: string;
  open(): unknown;
  /** A part of the first screen knows whether it is on view. */
  isShown?(): boolean;
  /** What else it leads to, under its name. */
  entries?: readonly MenuEntry[];
}

export function showSideMenu(title: string, home: Screen, entries: () => readonly MenuEntry[]) {
  const state = store({ open: '' });
  /** Every screen on the way may ask whether it can be left. */
  async function leaveAll() {
    while (!isOnTop(home)) {
      const screen = screenOnTop();
      await goBack();
      if (isOnTop(screen)) return false;
    }
    return true;
  }
  async function choose({ label, open }: MenuEntry) {
    if (!(await leaveAll())) return;
    state.open = label;
    await open();
  }
  const isCurrent = ({ label, isShown }: MenuEntry) =>
    isOnTop(home) ? !!isShown?.() : !isShown && state.open === label;
  const list = (all: readonly MenuEntry[]): TemplateResult =>
    html`<ul>${all.map(
      entry => html`<li>
      <button aria-current=${isCurrent(entry) ? 'page' : 'false'} @click=${() => choose(entry)}>${entry.label}</button>
      ${entry.entries?.length ? list(entry.entries) : ''}</li>`,
    )}</ul>`;

  const place = document.createElement('nav');
  place.className = 'side-menu';
  place.ariaLabel = title;
  document.body.prepend(place);
  mount(place, () => html`<h2>${title}</h2>${list(entries())}`);
}
