/** The months that the lists of exams and assignments offer. With the list's arrows people reach any other month. */
import { schoolDay } from '../../kit/dates.ts';
import { lastMonths, monthOf, type Period } from '../../kit/period.ts';
import { sessionDates } from './courses/subjects.ts';

/** No institute has exams or assignments from before this month. */
const earliestMonth = '2020-04-01';
/** The months for staff, the latest first: from six months ahead back to the earliest one. */
export function staffMonths(): readonly Period[] {
  const months = [monthOf(schoolDay(), 6)];
  while (months.at(-1)!.from > earliestMonth) months.push(monthOf(months.at(-1)!.from, -1));
  return months;
}
/**
 * The months for students, the earliest first: those of the academic session. Where no session runs, as in coaching
 * institutes, the last twelve months.
 */
export function sessionMonths(): readonly Period[] {
  const [firstDay, lastDay] = sessionDates();
  if (!firstDay || !lastDay) return lastMonths().reverse();
  const months = [monthOf(firstDay)];
  while (months.at(-1)!.to < lastDay) months.push(monthOf(firstDay, months.length));
  const isRunning = months.some(({ from }) => from === monthOf(schoolDay()).from);
  return isRunning ? months : lastMonths().reverse();
}

/** The check of a form's date field: the day can be today or later. */
export const notPast = (day: string) => (day < schoolDay() ? 'Date cannot be older' : undefined);
