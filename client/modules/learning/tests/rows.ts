/** The rows of an answer sheet with their options, for students and for staff who mark the right ones. */
import './rows.css';
import { html, nothing } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';

interface RowSettings<Row> {
  /** How many options each row has. */
  optionCount: number;
  /** Returns the number of the marked option, from 1. */
  chosen(row: Row): number | null | undefined;
  /** Called when an option is tapped. Undefined when the rows can't be changed any more. */
  choose?: ((row: Row, option: number) => unknown) | undefined;
  /** Says after the test whether an option was right. */
  result?(row: Row, option: number): 'right' | 'wrong' | undefined;
  /** Draws buttons behind the options of a row. */
  tools?(row: Row, index: number): unknown;
}
/** What screen readers say after the option's number: "2, right". */
const resultText = { right: ', right', wrong: ', wrong' };

export function answerRows<Row extends { id: number }>(
  rows: readonly Row[],
  { optionCount, chosen, choose, result, tools }: RowSettings<Row>,
) {
  const numbers = Array.from({ length: optionCount }, (_, index) => index + 1);
  const circle = (row: Row, option: number) => {
    const isChosen = chosen(row) === option;
    const outcome = result?.(row, option);
    const tap = () => {
      if (!isChosen) choose?.(row, option);
    };
    const label = outcome ? `${option}${resultText[outcome]}` : String(option);
    return html`<button role="radio" aria-checked=${isChosen} aria-label=${label}
      aria-disabled=${choose ? nothing : 'true'} class=${outcome ?? ''}
      @click=${tap}><i>${option}</i></button>`;
  };
  return html`<p class="answer-heads" aria-hidden="true"><span>S. no</span><span>Options</span>${
    tools ? html`<span>Action</span>` : ''
  }</p><ol class="answer-rows" aria-label="Answers">${repeat(
    rows,
    ({ id }) => id,
    (row, index) => html`<li><span class="place">${index + 1}</span>
      <div role="radiogroup" aria-label=${`Question ${index + 1}`}>${numbers.map(option => circle(row, option))}</div>
      ${tools?.(row, index) ?? ''}</li>`,
  )}</ol>`;
}
