/** What the sheets of classes and of the staff have in common. */
import { html } from 'lit-html';
import { blankDays, monthFigures, monthsBetween, withLetter } from '../../../../contract/days.ts';
import { attendanceService } from '../../../../contract/services/attendance.ts';
import { serviceOf } from '../../../frame/server.ts';
import { ask } from '../../../kit/ask.ts';
import { dateText, schoolDay } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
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
/** Today's letters as every save sends them, of those whom it changes; `position` is the place of today in the days. */
export function marksOf(rows: readonly SentRow[], codes: readonly string[], position: number) {
  const ids = rows.map(({ id }) => id);
  const records = rows.flatMap(({ record }) => record ?? []);
  return {
    ids,
    records,
    days: rows.map(({ days }, at) => withLetter(days ?? blankDays, position, codes[at]!)),
    notified: ids,
    codes,
    mode: records.length === rows.length ? 'O' : 'N',
    date: dateText(schoolDay()),
  };
}

/** Taps belong to their day: whatever ends the page, they are there when the sheet is opened again. */
export const draftOf = ({ id }: Group, subject = '') => `attendance ${schoolDay()} ${id} ${subject}`;
/**
 * What a save begins with: the sheet as colleagues left it meanwhile, so that only the own taps go over theirs. A sheet
 * that stayed open overnight is saved as it is on view.
 */
export const newestOf = async <T>(opened: { day: string; loaded: T }, load: () => Promise<T>) =>
  opened.day === schoolDay() ? ask(load(), { cover: true }) : opened.loaded;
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
