/** The timetable of a coaching institute: buttons for the days of a week, and below them the lessons of a day. */
import './slots.css';
import { html } from 'lit-html';
import { isStudent } from '../../../frame/session.ts';
import { plusDays } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { noRowsYet } from '../../../kit/no-rows.ts';
import { go, type Screen } from '../../../kit/screens.ts';
import { select } from '../../../kit/select.ts';
import { institute, loadDay, loadWeek, may } from '../institute.ts';

type Lesson = (typeof institute.lessons)[number];
const weekdays = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];
/** The teacher whom the person has chosen on a day. Another day can have other teachers. */
const lastChoice = store({ teacherId: '', day: '' });

/**
 * The buttons are ordered from Sunday to Saturday. Their dates are the seven days from `week.from` on: on a Wednesday
 * the button "Tue" opens next Tuesday.
 */
const dayButton = (name: string, weekday: number) => {
  const { from, weekday: firstWeekday } = institute.week;
  const daysAfterFirst = (weekday - firstWeekday + 7) % 7;
  const day = plusDays(from, daysAfterFirst);
  return html`<button aria-pressed=${day === institute.day}
    @click=${() => loadDay(day)}><b>${day.slice(8)}</b>${name}</button>`;
};

/** Teachers get only their own lessons. Students, and staff with the right `erp`, get those of several teachers. */
const canChooseTeacher = () => isStudent || may('erp');
/** The field in which people choose a teacher, and the chosen teacher's id. At first it is the day's first teacher. */
function teacherChoice() {
  const teachers = new Map(institute.lessons.map(({ teacherId, teacher }) => [teacherId, teacher]));
  const [firstTeacherId] = teachers.keys();
  const isStillThere = lastChoice.day === institute.day && teachers.has(lastChoice.teacherId);
  const teacherId = isStillThere ? lastChoice.teacherId : firstTeacherId;
  const view = html`<div class="field teacher"><label for="teacher">Teacher</label>
    ${select({
      id: 'teacher',
      options: [...teachers].map(([value, label]) => ({ value, label })),
      chosen: teacherId,
      choose: id => Object.assign(lastChoice, { teacherId: id, day: institute.day }),
      emptyLabel: teachers.size ? undefined : 'Select',
      isLocked: !teachers.size,
    })}</div>`;
  return { view, teacherId };
}

const lessonRow = ({ course, subject, time }: Lesson) =>
  html`<li class="row"><span class="text"><b>${subject}</b><small>${course}</small></span><time>${time}</time></li>`;
function lessonList(lessons: readonly Lesson[]) {
  if (lessons.length) return html`<ul class="list" aria-label="Lessons">${lessons.map(lessonRow)}</ul>`;
  // `institute.day` is empty until the timetable has loaded.
  const isLoaded = !!institute.day;
  return noRowsYet('learn', isLoaded, { text: 'No lessons on this day' });
}
const screen: Screen = {
  title: 'Slots',
  cssClass: 'slots',
  view() {
    const { lessons, week } = institute;
    const choice = canChooseTeacher() ? teacherChoice() : undefined;
    return html`
      ${week.from ? html`<div class="week" role="group" aria-label="Day">${weekdays.map(dayButton)}</div>` : ''}
      ${choice?.view ?? ''}
      ${lessonList(choice ? lessons.filter(({ teacherId }) => teacherId === choice.teacherId) : lessons)}`;
  },
};
/** Shows the lessons that are already loaded, and loads them again, because they may be days old. */
export function showSlots() {
  go(screen);
  return loadWeek();
}
