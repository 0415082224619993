/** Amounts are whole paise wherever they are kept and added; they travel as rupees. */
import { dateText } from './dates.ts';

/** "1200" or "1200.50" rupees. */
export const rupees = (paise: number) => (paise % 100 ? (paise / 100).toFixed(2) : String(paise / 100));
/** Paise of "1200", "1200.5" or "1200.50"; nothing when the text is no amount. Sums can be longer than what is typed. */
export const paise = (text: string) =>
  /^\d{1,13}(\.\d{1,2})?$/.test(text.trim()) ? Math.round(Number(text) * 100) : undefined;
/** The same for what can lie below zero, as a balance; no amount counts nothing. */
export const signedPaise = (text: string) => (paise(text.replace('-', '')) ?? 0) * (text.startsWith('-') ? -1 : 1);

const yearBefore = (day: string) => `${Number(day.slice(0, 4)) - 1}${day.slice(4)}`;
/**
 * Money is booked for days from the beginning of the academic session before the running one until today. Where there is
 * none, a year begins in April.
 */
export function firstMoneyDay(sessions: readonly { starts: string }[], today: string) {
  const april = `${today.slice(0, 4)}-04-01`;
  const begun = sessions.flatMap(({ starts }) => (starts <= today ? [starts] : [])).sort();
  const running = begun.at(-1) ?? (april <= today ? april : yearBefore(april));
  return begun.at(-2) ?? yearBefore(running);
}
/** What is wrong with a day of money, if anything: most likely its year was mistyped. */
export const moneyDayProblem = (day: string, first: string, today: string) =>
  day >= first && day <= today ? undefined : `Please enter a date from ${dateText(first)} to today`;
