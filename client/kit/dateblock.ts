/** Dates as lists show them: "Apr '18" over the day, or in a column. */
import { html } from 'lit-html';
import { dateText } from './dates.ts';

export const dateBlock = (date: string) => html`<time class="date" datetime=${date.slice(0, 10)}>
  ${dateText(date, "Mmm 'yy")}<b>${dateText(date, 'dd')}</b></time>`;

export const dayCell = (date: string) =>
  html`<time class="one-line" datetime=${date.slice(0, 10)}>${dateText(date, 'dd Mmm yyyy')}</time>`;
