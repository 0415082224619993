/** What a student owes follows from the charges and receipts alone. */
import { store } from '../store/store.ts';

/** What an account owes, as a part of a query over a table with the column `account`. */
export const owed = (table: string) => `
  coalesce((select sum(amount) from charge where account = ${table}.account and optional = 0), 0)
  - coalesce((select sum(amount) from receipt where account = ${table}.account and charge is null and cancelled = 0), 0)`;

export const balanceOf = (account: number) =>
  store.one<{ balance: number }>(`select ${owed('own')} balance from (select ? account) own`, account)!.balance;

export interface Optional {
  id: number;
  name: string;
  about: string | null;
  amount: number;
}
/** What a student can pay for beside the fee, as a trip. */
export const optionalCharges = (account: number) =>
  store.all<Optional>(
    `select id, name, about, amount from charge c where account = ? and optional = 1 and not exists
     (select 1 from receipt r where r.account = c.account and r.charge = c.id and r.cancelled = 0) order by day, id`,
    account,
  );

/** A student whom the institute holds back, until the dues are paid. */
export const isHeld = (account: number, balance: number) =>
  balance > 0 && Boolean(store.one('select 1 from hold where account = ?', account));
