/** People and their accounts: the records that the server sends at sign-in and that devices keep. */

import { recordFromWire, recordToWire } from './replies.ts';
import type { WireNames } from './service.ts';

/**
 * A person who signs in with a mobile number; others of the family may use the same number. Some fields are always
 * null: they are sent because separately installed pages expect them.
 */
export interface Person {
  device: string | null;
  deviceKey: string | null;
  /** Stands for the mobile number in the calls of sign-in. */
  numberKey: string;
  firstName: string | null;
  joined: string | null;
  lastName: string | null;
  left: string | null;
  phone: string;
  photo: string | null;
  photographed: string | null;
  status: string | null;
  statusSince: string | null;
  id: string;
  key: string;
}
export const personFields = {
  device: 'deviceid',
  deviceKey: 'edeviceid',
  numberKey: 'euserid',
  firstName: 'fname',
  joined: 'joindt',
  lastName: 'lname',
  left: 'logouttime',
  phone: 'phone1',
  photo: 'photo',
  photographed: 'photodt',
  status: 'pstatus',
  statusSince: 'pstatusdt',
  id: 'userid',
  key: 'xuserid',
} satisfies WireNames<Person>;

/** The kinds of institutes, by the letter that is stored and sent. */
export const orgTypes = { school: 'S', coaching: 'C' } as const;
export type OrgType = (typeof orgTypes)[keyof typeof orgTypes];
/**
 * The role of an account, by the letter that is stored and sent. Accounts with any other letter are staff too. Hidden
 * accounts are in no list of accounts or of staff.
 */
export const roles = { administrator: 'A', student: 'S', staff: 'E', hidden: 'I' } as const;
export type Role = (typeof roles)[keyof typeof roles];

/** The place of a person in one branch of an institute. */
export interface Account {
  id: string;
  key: string;
  phone: string;
  /** The account's id in the calls of the modules; "-1" when the modules don't know the account. */
  member: string;
  memberKey: string;
  firstName: string | null;
  lastName: string | null;
  organisation: string;
  organisationName: string;
  type: OrgType;
  role: Role;
  /** "Y" when the institute has a logo. */
  logo: string | null;
  branch: string;
  /** The head branch of the institute. */
  head: string;
  branchName: string;
  class: string | null;
  className: string | null;
  section: string | null;
  sectionName: string | null;
  /** The text of the account's rights, which `rights.ts` explains. */
  access: string | null;
  /** The key and the opaque id of the account's login address. */
  loginKey: string;
  loginId: string;
  since: string | null;
  photo: string | null;
  /** Host names of the file server and the box server. Separately installed pages build addresses from them. */
  fileServer: string | null;
  boxServer: string;
}
export const accountFields = {
  id: 'accountid',
  key: 'eaccountid',
  phone: 'phone1',
  member: 'ovid',
  memberKey: 'eovid',
  firstName: 'fname',
  lastName: 'lname',
  organisation: 'oid',
  organisationName: 'oname',
  type: 'otype',
  role: 'role',
  logo: 'aflag',
  branch: 'bid',
  head: 'hbid',
  branchName: 'bname',
  class: 'cid',
  className: 'cname',
  section: 'sid',
  sectionName: 'sname',
  access: 'accesslist',
  loginKey: 'cookie',
  loginId: 'eid',
  since: 'edate',
  photo: 'url',
  fileServer: 'fsvr',
  boxServer: 'dsvr',
} satisfies WireNames<Account>;

/** The values of the open account that travel with every call of its pages: the `$` parameters of the method tables. */
export const contextOf = (account: Account) => recordToWire(account, accountFields) as Record<string, string | null>;

/**
 * The address of the learning page: "stu" for students, "admin" for everybody else. Separately installed pages read the
 * account from the parameters behind it.
 */
export function addressOf(account: Account, name: string) {
  const isStudent = account.role === roles.student;
  const values = {
    glblBid: account.branch,
    glblHbid: account.head,
    glblRole: account.role,
    glbleOvId: account.memberKey,
    glblCid: account.class,
    glblSid: account.section,
    glblOid: account.organisation,
    glblOtype: account.type,
    glblBName: account.branchName,
    glblOName: account.organisationName,
    glblName: name,
    glblOvId: account.member,
    glblCnt: '0',
    ...(isStudent && { glblClsName: [account.className, account.sectionName].filter(Boolean).join('-') }),
  };
  const pairs = Object.entries(values).map(([key, value]) => `${key}=${encodeURIComponent(value ?? '')}`);
  return `${isStudent ? 'stu' : 'admin'}?${pairs.join('&')}`;
}

/*
 * Devices keep people and accounts with the field names of the calls, because separately installed pages read them too.
 * A kept record has the fields of the tables above, in that order, without those that the server has left out.
 */
/** Only the photo has another name on devices than in the calls. */
const keptAccountFields = { ...accountFields, photo: 'iurl' };
const toKept = <T extends object>(record: T, fields: WireNames<T>) => {
  const entries = Object.entries(fields as Record<string, string>).map(
    ([name, keptName]) => [keptName, record[name as keyof T]] as const,
  );
  return Object.fromEntries(entries.filter(([, value]) => value !== undefined));
};
export const toKeptPerson = (person: Person) => toKept<Person>(person, personFields);
export const toKeptAccount = (account: Account) => toKept<Account>(account, keptAccountFields);
export const fromKeptPerson = (kept: object) => recordFromWire<Person>(kept, personFields);
export const fromKeptAccount = (kept: object) => recordFromWire<Account>(kept, keptAccountFields);
/** Devices remember which mobile numbers have signed in on them, each by its `numberKey`. */
export const knownNumberFields = { numberKey: 'euserid' };
