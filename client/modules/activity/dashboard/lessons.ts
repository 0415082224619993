/**
 * The tile "Attendance" of a coaching student, whose attendance is taken in each subject. It shows the absences month
 * by month, and the percentage of each subject.
 */
import { html } from 'lit-html';
import {
  absencesIn,
  lastAbsence,
  lessonsFromText,
  monthsBetween,
  presencePercentage,
} from '../../../../contract/days.ts';
import { roles } from '../../../../contract/records.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { say } from '../../../kit/messages.ts';
import { attendanceTitle, createMonthView, monthTitle, tile } from './tiles.ts';

const monthView = createMonthView();
/** `attendance` has the attendance of all subjects, "PPA@@Maths,PXP@@Physics". */
export function lessonsTile(attendance: string, starts: string, ends: string) {
  const lessons = lessonsFromText(attendance, starts);
  if (!lessons.length) return undefined;
  // The last absence is looked for in one text for all subjects, with "A" on each day when a lesson was missed. The
  // last absences of single subjects can't be compared: they have no year, so December would look later than January.
  const isMissed = (position: number) => lessons.some(({ days }) => days[position] === 'A');
  const allSubjects = [...lessons[0]!.days].map((_, position) => (isMissed(position) ? 'A' : 'X')).join('');
  const lastMissedDay = lastAbsence(allSubjects, starts, schoolDay());
  const absences = (month: string) => {
    const subjectsByDay = new Map<number, string[]>();
    for (const { subject, days } of lessons) {
      for (const day of absencesIn(days, starts, month))
        subjectsByDay.set(day, [...(subjectsByDay.get(day) ?? []), subject]);
    }
    return subjectsByDay.size
      ? html`<ul class="days" aria-label="Absent on">${[...subjectsByDay]
          .sort(([one], [other]) => one - other)
          .map(
            ([day, subjects]) =>
              html`<li><button aria-label="${day}: ${subjects.join(', ')}" @click=${() => say(subjects.join(', '), 'note')}>${day}</button></li>`,
          )}</ul>`
      : html`<p class="none">No Absent</p>`;
  };
  const months = monthsBetween(starts, ends).map(key => ({ key, title: monthTitle(key), view: () => absences(key) }));
  return tile({
    name: 'Attendance',
    icon: 'present',
    title: attendanceTitle(lastMissedDay),
    details: () => html`${monthView(months, schoolDay().slice(0, 7))}
      <table><thead><tr><th scope="col">Subject</th><th scope="col">Percentage</th></tr></thead>
        <tbody>${lessons.map(
          ({ subject, days }) =>
            html`<tr><td>${subject}</td><td>${presencePercentage(days, roles.student) || 0} %</td></tr>`,
        )}</tbody></table>`,
  });
}
