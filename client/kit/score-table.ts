/** Scores of a whole class at a desk: cells to type in, with the arrows, Tab and Enter leading from one to the next. */
import './score-table.css';
import { html } from 'lit-html';
import { say } from './messages.ts';
import type { ScoreTable } from './room.ts';
import { type Pad, type ScoreRow, scoreKeys, scoreText } from './scores.ts';

/** The score that somebody means; nothing when there is no such score. */
function scoreOf(text: string, pad: Exclude<Pad, string>) {
  if (!text) return '';
  if (!('digits' in pad)) return scoreKeys(pad).find(one => one.toLowerCase() === text.toLowerCase());
  return /^\d+$/.test(text) && Number(text) <= pad.digits ? String(Number(text)) : undefined;
}
const rule = (pad: Exclude<Pad, string>) =>
  'digits' in pad ? `Maximum marks is ${pad.digits}` : `Possible: ${scoreKeys(pad).join(', ')}`;

function cellOf(row: ScoreRow, column: number, { pad, columns, write }: ScoreTable) {
  const shown = scoreText(row, column);
  if (typeof pad === 'string')
    return html`<input readonly aria-label="${columns[column]}, ${row.name}" .value=${shown} @focus=${() => say(pad)}>`;
  const take = (value: string) =>
    write(row, { cells: row.cells.map((cell, at) => (at === column ? value : cell)), absent: false });
  // A grade has several signs: what is no score yet may become one.
  const type = ({ target }: Event) => {
    const input = target as HTMLInputElement;
    const score = scoreOf(input.value.trim(), pad);
    if (score !== undefined) return take(score);
    if (!('digits' in pad) || !/^\d+$/.test(input.value)) return undefined;
    say(rule(pad));
    input.value = shown;
  };
  const leave = ({ target }: Event) => {
    const input = target as HTMLInputElement;
    const text = input.value.trim();
    if (text === shown || scoreOf(text, pad) !== undefined) return;
    if (!('heads' in pad) && /^a(bs?)?$/i.test(text)) {
      input.value = 'Abs';
      return write(row, { cells: row.cells.map(() => ''), absent: true });
    }
    input.value = shown;
    say(rule(pad));
  };
  return html`<input aria-label="${columns[column]}, ${row.name}" autocomplete="off" .value=${shown}
    @input=${type} @blur=${leave} @focus=${({ target }: Event) => (target as HTMLInputElement).select()}>`;
}

export const scoreTable = (sheet: ScoreTable) => html`<div class="score-table"><table class="people-sheet">
    <thead><tr><th scope="col">Name</th>${sheet.columns.map(column => html`<th scope="col">${column}</th>`)}
      ${sheet.sideColumns.map(({ name, open }) => html`<th scope="col" class="beside"><button @click=${open}>${name}</button></th>`)}</tr></thead>
    <tbody>${sheet.rows.map(
      (row, at) => html`<tr class=${row.absent ? 'is-away' : ''}>
        <th scope="row"><small>${at + 1}</small>${row.name}</th>
        ${sheet.columns.map((_, column) => html`<td>${cellOf(row, column, sheet)}</td>`)}
        ${sheet.sideColumns.map(({ cell }) => html`<td class="beside">${cell(row.id)}</td>`)}</tr>`,
    )}</tbody></table></div>
  ${typeof sheet.pad === 'string' || 'heads' in sheet.pad ? '' : html`<p class="score-hint">“a” stands for absent.</p>`}`;
