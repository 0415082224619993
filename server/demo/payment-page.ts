/**
 * The payment page of the demo: it stands in for the bank. What is paid, for whom and how much, the payment itself says;
 * the address only names it.
 */
import type { FastifyInstance, FastifyReply } from 'fastify';
import { rupees } from '../../contract/money.ts';
import type { Payments } from '../bank.ts';
import type { Payment } from '../domain/payments.ts';
import { opaque } from '../domain/secrets.ts';

const safe = (text: string) => text.replace(/[&<>"]/g, sign => `&#${sign.charCodeAt(0)};`);
const page = (title: string, text: string, more = '') => `<!doctype html>
<html lang="en"><meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${title}</title>
<style>
  body { font: 18px/1.5 system-ui, sans-serif; max-width: 24rem; margin: 0 auto; padding: 3rem 1.5rem; color: #1c2430 }
  h1 { font-size: 1.5rem } form { display: grid; gap: .75rem; margin-top: 2rem }
  button { font: inherit; font-weight: 600; min-height: 48px; border: 0; border-radius: 24px; background: #e3e8f2 }
  button.main { background: #1b7543; color: #fff } small { color: #5b6678 }
</style>
<h1>${title}</h1><p>${text}</p>${more}</html>`;

const unknown = page('Payment not found', 'Please go back to the app and start the payment again.');
const paid = page('Payment successful', 'Thank you. You can close this window and go back to the app.');
const failed = page('Payment failed', 'Nothing was paid. You can close this window and try again from the app.');
const unwanted = page(
  'Nothing to pay here',
  'This payment was cancelled, or the fee has changed since it was started. Nothing was paid.',
);

function choice(payment: Payment, subject: string, total: number) {
  const key = encodeURIComponent(opaque('payment', payment.id));
  const button = (outcome: string, look = '') =>
    `<button class="${look}" formaction="/Orvell/payment/${key}/${outcome.toLowerCase()}">${outcome}</button>`;
  const charge = payment.surcharge ? `: Rs. ${rupees(payment.amount)}, charge: Rs. ${rupees(payment.surcharge)}` : '';
  return page(
    `Rs. ${rupees(total)}`,
    safe(subject + charge),
    `<form method="post">${button('Success', 'main')}${button('Failure')}</form>
     <p><small>This page of the demo stands in for the bank: choose how the payment ends.</small></p>`,
  );
}

/** Two in a hundred, as a bank may ask for a card. */
export const surchargeFor = (amount: number) => amount * 0.02;

export default async function servePayments(
  server: FastifyInstance,
  { readHandOff, paymentByKey, subjectOf, totalOf, isWanted, inTurnOf, takePayment }: Payments,
) {
  // A form without fields still names its type.
  server.removeAllContentTypeParsers();
  server.addContentTypeParser('*', { parseAs: 'string' }, (_, body, done) => done(null, body));
  const answer = (reply: FastifyReply, text: string) =>
    reply.type('text/html; charset=utf-8').header('Cache-Control', 'no-store').send(text);

  // Those of coaching institutes have a path of their own.
  for (const path of ['Orvell/paymentA', 'Orvell/activityPaytm', 'Coaching/paymentA']) {
    server.get(`/${path}/*`, (request, reply) => {
      // As it was sent: the values are escaped one by one.
      const { key = '', amount, total } = readHandOff(request.raw.url!.slice(`/${path}/`.length));
      const payment = paymentByKey(key);
      if (!payment || amount !== rupees(payment.amount) || total !== rupees(totalOf(payment)))
        return answer(reply.code(404), unknown);
      if (payment.receipt) return answer(reply, paid);
      return answer(reply, isWanted(payment) ? choice(payment, subjectOf(payment), totalOf(payment)) : unwanted);
    });
  }

  server.post<{ Params: { key: string; outcome: string } }>('/Orvell/payment/:key/:outcome', (request, reply) => {
    const { key, outcome } = request.params;
    const known = paymentByKey(key);
    if (!known) return answer(reply.code(404), unknown);
    const outcomePage = inTurnOf(known, () => {
      const payment = paymentByKey(key)!;
      if (payment.receipt) return paid;
      if (outcome !== 'success') return failed;
      if (!isWanted(payment)) return unwanted;
      takePayment(payment);
      return paid;
    });
    return answer(reply, outcomePage);
  });
}
