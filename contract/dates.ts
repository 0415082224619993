/** Days are stored, sent and compared as texts: "2018-04-17". */

/**
 * Whether a text is a day between 1900 and 2199: somebody who types the year 26 into a calendar field gets 0026. `Date`
 * reads 31 April as 1 May, so a day that doesn't exist comes back as another text.
 */
export const isDay = (text: string) =>
  /^(19|20|21)\d\d-\d\d-\d\d$/.test(text) && new Date(`${text}T00:00Z`).toJSON()?.slice(0, 10) === text;

/** The length of a day in milliseconds. */
export const dayLength = 86_400_000;
/** Adds a number of days to a day; a negative number goes back. */
export const plusDays = (day: string, days: number) =>
  new Date(Date.parse(day) + days * dayLength).toISOString().slice(0, 10);

export const monthNames = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const fullMonthNames = 'January February March April May June July August September October November December'.split(
  ' ',
);
export const monthName = (month: number) => monthNames[month - 1] ?? '';
/**
 * Writes a day, or the day of a moment, as people read it: "17-Apr-2018". Another form can be given, as 'dd Mmm' for
 * "17 Apr". A text without a date gives "".
 */
export function dateText(text: string | null | undefined, form = 'dd-Mmm-yyyy') {
  const [, year = '', month = '', date = ''] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text ?? '') ?? [];
  if (!date) return '';
  const parts: Record<string, string> = {
    dd: date,
    Mmmm: fullMonthNames[Number(month) - 1] ?? '',
    Mmm: monthName(Number(month)),
    yyyy: year,
    yy: year.slice(2),
  };
  return form.replace(/dd|Mmmm|Mmm|yyyy|yy/g, part => parts[part]!);
}
/** "17-Apr-2018 to 19-Apr-2018", or "17-Apr-2018" when both days are the same. */
export const daysText = (starts: string, ends: string) =>
  [...new Set([starts, ends])].map(day => dateText(day)).join(' to ');
