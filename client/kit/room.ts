/**
 * What a page does where it has more room than a phone. `desk.ts` fills it in, in the web edition alone. Whoever asks
 * it asks `WEB` first, so that the phone's pages carry nothing of this.
 */
import type { TemplateResult } from 'lit-html';
import { store } from './draw.ts';
import type { Pad, ScoreRow } from './scores.ts';
import type { Screen } from './stack.ts';

/** How a list reads as a table: its columns, with what a click on a row opens. */
export interface Table<Row> {
  columns: Record<string, (row: Row) => unknown>;
  open?: ((row: Row) => unknown) | undefined;
  struck?(row: Row): boolean;
}
/** A sheet of scores as it is typed on a keyboard. */
export interface ScoreTable {
  rows: readonly ScoreRow[];
  columns: readonly string[];
  pad: Pad;
  write(row: ScoreRow, values: Partial<ScoreRow>): void;
  /** What can be read beside it: the other subjects, say. */
  sideColumns: readonly SideColumn[];
}
export interface SideColumn {
  name: string;
  cell(id: string): string;
  open(): unknown;
}
export const room = /* @__PURE__ */ store({
  /** A menu stands beside the screens. */
  hasMenu: false,
  /** Rows fit into the columns of a table. */
  isWide: false,
  /** A list has place beside what it opened. */
  fitsTwo: false,
  /** This list keeps its place while the next thing it opens is on its way. */
  heldList: undefined as Screen | undefined,
  drawTable: undefined as
    | (<Row>(rows: readonly Row[], table: Table<Row>, label: string) => TemplateResult | undefined)
    | undefined,
  drawScores: undefined as ((sheet: ScoreTable) => TemplateResult) | undefined,
});
