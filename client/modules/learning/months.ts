/** The months that the lists of exams and assignments offer; their arrows lead on to every other. What is over can't be planned. */
import { schoolDay } from '../../kit/dates.ts';
import { lastMonths, monthOf, type Period } from '../../kit/period.ts';
import { sessionDates } from './courses/subjects.ts';

/** For staff: from half a year ahead back to the first one that an institute can have something in. */
export function staffMonths(): readonly Period[] {
  const found = [monthOf(schoolDay(), 6)];
  while (found.at(-1)!.from > '2020-04-01') found.push(monthOf(found.at(-1)!.from, -1));
  return found;
}
/** For students: those of the academic session, the first one first. Where none runs, as in coaching, the last twelve. */
export function sessionMonths(): readonly Period[] {
  const [starts, ends] = sessionDates();
  const months = starts ? [monthOf(starts)] : [];
  while (ends && months.at(-1)!.to < ends) months.push(monthOf(starts!, months.length));
  const runs = months.some(({ from }) => from === monthOf(schoolDay()).from);
  return runs ? months : lastMonths().reverse();
}

export const notPast = (day: string) => (day < schoolDay() ? 'Date cannot be older' : undefined);
