/** Money received from students. Each receipt also stands in the ledger of the branch, and is cancelled with it. */
import { rupees } from '../../contract/money.ts';
import { type PayMode, payMode } from '../../contract/payment-modes.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { today } from './clock.ts';
import { type Charge, carriedBalance } from './fees.ts';
import { book, isByBankSql, isForBatchesSql } from './ledger.ts';
import { nameOrNumberSql } from './names.ts';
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
/** Money as it was taken, at the counter or by a bank. */
interface Received {
  mode: PayMode;
  amount: number;
  day?: string;
  /** The charges that stand on the receipt. */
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

/** What a student owes for each batch. Only coaching students owe anything for one. */
const owedForBatches = (account: number) =>
  store.all<{ section: number; owed: number }>(
    `select section, sum(amount) owed from (
       select section, amount from charge where account = :account and optional = 0 and section is not null
       union all
       select m.section, -m.amount from batch_money m join receipt r on r.id = m.receipt
       where r.account = :account and r.charge is null and r.cancelled = 0) t
     group by section having sum(amount) > 0 order by section`,
    { account },
  );
/**
 * Which part of the money is for which batch: each gets what is owed for it, first the one at whose list the money was
 * taken, then those whose charges it pays. What is paid too much stays with the first. A school has no batches.
 */
function sharesOf(account: number, { amount, batch, charges = [], optional }: Received) {
  const first = batch ?? optional?.section ?? newestBatchOf(account);
  if (!first) return [];
  if (optional) return [{ section: first, part: amount }];
  function rank(section: number) {
    if (section === batch) return 0;
    return charges.some(charge => charge.section === section) ? 1 : 2;
  }
  const parts = new Map([[first, 0]]);
  let left = amount;
  for (const { section, owed } of owedForBatches(account).sort((a, b) => rank(a.section) - rank(b.section))) {
    const part = Math.min(owed, left);
    parts.set(section, part);
    left -= part;
  }
  parts.set(first, parts.get(first)! + left);
  return [...parts]
    .map(([section, part]) => ({ section, part }))
    .filter(({ section, part }) => part || section === first);
}

/** Writes a receipt and the ledger, and tells the student. Answers the id of the receipt. */
export const receiveMoney = (account: number, received: Received) =>
  store.transaction(() => {
    const { mode, amount, day = today(), charges = [], optional, reference, bank, chequeDay, note, author } = received;
    const { name, branch } = store.one<{ name: string; branch: number }>(
      `select ${nameOrNumberSql} name, a.branch from account a join person p on p.id = a.person where a.id = ?`,
      account,
    )!;
    const shares = sharesOf(account, received);
    const receipt = store.add('receipt', {
      account,
      charge: optional?.id,
      day,
      mode,
      amount,
      previous: optional ? 0 : carriedBalance(account),
      reference: reference || null,
      bank: bank || null,
      cheque_day: chequeDay || null,
      author,
      note: note || null,
    });
    for (const { section, part } of shares) store.addWithoutId('batch_money', { receipt, section, amount: part });
    for (const { id } of charges) {
      const isOpen = store.run(
        'update charge set receipt = ? where id = ? and account = ? and receipt is null',
        receipt,
        id,
        account,
      );
      if (!isOpen) throw new Error('A charge can stand on one receipt.');
    }
    // Credits can cover all charges: then no money came.
    if (!amount) return receipt;
    book({ branch }, { type: 'earning', day, mode, amount, note: `${optional?.name ?? 'Fee'} ${name}`, receipt });
    const how = mode === payMode.online ? ' online' : '';
    tellPeople('Fee Receipt Generated', [account], { text: `Rs. ${rupees(amount)} received${how}. Thank you.` });
    return receipt;
  });

/** Why a receipt can't be cancelled. Later ones took over its balance, but for those of a coaching institute. */
const obstacles = {
  bank: "This was paid online, so it can't be cancelled.",
  later: 'Only the last receipt can be cancelled.',
  balance: "A later online payment took over its balance, so this receipt can't be cancelled.",
};
type Obstacle = keyof typeof obstacles;
const hasLaterSql = (which = '') => `exists (
  select 1 from receipt n where n.account = r.account and n.id > r.id and n.charge is null and n.cancelled = 0 ${which})`;
/**
 * The obstacle of a receipt `r`, if there is one. A later online payment is one only where more or less was paid than the
 * charges: otherwise the receipt left the balance as it was.
 */
const obstacleSql = `case
  when ${isByBankSql('r')} then 'bank'
  when ${isForBatchesSql} then null
  when ${hasLaterSql(`and not ${isByBankSql('n')}`)} then 'later'
  when ${hasLaterSql()} and r.amount <> (select coalesce(sum(amount), 0) from charge where receipt = r.id) then 'balance'
  end`;

/** The receipts of a student that count, newest first, each with why it stays, if it does. */
export const receiptsOf = (account: number) =>
  store
    .all<Receipt & { due: number; obstacle: Obstacle | null }>(
      `select r.*, r.previous + coalesce(
         (select sum(amount) from charge where receipt = r.id or id = r.charge), 0) due, ${obstacleSql} obstacle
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

/** Opens the charges of a receipt again, and tells the student. Answers why the receipt stays, if it does. */
export const cancelReceipt = ({ id }: Pick<Receipt, 'id'>) =>
  store.transaction(() => {
    const found = store.one<{ obstacle: Obstacle | null }>(
      `select ${obstacleSql} obstacle from receipt r where r.id = ? and r.cancelled = 0`,
      id,
    );
    if (!found) return 'This receipt was cancelled already.';
    if (found.obstacle) return obstacles[found.obstacle];
    const cancelled = store.one<Receipt>('update receipt set cancelled = 1 where id = ? returning *', id)!;
    // Later receipts of a coaching institute stay: their previous balance becomes what it was without this one.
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
  /** Only while it can be cancelled. */
  receipt: number | null;
}
/** Everything that makes up a balance, newest first. */
export const transactionsOf = (account: number) =>
  store.all<Transaction>(
    `select * from (
       select day, amount, name || coalesce(', ' || nullif(about, ''), '') note, null mode, id, null receipt from charge
       where account = :account and optional = 0
       union all
       select day, -amount, note, mode, id, case when ${obstacleSql} is null then id end from receipt r
       where account = :account and charge is null and cancelled = 0 and amount <> 0) t
     order by day desc, mode is null, id desc`,
    { account },
  );

/** The money that came for a batch. */
const batchMoneySql = 'from batch_money m join receipt r on r.id = m.receipt where m.section = ? and r.cancelled = 0';
export const collectedByDay = ({ id }: { id: number }, from: string, to: string) =>
  store.all<{ day: string; amount: number }>(
    `select r.day, sum(m.amount) amount ${batchMoneySql} and r.day between ? and ? group by r.day order by r.day desc`,
    id,
    from,
    to,
  );
export const collectedInAll = ({ id }: { id: number }) =>
  store.one<{ total: number }>(`select coalesce(sum(m.amount), 0) total ${batchMoneySql}`, id)!.total;
