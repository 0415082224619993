/**
 * One list: a table where there is room for it, rows else, and a sentence when there are none.
 *
 *   listOf(sections, sectionRow, { label: 'Sections', icon: 'people', table: WEB && { columns, open }, none })
 */
import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { IconName } from './icons.ts';
import { type EmptyNote, noRowsYet } from './no-rows.ts';
import { room, type Table } from './room.ts';

export interface ListLooks<Row> {
  /** The same rows at a desk. */
  table?: Table<Row> | false | undefined;
  label?: string | undefined;
  /** The class of the list. */
  look?: string;
  /** What is said when there are none. */
  none?: EmptyNote | undefined;
  icon?: IconName;
}
interface Shown {
  /** The server has answered. */
  isLoaded?: boolean;
  /** Gets the list's element. */
  onElement?(list?: Element): void;
}
const keyOf = (row: unknown) => (row as { id?: unknown }).id ?? row;

export function listOf<Row>(
  rows: readonly Row[],
  draw: (row: Row) => TemplateResult,
  looks: ListLooks<Row> & Shown = {},
) {
  const { table, label = 'Records', look = 'list', none, icon = 'ledger', isLoaded = true, onElement } = looks;
  if (!rows.length) return noRowsYet(icon, isLoaded, none);
  const inColumns = WEB && table && room.isWide && room.drawTable?.(rows, table, label);
  return inColumns || html`<ul class=${look} aria-label=${label} ${ref(onElement)}>${repeat(rows, keyOf, draw)}</ul>`;
}
