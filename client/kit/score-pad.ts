/** The keypad of a sheet of scores: its keys, and what each writes for the person who is chosen in the sheet. */
import { html } from 'lit-html';
import { digitKeys, keyButtons } from './keypad.ts';
import { say } from './messages.ts';
import { isLocked, type OpenPad, type Pad, ratings, type ScoreRow } from './scores.ts';

/** More grades have no room on the keypad. */
const mostGradeKeys = 10;

/** What the keypad needs from the sheet. */
interface Sheet {
  state: {
    /** The next digit begins a new number. */
    beginsNumber: boolean;
    isPadOpen: boolean;
  };
  activeRow(): ScoreRow | undefined;
  changeActiveRow(values: Partial<ScoreRow>): void;
  /** Chooses the next person, or the one before. */
  move(by: 1 | -1): unknown;
  close(): void;
}
export function createScorePad({ state, activeRow, changeActiveRow, move, close }: Sheet) {
  /** Nobody can have more than `maximum`. Most marks are below `expectedMaximum`, which only decides when to go on. */
  function typeDigit(digit: string, maximum: number, expectedMaximum = maximum) {
    const { cells, absent } = activeRow()!;
    const earlierDigits = state.beginsNumber || absent ? '' : cells[0];
    const value = Number(earlierDigits + digit);
    if (value > maximum) return say(`Maximum marks is ${maximum}`);
    changeActiveRow({ cells: [String(value)], absent: false });
    state.beginsNumber = false;
    // When 50 is the most that is expected, no digit can follow a "6", so the next person is chosen.
    const takesNoMoreDigits = value === 0 || value * 10 > expectedMaximum;
    return takesNoMoreDigits ? move(1) : undefined;
  }
  function rate(area: number, rating: string) {
    const { cells } = activeRow()!;
    const rated = cells.map((cell, column) => (column === area ? rating : cell));
    changeActiveRow({ cells: rated });
    // The next person follows after the last missing rating, but not after a correction.
    return cells.includes('') && !rated.includes('') ? move(1) : undefined;
  }
  function typeGrade(grade: string) {
    changeActiveRow({ cells: [grade], absent: false });
    return move(1);
  }

  const noScores = () => activeRow()!.cells.map(() => '');
  const clear = () => changeActiveRow({ cells: noScores(), absent: false });
  const markAbsent = () => changeActiveRow({ cells: noScores(), absent: true });

  function keysOf(pad: OpenPad) {
    if ('grades' in pad)
      return html`<div class="keypad">${keyButtons(pad.grades.slice(0, mostGradeKeys), typeGrade)}</div>`;
    if ('maximum' in pad)
      return html`<div class="keypad">${keyButtons(digitKeys, key => typeDigit(key, pad.maximum, pad.expectedMaximum))}</div>`;
    return html`<div class="heads">${pad.ratedAreas.map(
      (name, area) => html`<div role="group" aria-label=${name}><small>${name}</small>
                <span class="keypad">${keyButtons(ratings, rating => rate(area, rating))}</span></div>`,
    )}</div>`;
  }

  return {
    /** What a key of the keyboard does here; undefined when it does nothing. */
    actionOfKey(key: string, pad: Pad): (() => unknown) | undefined {
      if (key === 'ArrowUp') return () => move(-1);
      if (key === 'ArrowDown') return () => move(1);
      if (isLocked(pad) || !state.isPadOpen) return undefined;
      if (key === 'Backspace') return clear;
      if ('maximum' in pad && /^\d$/.test(key)) return () => typeDigit(key, pad.maximum, pad.expectedMaximum);
      return undefined;
    },
    view(pad: OpenPad) {
      const tools: [label: string, run: () => unknown][] = [
        ['Up', () => move(-1)],
        ['Down', () => move(1)],
        ['Clear', clear],
      ];
      // In a sheet of ratings nobody is marked as absent.
      if (!('ratedAreas' in pad)) tools.push(['Abs', markAbsent]);
      tools.push(['Close', close]);
      return html`<div class="score-pad" role="group" aria-label="Keypad for ${activeRow()!.name}">
      ${keysOf(pad)}
      <div class="tools">${tools.map(([label, run]) => html`<button @click=${run}>${label}</button>`)}</div>
    </div>`;
    },
  };
}
