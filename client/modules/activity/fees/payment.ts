/** A student pays online: the server names the sum, and its payment page takes over in a window of its own. */
import './fees.css';
import { html } from 'lit-html';
import { type PaymentDetails, paymentService, toHandOff } from '../../../../contract/services/payments.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { say } from '../../../kit/messages.ts';
import { showOverlay } from '../../../kit/screens.ts';

const server = serviceOf(paymentService);

/** An activity that is paid for, as its tile shows it. */
export interface Activity {
  item: string;
  name: string;
}
type Values = Record<string, string>;
const pick = (details: PaymentDetails, names: string) =>
  Object.fromEntries(names.split(' ').map(name => [name, details[name as keyof PaymentDetails]])) as Values;
const further = 'udf2 udf3 udf4 udf5 udf1 udf6';

/** The address of the payment page, whose end names the payment. */
function addressOf(details: PaymentDetails, activity: Activity | undefined): string {
  const pages = isSchool ? window.OVConfig.bx_orvell : window.OVConfig.bx_coaching;
  if (details.paytm !== 'Y') {
    const names = `amount commission convAmt email etxnId fname hash lname merchant_key pInfo phone totAmt txnid ${further} udf7`;
    return `${pages}paymentA/${toHandOff(pick(details, names))}`;
  }
  if (!activity) return /^https?:/.test(details.url) ? details.url : '';
  const { amount, ...rest } = pick(details, `amount email etxnId fname lname pInfo txnid ${further}`);
  const phone = details.phone.split(',')[0]!;
  const values = { amount: amount!, eid: activity.item, aname: activity.name, ...rest, phone, totAmt: amount! };
  return `${pages}activityPaytm/${toHandOff({ ...values, otype: 'S' })}`;
}

/** `sum` is the opaque form of what is to be paid: the fee, or that of an activity. */
export async function pay(sum: string, activity?: Activity) {
  const details = await ask(server.beginPayment({ sum: `${sum}@@Y` }), { cover: true });
  if (!details) return;
  const { convAmt, totAmt, fname, lname, phone, txnid } = details;
  const address = addressOf(details, activity);
  if (!address) return say('Online payment is not activated');
  const facts = {
    Amount: amount(details.amount),
    ...(details.paytm !== 'Y' && { Charge: amount(convAmt), Total: amount(totAmt) }),
    Name: `${fname} ${lname}`,
    'Phone Number': phone,
  };
  const cancel = async () => {
    if (await ask(server.cancelPayment({ id: txnid }))) close();
  };
  const open = async (event: Event) => {
    event.preventDefault();
    if (!(await ask(server.handOverPayment({ status: '2', id: txnid })))) return;
    tell('openBrowser', address);
    close();
  };
  const close = showOverlay(
    'Payment',
    () => html`<div class="payment"><h2>Payment</h2>
      <dl>${Object.entries(facts).map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>
      <div class="answers"><button class="main soft" @click=${cancel}>Cancel</button>
        <a class="main" href=${address} target="_blank" rel="noopener" data-first @click=${open}>Pay</a></div></div>`,
    { firm: true, closed: () => void ask(server.cancelPayment({ id: txnid }), { quiet: true }) },
  );
}
