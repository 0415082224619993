/** Money received from students. Each receipt also stands in the ledger of the branch, and is cancelled with it. */
import { rupees } from '../../contract/money.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { today } from './clock.ts';
import { type Charge, carriedBy, nameOrNumber } from './fees.ts';
import { book, isByBankSql, isForBatchesSql } from './ledger.ts';
import { tellPeople } from './news.ts';
import { newestBatchOf } from './places.ts';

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
  /** The batch at whose list a coaching student pays: what is owed for it comes first. */
  batch?: number;
  /** Whoever took the money. */
  author?: number;
}

/**
 * What of the money of a coaching student is for which batch: each gets what is owed for it, first the one at whose list
 * it was taken, then those of the charges that it pays. What is paid too much stays with the first.
 */
function sharesOf(account: number, { amount, batch, charges = [], optional }: Taken) {
  const first = batch ?? optional?.section ?? newestBatchOf(account);
  if (!first) return [];
  if (optional) return [[first, amount]] as const;
  const owing = store.all<{ section: number; owed: number }>(
    `select section, sum(amount) owed from (
       select section, amount from charge where account = :account and optional = 0 and section is not null
       union all
       select m.section, -m.amount from batch_money m join receipt r on r.id = m.receipt
       where r.account = :account and r.charge is null and r.cancelled = 0) t
     group by section having sum(amount) > 0 order by section`,
    { account },
  );
  const rank = (section: number) =>
    section === batch ? 0 : charges.some(charge => charge.section === section) ? 1 : 2;
  const shares = new Map([[first, 0]]);
  let left = amount;
  for (const { section, owed } of owing.sort((a, b) => rank(a.section) - rank(b.section))) {
    const part = Math.min(owed, left);
    if (part) shares.set(section, part);
    left -= part;
  }
  return [...shares.set(first, shares.get(first)! + left)].filter(([section, part]) => part || section === first);
}

/** The student hears of it. Answers the id of the receipt. */
export const receive = (account: number, taken: Taken) =>
  store.transaction(() => {
    const { mode, amount, day = today(), charges = [], optional, reference, bank, chequeDay, note, author } = taken;
    const { name, branch } = store.one<{ name: string; branch: number }>(
      `select ${nameOrNumber} name, a.branch
       from account a join person p on p.id = a.person where a.id = ?`,
      account,
    )!;
    const shares = sharesOf(account, taken);
    const receipt = store.add('receipt', {
      account,
      charge: optional?.id,
      day,
      mode,
      amount,
      previous: optional ? 0 : carriedBy(account),
      reference: reference || null,
      bank: bank || null,
      cheque_day: chequeDay || null,
      author,
      note: note || null,
    });
    for (const [section, part] of shares) store.addWithoutId('batch_money', { receipt, section, amount: part });
    for (const { id } of charges) {
      if (
        !store.run(
          'update charge set receipt = ? where id = ? and account = ? and receipt is null',
          receipt,
          id,
          account,
        )
      )
        throw new Error('A charge can stand on one receipt.');
    }
    if (amount)
      book({ branch }, { type: 'earning', day, mode, amount, note: `${optional?.name ?? 'Fee'} ${name}`, receipt });
    const how = mode === 'O' ? ' online' : '';
    if (amount)
      tellPeople('Fee Receipt Generated', [account], { text: `Rs. ${rupees(amount)} received${how}. Thank you.` });
    return receipt;
  });

const later = (which: string) => `exists (
  select 1 from receipt n where n.account = r.account and n.id > r.id and n.charge is null and n.cancelled = 0 ${which})`;
/** Why receipts stay. Later ones took over their balance; those of a coaching institute take over none. */
const obstacles = {
  bank: "This was paid online, so it can't be cancelled.",
  later: 'Only the last receipt can be cancelled.',
  balance: "A later online payment took over its balance, so this receipt can't be cancelled.",
};
type Obstacle = keyof typeof obstacles;
/** Behind the last one at the counter a bank's can stand, which stays true when that one left its balance as it was. */
const obstacle = `case
  when ${isByBankSql('r')} then 'bank'
  when ${isForBatchesSql} then null
  when ${later(`and not ${isByBankSql('n')}`)} then 'later'
  when ${later('')} and r.amount <> (select coalesce(sum(amount), 0) from charge where receipt = r.id) then 'balance'
  end`;

export const receiptsOf = (account: number) =>
  store
    .all<Receipt & { due: number; obstacle: Obstacle | null }>(
      `select r.*, r.previous + coalesce(
         (select sum(amount) from charge where receipt = r.id or id = r.charge), 0) due, ${obstacle} obstacle
       from receipt r where r.account = ? and r.cancelled = 0 order by r.id desc`,
      account,
    )
    .map(({ obstacle, ...receipt }) => ({ ...receipt, stays: obstacle && obstacles[obstacle] }));
/** A receipt of oneself, or of somebody in the branch. */
export const receiptOf = ({ account, student, branch }: Caller, id: string) =>
  store.one<Receipt>(
    'select r.* from receipt r join account a on a.id = r.account where r.id = ? and a.branch = ? and (a.id = ? or ?)',
    id,
    branch,
    account,
    Number(!student),
  );
export const chargesOn = ({ id, charge }: Receipt) =>
  store.all<Charge>('select * from charge where receipt = ? or id = ? order by day, id', id, charge);

/** What stood on it is open again, and the student hears of it. Answers why it stays, if it does. */
export const cancelReceipt = ({ id }: Pick<Receipt, 'id'>) =>
  store.transaction(() => {
    const found = store.one<{ obstacle: Obstacle | null }>(
      `select ${obstacle} obstacle from receipt r where r.id = ? and r.cancelled = 0`,
      id,
    );
    if (!found) return 'This receipt was cancelled already.';
    if (found.obstacle) return obstacles[found.obstacle];
    const cancelled = store.one<Receipt>('update receipt set cancelled = 1 where id = ? returning *', id)!;
    // Later ones of a coaching institute stay, and took over what this one left.
    store.run(
      `update receipt set previous = previous + :amount - (select coalesce(sum(amount), 0) from charge where receipt = :id)
       where account = :account and id > :id and charge is null and cancelled = 0`,
      { id, account: cancelled.account, amount: cancelled.amount },
    );
    store.run('update charge set receipt = null where receipt = ?', id);
    store.run('update ledger set cancelled = 1 where receipt = ?', id);
    const { account, amount } = cancelled;
    tellPeople('Fee Receipt Cancelled', [account], { text: `The receipt of Rs. ${rupees(amount)} was cancelled.` });
    return undefined;
  });

export interface Transaction {
  day: string;
  /** Below zero for what lowers the balance. */
  amount: number;
  note: string | null;
  mode: string | null;
  /** As long as it can be cancelled. */
  receipt: number | null;
}
/** Everything that makes up a balance, newest first. */
export const transactionsOf = (account: number) =>
  store.all<Transaction>(
    `select * from (
       select day, amount, name || coalesce(', ' || nullif(about, ''), '') note, null mode, id, null receipt from charge
       where account = :account and optional = 0
       union all
       select day, -amount, note, mode, id, case when ${obstacle} is null then id end from receipt r
       where account = :account and charge is null and cancelled = 0 and amount <> 0) t
     order by day desc, mode is null, id desc`,
    { account },
  );

/** The money that came for a batch, day by day, or in all. */
const forBatch = 'from batch_money m join receipt r on r.id = m.receipt where m.section = ? and r.cancelled = 0';
export const collectedFor = ({ id }: { id: number }, from: string, to: string) =>
  store.all<{ day: string; amount: number }>(
    `select r.day, sum(m.amount) amount ${forBatch} and r.day between ? and ? group by r.day order by r.day desc`,
    id,
    from,
    to,
  );
export const totalFor = ({ id }: { id: number }) =>
  store.one<{ total: number }>(`select coalesce(sum(m.amount), 0) total ${forBatch}`, id)!.total;
