/** Days are texts "YYYY-MM-DD" wherever they are kept, sent and compared. */

/** Whether a text names a day that people mean: who types the year 26 into a calendar field gets 0026. */
export const isDay = (text: string) =>
  /^(19|20|21)\d\d-\d\d-\d\d$/.test(text) && new Date(`${text}T00:00Z`).toJSON()?.slice(0, 10) === text;

/** In milliseconds. */
export const dayLength = 86_400_000;
/** The day that is so many days later, or earlier. */
export const plusDays = (day: string, days: number) =>
  new Date(Date.parse(day) + days * dayLength).toISOString().slice(0, 10);

export const monthNames = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const fullNames = 'January February March April May June July August September October November December'.split(' ');
export const monthName = (month: number) => monthNames[month - 1] ?? '';
/**
 * How people read a day, with or without a time behind it: "17-Apr-2018". The few places that want it shorter or looser
 * give a form: 'dd Mmm' for "17 Apr", "'yy" for the short year. No date gives no text.
 */
export function dateText(text: string | null | undefined, form = 'dd-Mmm-yyyy') {
  const [, year = '', month = '', date = ''] = /^(\d{4})-(\d\d)-(\d\d)/.exec(text ?? '') ?? [];
  if (!date) return '';
  const parts: Record<string, string> = {
    dd: date,
    Mmmm: fullNames[Number(month) - 1] ?? '',
    Mmm: monthName(Number(month)),
    yyyy: year,
    yy: year.slice(2),
  };
  return form.replace(/dd|Mmmm|Mmm|yyyy|yy/g, part => parts[part]!);
}
/** The days of something that may end on another one than it starts. */
export const daysText = (starts: string, ends: string) =>
  [...new Set([starts, ends])].map(day => dateText(day)).join(' to ');
