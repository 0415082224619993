/**
 * A sheet with a row for each person and boxes to tick: who is present, who came late.
 *
 *   const sheet = createPeopleSheet({ present: 'A/P', late: 'L' }, ['present']);   // an empty "A/P" reads "A"
 *   sheet.fill(students.map(one => ({ id: one.id, name: one.name, ticks: { present: true } })));
 *   // sheet.view() draws it, sheet.state.rows has what is ticked.
 */
import './people-sheet.css';
import { html } from 'lit-html';
import { readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';
import { icon } from './icons.ts';
import { type EmptyNote, noRowsYet } from './no-rows.ts';
import { room } from './room.ts';

export interface SheetRow<Box extends string> {
  id: string;
  name: string;
  ticks: Partial<Record<Box, boolean>>;
  /** Why the person is away. The row is then tinted, and the person is listed above the rows with this reason. */
  awayReason?: string | undefined;
  /** Locked boxes: a first tap unlocks one, the next tap changes it. */
  locked?: readonly Box[];
}
interface ViewOptions<Box extends string> {
  /** A line above the rows, as "The Attendance is already taken". */
  notice?: string | undefined;
  /** The boxes to show; all of them when this is left out. */
  boxes?: readonly Box[];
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

/** The unsaved taps on the boxes of one person. Phones keep them in drafts, so the names of the fields stay. */
interface Taps<Box extends string> {
  /** Whether each tapped box is ticked now. */
  ticks: Partial<Record<Box, boolean>>;
  /** The locked boxes that a tap has unlocked. */
  opened?: readonly Box[];
}

/**
 * `boxes` has the heading of each box. Those in `presenceBoxes` say that somebody is there: without a tick they read
 * "A", absent.
 */
export function createPeopleSheet<const Boxes extends Record<string, string>>(
  boxes: Boxes,
  presenceBoxes: readonly (keyof Boxes & string)[] = [],
) {
  type Box = keyof Boxes & string;
  type Row = SheetRow<Box>;
  const state = store({
    rows: undefined as readonly Row[] | undefined,
    /** The id of the person whose reason for being away is shown. */
    reasonOf: '',
    /** Row and column of the one box that the Tab key reaches: arrow keys lead to the others. */
    tabStop: [0, 0] as readonly [number, number],
  });
  /**
   * The rows as the server has them, in the same order as `state.rows`. What differs from them is kept on the device,
   * as a draft.
   */
  let savedRows: readonly Row[] = [];
  /** The boxes that a save has sent, by the id of their row. They count as changed until the server confirms them. */
  const unconfirmed = new Map<string, readonly Box[]>();
  let draftName = '';
  const allBoxes = Object.keys(boxes) as Box[];
  const isTicked = (row: Row | undefined, box: Box) => !!row?.ticks[box];
  const savedRowOf = ({ id }: Row) => savedRows.find(row => row.id === id);
  /** Whether a row is as the server has it. A box that was unlocked counts as a change, even without a new tick. */
  const isSame = (row: Row, saved: Row | undefined) =>
    row === saved ||
    (row.locked?.length === saved?.locked?.length &&
      allBoxes.every(box => isTicked(row, box) === isTicked(saved, box)));
  const changedRows = () =>
    (state.rows ?? []).filter((row, index) => !isSame(row, savedRows[index]) || unconfirmed.has(row.id));
  function tappedBoxes(row: Row) {
    const savedRow = savedRowOf(row);
    const sent = unconfirmed.get(row.id);
    return allBoxes.filter(box => isTicked(row, box) !== isTicked(savedRow, box) || sent?.includes(box));
  }
  /** The draft has only the boxes that were tapped: colleagues may change the others meanwhile. */
  function keepDraft() {
    if (!draftName) return;
    const rows = changedRows().map(row => {
      const ticks = Object.fromEntries(tappedBoxes(row).map(box => [box, isTicked(row, box)]));
      const opened = savedRowOf(row)?.locked?.filter(box => !row.locked?.includes(box)) ?? [];
      return [row.id, { ticks, opened }];
    });
    writeDraft(draftName, rows.length ? JSON.stringify(Object.fromEntries(rows)) : '');
  }
  const withTaps = (row: Row, { ticks, opened = [] }: Taps<Box>): Row => ({
    ...row,
    ticks: { ...row.ticks, ...ticks },
    ...(row.locked && { locked: row.locked.filter(box => !opened.includes(box)) }),
  });
  function change(row: Row, values: Partial<Row>) {
    state.rows = state.rows?.map(one => (one.id === row.id ? { ...one, ...values } : one));
    keepDraft();
  }
  function tap(row: Row, box: Box) {
    if (row.locked?.includes(box)) change(row, { locked: row.locked.filter(one => one !== box) });
    else change(row, { ticks: { ...row.ticks, [box]: !row.ticks[box] } });
  }

  function moveFocus(event: KeyboardEvent) {
    const step = arrowSteps[event.key];
    if (!step) return;
    const [down, right] = step;
    const [row, column] = state.tabStop;
    const table = event.currentTarget as HTMLTableElement;
    const next = table.tBodies[0]!.rows[row + down]?.querySelectorAll<HTMLElement>('.box')[column + right];
    event.preventDefault();
    next?.focus();
  }
  function boxCell(row: Row, box: Box, rowIndex: number, column: number) {
    const lastRow = state.rows!.length - 1;
    const isTabStop = rowIndex === Math.min(state.tabStop[0], lastRow) && column === state.tabStop[1];
    const ticked = isTicked(row, box);
    const locked = row.locked?.includes(box);
    const absent = !locked && !ticked && presenceBoxes.includes(box);
    let mark: unknown = absent ? 'A' : '';
    if (locked) mark = icon('lock');
    if (ticked) mark = icon('check');
    return html`<td role="cell"><button class="box ${locked ? 'is-locked' : ''} ${absent ? 'is-absent' : ''}" role="checkbox"
      aria-checked=${ticked} aria-label="${boxes[box]}, ${row.name}${locked ? ', locked' : ''}"
      tabindex=${isTabStop ? 0 : -1} @focus=${() => {
        state.tabStop = [rowIndex, column];
      }}
      @click=${() => tap(row, box)}><i>${mark}</i></button></td>`;
  }
  function awayList(rows: readonly Row[]) {
    const away = rows.filter(row => row.awayReason);
    const chosen = away.find(({ id }) => id === state.reasonOf);
    if (!away.length) return '';
    return html`<section class="sheet-away"><h2>Students on leave</h2>
      <div class="choices">${away.map(
        ({ id, name }) =>
          html`<button class="chip" aria-expanded=${id === chosen?.id} @click=${() => {
            state.reasonOf = id === state.reasonOf ? '' : id;
          }}>${name}</button>`,
      )}</div>
      ${chosen ? html`<p role="status">${chosen.awayReason}</p>` : ''}</section>`;
  }

  return {
    state,
    change,
    /** Shows these rows, with the unsaved taps of the draft `name`. */
    fill(rows: readonly Row[] | undefined, name = '') {
      draftName = name;
      savedRows = rows ?? [];
      unconfirmed.clear();
      const draft = name && readDraft(name);
      const taps: Record<string, Taps<Box>> = draft ? JSON.parse(draft) : {};
      Object.assign(state, {
        rows: rows?.map(row => (taps[row.id] ? withTaps(row, taps[row.id]!) : row)),
        reasonOf: '',
        tabStop: [0, 0],
      });
      // Some of these taps may have been saved although no answer came: the draft drops them.
      if (rows) keepDraft();
    },
    /** The rows with unsaved taps. */
    changedRows,
    isChanged: () => changedRows().length > 0,
    /**
     * Has to be called before a save sends the taps. If no answer comes, the server may have saved them all the same.
     * So a box that the person then sets back still counts as changed, and the next save sends it again.
     */
    markUnconfirmed() {
      for (const row of changedRows()) unconfirmed.set(row.id, tappedBoxes(row));
    },
    /**
     * Treats `rows` as saved: either the server has them now, or the person gives up the unsaved taps. The draft keeps
     * only later taps.
     */
    markSaved(rows = state.rows) {
      savedRows = rows ?? [];
      unconfirmed.clear();
      keepDraft();
    },
    view({ notice, boxes: shown = allBoxes, textColumns, earlierDays = {}, whenEmpty }: ViewOptions<Box> = {}) {
      const { rows } = state;
      const days = WEB && room.isWide ? Object.entries(earlierDays) : [];
      const headings = textColumns ? Object.keys(textColumns) : shown.map(box => boxes[box]);
      function cellsOf(row: Row, rowIndex: number) {
        if (textColumns) return Object.values(textColumns).map(textOf => html`<td role="cell">${textOf(row)}</td>`);
        return shown.map((box, column) => boxCell(row, box, rowIndex, column));
      }
      if (!rows?.length) return noRowsYet('people', !!rows, whenEmpty);
      const dayHeadings = days.map(([day]) => html`<th role="columnheader" class="earlier">${day}</th>`);
      const columnHeadings = headings.map(heading => html`<th role="columnheader">${heading}</th>`);
      function personRow(row: Row, rowIndex: number) {
        const dayCells = days.map(([, letterOf]) => {
          const letter = letterOf(row);
          return html`<td role="cell" class="earlier ${letter}">${letter}</td>`;
        });
        return html`<tr role="row" class=${row.awayReason ? 'is-away' : ''}>
          <th role="rowheader"><small>${rowIndex + 1}</small>${row.name}</th>${dayCells}${cellsOf(row, rowIndex)}</tr>`;
      }
      return html`${notice ? html`<p class="sheet-notice" role="status">${icon('alert')}${notice}</p>` : ''}
        ${awayList(rows)}
        <table class="people-sheet" role="table" @keydown=${textColumns ? undefined : moveFocus}>
          <thead role="rowgroup"><tr role="row"><th role="columnheader">Name</th>${dayHeadings}${columnHeadings}</tr></thead>
          <tbody role="rowgroup">${rows.map(personRow)}</tbody></table>`;
    },
  };
}
