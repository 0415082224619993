/**
 * Attendance of one session as a text with a letter for each day, from the session's first day on. Days are counted as
 * in a leap year, so that 29 February always has its place. "A" is an absence; "X" and "Z" don't count.
 */
const length = 86_400_000;
const leapYear = 2016;
const year = 366;

const newYear = Date.UTC(leapYear, 0, 1) / length;
const dayNumber = (month: number, day: number) => Date.UTC(leapYear, month - 1, day) / length - newYear;
/** Month and day of "YYYY-MM-DD". */
const monthAndDay = (date: string) => [Number(date.slice(5, 7)), Number(date.slice(8, 10))] as const;

/** Where a day stands in the text. */
export function positionOf(date: string, start: string) {
  const days = dayNumber(...monthAndDay(date)) - dayNumber(...monthAndDay(start));
  return days < 0 ? days + year : days;
}

/** The last absence up to a day, as "MM-DD". */
export function lastAbsence(days: string, start: string, until: string): string | undefined {
  const position = days.lastIndexOf('A', positionOf(until, start));
  if (position < 0) return undefined;
  const day = (dayNumber(...monthAndDay(start)) + position) % year;
  return new Date((newYear + day) * length).toISOString().slice(5, 10);
}

/** The days of a month on which somebody was absent. */
export function absencesIn(days: string, start: string, month: number): number[] {
  const count = new Date(Date.UTC(leapYear, month, 0)).getUTCDate();
  const [firstMonth, firstDay] = monthAndDay(start);
  const first = month === firstMonth ? firstDay : 1;
  const at = month === firstMonth ? 0 : positionOf(`-----${String(month).padStart(2, '0')}-01`, start);
  return [...days.slice(at, at + count - first + 1)].flatMap((letter, index) =>
    letter === 'A' ? [first + index] : [],
  );
}

/** The share of the counted days on which somebody was there, as "92.5"; empty when no day counts. */
export function presence(days: string, role: string): string {
  const count = (letters: RegExp) => days.match(letters)?.length ?? 0;
  const counted = days.length - count(/[XZ]/g);
  // Only staff have half days.
  const missed = count(/A/g) + (role === 'S' ? 0 : count(/[fsFS]/g) / 2);
  return counted ? (((counted - missed) / counted) * 100).toFixed(1) : '';
}
