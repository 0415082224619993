/** The timetable of a coaching institute: a week of day buttons over the lessons of one teacher. */
import './slots.css';
import { html } from 'lit-html';
import { isStudent } from '../../../frame/session.ts';
import { plusDays } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { icon } from '../../../kit/icons.ts';
import { noRowsYet } from '../../../kit/no-rows.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { select } from '../../../kit/select.ts';
import { institute, loadDay, loadWeek, may } from '../institute.ts';

const names = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
/** The teacher chosen for the lessons of one answer. */
const state = store({ teacher: '', of: undefined as typeof institute.slots | undefined });

/** The buttons stand from Sunday to Saturday; each has its date within the seven days from the week's first. */
const dayButton = (name: string, weekday: number) => {
  const { from, weekday: first } = institute.week;
  const day = plusDays(from, (weekday - first + 7) % 7);
  return html`<button aria-pressed=${day === institute.day} @click=${() => loadDay(day)}><b>${day.slice(8)}</b>${name}</button>`;
};

/** Teachers see their own lessons; everybody else sees those of one teacher at a time. */
const choosesTeacher = () => isStudent || may('erp');
function teacherChoice() {
  const teachers = new Map(institute.slots.map(({ teacherId, teacher }) => [teacherId, teacher]));
  const chosen = state.of === institute.slots ? state.teacher : [...teachers.keys()][0];
  const view = html`<div class="field teacher"><label for="teacher">Teacher</label>
    ${select({
      id: 'teacher',
      options: [...teachers].map(([value, label]) => ({ value, label })),
      chosen,
      choose: teacher => Object.assign(state, { teacher, of: institute.slots }),
      empty: teachers.size ? undefined : 'Select',
      locked: !teachers.size,
    })}</div>`;
  return { view, chosen };
}

const slots: Screen = {
  title: 'Slots',
  look: 'slots',
  view() {
    const choice = choosesTeacher() ? teacherChoice() : undefined;
    const shown = choice ? institute.slots.filter(({ teacherId }) => teacherId === choice.chosen) : institute.slots;
    return html`
      ${institute.week.from ? html`<div class="week" role="group" aria-label="Day">${names.map(dayButton)}</div>` : ''}
      ${choice?.view ?? ''}
      ${
        shown.length
          ? html`<ul class="list" aria-label="Lessons">${shown.map(
              ({ course, subject, time }) =>
                html`<li class="row"><span class="text"><b>${subject}</b><small>${course}</small></span><time>${time}</time></li>`,
            )}</ul>`
          : institute.day
            ? html`<div class="nothing">${icon('learn')}<b>No lessons on this day</b></div>`
            : noRowsYet('learn', false)
      }`;
  },
};
/** The page may have been open for days, and lessons change: what is known shows until the server has answered. */
export function showSlots() {
  go(slots);
  return loadWeek();
}
