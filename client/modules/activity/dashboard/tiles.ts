/** The dashboard's tiles: a title line that opens details, at most one at a time, and the months inside. */
import { html, type TemplateResult } from 'lit-html';
import { hueOf } from '../../../kit/avatar.ts';
import { dateText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { type IconName, icon } from '../../../kit/icons.ts';

const state = store({ open: '' });

interface Tile {
  /** What the tile tells of. */
  name: string;
  /** Tells tiles with the same name apart. */
  key?: string;
  title: string;
  icon?: IconName;
  /** Under the title. */
  about?: string | undefined;
  /** Right of the title. */
  note?: string;
  /** Buttons; a `main` one stands out, as "Pay Now" while something is owed. */
  actions?: { label: string; main?: boolean; run(): unknown }[];
  /** Where a tap on the whole tile leads. */
  go?(): unknown;
  /** What a tap unfolds; a tile without details is a line. */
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

/** "05 Mar" of a text that ends in "MM-DD". */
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
/** Shows one month at a time, at first the running one; after the last month comes the first. */
export function createMonths() {
  const chosen = store({ key: '', in: '' });
  return (months: readonly Month[], running: string) => {
    // What was chosen in another month is no wish of today.
    const wanted = chosen.in === running ? chosen.key : running;
    const at = Math.max(
      0,
      months.findIndex(({ key }) => key === wanted),
    );
    const step = (by: number) => () => {
      Object.assign(chosen, { key: months[(at + by + months.length) % months.length]!.key, in: running });
    };
    const month = months[at];
    return month
      ? html`<div class="month">
          <button class="tool" aria-label="Previous month" @click=${step(-1)}>${icon('back')}</button><b role="status">${month.title}</b>
          <button class="tool" aria-label="Next month" @click=${step(1)}>${icon('next')}</button></div>${month.view()}`
      : html`<p class="none">No records found</p>`;
  };
}
