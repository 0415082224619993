/** The attendance of a coaching student, which is taken in each subject: all absences month by month, and each share. */
import { html } from 'lit-html';
import {
  absencesIn,
  lastAbsence,
  lessonsFromText,
  monthsBetween,
  presencePercentage,
} from '../../../../contract/days.ts';
import { schoolDay } from '../../../kit/dates.ts';
import { say } from '../../../kit/messages.ts';
import { attendanceTitle, createMonths, monthTitle, tile } from './tiles.ts';

const months = createMonths();
export function lessonsTile(text: string, starts: string, ends: string) {
  const lessons = lessonsFromText(text, starts);
  if (!lessons.length) return undefined;
  // On each day whether any subject was missed: by its date alone an absence of December looks later than one of January.
  const missedAny = [...lessons[0]!.days].map((_, at) => (lessons.some(({ days }) => days[at] === 'A') ? 'A' : 'X'));
  const last = lastAbsence(missedAny.join(''), starts, schoolDay());
  const absences = (month: string) => {
    const missed = new Map<number, string[]>();
    for (const { subject, days } of lessons) {
      for (const day of absencesIn(days, starts, month)) missed.set(day, [...(missed.get(day) ?? []), subject]);
    }
    return missed.size
      ? html`<ul class="days" aria-label="Absent on">${[...missed]
          .sort(([one], [other]) => one - other)
          .map(
            ([day, subjects]) =>
              html`<li><button aria-label="${day}: ${subjects.join(', ')}" @click=${() => say(subjects.join(', '), 'note')}>${day}</button></li>`,
          )}</ul>`
      : html`<p class="none">No Absent</p>`;
  };
  const all = monthsBetween(starts, ends).map(key => ({ key, title: monthTitle(key), view: () => absences(key) }));
  return tile({
    name: 'Attendance',
    icon: 'present',
    title: attendanceTitle(last),
    details: () => html`${months(all, schoolDay().slice(0, 7))}
      <table><thead><tr><th scope="col">Subject</th><th scope="col">Percentage</th></tr></thead>
        <tbody>${lessons.map(
          ({ subject, days }) => html`<tr><td>${subject}</td><td>${presencePercentage(days, 'S') || 0} %</td></tr>`,
        )}</tbody></table>`,
  });
}
