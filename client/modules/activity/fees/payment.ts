/** Online payment: the student sees the sum that the server names, and pays on the payment page in another window. */
import './fees.css';
import { html } from 'lit-html';
import {
  cardHandOff,
  handingOver,
  type PaidActivity,
  type Payment,
  paymentService,
  toPaidFor,
  walletHandOff,
} from '../../../../contract/services/payments.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isSchool, nameAndClass } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { amount } from '../../../kit/amounts.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { say } from '../../../kit/messages.ts';
import { showOverlay } from '../../../kit/screens.ts';

const server = serviceOf(paymentService);

/** Returns the address of the payment page, or an empty text if online payment isn't set up. */
function paymentPageOf(payment: Payment, activity: PaidActivity | undefined): string {
  const baseAddress = isSchool ? window.OVConfig.bx_orvell : window.OVConfig.bx_coaching;
  if (!payment.byWallet) return `${baseAddress}paymentA/${cardHandOff(payment)}`;
  if (activity) return `${baseAddress}activityPaytm/${walletHandOff(payment, activity)}`;
  // Fees are paid by wallet at an address that the server sends. It is missing where this isn't set up.
  return /^https?:/.test(payment.address) ? payment.address : '';
}

/** Begins a payment for an activity, or for fees if `activity` is missing. */
export async function pay(feeOrActivityKey: string, activity?: PaidActivity) {
  const payment = await ask(server.beginPayment({ paidFor: toPaidFor(feeOrActivityKey) }), { coversPage: true });
  if (!payment) return;
  const { id, surcharge, total, phone } = payment;
  const address = paymentPageOf(payment, activity);
  if (!address) return say('Online payment is not activated');
  const facts = {
    For: activity?.name ?? 'Fees',
    Amount: amount(payment.amount),
    ...(!payment.byWallet && { Charge: amount(surcharge), Total: amount(total) }),
    Name: nameAndClass(),
    'Phone Number': phone,
  };
  /**
   * Whether the person has cancelled the payment or gone on to the payment page. Closing the dialog before that cancels
   * the payment.
   */
  let isSettled = false;
  const settle = () => {
    isSettled = true;
    close();
  };
  const cancelPayment = async () => {
    if (await ask(server.cancelPayment({ payment: id }))) settle();
  };
  /** Browsers block new windows some seconds after a tap. If the server's answer was that slow, it takes another tap. */
  const state = store({ needsAnotherTap: false });
  const openPaymentPage = async (event: Event) => {
    // The page opens only after the server has confirmed that the sum is still due.
    event.preventDefault();
    if (!state.needsAnotherTap) {
      const call = server.handOverPayment({ status: handingOver, payment: id });
      if (!(await ask(call, { coversPage: true }))) return;
      state.needsAnotherTap = navigator.userActivation?.isActive === false;
      if (state.needsAnotherTap) return;
    }
    tell('openBrowser', address);
    settle();
  };
  /** The middle button of a mouse opens links in a new tab. Otherwise the dialog would stay open beside that tab. */
  const openWithMiddleButton = (event: MouseEvent) => event.button === 1 && openPaymentPage(event);
  const close = showOverlay(
    'Payment',
    () => html`<div class="payment"><h2>Payment</h2>
      <dl id="payment-facts">${Object.entries(facts).map(([name, value]) => html`<div><dt>${name}</dt><dd>${value}</dd></div>`)}</dl>
      ${state.needsAnotherTap ? html`<p role="status">Tap "Pay" again to open the payment page.</p>` : ''}
      <div class="answers"><button class="main soft" @click=${cancelPayment}>Cancel</button>
        <a class="main" href=${address} target="_blank" rel="noopener" data-focus aria-describedby="payment-facts"
          @click=${openPaymentPage} @auxclick=${openWithMiddleButton}>Pay</a></div></div>`,
    {
      ignoresTapsBeside: true,
      onDismiss() {
        if (!isSettled) void ask(server.cancelPayment({ payment: id }), { quiet: true });
      },
    },
  );
}
