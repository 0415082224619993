/** What the sheets of classes and of the staff have in common. */
import { html } from 'lit-html';
import { type Count, monthFigures, monthsBetween, withLetter } from '../../../../contract/days.ts';
import { attendanceService } from '../../../../contract/services/attendance.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { say } from '../../../kit/messages.ts';
import { leaveUnsaved } from '../../../kit/screens.ts';
import type { Group } from '../state.ts';

export const server = serviceOf(attendanceService);
export const taken = 'The Attendance is already taken';

export interface SentRow {
  /** None while nothing was taken of the person. */
  record: string | null;
  days: string | null;
  id: string;
  name: string;
}
/** Today's letters as every save sends them, of those whom it changes. */
export function marksOf(rows: readonly SentRow[], codes: readonly string[], starts: string, count: Count) {
  const ids = rows.map(({ id }) => id);
  const records = rows.flatMap(({ record }) => record ?? []);
  return {
    ids,
    records,
    days: rows.map(({ days }, at) => withLetter(days, codes[at]!, schoolDay(), starts, count)),
    notified: ids,
    codes,
    mode: records.length === rows.length ? 'O' : 'N',
    date: dateText(schoolDay()),
  };
}

/** Taps belong to their day: whatever ends the page, they are there when the sheet is opened again. */
export const draftOf = ({ id }: Group, subject = '') => `attendance ${schoolDay()} ${id} ${subject}`;
/**
 * What a save begins with: the sheet as colleagues left it meanwhile, so that only the own taps go over theirs. One that
 * stayed open overnight has yesterday's boxes, which say nothing of today: the new day is shown instead.
 */
export async function newestOf<T>(day: string, load: () => Promise<T>, show: (loaded: T) => unknown) {
  const loaded = await ask(load(), { cover: true });
  if (!loaded || day === schoolDay()) return loaded;
  show(loaded);
  say('A new day has begun: this is its sheet');
  return undefined;
}
/** Whoever takes up the phone in the morning finds the sheet of that day. */
export const renewOvernight = <T>(dayOnView: () => string, load: () => Promise<T>, show: (loaded: T) => unknown) =>
  document.addEventListener('visibilitychange', async () => {
    if (document.hidden || [schoolDay(), ''].includes(dayOnView())) return;
    const loaded = await ask(load(), { cover: true, quiet: true });
    if (loaded) show(loaded);
  });
/** Asks before taps are given up. */
export const leaveSheet = (sheet: { isChanged(): boolean; settle(): void }) => async () => {
  const sure = await leaveUnsaved(sheet.isChanged);
  if (sure) sheet.settle();
  return sure;
};

/** The choice of a month of the session; `days` are somebody's, as a sheet has them. */
export function createMonthChoice() {
  const state = store({ starts: '', ends: '' });
  const form = createForm([
    {
      name: 'month',
      label: 'Select Month',
      kind: 'select',
      options: () =>
        monthsBetween(state.starts, state.ends).map(value => ({ value, label: dateText(`${value}-01`, 'Mmm - yyyy') })),
    },
  ]);
  return {
    fill(session: { starts: string; ends: string }) {
      Object.assign(state, session);
      form.reset();
    },
    view: () => html`<div class="form">${form.fields()}</div>`,
    figures: (days: string | null | undefined) =>
      form.values.month ? monthFigures(days ?? '', form.values.month, state.starts) : undefined,
  };
}
