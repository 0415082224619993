/** Online payments of students. The server issues all figures; a page passes them on to the payment page unchanged. */
import { as, service, writes } from '../service.ts';

export interface PaymentDetails {
  /** "Y": by the wallet, else by card. */
  paytm: 'Y' | 'N';
  /** Where a fee is paid by the wallet. */
  url: string;
  amount: string;
  commission: string;
  convAmt: string;
  totAmt: string;
  fname: string;
  lname: string;
  email: string;
  phone: string;
  etxnId: string;
  txnid: string;
  hash: string;
  merchant_key: string;
  pInfo: string;
  udf1: string;
  udf2: string;
  udf3: string;
  udf4: string;
  udf5: string;
  udf6: string;
  udf7: string;
}

export const paymentService = service('dwrPaymentService', {
  /** `sum`: what is to be paid, as the home and the dashboard name it, and "@@Y". */
  beginPayment: writes('getPaymentDtlsA', 'student', 'sum $bid $eovid $name $otype $oid $hbid', as<PaymentDetails>(), {
    again: true,
  }),
  cancelPayment: writes('deleteTxnA', 'student', 'id:payment $otype'),
  /** "2": the payment page has taken over, so the payment can't be cancelled any more. */
  handOverPayment: writes('updateTxnStatusA', 'student', 'status id:payment $otype'),
});

/**
 * The text in which a payment travels to its page: "key:value" joined by "@@". Values are escaped, so that none can end
 * its pair or leave the address.
 */
export const toHandOff = (values: Record<string, string>) =>
  Object.entries(values)
    .map(([key, value]) => `${key}:${encodeURIComponent(value)}`)
    .join('@@');
export const readHandOff = (text: string): Record<string, string | undefined> =>
  Object.fromEntries(
    text.split('@@').map(pair => {
      const [key = '', ...value] = pair.split(':');
      return [key, unescaped(value.join(':'))];
    }),
  );
function unescaped(text: string) {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
