/**
 * A person is a name with the phone number that he or she signs in with. Several institutes can know the same person;
 * `people.ts` has the accounts that people have in one branch.
 */
import { normalName } from '../../contract/names.ts';
import { store } from '../store/store.ts';
import { type Caller, mayOpenSql } from './accounts.ts';
import { now } from './clock.ts';
import { endPortalSessions, forgetHolder, requireProof } from './signin.ts';

/** What tells people apart: whoever has the same name and the same number is the same person. */
export interface Identity {
  first: string;
  last: string;
  phone: string;
}
interface Account {
  id: number;
  person: number;
}

const nameColumns = ({ first, last }: Omit<Identity, 'phone'>) => ({
  first_name: normalName(first),
  last_name: normalName(last) || null,
});
/** The id of the person who signs in with this number and has this name. */
export const personOf = ({ phone, first, last }: Identity) =>
  store.one<{ id: number }>(
    `select id from person
     where phone = ? and lower(first_name) = lower(?) and lower(coalesce(last_name, '')) = lower(?)`,
    phone,
    normalName(first),
    normalName(last),
  )?.id;
/**
 * Locks a number until the transaction has ended. Two institutes may add or rename the same person at once: the second
 * one has to wait, and then works with what the first one has saved.
 */
const holdNumber = (phone: string) =>
  store.run('insert into phone(number) values (?) on conflict(number) do update set number = excluded.number', phone);
/**
 * Called before a number gets the account of somebody. If none of its accounts can be opened any more, the phone company
 * may have given it to a new owner: then the PIN and the devices of the old one are forgotten.
 */
function takeNumber(identity: Identity) {
  const { phone } = identity;
  const isNew = !store.one('select 1 from phone where number = ?', phone);
  holdNumber(phone);
  // Without earlier accounts, nobody is known to have given the number up. It can be a parent's second one, which gets a
  // brother's or sister's account and stays with the family.
  if (isNew) return;
  const lastOwner = store.one<{ person: number }>(
    'select a.person from account a join person p on p.id = a.person where p.phone = ? order by a.id desc limit 1',
    phone,
  );
  // Somebody has come back, or goes to another branch.
  if (lastOwner && lastOwner.person === personOf(identity)) return;
  // A person who never had an account still has the number.
  const isUsed = store.one(
    `select 1 from person p left join account a on a.person = p.id
     where p.phone = ? and (a.id is null or (${mayOpenSql}))`,
    phone,
  );
  if (!isUsed) forgetHolder(phone);
}
/**
 * Called after the office has given somebody a new number. If everybody who still has the old one came later, the phone
 * company may have given it to them long before the office heard of the new one. Phones that are still signed in with it
 * must not open their accounts. It can also be one family, which then has to sign in once more.
 */
export function leaveNumber(phone: string, { id, person }: Account) {
  const remaining = store.one<{ all: number; earlier: number }>(
    `select count(*) "all", count(*) filter (where p.id = :person or coalesce(a.since, 0) <= (
       select coalesce(since, 0) from account where id = :id)) earlier
     from account a join person p on p.id = a.person where p.phone = :phone and ${mayOpenSql}`,
    { phone, person, id },
  )!;
  if (remaining.all && !remaining.earlier) requireProof(phone);
}
/** The id of the person with this name and number, who is added if there is none yet. */
export function keepPerson(identity: Identity) {
  takeNumber(identity);
  return personOf(identity) ?? addPerson(identity);
}
function addPerson(identity: Identity) {
  return store.add('person', { phone: identity.phone, ...nameColumns(identity) });
}

export const identityOf = ({ person }: Account) =>
  store.one<Identity>(
    `select phone, first_name "first", coalesce(last_name, '') "last" from person where id = ?`,
    person,
  )!;

/**
 * Changes the name and number of the person behind an account. If the person has other accounts too, or if somebody
 * else has the new name and number already, only this account changes its person. The other accounts keep their old
 * name and number, so nobody can take over an account elsewhere.
 */
export function renamePerson(caller: Caller, account: Account, identity: Identity) {
  const { person } = account;
  const { phone } = identity;
  const { phone: oldPhone } = identityOf(account);
  holdNumber(oldPhone);
  if (phone !== oldPhone) takeNumber(identity);
  const namesake = personOf(identity);
  // "asha rao" and "Asha Rao" are the same person, so this correction is for all accounts.
  const isSamePerson = namesake === person;
  const hasOtherAccounts = store.one('select 1 from account where person = ? and id <> ?', person, account.id);
  if (!isSamePerson && (hasOtherAccounts || namesake)) {
    store.change('account', account.id, { person: namesake ?? addPerson(identity) });
    if (!hasOtherAccounts) {
      endPortalSessions(person);
      store.run('delete from person where id = ?', person);
    }
    return;
  }
  store.change('person', person, { phone, ...nameColumns(identity) });
  // If the office had mistyped the old number, the stranger who has it may have chosen a password for the portal.
  // People who change their own number keep their password.
  if (phone !== oldPhone && person !== caller.person) {
    store.run('delete from portal_password where person = ?', person);
  }
}

/**
 * Saves the name that somebody enters at registration, for the people of this number who have no name yet. `provedAt`
 * is when the number was proved. A name that was saved after that can be replaced: if the reply was lost, the person
 * enters the name a second time.
 */
export const namePerson = (phone: string, first: string, last: string, provedAt: number) =>
  store.run(
    `update person set first_name = ?, last_name = ?, joined = ?
     where phone = ? and (first_name is null or joined >= ?)`,
    normalName(first),
    normalName(last),
    now(),
    phone,
    provedAt,
  );
