/** Money received from students. Each receipt also stands in the ledger of the branch, and is cancelled with it. */
import { rupees } from '../../contract/money.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { today } from './clock.ts';
import { tellOfFees } from './dues.ts';
import { type Charge, carriedBy, nameOrNumber } from './fees.ts';
import { book, notByBank } from './ledger.ts';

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
  /** What the counter wrote about it. */
  note?: string;
  /** The batch that a coaching student pays for; without one the newest. */
  batch?: number;
  /** Whoever took the money. */
  author?: number;
}

/** Answers the id of the receipt. */
export const receive = (account: number, taken: Taken) =>
  store.transaction(() => {
    const {
      mode,
      amount,
      day = today(),
      charges = [],
      optional,
      reference,
      bank,
      chequeDay,
      note,
      batch,
      author,
    } = taken;
    const { name, branch } = store.one<{ name: string; branch: number }>(
      `select ${nameOrNumber} name, a.branch
       from account a join person p on p.id = a.person where a.id = ?`,
      account,
    )!;
    const receipt = store.insert(
      `insert into receipt(account, charge, day, mode, amount, previous, reference, bank, cheque_day, author, note, section)
       values (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, coalesce(?, (
         select section from enrolment where account = ? and academic_session is null order by ended, id desc limit 1)))`,
      ...[account, optional?.id, day, mode, amount, optional ? 0 : carriedBy(account)],
      ...[reference || null, bank || null, chequeDay || null, author],
      ...[note || null, batch, account],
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

const last = `(select max(id) from receipt where account = r.account and charge is null and cancelled = 0)`;
/**
 * Only the last one can be cancelled, since later ones took over its balance; those for trips and the like, and a
 * coaching institute's, take over none. No money is cancelled that a bank has taken.
 */
const canBeCancelled = `(r.section is not null or r.id = ${last}) and ${notByBank}`;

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

/** What stood on it is open again, and the student hears of it. Answers whether it could be cancelled. */
export const cancelReceipt = ({ id }: Pick<Receipt, 'id'>) =>
  store.transaction(() => {
    const cancelled = store.one<Receipt>(
      `update receipt as r set cancelled = 1 where r.id = ? and r.cancelled = 0 and ${canBeCancelled} returning *`,
      id,
    );
    if (!cancelled) return false;
    store.run('update charge set receipt = null where receipt = ?', id);
    store.run('update ledger set cancelled = 1 where receipt = ?', id);
    const { account, amount } = cancelled;
    tellOfFees(account, 'Fee Receipt Cancelled', `The receipt of Rs. ${rupees(amount)} was cancelled.`);
    return true;
  });

export interface Transaction {
  day: string;
  /** Below zero for what lowers the balance. */
  amount: number;
  note: string | null;
  mode: string | null;
}
/** Everything that makes up a balance, newest first. */
export const transactionsOf = (account: number) =>
  store.all<Transaction>(
    `select * from (
       select day, amount, name || coalesce(', ' || nullif(about, ''), '') note, null mode, id from charge
       where account = :account and optional = 0
       union all
       select day, -amount, note, mode, id from receipt
       where account = :account and charge is null and cancelled = 0 and amount <> 0) t
     order by day desc, mode is null, id desc`,
    { account },
  );

/** The money that came for a batch, day by day, or in all. */
const forBatch = 'from receipt where section = ? and cancelled = 0';
export const collectedFor = ({ id }: { id: number }, from: string, to: string) =>
  store.all<{ day: string; amount: number }>(
    `select day, sum(amount) amount ${forBatch} and amount <> 0 and day between ? and ? group by day order by day desc`,
    ...[id, from, to],
  );
export const totalFor = ({ id }: { id: number }) =>
  store.one<{ total: number }>(`select coalesce(sum(amount), 0) total ${forBatch}`, id)!.total;
