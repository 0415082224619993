import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { peopleService, unprovedNumber } from '../../contract/services/people.ts';
import { portalSignIn } from '../../contract/services/portal.ts';
import { timelineService } from '../../contract/services/timelines.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, openDemo, resetClock } from '../testing.ts';
import { now, setClock } from './clock.ts';
import { otpTargets, sendOtp } from './codes.ts';
import { contactsOfAccounts } from './messages.ts';
import { readOutbox } from './outbox.ts';
import { followLink, isValidLink } from './recovery.ts';

before(openDemo);

const maya = '9000000061';
const address = 'maya@example.org';
const own = (who: ActingPerson) => who.service(timelineService);
const isAsked = async (who: ActingPerson) => (await own(who).contacts()).people[0]!.confirm;
const give = (who: ActingPerson, email: string) => own(who).changeOwnMail({ email, alternate: '', person: '' });
const newest = (to: string) => readOutbox().find(message => message.to === to)?.text ?? '';
const linkTo = (to: string) => /\/confirm\/(\S+)/.exec(newest(to))![1]!;
const asker = { device: 'a new phone', address: 'elsewhere' };
const account = (who: ActingPerson) => Number(who.account.member);
const mailOf = (who: ActingPerson) => contactsOfAccounts([account(who)])[0]!.mail;

test('an address takes notices and passwords once its link was followed by whoever knows the number', async () => {
  const child = actAs(maya);
  assert.ok(await isAsked(child));
  await give(child, address);
  // Nothing opens by what was only written, and nobody is asked twice.
  assert.equal(otpTargets(maya).mail, null);
  assert.equal(mailOf(child), null);
  assert.equal(await isAsked(child), false);

  const key = linkTo(address);
  // Programs that look into mail open its links, and a mistyped address is a stranger's.
  assert.ok(isValidLink(key));
  assert.equal(followLink(key, '9000000003'), false);
  assert.equal(otpTargets(maya).mail, null);
  assert.equal(followLink(key, '+91 90000 00061'), true);
  assert.equal(followLink(key, maya), false, 'it works once');
  assert.match(newest(maya), /can go to m\*ya@example\.org/);
  assert.equal(mailOf(child), address);
  assert.equal(await isAsked(child), false);

  assert.equal((await sendOtp(maya, otpTargets(maya).mailId!, asker)).outcome, 'sent');
  assert.match(newest(address), /^\d{4} is your/);
  // The portal sends a forgotten password there too, with the user id.
  await child.service(portalSignIn).sendPassword({ contact: 'MAYA@example.org', name: 'Maya Joshi' });
  assert.match(newest(address), new RegExp(`Your user id: ${child.account.member} `));

  // The office can take it back.
  store.run("update details set mail = 'other@example.org' where account = ?", account(child));
  assert.equal(otpTargets(maya).mail, null);
  assert.ok(await isAsked(child));
});

test('nobody is led to confirm an address that a colleague has written down', async () => {
  const isha = actAs('9000000011');
  store.addWithoutId('details', { account: account(isha), mail: 'clerk@example.org' });
  const [person] = (await own(isha).contacts()).people;
  assert.deepEqual([person!.confirm, person!.email], [true, null]);
  // Nor is a parent who works elsewhere, by the record of the child.
  const child = actAs('9000000008');
  store.run("update details set mail = 'clerk@example.org' where account = ?", account(child));
  const shown = async () => (await own(child).contacts()).people[0]!.email;
  assert.equal(await shown(), 'clerk@example.org');
  const work = store.insert(
    "insert into account(person, branch, role, since) select person, 5, 'E', 0 from account where id = ?",
    account(child),
  );
  assert.equal(await shown(), null);
  store.run('delete from account where id = ?', work);
});

test('a link ends after some wrong numbers, after three days, and with the next one', async () => {
  const child = actAs(maya);
  await give(child, address);
  const first = linkTo(address);
  for (let n = 0; n < 5; n++) assert.equal(followLink(first, '9000000003'), false);
  assert.equal(followLink(first, maya), false);
  await give(child, address);
  const second = linkTo(address);
  await give(child, 'typed@example.org');
  assert.equal(isValidLink(second), false);
  setClock(now() + 4 * 24 * 3_600_000);
  assert.equal(isValidLink(linkTo('typed@example.org')), false);
  assert.ok(await isAsked(child));
  resetClock();
  const brother = store.insert(
    "insert into account(person, branch, role, since) select person, branch, 'S', 0 from account where id = ?",
    account(child),
  );
  const asBrother = () => actAs(maya, ({ id }) => id === String(brother));
  await give(child, '');
  assert.equal(await isAsked(child), false, 'there is none');
  assert.equal(await isAsked(asBrother()), false, 'a family is asked once');
  store.addWithoutId('details', { account: brother, mail: 'other@example.org' });
  assert.ok(await isAsked(asBrother()), 'the office knows of one');
});

test('a number that somebody else gets is not opened by what its last owner had proved', () => {
  const phone = '9000000003';
  assert.ok(otpTargets(phone).mail);
  store.run('update account set active = 0 where person in (select id from person where phone = ?)', phone);
  assert.equal(otpTargets(phone).mail, null);
  store.run('update account set active = 1 where person in (select id from person where phone = ?)', phone);
});

test('a link that somebody asked for opens no number that the account gets afterwards', async () => {
  const office = actAs('9000000001');
  const pupil = actAs('9000000061');
  const victim = '9000000009';
  await give(pupil, 'thief@example.org');
  const sent = {
    first: 'Maya',
    last: 'Joshi',
    phones: victim,
    mail: '',
    mother: '',
    father: '',
    address: '',
    role: 'S',
  };
  await office.service(peopleService).changeDetails({ ...sent, member: pupil.account.member, changed: 'phone' });
  assert.equal(followLink(linkTo('thief@example.org'), victim), false);
  assert.equal(otpTargets(victim).mail, null);
  const next = actAs(victim, ({ member }) => member === pupil.account.member);
  assert.equal((await own(next).contacts()).people[0]!.email, null, 'nor is its owner led to confirm that address');
});

test('a second number takes passwords once its owner has read one there', async () => {
  const nina = actAs('9000000008');
  const other = '9111100000';
  const people = nina.service(peopleService);
  store.run('update details set other = ? where account = ?', other, account(nina));
  const unproved = async () => (await people.profile()).people[0]!.unproved;
  assert.equal(await unproved(), true);
  await assert.rejects(people.proveOther({}), { code: unprovedNumber });
  const [code = ''] = /^\d{6}/.exec(newest(other))!;
  await assert.rejects(people.proveOther({ code: code === '000000' ? '1' : '000000' }), { code: 29 });
  assert.equal(otpTargets('9000000008').phone, null);
  // Meanwhile the office has written another number: the password was for the first.
  store.run("update details set other = '9111100001' where account = ?", account(nina));
  await assert.rejects(people.proveOther({ code }), { code: 29 });
  store.run('update details set other = ? where account = ?', other, account(nina));
  await people.proveOther({ code });
  assert.equal(otpTargets('9000000008').phone, '9*******00');
  assert.equal(await unproved(), null);
});
