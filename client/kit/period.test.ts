import assert from 'node:assert/strict';
import { test } from 'node:test';

Object.assign(globalThis, { window: { parent: {}, addEventListener() {} } });
const { dateText } = await import('./dates.ts');
const { dayOf, lastMonths, monthOf, shiftPeriod, periodText } = await import('./period.ts');
const { joinPhones, splitName, splitPhones } = await import('./people.ts');

test('the arrows of a period lead to the next and previous day or month', () => {
  const cases = [
    [shiftPeriod(monthOf('2018-04-17'), 1), 'May 2018', '2018-05-31'],
    [shiftPeriod(monthOf('2020-01-31'), 1), 'Feb 2020', '2020-02-29'],
    [shiftPeriod(monthOf('2019-03-01'), -1), 'Feb 2019', '2019-02-28'],
    [shiftPeriod(monthOf('2020-01-01'), -1), 'Dec 2019', '2019-12-31'],
    [shiftPeriod(dayOf('2018-04-30'), 1), '01 May 2018', '2018-05-01'],
  ] as const;
  for (const [period, text, last] of cases) assert.deepEqual([periodText(period), period.to], [text, last]);
});

test('people can choose one of the last twelve months', () => {
  assert.equal(new Set(lastMonths().map(({ from }) => from)).size, 12);
});

test('a date is written in the form that is asked for', () => {
  assert.deepEqual(
    ["Mmm 'yy", 'dd Mmm', 'Mmmm yyyy'].map(form => dateText('2018-09-05 10:22:00', form)),
    ["Sep '18", '05 Sep', 'September 2018'],
  );
});

test('names and numbers are split and joined', () => {
  assert.deepEqual(splitName(' Asha Devi Rao '), { first: 'Asha', last: 'Devi Rao' });
  assert.deepEqual(splitName('Asha'), { first: 'Asha', last: '' });
  assert.equal(joinPhones('9000000001', ''), '9000000001');
  assert.deepEqual(splitPhones('9000000001,null'), { phone: '9000000001', other: '' });
  assert.deepEqual(splitPhones(joinPhones('9000000001', '9000000002')), { phone: '9000000001', other: '9000000002' });
});
