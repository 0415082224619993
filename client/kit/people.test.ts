import assert from 'node:assert/strict';
import { test } from 'node:test';
import { joinPhones, splitName } from './people.ts';

test('a name is split into first and last name, and two phone numbers are joined', () => {
  assert.deepEqual(splitName(' Asha Devi Rao '), { first: 'Asha', last: 'Devi Rao' });
  assert.deepEqual(splitName('Asha'), { first: 'Asha', last: '' });
  assert.equal(joinPhones('9000000001', ''), '9000000001');
  assert.equal(joinPhones('9000000001', '9000000002'), '9000000001,9000000002');
});
