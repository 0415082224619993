/** Reads the people who sign in with a mobile number, and the accounts of these people. */
import { type Account, type OrgType, type Person, type Role, roles } from '../../contract/records.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { noLastDay, wireTime } from './clock.ts';
import { hasLogo } from './logo.ts';
import { fullName } from './names.ts';
import { newestEnrolmentSql } from './places.ts';
import { isStudent } from './roles.ts';
import { signedKey } from './secrets.ts';
import { numberKeyOf, type Session } from './signin.ts';

export interface AccountRow {
  id: number;
  person: number;
  phone: string;
  first_name: string | null;
  last_name: string | null;
  role: Role;
  /** The text of the account's rights, which `contract/rights.ts` explains. */
  access: string | null;
  /** The id of the photo's file. */
  photo: string | null;
  /** When the account was added. */
  since: number | null;
  branch: number;
  branch_name: string;
  /** The head branch of the institute. */
  head: number;
  organisation: number;
  organisation_name: string;
  type: OrgType;
  class: number | null;
  class_name: string | null;
  section: number | null;
  section_name: string | null;
  /** The academic session that runs today. For students it is the session of their class. */
  academic_session: number | null;
}
/**
 * Selects accounts with their branch and institute. A student's row also has today's class, section and session, or in
 * a coaching institute the newest batch.
 */
export const accountsSql = `
  select a.id, a.person, p.phone, p.first_name, p.last_name, a.role, a.access, a.photo, a.since,
    b.id branch, b.name branch_name, o.id organisation, o.name organisation_name, o.type,
    coalesce(head_branch.id, b.id) head,
    c.id class, c.name class_name, s.id section, s.name section_name,
    coalesce(place.academic_session, year.id) academic_session
  from account a join person p on p.id = a.person join branch b on b.id = a.branch
    join organisation o on o.id = b.organisation
    left join branch head_branch on head_branch.organisation = o.id and head_branch.head = 1
    left join academic_session year on year.id = (select id from running_session where branch = b.id)
    left join belongs place on place.id = ${newestEnrolmentSql('a.id')}
    left join class c on c.id = place.class left join section s on s.id = place.section`;

/** SQL for the last day on which the students of some batches may sign in, or null without batches. */
const lastDayInSql = (condition: string) => `(
  select max(coalesce(batch.until, '${noLastDay}')) from enrolment join batch on batch.section = enrolment.section
  where enrolment.account = a.id and ${condition})`;
/**
 * SQL for the last day on which a student `a` of a coaching institute may sign in. For somebody who was taken out of all
 * batches it is the day that those batches have, and for students who never had a batch it is `noLastDay`.
 */
const lastBatchDaySql = `coalesce(${lastDayInSql('enrolment.ended = 0')}, ${lastDayInSql('true')}, '${noLastDay}')`;
/** Whether an account `a` can be opened: not by people who have left, nor by students whose batches are all over. */
export const mayOpenSql = `a.active = 1 and (a.role <> '${roles.student}' or ${lastBatchDaySql} >= today())`;

/** The secret part of the address that opens an account. */
export const loginKey = (account: number) => signedKey('login', account);
const timeOrNull = (time: number | null) => (time === null ? null : wireTime(time));
const textOrNull = (value: number | null) => (value === null ? null : String(value));

/** The people who use a mobile number, each with the photo of one of his or her accounts. */
export function peopleOf(phone: string): Person[] {
  const rows = store.all<{
    id: number;
    first_name: string | null;
    last_name: string | null;
    photo: string | null;
    joined: number | null;
  }>(
    `select id, first_name, last_name, joined,
       (select min(photo) from account where account.person = person.id) photo from person where phone = ? order by id`,
    phone,
  );
  // `Person` explains why some fields are always null.
  return rows.map(row => ({
    device: null,
    deviceKey: null,
    numberKey: numberKeyOf(phone),
    firstName: row.first_name,
    joined: timeOrNull(row.joined),
    lastName: row.last_name,
    left: null,
    phone,
    photo: row.photo,
    photographed: null,
    status: null,
    statusSince: null,
    id: String(row.id),
    key: signedKey('user', row.id),
  }));
}

export function accountsOf(phone: string): Account[] {
  const rows = store.all<AccountRow>(`${accountsSql} where p.phone = ? and ${mayOpenSql} order by a.id`, phone);
  // Some ids are sent twice. `Account` says what each of them is for.
  return rows.map(row => ({
    id: String(row.id),
    key: signedKey('account', row.id),
    phone: row.phone,
    member: String(row.id),
    memberKey: signedKey('member', row.id),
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
    class: textOrNull(row.class),
    className: row.class_name,
    section: textOrNull(row.section),
    sectionName: row.section_name,
    access: row.access,
    loginKey: loginKey(row.id),
    loginId: signedKey('account', row.id),
    since: timeOrNull(row.since),
    photo: row.photo,
    fileServer: settings.fileServer,
    boxServer: settings.boxServer,
  }));
}

/** The account that makes a call. The server always finds it by the session, and never trusts what the call says. */
export interface Caller {
  account: number;
  person: number;
  phone: string;
  name: string;
  role: Role;
  student: boolean;
  admin: boolean;
  /** The text of the account's rights, which `contract/rights.ts` explains. */
  access: string;
  organisation: number;
  type: OrgType;
  branch: number;
  /** The head branch of the institute. */
  head: number;
  class: number | null;
  section: number | null;
  /** The academic session that runs today. For students it is the session of their class. */
  academicSession: number | null;
  /** The hash of the session's key. There is one session for each sign-in on a device. */
  sessionHash: string;
}

export function toCaller(row: AccountRow, session: Session): Caller {
  return {
    account: row.id,
    person: row.person,
    phone: row.phone,
    name: fullName(row.first_name, row.last_name),
    role: row.role,
    student: isStudent(row),
    admin: row.role === roles.administrator,
    access: row.access ?? '',
    organisation: row.organisation,
    type: row.type,
    branch: row.branch,
    head: row.head,
    class: row.class,
    section: row.section,
    academicSession: row.academic_session,
    sessionHash: session.hash,
  };
}
