/** A date as lists show it: "Apr '18" over the day. */
import { html } from 'lit-html';
import { dateText } from './dates.ts';

export const dateBlock = (date: string) => html`<time class="date" datetime=${date.slice(0, 10)}>
  ${dateText(date, "Mmm 'yy")}<b>${dateText(date, 'dd')}</b></time>`;
