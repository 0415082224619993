/**
 * What belongs to something and what could: one tap moves a row from one list to the other.
 *
 *   const classes = createLinker({ linked: 'Added Course', others: 'All Courses', add, remove });
 *   classes.open(subject.name, rows)
 */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { ask } from './ask.ts';
import { store } from './draw.ts';
import { icon } from './icons.ts';
import { askSure, go, type Screen } from './screens.ts';
import { nameContains, searchBox } from './search.ts';

export interface Linked {
  name: string;
  id: string;
  /** Names it in calls. */
  key: string;
  /** Names the link, where there is one. */
  link: string | null;
}
interface Linker {
  linked: string;
  others: string;
  /** The others can be searched. */
  searches?: boolean;
  /** A question before a link is taken away. */
  asks?: boolean;
  mayChange?(): boolean;
  add(row: Linked): Promise<{ key: string }>;
  remove(row: Linked & { link: string }): Promise<unknown>;
  /** After every change. */
  changed?(): unknown;
  /** A linked row leads on. */
  follow?(row: Linked): unknown;
}

export function createLinker(settings: Linker) {
  const { linked, others, searches, asks, mayChange = () => true, add, remove, changed, follow } = settings;
  const state = store({ rows: [] as readonly Linked[], search: '', moved: [] as readonly string[] });
  /** It goes to the end of the other list, where a search that was typed before does not hide it. */
  function move(row: Linked, link: string | null) {
    state.rows = [...state.rows.filter(one => one.key !== row.key), { ...row, link }];
    state.moved = [...state.moved, row.key];
    changed?.();
  }
  async function tie(row: Linked) {
    const { rows } = state;
    const made = await ask(add(row), { cover: true });
    if (made && rows === state.rows) move(row, made.key);
  }
  async function untie(row: Linked) {
    if (asks && !(await askSure(`Remove: ${row.name}`))) return;
    const { rows } = state;
    const gone = await ask(remove({ ...row, link: row.link! }), { cover: true });
    if (gone && rows === state.rows) move(row, null);
  }
  const text = (row: Linked) => html`<span class="text"><b>${row.name}</b></span>`;
  const rowView = (row: Linked) => html`<li class="record">
    ${row.link && follow ? html`<button class="row" @click=${() => follow(row)}>${text(row)}${icon('next')}</button>` : html`<span class="row">${text(row)}</span>`}
    ${
      !mayChange()
        ? ''
        : row.link
          ? html`<button class="tool" aria-label="Remove ${row.name}" @click=${() => untie(row)}>${icon('bin')}</button>`
          : html`<button class="tool" aria-label="Add ${row.name}" @click=${() => tie(row)}>${icon('plus')}</button>`
    }</li>`;
  const list = (label: string, rows: readonly Linked[]) =>
    rows.length ? html`<ul class="list" aria-label=${label}>${repeat(rows, ({ key }) => key, rowView)}</ul>` : '';

  const view = () => {
    const free = state.rows.filter(({ link }) => !link);
    return html`<h2 class="section">${linked}</h2>
      ${list(
        linked,
        state.rows.filter(({ link }) => link),
      )}
      ${searches ? searchBox(others, state.search, search => Object.assign(state, { search, moved: [] })) : html`<h2 class="section">${others}</h2>`}
      ${list(
        others,
        free.filter(({ name, key }) => nameContains(name, state.search) || state.moved.includes(key)),
      )}`;
  };
  return {
    view,
    fill: (rows: readonly Linked[]) => Object.assign(state, { rows, search: '', moved: [] }),
    /** A screen of its own. */
    open(title: string, rows: readonly Linked[], more: Partial<Screen> = {}) {
      Object.assign(state, { rows, search: '', moved: [] });
      go({ title, view, ...more });
    },
  };
}
