/**
 * Online payments. The server alone knows what is to be paid: a page only names its payment. Whatever the bank says
 * twice or late, its money is booked once and never lost.
 */
import { payMode } from '../../contract/payment-modes.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { balanceOf, type Charge, openCharges, optionalCharges } from './fees.ts';
import { receiveMoney } from './receipts.ts';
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
/** The optional charge with this id, as long as it is not paid. */
const optionalCharge = (account: number, charge: number) => optionalCharges(account).find(({ id }) => id === charge);
const owedFor = (account: number, charge: number | null) =>
  charge === null ? balanceOf(account) : (optionalCharge(account, charge)?.amount ?? 0);

/** By which name the bank knows the institute, where it can be paid online. */
export const merchantOf = (organisation: number) =>
  settings.demo || settings.bank
    ? store.one<{ merchant: string | null }>('select merchant from organisation where id = ?', organisation)!.merchant
    : null;

/** Begins a payment of the fee, or of an optional charge. Answers nothing when there is nothing to pay. */
export function openPayment(account: number, charge: number | null, surchargeFor = (_amount: number) => 0) {
  const amount = owedFor(account, charge);
  if (amount <= 0) return undefined;
  const surcharge = surchargeFor(amount);
  const id = store.add('payment', { account, charge, amount, surcharge, opened: now() });
  if (charge === null) {
    for (const open of openCharges(account)) store.addWithoutId('payment_charge', { payment: id, charge: open.id });
  }
  return paymentWith(id)!;
}
/** The charges for which a payment was opened, without those that stand on a receipt by now. */
const chargesFor = ({ id }: Pick<Payment, 'id'>) =>
  store.all<Charge>(
    `select c.* from payment_charge p join charge c on c.id = p.charge
     where p.payment = ? and c.receipt is null order by c.day, c.id`,
    id,
  );
const paymentWith = (id: number | string | undefined) => store.one<Payment>('select * from payment where id = ?', id);
export const paymentByKey = (key: string) => paymentWith(reveal('payment', key));
export function paymentOf({ account }: Caller, key: string) {
  const payment = paymentByKey(key);
  return payment?.account === account ? payment : undefined;
}
/** What the student pays. */
export const totalOf = ({ amount, surcharge }: Payment) => amount + surcharge;
export const subjectOf = ({ charge }: Payment) =>
  store.one<{ name: string }>('select name from charge where id = ?', charge)?.name ?? 'Fee';
/** The payment page takes no money any more. What a bank has taken all the same is booked. */
export const cancelPayment = ({ id }: Payment) =>
  store.run("update payment set state = 'cancelled' where id = ? and state = 'open'", id);

/** Whether the bank should take the money. It asks right before, for another payment may have come first. */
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
/** Books the money that the bank has taken. Answers false when it was booked already: banks say it twice. */
export const takePayment = (payment: Payment) =>
  inTurnOf(payment, () => {
    const { id, account, charge, amount, receipt } = paymentWith(payment.id)!;
    if (receipt) return false;
    const optional = charge ? optionalCharge(account, charge) : undefined;
    // A trip can have another price by now: the student was asked for the earlier one, and has paid that.
    if (optional) store.change('charge', optional.id, { amount });
    // Where the trip was paid for already, the money counts for the student's fees.
    const paidFor = optional ? { optional } : { charges: chargesFor({ id }) };
    const paid = receiveMoney(account, { mode: payMode.online, amount, ...paidFor });
    store.change('payment', id, { state: 'paid', receipt: paid });
    return true;
  });
