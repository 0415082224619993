/**
 * The portal's passwords, the lock of an open account, and the people whom the portal shows to students and staff. Each
 * person has one password for all accounts. Members of a family have their own, even if they share a mobile number.
 */
import { plainName, withoutTypography } from '../../contract/names.ts';
import { phoneNumber } from '../../contract/phones.ts';
import { type Account, roles } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import { accountsOf, type Caller } from './accounts.ts';
import type { Asker } from './attempts.ts';
import { accountOpenIn, closeAccount, openAccount } from './callers.ts';
import { groupsOf, isOfClass } from './chat.ts';
import { membersOf } from './chat-members.ts';
import { checkPassword, type Destination, smsTo } from './codes.ts';
import { colleagueOf } from './courses.ts';
import { fullName } from './names.ts';
import { hashCode, idOfKey, randomKey } from './secrets.ts';
import { endPortalSessions, type Outcome, type Session, sessionByKey } from './signin.ts';

/** Finds an account by the user id that somebody typed. It is the account's id, which is called `member` here. */
export function accountByUserId(user: string) {
  const owner = store.one<{ phone: string }>(
    'select p.phone from account a join person p on p.id = a.person where a.id = ?',
    Number(user) || 0,
  );
  return owner && accountsOf(owner.phone).find(({ member }) => member === user.trim());
}
/**
 * Finds the accounts of people with this name. `contact` is their mobile number, or a second number or mail address
 * that they have confirmed. Also returns where a message to them is sent.
 */
export function findAccountsByName(name: string, contact: string) {
  const destination: Destination = contact.includes('@')
    ? { channel: 'mail', address: contact.trim().toLowerCase() }
    : smsTo(phoneNumber(contact));
  // The table `phone` has all mobile numbers, and `recovery` the second numbers and mail addresses that were confirmed.
  const numbers = store.all<{ number: string }>(
    'select number from phone where number = ? union select phone from recovery where address = ?',
    destination.address,
    destination.address,
  );
  const normalized = (text: string) => withoutTypography(plainName(text));
  const accounts = numbers
    .flatMap(({ number }) => accountsOf(number))
    .filter(({ firstName, lastName }) => normalized(`${firstName ?? ''} ${lastName ?? ''}`) === normalized(name));
  return { destination, accounts };
}

/**
 * A typed password is compared with this hash when the user id has no password or doesn't exist. Without the comparison
 * the reply would come sooner, and strangers could find out which user ids exist.
 */
let hashOfNobody: Promise<string> | undefined;
export async function tryPassword(
  { member, phone }: Pick<Account, 'member' | 'phone'>,
  password: string,
  asker: Asker,
): Promise<Outcome> {
  hashOfNobody ??= hashCode(randomKey(), { queue: 'nobody' });
  const fallbackHash = await hashOfNobody;
  const stored = store.one<{ hash: string }>(
    'select hash from portal_password where person = (select person from account where id = ?)',
    Number(member),
  );
  return checkPassword(phone, password, stored?.hash ?? fallbackHash, asker);
}
/**
 * Whether a new password has an allowed length. It has to be longer than four digits, which the sign-in always takes
 * for a one-time password.
 */
export const isPassword = (text: string) => text.length >= 8 && text.length <= 100;
/**
 * Sets a new password, and ends the person's other sessions in the portal: somebody else may have known the old
 * password. Returns false if the office has just given the person another number. Then nothing is saved, because a
 * stranger with the old number may have chosen this password.
 */
export async function setPassword(account: number, phone: string, password: string, keptSessionHash: string) {
  const hash = await hashCode(password, { queue: phone });
  return store.transaction(() => {
    const saved = store.run(
      `insert into portal_password(person, hash)
       select p.id, ? from account a join person p on p.id = a.person where a.id = ? and p.phone = ?
       on conflict(person) do update set hash = excluded.hash`,
      hash,
      account,
      phone,
    );
    if (!saved) return false;
    endPortalSessions(
      store.one<{ person: number }>('select person from account where id = ?', account)!.person,
      keptSessionHash,
    );
    return true;
  });
}

/**
 * Opens an account in a session of the portal. `session` is the session's key or its record. Returns the key that the
 * page sends with its calls from then on.
 */
export function openPortal(session: string | Session, account: Account) {
  const portalSession = typeof session === 'string' ? sessionByKey(session)! : session;
  store.run(
    'insert into portal_session(session, person) select ?, person from account where id = ? on conflict do nothing',
    portalSession.hash,
    Number(account.member),
  );
  store.run('delete from portal_lock where session = ?', portalSession.hash);
  return openAccount(portalSession, account)!;
}
/**
 * Locks the account that is open in a session until its password is entered again. Returns the locked account, also when
 * it was locked before.
 */
export function lockPortal(session: Session) {
  const account = accountOpenIn(session);
  if (account) {
    store.run('insert into portal_lock(session, account) values (?, ?) on conflict do nothing', session.hash, account);
    closeAccount(session);
  }
  return lockedAccount(session);
}
export function lockedAccount({ hash }: Session) {
  const lock = store.one<{ account: number }>('select account from portal_lock where session = ?', hash);
  return lock && accountByUserId(String(lock.account));
}

/** Somebody whose card the caller can open in the portal. */
export interface Fellow {
  id: number;
  name: string;
  role: string;
  photo: string | null;
  /** The id of a chat group that the person has in common with the caller. */
  group: number;
}
/**
 * Finds the person whose card the caller opens. Students can open the cards of people in their classes' chat groups,
 * and staff those of their colleagues. For anybody else it returns undefined.
 */
export function fellowOf(caller: Caller, key: string): Pick<Fellow, 'id' | 'role'> | undefined {
  if (caller.student) return fellowsOf(caller, 'class').find(({ id }) => id === Number(idOfKey('member', key)));
  // The role only has to tell students from others, so administrators count as staff here.
  const colleague = colleagueOf(caller, key);
  return colleague && { ...colleague, role: roles.staff };
}
/** The people in the caller's chat groups, either those of classes or those of a branch's staff. */
export function fellowsOf(caller: Caller, groups: 'class' | 'staff'): Fellow[] {
  const membersOfGroups = groupsOf(caller)
    .filter(group => isOfClass(group) === (groups === 'class'))
    .flatMap(group =>
      membersOf(group).map(({ account: id, first_name, last_name, role, photo, phone }) => ({
        id,
        role,
        photo,
        group: group.id,
        // Staff see the phone number of a colleague whose name nobody has entered yet. Students don't see such people.
        name: fullName(first_name, last_name) || (caller.student ? '' : phone),
      })),
    )
    .filter(({ name }) => name);
  // Somebody who shares several groups with the caller is listed once.
  const fellowsById = new Map(membersOfGroups.map(fellow => [fellow.id, fellow]));
  fellowsById.delete(caller.account);
  return [...fellowsById.values()];
}
/** The subjects that each teacher teaches the caller's class, by the teacher's account: "Mathematics, Science". */
export function subjectsTaught({ account: student }: Caller) {
  const rows = store.all<{ account: number; name: string }>(
    `select author.account, s.name from subject_class l
       join learning_subject s on s.id = l.learning_subject and s.removed = 0
       join subject_author author on author.learning_subject = s.id
     where l.class in (select class from belongs where account = ?) group by author.account, s.name
     order by lower(s.name)`,
    student,
  );
  const subjects = new Map<number, string>();
  for (const { account, name } of rows) {
    const earlierNames = subjects.get(account);
    subjects.set(account, earlierNames ? `${earlierNames}, ${name}` : name);
  }
  return subjects;
}
