/** Money received from students. Each receipt also stands in the ledger of the branch, and is cancelled with it. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { today } from './clock.ts';
import { type Charge, carriedBy } from './fees.ts';
import { book } from './ledger.ts';

export interface Receipt {
  id: number;
  account: number;
  /** The optional charge that it paid, if it did. */
  charge: number | null;
  day: string;
  mode: string;
  amount: number;
  previous: number;
  cancelled: number;
}
export interface Taken {
  mode: string;
  amount: number;
  day?: string;
  /** The charges that stand on it. */
  charges?: readonly Charge[];
  /** Pays an optional charge instead, which belongs to no balance. */
  optional?: Charge;
  reference?: string;
  bank?: string;
  chequeDay?: string;
  /** Whoever took the money. */
  author?: number;
}

/** Answers the id of the receipt. */
export const receive = (account: number, taken: Taken) =>
  store.transaction(() => {
    const { mode, amount, day = today(), charges = [], optional, reference, bank, chequeDay, author } = taken;
    const { name, branch } = store.one<{ name: string; branch: number }>(
      `select trim(coalesce(first_name, '') || ' ' || coalesce(last_name, '')) name, a.branch
       from account a join person p on p.id = a.person where a.id = ?`,
      account,
    )!;
    const receipt = store.insert(
      `insert into receipt(account, charge, day, mode, amount, previous, reference, bank, cheque_day, author)
       values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      ...[account, optional?.id, day, mode, amount, optional ? 0 : carriedBy(account)],
      ...[reference || null, bank || null, chequeDay || null, author],
    );
    for (const { id } of charges)
      if (
        !store.run(
          'update charge set receipt = ? where id = ? and account = ? and receipt is null',
          receipt,
          id,
          account,
        )
      )
        throw new Error('A charge can stand on one receipt.');
    if (amount) book({ branch }, { type: 'C', day, mode, amount, note: `${optional?.name ?? 'Fee'} ${name}`, receipt });
    return receipt;
  });

const last = `(select max(id) from receipt where account = r.account and cancelled = 0)`;
/** Only the last one can be cancelled, since later ones took over its balance; and no money that a bank has taken. */
const canBeCancelled = `r.id = ${last} and not exists (select 1 from payment where receipt = r.id)`;

export const receiptsOf = (account: number) =>
  store.all<Receipt & { due: number; cancellable: number }>(
    `select r.*, r.previous + coalesce(
       (select sum(amount) from charge where receipt = r.id or id = r.charge), 0) due, ${canBeCancelled} cancellable
     from receipt r where r.account = ? and r.cancelled = 0 order by r.id desc`,
    account,
  );
/** A receipt of oneself, or of somebody in the branch. */
export const receiptOf = ({ account, student, branch }: Caller, id: string) =>
  store.one<Receipt>(
    'select r.* from receipt r join account a on a.id = r.account where r.id = ? and a.branch = ? and (a.id = ? or ?)',
    ...[id, branch, account, Number(!student)],
  );
export const chargesOn = ({ id, charge }: Receipt) =>
  store.all<Charge>('select * from charge where receipt = ? or id = ? order by day, id', id, charge);

/** What stood on it is open again. Answers whether it could be cancelled. */
export const cancelReceipt = ({ id }: Receipt) =>
  store.transaction(() => {
    if (!store.run(`update receipt as r set cancelled = 1 where r.id = ? and ${canBeCancelled}`, id)) return false;
    store.run('update charge set receipt = null where receipt = ?', id);
    store.run('update ledger set cancelled = 1 where receipt = ?', id);
    return true;
  });
