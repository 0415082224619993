import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { activityCodes } from '../../contract/codes.ts';
import { roles } from '../../contract/records.ts';
import { communityService } from '../../contract/services/community.ts';
import { peopleService, unprovedNumber } from '../../contract/services/people.ts';
import { portalSignIn } from '../../contract/services/portal.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, demoPhones, openDemo, resetClock } from '../testing.ts';
import { dayLength, now, setClock } from './clock.ts';
import { checkOtp, otpTargets, sendOtp } from './codes.ts';
import { contactsOfAccounts } from './messages.ts';
import { readOutbox } from './outbox.ts';
import { keepPerson } from './persons.ts';
import { isValidLink, proveAddress } from './recovery.ts';
import { checkPin, sessionByKey, setPin } from './signin.ts';

before(openDemo);

/** The mobile number of Maya, a student. */
const maya = demoPhones.maya;
const address = 'maya@example.org';
/** The contacts of a person, and whether the app asks them to confirm a mail address. */
const contacts = async (who: ActingPerson) => (await who.service(communityService).ownDetails()).people[0]!;
const isAskedForMail = async (who: ActingPerson) => (await contacts(who)).confirm;
/** The person answers with this address, to which the link is then sent. */
const enterMail = (who: ActingPerson, email: string) =>
  who.service(communityService).changeOwnMail({ email, alternate: '', person: '' });
const newestMessage = (to: string) => readOutbox().find(message => message.to === to)?.text ?? '';
/** The key in the newest link that was sent to an address. */
const linkKey = (to: string) => /\/confirm\/(\S+)/.exec(newestMessage(to))![1]!;
/** Who asks for a one-time password: somebody on a device that the server doesn't know yet. */
const asker = { device: 'a new phone', address: 'elsewhere' };
const accountId = (who: ActingPerson) => Number(who.account.member);
/** The address to which notices for a person are mailed. */
const mailOf = (who: ActingPerson) => contactsOfAccounts([accountId(who)])[0]!.mail;

test('a mail address gets notices and passwords after its owner has opened the link and entered the number', async () => {
  const child = actAs(maya);
  assert.ok(await isAskedForMail(child));
  await enterMail(child, address);
  // As long as the address is not proved it gets nothing, and the app doesn't ask again.
  assert.equal(otpTargets(maya).mail, null);
  assert.equal(mailOf(child), null);
  assert.equal(await isAskedForMail(child), false);

  const key = linkKey(address);
  // Opening the link alone proves nothing, and neither does entering the number of somebody else.
  assert.ok(isValidLink(key));
  assert.equal(proveAddress(key, demoPhones.meera), false);
  assert.equal(otpTargets(maya).mail, null);
  // Maya's number, in a form that people may type.
  assert.equal(proveAddress(key, '+91 90000 00061'), true);
  assert.equal(proveAddress(key, maya), false, 'a link works once');
  assert.match(newestMessage(maya), /can go to m\*ya@example\.org/);
  assert.equal(mailOf(child), address);
  assert.equal(await isAskedForMail(child), false);

  assert.equal((await sendOtp(maya, otpTargets(maya).mailId!, asker)).outcome, 'sent');
  assert.match(newestMessage(address), /^\d{4} is your/);
  // The portal also sends a forgotten password to this address, with the user id.
  await child.service(portalSignIn).sendPassword({ contact: 'MAYA@example.org', name: 'Maya Joshi' });
  assert.match(newestMessage(address), new RegExp(`Your user id: ${child.account.member} `));

  // When the office enters another address, the old one counts no more, and the new one has to be proved.
  store.run("update details set mail = 'other@example.org' where account = ?", accountId(child));
  assert.equal(otpTargets(maya).mail, null);
  assert.ok(await isAskedForMail(child));
});

test('staff and parents who work at a school are not asked to confirm an address that a colleague has entered', async () => {
  const isha = actAs(demoPhones.isha);
  store.addWithoutId('details', { account: accountId(isha), mail: 'clerk@example.org' });
  const person = await contacts(isha);
  assert.deepEqual([person.confirm, person.email], [true, null], 'she is asked for an address, but gets no suggestion');
  // The address in a child's record is suggested only until the parent has an account as staff, here in another branch.
  const child = actAs(demoPhones.nina);
  store.run("update details set mail = 'clerk@example.org' where account = ?", accountId(child));
  const suggested = async () => (await contacts(child)).email;
  assert.equal(await suggested(), 'clerk@example.org');
  const otherBranch = Number(actAs(demoPhones.leela).account.branch);
  const staffAccount = store.insert(
    `insert into account(person, branch, role, since) select person, ?, '${roles.staff}', 0 from account where id = ?`,
    otherBranch,
    accountId(child),
  );
  assert.equal(await suggested(), null);
  store.run('delete from account where id = ?', staffAccount);
});

test('a link stops working after five wrong numbers, after three days, and when the next link is sent', async () => {
  const child = actAs(maya);
  await enterMail(child, address);
  const first = linkKey(address);
  for (let n = 0; n < 5; n++) assert.equal(proveAddress(first, demoPhones.meera), false);
  assert.equal(proveAddress(first, maya), false);
  await enterMail(child, address);
  const second = linkKey(address);
  await enterMail(child, 'typed@example.org');
  assert.equal(isValidLink(second), false);
  setClock(now() + 4 * dayLength);
  assert.equal(isValidLink(linkKey('typed@example.org')), false);
  assert.ok(await isAskedForMail(child));
  resetClock();
});

test('a family without a mail address is asked once, and again when the office has entered one', async () => {
  const child = actAs(maya);
  const brother = store.add('account', {
    person: keepPerson({ first: 'Arun', last: 'Joshi', phone: maya }),
    branch: Number(child.account.branch),
    role: roles.student,
    since: 0,
  });
  const asBrother = () => actAs(maya, ({ id }) => id === String(brother));
  await enterMail(child, '');
  assert.equal(await isAskedForMail(child), false, 'she said that she has no address');
  assert.equal(await isAskedForMail(asBrother()), false, 'his sister has answered for the family');
  store.addWithoutId('details', { account: brother, mail: 'other@example.org' });
  assert.ok(await isAskedForMail(asBrother()), 'the office has entered an address');
});

test('a proved address gets no passwords any more once the accounts of its owner are closed', () => {
  const phone = demoPhones.meera;
  assert.ok(otpTargets(phone).mail, 'the demo has a proved address for her');
  store.run('update account set active = 0 where person in (select id from person where phone = ?)', phone);
  assert.equal(otpTargets(phone).mail, null);
  store.run('update account set active = 1 where person in (select id from person where phone = ?)', phone);
});

test('a link proves nothing for a number that the account got after the link was sent', async () => {
  const office = actAs(demoPhones.asha);
  const student = actAs(maya);
  const victim = demoPhones.omar;
  await enterMail(student, 'thief@example.org');
  // Before Maya opens the link, the office enters another number for her account. The server saves only the field that
  // `changed` names: "phone" is the first number in `phones`.
  const details = {
    first: 'Maya',
    last: 'Joshi',
    phones: victim,
    mail: '',
    mother: '',
    father: '',
    address: '',
    role: roles.student,
  };
  await office.service(peopleService).changeDetails({ ...details, member: student.account.member, changed: 'phone' });
  assert.equal(proveAddress(linkKey('thief@example.org'), victim), false);
  assert.equal(otpTargets(victim).mail, null);
  const newOwner = actAs(victim, ({ member }) => member === student.account.member);
  assert.equal((await contacts(newOwner)).email, null, 'the app does not suggest the address to the new owner');
});

test('a second phone number gets passwords after its owner has entered the code that was sent there', async () => {
  const nina = actAs(demoPhones.nina);
  const secondNumber = '9111100000';
  const people = nina.service(peopleService);
  store.run('update details set other = ? where account = ?', secondNumber, accountId(nina));
  const unproved = async () => (await people.profile()).people[0]!.unproved;
  assert.equal(await unproved(), true);
  // The first call, without a code, sends one.
  await assert.rejects(people.proveOther({}), { code: unprovedNumber });
  const [code = ''] = /^\d{6}/.exec(newestMessage(secondNumber))!;
  const wrongCode = code === '000000' ? '111111' : '000000';
  await assert.rejects(people.proveOther({ code: wrongCode }), { code: activityCodes.wrongOtp });
  assert.equal(otpTargets(demoPhones.nina).phone, null);
  // The office enters another second number in the meantime. The code that was sent to the old one then proves nothing.
  store.run("update details set other = '9111100001' where account = ?", accountId(nina));
  await assert.rejects(people.proveOther({ code }), { code: activityCodes.wrongOtp });
  store.run('update details set other = ? where account = ?', secondNumber, accountId(nina));
  await people.proveOther({ code });
  assert.equal(otpTargets(demoPhones.nina).phone, '9*******00');
  assert.equal(await unproved(), null);
  // Her brother signs in with the second number from now on, which is still the family's.
  keepPerson({ first: 'Tim', last: 'Paul', phone: secondNumber });
  assert.equal(otpTargets(demoPhones.nina).phone, '9*******00');
});

test('who gets a number that was given up gets neither passwords of others nor the address of the owner before', async () => {
  const lena = actAs(demoPhones.lena);
  await enterMail(lena, 'lena@example.org');
  const otherNumber = demoPhones.nina;
  store.run('update details set other = ? where account = ?', demoPhones.lena, accountId(actAs(otherNumber)));
  store.addWithoutId('proof', { phone: otherNumber, address: demoPhones.lena, since: now() });
  assert.equal(otpTargets(otherNumber).phone, '9*******10');

  // Lena still tries to sign in while the office gives her number to its new owner.
  await setPin(sessionByKey(lena.sender.session)!, '1234');
  await sendOtp(demoPhones.lena, otpTargets(demoPhones.lena).ownId, asker);
  const otp = newestMessage(demoPhones.lena).slice(0, 4);
  const pinOutcome = checkPin(demoPhones.lena, '1234');
  store.run('update account set active = 0 where id = ?', accountId(lena));
  const person = keepPerson({ first: 'Noor', last: 'Khan', phone: demoPhones.lena });
  store.add('account', { person, branch: Number(lena.account.branch), role: roles.student, since: now() });
  assert.equal(otpTargets(otherNumber).phone, null);
  const { email, confirm } = await contacts(actAs(demoPhones.lena));
  assert.deepEqual([email, confirm], [null, true]);
  assert.equal(await pinOutcome, 'wrong');
  assert.equal(await checkOtp(demoPhones.lena, otp, asker), 'wrong');
});
