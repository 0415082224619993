/**
 * The bank: the page to which the app hands a payment over, and what paying costs there. A deployment connects its own by a
 * module that ORVELLIUM_BANK names, as `docs/running.md` describes; the demo has `demo/payment-page.ts`.
 */
import { pathToFileURL } from 'node:url';
import type { FastifyInstance } from 'fastify';
import { readHandOff } from '../contract/services/payments.ts';
import * as standIn from './demo/payment-page.ts';
import { inTurnOf, isWanted, paymentByKey, subjectOf, takePayment, totalOf } from './domain/payments.ts';
import { settings } from './settings.ts';

const payments = {
  /** What the address says after the page's path: `etxnId` is the payment's key, `totAmt` what is to be paid in rupees. */
  readHandOff,
  paymentByKey,
  subjectOf,
  /** What the bank has to take, in paise: the amount and the bank's charge. */
  totalOf,
  isWanted,
  inTurnOf,
  /** To be called whenever the bank says that it has taken the money, however often and late: it is booked once. */
  takePayment,
};
export type Payments = typeof payments;

interface Bank {
  /** Serves its pages. */
  default(server: FastifyInstance, payments: Payments): Promise<void>;
  /** What paying this amount by card costs on top, both in paise. A bank without it takes nothing. */
  surchargeFor?(amount: number): number;
}
/** None where a deployment takes no payments online. */
let bank: Bank | undefined;

/** What paying this amount costs on top, in whole paise: a bank's percentage may give parts of them. */
export const surchargeFor = (amount: number) => Math.round(bank?.surchargeFor?.(amount) ?? 0);

export async function serveBank(server: FastifyInstance) {
  if (settings.bank) bank = (await import(pathToFileURL(settings.bank).href)) as Bank;
  else if (settings.demo) bank = standIn;
  const serve = bank?.default;
  if (serve) await server.register(scope => serve(scope, payments));
}
