/**
 * The tile "Attendance" of a coaching student, whose attendance is taken in each subject. It shows the absences month
 * by month, and the percentage of each subject.
 */
import { html } from 'lit-html';
import {
  absencesIn,
  type Lessons,
  lastAbsence,
  lessonsFromText,
  monthsBetween,
  presencePercentage,
} from '../../../../contract/days.ts';
import { roles } from '../../../../contract/records.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { say } from '../../../kit/messages.ts';
import { attendanceTitle, createMonthView, firstShownMonth, monthTitle, tile } from './tiles.ts';

const monthView = createMonthView();

/** The last day on which the student missed a lesson of any subject, as "MM-DD". */
function lastMissedDayOf(lessons: readonly Lessons[], starts: string) {
  // The last absences of single subjects can't be compared: without a year, December would look later than January. So
  // all subjects are first joined into one text, with "A" for each day on which a lesson was missed. Their
  // texts all cover the same days.
  const isMissed = (position: number) => lessons.some(({ days }) => days[position] === 'A');
  const allSubjects = [...lessons[0]!.days].map((_, position) => (isMissed(position) ? 'A' : 'X')).join('');
  return lastAbsence(allSubjects, starts, schoolDay());
}

/** The days of a month on which the student missed lessons. A tap on a day shows the subjects. */
function absencesView(lessons: readonly Lessons[], starts: string, month: string) {
  const subjectsByDay = new Map<number, string[]>();
  for (const { subject, days } of lessons) {
    for (const day of absencesIn(days, starts, month))
      subjectsByDay.set(day, [...(subjectsByDay.get(day) ?? []), subject]);
  }
  if (!subjectsByDay.size) return html`<p class="none">No Absent</p>`;
  const dayButton = (day: number) => {
    const subjects = subjectsByDay.get(day)!.join(', ');
    return html`<li><button aria-label="${day}: ${subjects}" @click=${() => say(subjects, 'note')}>${day}</button></li>`;
  };
  const missedDays = [...subjectsByDay.keys()].sort((one, other) => one - other);
  return html`<ul class="days" aria-label="Absent on">${missedDays.map(dayButton)}</ul>`;
}

/**
 * `attendance` has a letter for each day and the name of the subject, for all subjects: "PPA@@Maths,PXP@@Physics".
 * `starts` and `ends` are the first and the last day that the tile shows.
 */
export function lessonsTile(attendance: string, starts: string, ends: string) {
  const lessons = lessonsFromText(attendance, starts);
  if (!lessons.length) return undefined;
  const months = monthsBetween(starts, ends).map(month => ({
    key: month,
    title: monthTitle(month),
    view: () => absencesView(lessons, starts, month),
  }));
  const percentageRow = ({ subject, days }: Lessons) =>
    html`<tr><td>${subject}</td><td>${presencePercentage(days, roles.student) || '0'} %</td></tr>`;
  return tile({
    name: 'Attendance',
    icon: 'present',
    title: attendanceTitle(lastMissedDayOf(lessons, starts)),
    details: () => html`${monthView(months, firstShownMonth(ends))}
      <table><thead><tr><th scope="col">Subject</th><th scope="col">Percentage</th></tr></thead>
        <tbody>${lessons.map(percentageRow)}</tbody></table>`,
  });
}
