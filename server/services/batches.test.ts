import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import type { Refused } from '../../client/remote/client.ts';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { noAnchor } from '../../contract/pages.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import { batchService, coachingCourseService } from '../../contract/services/batches.ts';
import { chatService } from '../../contract/services/chat.ts';
import { allClasses } from '../../contract/services/classes.ts';
import { enquiryService } from '../../contract/services/enquiries.ts';
import { enrolmentService } from '../../contract/services/enrolments.ts';
import { feedService } from '../../contract/services/feed.ts';
import { accountService, counterService, duesService } from '../../contract/services/fees.ts';
import { coachingHome, noneChosen } from '../../contract/services/home.ts';
import { anyMode, ledgerService } from '../../contract/services/ledger.ts';
import { messageService } from '../../contract/services/messages.ts';
import { peopleService } from '../../contract/services/people.ts';
import { questionIds, questionnaireService } from '../../contract/services/questionnaire.ts';
import { accountsOf } from '../domain/accounts.ts';
import { plusDays, today } from '../domain/clock.ts';
import { addFeedItem } from '../domain/feed.ts';
import { balanceOf } from '../domain/fees.ts';
import { readOutbox } from '../domain/outbox.ts';
import { openPayment, takePayment } from '../domain/payments.ts';
import { weekdayOf } from '../domain/timetable.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

beforeEach(openDemo);
const omar = () => actAs(demoPhones.omar);
const lena = () => actAs(demoPhones.lena);
/** Chooses the account at the coaching institute of somebody who also has one at the school. */
const isCoaching = ({ type }: { type: string }) => type === orgTypes.coaching;
const dayFrom = (days: number) => plusDays(today(), days);

/** The dates of a batch. `until` is the last day on which its students may sign in. */
const dates = { starts: dayFrom(0), ends: dayFrom(90), until: dayFrom(100) };
const fees = { admissionFee: 500, monthlyFee: 1200.5 };
/** What a student is charged for joining a batch, 1700.50 in all, and the first payment of 1000. */
const joiningFees = { admissionFee: 500, monthlyFee: 1200.5, paid: 1000, mode: payMode.cash, note: 'First half' };

/**
 * What the office enters for a payment, a charge or a discount of today. Pages also send `classId`, `phone` and
 * `first`, which the server ignores.
 */
const enteredToday = () => ({ mode: payMode.cash, day: today(), note: '', classId: '', phone: '', first: '' });

/** Pays online all that a student owes for the batches. Null: the payment is not for a single charge. */
const payFeeOnline = (student: string) => takePayment(openPayment(Number(student), null)!);

/** What pages send with an SMS that isn't for a single class or batch. */
const toNoPlace = { to: '0', class: '0' };

/** Asks for the home of today: the server uses today's date when `day` is empty. */
const forToday = { day: '', session: noneChosen };

/** Finds a batch of Summit Classes by its name. */
const findBatch = async (name: string) =>
  (await omar().service(enrolmentService).places({ list: 'all' })).places.find(batch => batch.name === name)!;

test('a new institute teaches its first course and admits its first student with a payment', async () => {
  const paul = actAs(demoPhones.paul);
  const paulsCourses = paul.service(coachingCourseService);
  const { id: course } = await paulsCourses.addCourse({ headBranch: '', name: 'Violin' });
  await assert.rejects(paulsCourses.addCourse({ headBranch: '', name: 'violin ' }), refused(activityCodes.duplicate));
  const { id: subject } = await paulsCourses.addSubject({ name: 'Scales', course });

  const service = paul.service(batchService);
  // With "add", `id` is the course that gets the batch.
  const adding = { ...dates, ...fees, name: 'Monday', id: course, change: 'add' };
  const refusedEntries = {
    'ends before it starts': { ends: dayFrom(-1) },
    'a name of blanks': { name: ' ' },
    'a fee below 0': { admissionFee: -1 },
    'a fee with parts of a paisa': { monthlyFee: 1.234 },
    'no first day': { starts: '' },
  };
  for (const [fault, entry] of Object.entries(refusedEntries))
    await assert.rejects(service.saveBatch({ ...adding, ...entry }), refused(commonCodes.notValid), fault);
  await service.saveBatch(adding);
  await assert.rejects(service.saveBatch(adding), refused(activityCodes.duplicate));
  const { batches, teachers, subjects } = await service.batches({ course });
  const batch = batches[0]!.id;
  assert.deepEqual([teachers.map(({ name }) => name), subjects.map(({ name }) => name)], [['Paul Dean'], ['Scales']]);
  const slot = { subject, teacher: teachers[0]!.id, batch, starts: '17:00', ends: '18:00' };
  await service.addSlot({ ...slot, weekday: String(weekdayOf(today())) });
  const refusedSlots = { 'no weekday': { weekday: '7' }, 'ends before it starts': { weekday: '1', ends: '16:00' } };
  for (const [fault, entry] of Object.entries(refusedSlots))
    await assert.rejects(service.addSlot({ ...slot, ...entry }), refused(commonCodes.notValid), fault);
  await assert.rejects(paulsCourses.deleteSubject({ subject }), refused(activityCodes.inUse));
  await assert.rejects(paulsCourses.deleteCourse({ course }), refused(activityCodes.inUse));

  const ida = { first: 'Ida', last: 'Berg', phones: '9111111111', mail: '', batch, classId: course };
  const { id: student } = await paul.service(enrolmentService).admitStudent({ ...ida, ...joiningFees });
  await assert.rejects(
    paul.service(enrolmentService).admitStudent({ ...ida, ...joiningFees }),
    refused(activityCodes.duplicate),
  );
  // She was charged 1700.50 and has paid 1000.
  const [owing] = (await paul.service(duesService).dues()).students;
  assert.deepEqual([owing?.id, owing?.balance], [String(student), '700.50']);
  const home = await actAs('9111111111').service(coachingHome).home(forToday);
  assert.deepEqual(
    home.lessons.map(({ subject, time }) => [subject, time]),
    [['Scales', '17:00 - 18:00']],
  );
});

test('batches and courses of others are out of reach, and each change needs its own right', async () => {
  const morning = Number((await findBatch('Morning')).id);
  const paul = actAs(demoPhones.paul).service(batchService);
  const fields = { ...dates, ...fees, name: 'Mine' };
  await assert.rejects(paul.saveBatch({ ...fields, id: morning, change: 'save' }), refused(commonCodes.notAllowed));
  const { classes: omarsCourses } = await omar().service(coachingCourseService).courses({ list: 'withBatches' });
  const course = Number(omarsCourses[0]!.id);
  await assert.rejects(paul.saveBatch({ ...fields, id: course, change: 'add' }), refused(commonCodes.notAllowed));
  // "mnMnu_12" is the right to add batches. Ravi doesn't get the one to change them.
  store.run("update account set access = '@mnMnu_12@@' where id = ?", actAs(demoPhones.ravi, isCoaching).account.id);
  const ravi = actAs(demoPhones.ravi, isCoaching).service(batchService);
  await assert.rejects(ravi.saveBatch({ ...fields, id: morning, change: 'save' }), refused(commonCodes.notAllowed));
  await ravi.saveBatch({ ...fields, id: course, change: 'add' });
});

test('two who change the same batch or enquiry lose nothing', async () => {
  const { id } = await findBatch('Morning');
  const service = omar().service(batchService);
  const read = async () => (await service.batch({ batch: id })).batches[0]!;
  const { name, starts, ends, until } = await read();
  // Both people have opened the form with these values. `changed` names the field that each of them has changed.
  const opened = { name, starts, ends, until, admissionFee: 500, monthlyFee: 1800, id: Number(id), change: 'save' };
  await service.saveBatch({ ...opened, monthlyFee: 2000, changed: 'monthlyFee' });
  await service.saveBatch({ ...opened, name: 'Early', changed: 'name' });
  const saved = await read();
  assert.deepEqual([saved.name, saved.monthlyFee], ['Early', '2000']);
  assert.deepEqual([saved.starts, saved.ends, saved.until], [starts, ends, until]);
  await service.saveBatch({ ...opened, ends: dayFrom(5), changed: 'ends' });
  // This form still shows the old last day. The stored one is earlier than the new first day.
  const startsTooLate = { ...opened, starts: dayFrom(6), ends: dayFrom(90), changed: 'starts' };
  await assert.rejects(service.saveBatch(startsTooLate), refused(commonCodes.notValid));

  const enquiries = omar().service(enquiryService);
  const readEnquiries = async () => (await enquiries.enquiries({ classId: allClasses })).enquiries;
  const enquiry = (await readEnquiries())[0]!;
  const { id: enquiryId, phone } = enquiry;
  const form = { enquiry: enquiryId, name: enquiry.name, phones: phone, address: '', reminder: today() };
  // The server calls the second number `alternate` in `changed`, and `other` in the list.
  await enquiries.changeEnquiry({ ...form, change: 'save', phones: `${phone},9111111111`, changed: 'alternate' });
  await enquiries.changeEnquiry({ ...form, change: 'save', address: 'Mill Lane 4', changed: 'address' });
  // Neither call names the reminder in `changed`, so the stored one stays, although `form` has today's date.
  const { other, address, reminder } = (await readEnquiries()).find(({ id }) => id === enquiryId)!;
  assert.deepEqual([other, address, reminder], ['9111111111', 'Mill Lane 4', enquiry.reminder]);
});

test('a student in two batches has the groups, lessons and notices of both, until one is left', async () => {
  const noon = await findBatch('Noon');
  const student = lena().account.id;
  const service = omar().service(enrolmentService);
  const joining = { ...joiningFees, first: 'Lena', phone: '', batch: noon.id, classId: noon.classId, student };
  // This poll is for the course of "Morning", which Lena doesn't leave.
  const poll = store.add('poll', { branch: lena().account.branch, class: lena().account.class, text: 'Which day?' });
  store.addWithoutId('poll_question', { poll, text: 'Which day?', a: 'Monday', b: 'Friday' });
  const { id: enrolment } = await service.enrol(joining);
  await assert.rejects(service.enrol(joining), refused(activityCodes.duplicate));
  // On every day but Sunday, "Morning" has two lessons and "Noon" has one.
  const monday = [0, 1, 2, 3, 4, 5, 6].map(dayFrom).find(day => weekdayOf(day) === 1)!;
  const countLessons = async () =>
    (await lena().service(coachingHome).home({ day: monday, session: noneChosen })).lessons.length;
  /** What Lena finds in the app: how many groups, lessons and so on, and whether the news of joining are there. */
  const readApp = async () => {
    const { groups } = await lena().service(chatService).groups();
    const { items } = await lena().service(feedService).studentFeed({ after: 0 });
    return {
      groups: groups.length,
      lessons: await countLessons(),
      notices: items.filter(({ title }) => title === 'Test').length,
      receipt: items.some(({ text }) => text === 'Rs. 1000 received. Thank you.'),
      charged: items.some(({ text }) => text.startsWith('Registration Fee: Rs. 500. Foundation - Noon')),
      polls: (await lena().service(feedService).dashboard({ part: 'all' })).polls.length,
    };
  };
  for (const { id } of [noon, await findBatch('Morning')])
    addFeedItem({ type: orgTypes.coaching, kind: 'Test', text: 'On Friday', audience: [{ section: Number(id) }] });
  assert.deepEqual(await readApp(), { groups: 2, lessons: 3, notices: 2, receipt: true, charged: true, polls: 1 });

  const leave = { enrolment, student, batch: noon.id };
  await service.changeEnrolment({ ...leave, change: 'leave' });
  assert.deepEqual(await readApp(), { groups: 1, lessons: 2, notices: 1, receipt: true, charged: true, polls: 1 });
  const { enrolments } = await omar().service(peopleService).details({ role: roles.student, member: student });
  assert.deepEqual(
    enrolments.map(({ batch, ended }) => [batch, ended]),
    [
      ['Morning', false],
      ['Noon', true],
    ],
  );
  await service.changeEnrolment({ ...leave, change: 'return' });
  assert.equal((await readApp()).notices, 2);
});

test('whoever has a lesson of a batch teaches it, until the last one is taken away', async () => {
  const { id, classId } = await findBatch('Noon');
  const ravi = actAs(demoPhones.ravi, isCoaching);
  const office = omar().service(batchService);
  const { subjects, teachers } = await office.batches({ course: classId });
  const teacher = teachers.find(({ name }) => name === 'Ravi Sen')!.id;
  const lesson = { batch: id, subject: subjects[0]!.id, teacher, starts: '17:00', ends: '' };
  const chat = ravi.service(chatService);
  const group = async () => (await chat.groups()).groups.find(({ name }) => name === 'Foundation Noon');
  assert.equal(await group(), undefined);
  const slots = [];
  for (const weekday of ['1', '2']) slots.push((await office.addSlot({ ...lesson, weekday })).id);
  // A colleague who enters the same timetable adds no lesson twice.
  await assert.rejects(office.addSlot({ ...lesson, weekday: '2' }), refused(activityCodes.duplicate));
  const { key } = (await group())!;
  const { members } = await chat.members({ branch: '', group: key, type: orgTypes.coaching, kind: 'class' });
  assert.ok(members.some(({ account }) => account === teacher));
  const { colleagues } = await omar()
    .service(chatService)
    .colleagues({ branch: '', group: key, type: orgTypes.coaching });
  const raviInList = colleagues.find(({ name }) => name === 'Ravi Sen')!;
  // He belongs to the group by his lessons, so he has no membership that the office could end.
  assert.deepEqual([raviInList.membershipId, raviInList.membership], ['0', null]);
  await office.deleteSlot({ slot: slots[0]! });
  assert.ok(await group());
  await office.deleteSlot({ slot: slots[1]! });
  assert.equal(await group(), undefined);

  // A teacher who has left the institute stays in the list while a lesson names him, but can't get another lesson.
  await office.addSlot({ ...lesson, weekday: '1' });
  const isGone = async () =>
    (await office.batches({ course: classId })).teachers.find(({ id }) => id === teacher)?.gone;
  assert.equal(await isGone(), false);
  store.run('update account set active = 0 where id = ?', teacher);
  assert.equal(await isGone(), true);
  await assert.rejects(office.addSlot({ ...lesson, weekday: '2' }), refused(commonCodes.notAllowed));
});

test('payments, charges and discounts change the balance, and a batch knows what came for it', async () => {
  const morning = await findBatch('Morning');
  const service = omar().service(accountService);
  /** Lena's row in the list of balances. */
  const findLena = async () => {
    const { students } = await omar().service(duesService).balances({ place: morning.id });
    return students.find(({ name }) => name === 'Lena Voss')!;
  };
  const { key: student } = await findLena();
  const collected = () => service.collected({ batch: morning.id, from: today(), to: today() });
  const before = await collected();
  const booking = { ...enteredToday(), student, batch: morning.id };
  // At first she owes 1800.
  for (const [type, amount, newBalance] of [
    ['payment', 500, '1300'],
    ['charge', 300, '1600'],
    ['discount', 100.5, '1499.50'],
  ] as const) {
    await service.book({ ...booking, type, amount });
    assert.equal((await findLena()).balance, newBalance);
  }
  const { items } = await lena().service(feedService).studentFeed({ after: 0 });
  assert.ok(items.some(({ text }) => text === 'Discount: Rs. 100.50 less to pay'));
  const refusedEntries = {
    'an amount of 0': { amount: 0 },
    'an amount below 0': { amount: -5 },
    'an unknown type': { type: 'X' },
    'an unknown way of paying': { mode: 'Z' },
    'no day': { day: '' },
  };
  for (const [fault, entry] of Object.entries(refusedEntries)) {
    const call = service.book({ ...booking, type: 'payment', amount: 1, ...entry });
    await assert.rejects(call, refused(commonCodes.notValid), fault);
  }
  assert.equal(Number((await collected()).total), Number(before.total) + 500);
  const { bookings } = await service.bookings({ student });
  let sum = 0;
  for (const { type, amount } of bookings) sum += type === 'debit' ? Number(amount) : -Number(amount);
  assert.equal(sum, 1499.5);
});

test('a payment that two counters enter for the same debt is booked once, also when their remarks differ', async () => {
  const { id: morning } = await findBatch('Morning');
  const student = lena().account.id;
  const counters = [omar(), omar()].map(one => one.service(accountService));
  const paying = { ...enteredToday(), type: 'payment', amount: 1000, student, batch: morning };
  // `seen` is the balance that the person at the counter saw.
  const entry = { ...paying, note: 'First half', seen: '1800' };
  assert.equal((await counters[0]!.book(entry)).owed, '800');
  // The second counter still shows the balance of 1800, so everything that it enters is refused.
  for (const again of [entry, { ...entry, note: 'Half' }, { ...entry, type: 'charge' }]) {
    await assert.rejects(counters[1]!.book(again), error => {
      const { code, reply } = error as Refused;
      assert.deepEqual([code, reply.owed], [commonCodes.withReason, '800']);
      return true;
    });
  }
  assert.equal((await counters[1]!.book({ ...entry, amount: 800, seen: '800' })).owed, '0');
});

test('money goes to the batch that it was owed for, also to one that was left', async () => {
  const morning = await findBatch('Morning');
  const noon = await findBatch('Noon');
  const student = lena().account.id;
  const office = omar();
  const account = office.service(accountService);
  const total = async ({ id: batch }: { id: string }) =>
    Number((await account.collected({ batch, from: today(), to: today() })).total);
  let totals = { morning: await total(morning), noon: await total(noon) };
  /** What each batch has received since the last call of this function. */
  const receivedNow = async () => {
    const before = totals;
    totals = { morning: await total(morning), noon: await total(noon) };
    return { morning: totals.morning - before.morning, noon: totals.noon - before.noon };
  };
  const joining = { ...joiningFees, paid: 0, first: 'Lena', phone: '', batch: noon.id, classId: noon.classId, student };
  const { id } = await office.service(enrolmentService).enrol(joining);
  // The payment is received for "Noon". Only the 1700.50 that joining has cost are owed for it, so the rest goes to
  // "Morning", for which she owes 1800.
  const booking = { ...enteredToday(), student };
  await account.book({ ...booking, type: 'payment', amount: 2000, batch: noon.id });
  assert.deepEqual(await receivedNow(), { noon: 1700.5, morning: 299.5 });
  await account.book({ ...booking, type: 'charge', amount: 100, batch: noon.id });
  await office.service(enrolmentService).changeEnrolment({ enrolment: id, student, batch: noon.id, change: 'leave' });
  // After leaving "Noon" she pays online what she still owes: the rest for "Morning", and the new charge for "Noon".
  payFeeOnline(student);
  assert.deepEqual(await receivedNow(), { morning: 1500.5, noon: 100 });

  // The cash book was cleared. A payment at the counter can still be cancelled on the fee screen, an online one can't.
  await account.book({ ...booking, type: 'payment', amount: 70, batch: morning.id });
  store.run('delete from ledger');
  // Only payments have a `mode`, charges have none.
  const payments = (await account.bookings({ student })).bookings.filter(({ mode }) => mode);
  const { receipt } = payments.find(({ amount }) => amount === '70')!;
  assert.equal(payments.find(({ mode }) => mode === payMode.online)!.receipt, null);
  const cancelling = { student, classId: '', receipt, paid: '', name: '' };
  assert.equal((await office.service(counterService).cancelReceipt(cancelling)).owed, '0');
  assert.deepEqual(await receivedNow(), { morning: 0, noon: 0 });

  // She leaves both batches and joins them again, which costs 1700.50 for each. Each gets its own part of the payment.
  const { enrolments } = await office.service(peopleService).details({ role: roles.student, member: student });
  for (const { id, batchId } of enrolments)
    await office.service(enrolmentService).changeEnrolment({ enrolment: id, student, batch: batchId, change: 'leave' });
  for (const { id: batch, classId } of [noon, morning])
    await office.service(enrolmentService).enrol({ ...joining, batch, classId });
  payFeeOnline(student);
  assert.deepEqual(await receivedNow(), { morning: 1700.5, noon: 1700.5 });
});

test('somebody who has left all batches no longer counts as a student, but is listed until the fees are paid', async () => {
  const morning = await findBatch('Morning');
  const office = omar();
  const student = lena().account.id;
  const details = await office.service(peopleService).details({ role: roles.student, member: student });
  const [enrolment] = details.enrolments;
  /** The number of students and what they owe together, as the home shows them. */
  const figures = async () => {
    const [row] = (await office.service(coachingHome).home(forToday)).figures;
    return { students: Number(row!.students), dues: Number(row!.dues) };
  };
  const before = await figures();
  const leave = { enrolment: enrolment!.id, student, batch: morning.id, change: 'leave' } as const;
  await office.service(enrolmentService).changeEnrolment(leave);

  const dues = office.service(duesService);
  const owed = async () => (await dues.dues()).students.find(({ id }) => id === student);
  const listed = async () => (await dues.balances({ place: morning.id })).students.some(({ id }) => id === student);
  assert.deepEqual([(await owed())?.placeName, await listed()], ['Science 11 - Morning', true]);
  assert.deepEqual(await figures(), { students: before.students - 1, dues: before.dues });
  await office.service(messageService).send({ audience: 'students', text: 'For those who learn', ...toNoPlace });
  const reached = readOutbox().filter(({ text }) => text === 'For those who learn');
  assert.equal(reached.length, before.students - 1);
  assert.ok(!reached.some(({ to }) => to === demoPhones.lena));
  const branch = Number(lena().account.branch);
  addFeedItem({ type: orgTypes.coaching, kind: 'Test', text: 'On Friday', audience: [{ branch, who: 'students' }] });
  const { items: news } = await lena().service(feedService).studentFeed({ after: 0 });
  assert.ok(news.every(({ text }) => text !== 'On Friday'));

  const payment = { ...enteredToday(), type: 'payment', amount: 1800, student, batch: morning.id };
  await office.service(accountService).book(payment);
  assert.deepEqual([await owed(), await listed()], [undefined, false]);
  assert.equal((await figures()).dues, before.dues - 1800);

  // The office admits her again. She gets her old account back, with the mail address that was typed now.
  const noon = await findBatch('Noon');
  const { id: admitted } = await office.service(enrolmentService).admitStudent({
    ...joiningFees,
    first: 'Lena',
    last: 'Voss',
    phones: demoPhones.lena,
    mail: 'lena@example.org',
    batch: noon.id,
    classId: noon.classId,
  });
  assert.equal(String(admitted), student);
  const { students } = await office.service(peopleService).students({ place: noon.id });
  assert.equal(students.find(({ id }) => id === student)?.mail, 'lena@example.org');
});

test('a fee that was booked wrongly is cancelled in the cash book, money from the bank is not', async () => {
  const { id: morning } = await findBatch('Morning');
  const student = lena().account.id;
  const office = omar();
  const range = {
    type: 'earning',
    status: 'active',
    mode: anyMode,
    from: today(),
    to: today(),
    direction: 'first',
    anchor: noAnchor,
  };
  const newest = async () => (await office.service(ledgerService).bookings(range)).rows[0]!;
  const balance = () => balanceOf(Number(student));
  const before = balance();
  const paying = { ...enteredToday(), type: 'payment', student, batch: morning };
  await office.service(accountService).book({ ...paying, amount: 1000 });
  const wrong = await newest();
  // The first payment can be cancelled although there is a later one.
  await office.service(accountService).book({ ...paying, amount: 100 });
  // A booking that can't be cancelled here is `fixed`.
  assert.equal(wrong.fixed, null);
  for (const _ of ['once', 'from a second phone'])
    await office.service(ledgerService).cancelBooking({ booking: wrong.id });
  // Only the second payment still counts. The balance is in paise.
  assert.equal(balance(), before - 100_00);

  // She pays the rest online.
  payFeeOnline(student);
  assert.equal(balance(), 0);
  const { id, fixed } = await newest();
  assert.equal(fixed, true);
  await assert.rejects(office.service(ledgerService).cancelBooking({ booking: id }), refused(commonCodes.notAllowed));
});

test('a student whose login has ended with one batch signs in again after joining another', async () => {
  const student = lena().account.id;
  const countAccounts = () => accountsOf(demoPhones.lena).length;
  const { id } = await findBatch('Morning');
  store.run('update batch set until = ? where section = ?', today(), id);
  assert.equal(countAccounts(), 1);
  store.run('update batch set until = ? where section = ?', dayFrom(-1), id);
  assert.equal(countAccounts(), 0);
  // She can't read a reminder in the app any more, but she gets an SMS. Others who owe fees are reminded in the app.
  const dues = omar().service(duesService);
  const remind = (students: string[], sms: boolean) => dues.remind({ students, balances: [], names: [], sms });
  await assert.rejects(remind([student], false), refused(commonCodes.withReason));
  assert.equal((await remind([student], true)).unreached, 0);
  const everybody = (await dues.dues()).students.map(debtor => debtor.id);
  assert.equal((await remind(everybody, false)).unreached, 1);
  // When the office takes her out of the batch, she still can't sign in.
  const details = await omar().service(peopleService).details({ role: roles.student, member: student });
  const leave = { enrolment: details.enrolments[0]!.id, student, batch: id, change: 'leave' } as const;
  await omar().service(enrolmentService).changeEnrolment(leave);
  assert.equal(countAccounts(), 0);
  const noon = await findBatch('Noon');
  await omar()
    .service(enrolmentService)
    .enrol({ ...joiningFees, first: '', phone: '', batch: noon.id, classId: '', student });
  assert.equal(countAccounts(), 1);
});

test('the group of a batch that is over leaves the owner’s chat when its last student can’t sign in any more', async () => {
  const groupsOfOwner = async () => (await omar().service(chatService).groups()).groups.map(({ name }) => name);
  const { id } = await findBatch('Noon');
  const endBatch = (ends: number, until: number) =>
    store.run('update batch set ends = ?, until = ? where section = ?', dayFrom(ends), dayFrom(until), id);
  // The batch "Evening" has ended without students.
  assert.deepEqual(await groupsOfOwner(), ['Staff', 'Physics, morning batch', 'Foundation Noon']);
  assert.equal((await findBatch('Noon')).ended, false);
  endBatch(-1, 0);
  assert.ok((await groupsOfOwner()).includes('Foundation Noon'));
  assert.equal((await findBatch('Noon')).ended, true, 'the office sees it where it chooses a batch for a new student');
  const noon = (await omar().service(chatService).groups()).groups.find(({ name }) => name === 'Foundation Noon')!.id;
  const write = () => {
    const none = [''];
    const others = { senders: none, senderNames: none, roles: none, files: none, devices: none, localIds: none };
    const message = { texts: ['Your reports are ready'], groups: [noon], groupName: '', ...others };
    return omar()
      .service(chatService)
      .sendMessages({ ...message, addressees: none, addresseeNames: none });
  };
  await write();
  endBatch(-2, -1);
  assert.ok(!(await groupsOfOwner()).includes('Foundation Noon'));
  // A teacher or a phone that still shows the group learns that nobody would read a message there.
  await assert.rejects(write(), { message: /^This batch has ended/ });
});

test('an SMS reaches the students of a batch, or a whole group, once each', async () => {
  const { id } = await findBatch('Noon');
  const { students } = await omar().service(peopleService).students({ place: id });
  const sentBefore = readOutbox().length;
  const sms = omar().service(messageService);
  await sms.send({ audience: 'place', text: 'No lesson today', to: id, class: '' });
  // The outbox begins with the newest SMS.
  const outbox = readOutbox();
  const newMessages = outbox.slice(0, outbox.length - sentBefore);
  assert.deepEqual(newMessages.map(({ to }) => to).sort(), students.map(({ phone }) => phone).sort());
  const toUnknownBatch = sms.send({ audience: 'place', text: 'x', to: '1', class: '' });
  await assert.rejects(toUnknownBatch, refused(commonCodes.notValid));
  await sms.send({ audience: 'staff', text: 'Meeting at four', ...toNoPlace });
  assert.equal(readOutbox()[0]!.text, 'Meeting at four');
});

test('a questionnaire keeps each question in its place', async () => {
  const service = omar().service(questionnaireService);
  /** An empty form, with a field for each question. */
  const emptyForm = Object.fromEntries(questionIds.map(id => [id, ''])) as Record<(typeof questionIds)[number], string>;
  const asked = { ...emptyForm, q1: 'Is the room warm?', q7: 'Was the test fair?' };
  await service.saveQuestions(asked);
  assert.deepEqual((await service.questions()).questions, [asked]);
  await assert.rejects(service.saveQuestions({ ...emptyForm, q2: 'x'.repeat(101) }), refused(commonCodes.notValid));
  await service.saveQuestions({ ...asked, q1: '' });
  assert.deepEqual((await service.questions()).questions, [{ ...asked, q1: '' }]);
});
