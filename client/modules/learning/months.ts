/** The months that the lists of exams and assignments offer; the arrows of the lists lead on to every other. */
import { schoolDay } from '../../kit/dates.ts';
import { lastMonths, monthOf, type Period } from '../../kit/period.ts';
import { sessionDates } from './courses/subjects.ts';

/** For staff: from half a year ahead back to the first month in which an institute can have something. */
export function staffMonths(): readonly Period[] {
  const found = [monthOf(schoolDay(), 6)];
  while (found.at(-1)!.from > '2020-04-01') found.push(monthOf(found.at(-1)!.from, -1));
  return found;
}
/**
 * For students: the months of the academic session, the first one first. Where no session runs, as in coaching
 * institutes, the last twelve.
 */
export function sessionMonths(): readonly Period[] {
  const [starts, ends] = sessionDates();
  const months = starts ? [monthOf(starts)] : [];
  while (ends && months.at(-1)!.to < ends) months.push(monthOf(starts!, months.length));
  const isRunning = months.some(({ from }) => from === monthOf(schoolDay()).from);
  return isRunning ? months : lastMonths().reverse();
}

/** The check of a day on which something is planned. */
export const notPast = (day: string) => (day < schoolDay() ? 'Date cannot be older' : undefined);
