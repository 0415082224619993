import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { Period } from './period.ts';

// The kit looks for the shell in the window around the page. In this test there is none.
Object.assign(globalThis, { window: { parent: {}, addEventListener() {} } });
const { dayOf, lastMonths, monthOf, shiftPeriod, periodText } = await import('./period.ts');

test('the arrows of a period lead to the next and previous day or month', () => {
  const cases: [period: Period, name: string, lastDay: string][] = [
    [shiftPeriod(monthOf('2018-04-17'), 1), 'May 2018', '2018-05-31'],
    [shiftPeriod(monthOf('2020-01-31'), 1), 'Feb 2020', '2020-02-29'],
    [shiftPeriod(monthOf('2019-03-01'), -1), 'Feb 2019', '2019-02-28'],
    [shiftPeriod(monthOf('2020-01-01'), -1), 'Dec 2019', '2019-12-31'],
    [shiftPeriod(dayOf('2018-04-30'), 1), '01 May 2018', '2018-05-01'],
  ];
  for (const [period, name, lastDay] of cases) assert.deepEqual([periodText(period), period.to], [name, lastDay]);
});

test('people can choose one of the last twelve months', () => {
  assert.equal(new Set(lastMonths().map(({ from }) => from)).size, 12);
});
