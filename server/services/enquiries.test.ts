import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { enquiryService } from '../../contract/services/enquiries.ts';
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo } from '../testing.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });

test('an enquiry needs a name, a number and a day to call', async () => {
  const enquiries = actAs('9000000001').service(enquiryService);
  const of = store.one<{ id: number }>('select class id from enquiry where branch = 1')!.id;
  const asked = { name: 'Asha Rao', phones: '5550100123,', mail: '', address: '', note: '', reminder: today() };
  const sent = { class: of, level: 'H', source: '2', ...asked };
  for (const wrong of [{ name: 'R2' }, { phones: '555' }, { reminder: '' }, { level: 'X' }])
    await assert.rejects(enquiries.addEnq({ ...sent, ...wrong }), refused(1002), JSON.stringify(wrong));
  await enquiries.addEnq(sent);
  const found = (await enquiries.getEnq({ class: of })).schRes.find(({ name }) => name === 'Asha Rao')!;
  await enquiries.updEnq({ id: found.id, name: '', phones: '', address: '', reminder: '', change: '2' });
  // Who has it open still can't change what is closed.
  await assert.rejects(enquiries.updEnq({ ...asked, id: found.id, change: '1' }), refused(1002));
});
