/** Amounts are stored and added as whole paise, and sent as texts in rupees: 120050 paise are "1200.50". */
import { dateText } from './dates.ts';

/** Writes paise as rupees: "1200" or "1200.50". */
export const rupees = (paise: number) => (paise % 100 ? (paise / 100).toFixed(2) : String(paise / 100));
/** Reads "1200", "1200.5" or "1200.50" as paise. Undefined when the text is no amount, or has a sign. */
export const paise = (text: string) =>
  /^\d{1,13}(\.\d{1,2})?$/.test(text.trim()) ? Math.round(Number(text) * 100) : undefined;
/** Reads an amount that can be negative, as the balance "-1200.50". A text that is no amount gives 0. */
export function signedPaise(text: string) {
  const amount = paise(text.replace('-', '')) ?? 0;
  return text.startsWith('-') ? -amount : amount;
}

const yearBefore = (day: string) => `${Number(day.slice(0, 4)) - 1}${day.slice(4)}`;
/**
 * The first day for which money can be booked: the day on which the previous academic session began. An institute
 * without sessions has years that begin on 1 April. On 27 December 2026 it can book money from 1 April 2025 on.
 */
export function firstMoneyDay(sessions: readonly { starts: string }[], today: string) {
  const pastStarts = sessions.map(({ starts }) => starts).filter(starts => starts <= today);
  pastStarts.sort();
  const firstOfApril = `${today.slice(0, 4)}-04-01`;
  const yearStartedInApril = firstOfApril <= today ? firstOfApril : yearBefore(firstOfApril);
  const currentStart = pastStarts.at(-1) ?? yearStartedInApril;
  return pastStarts.at(-2) ?? yearBefore(currentStart);
}
/** The message that refuses a day before `first` or after today. The year of such a day was most likely mistyped. */
export const moneyDayProblem = (day: string, first: string, today: string) =>
  day >= first && day <= today ? undefined : `Please enter a date from ${dateText(first)} to today`;
