/**
 * The day or the month that a screen tells of, and the way to others: arrows, the device's calendar, a list of months.
 *
 *   const state = store({ period: dayOf(schoolDay()) });
 *   periodBar(state.period, period => load(period))
 */
import { html } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { isDay } from '../../contract/dates.ts';
import { dateText, plusDays, schoolDay } from './dates.ts';
import { icon } from './icons.ts';
import { settings } from './settings.ts';
import { typed } from './typed.ts';

/** Both days belong to it; they are the same for a single day. */
export interface Period {
  from: string;
  to: string;
}
export const dayOf = (day: string): Period => ({ from: day, to: day });
/** The month of a day, or one that lies some months from it. */
export function monthOf(day: string, months = 0): Period {
  const [year, month] = day.split('-').map(Number) as [number, number];
  const text = (time: number) => new Date(time).toISOString().slice(0, 10);
  return { from: text(Date.UTC(year, month - 1 + months, 1)), to: text(Date.UTC(year, month + months, 0)) };
}
const isOneDay = ({ from, to }: Period) => from === to;
/** Days follow on days, months on months. */
export const shiftPeriod = (period: Period, by: 1 | -1) =>
  isOneDay(period) ? dayOf(plusDays(period.from, by)) : monthOf(period.from, by);
/** The running month and those before it. */
export const lastMonths = (count = 12) => Array.from({ length: count }, (_, back) => monthOf(schoolDay(), -back));
export const periodText = (period: Period) => dateText(period.from, isOneDay(period) ? 'dd Mmm yyyy' : settings.month);

/** The control lies unseen over the text that it changes. */
function control(period: Period, change: (period: Period) => unknown, months: readonly Period[] = lastMonths()) {
  if (isOneDay(period)) {
    return html`<input type="date" aria-label="Day" .value=${live(period.from)}
      @click=${(event: Event) => (event.target as HTMLInputElement).showPicker()}
      @change=${(event: Event) => isDay(typed(event)) && change(dayOf(typed(event)))}>`;
  }
  // The arrows lead further than the list.
  const all = months.some(({ from }) => from === period.from) ? months : [...months, period];
  return html`<select aria-label="Month" @change=${(event: Event) => change(monthOf(typed(event)))}>${all.map(
    month =>
      html`<option value=${month.from} .selected=${live(month.from === period.from)}>${periodText(month)}</option>`,
  )}</select>`;
}

/** `months` are those of the list, where others than the last ones are wanted. */
export function periodBar(period: Period, change: (period: Period) => unknown, months?: readonly Period[]) {
  const what = isOneDay(period) ? 'day' : 'month';
  return html`<div class="period">
    <button class="tool" aria-label="Previous ${what}" @click=${() => change(shiftPeriod(period, -1))}>${icon('back')}</button>
    <span><b role="status">${periodText(period)}</b>${icon('down')}${control(period, change, months)}</span>
    <button class="tool" aria-label="Next ${what}" @click=${() => change(shiftPeriod(period, 1))}>${icon('next')}</button>
  </div>`;
}
