/**
 * Two lists for one record: what is linked to it, as the classes of a subject, and what can be linked. One tap moves a
 * row to the other list.
 *
 *   const classes = createLinker({ linkedHeading: 'Added Course', othersHeading: 'All Courses', add, remove });
 *   classes.open(subject.name, rows)
 */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Call } from '../remote/client.ts';
import { ask } from './ask.ts';
import { store } from './draw.ts';
import { icon } from './icons.ts';
import { askSure, go, type Screen } from './screens.ts';
import { nameContains, searchBox } from './search.ts';

export interface LinkerRow {
  name: string;
  /** The plain id of what the row names: a class, a colleague or a chapter. */
  id: string;
  /** The signed id of the same class, colleague or chapter, which calls take. */
  key: string;
  /** Null while the row is not linked. */
  linkKey: string | null;
}
interface LinkerSettings {
  /** The heading of the linked rows. */
  linkedHeading: string;
  /** The heading of the rows that can be linked. */
  othersHeading: string;
  /** A search box stands over the rows that can be linked. */
  hasSearchBox?: boolean;
  /** The person is asked before a link is removed. */
  asksToRemove?: boolean;
  mayChange?(): boolean;
  /** Links the row to the record. The reply has the key of the link. */
  add(row: LinkerRow): Call<{ key: string }>;
  remove(row: LinkerRow & { linkKey: string }): Call<unknown>;
  /** Called after every change. */
  onChange?(): unknown;
  /** Opens a linked row that is tapped. */
  openRow?(row: LinkerRow): unknown;
}

export function createLinker(settings: LinkerSettings) {
  const {
    linkedHeading,
    othersHeading,
    hasSearchBox,
    asksToRemove,
    mayChange = () => true,
    add,
    remove,
    onChange,
    openRow,
  } = settings;
  const state = store({
    rows: [] as readonly LinkerRow[],
    search: '',
    /** The keys of the rows that were moved since the person typed a search. The search doesn't hide these rows. */
    moved: [] as readonly string[],
  });
  /** Moves a row to the end of the other list. */
  function move(row: LinkerRow, linkKey: string | null) {
    state.rows = [...state.rows.filter(one => one.key !== row.key), { ...row, linkKey }];
    state.moved = [...state.moved, row.key];
    onChange?.();
  }
  async function addLink(row: LinkerRow) {
    const { rows } = state;
    const reply = await ask(add(row), { coversPage: true });
    // The person may have opened the lists of another record meanwhile.
    if (reply && rows === state.rows) move(row, reply.key);
  }
  async function removeLink(row: LinkerRow) {
    if (asksToRemove && !(await askSure(`Remove: ${row.name}`))) return;
    const { rows } = state;
    const reply = await ask(remove({ ...row, linkKey: row.linkKey! }), { coversPage: true });
    if (reply && rows === state.rows) move(row, null);
  }
  const text = (row: LinkerRow) => html`<span class="text"><b>${row.name}</b></span>`;
  const nameView = (row: LinkerRow) =>
    row.linkKey && openRow
      ? html`<button class="row" @click=${() => openRow(row)}>${text(row)}${icon('next')}</button>`
      : html`<span class="row">${text(row)}</span>`;
  function moveButton(row: LinkerRow) {
    if (!mayChange()) return '';
    return row.linkKey
      ? html`<button class="tool" aria-label="Remove ${row.name}" @click=${() => removeLink(row)}>${icon('bin')}</button>`
      : html`<button class="tool" aria-label="Add ${row.name}" @click=${() => addLink(row)}>${icon('plus')}</button>`;
  }
  const rowView = (row: LinkerRow) => html`<li class="record">${nameView(row)}${moveButton(row)}</li>`;
  const list = (label: string, rows: readonly LinkerRow[]) =>
    rows.length ? html`<ul class="list" aria-label=${label}>${repeat(rows, ({ key }) => key, rowView)}</ul>` : '';

  // Without this line, the rows that can be linked would seem to belong to the heading of the linked ones.
  const nothingLinked = html`<p class="none">No records</p>`;
  const view = () => {
    const linkedRows = state.rows.filter(({ linkKey }) => linkKey);
    const isListed = ({ name, key }: LinkerRow) => nameContains(name, state.search) || state.moved.includes(key);
    const otherRows = state.rows.filter(row => !row.linkKey && isListed(row));
    const search = (text: string) => Object.assign(state, { search: text, moved: [] });
    return html`<h2 class="section">${linkedHeading}</h2>
      ${list(linkedHeading, linkedRows)}
      ${linkedRows.length ? '' : nothingLinked}
      ${hasSearchBox ? searchBox(othersHeading, state.search, search) : html`<h2 class="section">${othersHeading}</h2>`}
      ${list(othersHeading, otherRows)}`;
  };
  const fill = (rows: readonly LinkerRow[]) => Object.assign(state, { rows, search: '', moved: [] });
  return {
    view,
    fill,
    /** Shows the lists on a screen of their own. */
    open(title: string, rows: readonly LinkerRow[], more: Partial<Screen> = {}) {
      fill(rows);
      go({ title, view, ...more });
    },
  };
}
