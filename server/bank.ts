/**
 * Connects the bank, which serves the payment page and may add a surcharge. A deployment names its own module in the
 * setting ORVELLIUM_BANK, as `docs/running.md` describes. The demo uses `demo/payment-page.ts`.
 */
import { pathToFileURL } from 'node:url';
import type { FastifyInstance, FastifyRequest } from 'fastify';
import { readHandOff } from '../contract/services/payments.ts';
import * as standIn from './demo/payment-page.ts';
import { inTurnOf, isWanted, paymentByKey, subjectOf, takePayment, totalOf } from './domain/payments.ts';
import { CannotStart, settings } from './settings.ts';

/** The functions that a bank's module gets. */
const payments = {
  /** Reads the end of the payment page's address: the payment's key, its amount and the total, both in rupees. */
  readHandOff,
  paymentByKey,
  /** What the payment is for, in words: "Fee", or the name of an optional charge such as a trip. */
  subjectOf,
  /** The sum that the bank has to take, in paise: the amount and the surcharge. */
  totalOf,
  /** Whether the student still owes the money. To be asked right before the bank takes it. */
  isWanted,
  /** Runs a function while no other payment of the institute is booked, so that nobody pays twice. */
  inTurnOf,
  /** To be called each time the bank reports that it has taken the money, also when that is late. It is booked once. */
  takePayment,
};
export type Payments = typeof payments;

interface Bank {
  /** Adds the bank's pages to the server. */
  default(server: FastifyInstance, payments: Payments): Promise<void>;
  /** The surcharge for paying this amount by card, both in paise. Without this function there is none. */
  surchargeFor?(amount: number): number;
}
/** Undefined in a deployment that takes no payments online. */
let bank: Bank | undefined;

/** The bank's surcharge for an amount. Rounded, because a percentage can give fractions of a paisa. */
export const surchargeFor = (amount: number) => Math.round(bank?.surchargeFor?.(amount) ?? 0);

/** The paths that the bank's module serves. */
const paths = new Set<string | undefined>();
/** Whether a request is for the bank's module. The bank's own website may send people there, with a form. */
export const isForBank = ({ routeOptions }: FastifyRequest) => paths.has(routeOptions.url);

/** Loads the module of the deployment. Without its pages, people who want to pay would find an error. */
async function loadBank(path: string) {
  const loaded: Partial<Bank> = await import(pathToFileURL(path).href);
  const { default: serve, surchargeFor } = loaded;
  if (typeof serve !== 'function' || !['function', 'undefined'].includes(typeof surchargeFor)) {
    throw new CannotStart(
      'The module in ORVELLIUM_BANK has to export a function that adds the pages for paying. docs/running.md has an example.',
    );
  }
  return loaded as Bank;
}
export async function serveBank(server: FastifyInstance) {
  if (settings.bank) bank = await loadBank(settings.bank);
  else if (settings.demo) bank = standIn;
  const serve = bank?.default;
  if (!serve) return;
  await server.register(scope => {
    scope.addHook('onRoute', ({ url }) => void paths.add(url));
    return serve(scope, payments);
  });
}
