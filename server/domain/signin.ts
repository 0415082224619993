/** Who holds a number, as its PIN proves, and the sessions that remember it. One-time passwords are in `codes.ts`. */
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { dayLength, minute, now } from './clock.ts';
import { fingerprint, hashCode, matchesCode, opaque, randomKey, reveal } from './secrets.ts';

const pinTries = 5;
/** A PIN can be set for this long after a one-time password. */
const timeToSetPin = 15 * minute;
/** A session lasts for a year after the sign-in, and after each time that an account was opened in it. */
export const sessionLife = 365 * dayLength;
/** Whether the session `s` still lasts; `:oldest` is the time one `sessionLife` ago. */
export const isSignedInSql = `(s.created > :oldest or exists (select 1 from login where session = s.hash and opened > :oldest))`;

export interface Phone {
  number: string;
  pin: string | null;
  pin_failures: number;
}
/** A number that somebody signs in with. When all its people have got other numbers, it is nobody's any more. */
export const phoneOf = (number: string) =>
  store.one<Phone>(
    'select * from phone where number = ? and exists (select 1 from person where phone = number)',
    number,
  );

/** The id under which a device remembers a number that has proved itself there. */
export const personKey = (number: string) => opaque('person', number);
export const numberOf = (key: string) => reveal('person', key);

/** What became of a typed PIN or one-time password; "blocked" after too many wrong ones. */
export type Outcome = 'right' | 'wrong' | 'blocked';

/** Answers "spent" for the wrong PIN that used up the last try: from then on the number is "blocked". */
export async function checkPin(number: string, pin: string): Promise<Outcome | 'spent'> {
  const phone = phoneOf(number);
  if (!phone?.pin) return 'wrong';
  const tried = store.one<{ times: number }>(
    'update phone set pin_failures = pin_failures + 1 where number = ? and pin_failures < ? returning pin_failures times',
    number,
    pinTries,
  );
  if (!tried) return 'blocked';
  if (!(await matchesCode(number, pin, phone.pin))) return tried.times === pinTries ? 'spent' : 'wrong';
  store.change('phone', { number }, { pin_failures: 0 });
  return 'right';
}

/**
 * The number with which everybody may try the app. Nobody can set a PIN for it, which would lock out the others, and
 * whoever signs in with it has not proved who they are.
 */
export const isEverybodysNumber = (number: string) => number === settings.deployment.trial?.number;
/** Whether strangers who try the app have an account in this branch: no SMS or mail may be sent in its name. */
export const isTrialBranch = (branch: number) =>
  !!settings.deployment.trial &&
  !!store.one(
    'select 1 from account a join person p on p.id = a.person where a.branch = ? and p.phone = ?',
    branch,
    settings.deployment.trial.number,
  );
/** A PIN has four digits, and so has a one-time password unless many were asked for. */
export const hasFourDigits = (text: string) => /^\d{4}$/.test(text);
/** People set a new PIN when a phone is lost: so the number is signed out on all other devices. */
export async function setPin({ phone, hash }: Session, pin: string) {
  if (isEverybodysNumber(phone)) return;
  const made = await hashCode(phone, pin);
  store.transaction(() => {
    store.change('phone', { number: phone }, { pin: made, pin_failures: 0 });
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
/** Whether the session began with a password of the portal, which stands for one person and proves no number. */
export const isOfPortal = ({ hash }: Pick<Session, 'hash'>) =>
  !!store.one('select 1 from portal_session where session = ?', hash);
/** Begins the message that tells all servers which sessions have ended, so that they close the streams of those. */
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
/**
 * Phone companies give a number that was given up to somebody else. The new owner's accounts must not open with the PIN,
 * the passwords or the devices of the person who had the number before.
 */
export function forgetHolder(number: string) {
  for (const session of sessionsOf(number)) endSession(session);
  store.change('phone', { number }, { pin: null, pin_failures: 0 });
  for (const table of ['proof', 'proved_device']) store.run(`delete from ${table} where phone = ?`, number);
  store.run('delete from portal_password where person in (select id from person where phone = ?)', number);
}
/** The person has proved another number on this device, and goes on with that. */
export const moveSession = (hash: string, number: string) =>
  store.change('session', { hash }, { phone: number, proved: now() });
export const maySetPin = (session: Session) => session.proved !== null && session.proved > now() - timeToSetPin;
