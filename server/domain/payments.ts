/**
 * Online payments. The server alone decides how much is to be paid: a page only names its payment. The bank can report
 * a payment late or several times: its money is booked exactly once.
 */
import { payMode } from '../../contract/payment-modes.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { isOffered } from './activities.ts';
import { now } from './clock.ts';
import { balanceOf, type Charge, openCharges, optionalCharges } from './fees.ts';
import { receiveMoney } from './receipts.ts';
import { idOfKey, signedKey } from './secrets.ts';

export interface Payment {
  id: number;
  account: number;
  /** The optional charge that is paid, such as a trip, or null for the fee. */
  charge: number | null;
  amount: number;
  /** What the bank charges for itself. The student pays it on top of the amount, and it isn't booked. */
  surcharge: number;
  /** The time when the payment began. */
  opened: number;
  state: 'open' | 'cancelled' | 'paid';
  /** The id of the receipt, once the money is booked. */
  receipt: number | null;
}
/** Finds an optional charge by its id. Undefined once it is paid. */
const optionalCharge = (account: number, charge: number) => optionalCharges(account).find(({ id }) => id === charge);
const owedFor = (account: number, charge: number | null) =>
  charge === null ? balanceOf(account) : (optionalCharge(account, charge)?.amount ?? 0);

/** The name by which the bank knows the institute, or null when the institute takes no payments online. */
export const merchantOf = (organisation: number) =>
  settings.demo || settings.bank
    ? store.one<{ merchant: string | null }>('select merchant from organisation where id = ?', organisation)!.merchant
    : null;

/** Begins a payment of the fee, or of an optional charge. Returns undefined when the student owes nothing for it. */
export function openPayment(account: number, charge: number | null, surchargeFor = (_amount: number) => 0) {
  const amount = owedFor(account, charge);
  if (amount <= 0) return undefined;
  const surcharge = surchargeFor(amount);
  const id = store.add('payment', { account, charge, amount, surcharge, opened: now() });
  // The receipt will list the charges that are open now, not those that are added while the student pays.
  if (charge === null) {
    for (const open of openCharges(account)) store.addWithoutId('payment_charge', { payment: id, charge: open.id });
  }
  return paymentWith(id)!;
}
/** The charges that were open when the payment began, without those that another receipt has paid meanwhile. */
const chargesFor = ({ id }: Pick<Payment, 'id'>) =>
  store.all<Charge>(
    `select c.* from payment_charge p join charge c on c.id = p.charge
     where p.payment = ? and c.receipt is null order by c.day, c.id`,
    id,
  );
const paymentWith = (id: number | string | undefined) => store.one<Payment>('select * from payment where id = ?', id);
/** Four letters from the time when a payment began. Banks accept only short keys, so the whole time isn't used. */
const markOf = ({ opened }: Payment) => opened.toString(36).slice(-4);
/**
 * The key by which the bank reports a payment. Its id isn't enough: when a backup of an earlier version was restored,
 * new payments get the ids of those that are missing in it, and the money of one student would count for another.
 */
export const keyOfPayment = (payment: Payment) => signedKey('payment', `${payment.id}-${markOf(payment)}`);
export function paymentByKey(key: string) {
  const [id, mark] = idOfKey('payment', key)?.split('-') ?? [];
  const payment = paymentWith(id);
  // The version before made keys without a mark.
  return payment && (!mark || mark === markOf(payment)) ? payment : undefined;
}
export function paymentOf({ account }: Caller, key: string) {
  const payment = paymentByKey(key);
  return payment?.account === account ? payment : undefined;
}
/** What the student pays: the amount and the bank's surcharge. */
export const totalOf = ({ amount, surcharge }: Payment) => amount + surcharge;
/** What the payment is for: "Fee", or the name of an optional charge such as a trip. */
export const subjectOf = ({ charge }: Payment) =>
  store.one<{ name: string }>('select name from charge where id = ?', charge)?.name ?? 'Fee';
/** Stops the payment page from taking money. Money that the bank has taken before is still booked. */
export const cancelPayment = ({ id }: Payment) =>
  store.run("update payment set state = 'cancelled' where id = ? and state = 'open'", id);

const organisationOf = ({ account }: Payment) =>
  store.one<{ organisation: number }>(
    'select b.organisation from account a join branch b on b.id = a.branch where a.id = ?',
    account,
  )!.organisation;

/**
 * Whether the student still owes the amount, or can still pay it for an activity. The bank asks right before it takes the
 * money.
 */
export function isWanted(payment: Payment) {
  const { state, account, charge, amount } = payment;
  if (state !== 'open' || owedFor(account, charge) !== amount) return false;
  return charge === null || isOffered(account, { name: subjectOf(payment), amount });
}

/**
 * Runs `work` in a transaction with the institute's lock. Such transactions run one after another, so the second of two
 * payments sees the first.
 */
export const inTurnOf = <T>(payment: Payment, work: () => T) => store.transaction(work, organisationOf(payment));
/** Books the money that the bank has taken. Returns false when it was booked before: a bank can report it twice. */
export const takePayment = (payment: Payment) =>
  inTurnOf(payment, () => {
    const { id, account, charge, amount, receipt } = paymentWith(payment.id)!;
    if (receipt) return false;
    const optional = charge ? optionalCharge(account, charge) : undefined;
    // The price of a trip can have changed since the payment began: the student has paid the earlier price.
    if (optional) store.change('charge', optional.id, { amount });
    // Money for fees pays the charges that were open when the payment began. Money for a trip that another payment has
    // paid for already counts for the fees too, but then there are no such charges and the receipt lists none.
    const paidFor = optional ? { optional } : { charges: chargesFor({ id }) };
    const newReceipt = receiveMoney(account, { mode: payMode.online, amount, ...paidFor });
    store.change('payment', id, { state: 'paid', receipt: newReceipt });
    return true;
  });
