import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type FeeLine, withPreviousBalance } from './fee-lines.ts';

test('a line with the previous balance makes the fees add up to what is owed', () => {
  // Together these lines are 900.50.
  const lines: FeeLine[] = [
    { name: 'Bus', day: '2026-04-01', amount: '1000.50', type: 'debit' },
    { name: 'Discount', day: '2026-04-02', amount: '100', type: 'credit' },
  ];
  const linesFor = (owed: string) =>
    withPreviousBalance(lines, owed).map(({ name, amount, type }) => [name, amount, type].join());
  assert.deepEqual(linesFor('900.50'), ['Bus,1000.50,debit', 'Discount,100,credit']);
  assert.equal(linesFor('650.50')[0], 'Previous Balance,250,credit');
  assert.equal(linesFor('1000.50')[0], 'Previous Balance,100,debit');
  assert.deepEqual(withPreviousBalance([], '0'), []);
});
