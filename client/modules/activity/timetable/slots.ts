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

type Slot = (typeof institute.slots)[number];
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
/** The chosen teacher, for as long as `slots` are on view: the lessons of another day can have other teachers. */
const choice = store({ teacher: '', slots: undefined as typeof institute.slots | undefined });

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
  const chosen = choice.slots === institute.slots ? choice.teacher : [...teachers.keys()][0];
  const view = html`<div class="field teacher"><label for="teacher">Teacher</label>
    ${select({
      id: 'teacher',
      options: [...teachers].map(([value, label]) => ({ value, label })),
      chosen,
      choose: teacher => Object.assign(choice, { teacher, slots: institute.slots }),
      empty: teachers.size ? undefined : 'Select',
      locked: !teachers.size,
    })}</div>`;
  return { view, chosen };
}

const lessonRow = ({ course, subject, time }: Slot) =>
  html`<li class="row"><span class="text"><b>${subject}</b><small>${course}</small></span><time>${time}</time></li>`;
function lessons(slots: readonly Slot[]) {
  if (slots.length) return html`<ul class="list" aria-label="Lessons">${slots.map(lessonRow)}</ul>`;
  if (institute.day) return html`<div class="nothing">${icon('learn')}<b>No lessons on this day</b></div>`;
  return noRowsYet('learn', false);
}
const screen: Screen = {
  title: 'Slots',
  look: 'slots',
  view() {
    const { slots, week } = institute;
    const teacher = choosesTeacher() ? teacherChoice() : undefined;
    return html`
      ${week.from ? html`<div class="week" role="group" aria-label="Day">${weekdays.map(dayButton)}</div>` : ''}
      ${teacher?.view ?? ''}
      ${lessons(teacher ? slots.filter(({ teacherId }) => teacherId === teacher.chosen) : slots)}`;
  },
};
/** The page may have been open for days, and lessons change: what is known shows until the server has answered. */
export function showSlots() {
  go(screen);
  return loadWeek();
}
