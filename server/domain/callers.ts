/** Opens accounts, and finds the account that makes a call. */
import { isDiskFull, store } from '../store/store.ts';
import { type AccountRow, accountsSql, type Caller, loginKey, mayOpenSql, toCaller } from './accounts.ts';
import { now, today } from './clock.ts';
import { areEqual, fingerprint, idOfKey, randomKey } from './secrets.ts';
import type { Session } from './signin.ts';

/** Finds an account by its id, if it belongs to the mobile number of the session. */
const findAccount = ({ phone }: Session, id: number | string) =>
  store.one<AccountRow>(`${accountsSql} where a.id = ? and p.phone = ? and ${mayOpenSql}`, id, phone);
/** A session that began with a portal password opens the accounts of one person, not those of the whole family. */
const isForPerson = ({ hash }: Session, { person }: AccountRow) =>
  !store.one('select 1 from portal_session where session = ? and person <> ?', hash, person);
/** Whether somebody has locked the portal in this session. Then no account opens until the password is entered again. */
const isLocked = ({ hash }: Session) => !!store.one('select 1 from portal_lock where session = ?', hash);

/**
 * Accounts that were opened while the disk was full, by the hash of their session. They are kept here so that people can
 * still read. `keyHash` is the hash of the key that the account's calls send.
 */
const unsavedLogins = new Map<string, { keyHash: string; account: number }>();

/** What the app sends to open an account. The record `Account` explains these fields. */
type Login = Record<'type' | 'role' | 'loginId' | 'loginKey', string>;
/**
 * Opens an account for a session, in place of the account that was open before. Returns the key that the account's
 * calls and uploads have to send, or undefined when the account can't be opened. An account that is open already keeps
 * its `knownKey`, since pages may be using it.
 */
export function openAccount(session: Session, login: Login, knownKey?: string) {
  const id = idOfKey('account', login.loginId);
  const row = id && findAccount(session, id);
  if (!row || row.type !== login.type || row.role !== login.role) return undefined;
  if (!areEqual(login.loginKey, loginKey(row.id)) || !isForPerson(session, row) || isLocked(session)) return undefined;
  const isOpen = callerOf(session, knownKey)?.account === row.id;
  const key = isOpen ? knownKey! : randomKey();
  const keyHash = fingerprint(key);
  // `accountOpenIn` would otherwise still find an earlier account that could not be saved.
  if (!isOpen) unsavedLogins.delete(session.hash);
  try {
    store.transaction(() => {
      store.run('delete from login where session = ? and hash <> ?', session.hash, keyHash);
      store.run(
        `insert into login(hash, session, account, opened) values (?, ?, ?, ?)
         on conflict(hash) do update set opened = excluded.opened`,
        keyHash,
        session.hash,
        row.id,
        now(),
      );
      store.upsert('visit', { account: row.id }, { day: today() });
    });
  } catch (error) {
    if (!isDiskFull(error)) throw error;
    unsavedLogins.set(session.hash, { keyHash, account: row.id });
  }
  return key;
}

/** The id of the account that is open in a session. */
export const accountOpenIn = ({ hash }: Session) =>
  unsavedLogins.get(hash)?.account ??
  store.one<{ account: number }>('select account from login where session = ?', hash)?.account;
export function closeAccount({ hash }: Session) {
  store.run('delete from login where session = ?', hash);
  unsavedLogins.delete(hash);
}

/** The account that is open with this key in this session. */
export function callerOf(session: Session | undefined, key: string | undefined): Caller | undefined {
  if (!session || !key) return undefined;
  const keyHash = fingerprint(key);
  const unsaved = unsavedLogins.get(session.hash);
  const row = unsaved?.keyHash === keyHash ? findAccount(session, unsaved.account) : findByLogin(session, keyHash);
  return row && toCaller(row, session);
}
const findByLogin = (session: Session, keyHash: string) =>
  store.one<AccountRow>(
    `${accountsSql} join login l on l.account = a.id
     where l.hash = ? and l.session = ? and p.phone = ? and ${mayOpenSql}`,
    keyHash,
    session.hash,
    session.phone,
  );
/** Any account that the session can open, by its id. The account need not be open. */
export function callerByAccount(session: Session, account: number): Caller | undefined {
  const row = findAccount(session, account);
  return row && isForPerson(session, row) ? toCaller(row, session) : undefined;
}
/**
 * The account that makes a call from a page. In the web edition each window can have an account of its own, which is
 * named in the addresses of its pages. Everywhere else it is the account that was opened last.
 */
export function callerOfCall(pageAddress: string | undefined, session: Session | undefined, key: string | undefined) {
  const isWebEdition = pageAddress?.includes('/web/');
  return isWebEdition ? callerOfPage(pageAddress, session, key) : callerOf(session, key);
}
/** The account for which a page was opened, even when another account has been opened since. */
export function callerOfPage(pageAddress: string | undefined, session: Session | undefined, key: string | undefined) {
  const current = callerOf(session, key);
  if (!session || !current) return undefined;
  const pageAccount = accountInAddress(pageAddress);
  if (!pageAccount || pageAccount === current.account) return current;
  return callerByAccount(session, pageAccount);
}
/** Returns 12 for the address "/web/app/chat?account=12". Undefined if the address names no account. */
export function accountInAddress(pageAddress = '') {
  const id = /[?&]account=(\d+)/.exec(pageAddress)?.[1];
  return id ? Number(id) : undefined;
}
