/** Online payments of students. The server issues all figures; a page passes them on to the payment page unchanged. */

import { orgTypes } from '../records.ts';
import { recordToWire } from '../replies.ts';
import { as, does, reads, service, takesBack, type Wired } from '../service.ts';

export interface Payment {
  /** Otherwise it is paid by card. */
  byWallet: boolean;
  /** Where a fee is paid by the wallet. */
  address: string;
  amount: string;
  commission: string;
  /** What paying by card costs, and the sum with it. */
  charge: string;
  total: string;
  firstName: string;
  lastName: string;
  mail: string;
  phone: string;
  /** The payment's opaque id, for its page and for calls. */
  key: string;
  id: string;
  hash: string;
  merchant: string;
  subject: string;
  note1: string;
  note2: string;
  note3: string;
  note4: string;
  note5: string;
  note6: string;
  note7: string;
}
const paymentFields: Wired<Payment> = {
  byWallet: 'paytm:yes',
  address: 'url',
  charge: 'convAmt',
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

/** What is to be paid travels by the key that home and dashboard have for it. */
export const toSum = (key: string) => `${key}@@Y`;
export const keyOfSum = (sum: string) => sum.split('@@')[0]!;
/** The status by which a page asks whether the payment page can take over. */
export const handingOver = '2';

export const paymentService = service('dwrPaymentService', {
  /** `sum` is written by `toSum`. */
  beginPayment: does(
    'getPaymentDtlsA',
    'student',
    'sum $bid $eovid $name $otype $oid $hbid',
    as<Payment>(undefined, paymentFields),
    { again: true },
  ),
  cancelPayment: takesBack('deleteTxnA', 'student', 'payment:payment $otype'),
  /** `status` is `handingOver`. */
  handOverPayment: reads('updateTxnStatusA', 'student', 'status payment:payment $otype'),
});

/*
 * The text in which a payment travels to its page: "key:value" joined by "@@". Values are escaped, so that none can end
 * its pair or leave the address.
 */
const handOff = (values: Record<string, string>) =>
  Object.entries(values)
    .map(([key, value]) => `${key}:${encodeURIComponent(value)}`)
    .join('@@');
const fieldsOf = (payment: Payment, names: string) => {
  const sent = recordToWire(payment, paymentFields) as Record<string, string>;
  return Object.fromEntries(names.split(' ').map(name => [name, sent[name]!]));
};
const noteNames = 'udf2 udf3 udf4 udf5 udf1 udf6';
export const cardHandOff = (payment: Payment) =>
  handOff(
    fieldsOf(
      payment,
      `amount commission convAmt email etxnId fname hash lname merchant_key pInfo phone totAmt txnid ${noteNames} udf7`,
    ),
  );
/** An activity that is paid for, as its tile shows it. */
export interface PaidActivity {
  item: string;
  name: string;
}
export const walletHandOff = (payment: Payment, { item, name }: PaidActivity) =>
  handOff({
    amount: payment.amount,
    eid: item,
    aname: name,
    ...fieldsOf(payment, `email etxnId fname lname pInfo txnid ${noteNames}`),
    phone: payment.phone.split(',')[0]!,
    totAmt: payment.amount,
    otype: orgTypes.school,
  });
/** What the payment page reads of its address. */
export function readHandOff(text: string) {
  const values: Record<string, string | undefined> = Object.fromEntries(
    text.split('@@').map(pair => {
      const [key = '', ...value] = pair.split(':');
      return [key, unescaped(value.join(':'))];
    }),
  );
  return { key: values.etxnId, amount: values.amount, total: values.totAmt };
}
function unescaped(text: string) {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
