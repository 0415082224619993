/**
 * Limits for one-time passwords and for the passwords of the portal: how many are sent, and how many wrong ones can be
 * tried, by phone number, by device and by IP address. Above a limit people get one-time passwords of twelve digits
 * instead of four, see `codes.ts`.
 */
import { phoneLock, store } from '../store/store.ts';
import { dayLength, hour, now } from './clock.ts';
import { fingerprint } from './secrets.ts';

/** How many one-time passwords of four digits are sent at most. */
const mostSent = {
  /** To one number, for a device on which a one-time password for this number was entered before. */
  provedDevice: { hour: 6, day: 20 },
  /** To one number, for all other devices together. */
  strangers: { hour: 6, day: 15 },
  /** In a day, from one account to all numbers and addresses that are not proved. */
  fromAccount: 20,
  /**
   * In an hour to all numbers that ask from one IP address: on its first day, a whole school may sign in from the same
   * address. Above this limit each number still gets one password a day.
   */
  fromAddress: 300,
};
/**
 * How many wrong passwords can be tried in a day. Above these limits a number gets no more passwords of four digits,
 * and one that was sent already allows a single try.
 */
const mostWrong = {
  /** For one number, from one device that has proved the number, or from one IP address. */
  bySource: 15,
  /** For one number, from all devices together that have not proved it. */
  byStrangers: 30,
  /** For all numbers together, from one IP address. */
  fromAddress: 100,
};
/**
 * How many portal passwords can still be tried for a number from an IP address that is above `mostWrong.fromAddress`.
 */
const triesFromBusyAddress = 3;

/** Who asks for a password or tries one. */
export interface Asker {
  /** The secret that the server gave to the device. */
  device: string;
  /** The IP address. */
  address: string;
}
/**
 * "sent": a one-time password was sent. "wrong": a wrong one was tried. "password": a wrong portal password was tried.
 */
type Attempt = 'sent' | 'wrong' | 'password';

/** Whether somebody has entered a right one-time password for the number on this device. */
const hasProved = (number: string, { device }: Asker) =>
  !!store.one('select 1 from proved_device where device = ? and phone = ?', fingerprint(device), number);
/**
 * The name under which attempts are counted: "device ..." for a device that has proved the number, else the IP address.
 */
export const sourceOf = (number: string, asker: Asker) =>
  hasProved(number, asker) ? `device ${fingerprint(asker.device)}` : asker.address;

/** Whether the source is an IP address, because the device has not proved the number. */
const isStranger = (source: string) => !source.startsWith('device ');

const countAttempts = (what: Attempt, within: number, conditionSql: string, ...values: string[]) =>
  store.one<{ attempts: number }>(
    `select count(*) attempts from attempt where what = ? and time > ? and ${conditionSql}`,
    what,
    now() - within,
    ...values,
  )!.attempts;
export const isFromSourceSql = 'phone = ? and source = ?';
const isFromStrangersSql = "phone = ? and source not like 'device %'";
export const noteAttempt = (what: Attempt, number: string, source: string, time = now()) =>
  store.addWithoutId('attempt', { what, phone: number, source, time });
/** Runs the attempts for one number one after the other, so that calls sent at the same moment can't pass a limit. */
export function inTurn<T>(number: string, attempt: () => T) {
  // All limits are for a day or an hour, so older attempts no longer count.
  store.run('delete from attempt where time < ?', now() - dayLength);
  return store.transaction(attempt, phoneLock(number));
}

/** Whether so many wrong one-time passwords were tried that somebody seems to be guessing. */
export function isSomebodyGuessing(number: string, source: string) {
  if (countAttempts('wrong', dayLength, isFromSourceSql, number, source) >= mostWrong.bySource) return true;
  // A device that has proved the number has only this one limit, so strangers can't lock it out.
  if (!isStranger(source)) return false;
  return (
    countAttempts('wrong', dayLength, 'source = ?', source) >= mostWrong.fromAddress ||
    countAttempts('wrong', dayLength, isFromStrangersSql, number) >= mostWrong.byStrangers
  );
}

/** Whether the device that asks gets a one-time password of four digits, which works on this device alone. */
export function mayGetDevicePassword(number: string, source: string) {
  if (isSomebodyGuessing(number, source)) return false;
  if (!isStranger(source)) {
    const sentToDevice = (within: number) => countAttempts('sent', within, isFromSourceSql, number, source);
    const { provedDevice } = mostSent;
    return sentToDevice(dayLength) < provedDevice.day && sentToDevice(hour) < provedDevice.hour;
  }
  const sentToStrangers = (within: number) => countAttempts('sent', within, isFromStrangersSql, number);
  const isBusyAddress = countAttempts('sent', hour, 'source = ?', source) >= mostSent.fromAddress;
  const mostInDay = isBusyAddress ? 1 : mostSent.strangers.day;
  return sentToStrangers(dayLength) < mostInDay && sentToStrangers(hour) < mostSent.strangers.hour;
}

/**
 * Whether a signed-in person may have another one-time password sent to a number or mail address that is not theirs
 * yet. The limit counts for the person's account, so it locks nobody else out.
 */
export const maySendToUnproved = (account: number) =>
  countAttempts('sent', dayLength, 'source = ?', accountSource(account)) < mostSent.fromAccount;
export const noteSentToUnproved = (number: string, account: number) =>
  noteAttempt('sent', number, accountSource(account));
/** The text begins with "device", so that these passwords don't count as sent to strangers. */
const accountSource = (account: number) => `device account ${account}`;
/**
 * Whether one source has asked for more passwords within an hour than a whole school would need. The page `/health`
 * then warns the people who run the server.
 */
export const isFlooded = () =>
  !!store.one(
    `select 1 from attempt where what = 'sent' and time > ? group by source having count(*) > ?`,
    now() - hour,
    mostSent.fromAddress,
  );

/**
 * How many wrong portal passwords this device or address can still enter for a number today. An address with too many
 * wrong ones keeps a few tries for each number.
 */
export function triesLeft(number: string, asker: Asker) {
  const source = sourceOf(number, asker);
  const isBusyAddress =
    isStranger(source) && countAttempts('password', dayLength, 'source = ?', source) >= mostWrong.fromAddress;
  const allowedTries = isBusyAddress ? triesFromBusyAddress : mostWrong.bySource;
  return allowedTries - countAttempts('password', dayLength, isFromSourceSql, number, source);
}
