/** People and their accounts: the records that the server sends at sign-in and that devices keep. */
import { recordFromWire, recordToWire } from './replies.ts';
import type { WireNames } from './service.ts';

/**
 * A person who signs in with a mobile number; others of the family may use the same number. `device`, `deviceKey`,
 * `left`, `photographed`, `status` and `statusSince` are always null. They are sent because separately installed pages
 * expect them.
 */
export interface Person {
  device: string | null;
  deviceKey: string | null;
  /** Stands for the mobile number in the calls of sign-in. */
  numberKey: string;
  firstName: string | null;
  /** When the person registered in the app. */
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
/**
 * The names under which the fields travel. Devices store people and accounts under these names too, and in this order,
 * because separately installed pages read them.
 */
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
  /** The account's `id` again, for the calls of the modules. "-1" would mean that they don't know the account. */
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
  /** The secret part of the address that opens the account. */
  loginKey: string;
  /** The account's signed id, which is also a part of that address. */
  loginId: string;
  /** When the account was made. */
  since: string | null;
  photo: string | null;
  /** The host names of the server that has the files, and of the "box server", which answers the modules' calls. */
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
 * account from the parameters behind it. `name` is the person's name.
 */
export function learningAddress(account: Account, name: string) {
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
    // Always "0", and not used by any page.
    glblCnt: '0',
    ...(isStudent && { glblClsName: [account.className, account.sectionName].filter(Boolean).join('-') }),
  };
  const pairs = Object.entries(values).map(([key, value]) => `${key}=${encodeURIComponent(value ?? '')}`);
  return `${isStudent ? 'stu' : 'admin'}?${pairs.join('&')}`;
}

/** On devices, the photo of an account has another name than on the wire. */
const keptAccountFields = { ...accountFields, photo: 'iurl' };
/** Turns a person or an account into what devices store. Fields that the server didn't send are left out. */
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
/** For the mobile numbers that have signed in on a device. Their other field, `phone`, is stored under its own name. */
export const knownNumberFields = { numberKey: 'euserid' };
