import assert from 'node:assert/strict';
import { test } from 'node:test';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { balanceOf, isHeld, optionalCharges } from './fees.ts';
import { figuresOf } from './home.ts';

test('what a student owes, and the dues of the branch, follow from charges and receipts', () => {
  store.open();
  store.run("insert into organisation(id, name, type) values (1, 'School', 'S')");
  store.run("insert into branch(id, organisation, name) values (1, 1, 'Main')");
  store.run("insert into class(id, branch, name) values (1, 1, '7')");
  store.run(
    "insert into academic_session(id, branch, name, starts, ends) values (1, 1, '2026', '2026-04-01', '2027-03-31')",
  );
  store.run("insert into phone(number) values ('1')");
  store.run("insert into person(id, phone) values (1, '1')");
  for (const account of [1, 2]) {
    store.run("insert into account(id, person, branch, role) values (?, 1, 1, 'S')", account);
    store.run('insert into enrolment(account, academic_session, class) values (?, 1, 1)', account);
  }
  const charge = (account: number, amount: number, optional = 0) =>
    store.insert(
      "insert into charge(account, name, day, amount, optional) values (?, 'Fee', '2026-05-01', ?, ?)",
      account,
      amount,
      optional,
    );
  const pay = (account: number, amount: number, charge: number | null = null) =>
    store.insert(
      "insert into receipt(account, charge, day, mode, amount) values (?, ?, '2026-05-02', 'B', ?)",
      account,
      charge,
      amount,
    );
  const dues = () => figuresOf({ branch: 1, role: 'A' } as Caller, 1, '2026-05-02').dues;
  store.run('insert into hold(account) values (1)');

  charge(1, 100_050);
  const trip = charge(1, 45_000, 1);
  pay(1, 50_000);
  // The other student paid ahead, which lowers nobody else's dues.
  pay(2, 20_000);
  assert.equal(balanceOf(1), 50_050);
  assert.equal(dues(), '500.50');
  assert.equal(isHeld(1, balanceOf(1)), true);

  pay(1, 45_000, trip);
  assert.equal(balanceOf(1), 50_050);
  assert.deepEqual(optionalCharges(1), []);

  const last = pay(1, 50_050);
  assert.equal(isHeld(1, balanceOf(1)), false);
  store.run('update receipt set cancelled = 1 where id = ?', last);
  assert.equal(isHeld(1, balanceOf(1)), true);
  store.close();
});
