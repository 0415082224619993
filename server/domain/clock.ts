/** The server's clock. Tests set it; everything else only reads it. */
let offset = 0;
export const now = () => Date.now() + offset;
export const setClock = (time: number) => {
  offset = time - Date.now();
};

export const minute = 60_000;
export const dayLength = 24 * 60 * minute;
export const indianTime = 330 * minute;

/** A moment as the wire writes it: "YYYY-MM-DD HH:mm:ss" in India Standard Time. */
export const wireTime = (moment: number) => new Date(moment + indianTime).toISOString().slice(0, 19).replace('T', ' ');
/** "2026-07-15" and "09:30" of a moment, as people in India read them. */
export const dayOf = (moment: number) => wireTime(moment).slice(0, 10);
export const timeOf = (moment: number) => wireTime(moment).slice(11, 16);
/** The moment of such a day and time. */
export const momentOf = (day: string, time: string) => Date.parse(`${day}T${time}+05:30`);
/** The date in India so many days ago, "YYYY-MM-DD". */
export const daysAgo = (days: number) => dayOf(now() - days * dayLength);
/** The month of a day: its first moment, and the first one of the next month. */
export function monthSpan(day: string) {
  const [year, month] = day.split('-').map(Number);
  const firstMoment = (monthsLater: number) => Date.UTC(year!, month! - 1 + monthsLater, 1) - indianTime;
  return { from: firstMoment(0), until: firstMoment(1) };
}

let knownMinute = Number.NaN;
let knownDay = '';
/** Statements ask for the day once a row, so it is worked out once a minute. */
export function today() {
  const thisMinute = Math.floor(now() / minute);
  if (thisMinute !== knownMinute) {
    knownMinute = thisMinute;
    knownDay = daysAgo(0);
  }
  return knownDay;
}
