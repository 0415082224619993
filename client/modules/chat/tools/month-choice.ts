/** The choice of a month in reports of attendance, with the absences in that month. */
import { html } from 'lit-html';
import { monthFigures, monthsBetween } from '../../../../contract/days.ts';
import { dateText } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';

/** A form for choosing a month of some sessions, which also counts somebody's absences in that month. */
export function createMonthChoice<Session extends { starts: string; ends: string }>() {
  const state = store({ sessions: [] as readonly Session[] });
  const form = createForm([
    {
      name: 'month',
      label: 'Select Month',
      kind: 'select',
      options() {
        // A month in which one session ends and the next one begins is listed once.
        const months = new Set(state.sessions.flatMap(({ starts, ends }) => monthsBetween(starts, ends)));
        return [...months].map(value => ({ value, label: dateText(`${value}-01`, 'Mmm - yyyy') }));
      },
    },
  ]);
  return {
    fill(sessions: readonly Session[]) {
      state.sessions = sessions;
      form.reset();
    },
    view: () => html`<div class="form">${form.fields()}</div>`,
    /** How often somebody was absent or late in the chosen month. `daysIn` returns the attendance text of a session. */
    figures(daysIn: (session: Session) => string | null | undefined) {
      const { month } = form.values;
      const sessions = state.sessions.map(session => ({ ...session, days: daysIn(session) ?? '' }));
      return month ? monthFigures(month, sessions) : undefined;
    },
  };
}
