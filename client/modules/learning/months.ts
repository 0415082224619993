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
  const [starts, ends] = sessionDates();
  const months = starts ? [monthOf(starts)] : [];
  while (ends && months.at(-1)!.to < ends) months.push(monthOf(starts!, months.length));
  const isRunning = months.some(({ from }) => from === monthOf(schoolDay()).from);
  return isRunning ? months : lastMonths().reverse();
}

/** The check of a form field for a planned day. */
export const notPast = (day: string) => (day < schoolDay() ? 'Date cannot be older' : undefined);
