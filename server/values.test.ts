import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../contract/codes.ts';
import { reads, service } from '../contract/service.ts';
import { serve } from './remoting.ts';
import { actAs, demoPhones, openDemo, refused } from './testing.ts';

before(openDemo);

test('a handler gets values of the kinds in the method table, and a call with any other value is refused', async () => {
  // `words5` is a text of one to five letters, and `text5?` one of at most five letters that can be missing.
  const table = service('valueTest', {
    echo: reads('echo', 'anyone', 'day:day time:time? sums:paise[] name:words5 note:text5? state:D|P', {
      rows: 'got',
    }),
  });
  serve(table, { echo: (_, args) => ({ rows: [{ got: JSON.stringify(args) }] }) });
  const { echo } = actAs(demoPhones.asha).service(table);
  const good = { day: '2026-02-28', time: '', sums: ['12.5', '3'], name: ' Asha ', note: '', state: 'D' };
  const { rows } = await echo(good);
  // Amounts arrive in paise, and names without the blanks around them. Optional values, such as "time?", are missing
  // when they were sent empty.
  assert.deepEqual(JSON.parse(rows[0]!.got), { day: '2026-02-28', sums: [1250, 300], name: 'Asha', state: 'D' });
  for (const [what, wrong] of [
    ['a day that no calendar has', { day: '2026-02-30' }],
    ['no day', { day: '' }],
    ['a time after the end of the day', { time: '24:00' }],
    ['an amount of 0', { sums: ['1', '0'] }],
    ['an amount below 0', { sums: ['-1'] }],
    ['a name of blanks', { name: '  ' }],
    ['a name with more than five letters', { name: 'Asha Rao' }],
    ['a text with more than five letters', { note: 'longer' }],
    ['a letter that the table does not have', { state: 'X' }],
    ['no letter', { state: '' }],
  ] as const)
    await assert.rejects(echo({ ...good, ...wrong } as typeof good), refused(commonCodes.notValid), what);
});
