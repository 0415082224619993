/**
 * The page to which the app hands a payment over. A deployment connects its bank by a module that ORVELLIUM_BANK names:
 *
 *     export default async function (server, payments) {
 *       server.get('/Orvell/paymentA/*', ...);
 *     }
 *
 * Schools hand fees over there and activities to `/Orvell/activityPaytm/*`, coaching institutes fees to
 * `/Coaching/paymentA/*`. `server` is a Fastify instance with the addresses to itself, `payments` knows what is to be paid and
 * books what came. The demo's own page, `payment-page.ts`, is written in the same way and shows how.
 */
import { pathToFileURL } from 'node:url';
import type { FastifyInstance } from 'fastify';
import { readHandOff } from '../contract/services/payments.ts';
import { inTurnOf, isWanted, paymentByKey, subjectOf, takePayment } from './domain/payments.ts';
import { servePayments } from './payment-page.ts';
import { settings } from './settings.ts';

const payments = {
  /** What the address says after the page's path: `etxnId` is the payment's key, `totAmt` what is to be paid in rupees. */
  readHandOff,
  paymentByKey,
  subjectOf,
  isWanted,
  inTurnOf,
  /** To be called whenever the bank says that it has taken the money, however often and late: it is booked once. */
  takePayment,
};
export type Payments = typeof payments;
type Page = (server: FastifyInstance, payments: Payments) => Promise<void>;

export async function serveBank(server: FastifyInstance) {
  const page = settings.bank
    ? ((await import(pathToFileURL(settings.bank).href)) as { default: Page }).default
    : settings.demo && servePayments;
  if (page) await server.register(scope => page(scope, payments));
}
