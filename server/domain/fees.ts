/**
 * What students owe: charges raise a student's balance, credits and receipts lower it. No balance is stored: each one
 * is calculated from the charges and receipts.
 */
import { rupees } from '../../contract/money.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { daysAgo, today } from './clock.ts';
import { tellPeople } from './news.ts';
import { newestBatchOf } from './places.ts';

/**
 * The balance of each account in `table`, a table or subquery of the statement with a column `account`. Optional charges
 * don't count, nor do the receipts for them, which name the optional charge in their column "charge".
 */
export const owedSql = (table: string) => `
  coalesce((select sum(amount) from charge where account = ${table}.account and optional = 0), 0)
  - coalesce((select sum(amount) from receipt where account = ${table}.account and charge is null and cancelled = 0), 0)`;

export const balanceOf = (account: number) =>
  store.one<{ balance: number }>(
    `select ${owedSql('student')} balance from (select cast(? as integer) account) student`,
    account,
  )!.balance;

export interface Charge {
  id: number;
  account: number;
  name: string;
  /** The remark behind the name, such as "Science 11 - Morning". */
  about: string | null;
  day: string;
  /** Negative for a credit. */
  amount: number;
  quantity: number;
  /** The receipt on which the charge was paid, or null while it is open. */
  receipt: number | null;
  /** 1 for something that the student can pay for but doesn't owe, such as a trip. */
  optional: number;
  /** The batch that a coaching student is charged for. */
  section: number | null;
}
/** The optional charges that the student has not paid. */
export const optionalCharges = (account: number) =>
  store.all<Charge>(
    `select * from charge c where account = ? and optional = 1 and not exists
     (select 1 from receipt r where r.account = c.account and r.charge = c.id and r.cancelled = 0) order by day, id`,
    account,
  );
/** The charges that no receipt lists yet. */
export const openCharges = (account: number) =>
  store.all<Charge>(
    'select * from charge where account = ? and receipt is null and optional = 0 order by day, id',
    account,
  );
/** Finds a charge of the caller's branch by its id. Optional charges are left out: they don't count in the balance. */
export const chargeOf = ({ branch }: Caller, id: string) =>
  store.one<Charge>(
    `select c.* from charge c join account a on a.id = c.account
     where c.id = ? and a.branch = ? and c.optional = 0`,
    id,
    branch,
  );
export const sumOf = (charges: readonly { amount: number }[]) => charges.reduce((sum, { amount }) => sum + amount, 0);
/**
 * The part of the balance that comes from receipts: the charges on them, less their money. Negative when more was paid
 * than charged.
 */
export const carriedBalance = (account: number) => balanceOf(account) - sumOf(openCharges(account));

/**
 * Whether a student can't use the app because of old debts. The branch sets how high such a debt is, and how old. Newer
 * charges are subtracted from the balance, because payments count for the oldest charges first.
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
/** Adds the charge for something that a student need not pay, such as a trip. */
export const addOptionalCharge = (account: number, offered: Pick<Charge, 'name' | 'amount'>) =>
  addCharge(account, { ...offered, optional: 1 });

function chargeText({ name, amount, about }: Pick<Charge, 'name' | 'amount'> & { about?: string | null }) {
  const sum = amount < 0 ? `Rs. ${rupees(-amount)} less to pay` : `Rs. ${rupees(amount)}`;
  return `${name}: ${sum}${about ? `. ${about}` : ''}`;
}
/**
 * Names a charge in the news, as "12-345". Its id alone would do, but the news of earlier versions have the student's
 * account before it, and have to be found when their charge is deleted.
 */
const newsRecordOf = (account: number, charge: number) => `${account}-${charge}`;
/** Charges a student, and tells the student and the parents. */
export function charge(account: number, ...charges: readonly Omit<NewCharge, 'optional'>[]) {
  const ids = charges.map(newCharge => addCharge(account, newCharge));
  // `removeCharge` can replace the news of a single charge, but not news that tell of several.
  const record = ids.length === 1 ? newsRecordOf(account, ids[0]!) : undefined;
  if (ids.length) tellPeople('Unbilled Transaction', [account], { text: charges.map(chargeText).join('\n'), record });
}
/** The names for charges in an institute that has no list of its own. */
const commonComponents = ['Admission Fee', 'Tuition Fee', 'Transport Fee', 'Books', 'Uniform', 'Late Fee', 'Discount'];
/** The names from which the office chooses when it adds a charge: the institute's own, or else the common ones. */
export function componentsOf({ head }: Caller) {
  const named = store.all<{ id: number; name: string }>(
    'select id, name from fee_component where branch = ? order by id',
    head,
  );
  // The common names get negative ids, which no row of the table has.
  return named.length ? named : commonComponents.map((name, index) => ({ id: -1 - index, name }));
}
/** Returns false when the charge was deleted already, or can't be deleted because a receipt lists it by now. */
export function removeCharge({ id, account, name }: Charge) {
  const isRemoved = store.run('delete from charge where id = ? and receipt is null', id) > 0;
  if (isRemoved) {
    // If the charge had news of its own, this replaces them, because the record is the same.
    const record = newsRecordOf(account, id);
    tellPeople('Unbilled Transaction', [account], { text: `${name} was taken back.`, record });
  }
  return isRemoved;
}

/**
 * Charges students the fees of their class. Fees that are paid only once are charged to new students alone. Nobody is
 * charged the same fee of a class twice: the index `charged_once` prevents it.
 */
export function chargeForClass(accounts: readonly number[], classId: number, occasion: 'admission' | 'new year') {
  const charged = store.all<Pick<Charge, 'account' | 'name' | 'amount'>>(
    `insert into charge(account, name, day, amount, class_fee)
     select student.id, fee.name, :today, fee.amount, fee.id from class_fee fee
       join (select cast(value as integer) id from json_each(:accounts)) student on true
     where fee.class = :classId and (fee.once = 0 or :isNew = 1) order by fee.id
     on conflict do nothing returning account, name, amount`,
    { today: today(), accounts: JSON.stringify(accounts), classId, isNew: Number(occasion === 'admission') },
  );
  tellOfCharges(accounts, charged);
}
/** Tells students what they were charged. Students with equal charges share one piece of news. */
function tellOfCharges(accounts: readonly number[], charged: readonly Pick<Charge, 'account' | 'name' | 'amount'>[]) {
  const texts = new Map<number, string>();
  for (const charge of charged) {
    const earlierLines = texts.get(charge.account);
    texts.set(charge.account, earlierLines ? `${earlierLines}\n${chargeText(charge)}` : chargeText(charge));
  }
  for (const text of new Set(texts.values())) {
    tellPeople(
      'Unbilled Transaction',
      accounts.filter(account => texts.get(account) === text),
      { text },
    );
  }
}
/** Gives the copy of a class in another academic session the same fees. */
export const copyClassFees = (from: number, to: number) =>
  store.run(
    `insert into class_fee(class, name, amount, once)
     select ?, name, amount, once from class_fee where class = ? order by id`,
    to,
    from,
  );
