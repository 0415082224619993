/** The tiles of the dashboard. A tap on a title unfolds the tile's details, which can be shown month by month. */
import { html, nothing, type TemplateResult } from 'lit-html';
import { hueStyle } from '../../../kit/avatar.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { type IconName, icon } from '../../../kit/icons.ts';

/** Only one tile is unfolded at a time. */
const state = store({ unfoldedKey: '' });

interface Tile {
  /** The subject of the tile, as "Fee". Screen readers say it before the title, and it decides the icon's colour. */
  name: string;
  /** Tells tiles with the same name apart. */
  key?: string;
  title: string;
  icon?: IconName;
  /** A small line under the title. */
  about?: string | undefined;
  /** A short text to the right of the title. */
  note?: string;
  /**
   * Buttons beside the title. A `main` button stands out, as "Pay Now" while something is owed. `spoken` is the name for
   * screen readers, where the label alone doesn't say what the button does.
   */
  actions?: { label: string; spoken?: string; main?: boolean; run(): unknown }[];
  /** Called when somebody taps a tile that leads to another screen. */
  go?(): unknown;
  /** Draws the details that a tap unfolds. */
  details?(): TemplateResult;
}
export const tile = ({ name, key = name, title, about, icon: iconName, note, details, actions, go }: Tile) => {
  const tileIcon = iconName ? html`<span class="kind tone" style=${hueStyle(name)}>${icon(iconName)}</span>` : '';
  const smallLine = about ? html`<small>${about}</small>` : '';
  const line = html`${tileIcon}<b>${title} ${smallLine}</b> ${note ? html`<span>${note}</span>` : ''}`;
  const buttons = actions
    ? html`<div class="actions">${actions.map(
        ({ label, spoken, main, run }) =>
          html`<button class=${main ? 'chip highlighted' : 'chip'} aria-label=${spoken ?? nothing} @click=${run}>${label}</button>`,
      )}</div>`
    : '';
  if (go) return html`<section class="tile"><button @click=${go}>${line}${icon('next')}</button></section>`;
  if (!details) return html`<section class="tile"><p>${line}</p>${buttons}</section>`;
  const isOpen = state.unfoldedKey === key;
  const toggle = () => {
    state.unfoldedKey = isOpen ? '' : key;
  };
  const spokenTitle = title.startsWith(name) ? title : `${name}: ${title}`;
  return html`<section class="tile ${isOpen ? 'open' : ''}">
    <button aria-expanded=${isOpen} aria-label="${spokenTitle} ${about ?? ''} ${note ?? ''}" @click=${toggle}>
      ${line}${icon('down')}</button>${buttons}
    ${isOpen ? html`<div class="details">${details()}</div>` : ''}
  </section>`;
};

const leapYear = 2000;
/** Returns "05 Mar" for "2026-03-05", and for "03-05" too. */
export const dayAndMonth = (date: string) => dateText(`${leapYear}-${date.slice(-5)}`, 'dd Mmm');
/** Returns "Mar - 2026" for "2026-03". */
export const monthTitle = (month: string) => dateText(`${month}-01`, 'Mmm - yyyy');
/**
 * The month with which attendance opens: the current one, or the month of `ends` after that day. This is the last day of
 * the session, or of the months that a phone without a connection has.
 */
export const firstShownMonth = (ends: string) => (schoolDay() < ends ? schoolDay() : ends).slice(0, 7);
export const attendanceTitle = (lastAbsence: string | undefined) =>
  lastAbsence ? `Last Absent on ${dayAndMonth(lastAbsence)}` : 'No absents';

export interface Month {
  /** "YYYY-MM" */
  key: string;
  title: string;
  view(): TemplateResult;
}
/**
 * Returns a function that draws one month with buttons to the month before and after it. It shows `startMonth`, mostly
 * the current month, until somebody chooses another one. After the last month of the list comes its first again.
 */
export function createMonthView() {
  /** The chosen month. It counts only for the `startMonth` at which it was chosen, so not any more in the next month. */
  const choice = store({ month: '', startMonth: '' });
  return (months: readonly Month[], startMonth: string) => {
    const shownKey = choice.startMonth === startMonth ? choice.month : startMonth;
    const foundIndex = months.findIndex(({ key }) => key === shownKey);
    const index = Math.max(foundIndex, 0);
    /** `step` is 1 for the next month and -1 for the one before. */
    const turn = (step: 1 | -1) => {
      const chosen = months[(index + step + months.length) % months.length]!;
      Object.assign(choice, { month: chosen.key, startMonth });
    };
    const month = months[index];
    return month
      ? html`<div class="month">
          <button class="tool" aria-label="Previous month" @click=${() => turn(-1)}>${icon('back')}</button><b role="status">${month.title}</b>
          <button class="tool" aria-label="Next month" @click=${() => turn(1)}>${icon('next')}</button></div>${month.view()}`
      : html`<p class="none">No records found</p>`;
  };
}
