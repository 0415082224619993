/** The months of a student's assignments and exams: those of the academic session, the first one first. */
import { schoolDay } from '../../kit/dates.ts';
import { lastMonths, monthOf, type Period } from '../../kit/period.ts';
import { sessionDates } from './courses/subjects.ts';

/** Where no session runs, as in coaching institutes, the last twelve. */
export function sessionMonths(): readonly Period[] {
  const [starts, ends] = sessionDates();
  const months = starts ? [monthOf(starts)] : [];
  while (ends && months.at(-1)!.to < ends) months.push(monthOf(starts!, months.length));
  const runs = months.some(({ from }) => from === monthOf(schoolDay()).from);
  return runs ? months : lastMonths().reverse();
}
/** After the last month comes the first one, and before the first one the last. */
export function turnTo(month: Period): Period {
  const months = sessionMonths();
  const [first, last] = [months[0]!, months.at(-1)!];
  if (month.from > last.from) return first;
  return month.from < first.from ? last : month;
}
