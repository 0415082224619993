/** The signed-in person and the accounts of the number, as the device keeps them. */
import type { Account, Person, PersonReply, SentAccount } from '../../contract/records.ts';
import { kept } from '../device/kept.ts';
import { store } from '../kit/draw.ts';
import { saveRows } from './tables.ts';
import { followAccounts } from './topics.ts';

export const people = store({
  users: kept.read<{ users: Person[] }>('user')?.users ?? [],
  accounts: kept.read<{ accounts: Account[] }>('account')?.accounts ?? [],
  /** The signed-in number. */
  number: kept.get('autouser') ?? '',
});

const personFields = [
  ...['deviceid', 'edeviceid', 'euserid', 'fname', 'joindt', 'lname', 'logouttime'],
  ...['phone1', 'photo', 'photodt', 'pstatus', 'pstatusdt', 'userid', 'xuserid'],
] as (keyof Person)[];
const accountFields = [
  ...['accountid', 'eaccountid', 'phone1', 'ovid', 'eovid', 'fname', 'lname', 'oid', 'oname', 'otype', 'role'],
  ...['aflag', 'bid', 'hbid', 'bname', 'cid', 'cname', 'sid', 'sname', 'accesslist', 'cookie', 'eid', 'edate'],
  ...['iurl', 'fsvr', 'dsvr'],
] as (keyof Account)[];
/** Known fields in their order; what the server left out stays out. */
const pick = <T extends object>(record: T, fields: readonly (keyof T)[]) =>
  Object.fromEntries(fields.filter(field => record[field] !== undefined).map(field => [field, record[field]])) as T;

/** Every road of sign-in and every refresh ends here. Answers false when the reply has nobody to show. */
export function acceptPerson({ user, account, cfsvr }: PersonReply): boolean {
  const number = user?.[0]?.phone1;
  if (!user || !number) return false;
  people.users = [
    ...people.users.filter(({ phone1 }) => phone1 !== number),
    ...user.map(one => pick(one, personFields)),
  ];
  kept.write('user', { users: people.users });
  saveRows('Users', user);
  // A missing list says nothing; an empty one says that no account is left.
  if (account) {
    const accounts = account.map(one => pick(asKept(one, cfsvr), accountFields));
    people.accounts = [...people.accounts.filter(({ phone1 }) => phone1 !== number), ...accounts];
    kept.write('account', { accounts: people.accounts });
    saveRows('Accounts', accounts);
    followAccounts(accounts);
  }
  people.number = number;
  kept.set('autouser', number);
  return true;
}
function asKept({ url, ...account }: SentAccount, fileServer?: string): Account {
  return { ...account, fsvr: account.fsvr ?? fileServer ?? null, iurl: url };
}

/** The person that an account belongs to: the one with its names. */
export const personOf = (account: Account) =>
  people.users.find(
    ({ phone1, fname, lname }) =>
      phone1 === account.phone1 && sameName(fname, account.fname) && sameName(lname, account.lname),
  );
const sameName = (a: string | null, b: string | null) => (a ?? '').toLowerCase() === (b ?? '').toLowerCase();

/** The accounts that the list shows, in the server's order. */
export const listedAccounts = () =>
  people.accounts.filter(
    ({ phone1, role, oid, otype }) => phone1 === people.number && role !== 'I' && window.validateOrg(oid, otype),
  );
