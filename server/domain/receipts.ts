/**
 * Money received from students. Each receipt is also booked in the ledger of the branch, and cancelled there too. A
 * receipt is either for fees or for one optional charge, such as a trip, which doesn't count in the balance.
 */
import { rupees } from '../../contract/money.ts';
import { type PayMode, payMode } from '../../contract/payment-modes.ts';
import { roles } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import type { Named } from './classes.ts';
import { today } from './clock.ts';
import { type Charge, carriedBalance, sumOf } from './fees.ts';
import { book, isForBatchesSql, isPaidOnlineSql } from './ledger.ts';
import { nameOrNumberSql } from './names.ts';
import { tellApart } from './namesakes.ts';
import { tellPeople } from './news.ts';
import { newestBatchOf } from './places.ts';

export interface Receipt {
  id: number;
  account: number;
  /** The optional charge that was paid, or null for a receipt of fees. */
  charge: number | null;
  day: string;
  /** The way of paying, a letter of `payMode`. */
  mode: string;
  amount: number;
  /** What earlier receipts had left open: the charges on them, less the money that they received. */
  previous: number;
  cancelled: number;
}
/** A payment at the counter or by a bank, from which a receipt is made. */
interface Received {
  mode: PayMode;
  amount: number;
  day?: string;
  /** The charges that the receipt lists as paid. */
  charges?: readonly Charge[];
  /** The optional charge that is paid, if the money is not for fees. */
  optional?: Charge;
  /** The number that belongs to the way of paying, such as that of a cheque, voucher or transfer. */
  reference?: string;
  /** The bank of a cheque or draft. */
  bank?: string;
  chequeDay?: string;
  /** The remark that the counter typed. */
  note?: string;
  /** The batch in whose list the counter opened a coaching student. The money counts for this batch first. */
  batch?: number;
  /** The account of the colleague who took the money. */
  author?: number;
}

/** What a coaching student owes for each batch. Empty for students of a school. */
const owedForBatches = (account: number) =>
  store.all<{ section: number; owed: number }>(
    `select section, sum(amount) owed from (
       select section, amount from charge where account = :account and optional = 0 and section is not null
       union all
       select m.section, -m.amount from batch_money m join receipt r on r.id = m.receipt
       where r.account = :account and r.charge is null and r.cancelled = 0) booked
     group by section having sum(amount) > 0 order by section`,
    { account },
  );
/** The same in the order in which money counts: for the opened batch, for those of the paid charges, for all others. */
function owedInOrder(account: number, { batch, charges = [] }: Received) {
  const owed = owedForBatches(account);
  const ofOpenedBatch = owed.filter(({ section }) => section === batch);
  const ofCharges = owed.filter(({ section }) => charges.some(charge => charge.section === section));
  // A set keeps each batch only at its first place.
  return [...new Set([...ofOpenedBatch, ...ofCharges, ...owed])];
}
/**
 * Divides the money among the batches of a coaching student. Each gets what the student owes for it, until the money is
 * used up. What is left over counts for the `mainBatch`. In a school the result is empty.
 */
function sharesOf(account: number, received: Received) {
  const { batch, optional } = received;
  /** The batch that the counter opened, or that of the optional charge, or else the student's newest. */
  const mainBatch = batch ?? optional?.section ?? newestBatchOf(account);
  if (!mainBatch) return [];
  if (optional) return [{ section: mainBatch, amount: received.amount }];
  let moneyLeft = received.amount;
  const shares = owedInOrder(account, received).map(({ section, owed }) => {
    const amount = Math.min(owed, moneyLeft);
    moneyLeft -= amount;
    return { section, amount };
  });
  const otherShares = shares.filter(({ section, amount }) => section !== mainBatch && amount !== 0);
  // The main batch is listed even with a share of 0, by which `isForBatchesSql` knows receipts of coaching institutes.
  return [{ section: mainBatch, amount: received.amount - sumOf(otherShares) }, ...otherShares];
}

/** Notes on which receipt these charges were paid. */
function markAsPaid(charges: readonly Charge[], { account, receipt }: { account: number; receipt: number }) {
  for (const { id } of charges) {
    const wasOpen = store.run(
      'update charge set receipt = ? where id = ? and account = ? and receipt is null',
      receipt,
      id,
      account,
    );
    if (!wasOpen) throw new Error('A charge can stand on only one receipt.');
  }
}
/** The ledger shows no class beside a name, so all students of the branch who have the same name get their number. */
function nameInLedger({ id, name }: Named, branch: number) {
  const namesakes = store.all<Named>(
    `select a.id, ${nameOrNumberSql} name from account a join person p on p.id = a.person
     where a.branch = ? and a.role = '${roles.student}' and lower(${nameOrNumberSql}) = lower(?)`,
    branch,
    name,
  );
  return tellApart(namesakes).find(namesake => namesake.id === id)!.name;
}
/** Saves a receipt, books it in the ledger and tells the student. Returns the id of the receipt. */
export const receiveMoney = (account: number, received: Received) =>
  store.transaction(() => {
    const { mode, amount, day = today(), charges = [], optional } = received;
    const shares = sharesOf(account, received);
    const receipt = store.add('receipt', {
      account,
      charge: optional?.id,
      day,
      mode,
      amount,
      previous: optional ? 0 : carriedBalance(account),
      reference: received.reference || null,
      bank: received.bank || null,
      cheque_day: received.chequeDay || null,
      author: received.author,
      note: received.note || null,
    });
    for (const share of shares) store.addWithoutId('batch_money', { receipt, ...share });
    markAsPaid(charges, { account, receipt });
    // When credits cover all charges, the receipt is over Rs. 0 and no money came in.
    if (!amount) return receipt;

    const { name, branch } = store.one<{ name: string; branch: number }>(
      `select ${nameOrNumberSql} name, a.branch from account a join person p on p.id = a.person where a.id = ?`,
      account,
    )!;
    const payer = nameInLedger({ id: account, name }, branch);
    book({ branch }, { type: 'earning', day, mode, amount, note: `${optional?.name ?? 'Fee'} ${payer}`, receipt });
    const how = mode === payMode.online ? ' online' : '';
    tellPeople('Fee Receipt Generated', [account], { text: `Rs. ${rupees(amount)} received${how}. Thank you.` });
    return receipt;
  });

/**
 * The reasons why a receipt can't be cancelled. In a school each receipt carries over the balance that the one before
 * left open, so the newest has to be cancelled first. In a coaching institute the later receipts are corrected instead.
 */
const obstacles = {
  online: "This was paid online, so it can't be cancelled.",
  later: 'Only the last receipt can be cancelled.',
  balance: "A later online payment took over its balance, so this receipt can't be cancelled.",
};
type Obstacle = keyof typeof obstacles;
/** Whether the student of receipt `r` has a newer receipt of fees, called `later`, that fulfils the condition. */
const hasLaterReceiptSql = (condition: string) => `exists (
  select 1 from receipt later where later.account = r.account and later.id > r.id and later.charge is null
    and later.cancelled = 0 and ${condition})`;
const hasLaterCounterReceiptSql = hasLaterReceiptSql(`not ${isPaidOnlineSql('later')}`);
/** These can't be cancelled first. They are an obstacle only if `r` has changed the balance that they took over. */
const hasLaterOnlineReceiptSql = hasLaterReceiptSql(isPaidOnlineSql('later'));
/** Whether receipt `r` paid more or less than its charges. If it paid just these, the balance was the same after it. */
const changedBalanceSql = 'r.amount <> (select coalesce(sum(amount), 0) from charge where receipt = r.id)';
/** The obstacle to cancelling receipt `r`, or null. */
const obstacleSql = `case
  when ${isPaidOnlineSql('r')} then 'online'
  when ${isForBatchesSql} then null
  when ${hasLaterCounterReceiptSql} then 'later'
  when ${hasLaterOnlineReceiptSql} and ${changedBalanceSql} then 'balance'
  end`;

/**
 * The receipts of a student without cancelled ones, newest first. `due` is what the student had to pay then: the
 * charges on the receipt and the balance of earlier ones. `keptBecause` says why a receipt can't be cancelled.
 */
export const receiptsOf = (account: number) =>
  store
    .all<Receipt & { due: number; obstacle: Obstacle | null }>(
      `select r.*, r.previous + coalesce(
         (select sum(amount) from charge where receipt = r.id or id = r.charge), 0) due, ${obstacleSql} obstacle
       from receipt r where r.account = ? and r.cancelled = 0 order by r.id desc`,
      account,
    )
    .map(({ obstacle, ...receipt }) => ({ ...receipt, keptBecause: obstacle && obstacles[obstacle] }));
/** Finds a receipt by its id: students find their own receipts, colleagues those of their branch. */
export const receiptOf = ({ account, student, branch }: Caller, id: string) =>
  store.one<Receipt>(
    `select r.* from receipt r join account a on a.id = r.account
     where r.id = :id and a.branch = :branch and (a.id = :account or :isStaff = 1)`,
    { id, branch, account, isStaff: Number(!student) },
  );
/** The charges that were paid on a receipt. */
export const chargesOn = ({ id, charge }: Receipt) =>
  store.all<Charge>('select * from charge where receipt = ? or id = ? order by day, id', id, charge);

/** Cancels a receipt, so that its charges are open again, and tells the student. Returns the reason if it can't. */
export const cancelReceipt = ({ id }: Pick<Receipt, 'id'>) =>
  store.transaction(() => {
    const validReceipt = store.one<{ obstacle: Obstacle | null }>(
      `select ${obstacleSql} obstacle from receipt r where r.id = ? and r.cancelled = 0`,
      id,
    );
    if (!validReceipt) return 'This receipt was cancelled already.';
    if (validReceipt.obstacle) return obstacles[validReceipt.obstacle];
    const cancelled = store.one<Receipt>('update receipt set cancelled = 1 where id = ? returning *', id)!;
    // A coaching institute can have later receipts. Their `previous` has the charges of this one added and its money
    // subtracted, which is undone here.
    store.run(
      `update receipt set
         previous = previous - (select coalesce(sum(amount), 0) from charge where receipt = :id) + :amount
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
  /** Negative for a credit or a payment. */
  amount: number;
  note: string | null;
  /** The way of paying. Null for a charge or a credit. */
  mode: string | null;
  /** The id of the receipt, or null when there is none that can be cancelled. */
  receipt: number | null;
}
/**
 * The charges, credits and payments that add up to a student's balance, newest first. Payments stand above the charges
 * and credits of the same day.
 */
export const transactionsOf = (account: number) =>
  store.all<Transaction>(
    `select * from (
       select day, amount, name || coalesce(', ' || nullif(about, ''), '') note, null mode, id, null receipt from charge
       where account = :account and optional = 0
       union all
       select day, -amount, note, mode, id, case when ${obstacleSql} is null then id end from receipt r
       where account = :account and charge is null and cancelled = 0 and amount <> 0) booked
     order by day desc, mode is null, id desc`,
    { account },
  );

/** The second half of a query for the money that was received for one batch. */
const fromBatchMoneySql =
  'from batch_money m join receipt r on r.id = m.receipt where m.section = ? and r.cancelled = 0';
export const collectedByDay = ({ id: batch }: { id: number }, from: string, to: string) =>
  store.all<{ day: string; amount: number }>(
    `select r.day, sum(m.amount) amount ${fromBatchMoneySql} and r.day between ? and ?
     group by r.day order by r.day desc`,
    batch,
    from,
    to,
  );
export const collectedInAll = ({ id: batch }: { id: number }) =>
  store.one<{ total: number }>(`select coalesce(sum(m.amount), 0) total ${fromBatchMoneySql}`, batch)!.total;
