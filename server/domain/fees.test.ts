import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { payMode } from '../../contract/payment-modes.ts';
import { roles } from '../../contract/records.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { daysAgo, minute } from './clock.ts';
import {
  addOptionalCharge,
  balanceOf,
  type Charge,
  carriedBalance,
  charge,
  chargeForClass,
  openCharges,
  optionalCharges,
  owesTooMuch,
  removeCharge,
  sumOf,
} from './fees.ts';
import { figuresOf } from './home.ts';
import { book, ledgerSums } from './ledger.ts';
import {
  cancelPayment,
  isWanted,
  keyOfPayment,
  openPayment,
  type Payment,
  paymentByKey,
  takePayment,
  totalOf,
} from './payments.ts';
import { cancelReceipt, receiptsOf, receiveMoney } from './receipts.ts';

// All amounts are in paise, so 100_050 is Rs. 1000.50.

const day = '2026-05-02';
/** The ids of the students' accounts. The tests pass them as plain numbers, as in `balanceOf(1)`. */
const students = [1, 2, 3];
const office = { branch: 1, role: roles.administrator } as Caller;
/** `openPayment` gets this in place of an optional charge when the student pays all that is owed. */
const wholeBalance = null;
const academicSession = 1;
const figures = () => figuresOf(office, academicSession, day);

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
    store.run(`insert into account(id, person, branch, role) values (?, 1, 1, '${roles.student}')`, account);
    store.run('insert into enrolment(account, academic_session, class) values (?, 1, 1)', account);
  }
});

test('charges and receipts give the balance of a student and the dues of the branch', () => {
  // Students who have owed Rs. 500 for 30 days are held back.
  store.run('update branch set held_from = 50000, held_after = 30');
  charge(1, { name: 'Fee', amount: 100_050, day: daysAgo(30) });
  const trip = addOptionalCharge(1, { name: 'Trip', amount: 45_000 });
  receiveMoney(1, { mode: payMode.cash, amount: 50_000, day, charges: openCharges(1) });
  // Another student paid in advance. That doesn't lower the dues of the branch.
  receiveMoney(2, { mode: payMode.cash, amount: 20_000, day });
  assert.equal(balanceOf(1), 50_050);
  assert.equal(figures().dues, '500.50');
  assert.equal(owesTooMuch(1), true);
  // A third student owes as much, but only since yesterday.
  charge(3, { name: 'Fee', amount: 50_050, day: daysAgo(1) });
  assert.equal(owesTooMuch(3), false);

  // The student never owed the optional trip, so paying for it leaves the balance as it was.
  takePayment(openPayment(1, trip)!);
  assert.equal(balanceOf(1), 50_050);
  assert.deepEqual(optionalCharges(1), []);

  const lastFeeReceipt = receiveMoney(1, { mode: payMode.cash, amount: 50_050, day });
  assert.equal(owesTooMuch(1), false);
  // The student then pays for another trip. Such a payment carries over no balance, so the receipt for the fee can
  // still be cancelled.
  takePayment(openPayment(1, addOptionalCharge(1, { name: 'Museum', amount: 100 }))!);
  assert.equal(cancelReceipt({ id: lastFeeReceipt }), undefined);
  assert.equal(owesTooMuch(1), true);
});

test('new students are charged with all fees of a class, promoted ones with the yearly fees, and nobody twice', () => {
  // A fee with `once` is only charged to new students.
  for (const [classId, name, once] of [
    [1, 'Admission', 1],
    [1, 'Year', 0],
    [2, 'Admission', 1],
    [2, 'Year', 0],
  ] as const)
    store.run('insert into class_fee(class, name, amount, once) values (?, ?, 100, ?)', classId, name, once);
  const names = () => openCharges(1).map(({ name }) => name);
  chargeForClass([1], 1, 'admission');
  assert.deepEqual(names(), ['Admission', 'Year']);
  chargeForClass([1], 2, 'new year');
  chargeForClass([1], 2, 'new year');
  assert.deepEqual(names(), ['Admission', 'Year', 'Year']);
});

test('money that a bank has taken is booked once and never lost', () => {
  charge(1, { name: 'Fee', amount: 3000 });
  const first = openPayment(1, wholeBalance)!;
  const second = openPayment(1, wholeBalance)!;
  assert.deepEqual([takePayment(first), takePayment(first)], [true, false]);
  assert.equal(balanceOf(1), 0);
  assert.equal(openPayment(1, wholeBalance), undefined);
  // The payment in a second window is refused. If the bank takes its money all the same, the student has it as credit.
  assert.equal(isWanted(second), false);
  cancelPayment(second);
  takePayment(second);
  assert.equal(balanceOf(1), -3000);
  // Receipts for money that came through the bank can't be cancelled.
  assert.deepEqual(
    receiptsOf(1).map(({ keptBecause }) => !!keptBecause),
    [true, true],
  );
});

test('a payment that the bank reports late is booked with the amount that it had at its beginning', () => {
  const twoPercent = (amount: number) => amount / 50;
  charge(1, { name: 'Fee', amount: 3000 });
  const earlier = openPayment(1, wholeBalance, twoPercent)!;
  charge(1, { name: 'Books', amount: 1000 });
  const later = openPayment(1, wholeBalance, twoPercent)!;
  assert.deepEqual([earlier, later].map(totalOf), [3060, 4080]);
  takePayment(earlier);
  assert.equal(balanceOf(1), 1000);
  assert.equal(isWanted(later), false);

  // The price of a trip rises after the payment has begun. The earlier price pays for it.
  const trip = addOptionalCharge(1, { name: 'Trip', amount: 500 });
  const cheap = openPayment(1, trip)!;
  store.run('update charge set amount = 700 where id = ?', trip);
  takePayment(cheap);
  const { due, amount } = receiptsOf(1)[0]!;
  assert.deepEqual([due, amount, optionalCharges(1)], [500, 500, []]);
});

test('money that the bank reports after a backup was restored never counts for another student', () => {
  for (const student of [1, 2]) charge(student, { name: 'Fee', amount: 3000 });
  const payment = openPayment(1, wholeBalance)!;
  const key = keyOfPayment(payment);
  assert.equal(paymentByKey(key)?.account, 1);
  // The payment is missing in the backup. A minute later, another student's payment gets its id.
  store.change('payment', payment.id, { account: 2, opened: payment.opened + minute });
  assert.equal(paymentByKey(key), undefined);
});

test("the counter's last receipt can be cancelled after an online payment, unless the payment took over its balance", () => {
  for (const [student, paid, isCancellable] of [
    // The first student pays exactly for the books, the second one 2000 more. These 2000 then lower the online payment
    // for the bus, so the second student's receipt has to stay.
    [1, 3000, true],
    [2, 5000, false],
  ] as const) {
    charge(student, { name: 'Fee', amount: 3000 });
    const earlier = receiveMoney(student, { mode: payMode.cash, amount: 3000, day, charges: openCharges(student) });
    charge(student, { name: 'Books', amount: 3000 });
    const last = receiveMoney(student, { mode: payMode.cash, amount: paid, day, charges: openCharges(student) });
    charge(student, { name: 'Bus', amount: 9000 });
    takePayment(openPayment(student, wholeBalance)!);
    assert.match(cancelReceipt({ id: earlier })!, /Only the last/);
    assert.equal(cancelReceipt({ id: last }) === undefined, isCancellable);
    assert.equal(balanceOf(student), isCancellable ? 3000 : 0);
    // The online payment left nothing open for the next receipt.
    assert.equal(carriedBalance(student), 0);
  }
});

test('a payment covers the charges that were open when it began', () => {
  charge(1, { name: 'Fee', amount: 3000 });
  const payment = openPayment(1, wholeBalance)!;
  charge(1, { name: 'Books', amount: 500 });
  takePayment(payment);
  assert.deepEqual(
    openCharges(1).map(({ name }) => name),
    ['Books'],
  );
  assert.deepEqual([balanceOf(1), carriedBalance(1)], [500, 0]);
});

/** Random numbers that are the same in each run with the same seed, so that a failure can be repeated. */
function createDice(seed: number) {
  let state = seed;
  /** Returns a number from 0 to `sides` - 1. So `roll(4)` is true three times out of four. */
  const roll = (sides: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % sides;
  };
  return { roll, pick: <T>(list: readonly T[]): T | undefined => list[roll(list.length || 1)] };
}

for (const seed of [1, 20, 300, 4000]) {
  test(`all sums are right after 400 random bookings (seed ${seed})`, () => {
    const { roll, pick } = createDice(seed);
    /** The expected balance of each student. Like `earned`, it is counted here and compared with the server's sums. */
    const owes = new Map(students.map(id => [id, 0]));
    let earned = 0;
    const changeBalance = (student: number, by: number) => owes.set(student, owes.get(student)! + by);
    const payments: Payment[] = [];
    const reported = new Set<number>();
    /** The earnings that were booked in the ledger itself. */
    const entries: { id: number; amount: number }[] = [];

    const bookings: Record<string, (student: number, amount: number) => void> = {
      chargeOrCredit(student, amount) {
        const signed = roll(4) ? amount : -amount;
        charge(student, { name: 'Line', amount: signed });
        changeBalance(student, signed);
      },
      deleteCharge(student) {
        const line = pick<Charge>(openCharges(student));
        if (line && removeCharge(line)) changeBalance(student, -line.amount);
      },
      receiveAtCounter(student, amount) {
        receiveMoney(student, { mode: payMode.cash, amount, day, charges: openCharges(student).filter(() => roll(3)) });
        changeBalance(student, -amount);
        earned += amount;
      },
      cancelSomeReceipt(student) {
        const receipt = pick(receiptsOf(student));
        if (!receipt) return;
        assert.equal(cancelReceipt(receipt) ?? null, receipt.keptBecause);
        if (receipt.keptBecause) return;
        changeBalance(student, receipt.amount);
        earned -= receipt.amount;
      },
      beginOnlinePayment(student) {
        const payment = openPayment(student, wholeBalance);
        assert.equal(payment?.amount ?? 0, Math.max(0, owes.get(student)!));
        if (payment) payments.push(payment);
      },
      /** The bank may have taken the money already when the student cancels, and may report it several times. */
      reportOnlinePayment() {
        const payment = pick(payments);
        if (!payment) return;
        if (!roll(4)) cancelPayment(payment);
        assert.equal(takePayment(payment), !reported.has(payment.id));
        if (reported.has(payment.id)) return;
        reported.add(payment.id);
        changeBalance(payment.account, -payment.amount);
        earned += payment.amount;
      },
      bookEarning(_, amount) {
        const id = book(office, { type: 'earning', day, mode: payMode.cheque, amount, note: 'Books' });
        entries.push({ id, amount });
        earned += amount;
      },
      cancelEarning() {
        const [entry] = entries.splice(roll(entries.length || 1), 1);
        if (!entry) return;
        store.run('update ledger set cancelled = 1 where id = ?', entry.id);
        earned -= entry.amount;
      },
    };
    for (let n = 0; n < 400; n++) {
      const bookSomething = pick(Object.values(bookings))!;
      bookSomething(pick(students)!, 1 + roll(500_000));
      for (const [student, balance] of owes) {
        assert.equal(balanceOf(student), balance);
        // A balance is what earlier receipts left open, and the charges that are on no receipt yet.
        assert.equal(carriedBalance(student) + sumOf(openCharges(student)), balance);
      }
    }
    const dues = [...owes.values()].reduce((sum, balance) => sum + Math.max(0, balance), 0);
    assert.equal(Number(figures().dues) * 100, dues);
    const allEarnings = { type: 'earning', from: '2000-01-01', to: '2100-01-01' } as const;
    const sums = ledgerSums(office, allEarnings).filter(({ cancelled }) => !cancelled);
    assert.equal(sumOf(sums), earned);
  });
}
