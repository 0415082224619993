/**
 * Mobile numbers that sign in, their PINs, and the sessions of signed-in devices. One-time passwords are in `codes.ts`.
 */
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { dayLength, minute, now } from './clock.ts';
import { fingerprint, hashCode, idOfKey, matchesCode, randomKey, signedKey } from './secrets.ts';

const pinTries = 5;
/** How long after a one-time password people can set a new PIN or password. */
const timeToSetSecret = 15 * minute;
/** A session lasts for a year after the sign-in, and after each time that an account was opened in it. */
export const sessionLife = 365 * dayLength;
/** Whether the session `s` still lasts; `:oldest` is the time one `sessionLife` ago. */
export const isSignedInSql = `(s.created > :oldest or exists (select 1 from login where session = s.hash and opened > :oldest))`;

export interface Phone {
  number: string;
  /** The hash of the PIN, or null if there is none. */
  pin: string | null;
  /** How many wrong PINs were typed since the last right one. */
  pin_failures: number;
}
/** A mobile number with which people can sign in. Undefined when no person has this number, or none any more. */
export const phoneOf = (number: string) =>
  store.one<Phone>(
    'select * from phone where number = ? and exists (select 1 from person where person.phone = phone.number)',
    number,
  );

/** The signed id of a mobile number. Devices on which it was proved keep this id, so the kind 'person' can't change. */
export const numberKeyOf = (number: string) => signedKey('person', number);
export const numberOf = (key: string) => idOfKey('person', key);

/** Whether a typed PIN or password was right. "blocked" means that there were too many wrong ones before. */
export type Outcome = 'right' | 'wrong' | 'blocked';

/** Checks a PIN. The last wrong try returns "spent", and each one after that "blocked". */
export async function checkPin(number: string, pin: string): Promise<Outcome | 'spent'> {
  const phone = phoneOf(number);
  if (!phone?.pin) return 'wrong';
  // The try counts as wrong until the PIN was checked, so many tries at the same moment can't get past the limit.
  const tried = store.one<{ times: number }>(
    'update phone set pin_failures = pin_failures + 1 where number = ? and pin_failures < ? returning pin_failures times',
    number,
    pinTries,
  );
  if (!tried) return 'blocked';
  if (!(await matchesCode(pin, phone.pin, { queue: number }))) return tried.times === pinTries ? 'spent' : 'wrong';
  // While the PIN was checked, the number may have got a new owner, whose accounts it must not open.
  return store.change('phone', { number, pin: phone.pin }, { pin_failures: 0 }) ? 'right' : 'wrong';
}

/**
 * Whether this is the trial number, with which everybody can try the app. Nobody can set a PIN for it, since that would
 * lock out everybody else. Signing in with it doesn't prove who somebody is.
 */
export const isTrialNumber = (number: string) => number === settings.deployment.trial?.number;
/** Whether strangers who try the app have an account in this branch: no SMS or mail may be sent in its name. */
export const isTrialBranch = (branch: number) =>
  !!settings.deployment.trial &&
  !!store.one(
    'select 1 from account a join person p on p.id = a.person where a.branch = ? and p.phone = ?',
    branch,
    settings.deployment.trial.number,
  );
/**
 * Whether a text looks like a PIN or a usual one-time password. Only the shared passwords, which `codes.ts` explains,
 * have more digits.
 */
export const hasFourDigits = (text: string) => /^\d{4}$/.test(text);
/** Sets a new PIN and signs the number out on all other devices, because people do this when they have lost a phone. */
export async function setPin({ phone, hash }: Session, pin: string) {
  if (isTrialNumber(phone)) return;
  const pinHash = await hashCode(pin, { queue: phone });
  store.transaction(() => {
    store.change('phone', { number: phone }, { pin: pinHash, pin_failures: 0 });
    endOtherSessions(phone, hash);
  });
}

export interface Session {
  /** The hash of the session's key, which the device keeps in a cookie. */
  hash: string;
  phone: string;
  /** When a one-time password last proved the number in this session. */
  proved: number | null;
}
/** Starts a session for a mobile number and returns its key, which the device keeps in a cookie. */
export function startSession(number: string, { byOtp }: { byOtp: boolean }): string {
  const key = randomKey();
  store.addWithoutId('session', {
    hash: fingerprint(key),
    phone: number,
    created: now(),
    proved: byOtp ? now() : null,
  });
  return key;
}
export const sessionByKey = (key: string | undefined) =>
  key
    ? store.one<Session>(`select hash, phone, proved from session s where hash = :hash and ${isSignedInSql}`, {
        hash: fingerprint(key),
        oldest: now() - sessionLife,
      })
    : undefined;
/**
 * Whether the session began with a portal password. Such a password belongs to one person, and doesn't prove that this
 * person holds the mobile number.
 */
export const isPortalSession = ({ hash }: Pick<Session, 'hash'>) =>
  !!store.one('select 1 from portal_session where session = ?', hash);
/**
 * Ends the sessions that began with a person's portal password, except the one with this hash. Also to be called before
 * a person is deleted: without the person, the session would open the accounts of everybody who has the number.
 */
export function endPortalSessions(person: number, exceptHash = '') {
  const sessions = store.all<Session>(
    'select s.* from session s join portal_session p on p.session = s.hash where p.person = ? and s.hash <> ?',
    person,
    exceptHash,
  );
  for (const session of sessions) endSession(session);
}
/** Begins the message that tells all server processes to close the streams of a session that has ended. */
export const sessionsEndedWord = 'ended';
export function endSession({ hash }: Session) {
  store.run('delete from session where hash = ?', hash);
  store.broadcast(`${sessionsEndedWord} ${hash}`);
}
const sessionsOf = (number: string) => store.all<Session>('select * from session where phone = ?', number);
/** Signs the number out everywhere but in the session with this hash. */
export function endOtherSessions(number: string, hash: string) {
  for (const session of sessionsOf(number)) {
    if (session.hash !== hash) endSession(session);
  }
}
/** Signs a mobile number out everywhere. It opens no account any more until it is proved again. */
export function requireProof(number: string) {
  for (const session of sessionsOf(number)) endSession(session);
  store.change('phone', { number }, { pin: null, pin_failures: 0 });
  store.run('delete from proved_device where phone = ?', number);
  // Some were sent to a mail address, and so reached whoever had the number before.
  store.run('delete from one_time_password where phone = ?', number);
  store.run('delete from portal_password where person in (select id from person where phone = ?)', number);
}
/**
 * To be called when a mobile number may have a new owner, because phone companies use old numbers again. The new
 * owner's accounts must not open with the PIN, the passwords or the devices of the person who had the number before.
 */
export function forgetHolder(number: string) {
  requireProof(number);
  // One-time passwords for other numbers, which the owner before got here too, must not reach the new one either.
  store.run('delete from proof where phone = ? or address = ?', number, number);
  // The app suggests the address of the last answer. If the new owner confirmed it unread, it would get the passwords.
  store.run(
    'delete from mail_question where account in (select a.id from account a join person p on p.id = a.person where p.phone = ?)',
    number,
  );
}
/** Gives a session another mobile number, which the person has just proved on this device. */
export const moveSession = (hash: string, number: string) =>
  store.change('session', { hash }, { phone: number, proved: now() });
/** Whether a one-time password was entered only just now, so that a new PIN or password needs no old one. */
export const hasJustProvedNumber = (session: Session): session is Session & { proved: number } =>
  session.proved !== null && session.proved > now() - timeToSetSecret;
