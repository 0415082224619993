/** Proof that a person holds a number: one-time passwords, PINs and the sessions that remember it. */
import { randomInt } from 'node:crypto';
import { store } from '../store/store.ts';
import { now } from './clock.ts';
import { sendOut } from './outbox.ts';
import { fingerprint, hashCode, matchesCode, opaque, randomKey, reveal } from './secrets.ts';

const minute = 60_000;
const otpLife = 5 * minute;
const otpTries = 5;
/** New codes give new tries, so wrong guesses are also counted for the number. */
const guessesAnHour = 30;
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
export const phoneOf = (number: string) => store.one<Phone>('select * from phone where number = ?', number);

/** The id under which a device remembers a number that has proved itself there. */
export const personKey = (number: string) => opaque('person', number);
export const numberOf = (key: string) => reveal('person', key);

const masked = (text: string) => text.replace(/^(.)(.*)(..)$/, (_, a, b, c) => a + '*'.repeat(b.length) + c);
/** Where codes can go. The ids name the place, not the address: they are readable for whoever asks. */
export function otpTargets({ number, recovery_phone: phone, recovery_email: mail }: Phone) {
  const target = (place: 'own' | 'phone' | 'mail') => opaque('target', `${place} ${number}`);
  return {
    ecode: target('own'),
    rphone: phone && masked(phone),
    erphone: phone && target('phone'),
    email: mail?.replace(/^[^@]+/, masked) ?? null,
    eemail: mail && target('mail'),
  };
}

/** Sends a new code; it replaces the one before. */
export async function sendOtp(number: string, target: string): Promise<boolean> {
  const [place, owner] = reveal('target', target)?.split(' ') ?? [];
  const phone = phoneOf(number);
  const to = place === 'own' ? number : place === 'phone' ? phone?.recovery_phone : phone?.recovery_email;
  if (!phone || !to || owner !== number) return false;
  const code = String(randomInt(10_000)).padStart(4, '0');
  store.run(
    'insert or replace into one_time_password(phone, hash, sent, tries) values (?, ?, ?, 0)',
    number,
    await hashCode(code),
    now(),
  );
  sendOut(
    to,
    place === 'mail' ? 'mail' : 'sms',
    `${code} is your Orvellium one-time password. It is valid for 5 minutes.`,
  );
  return true;
}

export type Outcome = 'right' | 'wrong' | 'blocked';

export async function checkOtp(number: string, code: string): Promise<Outcome> {
  const since = now() - 60 * minute;
  const guesses = store.one<{ n: number }>('select count(*) n from guess where phone = ? and time > ?', number, since)!;
  if (guesses.n >= guessesAnHour) return 'blocked';
  // The try counts before the slow comparison, so that tries sent side by side count too.
  const sent = store.one<{ hash: string }>(
    'update one_time_password set tries = tries + 1 where phone = ? and tries < ? and sent > ? returning hash',
    number,
    otpTries,
    now() - otpLife,
  );
  const right = sent && (await matchesCode(code, sent.hash));
  if (right && store.run('delete from one_time_password where phone = ? and hash = ?', number, sent.hash)) {
    store.run('update phone set pin_failures = 0 where number = ?', number);
    return 'right';
  }
  store.run('delete from guess where time < ?', since);
  if (phoneOf(number)) store.run('insert into guess(phone, time) values (?, ?)', number, now());
  return 'wrong';
}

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

export const isCode = (text: string) => /^\d{4}$/.test(text);
export async function setPin(number: string, pin: string) {
  store.run('update phone set pin = ?, pin_failures = 0 where number = ?', await hashCode(pin), number);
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
export const endSession = (session: Session) => store.run('delete from session where hash = ?', session.hash);
export const maySetPin = (session: Session) => session.proved !== null && session.proved > now() - proofLife;
