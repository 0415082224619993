/**
 * A person is a name with a number, under which they sign in, and can be known to several institutes; `people.ts` has
 * their accounts in one branch.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { forgetHolder } from './signin.ts';

export interface Names {
  first: string;
  last: string;
  phone: string;
}
interface Account {
  id: number;
  person: number;
}

/** Who signs in with this number under this name. */
export const personOf = ({ phone, first, last }: Names) =>
  store.one<{ id: number }>(
    `select id from person
     where phone = ? and lower(first_name) = lower(?) and lower(coalesce(last_name, '')) = lower(?)`,
    phone,
    first,
    last,
  )?.id;
/**
 * Two institutes may add or rename one person at once. Whoever does holds the number until that is saved; the other one
 * begins anew with what is there then.
 */
const holdNumber = (phone: string) =>
  store.run('insert into phone(number) values (?) on conflict(number) do update set number = excluded.number', phone);
/** Called before an account comes to a number: one that nobody had any more may have got another owner meanwhile. */
function takeNumber(phone: string) {
  holdNumber(phone);
  const isHeld = store.one(
    `select 1 from person p left join account a on a.person = p.id
     where p.phone = ? and (a.id is null or a.active = 1)`,
    phone,
  );
  if (!isHeld) forgetHolder(phone);
}
/** Adds somebody unless the number knows the name. */
export function keepPerson(names: Names) {
  takeNumber(names.phone);
  return personOf(names) ?? addPerson(names);
}
function addPerson({ phone, first, last }: Names) {
  return store.add('person', { phone, first_name: first, last_name: last || null });
}

export const namesOf = ({ person }: Account) =>
  store.one<Names>(
    `select phone, first_name "first", coalesce(last_name, '') "last" from person where id = ?`,
    person,
  )!;

/**
 * Another name or number. Whoever has other accounts stays as those know them: then this one gets a person of its own, as
 * it does when the new number already stands for somebody of this name. So nobody takes over an account elsewhere.
 */
export function renamePerson(caller: Caller, account: Account, names: Names) {
  const { id, person } = account;
  const { phone: before } = namesOf(account);
  holdNumber(before);
  if (names.phone !== before) takeNumber(names.phone);
  const known = personOf(names);
  const hasOthers = store.one('select 1 from account where person = ? and id <> ?', person, id);
  if (known === person || !(known || hasOthers)) {
    store.change('person', person, { phone: names.phone, first_name: names.first, last_name: names.last || null });
    // Whoever had the old number may have chosen the portal's password: a stranger, where the number was mistyped.
    if (before !== names.phone && person !== caller.person)
      store.run('delete from portal_password where person = ?', person);
  } else {
    store.change('account', id, { person: known ?? addPerson(names) });
    store.run('delete from person where id = ? and id not in (select person from account)', person);
  }
}

/**
 * Only people without names take them, and those who did since the number was proved: they correct a slip whose answer was
 * lost. A registration renames nobody else.
 */
export const namePerson = (phone: string, first: string, last: string, proved: number) =>
  store.run(
    `update person set first_name = ?, last_name = ?, joined = ?
     where phone = ? and (first_name is null or joined >= ?)`,
    first,
    last,
    now(),
    phone,
    proved,
  );
