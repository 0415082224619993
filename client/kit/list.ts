/**
 * Draws a list: as a table in wide windows, else as rows, and as a sentence when there are no rows.
 *
 *   listOf(sections, sectionRow, { label: 'Sections', icon: 'people', table: WEB && { columns, open }, whenEmpty })
 */
import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { IconName } from './icons.ts';
import { type EmptyNote, noRowsYet } from './no-rows.ts';
import { room, type Table } from './room.ts';

export interface ListLooks<Row> {
  /** The columns of the table in wide windows. */
  table?: Table<Row> | false | undefined;
  /** The name of the list for screen readers. */
  label?: string | undefined;
  /** The CSS class of the list. */
  cssClass?: string;
  /** The message when there are no rows. */
  whenEmpty?: EmptyNote | undefined;
  /** The icon above this message. */
  icon?: IconName;
}
interface ListState {
  /** Whether the rows have loaded. Until then, outlines stand in their place. */
  isLoaded?: boolean;
  /** Called with the element of the list, and with undefined when the list has left the page. */
  onElement?(list?: Element): void;
}
/** Tells the rows apart when the list is drawn again. A row without an id stands for itself. */
const keyOf = (row: unknown) => (row as { id?: unknown }).id ?? row;

export function listOf<Row>(
  rows: readonly Row[],
  draw: (row: Row) => TemplateResult,
  looks: ListLooks<Row> & ListState = {},
) {
  const { table, label = 'Records', cssClass = 'list', whenEmpty, icon = 'ledger', isLoaded = true, onElement } = looks;
  if (!rows.length) return noRowsYet(icon, isLoaded, whenEmpty);
  const tableView = WEB && table && room.isWide && room.drawTable?.(rows, table, label);
  return (
    tableView || html`<ul class=${cssClass} aria-label=${label} ${ref(onElement)}>${repeat(rows, keyOf, draw)}</ul>`
  );
}
