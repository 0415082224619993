/**
 * The scores of a whole class as a table, for wide windows. Its `pad` tells which scores can be typed in the cells, or
 * why none can. Tab, Enter and the arrow keys lead from one cell to the next, as `desk.ts` does it for all tables.
 */
import './score-table.css';
import { html } from 'lit-html';
import { say } from './messages.ts';
import type { ScoreTable } from './room.ts';
import { isLocked, type OpenPad, type Pad, type ScoreRow, scoreKeys, scoreText } from './scores.ts';
import { numberTyped } from './typed.ts';

/** The score for a typed text, or undefined when there is no such score. An empty text removes the score. */
function scoreOf(text: string, pad: OpenPad) {
  if (!text) return '';
  if (!('maximum' in pad)) return scoreKeys(pad).find(one => one.toLowerCase() === text.toLowerCase());
  return /^\d+$/.test(text) && Number(text) <= pad.maximum ? String(Number(text)) : undefined;
}
/** The message after a text that is no score. */
function allowedScoresText(text: string, pad: OpenPad) {
  if (!('maximum' in pad)) return `Possible: ${scoreKeys(pad).join(', ')}`;
  // Somebody who has typed "45.5" would look in vain for what is too high.
  return Number(text) > pad.maximum ? `Maximum marks is ${pad.maximum}` : 'Marks are whole numbers';
}

/** Whether a person can be marked as absent: with marks and grades, but not with ratings. */
const allowsAbsent = (pad: Pad): pad is OpenPad => !isLocked(pad) && !('ratedAreas' in pad);
/** What to type for an absent person: "a", or "abs" where "a" stands for the grade "A". */
const absentWord = (pad: OpenPad) => (scoreOf('a', pad) ? 'abs' : 'a');

function cellOf(row: ScoreRow, column: number, { pad, columns, write }: ScoreTable) {
  const shown = scoreText(row, column);
  if (isLocked(pad)) {
    const whyLocked = pad;
    return html`<input readonly aria-label="${columns[column]}, ${row.name}" .value=${shown}
      @focus=${() => say(whyLocked)}>`;
  }
  const writeScore = (value: string) =>
    write(row, { cells: row.cells.map((cell, index) => (index === column ? value : cell)), absent: false });
  const checkWhileTyping = numberTyped((text, input) => {
    const score = scoreOf(text.trim(), pad);
    if (score !== undefined) return writeScore(score);
    // Letters may be the beginning of a grade or of "Abs", so they get no message yet.
    const isNumberTooHigh = 'maximum' in pad && Number(input.value) > pad.maximum;
    if (!isNumberTooHigh) return undefined;
    say(allowedScoresText(input.value, pad));
    input.value = shown;
  });
  const checkWhenLeft = ({ target }: Event) => {
    const input = target as HTMLInputElement;
    const text = input.value.trim();
    if (text === shown || scoreOf(text, pad) !== undefined) return;
    if (allowsAbsent(pad) && /^a(bs?)?$/i.test(text)) {
      input.value = 'Abs';
      return write(row, { cells: row.cells.map(() => ''), absent: true });
    }
    input.value = shown;
    say(allowedScoresText(text, pad));
  };
  return html`<input aria-label="${columns[column]}, ${row.name}" autocomplete="off" .value=${shown}
    @input=${checkWhileTyping} @blur=${checkWhenLeft} @focus=${({ target }: Event) => (target as HTMLInputElement).select()}>`;
}

export const scoreTable = (sheet: ScoreTable) => html`<div class="score-table"><table class="people-sheet">
    <thead><tr><th scope="col">Name</th>${sheet.columns.map(column => html`<th scope="col">${column}</th>`)}
      ${sheet.sideColumns.map(({ name, open }) => html`<th scope="col" class="beside"><button @click=${open}>${name}</button></th>`)}</tr></thead>
    <tbody>${sheet.rows.map(
      (row, rowIndex) => html`<tr class=${row.absent ? 'is-away' : ''}>
        <th scope="row"><small>${rowIndex + 1}</small>${row.name}</th>
        ${sheet.columns.map((_, column) => html`<td>${cellOf(row, column, sheet)}</td>`)}
        ${sheet.sideColumns.map(({ cell }) => html`<td class="beside">${cell(row.id)}</td>`)}</tr>`,
    )}</tbody></table></div>
  ${allowsAbsent(sheet.pad) ? html`<p class="score-hint">“${absentWord(sheet.pad)}” stands for absent.</p>` : ''}`;
