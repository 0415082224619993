/** Proof that a person holds a number: one-time passwords, PINs and the sessions that remember it. */
import { randomInt } from 'node:crypto';
import { store } from '../store/store.ts';
import { now } from './clock.ts';
import { canSend, sendAtOnce } from './outbox.ts';
import { fingerprint, hashCode, matchesCode, opaque, randomKey, reveal } from './secrets.ts';

const minute = 60_000;
const otpLife = 5 * minute;
const otpTries = 5;
const pinTries = 5;
/** A PIN can be set for this long after a one-time password. */
const proofLife = 15 * minute;
export const sessionLife = 365 * 24 * 60 * minute;

export interface Phone {
  number: string;
  pin: string | null;
  pin_failures: number;
  recovery_phone: string | null;
  recovery_email: string | null;
}
/** One whose people have all got other numbers is nobody's any more. */
export const phoneOf = (number: string) =>
  store.one<Phone>(
    'select * from phone where number = ? and exists (select 1 from person where phone = number)',
    number,
  );

/** The id under which a device remembers a number that has proved itself there. */
export const personKey = (number: string) => opaque('person', number);
export const numberOf = (key: string) => reveal('person', key);

const masked = (text: string) => text.replace(/^(.)(.*)(..)$/, (_, a, b, c) => a + '*'.repeat(b.length) + c);
/** Where codes can go. The ids name the place, not the address: they are readable for whoever asks. */
export function otpTargets({ number, recovery_phone: phone, recovery_email: address }: Phone) {
  const target = (place: 'own' | 'phone' | 'mail') => opaque('target', `${place} ${number}`);
  const mail = canSend('mail') ? address : null;
  return {
    own: target('own'),
    phone: phone && masked(phone),
    phoneId: phone && target('phone'),
    mail: mail?.replace(/^[^@]+/, masked) ?? null,
    mailId: mail && target('mail'),
  };
}

/** The device that asks, by the secret that it got here, and the address that it asks from. */
export interface Asker {
  device: string;
  address: string;
}
/**
 * What can be tried. It counts for who asks, so that nobody is locked out by somebody else: a device that has proved the
 * number counts on its own, any other with those at its address. Only what is used up counts: a right code clears it.
 * Many strangers share the address of a school: what one of them does must slow down the others, never shut them out.
 */
const most = {
  /** Codes to one number by one asker in an hour and in a day. */
  sent: 6,
  sentInDay: 20,
  /** Wrong ones for it in a day; from then on each code allows one try, which is enough for whoever has received it. */
  wrong: 15,
  /**
   * Codes to one number by strangers together in a day. From the first measure on an address gets two more, so that who
   * has a new phone is not shut out by a few others.
   */
  sentToNumber: 20,
  sentInNeed: 2,
  sentToNumberAtAll: 60,
  /** Wrong ones by strangers together in a day; then a stranger's code allows one try too. */
  wrongForNumber: 30,
  /** Codes to all numbers from one address in an hour, beside the first ones to each: a whole village can be behind it. */
  sentFromAddress: 300,
  /** Wrong ones for all numbers from one address in a day; then each code that is sent there allows one try. */
  wrongFromAddress: 100,
  /** Wrong passwords for one number from an address that has had as many. */
  passwordsInNeed: 3,
};
type Attempt = 'sent' | 'wrong' | 'password';

const hasProved = (number: string, { device }: Asker) =>
  !!store.one('select 1 from proved_device where device = ? and phone = ?', fingerprint(device), number);
/** What a stranger does counts for the address; a known device has its own name there. */
const sourceOf = (number: string, asker: Asker) =>
  hasProved(number, asker) ? `device ${fingerprint(asker.device)}` : asker.address;

const hour = 60 * minute;
const day = 24 * hour;
const count = (what: Attempt, within: number, where: string, ...values: string[]) =>
  store.one<{ n: number }>(
    `select count(*) n from attempt where what = ? and time > ? and ${where}`,
    ...[what, now() - within],
    ...values,
  )!.n;
const own = 'phone = ? and source = ?';
const strangers = "phone = ? and source not like 'device %'";
const record = (what: Attempt, number: string, source: string) =>
  store.run('insert into attempt(what, phone, source, time) values (?, ?, ?, ?)', what, number, source, now());
/** What is tried for a number side by side is counted one after the other. */
function counted<T>(number: string, attempt: () => T) {
  store.run('delete from attempt where time < ?', now() - day);
  return store.transaction(attempt, Number(number.replace(/\D/g, '').slice(0, 15)));
}

function maySend(number: string, asker: Asker) {
  const source = sourceOf(number, asker);
  if (count('sent', hour, own, number, source) >= most.sent) return false;
  if (count('sent', day, own, number, source) >= most.sentInDay) return false;
  if (source === asker.address) {
    const all = count('sent', day, strangers, number);
    const isInNeed = count('sent', day, own, number, source) < most.sentInNeed;
    if (all >= (isInNeed ? most.sentToNumberAtAll : most.sentToNumber)) return false;
    if (!isInNeed && count('sent', hour, 'source = ?', source) >= most.sentFromAddress) return false;
  }
  record('sent', number, source);
  return true;
}
/** Sends a new code; it replaces the one before. Only the device that asked for it can use it. */
export async function sendOtp(
  number: string,
  target: string,
  asker: Asker,
  more = '',
): Promise<'sent' | 'unknown' | 'blocked' | 'unsent'> {
  const [place, owner] = reveal('target', target)?.split(' ') ?? [];
  const phone = phoneOf(number);
  const to = place === 'own' ? number : place === 'phone' ? phone?.recovery_phone : phone?.recovery_email;
  if (!phone || !to || owner !== number) return 'unknown';
  if (!counted(number, () => maySend(number, asker))) return 'blocked';
  const code = String(randomInt(10_000)).padStart(4, '0');
  store.run(
    `insert into one_time_password(phone, device, hash, sent, tries) values (?, ?, ?, ?, 0)
     on conflict(phone, device) do update set hash = excluded.hash, sent = excluded.sent, tries = 0`,
    ...[number, fingerprint(asker.device), await hashCode(code), now()],
  );
  const text = `${code} is your Orvellium one-time password. It is valid for 5 minutes.${more}`;
  return (await sendAtOnce(to, place === 'mail' ? 'mail' : 'sms', text)) ? 'sent' : 'unsent';
}

export type Outcome = 'right' | 'wrong' | 'blocked';

/** A try counts before the slow comparison, so that tries sent side by side count too. */
function tryOtp(number: string, asker: Asker, source: string) {
  const isStranger = source === asker.address;
  const isSlowed =
    count('wrong', day, own, number, source) >= most.wrong ||
    (isStranger &&
      (count('wrong', day, 'source = ?', source) >= most.wrongFromAddress ||
        count('wrong', day, strangers, number) >= most.wrongForNumber));
  const device = fingerprint(asker.device);
  const sent = store.one<{ hash: string; tries: number }>(
    `update one_time_password set tries = tries + 1 where phone = ? and device = ? and sent > ? returning hash, tries`,
    ...[number, device, now() - otpLife],
  );
  // Nothing was sent to this device: nothing can be guessed.
  if (!sent) return 'wrong';
  if (sent.tries > (isSlowed ? 1 : otpTries)) return 'blocked';
  record('wrong', number, source);
  return sent;
}
export async function checkOtp(number: string, code: string, asker: Asker): Promise<Outcome> {
  const source = sourceOf(number, asker);
  const sent = counted(number, () => tryOtp(number, asker, source));
  if (typeof sent === 'string') return sent;
  if (!(await matchesCode(code, sent.hash))) return 'wrong';
  store.run('update phone set pin_failures = 0 where number = ?', number);
  store.run('delete from attempt where phone = ? and source = ?', number, source);
  if (asker.device)
    store.run(
      'insert into proved_device(device, phone) values (?, ?) on conflict do nothing',
      fingerprint(asker.device),
      number,
    );
  return 'right';
}
/** The device goes on, so it has heard that its code was right. Until then the reply may be lost, and the code comes again. */
export const endOtp = (number: string, { device }: Asker) =>
  store.run('delete from one_time_password where phone = ? and device = ?', number, fingerprint(device));

export async function checkPin(number: string, pin: string): Promise<Outcome> {
  const phone = phoneOf(number);
  if (!phone?.pin) return 'wrong';
  if (
    !store.run(
      'update phone set pin_failures = pin_failures + 1 where number = ? and pin_failures < ?',
      number,
      pinTries,
    )
  )
    return 'blocked';
  if (!(await matchesCode(pin, phone.pin))) return 'wrong';
  store.run('update phone set pin_failures = 0 where number = ?', number);
  return 'right';
}

/** How often somebody can still enter a wrong password for a number today. */
export const triesLeft = (number: string, asker: Asker) =>
  most.wrong - count('password', day, own, number, sourceOf(number, asker));
/** Passwords are too many to be guessed by strangers together, so only each of them has limits. */
export async function checkPassword(number: string, password: string, hash: string, asker: Asker): Promise<Outcome> {
  const source = sourceOf(number, asker);
  const all = source === asker.address ? count('password', day, 'source = ?', source) : 0;
  const left = triesLeft(number, asker);
  if (left <= (all >= most.wrongFromAddress ? most.wrong - most.passwordsInNeed : 0)) return 'blocked';
  record('password', number, source);
  if (!(await matchesCode(password, hash))) return 'wrong';
  store.run("delete from attempt where what = 'password' and phone = ? and source = ?", number, source);
  return 'right';
}

export const isCode = (text: string) => /^\d{4}$/.test(text);
/** Whoever has a new PIN may have lost a phone: wherever else the number is signed in, that ends. */
export async function setPin({ phone, hash }: Session, pin: string) {
  const made = await hashCode(pin);
  store.transaction(() => {
    store.run('update phone set pin = ?, pin_failures = 0 where number = ?', made, phone);
    endOtherSessions(phone, hash);
  });
}

export interface Session {
  hash: string;
  phone: string;
  /** When a one-time password last proved the number in this session. */
  proved: number | null;
}
export function startSession(number: string, byOtp: boolean): string {
  const key = randomKey();
  store.run(
    'insert into session(hash, phone, created, proved) values (?, ?, ?, ?)',
    fingerprint(key),
    number,
    now(),
    byOtp ? now() : null,
  );
  return key;
}
export const sessionOf = (key: string | undefined) =>
  key
    ? store.one<Session>(
        'select hash, phone, proved from session where hash = ? and created > ?',
        fingerprint(key),
        now() - sessionLife,
      )
    : undefined;
/** Told to all servers, with the hashes of the sessions: what is open for them closes. */
export const sessionsEnded = 'ended';
export function endSession({ hash }: Session) {
  store.run('delete from session where hash = ?', hash);
  store.tell(`${sessionsEnded} ${hash}`);
}
export function endOtherSessions(number: string, hash: string) {
  for (const other of store.all<Session>('select * from session where phone = ? and hash <> ?', number, hash))
    endSession(other);
}
/** The person has proved another number on this device, and goes on with that. */
export const moveSession = (hash: string, number: string) =>
  store.run('update session set phone = ?, proved = ? where hash = ?', number, now(), hash);
export const maySetPin = (session: Session) => session.proved !== null && session.proved > now() - proofLife;
