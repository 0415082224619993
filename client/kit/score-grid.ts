/**
 * A sheet for the scores of many people, with its own keypad: marks, grades, or ratings under several headings.
 *
 *   const grid = createScoreGrid();
 *   grid.fill(students.map(one => ({ id: one.id, name: one.name, cells: [''] })));
 *   grid.view(['Marks'], { maximum: 100 })   // grid.state.rows has what was typed
 */
import './people-sheet.css';
import './score-grid.css';
import { html, nothing } from 'lit-html';
import { drawn, store } from './draw.ts';
import { say } from './messages.ts';
import { noRowsYet } from './no-rows.ts';
import { room, type SideColumn } from './room.ts';
import { createScorePad } from './score-pad.ts';
import { isLocked, type Pad, type ScoreRow, scoreText } from './scores.ts';
import { focusHeading } from './screens.ts';
import { isGoingThroughOptions } from './select.ts';

/** Puts the cursor into the first score of a row, in the table that wide windows show. */
async function focusCell(row: number) {
  await drawn();
  document.querySelectorAll('.score-table tbody tr')[row]?.querySelector('input')?.focus();
}

/** Focuses the row of the person whose scores are being typed, in the sheet that narrow windows show. */
const focusActiveRow = () =>
  document.querySelector<HTMLElement>('.score-list [aria-current] button')?.focus({ preventScroll: true });

const hasMissingScore = ({ cells, absent }: ScoreRow) => !absent && cells.includes('');

/** `onChange` is called after every score that the person has typed. */
export function createScoreGrid(onChange = () => {}) {
  const state = store({
    rows: undefined as readonly ScoreRow[] | undefined,
    /** The id of the person whose scores are being typed. */
    activeId: '',
    /** The next digit begins a new number. */
    beginsNumber: true,
    isPadOpen: false,
    /** The id of the person whose scores were typed since somebody was chosen. */
    typedId: '',
    /** The id of the person who got scores just before the active one was chosen. */
    typedBeforeId: '',
  });
  const rows = () => state.rows ?? [];
  const activeRow = () => rows().find(({ id }) => id === state.activeId);
  /** The row that the Tab key reaches: the active one, or at first the top one. Arrow keys lead to the others. */
  const focusedRow = () => activeRow() ?? rows()[0];
  const write = ({ id }: Pick<ScoreRow, 'id'>, values: Partial<ScoreRow>) => {
    state.rows = rows().map(row => (row.id === id ? { ...row, ...values } : row));
    onChange();
  };
  function changeActiveRow(values: Partial<ScoreRow>) {
    state.typedId = state.activeId;
    write({ id: state.activeId }, values);
  }
  async function choose(id: string) {
    Object.assign(state, { activeId: id, beginsNumber: true, typedBeforeId: state.typedId, typedId: '' });
    await drawn();
    document.querySelector('.score-list [aria-current]')?.scrollIntoView({ block: 'nearest' });
    // With a keyboard, the focus moves along to the row. After a tap on the keypad it stays on the keypad.
    if (document.activeElement?.closest('.score-list')) focusActiveRow();
  }
  const move = (by: 1 | -1) => {
    const next = rows()[rows().indexOf(focusedRow()!) + by];
    if (next) return choose(next.id);
    // "Down" on the last person ends the number: the next digit begins a new one. "Up" on the first person does
    // nothing.
    return by > 0 ? choose(state.activeId) : undefined;
  };

  function tap(row: ScoreRow, pad: Pad) {
    // A locked pad is the text that says why no scores can be typed.
    if (isLocked(pad)) return say(pad);
    state.isPadOpen = true;
    return choose(row.id);
  }
  const close = () => {
    state.isPadOpen = false;
  };

  const keypad = createScorePad({ state, activeRow, changeActiveRow, move, close });
  const handleKey = (pad: Pad) => (event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey) return;
    const run = keypad.actionOfKey(event.key, pad);
    if (!run) return;
    event.preventDefault();
    void run();
  };
  /**
   * What screen readers say after each key: "Meera Das: 75. Nina Paul: empty" once the keypad has gone on to Nina. People
   * who don't see that would type the next marks for the wrong student.
   */
  function spokenText(columns: readonly string[]) {
    const describe = (row: ScoreRow) => {
      const scores = columns.flatMap((column, index) => {
        const score = scoreText(row, index);
        return score ? [columns.length > 1 ? `${column} ${score}` : score] : [];
      });
      return `${row.name}: ${scores.join(', ') || 'empty'}`;
    };
    const active = activeRow();
    const typedBefore = rows().find(({ id }) => id === state.typedBeforeId && id !== state.activeId);
    return [typedBefore, active].flatMap(row => (row ? [describe(row)] : [])).join('. ');
  }
  function rowView(row: ScoreRow, index: number, { pad, isTabStop }: { pad: Pad; isTabStop: boolean }) {
    const scoreView = (_: string, column: number) => html`<td role="cell"><span>${scoreText(row, column)}</span></td>`;
    return html`<tr role="row" class=${row.absent ? 'is-away' : ''} @click=${() => tap(row, pad)}
        aria-current=${row.id === state.activeId ? 'true' : nothing}>
      <th role="rowheader"><button tabindex=${isTabStop ? 0 : -1}><small>${index + 1}</small>${row.name}</button></th>
      ${row.cells.map(scoreView)}</tr>`;
  }

  return {
    state,
    fill(rows: readonly ScoreRow[]) {
      Object.assign(state, {
        rows,
        activeId: '',
        beginsNumber: true,
        isPadOpen: false,
        typedId: '',
        typedBeforeId: '',
      });
      // Closing the keypad moves the screen's "Save" from the heading to the foot. If that button had the focus, it has
      // lost it now.
      void focusHeading();
    },
    close,
    /** Lets the person type the first missing score. */
    async startTyping(pad: Pad) {
      const first = rows().find(hasMissingScore);
      if (WEB && isGoingThroughOptions()) return;
      if (WEB && room.isWide) {
        await focusCell(first ? rows().indexOf(first) : 0);
        return;
      }
      if (!first || isLocked(pad)) return;
      await tap(first, pad);
      // A narrow window on a computer has this sheet too. Its keyboard types into the row that has the focus.
      if (WEB) focusActiveRow();
    },
    /** Wide windows show the `sideColumns` beside the scores. */
    view(columns: readonly string[], pad: Pad, sideColumns: readonly SideColumn[] = []) {
      if (!rows().length) return noRowsYet('people', !!state.rows);
      if (WEB && room.isWide && room.drawScores)
        return room.drawScores({ rows: rows(), columns, pad, write, sideColumns });
      const tabStop = focusedRow();
      const rowViews = rows().map((row, index) => rowView(row, index, { pad, isTabStop: row === tabStop }));
      const hasSeveralColumns = columns.length > 1;
      // A phone has room for one whole heading, or for the first two letters of several.
      const shortened = (column: string) => (hasSeveralColumns ? column.slice(0, 2).toUpperCase() : column);
      const headingView = (column: string) =>
        html`<th role="columnheader" aria-label=${column}>${shortened(column)}</th>`;
      return html`<div class="scroll score-list" @keydown=${handleKey(pad)}>
          <table class="people-sheet ${hasSeveralColumns ? 'many' : ''}" role="table">
          <thead role="rowgroup">
            <tr role="row"><th role="columnheader">Name</th>${columns.map(headingView)}</tr></thead>
          <tbody role="rowgroup">${rowViews}</tbody></table></div>
        <p class="spoken" role="status">${state.isPadOpen ? spokenText(columns) : ''}</p>
        ${state.isPadOpen && activeRow() && !isLocked(pad) ? keypad.view(pad) : ''}`;
    },
  };
}
