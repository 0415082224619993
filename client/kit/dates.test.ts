import assert from 'node:assert/strict';
import { test } from 'node:test';
import { convertMM, convertMMM, dateDiff, dateText, formatDateForJsp, isValidDate } from './dates.ts';

test('dates change their form and are counted in days', () => {
  assert.equal(convertMMM('5/1/2019'), '05-Jan-2019');
  assert.equal(convertMM('05-Jan-2019'), '05/01/2019');
  // Whatever is no date in the expected form comes back unchanged.
  for (const text of ['31/02/2019', '2019-01-05']) assert.equal(convertMMM(text), text);
  for (const text of ['05-jan-2019', '05/01/2019']) assert.equal(convertMM(text), text);
  // January and February 2016 have 31 and 29 days.
  assert.equal(dateDiff('01-Mar-2016', '01/01/2016'), 60);
  assert.equal(dateDiff('01/01/2016', '01/03/2016'), -60);
  // 2019 has no 29 February. The year 99 is refused, because `Date` takes it for 1999.
  assert.deepEqual(['29/02/2019', '29/02/2016', '05/05/0099'].map(isValidDate), [false, true, false]);
  // Anything but a date is shown as an empty text.
  assert.deepEqual(['2019-05-03 10:22:00', 'NA', null].map(formatDateForJsp), ['03-May-2019', '', '']);
});

test('a date is written in the form that is asked for', () => {
  assert.deepEqual(
    ["Mmm 'yy", 'dd Mmm', 'Mmmm yyyy'].map(form => dateText('2018-09-05 10:22:00', form)),
    ["Sep '18", '05 Sep', 'September 2018'],
  );
});
