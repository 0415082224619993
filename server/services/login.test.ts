import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { connect } from '../../client/remote/client.ts';
import type { Remote } from '../../client/remote/remote.ts';
import { appLoginService, loginCode } from '../../contract/services/login.ts';
import { decodeReply, encodeRequest } from '../../contract/wire.ts';
import { now, setClock } from '../domain/clock.ts';
import { readOutbox } from '../domain/outbox.ts';
import { sessionByKey, startSession } from '../domain/signin.ts';
import { answerRequest } from '../remoting.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { demoPhones, openDemo, resetClock } from '../testing.ts';

const meerasNumber = demoPhones.meera;
let cookie: string | undefined;
let asker = { device: 'phone', address: 'home' };

/**
 * Calls a method as the device in `asker`, with the session in `cookie`. A right password or PIN starts a new session.
 */
async function call(method: string, ...args: unknown[]) {
  const body = encodeRequest([{ service: appLoginService.name, method, args }], { batchId: 1 });
  const text = await answerRequest(body, 'Login', { session: cookie, ...asker }, (phone, how) => {
    cookie = startSession(phone, how);
    return cookie;
  });
  const [answer] = decodeReply(text, 1).answers;
  if (answer && 'result' in answer) return answer.result;
  throw new Error(answer?.error.message);
}
const remote = {
  call: (_path: string, _service: string, method: string, args: unknown[]) => call(method, ...args),
} as unknown as Remote;
const accounts = connect(appLoginService, remote);

async function sendOtp(phone = meerasNumber) {
  const { ownId } = await accounts.otpTargets({ phone });
  // Phones send the kind "p", which the server ignores.
  return accounts.sendOtp({ phone, kind: 'p', target: ownId });
}
/** Asks for a one-time password and returns the digits in the newest message. */
async function newOtp(phone = meerasNumber) {
  await sendOtp(phone);
  return /^\d+/.exec(readOutbox()[0]!.text)![0]!;
}
const enterOtp = (otp: string, phone = meerasNumber) => accounts.checkOtp({ phone, otp });
const enterPin = (numberKey: string | null, pin: string) => accounts.checkPin({ numberKey, pin });
/** Gets the people and accounts of a number that was proved in this session, and sets a new PIN if there is one. */
const signIn = (numberKey: string | null, newPin: string | null = null) =>
  accounts.signIn({ numberKey, pin: newPin, uuid: '', model: '', token: '' });
/**
 * Signs in on a phone that has no session yet, and then goes back to the session of this phone. Calls that have begun
 * before are not affected, because they have read `cookie` already.
 */
async function signInElsewhere(phone: string) {
  const sessionHere = cookie;
  cookie = undefined;
  const reply = await enterOtp(await newOtp(phone), phone);
  cookie = sessionHere;
  return reply;
}
const wrongCode = (code: string) => (code === '0000' ? '0001' : '0000');

before(openDemo);

test('a one-time password works once, for a while, and allows few tries', async () => {
  const first = await newOtp();
  assert.equal((await enterOtp(wrongCode(first))).code, loginCode.wrong);
  assert.equal((await enterOtp(first)).next, 'pin');
  // When the reply is lost, the person can enter the code again. It stops working once they have gone on.
  const { numberKey } = await enterOtp(first);
  assert.equal((await signIn(numberKey)).code, loginCode.ok);
  assert.equal((await enterOtp(first)).code, loginCode.wrong);

  // A one-time password is valid for five minutes.
  const late = await newOtp();
  setClock(now() + 6 * 60_000);
  assert.equal((await enterOtp(late)).code, loginCode.wrong);
  resetClock();

  // After five wrong tries the right password is refused too.
  const tried = await newOtp();
  await Promise.all(Array.from({ length: 5 }, () => enterOtp(wrongCode(tried))));
  assert.equal((await enterOtp(tried)).code, loginCode.tooManyTries);
  // The database doesn't contain the password itself.
  assert.ok(!JSON.stringify(store.all('select * from one_time_password')).includes(`"${tried}"`));
});

test('however often strangers ask for codes, the owner of the number can sign in and gets few messages', async () => {
  const owner = asker;
  const countMessages = () => readOutbox().filter(({ to }) => to === meerasNumber).length;
  const countBefore = countMessages();
  const ownersCode = await newOtp();
  for (const address of ['the same Wi-Fi', ...Array.from({ length: 60 }, (_, n) => `botnet ${n}`)]) {
    for (let n = 0; n < 3; n++) {
      asker = { device: `made up ${n}`, address };
      assert.equal((await sendOtp()).code, loginCode.ok);
    }
  }
  // The number got the owner's code, six codes of four digits for the strangers, and then one of twelve digits. While
  // that one is valid, no other is sent.
  assert.equal(countMessages() - countBefore, 8);
  // The code that was sent for the owner's device works there, and on no other.
  asker = { device: 'other', address: 'third' };
  assert.equal((await enterOtp(ownersCode)).code, loginCode.wrong);
  asker = owner;
  assert.equal((await enterOtp(ownersCode)).code, loginCode.ok);

  // The owner signs in on a new phone, on the same Wi-Fi as the strangers. No new message is sent, but the long code in
  // the last message works, even after a stranger has tried many wrong ones.
  const [, longCode = ''] = /^(\d{12}) is/.exec(readOutbox()[0]!.text)!;
  asker = { device: 'script', address: 'the same Wi-Fi' };
  for (let n = 0; n < 200; n++) assert.equal((await enterOtp(`100000000${n + 100}`)).code, loginCode.wrong);
  asker = { device: 'new', address: 'the same Wi-Fi' };
  const { digits, earlierMessage } = await sendOtp();
  assert.equal(digits, 12);
  // The new phone tells the owner when the last message was sent.
  assert.ok(earlierMessage instanceof Date);
  assert.equal((await enterOtp(longCode)).code, loginCode.ok);
  // When the reply is lost, the code can be entered again, but only on this phone and until the owner goes on.
  const { numberKey } = await enterOtp(longCode);
  asker = { device: 'script', address: 'the same Wi-Fi' };
  assert.equal((await enterOtp(longCode)).code, loginCode.wrong);
  asker = { device: 'new', address: 'the same Wi-Fi' };
  assert.equal((await signIn(numberKey)).code, loginCode.ok);
  assert.equal((await enterOtp(longCode)).code, loginCode.wrong);
  // A phone that has proved the number before still gets short codes of its own.
  asker = { ...owner, address: 'abroad' };
  assert.equal((await enterOtp(await newOtp())).code, loginCode.ok);
  asker = owner;
});

test('somebody who tries codes of many numbers is stopped, while others on the same network can sign in', async () => {
  const usualAsker = asker;
  // The last of these numbers is the neighbour's, and codes are tried for the 22 others.
  const numbers = store
    .all<{ number: string }>('select number from phone where number <> ? limit 23', meerasNumber)
    .map(one => one.number);
  const neighbour = numbers.pop()!;
  asker = { device: 'script', address: 'one address' };
  const wrongCodes = ['x1', 'x2', 'x3', 'x4', 'x5'];
  const countShortCodes = () => readOutbox().filter(({ text }) => /^\d{4} is/.test(text)).length;
  const countBefore = countShortCodes();
  for (const phone of numbers) {
    await sendOtp(phone);
    await Promise.all(wrongCodes.map(code => enterOtp(code, phone)));
  }
  // With five tries for each number, the limit of 100 wrong tries is reached after 20 numbers. From then on only long
  // codes are sent, which nobody can guess.
  assert.equal(countShortCodes() - countBefore, 20);
  // Somebody else on the same network signs in on a new phone.
  asker = { device: 'new phone', address: 'one address' };
  assert.equal((await enterOtp(await newOtp(neighbour), neighbour)).code, loginCode.ok);
  asker = usualAsker;
});

test('nobody gets accounts without having proved the number', async () => {
  cookie = undefined;
  const { numberKey } = await enterOtp(await newOtp());
  const ownSession = cookie;
  const lostPhoneSession = startSession(meerasNumber, { byOtp: false });
  assert.deepEqual(
    (await signIn(numberKey, '4321')).accounts?.map(({ firstName }) => firstName),
    ['Meera', 'Kiran'],
  );
  // A new PIN signs out all other phones, such as a lost one.
  assert.deepEqual(
    [lostPhoneSession, ownSession].map(session => !!sessionByKey(session)),
    [false, true],
  );

  // The key of the number is not enough: without a session it opens no accounts and sets no PIN.
  cookie = undefined;
  assert.equal((await signIn(numberKey)).accounts, undefined);
  assert.equal((await signIn(numberKey, '9999')).code, loginCode.notSignedIn);
  for (let n = 0; n < 5; n++) assert.equal((await enterPin(numberKey, '0000')).code, loginCode.wrong);
  // After too many tries the right PIN is refused too, until a new one-time password was entered.
  assert.equal((await enterPin(numberKey, '4321')).code, loginCode.tooManyTries);
  await enterOtp(await newOtp());
  cookie = undefined;
  assert.equal((await enterPin(numberKey, '4321')).code, loginCode.ok);
  // People who have signed in with the PIN can't change it. That needs a new one-time password.
  assert.equal((await signIn(numberKey, '1111')).code, loginCode.notSignedIn);

  // The key of one number doesn't open its accounts in the session of another number.
  cookie = startSession(demoPhones.asha, { byOtp: true });
  assert.equal((await signIn(numberKey)).code, loginCode.notSignedIn);
});

test('somebody who sets a PIN again and again is stopped, and others can sign in meanwhile', async () => {
  const { numberKey } = await enterOtp(await newOtp(demoPhones.tara), demoPhones.tara);
  const flood = Promise.all(Array.from({ length: 30 }, () => signIn(numberKey, '4321')));
  let isFloodOver = false;
  void flood.then(() => {
    isFloodOver = true;
  });
  // Nina doesn't have to wait until all 30 calls are answered.
  assert.equal((await signInElsewhere(demoPhones.nina)).code, loginCode.ok);
  assert.equal(isFloodOver, false);
  const replyCodes = (await flood).map(reply => reply.code);
  // Within an hour, a PIN can be set ten times.
  assert.equal(replyCodes.filter(code => code === loginCode.ok).length, 10);
  assert.equal(replyCodes.filter(code => code === loginCode.tooManyTries).length, 20);
});

test('a call that makes no sense is refused in words and changes nothing', async () => {
  await assert.rejects(call('noSuchMethod'), /no method/);
  // Both arguments have to be texts.
  await assert.rejects(call('validatePin', [['x']], {}), /wrong type/);
  await assert.rejects(call('getTimestamp', 'one', 'too many'), /Too many/);
  assert.equal((await accounts.sendOtp({ phone: meerasNumber, kind: 'p', target: 'made up' })).code, loginCode.notSent);
});

test('the trial number has the same password for everybody, and nobody can set a PIN for it', async () => {
  const trial = demoPhones.nina;
  settings.deployment.trial = { number: trial, code: '4321' };
  const sent = readOutbox().length;
  await sendOtp(trial);
  assert.equal(readOutbox().length, sent);
  assert.equal((await enterOtp('4322', trial)).code, loginCode.wrong);
  const { numberKey } = await enterOtp('4321', trial);
  const ownSession = cookie;
  const otherSession = startSession(trial, { byOtp: true });
  // The app may send a new PIN. The server then opens the accounts, but doesn't store the PIN.
  assert.equal((await signIn(numberKey, '9999')).code, loginCode.ok);
  assert.equal((await enterPin(numberKey, '9999')).code, loginCode.wrong);
  // A new PIN would have signed out all other phones.
  for (const session of [ownSession, otherSession]) assert.ok(sessionByKey(session));
  settings.deployment.trial = null;
  assert.equal((await enterOtp('4321', trial)).code, loginCode.wrong);
});
