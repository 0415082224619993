import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { reads, service } from '../contract/service.ts';
import { serve } from './remoting.ts';
import { actAs, openDemo } from './testing.ts';

before(openDemo);

test('a handler gets values of the kinds in the method table, and a call with any other value is refused', async () => {
  const table = service('valueTest', {
    save: reads('save', 'anyone', 'day:day time:time? sums:paise[] name:words5 note:text5? state:D|P', {
      rows: 'got',
    }),
  });
  serve(table, { save: (_, args) => ({ rows: [{ got: JSON.stringify(args) }] }) });
  const { save } = actAs('9000000001').service(table);
  const good = { day: '2026-02-28', time: '', sums: ['12.5', '3'], name: ' Asha ', note: '', state: 'D' };
  const { rows } = await save(good);
  assert.deepEqual(JSON.parse(rows[0]!.got), { day: '2026-02-28', sums: [1250, 300], name: 'Asha', state: 'D' });
  for (const wrong of [
    { day: '2026-02-30' },
    { day: '' },
    { time: '24:00' },
    { sums: ['1', '0'] },
    { sums: ['-1'] },
    { name: '  ' },
    { name: 'Asha Rao' },
    { note: 'longer' },
    { state: 'X' },
    { state: '' },
  ])
    await assert.rejects(save({ ...good, ...wrong }), { name: 'Refused', code: 1002 }, JSON.stringify(wrong));
});
