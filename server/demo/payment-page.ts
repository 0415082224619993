/**
 * The demo's payment page, in place of a bank's. The page takes the amount from the stored payment. The address has the
 * amount too, but people could change it there.
 */
import type { FastifyInstance, FastifyReply } from 'fastify';
import { rupees } from '../../contract/money.ts';
import type { Payments } from '../bank.ts';
import { keyOfPayment, type Payment } from '../domain/payments.ts';
import { escapeHtml } from './outbox-page.ts';

const page = (title: string, text: string, furtherHtml = '') => `<!doctype html>
<html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title>
<style>
  body { font: 18px/1.5 system-ui, sans-serif; max-width: 24rem; margin: 0 auto; padding: 3rem 1.5rem; color: #1c2430 }
  h1 { font-size: 1.5rem } form { display: grid; gap: .75rem; margin-top: 2rem }
  button { font: inherit; font-weight: 600; min-height: 48px; border: 0; border-radius: 24px; background: #e3e8f2 }
  button.main { background: #1b7543; color: #fff } small { color: #5b6678 }
</style>
<h1>${title}</h1><p>${text}</p>${furtherHtml}</html>`;

const notFoundPage = page('Payment not found', 'Please go back to the app and start the payment again.');
const paidPage = page('Payment successful', 'Thank you. You can close this window and go back to the app.');
const failedPage = page('Payment failed', 'Nothing was paid. You can close this window and try again from the app.');
const nothingToPayPage = page(
  'Nothing to pay here',
  'This payment was cancelled, or the fee has changed since it was started. Nothing was paid.',
);

/** The page on which people choose whether the payment succeeds or fails. `paidFor` names the fee or the activity. */
function choicePage(payment: Payment, paidFor: string, total: number) {
  const key = encodeURIComponent(keyOfPayment(payment));
  const button = (outcome: string, cssClass = '') =>
    `<button class="${cssClass}" formaction="/Orvell/payment/${key}/${outcome.toLowerCase()}">${outcome}</button>`;
  const surchargeText = payment.surcharge
    ? `: Rs. ${rupees(payment.amount)}, charge: Rs. ${rupees(payment.surcharge)}`
    : '';
  return page(
    `Rs. ${rupees(total)}`,
    escapeHtml(paidFor + surchargeText),
    `<form method="post">${button('Success', 'main')}${button('Failure')}</form>
     <p><small>This page of the demo stands in for the bank: choose how the payment ends.</small></p>`,
  );
}

/** The demo's bank takes two percent on top. */
export const surchargeFor = (amount: number) => amount * 0.02;

/** Adds the payment page to the server. `bank.ts` explains the functions that it gets. */
export default async function servePayments(
  server: FastifyInstance,
  { readHandOff, paymentByKey, subjectOf, totalOf, isWanted, inTurnOf, takePayment }: Payments,
) {
  // The buttons send a form without fields. Without this parser the server would refuse the form's content type.
  server.removeAllContentTypeParsers();
  server.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body));
  const sendPage = (reply: FastifyReply, html: string) =>
    reply.type('text/html; charset=utf-8').header('Cache-Control', 'no-store').send(html);

  // The app opens the payment page by one of these paths, which differ for activities and for coaching institutes.
  for (const path of ['Orvell/paymentA', 'Orvell/activityPaytm', 'Coaching/paymentA']) {
    server.get(`/${path}/*`, (request, reply) => {
      // The raw address is needed here, because each value in it is escaped on its own.
      const { key = '', amount, total } = readHandOff(request.raw.url!.slice(`/${path}/`.length));
      const payment = paymentByKey(key);
      if (!payment || amount !== rupees(payment.amount) || total !== rupees(totalOf(payment)))
        return sendPage(reply.code(404), notFoundPage);
      if (payment.receipt) return sendPage(reply, paidPage);
      if (!isWanted(payment)) return sendPage(reply, nothingToPayPage);
      return sendPage(reply, choicePage(payment, subjectOf(payment), totalOf(payment)));
    });
  }

  server.post<{ Params: { key: string; outcome: string } }>('/Orvell/payment/:key/:outcome', (request, reply) => {
    const { key, outcome } = request.params;
    const requested = paymentByKey(key);
    if (!requested) return sendPage(reply.code(404), notFoundPage);
    const outcomePage = inTurnOf(requested, () => {
      // The payment is read again, because another window may have paid it while this one waited.
      const payment = paymentByKey(key)!;
      if (payment.receipt) return paidPage;
      if (outcome !== 'success') return failedPage;
      if (!isWanted(payment)) return nothingToPayPage;
      takePayment(payment);
      return paidPage;
    });
    return sendPage(reply, outcomePage);
  });
}
