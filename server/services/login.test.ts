import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { decodeReply, encodeRequest } from '../../contract/wire.ts';
import { now, setClock } from '../domain/clock.ts';
import { readOutbox } from '../domain/outbox.ts';
import { sessionByKey, startSession } from '../domain/signin.ts';
import { answerRequest } from '../remoting.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { openDemo, resetClock } from '../testing.ts';

const number = '9000000003';
let cookie: string | undefined;
let asker = { device: 'phone', address: 'home' };

/**
 * The fields of replies that these tests read, under the names that travel. `evcode` is the opaque id of the number.
 */
interface Answer {
  code: number;
  ecode: string;
  evcode: string;
  tmp: string;
  account?: { fname: string }[];
  error?: Error;
}
/**
 * Calls a method as the device in `asker`, with the session in `cookie`. A right password or PIN starts a new session.
 */
async function call(method: string, ...args: unknown[]) {
  const body = encodeRequest([{ service: 'appLoginService', method, args }], { batchId: 1 });
  const text = await answerRequest(body, 'Login', { session: cookie, ...asker }, (phone, byOtp) => {
    cookie = startSession(phone, byOtp);
    return cookie;
  });
  const [answer] = decodeReply(text, 1).answers;
  return (answer && 'result' in answer ? answer.result : answer) as Answer;
}
/** Asks for a one-time password and returns the digits in the newest message. */
async function newOtp(phone = number) {
  const { ecode } = await call('ecodeTarget', phone);
  await call('sendOtp', phone, 'p', ecode);
  return /^\d+/.exec(readOutbox()[0]!.text)![0]!;
}
const wrongCode = (code: string) => (code === '0000' ? '0001' : '0000');

before(openDemo);

test('a one-time password works once, for a while, and allows few tries', async () => {
  const first = await newOtp();
  assert.equal((await call('validateOtp', number, wrongCode(first))).code, 1);
  assert.equal((await call('validateOtp', number, first)).tmp, 'YN');
  // When the reply is lost, the person can enter the code again. It stops working once they have gone on.
  const { evcode } = await call('validateOtp', number, first);
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', null)).code, 0);
  assert.equal((await call('validateOtp', number, first)).code, 1);

  const late = await newOtp();
  setClock(now() + 6 * 60_000);
  assert.equal((await call('validateOtp', number, late)).code, 1);
  resetClock();

  const tried = await newOtp();
  await Promise.all(Array.from({ length: 5 }, () => call('validateOtp', number, wrongCode(tried))));
  assert.equal((await call('validateOtp', number, tried)).code, 2);
  assert.ok(!JSON.stringify(store.all('select * from one_time_password')).includes(`"${tried}"`));
});

test('however often strangers ask for codes, the owner of the number can sign in and gets few messages', async () => {
  const owner = asker;
  const { ecode } = await call('ecodeTarget', number);
  const send = () => call('sendOtp', number, 'p', ecode);
  const messages = () => readOutbox().filter(({ to }) => to === number).length;
  const before = messages();
  const ownersCode = await newOtp();
  for (const address of ['the same Wi-Fi', ...Array.from({ length: 60 }, (_, n) => `botnet ${n}`)]) {
    for (let n = 0; n < 3; n++) {
      asker = { device: `made up ${n}`, address };
      assert.equal((await send()).code, 0);
    }
  }
  assert.equal(messages() - before, 8);
  // The code that was sent for the owner's device works there, and on no other.
  asker = { device: 'other', address: 'third' };
  assert.equal((await call('validateOtp', number, ownersCode)).code, 1);
  asker = owner;
  assert.equal((await call('validateOtp', number, ownersCode)).code, 0);

  // The owner signs in on a new phone, on the same Wi-Fi as the strangers. No new message is sent, but the long code of
  // the last one works, also after many wrong tries by a stranger.
  const [, code] = /^(\d{12}) is/.exec(readOutbox()[0]!.text)!;
  asker = { device: 'script', address: 'the same Wi-Fi' };
  for (let n = 0; n < 200; n++) assert.equal((await call('validateOtp', number, `1000000000${n + 10}`)).code, 1);
  asker = { device: 'new', address: 'the same Wi-Fi' };
  const { digits, before: since } = (await send()) as unknown as { digits: number; before: Date };
  assert.deepEqual([digits, since instanceof Date], [12, true]);
  assert.equal((await call('validateOtp', number, code)).code, 0);
  // When the reply is lost, the code can be entered again, but only on this phone and until the owner goes on.
  const { evcode } = await call('validateOtp', number, code);
  asker = { device: 'script', address: 'the same Wi-Fi' };
  assert.equal((await call('validateOtp', number, code)).code, 1);
  asker = { device: 'new', address: 'the same Wi-Fi' };
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', null)).code, 0);
  assert.equal((await call('validateOtp', number, code)).code, 1);
  // A phone that has proved the number before still gets short codes of its own.
  asker = { ...owner, address: 'abroad' };
  assert.equal((await call('validateOtp', number, await newOtp())).code, 0);
  asker = owner;
});

test('somebody who tries codes of many numbers is stopped, while others on the same network can sign in', async () => {
  const usualAsker = asker;
  const numbers = store
    .all<{ number: string }>('select number from phone where number <> ? limit 23', number)
    .map(one => one.number);
  const neighbour = numbers.pop()!;
  asker = { device: 'script', address: 'one address' };
  const countShortCodes = () => readOutbox().filter(({ text }) => /^\d{4} is/.test(text)).length;
  const countBefore = countShortCodes();
  for (const phone of numbers) {
    const { ecode } = await call('ecodeTarget', phone);
    await call('sendOtp', phone, 'p', ecode);
    await Promise.all(['1', '2', '3', '4', '5'].map(code => call('validateOtp', phone, `x${code}`)));
  }
  // With five tries for each number, the limit of 100 wrong tries is reached after 20 numbers. From then on only long
  // codes are sent, which nobody can guess.
  assert.equal(countShortCodes() - countBefore, 20);
  // Somebody else on the same network signs in on a new phone.
  asker = { device: 'new phone', address: 'one address' };
  assert.equal((await call('validateOtp', neighbour, await newOtp(neighbour))).code, 0);
  asker = usualAsker;
});

test('nobody gets accounts without having proved the number', async () => {
  cookie = undefined;
  const { evcode } = await call('validateOtp', number, await newOtp());
  const ownSession = cookie;
  const lostPhoneSession = startSession(number, false);
  assert.deepEqual(
    (await call('refreshUser', evcode, 'u', 'm', 't', '4321')).account?.map(one => one.fname),
    ['Meera', 'Kiran'],
  );
  // A new PIN signs out all other phones, such as a lost one.
  assert.deepEqual(
    [lostPhoneSession, ownSession].map(key => !!sessionByKey(key)),
    [false, true],
  );

  cookie = undefined;
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', null)).account, undefined);
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', '9999')).code, 3);
  for (let n = 0; n < 5; n++) assert.equal((await call('validatePin', evcode, '0000')).code, 1);
  // After too many tries the right PIN is refused too, until a new one-time password was entered.
  assert.equal((await call('validatePin', evcode, '4321')).code, 2);
  await call('validateOtp', number, await newOtp());
  cookie = undefined;
  assert.equal((await call('validatePin', evcode, '4321')).code, 0);
  // People who have signed in with the PIN can't change it. That needs a new one-time password.
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', '1111')).code, 3);

  // The id of one number doesn't open its accounts in the session of another number.
  cookie = startSession('9000000001', true);
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', null)).code, 3);
});

test('somebody who sets a PIN again and again is stopped, and others can sign in meanwhile', async () => {
  const { evcode } = await call('validateOtp', '9000000006', await newOtp('9000000006'));
  const flood = Promise.all(Array.from({ length: 30 }, () => call('refreshUser', evcode, 'u', 'm', 't', '4321')));
  let isOver = false;
  void flood.then(() => {
    isOver = true;
  });
  const floodingSession = cookie;
  cookie = undefined;
  const code = await newOtp('9000000008');
  assert.equal((await call('validateOtp', '9000000008', code)).code, 0);
  assert.equal(isOver, false);
  cookie = floodingSession;
  const codes = (await flood).map(reply => reply.code);
  assert.equal(codes.filter(reply => reply === 0).length, 10);
  assert.equal(codes.filter(reply => reply === 2).length, 20);
});

test('a call that makes no sense is refused in words and changes nothing', async () => {
  const messages = await Promise.all([
    call('noSuchMethod'),
    call('validatePin', [['x']], {}),
    call('getTimestamp', 'one', 'too many'),
  ]);
  for (const answer of messages) assert.match(answer.error?.message ?? '', /no method|wrong type|Too many/);
  assert.equal((await call('sendOtp', number, 'p', 'made up')).code, 5);
});

test('the trial number has the same password for everybody, and nobody can set a PIN for it', async () => {
  const trial = '9000000008';
  settings.deployment.trial = { number: trial, code: '4321' };
  const sent = readOutbox().length;
  const { ecode } = await call('ecodeTarget', trial);
  await call('sendOtp', trial, 'p', ecode);
  assert.equal(readOutbox().length, sent);
  assert.equal((await call('validateOtp', trial, '4322')).code, 1);
  const { evcode } = await call('validateOtp', trial, '4321');
  const ownSession = cookie;
  const otherSession = startSession(trial, true);
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', '9999')).code, 0);
  assert.equal((await call('validatePin', evcode, '9999')).code, 1);
  for (const key of [ownSession, otherSession]) assert.ok(sessionByKey(key));
  settings.deployment.trial = null;
  assert.equal((await call('validateOtp', trial, '4321')).code, 1);
});
