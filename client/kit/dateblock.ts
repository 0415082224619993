/** Dates as lists show them. */
import { html } from 'lit-html';
import { dateText } from './dates.ts';

/** "Apr '18", and below it the day. */
export const dateBlock = (date: string) => html`<time class="date" datetime=${date.slice(0, 10)}>
  ${dateText(date, "Mmm 'yy")}<b>${dateText(date, 'dd')}</b></time>`;

/** "17 Apr 2018", for the column of a table. */
export const dayCell = (date: string) =>
  html`<time class="one-line" datetime=${date.slice(0, 10)}>${dateText(date, 'dd Mmm yyyy')}</time>`;
