/**
 * One-time passwords, and what happens where `attempts.ts` allows no more. SMS cost money and nobody's phone is to be flooded; yet a
 * limit that refuses could be used up by somebody else, and would close the sign-in. So nobody is ever refused:
 *
 * - A device that has proved the number has an allowance of its own.
 * - Any other one gets a password of four digits for itself, as long as few are sent to the number.
 * - Beyond that, and where many wrong ones were tried, all of them share one of twelve digits. While it lives it isn't sent
 *   again, whoever asks: the message is on the phone already. There is no end to its tries: a server that answers ten
 *   thousand in a second would need years to be right once.
 *
 * Four digits can be guessed, so they allow few tries, and those count for who tries.
 */
import { randomInt } from 'node:crypto';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import {
  type Asker,
  hasAllowance,
  inTurn,
  isFromSourceSql,
  isGuessed,
  mayTryPassword,
  noteAttempt,
  sourceOf,
} from './attempts.ts';
import { minute, now } from './clock.ts';
import { type Channel, canSend, sendAtOnce } from './outbox.ts';
import { fingerprint, hashCode, matchesCode, opaque, reveal, signature } from './secrets.ts';
import { isEverybodysNumber, type Outcome, phoneOf } from './signin.ts';

/** A password that one device has for itself. */
const ownDigits = 4;
const ownLife = 5 * minute;
const ownTries = 5;
/** A password that all share who ask beyond the limits. */
const sharedDigits = 12;
const sharedLife = 30 * minute;
/** When a shared one has less time left than this, the next one is sent. */
const timeToUse = 5 * minute;

/** "m*******as@example.org", "9*******03" */
export const masked = (text: string) =>
  text.replace(/^([^@])([^@]*)([^@]{2})/, (_, a, b, c) => a + '*'.repeat(b.length) + c);

export interface Way {
  channel: Channel;
  address: string;
}
/** What was proved beside the number itself, the newest first. */
export const waysTo = (number: string): Way[] =>
  store
    .all<{ address: string }>('select address from recovery where phone = ? order by since desc, address', number)
    .map(({ address }) => ({ address, channel: address.includes('@') ? 'mail' : 'sms' }));
/** Where codes can go. The ids name the place, not the address: they are readable for whoever asks. */
export function otpTargets(number: string) {
  const target = (place: 'own' | Channel) => opaque('target', `${place} ${number}`);
  const ways = waysTo(number);
  const [phone, mail] = (['sms', 'mail'] as const).map(
    channel => canSend(channel) && ways.find(way => way.channel === channel)?.address,
  );
  return {
    own: target('own'),
    phone: phone ? masked(phone) : null,
    phoneId: phone ? target('sms') : null,
    mail: mail ? masked(mail) : null,
    mailId: mail ? target('mail') : null,
  };
}

/** What somebody is told who asked for a password. */
export type Sent = SentCode | { outcome: 'unknown' | 'unsent' };
interface SentCode {
  outcome: 'sent';
  digits: number;
  /** When the message went out, where that was before. */
  before?: Date;
}

/** A password for this device alone, a new one for all who ask, or the one that was sent to them before. */
type Choice = { kind: 'own' | 'shared' } | { kind: 'before'; sent: number };

/** Sends a new password to the place that somebody chose. */
export async function sendOtp(number: string, target: string, asker: Asker): Promise<Sent> {
  const [place, owner] = reveal('target', target)?.split(' ') ?? [];
  const way = place === 'own' ? ownWay(number) : waysTo(number).find(({ channel }) => channel === place);
  return way && owner === number && phoneOf(number) ? sendOtpBy(way, number, asker) : { outcome: 'unknown' };
}
export const ownWay = (address: string): Way => ({ channel: 'sms', address });
/** Sends a new password, unless there is one that this asker can use. `more` is what else the message says. */
export async function sendOtpBy({ channel, address }: Way, number: string, asker: Asker, more = ''): Promise<Sent> {
  if (isEverybodysNumber(number)) return { outcome: 'sent', digits: ownDigits };
  const send = (code: string, minutes: number) =>
    sendAtOnce(
      address,
      channel,
      `${code} is your Orvellium one-time password. It is valid for ${minutes} minutes.${more}`,
    );

  const source = sourceOf(number, asker);
  const time = now();
  const shared = `${sharedName}${fingerprint(address + more)}`;
  const code = randomDigits(sharedDigits);
  // A password counts before it is sent, so that those which are asked for side by side count too.
  const choice = inTurn(number, (): Choice => {
    if (hasAllowance(number, asker, source)) {
      noteAttempt('sent', number, source, time);
      return { kind: 'own' };
    }
    const before = store.one<{ sent: number }>(
      'select sent from one_time_password where phone = ? and device = ? and sent > ?',
      number,
      shared,
      time - sharedLife + timeToUse,
    );
    if (before) return { kind: 'before', sent: before.sent };
    saveOtp(number, shared, sharedHash(number, code), time);
    return { kind: 'shared' };
  });
  if (choice.kind === 'before') return { outcome: 'sent', digits: sharedDigits, before: new Date(choice.sent) };
  if (choice.kind === 'shared') {
    if (await send(code, sharedLife / minute)) return { outcome: 'sent', digits: sharedDigits };
    store.run('delete from one_time_password where phone = ? and device = ? and sent = ?', number, shared, time);
    return { outcome: 'unsent' };
  }
  const short = randomDigits(ownDigits);
  const hash = await hashCode(number, short);
  if (await send(short, ownLife / minute)) {
    saveOtp(number, fingerprint(asker.device), hash, now());
    return { outcome: 'sent', digits: short.length };
  }
  // What no gateway took cost nothing, and the person has nothing to try.
  store.run(`delete from attempt where what = 'sent' and ${isFromSourceSql} and time = ?`, number, source, time);
  return { outcome: 'unsent' };
}
const randomDigits = (length: number) => Array.from({ length }, () => randomInt(10)).join('');
/** The device of a shared password, until somebody has used it: this with a fingerprint of the message behind it. */
const sharedName = 'all ';
const sharedHash = (number: string, code: string) => signature(`code ${number} ${code}`);
/** A new password replaces the one before. */
const saveOtp = (number: string, device: string, hash: string, sent: number) =>
  store.upsert('one_time_password', { phone: number, device }, { hash, sent, tries: 0 });

/** Answers what a code of four digits is compared with. */
function tryOwn(number: string, asker: Asker, source: string) {
  const allowed = isGuessed(number, asker, source) ? 1 : ownTries;
  const device = fingerprint(asker.device);
  const sent = store.one<{ hash: string; tries: number }>(
    `update one_time_password set tries = tries + 1 where phone = ? and device = ? and sent > ? returning hash, tries`,
    number,
    device,
    now() - ownLife,
  );
  // Nothing was sent to this device: nothing can be guessed.
  if (!sent) return 'wrong';
  if (sent.tries > allowed) return 'blocked';
  noteAttempt('wrong', number, source);
  return sent;
}
/** Whoever comes first with the shared one has it alone from then on: it works once. */
function takeShared(number: string, code: string, { device }: Asker) {
  const found = store.one<{ device: string }>(
    'select device from one_time_password where phone = ? and hash = ? and sent > ?',
    number,
    sharedHash(number, code),
    now() - sharedLife,
  );
  const own = fingerprint(device);
  if (!found || found.device === own) return !!found;
  if (!found.device.startsWith(sharedName)) return false;
  store.run('delete from one_time_password where phone = ? and device = ?', number, own);
  store.run('update one_time_password set device = ? where phone = ? and device = ?', own, number, found.device);
  return true;
}
export const isSharedCode = (text: string) => text.length === sharedDigits && /^\d+$/.test(text);

export async function checkOtp(number: string, code: string, asker: Asker): Promise<Outcome> {
  if (isEverybodysNumber(number)) return code === settings.deployment.trial!.code ? 'right' : 'wrong';
  const source = sourceOf(number, asker);
  if (isSharedCode(code)) {
    if (!store.transaction(() => takeShared(number, code, asker))) return 'wrong';
  } else {
    const sent = inTurn(number, () => tryOwn(number, asker, source));
    if (typeof sent === 'string') return sent;
    if (!(await matchesCode(number, code, sent.hash))) return 'wrong';
  }
  store.run('update phone set pin_failures = 0 where number = ?', number);
  store.run('delete from attempt where phone = ? and source = ?', number, source);
  if (asker.device) {
    store.addIfMissing('proved_device', { device: fingerprint(asker.device), phone: number });
  }
  return 'right';
}
/** The device goes on, so it has heard that its code was right. Until then the reply may be lost, and the code comes again. */
export const endOtp = (number: string, { device }: Asker) =>
  store.run('delete from one_time_password where phone = ? and device = ?', number, fingerprint(device));

/**
 * Passwords are too many to be guessed by strangers together, so only each of them has limits. Who is stopped by what a
 * neighbour tried gets a one-time password, and has tries of their own from then on.
 */
export async function checkPassword(number: string, password: string, hash: string, asker: Asker): Promise<Outcome> {
  const source = sourceOf(number, asker);
  if (!mayTryPassword(number, asker)) return 'blocked';
  noteAttempt('password', number, source);
  // In the turn of who tries: with ever other user ids one stranger would have all turns.
  if (!(await matchesCode(source, password, hash))) return 'wrong';
  store.run("delete from attempt where what = 'password' and phone = ? and source = ?", number, source);
  return 'right';
}
