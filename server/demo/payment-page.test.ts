import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { before, test } from 'node:test';
import fastify from 'fastify';
import { receiptService } from '../../contract/services/fees.ts';
import { noneChosen, schoolHome } from '../../contract/services/home.ts';
import { cardHandOff, paymentService, toPaidFor, walletHandOff } from '../../contract/services/payments.ts';
import { serveBank } from '../bank.ts';
import { balanceOf, charge } from '../domain/fees.ts';
import { receiptsOf } from '../domain/receipts.ts';
import { signedKey } from '../domain/secrets.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo } from '../testing.ts';

before(openDemo);

test('the payment page refuses an address that was changed by hand, and two windows with one fee pay it once', async () => {
  const server = fastify();
  await server.register(serveBank);
  const meera = actAs(demoPhones.meera);
  const student = Number(meera.account.id);
  /** Starts to pay the student's fee, or an activity if `key` is the activity's. */
  const begin = (key = signedKey('fee', student)) =>
    meera.service(paymentService).beginPayment({ paidFor: toPaidFor(key) });
  const first = await begin();
  const second = await begin();
  /** Opens the payment page with an address in which some values were changed. */
  const visit = (change: object) => server.inject(`/Orvell/paymentA/${cardHandOff({ ...first, ...change })}`);
  for (const [what, change] of [
    ['a smaller amount', { amount: '1' }],
    ['a total without the surcharge', { total: '2500' }],
    ['a key that is not encoded', { key: '1' }],
    ['a key that stands for no payment', { key: signedKey('fee', 1) }],
    ['an amount with a part of a paisa', { amount: '2500.001' }],
  ] as const)
    assert.equal((await visit(change)).statusCode, 404, what);
  // People pay the bank's surcharge with the fee, but the institute doesn't get it.
  assert.deepEqual([first.amount, first.surcharge, first.total], ['2500', '50', '2550']);
  assert.match((await visit({})).body, /Rs\. 2550/);

  const receiptsBefore = receiptsOf(student).length;
  const pay = ({ key }: typeof first) => server.inject({ method: 'POST', url: `/Orvell/payment/${key}/success` });
  // A tap can arrive twice. For a payment that is paid already, the page shows its success again.
  const pages = await Promise.all([pay(first), pay(second), pay(first)]);
  assert.deepEqual(
    pages.map(({ body }) => /<h1>(.*?)</.exec(body)![1]),
    ['Payment successful', 'Nothing to pay here', 'Payment successful'],
  );
  assert.equal(balanceOf(student), 0);
  assert.equal(receiptsOf(student).length, receiptsBefore + 1);
  assert.equal(receiptsOf(student)[0]!.amount, 250_000);

  // A trip is no part of the student's fees, but what was paid for it counts in the sums above the receipts.
  const activities = async () => (await meera.service(schoolHome).home({ day: '', session: noneChosen })).payables;
  const [trip] = await activities();
  const tripPayment = await begin(trip!.key);
  // Activities are paid by the wallet, which has no surcharge.
  assert.deepEqual([tripPayment.amount, tripPayment.surcharge, tripPayment.total], ['450', '0', '450']);
  const wallet = walletHandOff({ ...tripPayment, phone: '9000000003,9000000004' }, trip!);
  // This text is a part of the page's address: "amount:450@@eid:...". A bank's own page may read the values by their
  // order, so the order has to stay.
  const walletFields = wallet.split('@@').map(pair => pair.split(':')[0]);
  assert.equal(
    walletFields.join(' '),
    'amount eid aname email etxnId fname lname pInfo phone totAmt txnid udf2 udf3 udf4 udf5 udf1 udf6 otype',
  );
  assert.match(wallet, /@@phone:9000000003@@/);
  const visitWallet = async () => (await server.inject(`/Orvell/activityPaytm/${wallet}`)).body;
  assert.match(await visitWallet(), /Rs\. 450/);
  // The office charges Meera for the trip at the counter while the payment page is open, and takes that back.
  charge(student, { name: 'Planetarium Trip', amount: 45_000 });
  assert.match(await visitWallet(), /Nothing to pay here/);
  assert.deepEqual(await activities(), []);
  charge(student, { name: 'Planetarium Trip', amount: -45_000 });
  // The trip is taken out of the institute's file while the payment page is open, or is called off for Meera's class alone.
  const organisation = Number(meera.account.organisation);
  const { rules } = store.one<{ rules: string }>('select rules from organisation where id = ?', organisation)!;
  const { activities: offered, ...otherRules } = JSON.parse(rules);
  const forOthers = offered.map((one: { value: object }) => ({ ...one, value: { ...one.value, classes: ['10'] } }));
  for (const activities of [[], forOthers]) {
    store.change('organisation', organisation, { rules: JSON.stringify({ ...otherRules, activities }) });
    assert.match(await visitWallet(), /Nothing to pay here/);
  }
  store.change('organisation', organisation, { rules });
  await pay(tripPayment);
  assert.deepEqual(await activities(), []);
  await assert.rejects(begin(trip!.key), { message: 'You have no outstanding fees' });
  const { total, paid, receipts: issued } = await meera.service(receiptService).receipts();
  // Meera owes nothing any more, so both sums are equal.
  const sumOfReceipts = String(issued.reduce((sum, row) => sum + Number(row.paid), 0));
  assert.deepEqual([total, paid], [sumOfReceipts, sumOfReceipts]);
  await server.close();
});

test("the module of a deployment's bank sets the surcharge, and without its function there is none", async () => {
  const folder = mkdtempSync(join(tmpdir(), 'bank-'));
  /** A student who owes 1800 rupees. */
  const lena = actAs(demoPhones.lena);
  const servePages = 'export default async () => {};';
  const bankModules = [
    { source: servePages, charge: '0' },
    // For 1800 rupees, which are 180,000 paise, this surcharge is 175.78 paise. It is rounded to 1.76 rupees.
    { source: `${servePages} export const surchargeFor = amount => amount / 1024;`, charge: '1.76' },
  ];
  for (const [index, { source, charge }] of bankModules.entries()) {
    settings.bank = join(folder, `${index}.mjs`);
    writeFileSync(settings.bank, source);
    // This loads the module, from which `beginPayment` then gets the surcharge.
    await fastify().register(serveBank);
    const payment = await lena
      .service(paymentService)
      .beginPayment({ paidFor: toPaidFor(signedKey('fee', lena.account.id)) });
    assert.deepEqual(
      [payment.amount, payment.surcharge, Number(payment.total)],
      ['1800', charge, 1800 + Number(charge)],
    );
  }
  settings.bank = undefined;
  rmSync(folder, { recursive: true });
});
