import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { decodeReply, encodeRequest } from '../../contract/wire.ts';
import { fillDemo } from '../demo/demo.ts';
import { setClock } from '../domain/clock.ts';
import { readOutbox } from '../domain/outbox.ts';
import { startSession } from '../domain/signin.ts';
import { answerRequest } from '../remoting.ts';
import { store } from '../store/store.ts';
import './index.ts';

console.log = () => {};
const number = '9000000003';
let cookie: string | undefined;

/** Whatever of an answer the tests look at. */
interface Answer {
  code: number;
  ecode: string;
  evcode: string;
  tmp: string;
  account?: { fname: string }[];
  error?: Error;
}
async function call(method: string, ...args: unknown[]) {
  const body = encodeRequest([{ service: 'appLoginService', method, args }], { batchId: 1 });
  const text = await answerRequest(body, 'Login', { session: cookie }, (phone, byOtp) => {
    cookie = startSession(phone, byOtp);
  });
  const [answer] = decodeReply(text, 1).answers;
  return (answer && 'result' in answer ? answer.result : answer) as Answer;
}
async function newOtp() {
  const { ecode } = await call('ecodeTarget', number);
  await call('sendOtp', number, 'p', ecode);
  return /\d{4}/.exec(readOutbox()[0]!.text)![0]!;
}
const wrong = (code: string) => (code === '0000' ? '0001' : '0000');

before(async () => {
  store.open();
  await fillDemo();
});

test('a one-time password works once, for a while, and allows few tries', async () => {
  const first = await newOtp();
  assert.equal((await call('validateOtp', number, wrong(first))).code, 1);
  assert.equal((await call('validateOtp', number, first)).tmp, 'YN');
  assert.equal((await call('validateOtp', number, first)).code, 1);

  const late = await newOtp();
  setClock(Date.now() + 6 * 60_000);
  assert.equal((await call('validateOtp', number, late)).code, 1);
  setClock(Date.now());

  const tried = await newOtp();
  await Promise.all(Array.from({ length: 5 }, () => call('validateOtp', number, wrong(tried))));
  assert.equal((await call('validateOtp', number, tried)).code, 1);
  assert.ok(!JSON.stringify(store.all('select * from one_time_password')).includes(tried));
});

test('nobody gets accounts without having proved the number', async () => {
  cookie = undefined;
  const { evcode } = await call('validateOtp', number, await newOtp());
  const own = cookie;
  assert.deepEqual(
    (await call('refreshUser', evcode, 'u', 'm', 't', '4321')).account?.map(one => one.fname),
    ['Meera', 'Kiran'],
  );

  cookie = undefined;
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', null)).account, undefined);
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', '9999')).code, 3);
  for (let n = 0; n < 5; n++) assert.equal((await call('validatePin', evcode, '0000')).code, 1);
  // Too many tries: the right one does not help either, until a new one-time password.
  assert.equal((await call('validatePin', evcode, '4321')).code, 2);
  await call('validateOtp', number, await newOtp());
  cookie = undefined;
  assert.equal((await call('validatePin', evcode, '4321')).code, 0);
  // A PIN proves the number, but only a fresh password may change the PIN.
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', '1111')).code, 3);

  cookie = startSession('9000000001', true);
  assert.equal((await call('refreshUser', evcode, 'u', 'm', 't', null)).code, 3);
  assert.ok(own);
});

test('a call that makes no sense is refused in words and changes nothing', async () => {
  const messages = await Promise.all([
    call('noSuchMethod'),
    call('validatePin', [['x']], {}),
    call('getTimestamp', 'one', 'too many'),
    call('sendOtp', number, 'p', 'made up'),
  ]);
  for (const answer of messages)
    assert.match(answer.error?.message ?? '', /no method|wrong type|Too many|could not be sent/);
});
