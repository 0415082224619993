import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { payMode } from '../../contract/payment-modes.ts';
import { anyMode } from '../../contract/services/ledger.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { daysAgo } from './clock.ts';
import {
  balanceOf,
  type Charge,
  carriedBalance,
  charge,
  chargeForClass,
  offer,
  openCharges,
  optionalCharges,
  owesTooMuch,
  removeCharge,
  sumOf,
} from './fees.ts';
import { figuresOf } from './home.ts';
import { book, ledgerSums } from './ledger.ts';
import { cancelPayment, isWanted, openPayment, type Payment, takePayment, totalOf } from './payments.ts';
import { cancelReceipt, receiptsOf, receiveMoney } from './receipts.ts';

const day = '2026-05-02';
const students = [1, 2, 3];
const branch = { branch: 1, role: 'A' } as Caller;
const figures = () => figuresOf(branch, 1, day);

beforeEach(() => {
  store.open();
  for (const statement of [
    "organisation(id, name, type) values (1, 'School', 'S')",
    "branch(id, organisation, name, head) values (1, 1, 'Main', 1)",
    "academic_session(id, branch, name, starts, ends) values (1, 1, '2026', '2026-04-01', '2027-03-31')",
    "class(id, branch, name, academic_session) values (1, 1, '7', 1), (2, 1, '8', 1)",
    "phone(number) values ('1')",
    "person(id, phone, first_name) values (1, '1', 'Meera')",
  ])
    store.run(`insert into ${statement}`);
  for (const account of students) {
    store.run("insert into account(id, person, branch, role) values (?, 1, 1, 'S')", account);
    store.run('insert into enrolment(account, academic_session, class) values (?, 1, 1)', account);
  }
});

test('what a student owes, and the dues of the branch, follow from charges and receipts', () => {
  store.run('update branch set held_from = 50000, held_after = 30');
  charge(1, { name: 'Fee', amount: 100_050, day: daysAgo(30) });
  const trip = offer(1, { name: 'Trip', amount: 45_000 });
  receiveMoney(1, { mode: payMode.cash, amount: 50_000, day, charges: openCharges(1) });
  // The other student paid ahead, which lowers nobody else's dues.
  receiveMoney(2, { mode: payMode.cash, amount: 20_000, day });
  assert.equal(balanceOf(1), 50_050);
  assert.equal(figures().dues, '500.50');
  assert.equal(owesTooMuch(1), true);
  // Somebody else owes as much, since yesterday.
  charge(3, { name: 'Fee', amount: 50_050, day: daysAgo(1) });
  assert.equal(owesTooMuch(3), false);

  takePayment(openPayment(1, trip)!);
  assert.equal(balanceOf(1), 50_050);
  assert.deepEqual(optionalCharges(1), []);

  const last = receiveMoney(1, { mode: payMode.cash, amount: 50_050, day });
  assert.equal(owesTooMuch(1), false);
  // What is paid for a trip takes over no balance, so it is in no way.
  takePayment(openPayment(1, offer(1, { name: 'Museum', amount: 100 }))!);
  assert.equal(cancelReceipt({ id: last }), undefined);
  assert.equal(owesTooMuch(1), true);
});

test('a class is charged once: all of it on admission, what every year costs to those who come from another', () => {
  for (const [of, name, once] of [
    [1, 'Admission', 1],
    [1, 'Year', 0],
    [2, 'Admission', 1],
    [2, 'Year', 0],
  ] as const)
    store.run('insert into class_fee(class, name, amount, once) values (?, ?, 100, ?)', of, name, once);
  const names = () => openCharges(1).map(({ name }) => name);
  chargeForClass([1], 1, 'admission');
  assert.deepEqual(names(), ['Admission', 'Year']);
  for (const _ of [1, 2]) chargeForClass([1], 2, 'new year');
  assert.deepEqual(names(), ['Admission', 'Year', 'Year']);
});

test('money that a bank has taken is booked once and never lost', () => {
  charge(1, { name: 'Fee', amount: 3000 });
  const first = openPayment(1, null)!;
  const second = openPayment(1, null)!;
  assert.deepEqual([takePayment(first), takePayment(first)], [true, false]);
  assert.equal(balanceOf(1), 0);
  assert.equal(openPayment(1, null), undefined);
  // The second window is told; a bank that had taken it all the same leaves the money with the student.
  assert.equal(isWanted(second), false);
  cancelPayment(second);
  takePayment(second);
  assert.equal(balanceOf(1), -3000);
  assert.deepEqual(
    receiptsOf(1).map(({ keptBecause }) => !!keptBecause),
    [true, true],
  );
});

test('a payment that was begun anew and comes late all the same is booked as it was begun', () => {
  const twoPercent = (amount: number) => amount / 50;
  charge(1, { name: 'Fee', amount: 3000 });
  const left = openPayment(1, null, twoPercent)!;
  charge(1, { name: 'Books', amount: 1000 });
  const anew = openPayment(1, null, twoPercent)!;
  assert.deepEqual([left, anew].map(totalOf), [3060, 4080]);
  takePayment(left);
  assert.equal(balanceOf(1), 1000);
  assert.equal(isWanted(anew), false);

  // A trip whose price changed between the two is paid for, and nothing of it stays open.
  const trip = offer(1, { name: 'Trip', amount: 500 });
  const cheap = openPayment(1, trip)!;
  store.run('update charge set amount = 700 where id = ?', trip);
  takePayment(cheap);
  const [{ due, amount }] = receiptsOf(1) as [ReturnType<typeof receiptsOf>[number]];
  assert.deepEqual([due, amount, optionalCharges(1)], [500, 500, []]);
});

test('after an online payment the last receipt of the counter can be cancelled, unless its balance went on', () => {
  for (const [student, paid, isFree] of [
    [1, 3000, true],
    [2, 5000, false],
  ] as const) {
    charge(student, { name: 'Fee', amount: 3000 });
    const earlier = receiveMoney(student, { mode: payMode.cash, amount: 3000, day, charges: openCharges(student) });
    charge(student, { name: 'Books', amount: 3000 });
    const last = receiveMoney(student, { mode: payMode.cash, amount: paid, day, charges: openCharges(student) });
    charge(student, { name: 'Bus', amount: 9000 });
    takePayment(openPayment(student, null)!);
    assert.match(cancelReceipt({ id: earlier })!, /Only the last/);
    assert.equal(cancelReceipt({ id: last }) === undefined, isFree);
    assert.equal(balanceOf(student), isFree ? 3000 : 0);
    // The next receipt takes over what the bank's has left.
    assert.equal(carriedBalance(student), 0);
  }
});

test('a payment covers what was owed when it was opened', () => {
  charge(1, { name: 'Fee', amount: 3000 });
  const payment = openPayment(1, null)!;
  charge(1, { name: 'Books', amount: 500 });
  takePayment(payment);
  assert.deepEqual(
    openCharges(1).map(({ name }) => name),
    ['Books'],
  );
  assert.deepEqual([balanceOf(1), carriedBalance(1)], [500, 0]);
});

/** The same numbers in every run of a seed. */
function dice(seed: number) {
  let state = seed;
  const roll = (sides: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % sides;
  };
  return { roll, pick: <T>(list: readonly T[]): T | undefined => list[roll(list.length || 1)] };
}

for (const seed of [1, 20, 300, 4000]) {
  test(`some hundred bookings in any order leave every sum right (${seed})`, () => {
    const { roll, pick } = dice(seed);
    /** What each student owes, and what the branch has earned, counted beside the engine. */
    const owes = new Map(students.map(id => [id, 0]));
    let earned = 0;
    const change = (student: number, by: number) => owes.set(student, owes.get(student)! + by);
    const payments: Payment[] = [];
    const paid = new Set<number>();
    const entries: { id: number; amount: number }[] = [];

    const bookings: ((student: number, amount: number) => void)[] = [
      (student, amount) => {
        const signed = roll(4) ? amount : -amount;
        charge(student, { name: 'Line', amount: signed });
        change(student, signed);
      },
      student => {
        const line = pick<Charge>(openCharges(student));
        if (line && removeCharge(line)) change(student, -line.amount);
      },
      (student, amount) => {
        receiveMoney(student, { mode: payMode.cash, amount, day, charges: openCharges(student).filter(() => roll(3)) });
        change(student, -amount);
        earned += amount;
      },
      student => {
        const receipt = pick(receiptsOf(student));
        if (!receipt) return;
        assert.equal(cancelReceipt(receipt) ?? null, receipt.keptBecause);
        if (receipt.keptBecause) return;
        change(student, receipt.amount);
        earned -= receipt.amount;
      },
      student => {
        const payment = openPayment(student, null);
        assert.equal(payment?.amount ?? 0, Math.max(0, owes.get(student)!));
        if (payment) payments.push(payment);
      },
      () => {
        const payment = pick(payments);
        if (!payment) return;
        if (!roll(4)) cancelPayment(payment);
        assert.equal(takePayment(payment), !paid.has(payment.id));
        if (paid.has(payment.id)) return;
        paid.add(payment.id);
        change(payment.account, -payment.amount);
        earned += payment.amount;
      },
      (_, amount) => {
        entries.push({
          id: book(branch, { type: 'earning', day, mode: payMode.cheque, amount, note: 'Books' }),
          amount,
        });
        earned += amount;
      },
      () => {
        const [entry] = entries.splice(roll(entries.length || 1), 1);
        if (!entry) return;
        store.run('update ledger set cancelled = 1 where id = ?', entry.id);
        earned -= entry.amount;
      },
    ];
    for (let n = 0; n < 400; n++) {
      pick(bookings)!(pick(students)!, 1 + roll(500_000));
      for (const [student, balance] of owes) {
        assert.equal(balanceOf(student), balance);
        assert.equal(carriedBalance(student) + sumOf(openCharges(student)), balance);
      }
    }
    const dues = [...owes.values()].reduce((sum, balance) => sum + Math.max(0, balance), 0);
    assert.equal(Number(figures().dues) * 100, dues);
    const always = { from: '2000-01-01', to: '2100-01-01' };
    const query = { type: 'earning', status: 'active', mode: anyMode, ...always } as const;
    const sums = ledgerSums(branch, query).filter(({ cancelled }) => !cancelled);
    assert.equal(sumOf(sums), earned);
  });
}
