/**
 * The account of a student: charges raise what is owed, credits and receipts lower it. Balances are never stored: every
 * figure follows from the charges and receipts alone.
 */
import { rupees } from '../../contract/money.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { daysAgo, today } from './clock.ts';
import { tellPeople } from './news.ts';
import { newestBatchOf } from './places.ts';

/** What each account owes. `table` is a table or subquery of the statement that has the ids in its column `account`. */
export const owedSql = (table: string) => `
  coalesce((select sum(amount) from charge where account = ${table}.account and optional = 0), 0)
  - coalesce((select sum(amount) from receipt where account = ${table}.account and charge is null and cancelled = 0), 0)`;

export const balanceOf = (account: number) =>
  store.one<{ balance: number }>(
    `select ${owedSql('own')} balance from (select cast(? as integer) account) own`,
    account,
  )!.balance;

export interface Charge {
  id: number;
  account: number;
  name: string;
  about: string | null;
  day: string;
  /** Below zero for a credit. */
  amount: number;
  quantity: number;
  receipt: number | null;
  optional: number;
  /** The batch that a coaching student is charged for. */
  section: number | null;
}
/** Offers beside the fee, as a trip, that the student has not paid for yet. */
export const optionalCharges = (account: number) =>
  store.all<Charge>(
    `select * from charge c where account = ? and optional = 1 and not exists
     (select 1 from receipt r where r.account = c.account and r.charge = c.id and r.cancelled = 0) order by day, id`,
    account,
  );
/** The charges that stand on no receipt yet. */
export const openCharges = (account: number) =>
  store.all<Charge>(
    'select * from charge where account = ? and receipt is null and optional = 0 order by day, id',
    account,
  );
/** A charge of the caller's branch by its id, but no optional one: those don't count in the balance. */
export const chargeOf = ({ branch }: Caller, id: string) =>
  store.one<Charge>(
    `select c.* from charge c join account a on a.id = c.account
     where c.id = ? and a.branch = ? and c.optional = 0`,
    id,
    branch,
  );
export const sumOf = (charges: readonly { amount: number }[]) => charges.reduce((sum, { amount }) => sum + amount, 0);
/** What is still owed of charges that stand on receipts; below zero where more was paid. */
export const carriedBalance = (account: number) => balanceOf(account) - sumOf(openCharges(account));

/**
 * Whether a student can't use the app because of old debts. A branch sets the least debt and after how many days: charges
 * of the last days don't count, for what is paid goes to the oldest charges first.
 */
export function owesTooMuch(account: number) {
  const { leastDebt, days } = store.one<{ leastDebt: number | null; days: number }>(
    `select b.held_from leastDebt, b.held_after days from account a join branch b on b.id = a.branch where a.id = ?`,
    account,
  )!;
  if (leastDebt === null) return false;
  const { chargedSince } = store.one<{ chargedSince: number }>(
    `select coalesce(sum(amount), 0) chargedSince from charge
     where account = ? and optional = 0 and amount > 0 and day > ?`,
    account,
    daysAgo(days),
  )!;
  return balanceOf(account) - chargedSince >= leastDebt;
}

type NewCharge = Pick<Charge, 'name' | 'amount'> &
  Partial<Pick<Charge, 'day' | 'about' | 'quantity' | 'optional' | 'section'>>;
const addCharge = (
  account: number,
  {
    name,
    amount,
    day = today(),
    about = null,
    quantity = 1,
    optional = 0,
    section = newestBatchOf(account),
  }: NewCharge,
) => store.add('charge', { account, name, amount, day, about, quantity, optional, section });
/** Offers a student something that need not be paid for, as a trip. */
export const offer = (account: number, offered: Pick<Charge, 'name' | 'amount'>) =>
  addCharge(account, { ...offered, optional: 1 });

const describe = ({ name, amount, about }: Pick<Charge, 'name' | 'amount'> & { about?: string | null }) =>
  `${name}: Rs. ${rupees(amount)}${about ? `. ${about}` : ''}`;
/** Charges a student, and tells the student and the parents. */
export function charge(account: number, ...charges: readonly Omit<NewCharge, 'optional'>[]) {
  const ids = charges.map(one => addCharge(account, one));
  // Once a charge is deleted another student's can get its id: so the news names the account as well.
  const record = ids.length === 1 ? `${account}-${ids[0]}` : undefined;
  if (ids.length) tellPeople('Unbilled Transaction', [account], { text: charges.map(describe).join('\n'), record });
}
/** What can be charged for in an institute that has no list of its own. */
const commonComponents = ['Admission Fee', 'Tuition Fee', 'Transport Fee', 'Books', 'Uniform', 'Late Fee', 'Discount'];
/** The names under which something can be charged at the counter: those of the institute, or the common ones. */
export function componentsOf({ head }: Caller) {
  const named = store.all<{ id: number; name: string }>(
    'select id, name from fee_component where branch = ? order by id',
    head,
  );
  // Ids below zero, so that none can be taken for one of the table.
  return named.length ? named : commonComponents.map((name, at) => ({ id: -1 - at, name }));
}
/** Answers false when the charge stands on a receipt by now, and so has to stay, or is gone already. */
export function removeCharge({ id, account, name }: Charge) {
  const isRemoved = store.run('delete from charge where id = ? and receipt is null', id) > 0;
  if (isRemoved) {
    const record = `${account}-${id}`;
    tellPeople('Unbilled Transaction', [account], { text: `${name} was taken back.`, record });
  }
  return isRemoved;
}

/**
 * Charges what a class costs: to new students all of it, to those who come from another class only what every year costs.
 * Whoever has been charged for a class is not charged for it again.
 */
export function chargeForClass(accounts: readonly number[], classId: number, joins: 'admission' | 'new year') {
  const charged = store.all<Pick<Charge, 'account' | 'name' | 'amount'>>(
    `insert into charge(account, name, day, amount, class_fee)
     select s.id, f.name, :today, f.amount, f.id from class_fee f
       join (select cast(value as integer) id from json_each(:accounts)) s on true
     where f.class = :classId and (f.once = 0 or :isNew = 1) order by f.id
     on conflict do nothing returning account, name, amount`,
    { today: today(), accounts: JSON.stringify(accounts), classId, isNew: Number(joins === 'admission') },
  );
  tellOfCharges(accounts, charged);
}
/** Most students of a class are charged for the same: all who read the same text are told with one piece of news. */
function tellOfCharges(accounts: readonly number[], charged: readonly Pick<Charge, 'account' | 'name' | 'amount'>[]) {
  const texts = new Map<number, string>();
  for (const charge of charged) {
    const before = texts.get(charge.account);
    texts.set(charge.account, before ? `${before}\n${describe(charge)}` : describe(charge));
  }
  for (const text of new Set(texts.values())) {
    tellPeople(
      'Unbilled Transaction',
      accounts.filter(account => texts.get(account) === text),
      { text },
    );
  }
}
/** For a class that is copied into another academic session: the copy costs the same. */
export const copyClassFees = (from: number, to: number) =>
  store.run(
    'insert into class_fee(class, name, amount, once) select ?, name, amount, once from class_fee where class = ? order by id',
    to,
    from,
  );
