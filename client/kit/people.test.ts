import assert from 'node:assert/strict';
import { test } from 'node:test';
import { plainName } from '../../contract/names.ts';
import { joinPhones, splitName } from './people.ts';

test('a name is split into first and last name, and two phone numbers are joined', () => {
  assert.deepEqual(splitName(' Asha Devi Rao '), { first: 'Asha', last: 'Devi Rao' });
  assert.deepEqual(splitName('Asha'), { first: 'Asha', last: '' });
  assert.equal(joinPhones('9000000001', ''), '9000000001');
  assert.equal(joinPhones('9000000001', '9000000002'), '9000000001,9000000002');
});

test('a name that was copied from a spreadsheet or a chat loses its odd blanks and invisible marks, but no joiner', () => {
  assert.equal(plainName('\u200eAsha\u00a0\u00a0Ra\u00ado\t'), 'Asha Rao');
  assert.equal(plainName('രാജന\u0d4d\u200d'), 'രാജന\u0d4d\u200d');
});
