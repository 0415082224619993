/**
 * Sends and checks one-time passwords. SMS cost money, and nobody's phone may be flooded, so `attempts.ts` has limits.
 * But if the server refused people beyond a limit, a stranger could use the limit up and lock the owner of a number
 * out. So everybody gets a password, and the limits only decide which kind:
 *
 * - A device password has four digits and works only on the device that asked for it. Each device that has proved the
 *   number has its own limit of such passwords. All other devices share one limit for the number.
 * - Beyond these limits, and after many wrong tries, there is a shared password of twelve digits for all devices. While
 *   it is valid it isn't sent again, because the message is already on the phone. It can be tried without limit: at ten
 *   thousand tries a second, guessing it would take years.
 *
 * Four digits can be guessed, so a device password allows only a few tries, which are counted for each device or
 * address.
 */
import { randomInt } from 'node:crypto';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import {
  type Asker,
  inTurn,
  isFromSourceSql,
  isSomebodyGuessing,
  mayGetDevicePassword,
  noteAttempt,
  sourceOf,
  triesLeft,
} from './attempts.ts';
import { minute, now } from './clock.ts';
import { type Channel, canSend, sendAtOnce } from './outbox.ts';
import { fingerprint, hashCode, idOfKey, matchesCode, signature, signedKey } from './secrets.ts';
import { isTrialNumber, type Outcome, phoneOf } from './signin.ts';

/** `lifetime` is how long a password is valid, and `tries` how often it can be tried. */
const devicePassword = { digits: 4, lifetime: 5 * minute, tries: 5 };
const sharedPassword = { digits: 12, lifetime: 30 * minute };
/** A shared password that is valid for less than this gives nobody time to type it, so a new one is sent. */
const shortestRemainingTime = 5 * minute;

/** "m*******as@example.org", "9*******03" */
export const masked = (text: string) =>
  text.replace(/^([^@])([^@]*)([^@]{2})/, (_, first, hidden, last) => first + '*'.repeat(hidden.length) + last);

/** An address to which a one-time password can be sent. */
export interface Destination {
  channel: Channel;
  address: string;
}
/** The other phone numbers and mail addresses that the owner of a number has proved, the newest first. */
export const provedDestinations = (number: string): Destination[] =>
  store
    .all<{ address: string }>('select address from recovery where phone = ? order by since desc, address', number)
    .map(({ address }) => ({ address, channel: address.includes('@') ? 'mail' : 'sms' }));
/**
 * The phones and the mail address to which a one-time password for a number can be sent. Strangers can ask for them,
 * so they are masked. The ids can be decoded, so they contain no address either, only "own" (the number itself), "sms"
 * or "mail", and the number that was asked about.
 */
export function otpTargets(number: string) {
  const targetId = (target: 'own' | Channel) => signedKey('target', `${target} ${number}`);
  const destinations = provedDestinations(number);
  const newestAddress = (channel: Channel) =>
    canSend(channel) ? destinations.find(destination => destination.channel === channel)?.address : undefined;
  const phone = newestAddress('sms');
  const mail = newestAddress('mail');
  return {
    ownId: targetId('own'),
    phone: phone ? masked(phone) : null,
    phoneId: phone ? targetId('sms') : null,
    mail: mail ? masked(mail) : null,
    mailId: mail ? targetId('mail') : null,
  };
}

/** The reply to somebody who asked for a one-time password. */
export type Sent = SentCode | { outcome: 'unknown' | 'unsent' };
interface SentCode {
  outcome: 'sent';
  digits: number;
  /** When the message was sent, if it is an earlier one that can still be used. */
  earlierMessage?: Date;
}

/** Sends a new password to the phone or mail address that somebody chose. `targetId` is its id from `otpTargets`. */
export async function sendOtp(number: string, targetId: string, asker: Asker): Promise<Sent> {
  const [target, numberInId] = idOfKey('target', targetId)?.split(' ') ?? [];
  const destination =
    target === 'own' ? smsTo(number) : provedDestinations(number).find(({ channel }) => channel === target);
  // An id that was made for another number is refused, and so is a number with which nobody can sign in.
  if (!destination || numberInId !== number || !phoneOf(number)) return { outcome: 'unknown' };
  return sendOtpBy(destination, number, asker);
}
export const smsTo = (address: string): Destination => ({ channel: 'sms', address });
/**
 * Sends a new password, unless a shared one was sent that is still valid. `more` is added to the message, such as the
 * person's user id.
 */
export async function sendOtpBy(destination: Destination, number: string, asker: Asker, more = ''): Promise<Sent> {
  // The trial number has a fixed password, which everybody knows.
  if (isTrialNumber(number)) return { outcome: 'sent', digits: devicePassword.digits };
  // The device or the address for which attempts are counted.
  const source = sourceOf(number, asker);
  const time = now();
  // A password is counted before it is sent. Otherwise several requests at the same time could exceed the limit.
  const shared = inTurn(number, () => {
    if (!mayGetDevicePassword(number, source)) return findOrAddSharedPassword(number, destination, more);
    noteAttempt('sent', number, source, time);
    return undefined;
  });
  if (shared) return sendSharedPassword(shared, number, destination, more);
  const code = randomDigits(devicePassword.digits);
  const hash = await hashCode(code, { queue: number });
  if (await sendCode(destination, code, devicePassword.lifetime, more)) {
    saveOtp(number, fingerprint(asker.device), hash, now());
    return { outcome: 'sent', digits: devicePassword.digits };
  }
  // The message could not be sent, so it doesn't count.
  store.run(`delete from attempt where what = 'sent' and ${isFromSourceSql} and time = ?`, number, source, time);
  return { outcome: 'unsent' };
}
interface SharedPassword {
  device: string;
  sent: number;
  /** Only a new password has its digits here. Of an earlier one the server knows the hash alone. */
  newCode?: string;
}
/**
 * The column `device` says on which device a password works, by a hash. A shared password works on all devices until it is
 * used on one: until then the column has this word and another hash, as in "all 3q2-7w".
 */
const sharedPrefix = 'all ';
/** The shared password that was sent in the same message before, if it is still valid, or else a new one. */
function findOrAddSharedPassword(number: string, { address }: Destination, more: string): SharedPassword {
  // Somebody who has got a password by SMS may still need the mail with the user ids. So there is a shared password for
  // each address, and for each text in `more`.
  const device = `${sharedPrefix}${fingerprint(address + more)}`;
  const time = now();
  const earlier = store.one<{ sent: number }>(
    'select sent from one_time_password where phone = ? and device = ? and sent > ?',
    number,
    device,
    time - sharedPassword.lifetime + shortestRemainingTime,
  );
  if (earlier) return { device, sent: earlier.sent };
  const newCode = randomDigits(sharedPassword.digits);
  saveOtp(number, device, sharedHash(number, newCode), time);
  return { device, sent: time, newCode };
}
async function sendSharedPassword(
  { device, sent, newCode }: SharedPassword,
  number: string,
  destination: Destination,
  more: string,
): Promise<Sent> {
  const reply = { outcome: 'sent', digits: sharedPassword.digits } as const;
  if (!newCode) return { ...reply, earlierMessage: new Date(sent) };
  if (await sendCode(destination, newCode, sharedPassword.lifetime, more)) return reply;
  // Nobody got this password. Without its row, the next request sends a new one.
  store.run('delete from one_time_password where phone = ? and device = ? and sent = ?', number, device, sent);
  return { outcome: 'unsent' };
}
const sendCode = ({ address, channel }: Destination, code: string, lifetime: number, more: string) =>
  sendAtOnce(
    address,
    channel,
    `${code} is your Orvellium one-time password. It is valid for ${lifetime / minute} minutes.${more}`,
  );
const randomDigits = (length: number) => Array.from({ length }, () => randomInt(10)).join('');
/** A fast hash is safe for twelve digits. It is the same each time, so the database can search for it. */
const sharedHash = (number: string, code: string) => signature(`code ${number} ${code}`);
/** A new password replaces the one before. */
const saveOtp = (number: string, device: string, hash: string, sent: number) =>
  store.upsert('one_time_password', { phone: number, device }, { hash, sent, tries: 0 });

/** Counts a try of a device password. Returns the stored hash to compare with, or why no password can be tried. */
function tryDevicePassword(number: string, asker: Asker, source: string) {
  // When somebody seems to be guessing, each password can be tried only once.
  const allowedTries = isSomebodyGuessing(number, source) ? 1 : devicePassword.tries;
  const device = fingerprint(asker.device);
  const password = store.one<{ hash: string; tries: number }>(
    `update one_time_password set tries = tries + 1 where phone = ? and device = ? and sent > ? returning hash, tries`,
    number,
    device,
    now() - devicePassword.lifetime,
  );
  // This device has no valid password.
  if (!password) return { failure: 'wrong' } as const;
  if (password.tries > allowedTries) return { failure: 'blocked' } as const;
  // Each try counts as a wrong one at first. When the password was right, `checkOtp` deletes the entry.
  noteAttempt('wrong', number, source);
  return { hash: password.hash };
}
/** Whether a shared password is right. From the first use on it works only on the device that has used it. */
function useSharedPassword(number: string, code: string, { device }: Asker) {
  const password = store.one<{ device: string }>(
    'select device from one_time_password where phone = ? and hash = ? and sent > ?',
    number,
    sharedHash(number, code),
    now() - sharedPassword.lifetime,
  );
  if (!password) return false;
  const thisDevice = fingerprint(device);
  if (password.device === thisDevice) return true;
  const wasUsedElsewhere = !password.device.startsWith(sharedPrefix);
  if (wasUsedElsewhere) return false;
  // A device can have only one password for a number, so the shared one replaces its device password.
  store.run('delete from one_time_password where phone = ? and device = ?', number, thisDevice);
  store.run(
    'update one_time_password set device = ? where phone = ? and device = ?',
    thisDevice,
    number,
    password.device,
  );
  return true;
}
export const isSharedCode = (text: string) => text.length === sharedPassword.digits && /^\d+$/.test(text);

export async function checkOtp(number: string, code: string, asker: Asker): Promise<Outcome> {
  if (isTrialNumber(number)) return code === settings.deployment.trial!.code ? 'right' : 'wrong';
  const source = sourceOf(number, asker);
  if (isSharedCode(code)) {
    if (!store.transaction(() => useSharedPassword(number, code, asker))) return 'wrong';
  } else {
    const { hash, failure } = inTurn(number, () => tryDevicePassword(number, asker, source));
    if (failure) return failure;
    if (!(await matchesCode(code, hash, { queue: number }))) return 'wrong';
  }
  // Whoever has the phone can try the PIN again, and what this device or address tried before no longer counts.
  store.run('update phone set pin_failures = 0 where number = ?', number);
  store.run('delete from attempt where phone = ? and source = ?', number, source);
  // A device that sent no secret can't be recognised the next time.
  if (asker.device) {
    store.addIfMissing('proved_device', { device: fingerprint(asker.device), phone: number });
  }
  return 'right';
}
/**
 * Deletes the password that a device has used, once the device has taken the next step of the sign-in. Before that the
 * reply may have been lost, and the device has to be able to send the same password again.
 */
export const deleteOtp = (number: string, { device }: Asker) =>
  store.run('delete from one_time_password where phone = ? and device = ?', number, fingerprint(device));

/**
 * Checks the portal's password. Wrong tries are limited for each device or address, not for the number: many strangers
 * together can't guess a password either. The tries of others can block somebody who shares an address with them. A
 * one-time password still works then, and afterwards the device has a limit of its own.
 */
export async function checkPassword(number: string, password: string, hash: string, asker: Asker): Promise<Outcome> {
  const source = sourceOf(number, asker);
  if (triesLeft(number, asker) <= 0) return 'blocked';
  noteAttempt('password', number, source);
  // If each number had a queue, a stranger who tries many numbers could keep the server busy for everybody.
  if (!(await matchesCode(password, hash, { queue: source }))) return 'wrong';
  store.run("delete from attempt where what = 'password' and phone = ? and source = ?", number, source);
  return 'right';
}
