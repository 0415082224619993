/** The server's clock. Tests set it; everything else only reads it. */
let offset = 0;
export const now = () => Date.now() + offset;
export const setClock = (time: number) => {
  offset = time - Date.now();
};

const minutes = 60_000;
export const indianTime = 330 * minutes;

/** A moment as the wire writes it: "YYYY-MM-DD HH:mm:ss" in India Standard Time. */
export const wireTime = (time: number) => new Date(time + indianTime).toISOString().slice(0, 19).replace('T', ' ');
/** The date in India so many days ago, "YYYY-MM-DD". */
export const daysAgo = (days: number) => wireTime(now() - days * 1440 * minutes).slice(0, 10);
let minute = Number.NaN;
let day = '';
/** Statements ask for it once a row. */
export function today() {
  const thisMinute = Math.floor(now() / minutes);
  if (thisMinute !== minute) [minute, day] = [thisMinute, daysAgo(0)];
  return day;
}
