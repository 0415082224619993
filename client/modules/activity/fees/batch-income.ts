/** The money that the students of one batch have paid, day by day, a month at a time. */
import './fees.css';
import { html } from 'lit-html';
import { rupees, signedPaise } from '../../../../contract/money.ts';
import { accountService, type Collected } from '../../../../contract/services/fees.ts';
import { serviceOf } from '../../../frame/server.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { monthOf, type Period, periodBar } from '../../../kit/period.ts';
import { recordRow } from '../../../kit/records.ts';
import { go } from '../../../kit/screens.ts';
import { choosePlace, type Place, placeName } from '../people/places.ts';

const server = serviceOf(accountService);

const figure = (label: string, sum: string) => html`<li><span><b>${amount(sum)}</b>${label}</span></li>`;
async function showIncome(place: Place) {
  const state = store({ month: monthOf(schoolDay()), collected: undefined as Collected | undefined });
  async function showMonth(month: Period) {
    const collected = await ask(server.collected({ batch: place.id, ...month }), { coversPage: true });
    if (collected) Object.assign(state, { month, collected });
    return collected;
  }
  if (!(await showMonth(state.month))) return;
  go({
    title: placeName(place),
    cssClass: 'fees',
    view() {
      const { total: totalOfAllTime, days } = state.collected!;
      const monthTotal = days.reduce((sum, day) => sum + signedPaise(day.amount), 0);
      return html`
        ${periodBar(state.month, showMonth)}
        <ul class="figures" aria-label="Sums">
          ${figure('Total : Rs', totalOfAllTime)}${figure('Monthly Total : Rs', rupees(monthTotal))}</ul>
        ${
          days.length
            ? html`<ul class="list" aria-label="Collections">${days.map(({ day, amount: sum }) =>
                recordRow({ title: dateText(day), afterTitle: html`<b class="figure">${amount(sum)}</b>` }),
              )}</ul>`
            : noRows('money', { text: 'Nothing came in this month' })
        }`;
    },
  });
}
export const chooseBatchIncome = () => choosePlace(showIncome, { list: 'all', purpose: 'to see what it paid' });
