/**
 * A list of texts with their authors, newest first. A text that was just sent has the time "now".
 *
 *   noteList('Previous Remarks', remarks.map(one => ({ title: one.author, text: one.text, time: one.time })))
 */
import './notes.css';
import { html } from 'lit-html';
import { dateText } from './dates.ts';
import { richText } from './richtext.ts';

interface Note {
  title: string;
  text: string;
  time: string;
}
export const noteList = (label: string, all: readonly Note[]) => html`<h2>${label}</h2>
  ${
    all.length
      ? html`<ul class="notes" aria-label=${label}>${all.map(
          ({ title, text, time }) => html`<li class="card">
            <header><b>${title}</b><time>${time === 'now' ? time : dateText(time)}</time></header>
            <div class="rich">${richText(text)}</div></li>`,
        )}</ul>`
      : html`<p class="none">No records found</p>`
  }`;
