/**
 * A list of texts that were written earlier, such as remarks about a student. The caller passes the newest one first.
 *
 *   noteList('Previous Remarks', remarks.map(({ author, text, time }) => ({ title: author, text, time })))
 */
import './notes.css';
import { html } from 'lit-html';
import { dateText } from './dates.ts';
import { richText } from './richtext.ts';

interface Note {
  /** The author, or the title that the author gave the text. */
  title: string;
  text: string;
  /** The server's time, or "now" for a text that was just sent. */
  time: string;
}
export const noteList = (label: string, notes: readonly Note[]) => html`<h2>${label}</h2>
  ${
    notes.length
      ? html`<ul class="notes" aria-label=${label}>${notes.map(
          ({ title, text, time }) => html`<li class="card">
            <header><b>${title}</b><time>${time === 'now' ? time : dateText(time)}</time></header>
            <div class="rich">${richText(text)}</div></li>`,
        )}</ul>`
      : html`<p class="none">No records found</p>`
  }`;
