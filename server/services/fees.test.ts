import assert from 'node:assert/strict';
import { afterEach, before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { firstMoneyDay } from '../../contract/money.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { roles } from '../../contract/records.ts';
import { counterService, duesService, receiptService } from '../../contract/services/fees.ts';
import { joinSessionAndSection, noneChosen, schoolHome } from '../../contract/services/home.ts';
import { ledgerService } from '../../contract/services/ledger.ts';
import { handingOver, paymentService, toPaidFor } from '../../contract/services/payments.ts';
import { peopleService } from '../../contract/services/people.ts';
import { noCopy, sessionService } from '../../contract/services/sessions.ts';
import { momentOf, plusDays, setClock, today } from '../domain/clock.ts';
import { balanceOf, charge, openCharges, sumOf } from '../domain/fees.ts';
import { readOutbox } from '../domain/outbox.ts';
import { signedKey } from '../domain/secrets.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused, resetClock } from '../testing.ts';

before(openDemo);
afterEach(resetClock);
const office = () => actAs(demoPhones.asha);
const studentAt = (phone: string) => actAs(phone, ({ role }) => role === roles.student);
const idOf = (phone: string) => Number(studentAt(phone).account.id);
const keyOf = (phone: string) => signedKey('member', idOf(phone));

/** The receipt that the counter sends for all open fees of a student. `change` replaces some of its fields. */
async function receiptFor(student: string, paid: string, change = {}) {
  const { balance, key: balanceKey, lines } = await office().service(counterService).openFees({ student, classId: '' });
  const total = lines.reduce((sum, { due, type }) => sum + (type === 'credit' ? -1 : 1) * Number(due), 0);
  return {
    // The server doesn't read these fields, but the call has to send them.
    names: [],
    days: [],
    amounts: [],
    types: [],
    waived: [],
    total,
    name: '',
    sameName: '',
    classId: '',
    previous: balance,

    student,
    paid,
    // The last line of a receipt is the balance of earlier receipts.
    lines: [...lines.map(({ key }) => key), balanceKey],
    mode: payMode.cash,
    day: today(),
    details: [],
    payable: Number(balance) + total,
    ...change,
  };
}

/** A charge of today that the counter adds for a student. `change` replaces some of its fields. */
async function chargeFor(student: string, rupees: string, change = {}) {
  const { kinds } = await office().service(counterService).feeKinds();
  return {
    // The server doesn't read these fields, but the call has to send them.
    names: [],
    none: [],
    classId: '',
    billed: false,
    draft: true,

    student,
    kinds: [kinds[0]!.key],
    days: [today()],
    amounts: [rupees],
    types: ['debit'],
    notes: [''],
    ...change,
  };
}

test('a receipt is saved once, for the amount that is really owed, and can be cancelled', async () => {
  const student = keyOf(demoPhones.dev);
  const counter = office().service(counterService);
  // Dev owes Rs. 7500. A receipt can't be for less than the fees that it lists.
  await assert.rejects(counter.addReceipt(await receiptFor(student, '7499')), refused(commonCodes.notValid));
  // This receipt comes from a page that shows another balance.
  await assert.rejects(
    counter.addReceipt(await receiptFor(student, '1', { payable: 1 })),
    refused(commonCodes.withReason),
  );
  // An institute's file can name banks with up to 100 letters.
  const cheque = { mode: payMode.cheque, details: ['445566', 'B'.repeat(100), today()] };
  const receipt = await receiptFor(student, '7600', cheque);
  const [firstCharge] = openCharges(idOf(demoPhones.dev));
  await counter.addReceipt(receipt);
  // Another window sends a receipt for the same fees.
  await assert.rejects(counter.addReceipt(receipt), refused(commonCodes.withReason));
  // A charge on a receipt can't be deleted.
  const removal = { charge: firstCharge!.id, student, amount: '', type: '', name: '' };
  await assert.rejects(counter.deleteCharge(removal), refused(commonCodes.withReason));
  // Rs. 100 more were paid than owed. Balances are in paise.
  assert.equal(balanceOf(idOf(demoPhones.dev)), -100_00);
  // A charge that is based on the old balance of 7500 is refused.
  const newCharge = await chargeFor(student, '50', { seen: '7500' });
  await assert.rejects(counter.addCharge(newCharge), refused(commonCodes.withReason));

  const seenByDev = await studentAt(demoPhones.dev).service(receiptService).receipts();
  assert.deepEqual([seenByDev.total, seenByDev.paid, seenByDev.receipts.length], ['7500', '7600', 1]);
  const { id } = (await counter.receipts({ student })).receipts[0]!;
  const cancellation = { student, classId: '', receipt: id, paid: '0', name: '' };
  assert.equal((await counter.cancelReceipt(cancellation)).owed, '7500');
  await assert.rejects(counter.cancelReceipt(cancellation), refused(commonCodes.withReason));
});

test('reminders say what is owed and reach only those who owe something', async () => {
  const dues = office().service(duesService);
  const listed = (await dues.dues()).students;
  const dev = String(idOf(demoPhones.dev));
  const nina = String(idOf(demoPhones.nina));
  assert.ok(listed.some(({ id }) => id === dev));
  assert.ok(!listed.some(({ id }) => id === nina));
  // A coaching institute has dues too.
  const coachingDues = (await actAs(demoPhones.omar).service(duesService).dues()).students;
  assert.ok(coachingDues.some(({ name }) => name === 'Lena Voss'));
  const before = readOutbox().length;
  // The balances that the page sends are wrong on purpose: the reminder has the server's own.
  await dues.remind({ students: [dev, nina, dev], balances: ['1', '1', '1'], names: ['', '', ''], sms: true });
  const sent = readOutbox();
  assert.equal(sent.length, before + 1);
  assert.match(sent[0]!.text, /Rs\. 7500 are due for Dev/);
  // A student without a name is listed by the phone number, and the reminder names nobody.
  const unnamed = idOf(demoPhones.unnamed);
  charge(unnamed, { name: 'Fee', amount: 1_00 });
  assert.ok((await dues.dues()).students.some(({ name }) => name === demoPhones.unnamed));
  await dues.remind({ students: [String(unnamed)], balances: [], names: [], sms: true });
  assert.match(readOutbox()[0]!.text, /^Fees of Rs. 1 are due. /);
  const remind = (students: string[]) => dues.remind({ students, balances: [], names: [], sms: false });
  await assert.rejects(remind([]), refused(commonCodes.chooseOne));
  // The list in the office may still have a student who has paid meanwhile.
  await assert.rejects(remind([nina]), refused(commonCodes.withReason));
});

/** The home counts for the running academic session when no other one is chosen. */
const noSession = joinSessionAndSection(noneChosen, null);
const totalOf = (students: readonly { balance: string }[]) =>
  sumOf(students.map(({ balance }) => ({ amount: Number(balance) })));

test('a student who has left stays in the dues until everything is paid', async () => {
  const id = String(idOf(demoPhones.dev));
  const readDues = async () => {
    const { figures } = await office().service(schoolHome).home({ day: today(), session: noSession });
    const [shown] = figures;
    const { students: owing } = await office().service(duesService).dues();
    const total = totalOf(owing);
    assert.equal(Number(shown!.dues), total, 'the home shows the total of the list');
    return { total, students: Number(shown!.students), devOwes: owing.some(one => one.id === id) };
  };
  const before = await readDues();
  await office()
    .service(peopleService)
    .endStudents({ students: [id], reason: 'Moved away' });
  assert.deepEqual(await readDues(), { ...before, students: before.students - 1 });
  const key = signedKey('member', id);
  await office()
    .service(counterService)
    .addReceipt(await receiptFor(key, '7500'));
  assert.equal((await readDues()).devOwes, false);
  await office().service(peopleService).takeBackStudent({ student: id });
});

/** Adds the academic session that follows the last one. */
async function addNextSession() {
  const sessions = office().service(sessionService);
  const [last] = (await sessions.sessions()).sessions;
  const year = Number(last!.starts.slice(0, 4)) + 1;
  const starts = `${year}-04-01`;
  const { id } = await sessions.addSession({ name: 'Next', starts, ends: `${year + 1}-03-31`, copiedId: noCopy });
  await sessions.switchSession({ session: String(id), value: 'on', what: 'active' });
  return { id, starts };
}
/** Puts a student into another academic session, in the same class. */
function promote(student: string, session: number) {
  const { class: classId } = store.one<{ class: number }>('select class from enrolment where account = ?', student)!;
  store.addWithoutId('enrolment', { account: student, academic_session: session, class: classId, since: today() });
}

test('dues of the previous academic session are listed in the next one with their year, each student once', async () => {
  const dues = async () => (await office().service(duesService).dues()).students;
  const before = await dues();
  const next = await addNextSession();
  // One student is promoted to the new session. The others are still in the old one.
  const [promoted] = before;
  promote(promoted!.id, next.id);
  setClock(momentOf(next.starts, '09:00'));
  const balances = (all: typeof before) => all.map(({ id, balance }) => [id, balance]);
  const after = await dues();
  assert.deepEqual(balances(after), balances(before));
  // The old class "8 (2026-27) - A" can't be mistaken for the new class "8 - A".
  for (const { id, placeName } of after) assert.equal(placeName.includes(' (2026-27)'), id !== promoted!.id);
  const { figures } = await office().service(schoolHome).home({ day: today(), session: noSession });
  assert.equal(Number(figures[0]!.dues), totalOf(before));
});

test('money can be booked for days from the beginning of the previous academic session until today', async () => {
  const threeSessions = [{ starts: '2024-04-01' }, { starts: '2026-04-01' }, { starts: '2025-04-02' }];
  for (const [sessions, day, firstDay] of [
    [threeSessions, '2026-12-25', '2025-04-02'],
    // On the last day of a session, the one before it still counts.
    [threeSessions, '2026-03-31', '2024-04-01'],
    // Without a previous session, it is taken to be a year older than the running one.
    [[{ starts: '2026-06-01' }], '2026-12-25', '2025-06-01'],
    // Before the first session, and without any, the years begin on 1 April.
    [[{ starts: '2027-01-01' }], '2026-12-25', '2025-04-01'],
    [[], '2026-03-31', '2024-04-01'],
  ] as const)
    assert.equal(firstMoneyDay(sessions, day), firstDay);

  const student = keyOf(demoPhones.dev);
  const ledger = office().service(ledgerService);
  const counter = office().service(counterService);
  const tomorrow = plusDays(today(), 1);
  // 2016 was mistyped for 2026.
  for (const day of ['2016-04-01', tomorrow]) {
    const newCharge = await chargeFor(student, '1', { days: [day] });
    const receipt = await receiptFor(student, '7500', { day });
    const calls = [
      ledger.addBooking({ mode: payMode.cash, day, amount: '5', note: 'Books', type: 'earning' }),
      counter.addCharge(newCharge),
      counter.addReceipt(receipt),
    ];
    const refusal = { ...refused(commonCodes.withReason), message: /^Please enter a date from/ };
    await Promise.all(calls.map(call => assert.rejects(call, refusal)));
  }
});

test('students can only pay their own fees, and the server names the amount', async () => {
  const lena = actAs(demoPhones.lena).service(paymentService);
  const feeOf = (phone: string) => toPaidFor(signedKey('fee', idOf(phone)));
  // Lena names another student's fee, and an id in place of a key.
  for (const paidFor of [feeOf(demoPhones.dev), toPaidFor('1')])
    await assert.rejects(lena.beginPayment({ paidFor }), refused(commonCodes.notAllowed));
  const details = await lena.beginPayment({ paidFor: feeOf(demoPhones.lena) });
  // Lena owes Rs. 1800, though her phone has sent no amount.
  assert.equal(details.total, '1800');
  // Another student can't cancel Lena's payment.
  await assert.rejects(
    actAs(demoPhones.meera).service(paymentService).cancelPayment({ payment: details.id }),
    refused(commonCodes.notAllowed),
  );
  // A payment can still be cancelled after it was handed over: its page may never have opened.
  await lena.handOverPayment({ status: handingOver, payment: details.id });
  await lena.cancelPayment({ payment: details.id });
  await assert.rejects(
    lena.handOverPayment({ status: handingOver, payment: details.id }),
    refused(commonCodes.withReason),
  );
});
