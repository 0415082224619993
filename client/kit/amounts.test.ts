import assert from 'node:assert/strict';
import { test } from 'node:test';
import { shortAmount } from './amounts.ts';

test('large amounts are shown in thousands (K), lakhs (L) or crores (Cr), rounded to two decimals', () => {
  for (const [value, shown] of [
    ['999', '999'],
    ['1000', '1 K'],
    // 99.999 K, rounded.
    ['99999', '100 K'],
    ['100000', '1 L'],
    ['1234567', '12.35 L'],
    ['10000000', '1 Cr'],
  ] as const)
    assert.equal(shortAmount(value), shown);
});
