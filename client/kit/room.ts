/**
 * What a page does where it has more room than a phone. `desk.ts` fills it in, in the web edition alone. Whoever asks
 * it asks `WEB` first, so that the phone's pages carry nothing of this.
 */
import type { TemplateResult } from 'lit-html';
import { store } from './draw.ts';
import type { Pad, ScoreRow } from './scores.ts';
import type { Screen } from './stack.ts';

/** A list as a table: its columns by their headings, and what a click on a row opens. */
export interface Table<Row> {
  columns: Record<string, (row: Row) => unknown>;
  open?: ((row: Row) => unknown) | undefined;
  /** Whether the name of the row is struck through. */
  isCrossedOut?(row: Row): boolean;
}
/** A sheet of scores for wide windows, where people type on a keyboard. */
export interface ScoreTable {
  rows: readonly ScoreRow[];
  columns: readonly string[];
  pad: Pad;
  write(row: ScoreRow, values: Partial<ScoreRow>): void;
  /** Columns to read beside the scores, as those of other subjects. */
  sideColumns: readonly SideColumn[];
}
export interface SideColumn {
  name: string;
  /** The text of the person with this id. */
  cell(id: string): string;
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
  drawTable: undefined as
    | (<Row>(rows: readonly Row[], table: Table<Row>, label: string) => TemplateResult | undefined)
    | undefined,
  drawScores: undefined as ((sheet: ScoreTable) => TemplateResult) | undefined,
});
