/**
 * The account of a student: charges raise what is owed, credits and receipts lower it. Balances are never stored: every
 * figure follows from the charges and receipts alone.
 */
import { rupees } from '../../contract/money.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { daysAgo, today } from './clock.ts';
import { fullName } from './names.ts';
import { tellPeople } from './news.ts';
import { newestBatchOf } from './places.ts';

/** How lists call a person `p`: many have a number before they have given a name. */
export const nameOrNumber = `coalesce(nullif(${fullName}, ''), p.phone)`;

/** What an account owes, as a part of a query over a table with the column `account`. */
export const owed = (table: string) => `
  coalesce((select sum(amount) from charge where account = ${table}.account and optional = 0), 0)
  - coalesce((select sum(amount) from receipt where account = ${table}.account and charge is null and cancelled = 0), 0)`;

export const balanceOf = (account: number) =>
  store.one<{ balance: number }>(`select ${owed('own')} balance from (select cast(? as integer) account) own`, account)!
    .balance;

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
/** What a student can pay for beside the fee, as a trip. */
export const optionalCharges = (account: number) =>
  store.all<Charge>(
    `select * from charge c where account = ? and optional = 1 and not exists
     (select 1 from receipt r where r.account = c.account and r.charge = c.id and r.cancelled = 0) order by day, id`,
    account,
  );
/** What stands on no receipt yet. */
export const openCharges = (account: number) =>
  store.all<Charge>(
    'select * from charge where account = ? and receipt is null and optional = 0 order by day, id',
    account,
  );
/** A charge to a student's balance. */
export const chargeOf = ({ branch }: Caller, id: string) =>
  store.one<Charge>(
    `select c.* from charge c join account a on a.id = c.account
     where c.id = ? and a.branch = ? and c.optional = 0`,
    id,
    branch,
  );
export const sumOf = (charges: readonly { amount: number }[]) => charges.reduce((sum, { amount }) => sum + amount, 0);
/** What the receipts so far have left open, or overpaid. */
export const carriedBy = (account: number) => balanceOf(account) - sumOf(openCharges(account));

/** A student whom the branch holds back: so much has been owed for so long. What was paid last pays what is oldest. */
export function isHeld(account: number) {
  const { held_from: least, held_after: days } = store.one<{ held_from: number | null; held_after: number }>(
    'select b.held_from, b.held_after from account a join branch b on b.id = a.branch where a.id = ?',
    account,
  )!;
  if (least === null) return false;
  const { newer } = store.one<{ newer: number }>(
    'select coalesce(sum(amount), 0) newer from charge where account = ? and optional = 0 and amount > 0 and day > ?',
    account,
    daysAgo(days),
  )!;
  return balanceOf(account) - newer >= least;
}

type Further = 'day' | 'about' | 'quantity' | 'optional' | 'section';
type NewCharge = Pick<Charge, 'name' | 'amount'> & Partial<Pick<Charge, Further>>;
const insert = (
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
/** What a student can choose to pay for. */
export const offer = (account: number, offered: Pick<Charge, 'name' | 'amount'>) =>
  insert(account, { ...offered, optional: 1 });

const asText = ({ name, amount, about }: Pick<Charge, 'name' | 'amount'> & { about?: string | null }) =>
  `${name}: Rs. ${rupees(amount)}${about ? `. ${about}` : ''}`;
/** Charges a student, who hears of it. */
export function charge(account: number, ...charges: readonly Omit<NewCharge, 'optional'>[]) {
  const ids = charges.map(one => insert(account, one));
  // One that was a mistake is taken back by its id, which another student's can have afterwards.
  const record = ids.length === 1 ? `${account}-${ids[0]}` : undefined;
  if (ids.length) tellPeople('Unbilled Transaction', [account], { text: charges.map(asText).join('\n'), record });
}
/** What every school charges for. */
const common = ['Admission Fee', 'Tuition Fee', 'Transport Fee', 'Books', 'Uniform', 'Late Fee', 'Discount'];
/** The names under which something can be charged at the counter: those of the institute, or the common ones. */
export function componentsOf({ head }: Caller) {
  const own = store.all<{ id: number; name: string }>(
    'select id, name from fee_component where branch = ? order by id',
    head,
  );
  return own.length ? own : common.map((name, at) => ({ id: -1 - at, name }));
}
/** Answers whether it was still there to be taken back: what stands on a receipt stays. */
export function removeCharge({ id, account, name }: Charge) {
  const isGone = store.run('delete from charge where id = ? and receipt is null', id) > 0;
  if (isGone)
    tellPeople('Unbilled Transaction', [account], { text: `${name} was taken back.`, record: `${account}-${id}` });
  return isGone;
}

/**
 * Charges what a class costs: to new students all of it, to those who come from another class only what every year costs.
 * Whoever has been charged for a class is not charged for it again.
 */
export function chargeForClass(accounts: readonly number[], of: number, joins: 'admission' | 'new year') {
  const charged = store.all<Pick<Charge, 'account' | 'name' | 'amount'>>(
    `insert into charge(account, name, day, amount, class_fee)
     select s.id, f.name, ?, f.amount, f.id from class_fee f
       join (select cast(value as integer) id from json_each(?)) s on true
     where f.class = ? and f.once <= ? order by f.id
     on conflict do nothing returning account, name, amount`,
    today(),
    JSON.stringify(accounts),
    of,
    Number(joins === 'admission'),
  );
  const texts = new Map<number, string>();
  for (const one of charged) {
    const before = texts.get(one.account);
    texts.set(one.account, before ? `${before}\n${asText(one)}` : asText(one));
  }
  // Most of a class are told the same.
  for (const text of new Set(texts.values())) {
    tellPeople(
      'Unbilled Transaction',
      accounts.filter(account => texts.get(account) === text),
      { text },
    );
  }
}
/** A class that is copied into another academic session costs what it did. */
export const copyClassFees = (from: number, to: number) =>
  store.run(
    'insert into class_fee(class, name, amount, once) select ?, name, amount, once from class_fee where class = ? order by id',
    to,
    from,
  );
