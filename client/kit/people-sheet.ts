/**
 * A sheet with a row for each person and boxes to tick: who is present, who came late.
 *
 *   const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, ['present']);   // an empty "A/P" reads "A"
 *   sheet.fill(students.map(one => ({ id: one.id, name: one.name, ticks: { present: true } })));
 *   // sheet.view() draws it, sheet.state.rows has what is ticked.
 */
import './people-sheet.css';
import { html, type TemplateResult } from 'lit-html';
import { store } from './draw.ts';
import { icon } from './icons.ts';
import { type EmptyNote, noRowsYet } from './no-rows.ts';
import { room } from './room.ts';
import { createTicks, type SheetRow } from './ticks.ts';

export type { SheetRow } from './ticks.ts';

interface ViewOptions<Box extends string> {
  /** A line above the rows, as "The Attendance is already taken". */
  notice?: string | undefined;
  /** The boxes to show; all of them when this is left out. */
  shownBoxes?: readonly Box[];
  /**
   * Columns of earlier days, by their heading: each returns a person's letter for that day, such as "A" for absent.
   * Only wide windows show them.
   */
  earlierDays?: Record<string, (row: SheetRow<Box>) => string>;
  /** Columns of text in place of the boxes, by their heading. */
  textColumns?: Record<string, (row: SheetRow<Box>) => unknown>;
  /** The message when there are no people. */
  whenEmpty?: EmptyNote;
}

/** How many rows down and columns to the right an arrow key moves the focus. */
const arrowSteps: Record<string, [down: number, right: number]> = {
  ArrowUp: [-1, 0],
  ArrowDown: [1, 0],
  ArrowLeft: [0, -1],
  ArrowRight: [0, 1],
};

interface Column<Row> {
  heading: TemplateResult;
  cell(row: Row, rowIndex: number): TemplateResult;
}

/**
 * `boxes` has the heading of each box. Those in `presenceBoxes` say that somebody is there: without a tick they read
 * "A", absent. `ticks.ts` explains the `options`.
 */
export function createPeopleSheet<const Boxes extends Record<string, string>>(
  boxes: Boxes,
  presenceBoxes: readonly (keyof Boxes & string)[] = [],
  options: Parameters<typeof createTicks>[1] = {},
) {
  type Box = keyof Boxes & string;
  type Row = SheetRow<Box>;
  const allBoxes = Object.keys(boxes) as Box[];
  const ticks = createTicks(allBoxes, options);
  const selection = store({
    /** The id of the person whose reason for being away is shown. */
    reasonOf: '',
    /** Row and column of the one box that the Tab key reaches: arrow keys lead to the others. */
    tabStop: [0, 0] as readonly [number, number],
  });

  function moveFocus(event: KeyboardEvent) {
    const step = arrowSteps[event.key];
    if (!step) return;
    const [down, right] = step;
    const [row, column] = selection.tabStop;
    const table = event.currentTarget as HTMLTableElement;
    const next = table.tBodies[0]!.rows[row + down]?.querySelectorAll<HTMLElement>('.box')[column + right];
    event.preventDefault();
    next?.focus();
  }
  function isTabStop(rowIndex: number, column: number) {
    const lastRow = ticks.state.rows!.length - 1;
    return rowIndex === Math.min(selection.tabStop[0], lastRow) && column === selection.tabStop[1];
  }
  /** Who is ticked only as late is saved as late, not as absent. */
  const isOnlyLate = (row: Row) =>
    !presenceBoxes.some(box => ticks.isTicked(row, box)) && allBoxes.some(box => ticks.isTicked(row, box));
  function boxCell(row: Row, box: Box, rowIndex: number, column: number) {
    const ticked = ticks.isTicked(row, box);
    const locked = row.locked?.includes(box);
    const isPresence = presenceBoxes.includes(box);
    const absent = !locked && !ticked && isPresence && !isOnlyLate(row);
    /** Screen readers add whether the box is ticked, and "A/P, ticked" doesn't say which of the two it means. */
    const name = `${boxes[box]}, ${row.name}${isPresence ? ' is present' : ''}${locked ? ', locked' : ''}`;
    function mark() {
      if (ticked) return icon('check');
      if (locked) return icon('lock');
      return absent ? 'A' : '';
    }
    return html`<td role="cell"><button class="box ${locked ? 'is-locked' : ''} ${absent ? 'is-absent' : ''}" role="checkbox"
      aria-checked=${ticked} aria-label=${name}
      tabindex=${isTabStop(rowIndex, column) ? 0 : -1} @focus=${() => {
        selection.tabStop = [rowIndex, column];
      }}
      @click=${() => ticks.tap(row, box)}><i>${mark()}</i></button></td>`;
  }

  const boxColumn = (box: Box, column: number): Column<Row> => ({
    heading: html`<th role="columnheader">${boxes[box]}</th>`,
    cell: (row, rowIndex) => boxCell(row, box, rowIndex, column),
  });
  const textColumn = ([heading, textOf]: [string, (row: Row) => unknown]): Column<Row> => ({
    heading: html`<th role="columnheader">${heading}</th>`,
    cell: row => html`<td role="cell">${textOf(row)}</td>`,
  });
  const dayColumn = ([day, letterOf]: [string, (row: Row) => string]): Column<Row> => ({
    heading: html`<th role="columnheader" class="earlier">${day}</th>`,
    cell(row) {
      const letter = letterOf(row);
      return html`<td role="cell" class="earlier ${letter}">${letter}</td>`;
    },
  });
  function awayList(rows: readonly Row[]) {
    const away = rows.filter(row => row.awayReason);
    const chosen = away.find(({ id }) => id === selection.reasonOf);
    if (!away.length) return '';
    return html`<section class="sheet-away"><h2>Students on leave</h2>
      <div class="choices">${away.map(
        ({ id, name }) =>
          html`<button class="chip" aria-expanded=${id === chosen?.id} @click=${() => {
            selection.reasonOf = id === selection.reasonOf ? '' : id;
          }}>${name}</button>`,
      )}</div>
      ${chosen ? html`<p role="status">${chosen.awayReason}</p>` : ''}</section>`;
  }

  return {
    ...ticks,
    /** Shows these rows, with the unsaved taps of the draft `name`. */
    fill(rows: readonly Row[] | undefined, name?: string) {
      ticks.fill(rows, name);
      Object.assign(selection, { reasonOf: '', tabStop: [0, 0] });
    },
    view({ notice, shownBoxes = allBoxes, textColumns, earlierDays = {}, whenEmpty }: ViewOptions<Box> = {}) {
      const { rows } = ticks.state;
      if (!rows?.length) return noRowsYet('people', !!rows, whenEmpty);
      const columns = [
        ...(WEB && room.isWide ? Object.entries(earlierDays).map(dayColumn) : []),
        ...(textColumns ? Object.entries(textColumns).map(textColumn) : shownBoxes.map(boxColumn)),
      ];
      const personRow = (row: Row, rowIndex: number) => html`<tr role="row" class=${row.awayReason ? 'is-away' : ''}>
        <th role="rowheader"><small>${rowIndex + 1}</small>${row.name}</th>${columns.map(({ cell }) => cell(row, rowIndex))}</tr>`;
      return html`${notice ? html`<p class="sheet-notice" role="status">${icon('alert')}${notice}</p>` : ''}
        ${awayList(rows)}
        <table class="people-sheet" role="table" @keydown=${textColumns ? undefined : moveFocus}>
          <thead role="rowgroup"><tr role="row"><th role="columnheader">Name</th>${columns.map(({ heading }) => heading)}</tr></thead>
          <tbody role="rowgroup">${rows.map(personRow)}</tbody></table>`;
    },
  };
}
