/** The rows of an answer sheet, for students who fill it and for staff who keep its key. */
import './rows.css';
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';

interface Shown<Row> {
  /** How many options each row has. */
  options: number;
  /** The option that is marked, from 1. */
  chosen(row: Row): number | null | undefined;
  /** Left out where nothing can be marked any more. */
  choose?: ((row: Row, option: number) => unknown) | undefined;
  /** What came of an option, in the review. */
  result?(row: Row, option: number): 'right' | 'wrong' | undefined;
  /** What stands behind the options. */
  tools?(row: Row, at: number): unknown;
}
const resultText = { right: ', right', wrong: ', wrong' };

export function answerRows<Row extends { id: number }>(
  rows: readonly Row[],
  { options, chosen, choose, result, tools }: Shown<Row>,
) {
  const numbers = Array.from({ length: options }, (_, at) => at + 1);
  const circle = (row: Row, option: number) => {
    const isOwn = chosen(row) === option;
    const look = result?.(row, option);
    return html`<button role="radio" aria-checked=${isOwn} aria-label=${`${option}${look ? resultText[look] : ''}`}
      aria-disabled=${choose ? nothing : 'true'} class=${look ?? ''}
      @click=${() => !isOwn && choose?.(row, option)}><i>${option}</i></button>`;
  };
  return html`<p class="answer-heads" aria-hidden="true"><span>S. no</span><span>Options</span>${
    tools ? html`<span>Action</span>` : ''
  }</p><ol class="answer-rows" aria-label="Answers">${repeat(
    rows,
    ({ id }) => id,
    (row, at) => html`<li><span class="place">${at + 1}</span>
      <div role="radiogroup" aria-label=${`Question ${at + 1}`}>${numbers.map(option => circle(row, option))}</div>
      ${tools?.(row, at) ?? ''}</li>`,
  )}</ol>`;
}
