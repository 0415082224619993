import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { store } from '../store/store.ts';
import { openDemo } from '../testing.ts';
import { reach, sendSms } from './messages.ts';
import { readOutbox } from './outbox.ts';

before(openDemo);
const left = () => store.one<{ n: number }>('select sms_left n from branch where id = 1')!.n;
const track = () => store.one<object>('select text, used, balance from sms where branch = 1 order by id desc limit 1');

test('an SMS goes to each number once, is paid for and stands in the track', () => {
  const before = left();
  const numbers = reach({
    section: store.one<{ id: number }>(
      "select section id from enrolment e join account a on a.id = e.account join person p on p.id = a.person where p.phone = '9000000003' and section is not null",
    )!.id,
  }).map(({ phone }) => phone);
  assert.ok(numbers.includes('9000000003') && numbers.includes('9000000008'));
  assert.equal(sendSms(1, [...numbers, '9000000003', ' '], 'Bring a hat'), undefined);
  assert.deepEqual(
    readOutbox()
      .filter(({ text }) => text === 'Bring a hat')
      .map(({ to }) => to)
      .sort(),
    [...new Set(numbers)].sort(),
  );
  assert.equal(left(), before - new Set(numbers).size);
  assert.deepEqual(track(), { text: 'Bring a hat', used: new Set(numbers).size, balance: left() });
});

test('what the balance does not cover is refused as a whole', () => {
  store.run('update branch set sms_left = 1 where id = 1');
  assert.equal(sendSms(1, ['9000000003', '9000000008'], 'Too many')?.errorCode, 2000);
  assert.equal(sendSms(1, ['9000000003', '9000000003'], 'The last'), undefined);
  assert.equal(sendSms(1, ['9000000003'], 'None left')?.errorCode, 163);
  assert.equal(sendSms(1, [], 'To nobody')?.errorCode, 21);
  assert.deepEqual(
    readOutbox().filter(({ text }) => /Too many|None/.test(text)),
    [],
  );
  assert.deepEqual(track(), { text: 'The last', used: 1, balance: 0 });
});
