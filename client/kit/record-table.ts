/**
 * A table that reads well on a phone: each record is a block, with its first column as the title.
 *
 *   recordTable(dues, { Name: row => row.name, Due: row => amount(row.due), '': row => html`<button ...>` })
 */
import { html, nothing } from 'lit-html';

/** A text that always stays in one line, such as a date. */
export const oneLine = (text: string) => html`<span class="one-line">${text}</span>`;

/**
 * A text that can be long, such as an address. A wide window keeps room for some of its words in a line, however long the
 * words in the other columns are.
 */
export const wideText = (text: string | null) =>
  html`<span class=${(text ?? '').length > 20 ? 'wide-text' : ''}>${text}</span>`;

/** A number, which wide windows align with the other numbers of its column. */
export const figure = (value: unknown) => html`<span class="figure">${value}</span>`;

type Columns<Row> = Record<string, (row: Row) => unknown>;
// In narrow windows the style sheet shows `data-label`, the column's heading, in front of each cell but the title.
// Screen readers need the roles: the style sheet shows the rows as blocks, and browsers would no longer call that a
// table.
export function recordTable<Row>(
  rows: readonly Row[],
  columns: Columns<Row>,
  isCrossedOut: (row: Row) => boolean = () => false,
  label = '',
) {
  const headedCells = Object.entries(columns);
  return html`<table class="records" role="table" aria-label=${label || nothing}>
    <thead role="rowgroup"><tr role="row">${headedCells.map(([heading]) => html`<th scope="col" role="columnheader">${heading}</th>`)}</tr></thead>
    <tbody role="rowgroup">${rows.map(
      row =>
        html`<tr role="row" class=${isCrossedOut(row) ? 'struck' : ''}>${headedCells.map(
          ([heading, cell], index) =>
            html`<td role="cell" data-label=${index > 0 && heading ? heading : nothing}>${cell(row)}</td>`,
        )}</tr>`,
    )}</tbody></table>`;
}
