/** Opens accounts, and finds the one that acts in a call. */
import { isDiskFull, store } from '../store/store.ts';
import { type AccountRow, accountsSql, type Caller, loginKey, mayOpenSql, toCaller } from './accounts.ts';
import { now, today } from './clock.ts';
import { areEqual, fingerprint, randomKey, reveal } from './secrets.ts';
import type { Session } from './signin.ts';

/** An account of the number that signed in. */
const findAccount = ({ phone }: Session, id: number | string) =>
  store.one<AccountRow>(`${accountsSql} where a.id = ? and p.phone = ? and ${mayOpenSql}`, id, phone);
/** A password of the portal stands for one person, also where a family shares the number. */
const isForPerson = ({ hash }: Session, { person }: AccountRow) =>
  !store.one('select 1 from portal_session where session = ? and person <> ?', hash, person);
/** What lies locked at the portal opens with its password alone. */
const isLocked = ({ hash }: Session) => !!store.one('select 1 from portal_lock where session = ?', hash);

/** By their sessions, the accounts that were opened while the disk was full: people can still read. */
const unsavedLogins = new Map<string, { hash: string; account: number }>();

/** What the address of an account's login says. */
interface LoginAddress {
  type: string;
  role: string;
  id: string;
  key: string;
}
/**
 * Opens an account for a session. Answers the key that its calls and uploads carry, or nothing when it may not be opened.
 * Where it is open already `knownKey` stays: pages may be calling with it.
 */
export function openAccount(session: Session, address: LoginAddress, knownKey?: string) {
  const id = reveal('account', address.id);
  const row = id && findAccount(session, id);
  if (!row || row.type !== address.type || row.role !== address.role) return undefined;
  if (!areEqual(address.key, loginKey(row.id)) || !isForPerson(session, row) || isLocked(session)) return undefined;
  const isOpen = callerOf(session, knownKey)?.account === row.id;
  const key = isOpen ? knownKey! : randomKey();
  const hash = fingerprint(key);
  if (!isOpen) unsavedLogins.delete(session.hash);
  try {
    store.transaction(() => {
      store.run('delete from login where session = ? and hash <> ?', session.hash, hash);
      store.run(
        `insert into login(hash, session, account, opened) values (?, ?, ?, ?)
         on conflict(hash) do update set opened = excluded.opened`,
        hash,
        session.hash,
        row.id,
        now(),
      );
      store.upsert('visit', { account: row.id }, { day: today() });
    });
  } catch (error) {
    if (!isDiskFull(error)) throw error;
    unsavedLogins.set(session.hash, { hash, account: row.id });
  }
  return key;
}

/** Who acts with the key of an open account. */
export function callerOf(session: Session | undefined, key: string | undefined): Caller | undefined {
  if (!session || !key) return undefined;
  const hash = fingerprint(key);
  const unsaved = unsavedLogins.get(session.hash);
  const row = unsaved?.hash === hash ? findAccount(session, unsaved.account) : findByLogin(session, hash);
  return row && toCaller(row, session);
}
const findByLogin = (session: Session, hash: string) =>
  store.one<AccountRow>(
    `${accountsSql} join login l on l.account = a.id where l.hash = ? and l.session = ? and p.phone = ? and ${mayOpenSql}`,
    hash,
    session.hash,
    session.phone,
  );
/** Another account of the person who signed in. */
export function callerWith(session: Session, account: number): Caller | undefined {
  const row = findAccount(session, account);
  return row && isForPerson(session, row) ? toCaller(row, session) : undefined;
}
/**
 * Who calls from a page. Windows of the web edition can have an account each, which their pages' addresses name; elsewhere
 * the account that was opened last is open.
 */
export function callerAt(page: string | undefined, session: Session | undefined, key: string | undefined) {
  return /\/web\//.test(page ?? '') ? callerOfPage(page, session, key) : callerOf(session, key);
}
/** The account that a page was opened for, also when another one is open by now. */
export function callerOfPage(page: string | undefined, session: Session | undefined, key: string | undefined) {
  const current = callerOf(session, key);
  const named = accountIn(page);
  return current && session && named && named !== current.account ? callerWith(session, named) : current;
}
/** Pages of modules name their account in their address. */
export const accountIn = (page = '') => Number(/[?&]account=(\d+)/.exec(page)?.[1] ?? 0) || undefined;
