/** A date as lists show it: "Apr '18" over the day. */
import { html } from 'lit-html';
import { monthName } from '../../../kit/dates.ts';

export function dateBlock(date: string) {
  const [year = '', month = '', day = ''] = date.slice(0, 10).split('-');
  return html`<time class="date" datetime=${date.slice(0, 10)}>
    ${monthName(Number(month))} ${year.replace('20', "'")}<b>${day}</b></time>`;
}
