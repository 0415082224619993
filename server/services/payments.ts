/** The service for online payments: a page says what the student wants to pay for, and gets the amounts. */
import { rupees } from '../../contract/money.ts';
import { handingOver, keyOfPaidFor, paymentService } from '../../contract/services/payments.ts';
import { surchargeFor } from '../bank.ts';
import { chargeForActivity } from '../domain/activities.ts';
import { contactsOfAccounts } from '../domain/messages.ts';
import {
  cancelPayment,
  isWanted,
  keyOfPayment,
  merchantOf,
  openPayment,
  subjectOf,
  totalOf,
} from '../domain/payments.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { idOfKey, signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

const nothingDue = refuse('You have no outstanding fees');
const alreadyPaid = refuse('This payment has already been made.');
const feeHasChanged = refuse('The fee has changed since this payment was started. Please start it again.');

serve(paymentService, {
  beginPayment(caller, { paidFor }) {
    const paidKey = keyOfPaidFor(paidFor);
    const activity = idOfKey('activity', paidKey);
    // A student's fee has no record of its own. Its key is made from the id of the account.
    const isFee = idOfKey('fee', paidKey) === String(caller.account);
    const merchant = merchantOf(caller.organisation);
    // An institute that takes no payments online has no merchant.
    if (!merchant || (!activity && !isFee)) return notAllowed;
    // A payment of the fee covers the whole balance, so it has no single charge.
    const charge = activity ? chargeForActivity(caller, activity) : null;
    // The activity is over, or the student has paid for it already.
    if (charge === undefined) return nothingDue;
    // Activities are paid by wallet, without a surcharge. The fee is paid by card.
    const byWallet = !!activity;
    const payment = openPayment(caller.account, charge, byWallet ? undefined : surchargeFor);
    if (!payment) return nothingDue;
    const key = keyOfPayment(payment);
    const total = rupees(totalOf(payment));
    const [firstName = '', ...otherNames] = caller.name.split(' ');
    const { phone, mail } = contactsOfAccounts([caller.account])[0]!;
    return {
      byWallet,
      // The address for paying a fee by wallet, which this server doesn't offer.
      address: '',
      amount: rupees(payment.amount),
      commission: '0',
      surcharge: rupees(payment.surcharge),
      total,
      firstName,
      lastName: otherNames.join(' '),
      mail: mail ?? '',
      phone,
      // The payment page reads `key`, and the calls of this service send `id`.
      key,
      id: key,
      // Travels on to the payment page. The demo's page makes no use of it.
      hash: signedKey('sum', `${payment.id} ${total}`),
      merchant,
      subject: subjectOf(payment),
      // The payment page's address has places for notes, which this server doesn't use.
      note1: '',
      note2: '',
      note3: '',
      note4: '',
      note5: '',
      note6: '',
      note7: '',
    };
  },
  handOverPayment(_, { status, payment }) {
    if (status !== handingOver) return invalid;
    if (payment.receipt) return alreadyPaid;
    return isWanted(payment) ? {} : feeHasChanged;
  },
  cancelPayment(_, { payment }) {
    if (payment.receipt) return alreadyPaid;
    cancelPayment(payment);
    return {};
  },
});
