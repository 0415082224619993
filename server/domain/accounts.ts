/** The people of a number, their accounts, and who acts in a call. */
import type { Account, Person, Role } from '../../contract/records.ts';
import { settings } from '../settings.ts';
import { isDiskFull, store } from '../store/store.ts';
import { noLastDay, now, today, wireTime } from './clock.ts';
import { hasLogo } from './logo.ts';
import { wholeName } from './names.ts';
import { newestPlaceSql } from './places.ts';
import { areEqual, fingerprint, opaque, randomKey, reveal } from './secrets.ts';
import { personKey, type Session } from './signin.ts';

interface AccountRow {
  id: number;
  person: number;
  phone: string;
  first_name: string | null;
  last_name: string | null;
  role: Role;
  access: string | null;
  photo: string | null;
  since: number | null;
  branch: number;
  branch_name: string;
  head: number;
  organisation: number;
  organisation_name: string;
  type: 'S' | 'C';
  class: number | null;
  class_name: string | null;
  section: number | null;
  section_name: string | null;
  session: number | null;
}
/**
 * An account with its branch, its institute and, for a student, the place of today and its session; in a coaching
 * institute the newest batch.
 */
const accountsSql = `
  select a.id, a.person, p.phone, p.first_name, p.last_name, a.role, a.access, a.photo, a.since,
    b.id branch, b.name branch_name, o.id organisation, o.name organisation_name, o.type, coalesce(h.id, b.id) head,
    c.id class, c.name class_name, s.id section, s.name section_name,
    coalesce(e.academic_session, y.id) session
  from account a join person p on p.id = a.person join branch b on b.id = a.branch
    join organisation o on o.id = b.organisation left join branch h on h.organisation = o.id and h.head = 1
    left join academic_session y on y.id = (select id from running_session where branch = b.id)
    left join belongs e on e.id = ${newestPlaceSql('a.id')}
    left join class c on c.id = e.class left join section s on s.id = e.section`;

/** Whoever has left can't sign in, nor a coaching student once the time of every batch is over. */
export const mayOpenSql = `a.active = 1 and (a.role <> 'S' or coalesce((
  select max(coalesce(t.until, '${noLastDay}')) from enrolment n join batch t on t.section = n.section
  where n.account = a.id and n.ended = 0), '${noLastDay}') >= today())`;

const loginKey = (account: number) => opaque('login', account);
const moment = (time: number | null) => (time === null ? null : wireTime(time));
const text = (value: number | null) => (value === null ? null : String(value));

export function peopleOf(phone: string): Person[] {
  const rows = store.all<{
    id: number;
    first_name: string | null;
    last_name: string | null;
    photo: string | null;
    joined: number | null;
  }>(
    `select id, first_name, last_name, joined,
       (select min(photo) from account where person = person.id) photo from person where phone = ? order by id`,
    phone,
  );
  return rows.map(row => ({
    device: null,
    deviceKey: null,
    numberKey: personKey(phone),
    firstName: row.first_name,
    joined: moment(row.joined),
    lastName: row.last_name,
    left: null,
    phone,
    photo: row.photo,
    photographed: null,
    status: null,
    statusSince: null,
    id: String(row.id),
    key: opaque('user', row.id),
  }));
}

export function accountsOf(phone: string): Account[] {
  const rows = store.all<AccountRow>(`${accountsSql} where p.phone = ? and ${mayOpenSql} order by a.id`, phone);
  return rows.map(row => ({
    id: String(row.id),
    key: opaque('account', row.id),
    phone: row.phone,
    member: String(row.id),
    memberKey: opaque('member', row.id),
    firstName: row.first_name,
    lastName: row.last_name,
    organisation: String(row.organisation),
    organisationName: row.organisation_name,
    type: row.type,
    role: row.role,
    logo: hasLogo(row.organisation) ? 'Y' : null,
    branch: String(row.branch),
    head: String(row.head),
    branchName: row.branch_name,
    class: text(row.class),
    className: row.class_name,
    section: text(row.section),
    sectionName: row.section_name,
    access: row.access,
    loginKey: loginKey(row.id),
    loginId: opaque('account', row.id),
    since: moment(row.since),
    photo: row.photo,
    fileServer: settings.fileServer,
    boxServer: settings.boxServer,
  }));
}

/** The acting person: always taken from the session, never from a call. */
export interface Caller {
  account: number;
  person: number;
  phone: string;
  name: string;
  role: Role;
  student: boolean;
  admin: boolean;
  access: string;
  organisation: number;
  type: 'S' | 'C';
  branch: number;
  head: number;
  class: number | null;
  section: number | null;
  /** The academic session that runs today; of a student that of the class. */
  academicSession: number | null;
  /** Stands for the device on which the person signed in. */
  device: string;
}

/** A password of the portal stands for one person, also where a family shares the number. */
const isForPerson = ({ hash }: Session, { person }: Pick<AccountRow, 'person'>) =>
  !store.one('select 1 from portal_session where session = ? and person <> ?', hash, person);

/** Logins of a time when the disk is full, by their sessions: people can still read. */
const unsaved = new Map<string, { hash: string; account: number }>();

/**
 * Opens an account for a session. Answers the key that its calls and uploads carry, or nothing when it may not. Where it
 * is open already its key stays: pages may be calling with it.
 */
export function openAccount(
  session: Session,
  address: { type: string; role: string; id: string; key: string },
  known?: string,
) {
  const id = reveal('account', address.id);
  const row = id && store.one<AccountRow>(`${accountsSql} where a.id = ? and ${mayOpenSql}`, id);
  if (!row || row.phone !== session.phone || row.type !== address.type || row.role !== address.role) return undefined;
  if (!areEqual(address.key, loginKey(row.id)) || !isForPerson(session, row)) return undefined;
  // What lies locked at the portal opens with its password alone.
  if (store.one('select 1 from portal_lock where session = ?', session.hash)) return undefined;
  const isKnown = callerOf(session, known)?.account === row.id;
  const key = isKnown ? known! : randomKey();
  const hash = fingerprint(key);
  if (!isKnown) unsaved.delete(session.hash);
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
      store.run(
        'insert into visit(account, day) values (?, ?) on conflict(account) do update set day = excluded.day',
        row.id,
        today(),
      );
    });
  } catch (error) {
    if (!isDiskFull(error)) throw error;
    unsaved.set(session.hash, { hash, account: row.id });
  }
  return key;
}

export function callerOf(session: Session | undefined, key: string | undefined): Caller | undefined {
  if (!session || !key) return undefined;
  const hash = fingerprint(key);
  const spare = unsaved.get(session.hash);
  const row =
    spare?.hash === hash
      ? store.one<AccountRow>(
          `${accountsSql} where a.id = ? and p.phone = ? and ${mayOpenSql}`,
          spare.account,
          session.phone,
        )
      : store.one<AccountRow>(
          `${accountsSql} join login l on l.account = a.id where l.hash = ? and l.session = ? and p.phone = ? and ${mayOpenSql}`,
          hash,
          session.hash,
          session.phone,
        );
  return row && toCaller(row, session);
}
/** Another account of the person who signed in. */
export function callerWith(session: Session, account: number): Caller | undefined {
  const row = store.one<AccountRow>(
    `${accountsSql} where a.id = ? and p.phone = ? and ${mayOpenSql}`,
    account,
    session.phone,
  );
  return row && isForPerson(session, row) ? toCaller(row, session) : undefined;
}
/**
 * Who calls from a page. Windows of the web edition can have an account each, which their pages' addresses name; elsewhere
 * the one that was opened last is open.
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
function toCaller(row: AccountRow, { hash: device }: Session): Caller {
  return {
    account: row.id,
    person: row.person,
    phone: row.phone,
    name: wholeName(row.first_name, row.last_name),
    role: row.role,
    student: row.role === 'S',
    admin: row.role === 'A',
    access: row.access ?? '',
    organisation: row.organisation,
    type: row.type,
    branch: row.branch,
    head: row.head,
    class: row.class,
    section: row.section,
    academicSession: row.session,
    device,
  };
}
