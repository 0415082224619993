/** Online payments of students. All amounts come from the server. A page hands them to the payment page unchanged. */
import { orgTypes } from '../records.ts';
import { recordToWire } from '../replies.ts';
import { asRecord, does, reads, service, takesBack, type WireNames } from '../service.ts';

export interface Payment {
  /** Whether the payment is made by wallet. Otherwise it is made by card. */
  byWallet: boolean;
  /** The address at which a fee is paid by wallet. */
  address: string;
  amount: string;
  /** Always "0". The payment page's address has a place for it. */
  commission: string;
  /** The surcharge for paying by card. */
  surcharge: string;
  /** The amount with the surcharge. */
  total: string;
  firstName: string;
  lastName: string;
  mail: string;
  /** One phone number, or several joined by ",". */
  phone: string;
  /** The payment's opaque id, by which the payment page finds the payment. */
  key: string;
  /** The same id, by which the calls of this service name the payment. */
  id: string;
  /** An opaque text that is made from the id and the total. */
  hash: string;
  /** The name by which the bank knows the institute. */
  merchant: string;
  /** The name of what is paid for: "Fee" or an activity. */
  subject: string;
  /** The notes are empty, but the payment page's address has a place for each. */
  note1: string;
  note2: string;
  note3: string;
  note4: string;
  note5: string;
  note6: string;
  note7: string;
}
const paymentFields: WireNames<Payment> = {
  byWallet: 'paytm:yes',
  address: 'url',
  surcharge: 'convAmt',
  total: 'totAmt',
  firstName: 'fname',
  lastName: 'lname',
  mail: 'email',
  key: 'etxnId',
  id: 'txnid',
  merchant: 'merchant_key',
  subject: 'pInfo',
  note1: 'udf1',
  note2: 'udf2',
  note3: 'udf3',
  note4: 'udf4',
  note5: 'udf5',
  note6: 'udf6',
  note7: 'udf7',
};

/**
 * Names what is paid for, by the key that the home and the dashboard have for the fee or the activity: "x7Kd@@Y". The
 * "Y" is always the same, and the server ignores it.
 */
export const toPaidFor = (key: string) => `${key}@@Y`;
export const keyOfPaidFor = (paidFor: string) => paidFor.split('@@')[0]!;
/** The status with which a page asks whether it can open the payment page. */
export const handingOver = '2';

export const paymentService = service('dwrPaymentService', {
  /** `paidFor` is a text of `toPaidFor`. */
  beginPayment: does(
    'getPaymentDtlsA',
    'student',
    'paidFor $bid $eovid $name $otype $oid $hbid',
    asRecord<Payment>(paymentFields),
    { repeatable: true },
  ),
  cancelPayment: takesBack('deleteTxnA', 'student', 'payment:payment $otype'),
  /** `status` is always `handingOver`. */
  handOverPayment: reads('updateTxnStatusA', 'student', 'status payment:payment $otype'),
});

/**
 * Writes fields for the address of a payment page, in the order of `names`: "amount:1800@@fname:Lena". A bank's own page
 * may read them by their order. Values are encoded, so that a "@@" or "/" in a value doesn't break the text.
 */
const toHandOffText = (values: Record<string, string>, names: string) =>
  names
    .split(' ')
    .map(name => `${name}:${encodeURIComponent(values[name]!)}`)
    .join('@@');
const toSent = (payment: Payment) => recordToWire(payment, paymentFields) as Record<string, string>;
/** The names of the first six notes on the wire, in the order that the payment page expects. */
const noteNames = 'udf2 udf3 udf4 udf5 udf1 udf6';
export const cardHandOff = (payment: Payment) =>
  toHandOffText(
    toSent(payment),
    `amount commission convAmt email etxnId fname hash lname merchant_key pInfo phone totAmt txnid ${noteNames} udf7`,
  );
/** An activity that a student of a school pays for, such as a trip. */
export interface PaidActivity {
  /** The id that the activity has on the payment page. */
  item: string;
  name: string;
}
export function walletHandOff(payment: Payment, { item, name }: PaidActivity) {
  // A payment by wallet has no surcharge, and a single phone number.
  const paidByWallet = { ...payment, phone: payment.phone.split(',')[0]!, total: payment.amount };
  return toHandOffText(
    { ...toSent(paidByWallet), eid: item, aname: name, otype: orgTypes.school },
    `amount eid aname email etxnId fname lname pInfo phone totAmt txnid ${noteNames} otype`,
  );
}
/** Reads what the payment page needs from the text of `cardHandOff` or `walletHandOff`. */
export function readHandOff(text: string) {
  const values: Record<string, string | undefined> = Object.fromEntries(
    text.split('@@').map(pair => {
      const [key = '', ...value] = pair.split(':');
      return [key, decodeOrKeep(value.join(':'))];
    }),
  );
  return { key: values.etxnId, amount: values.amount, total: values.totAmt };
}
/** A wrongly encoded value is read as it stands. */
function decodeOrKeep(text: string) {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
