import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { before, test } from 'node:test';
import fastify from 'fastify';
import { receiptService } from '../../contract/services/fees.ts';
import { schoolHome } from '../../contract/services/home.ts';
import { cardHandOff, paymentService } from '../../contract/services/payments.ts';
import { serveBank } from '../bank.ts';
import { balanceOf } from '../domain/fees.ts';
import { receiptsOf } from '../domain/receipts.ts';
import { opaque } from '../domain/secrets.ts';
import { settings } from '../settings.ts';
import { actAs, openDemo } from '../testing.ts';

before(openDemo);

test('an address that was changed by hand pays nothing, and two windows pay once', async () => {
  const server = fastify({ routerOptions: { maxParamLength: 500 } });
  await server.register(serveBank);
  const meera = actAs('9000000003');
  const student = Number(meera.account.id);
  const open = (sum = opaque('fee', student)) => meera.service(paymentService).beginPayment({ sum: `${sum}@@Y` });
  const first = await open();
  const second = await open();
  const visit = (change: object) => server.inject(`/Orvell/paymentA/${cardHandOff({ ...first, ...change })}`);
  const changes = [{ amount: '1' }, { total: '2500' }, { key: '1' }, { key: opaque('fee', 1) }, { amount: '2500.001' }];
  for (const change of changes) assert.equal((await visit(change)).statusCode, 404, JSON.stringify(change));
  // The bank's charge is paid with the fee, and is nobody's money here.
  assert.deepEqual([first.amount, first.charge, first.total], ['2500', '50', '2550']);
  assert.match((await visit({})).body, /Rs\. 2550/);

  const receipts = receiptsOf(student).length;
  const pay = ({ key }: typeof first) => server.inject({ method: 'POST', url: `/Orvell/payment/${key}/success` });
  const pages = await Promise.all([pay(first), pay(second), pay(first)]);
  assert.deepEqual(
    pages.map(({ body }) => /<h1>(.*?)</.exec(body)![1]),
    ['Payment successful', 'Nothing to pay here', 'Payment successful'],
  );
  assert.equal(balanceOf(student), 0);
  assert.equal(receiptsOf(student).length, receipts + 1);
  assert.equal(receiptsOf(student)[0]!.amount, 250_000);

  // A trip belongs to no balance, but what was paid for it counts in the summary.
  const offered = async () => (await meera.service(schoolHome).home({ day: '', session: 'null@@' })).payables;
  const [trip] = await offered();
  const wallet = await open(trip!.sum);
  assert.deepEqual([wallet.amount, wallet.charge, wallet.total], ['450', '0', '450']);
  await pay(wallet);
  assert.deepEqual(await offered(), []);
  await assert.rejects(open(trip!.sum), { message: 'You have no outstanding fees' });
  const { due, paid, receipts: issued } = await meera.service(receiptService).receipts();
  assert.deepEqual([due, paid], Array(2).fill(String(issued.reduce((sum, row) => sum + Number(row.paid), 0))));
  await server.close();
});

test("a deployment's own bank says what paying costs, or takes nothing beside the amount", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bank-'));
  const lena = actAs('9000000010');
  const serve = 'export default async () => {};';
  const banks = { [serve]: '0', [`${serve} export const surchargeFor = amount => amount / 1024;`]: '1.76' };
  for (const [at, [source, charge]] of Object.entries(banks).entries()) {
    settings.bank = join(folder, `${at}.mjs`);
    writeFileSync(settings.bank, source);
    await fastify().register(serveBank);
    const payment = await lena.service(paymentService).beginPayment({ sum: `${opaque('fee', lena.account.id)}@@Y` });
    assert.deepEqual([payment.amount, payment.charge, Number(payment.total)], ['1800', charge, 1800 + Number(charge)]);
  }
  settings.bank = undefined;
  rmSync(folder, { recursive: true });
});
