/**
 * `room` says what fits into a window that is wider than a phone. In the web edition, `desk.ts` sets its fields. Code
 * that reads `room` has to check `WEB` first, and is then left out of the pages for phones.
 */
import type { TemplateResult } from 'lit-html';
import { store } from './draw.ts';
import type { Pad, ScoreRow } from './scores.ts';
import type { Screen } from './stack.ts';

/** A list as a table: its columns by their headings, and what a click on a row opens. */
export interface Table<Row> {
  columns: Record<string, (row: Row) => unknown>;
  open?: ((row: Row) => unknown) | undefined;
  /** Whether a click opens this row. Without it, every row can be opened. */
  canOpen?(row: Row): boolean;
  /** Whether the name of the row is struck through. */
  isCrossedOut?(row: Row): boolean;
}
/** A sheet of scores for wide windows, where people type on a keyboard. */
export interface ScoreTable {
  rows: readonly ScoreRow[];
  columns: readonly string[];
  /** What can be typed as a score. */
  pad: Pad;
  write(row: ScoreRow, values: Partial<ScoreRow>): void;
  /** Columns beside the scores that can only be read, for example the marks in other subjects. */
  sideColumns: readonly SideColumn[];
}
export interface SideColumn {
  name: string;
  /** The text of the person with this id. */
  cell(id: string): string;
  /** Called when the column's heading is clicked. */
  open(): unknown;
}
export const room = /* @__PURE__ */ store({
  /** A menu stands beside the screens. */
  hasMenu: false,
  /** The page is wide enough to show lists as tables. */
  isWide: false,
  /** A list fits beside the record that it opened. */
  fitsTwo: false,
  /** The list that stays in its place while the next record that it opens is loading. */
  heldList: undefined as Screen | undefined,
  /** Draws a list as a table. Returns undefined when the list lies beside a record and is too narrow for that. */
  drawTable: undefined as
    | (<Row>(rows: readonly Row[], table: Table<Row>, label: string) => TemplateResult | undefined)
    | undefined,
  drawScores: undefined as ((sheet: ScoreTable) => TemplateResult) | undefined,
});
