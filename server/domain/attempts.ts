/**
 * How many one-time passwords are sent, and how many wrong ones can be tried: by number, by device and by address. What
 * happens beyond these limits stands in `codes.ts`.
 */
import { phoneLock, store } from '../store/store.ts';
import { dayLength, hour, now } from './clock.ts';
import { fingerprint } from './secrets.ts';

/** Passwords of four digits to one number: to one device that has proved it, and to all others together. */
const mostSent = {
  own: { hour: 6, day: 20 },
  others: { hour: 6, day: 15 },
  /** To all numbers from one address in an hour, which a school has on its first day. Beyond that a number gets one. */
  fromAddress: 300,
};
/** Wrong ones in a day. From then on no more of four digits are sent, and those that are on their way allow one try. */
const mostWrong = { bySource: 15, byStrangers: 30, fromAddress: 100 };
/** Wrong passwords of the portal from one address that has had as many as `mostWrong` says. */
const passwordsInNeed = 3;

/** The device that asks, by the secret that it got here, and the address that it asks from. */
export interface Asker {
  device: string;
  address: string;
}
/** A password that was sent, a wrong one of those, and a wrong password of the portal. */
type Attempt = 'sent' | 'wrong' | 'password';

/** Whether the device has proved the number: then it has limits of its own. */
const hasProved = (number: string, { device }: Asker) =>
  !!store.one('select 1 from proved_device where device = ? and phone = ?', fingerprint(device), number);
/** What a stranger does counts for the address; a known device has its own name there. */
export const sourceOf = (number: string, asker: Asker) =>
  hasProved(number, asker) ? `device ${fingerprint(asker.device)}` : asker.address;

const countAttempts = (what: Attempt, within: number, where: string, ...values: string[]) =>
  store.one<{ n: number }>(
    `select count(*) n from attempt where what = ? and time > ? and ${where}`,
    what,
    now() - within,
    ...values,
  )!.n;
export const isFromSourceSql = 'phone = ? and source = ?';
const isFromStrangersSql = "phone = ? and source not like 'device %'";
export const noteAttempt = (what: Attempt, number: string, source: string, time = now()) =>
  store.addWithoutId('attempt', { what, phone: number, source, time });
/** What is tried for a number side by side is counted one after the other. */
export function inTurn<T>(number: string, attempt: () => T) {
  store.run('delete from attempt where time < ?', now() - dayLength);
  return store.transaction(attempt, phoneLock(number));
}

/** Whether so many wrong ones were tried that somebody seems to guess. */
export function isGuessed(number: string, asker: Asker, source: string) {
  if (countAttempts('wrong', dayLength, isFromSourceSql, number, source) >= mostWrong.bySource) return true;
  const isStranger = source === asker.address;
  if (!isStranger) return false;
  const fromAddress = countAttempts('wrong', dayLength, 'source = ?', source);
  return (
    fromAddress >= mostWrong.fromAddress ||
    countAttempts('wrong', dayLength, isFromStrangersSql, number) >= mostWrong.byStrangers
  );
}

/** Whether this one gets a password of four digits for itself. */
export function hasAllowance(number: string, asker: Asker, source: string) {
  if (isGuessed(number, asker, source)) return false;
  const isStranger = source === asker.address;
  const limits = isStranger ? mostSent.others : mostSent.own;
  const countSent = (within: number) =>
    isStranger
      ? countAttempts('sent', within, isFromStrangersSql, number)
      : countAttempts('sent', within, isFromSourceSql, number, source);
  const isBusyAddress = isStranger && countAttempts('sent', hour, 'source = ?', source) >= mostSent.fromAddress;
  return countSent(dayLength) < (isBusyAddress ? 1 : limits.day) && countSent(hour) < limits.hour;
}

/**
 * Somebody who is signed in has a password sent to a number that may be a stranger's. Here a limit closes nothing for
 * anybody else.
 */
export const mayAskElsewhere = (account: number) =>
  countAttempts('sent', dayLength, 'source = ?', accountSource(account)) < mostSent.own.day;
export const hasAskedElsewhere = (number: string, account: number) =>
  noteAttempt('sent', number, accountSource(account));
const accountSource = (account: number) => `device account ${account}`;
/** Whether somebody asks for passwords as no school does. */
export const isFlooded = () =>
  !!store.one(
    `select 1 from attempt where what = 'sent' and time > ? group by source having count(*) > ?`,
    now() - hour,
    mostSent.fromAddress,
  );

/** How often somebody can still enter a wrong password for a number today. */
export const triesLeft = (number: string, asker: Asker) =>
  mostWrong.bySource - countAttempts('password', dayLength, isFromSourceSql, number, sourceOf(number, asker));
/** Whether another password of the portal can be tried: a few also from an address that has had too many wrong ones. */
export function mayTryPassword(number: string, asker: Asker) {
  const source = sourceOf(number, asker);
  const isStranger = source === asker.address;
  const isBusyAddress =
    isStranger && countAttempts('password', dayLength, 'source = ?', source) >= mostWrong.fromAddress;
  return triesLeft(number, asker) > (isBusyAddress ? mostWrong.bySource - passwordsInNeed : 0);
}
