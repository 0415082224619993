/**
 * Online payments. The server alone knows what is to be paid: a page only names its payment. Whatever the bank says
 * twice or late, its money is booked once and never lost.
 */
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { balanceOf, type Charge, openCharges, optionalCharges } from './fees.ts';
import { receive } from './receipts.ts';
import { reveal } from './secrets.ts';

export interface Payment {
  id: number;
  account: number;
  /** The optional charge that it is for; none for the fee. */
  charge: number | null;
  amount: number;
  /** What the bank takes on top and keeps: the student pays both, and only the amount is booked. */
  surcharge: number;
  state: 'open' | 'cancelled' | 'paid';
  receipt: number | null;
}
const optional = (account: number, charge: number | null) => optionalCharges(account).find(({ id }) => id === charge);
const owedFor = (account: number, charge: number | null) =>
  charge === null ? balanceOf(account) : (optional(account, charge)?.amount ?? 0);

/** By which name the bank knows the institute, where it can be paid online. */
export const merchantOf = (organisation: number) =>
  settings.demo || settings.bank
    ? store.one<{ merchant: string | null }>('select merchant from organisation where id = ?', organisation)!.merchant
    : null;

/** Answers nothing when there is nothing to pay. */
export function openPayment(account: number, charge: number | null, surchargeFor = (_amount: number) => 0) {
  const amount = owedFor(account, charge);
  if (amount <= 0) return undefined;
  const payment = store.one<Payment>(
    'insert into payment(account, charge, amount, surcharge, opened) values (?, ?, ?, ?, ?) returning *',
    account,
    charge,
    amount,
    surchargeFor(amount),
    now(),
  )!;
  if (charge === null) {
    for (const { id } of openCharges(account))
      store.addWithoutId('payment_charge', { payment: payment.id, charge: id });
  }
  return payment;
}
/** What it was opened for, but for what stands on a receipt by now. */
const chargesFor = ({ id }: Pick<Payment, 'id'>) =>
  store.all<Charge>(
    `select c.* from payment_charge p join charge c on c.id = p.charge
     where p.payment = ? and c.receipt is null order by c.day, c.id`,
    id,
  );
const query = 'select * from payment where id = ?';
export const paymentByKey = (key: string) => store.one<Payment>(query, reveal('payment', key));
export function paymentOf({ account }: Caller, key: string) {
  const payment = paymentByKey(key);
  return payment?.account === account ? payment : undefined;
}
/** What the student pays. */
export const totalOf = ({ amount, surcharge }: Payment) => amount + surcharge;
export const subjectOf = ({ charge }: Payment) =>
  store.one<{ name: string }>('select name from charge where id = ?', charge)?.name ?? 'Fee';
/** Its page takes no money any more; what a bank has taken all the same is booked. */
export const cancelPayment = ({ id }: Payment) =>
  store.run("update payment set state = 'cancelled' where id = ? and state = 'open'", id);

/** Asked right before the bank takes the money: another payment may have come first. */
export const isWanted = ({ state, account, charge, amount }: Payment) =>
  state === 'open' && owedFor(account, charge) === amount;

/** Two payments for the same thing may come at once: the second finds what the first has done. */
export const inTurnOf = <T>({ account }: Payment, work: () => T) =>
  store.transaction(
    work,
    store.one<{ organisation: number }>(
      'select b.organisation from account a join branch b on b.id = a.branch where a.id = ?',
      account,
    )!.organisation,
  );
/** The bank has taken the money. Answers whether it was news. */
export const takePayment = (payment: Payment) =>
  inTurnOf(payment, () => {
    const { id, account, charge, amount, receipt } = store.one<Payment>(query, payment.id)!;
    if (receipt) return false;
    // Money for something that was paid already stays the student's.
    const wanted = charge ? optional(account, charge) : undefined;
    // A trip can have another price by now: it was paid for at the one that the student was asked for.
    if (wanted) store.run('update charge set amount = ? where id = ?', amount, wanted.id);
    const paid = receive(account, {
      mode: 'O',
      amount,
      ...(wanted ? { optional: wanted } : { charges: chargesFor({ id }) }),
    });
    store.run("update payment set state = 'paid', receipt = ? where id = ?", paid, id);
    return true;
  });
