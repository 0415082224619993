/**
 * A row of a list with a date and a text. Only the first line of the text shows until it is tapped.
 *
 *   foldedRow({ key: `sms ${id}`, date, text, note: 'Used 30' })
 */
import './fold.css';
import { html } from 'lit-html';
import { dateBlock } from './dateblock.ts';
import { store } from './draw.ts';
import { icon } from './icons.ts';

const unfolded = store({} as Record<string, boolean>);

interface FoldedRow {
  /** Identifies the row among all folded rows of the page. */
  key: string;
  date: string;
  text: string;
  /** A small text under the row's text. */
  note: string;
}
export const foldedRow = ({ key, date, text, note }: FoldedRow) => html`<li class="folded">
  ${dateBlock(date)}
  <div><button aria-expanded=${!!unfolded[key]} @click=${() => {
    unfolded[key] = !unfolded[key];
  }}>${text}</button><small>${note}</small></div>${icon('down')}</li>`;
