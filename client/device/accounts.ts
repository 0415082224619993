/** The people and accounts that this device knows, and the account that is open, in the form that other pages read. */
import { normalName } from '../../contract/names.ts';
import {
  type Account,
  fromKeptAccount,
  fromKeptPerson,
  knownNumberFields,
  type Person,
  toKeptAccount,
  toKeptPerson,
} from '../../contract/records.ts';
import { recordFromWire, recordToWire } from '../../contract/replies.ts';
import * as keys from './keys.ts';
import { storage } from './storage.ts';

export const readPeople = (): Person[] =>
  (storage.read<{ users: object[] }>(keys.people)?.users ?? []).map(fromKeptPerson);
/** Accounts that the device has known for long can have a name whose letters were stored in another way. */
const comparable = (name: string | null) => normalName(name ?? '').toLowerCase();
const isSameName = (a: string | null, b: string | null) => comparable(a) === comparable(b);
/** Those of the people who have the phone number and the names of an account. */
export const peopleOf = (account: Account, people: readonly Person[]) =>
  people.filter(
    ({ phone, firstName, lastName }) =>
      phone === account.phone && isSameName(firstName, account.firstName) && isSameName(lastName, account.lastName),
  );
export const keepPeople = (people: readonly Person[]) =>
  storage.write(keys.people, { users: people.map(toKeptPerson) });
export const readAccounts = (): Account[] =>
  (storage.read<{ accounts: object[] }>(keys.accounts)?.accounts ?? []).map(fromKeptAccount);
export const keepAccounts = (accounts: readonly Account[]) =>
  storage.write(keys.accounts, { accounts: accounts.map(toKeptAccount) });
/** Calls the listener when another page of this device, such as the shell around this one, has stored the accounts. */
export const onAccountsStored = (listener: () => unknown) =>
  window.addEventListener('storage', ({ key }) => {
    if (key === keys.accounts) listener();
  });

export function readOpenAccount(): Account | undefined {
  const stored = storage.read<object>(keys.openAccount);
  return stored && fromKeptAccount(stored);
}
export const keepOpenAccount = (account: Account) => storage.write(keys.openAccount, toKeptAccount(account));

/** A number that has signed in on this device before: the next time its PIN is enough. */
interface KnownNumber {
  phone: string;
  /** The signed id that stands for the number in calls of the sign-in. */
  numberKey: string;
}
export const readNumbers = () =>
  (storage.read<{ users: object[] }>(keys.knownNumbers)?.users ?? []).map(number =>
    recordFromWire<KnownNumber>(number, knownNumberFields),
  );
export const keepNumbers = (numbers: readonly KnownNumber[]) =>
  storage.write(keys.knownNumbers, { users: numbers.map(number => recordToWire(number, knownNumberFields)) });
