/**
 * The day or month that a screen shows, and the bar to choose another: with arrows, a calendar or a list of months.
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

/** A day or a month. It includes both dates, which are equal for a single day. */
export interface Period {
  from: string;
  to: string;
}
export const dayOf = (day: string): Period => ({ from: day, to: day });
/** The month of a day, or one before or after it: `monthOf("2026-04-17", -1)` is March 2026. */
export function monthOf(day: string, monthsLater = 0): Period {
  const [year, month] = day.split('-').map(Number) as [number, number];
  // `Date` counts months from 0, and takes day 0 for the last day of the month before.
  const monthIndex = month - 1 + monthsLater;
  const dayText = (time: number) => new Date(time).toISOString().slice(0, 10);
  return { from: dayText(Date.UTC(year, monthIndex, 1)), to: dayText(Date.UTC(year, monthIndex + 1, 0)) };
}
const isOneDay = ({ from, to }: Period) => from === to;
/** The next day or month, or with -1 the one before. */
export const shiftPeriod = (period: Period, by: 1 | -1) =>
  isOneDay(period) ? dayOf(plusDays(period.from, by)) : monthOf(period.from, by);
/** The current month and the months before it, newest first. */
export const lastMonths = (count = 12) => Array.from({ length: count }, (_, back) => monthOf(schoolDay(), -back));
export const periodText = (period: Period) =>
  dateText(period.from, isOneDay(period) ? 'dd Mmm yyyy' : settings.monthFormat);

/**
 * The day that somebody is typing on a keyboard, "" while it is incomplete. Each key makes another day of it, so it is
 * opened on Enter or when the field is left. Undefined while nobody types.
 */
let typedDay: string | undefined;
/** The typed day. When the screen was closed meanwhile, nobody is typing any more. */
const dayInField = () => (document.activeElement?.matches('.period input') ? typedDay : undefined);

/** An invisible control over the name of the period. A tap there opens the calendar or the list of months. */
function control(period: Period, change: (period: Period) => unknown, months: readonly Period[] = lastMonths()) {
  if (isOneDay(period)) {
    const stopTyping = () => {
      typedDay = undefined;
    };
    const openDay = (event: Event) => {
      const day = typed(event);
      stopTyping();
      // The device's calendar can also clear the field. The day on view then stays.
      if (isDay(day) && day !== period.from) change(dayOf(day));
    };
    const readKey = (event: KeyboardEvent) => {
      if (event.key === 'Enter') openDay(event);
      // The space bar opens the calendar, where a chosen day opens at once. Escape closes the screen.
      else if (event.key === ' ' || event.key === 'Escape') stopTyping();
      else if (/^(\d|Arrow.*)$/.test(event.key)) typedDay ??= period.from;
    };
    const readDay = (event: Event) => {
      if (typedDay === undefined) openDay(event);
      else typedDay = typed(event);
    };
    const leave = (event: Event) => {
      if (typedDay !== undefined) openDay(event);
    };
    const openCalendar = (event: Event) => {
      stopTyping();
      (event.target as HTMLInputElement).showPicker();
    };
    return html`<input type="date" aria-label="Day" .value=${live(dayInField() ?? period.from)}
      @click=${openCalendar} @focus=${stopTyping} @keydown=${readKey} @change=${readDay} @blur=${leave}>`;
  }
  // With the arrows people can reach a month that the list does not have.
  const choices = months.some(({ from }) => from === period.from) ? months : [...months, period];
  return html`<select aria-label="Month" @change=${(event: Event) => change(monthOf(typed(event)))}>${choices.map(
    month =>
      html`<option value=${month.from} .selected=${live(month.from === period.from)}>${periodText(month)}</option>`,
  )}</select>`;
}

/** Draws the bar. `months` are the months to choose from, by default the last twelve. A bar for days ignores them. */
export function periodBar(period: Period, change: (period: Period) => unknown, months?: readonly Period[]) {
  const what = isOneDay(period) ? 'day' : 'month';
  const typedNow = dayInField() ?? '';
  const shown = isOneDay(period) && isDay(typedNow) ? dayOf(typedNow) : period;
  return html`<div class="period">
    <button class="tool" aria-label="Previous ${what}" @click=${() => change(shiftPeriod(period, -1))}>${icon('back')}</button>
    <span><b role="status">${periodText(shown)}</b>${icon('down')}${control(period, change, months)}</span>
    <button class="tool" aria-label="Next ${what}" @click=${() => change(shiftPeriod(period, 1))}>${icon('next')}</button>
  </div>`;
}
