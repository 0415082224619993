/**
 * One-time passwords, and the one rule for how many there are. SMS cost money and nobody's phone is to be flooded; yet a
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
import { store, turnOfNumber } from '../store/store.ts';
import { dayLength, hour, minute, now } from './clock.ts';
import { type Channel, canSend, sendAtOnce } from './outbox.ts';
import { fingerprint, hashCode, matchesCode, opaque, reveal, signature } from './secrets.ts';
import { isForAll, type Outcome, phoneOf } from './signin.ts';

const ownLife = 5 * minute;
const ownTries = 5;
const sharedDigits = 12;
const sharedLife = 30 * minute;
/** With less than this left, the next one is sent. */
const timeToUse = 5 * minute;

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

/** The device that asks, by the secret that it got here, and the address that it asks from. */
export interface Asker {
  device: string;
  address: string;
}
type Attempt = 'sent' | 'wrong' | 'password';

const hasProved = (number: string, { device }: Asker) =>
  !!store.one('select 1 from proved_device where device = ? and phone = ?', fingerprint(device), number);
/** What a stranger does counts for the address; a known device has its own name there. */
const sourceOf = (number: string, asker: Asker) =>
  hasProved(number, asker) ? `device ${fingerprint(asker.device)}` : asker.address;

const countAttempts = (what: Attempt, within: number, where: string, ...values: string[]) =>
  store.one<{ n: number }>(
    `select count(*) n from attempt where what = ? and time > ? and ${where}`,
    what,
    now() - within,
    ...values,
  )!.n;
const isFromSourceSql = 'phone = ? and source = ?';
const isFromStrangersSql = "phone = ? and source not like 'device %'";
const noteAttempt = (what: Attempt, number: string, source: string, time = now()) =>
  store.addWithoutId('attempt', { what, phone: number, source, time });
/** What is tried for a number side by side is counted one after the other. */
function inTurn<T>(number: string, attempt: () => T) {
  store.run('delete from attempt where time < ?', now() - dayLength);
  return store.transaction(attempt, turnOfNumber(number));
}

/** Whether so many wrong ones were tried that somebody seems to guess. */
const isGuessed = (number: string, asker: Asker, source: string) =>
  countAttempts('wrong', dayLength, isFromSourceSql, number, source) >= mostWrong.bySource ||
  (source === asker.address &&
    (countAttempts('wrong', dayLength, 'source = ?', source) >= mostWrong.fromAddress ||
      countAttempts('wrong', dayLength, isFromStrangersSql, number) >= mostWrong.byStrangers));

/** Whether this one gets a password for itself. */
function hasAllowance(number: string, asker: Asker, source: string) {
  if (isGuessed(number, asker, source)) return false;
  const isStranger = source === asker.address;
  const [where, ...values] = isStranger ? [isFromStrangersSql, number] : [isFromSourceSql, number, source];
  const inDay = countAttempts('sent', dayLength, where, ...values);
  const isBusy = isStranger && countAttempts('sent', hour, 'source = ?', source) >= mostSent.fromAddress;
  const { hour: hourly, day: daily } = isStranger ? mostSent.others : mostSent.own;
  return inDay < (isBusy ? 1 : daily) && countAttempts('sent', hour, where, ...values) < hourly;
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

/** What somebody is told who asked for a password. */
export type Sent =
  | { outcome: 'sent'; digits: number /** When the message went out, where that was before. */; before?: Date }
  | { outcome: 'unknown' | 'unsent' };

/** Sends a new password to the place that somebody chose. */
export async function sendOtp(number: string, target: string, asker: Asker): Promise<Sent> {
  const [place, owner] = reveal('target', target)?.split(' ') ?? [];
  const way = place === 'own' ? ownWay(number) : waysTo(number).find(({ channel }) => channel === place);
  return way && owner === number && phoneOf(number) ? sendOtpBy(way, number, asker) : { outcome: 'unknown' };
}
export const ownWay = (address: string): Way => ({ channel: 'sms', address });
/** The same, unless there is one that this asker can use. `more` is what else the message says. */
export async function sendOtpBy({ channel, address }: Way, number: string, asker: Asker, more = ''): Promise<Sent> {
  if (isForAll(number)) return { outcome: 'sent', digits: 4 };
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
  // It counts before it is sent, so that what is asked side by side counts too.
  const way = inTurn(number, () => {
    if (hasAllowance(number, asker, source)) return noteAttempt('sent', number, source, time) && 'own';
    const before = store.one<{ sent: number }>(
      'select sent from one_time_password where phone = ? and device = ? and sent > ?',
      number,
      shared,
      time - sharedLife + timeToUse,
    );
    if (before) return new Date(before.sent);
    saveOtp(number, shared, sharedHash(number, code), time);
    return 'shared';
  });
  if (way instanceof Date) return { outcome: 'sent', digits: sharedDigits, before: way };
  if (way === 'shared') {
    if (await send(code, sharedLife / minute)) return { outcome: 'sent', digits: sharedDigits };
    store.run('delete from one_time_password where phone = ? and device = ? and sent = ?', number, shared, time);
    return { outcome: 'unsent' };
  }
  const short = randomDigits(4);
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
/** It takes the place of the device for a password that several share. */
const sharedName = 'all ';
const sharedHash = (number: string, code: string) => signature(`code ${number} ${code}`);
/** A new password replaces the one before. */
const saveOtp = (number: string, device: string, hash: string, sent: number) =>
  store.run(
    `insert into one_time_password(phone, device, hash, sent, tries) values (?, ?, ?, ?, 0)
     on conflict(phone, device) do update set hash = excluded.hash, sent = excluded.sent, tries = 0`,
    number,
    device,
    hash,
    sent,
  );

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
  if (isForAll(number)) return code === settings.deployment.trial!.code ? 'right' : 'wrong';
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
    store.run(
      'insert into proved_device(device, phone) values (?, ?) on conflict do nothing',
      fingerprint(asker.device),
      number,
    );
  }
  return 'right';
}
/** The device goes on, so it has heard that its code was right. Until then the reply may be lost, and the code comes again. */
export const endOtp = (number: string, { device }: Asker) =>
  store.run('delete from one_time_password where phone = ? and device = ?', number, fingerprint(device));

/** How often somebody can still enter a wrong password for a number today. */
export const triesLeft = (number: string, asker: Asker) =>
  mostWrong.bySource - countAttempts('password', dayLength, isFromSourceSql, number, sourceOf(number, asker));
/**
 * Passwords are too many to be guessed by strangers together, so only each of them has limits. Who is stopped by what a
 * neighbour tried gets a one-time password, and has tries of their own from then on.
 */
export async function checkPassword(number: string, password: string, hash: string, asker: Asker): Promise<Outcome> {
  const source = sourceOf(number, asker);
  const all = source === asker.address ? countAttempts('password', dayLength, 'source = ?', source) : 0;
  const left = triesLeft(number, asker);
  if (left <= (all >= mostWrong.fromAddress ? mostWrong.bySource - passwordsInNeed : 0)) return 'blocked';
  noteAttempt('password', number, source);
  // In the turn of who tries: with ever other user ids one stranger would have all turns.
  if (!(await matchesCode(source, password, hash))) return 'wrong';
  store.run("delete from attempt where what = 'password' and phone = ? and source = ?", number, source);
  return 'right';
}
