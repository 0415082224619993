/** The portal's passwords and its lock. Each person has one for all accounts, also where a family shares a number. */
import { phoneNumber } from '../../contract/phones.ts';
import type { Account } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import { accountsOf, type Caller } from './accounts.ts';
import type { Asker } from './attempts.ts';
import { openAccount } from './callers.ts';
import { groupsOf } from './chat.ts';
import { membersOf } from './chat-members.ts';
import { checkPassword, type Destination, smsTo } from './codes.ts';
import { colleagueOf } from './courses.ts';
import { wholeName } from './names.ts';
import { hashCode, randomKey, reveal } from './secrets.ts';
import { endSession, type Outcome, type Session, sessionByKey } from './signin.ts';

/** The account whose user id somebody typed. */
export function accountOfUser(user: string) {
  const owner = store.one<{ phone: string }>(
    'select p.phone from account a join person p on p.id = a.person where a.id = ?',
    Number(user) || 0,
  );
  return owner && accountsOf(owner.phone).find(({ member }) => member === user.trim());
}
/** The accounts of a name, and how the number or the address that somebody typed reaches them: it has to be proved. */
export function accountsNamed(name: string, contact: string) {
  const way: Destination = contact.includes('@')
    ? { channel: 'mail', address: contact.trim().toLowerCase() }
    : smsTo(phoneNumber(contact));
  const numbers = store.all<{ number: string }>(
    'select number from phone where number = ? union select phone from recovery where address = ?',
    way.address,
    way.address,
  );
  const plain = (text: string) => text.trim().toLowerCase().replace(/\s+/g, ' ');
  const accounts = numbers
    .flatMap(({ number }) => accountsOf(number))
    .filter(({ firstName, lastName }) => plain(`${firstName ?? ''} ${lastName ?? ''}`) === plain(name));
  return { way, accounts };
}

/**
 * The hash with which a password is compared where there is none. Without it the answer would come sooner for user ids that
 * don't exist, and tell them apart.
 */
let unmatched: Promise<string> | undefined;
export async function tryPassword(
  { member, phone }: Pick<Account, 'member' | 'phone'>,
  password: string,
  asker: Asker,
): Promise<Outcome> {
  unmatched ??= hashCode('nobody', randomKey());
  const spare = await unmatched;
  const found = store.one<{ hash: string }>(
    'select hash from portal_password where person = (select person from account where id = ?)',
    Number(member),
  );
  return checkPassword(phone, password, found?.hash ?? spare, asker);
}
/** A password is longer than the four digits of a one-time password. */
export const isPassword = (text: string) => text.length >= 8 && text.length <= 100;
/** Whoever has a new password may have lost the old one to somebody: wherever else that opened the portal, it closes. */
export async function setPassword(account: number, phone: string, password: string, session: string) {
  const hash = await hashCode(phone, password);
  store.transaction(() => {
    store.run(
      `insert into portal_password(person, hash)
       select p.id, ? from account a join person p on p.id = a.person where a.id = ? and p.phone = ?
       on conflict(person) do update set hash = excluded.hash`,
      hash,
      account,
      phone,
    );
    const others = store.all<Session>(
      `select s.* from session s join portal_session p on p.session = s.hash
       where p.person = (select person from account where id = ?) and s.hash <> ?`,
      account,
      session,
    );
    for (const other of others) endSession(other);
  });
}

/** Opens an account in a session; answers the key that its calls carry. */
export function openPortal(session: string | Session, { member, type, role, loginId: id, loginKey: key }: Account) {
  const own = typeof session === 'string' ? sessionByKey(session)! : session;
  store.run(
    'insert into portal_session(session, person) select ?, person from account where id = ? on conflict do nothing',
    own.hash,
    Number(member),
  );
  store.run('delete from portal_lock where session = ?', own.hash);
  return openAccount(own, { type, role, id, key })!;
}
/** Closes what is open in a session until its password is entered again. Answers the account that lies locked there. */
export function lockPortal({ hash }: Session) {
  store.run(
    `insert into portal_lock(session, account) select session, account from login where session = ?
     on conflict do nothing`,
    hash,
  );
  store.run('delete from login where session = ?', hash);
  return lockedAccount({ hash });
}
export function lockedAccount({ hash }: Pick<Session, 'hash'>) {
  const found = store.one<{ account: number }>('select account from portal_lock where session = ?', hash);
  return found && accountOfUser(String(found.account));
}

export interface Fellow {
  id: number;
  name: string;
  role: string;
  photo: string | null;
  /** The group in which they can be written to. */
  group: number;
}
/** Somebody whose card the caller can open. */
export function fellowOf(caller: Caller, key: string): Pick<Fellow, 'id' | 'role'> | undefined {
  if (caller.student) return fellowsOf(caller, 'S').find(({ id }) => id === Number(reveal('member', key)));
  const colleague = colleagueOf(caller, key);
  return colleague && { ...colleague, role: 'E' };
}
/** The people of the caller's groups: a colleague's staff and classes, a student's teachers and classmates. */
export function fellowsOf(caller: Caller, kind: 'S' | 'B'): Fellow[] {
  const all = groupsOf(caller)
    .filter(group => group.kind === kind)
    .flatMap(group =>
      membersOf(group).map(({ account: id, first_name, last_name, role, photo, phone }) => ({
        id,
        role,
        photo,
        group: group.id,
        name: wholeName(first_name, last_name) || phone,
      })),
    );
  return [...new Map(all.map(fellow => [fellow.id, fellow])).values()].filter(({ id }) => id !== caller.account);
}
/** In which subjects somebody teaches the caller's class, or courses: "Mathematics, Science". */
export function subjectsTaught({ account: student }: Caller) {
  const subjects = new Map<number, string>();
  for (const { account, name } of store.all<{ account: number; name: string }>(
    `select distinct w.account, s.name from subject_class l
       join learning_subject s on s.id = l.learning_subject and s.removed = 0
       join subject_author w on w.learning_subject = s.id
     where l.class in (select class from belongs where account = ?) order by s.name`,
    student,
  ))
    subjects.set(account, [subjects.get(account) ?? [], name].flat().join(', '));
  return subjects;
}
