/** The tiles of the dashboard. A tap on a title unfolds the tile's details, which can be shown month by month. */
import { html, type TemplateResult } from 'lit-html';
import { hueOf } from '../../../kit/avatar.ts';
import { dateText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { type IconName, icon } from '../../../kit/icons.ts';

/** The key of the one tile whose details are unfolded. */
const state = store({ open: '' });

interface Tile {
  /** The subject of the tile, as "Fee". Screen readers say it before the title, and it decides the icon's colour. */
  name: string;
  /** An id for tiles that share their name. */
  key?: string;
  title: string;
  icon?: IconName;
  /** A small line under the title. */
  about?: string | undefined;
  /** A short text to the right of the title. */
  note?: string;
  /** Buttons beside the title. A `main` button stands out, as "Pay Now" while something is owed. */
  actions?: { label: string; main?: boolean; run(): unknown }[];
  /** Called when somebody taps a tile that leads to another screen. */
  go?(): unknown;
  /** Draws the details that a tap unfolds. */
  details?(): TemplateResult;
}
export const tile = ({ name, key = name, title, about, icon: iconName, note, details, actions, go }: Tile) => {
  const line = html`${iconName ? html`<span class="kind tone" style=${hueOf(name)}>${icon(iconName)}</span>` : ''}<b>${title} ${about ? html`<small>${about}</small>` : ''}</b> ${note ? html`<span>${note}</span>` : ''}`;
  const buttons = actions
    ? html`<div class="actions">${actions.map(
        ({ label, main, run }) => html`<button class=${main ? 'chip now' : 'chip'} @click=${run}>${label}</button>`,
      )}</div>`
    : '';
  if (go) return html`<section class="tile"><button @click=${go}>${line}${icon('next')}</button></section>`;
  if (!details) return html`<section class="tile"><p>${line}</p>${buttons}</section>`;
  const open = state.open === key;
  return html`<section class="tile ${open ? 'open' : ''}">
    <button aria-expanded=${open} aria-label="${title.startsWith(name) ? '' : `${name}: `}${title} ${about ?? ''} ${note ?? ''}" @click=${() => {
      state.open = open ? '' : key;
    }}>${line}${icon('down')}</button>${buttons}
    ${open ? html`<div class="details">${details()}</div>` : ''}
  </section>`;
};

/** Returns "05 Mar" for a date that ends in "03-05". */
export const dayAndMonth = (date: string) => dateText(`2000-${date.slice(-5)}`, 'dd Mmm');
export const monthTitle = (key: string) => dateText(`${key}-01`, 'Mmm - yyyy');
export const attendanceTitle = (lastAbsence: string | undefined) =>
  lastAbsence ? `Last Absent on ${dayAndMonth(lastAbsence)}` : 'No absents';

export interface Month {
  /** "YYYY-MM" */
  key: string;
  title: string;
  view(): TemplateResult;
}
/**
 * Returns a function that draws one month with buttons to the month before and after it. It shows `first` until
 * somebody chooses another one. After the last month comes the first again.
 */
export function createMonthView() {
  const chosen = store({ key: '', from: '' });
  return (months: readonly Month[], first: string) => {
    // `first` changes when a new month begins. Then a choice from the old month doesn't count any more.
    const wanted = chosen.from === first ? chosen.key : first;
    const index = Math.max(
      0,
      months.findIndex(({ key }) => key === wanted),
    );
    const step = (by: number) => () => {
      Object.assign(chosen, { key: months[(index + by + months.length) % months.length]!.key, from: first });
    };
    const month = months[index];
    return month
      ? html`<div class="month">
          <button class="tool" aria-label="Previous month" @click=${step(-1)}>${icon('back')}</button><b role="status">${month.title}</b>
          <button class="tool" aria-label="Next month" @click=${step(1)}>${icon('next')}</button></div>${month.view()}`
      : html`<p class="none">No records found</p>`;
  };
}
