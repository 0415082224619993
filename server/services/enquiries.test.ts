import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { allClasses, classService } from '../../contract/services/classes.ts';
import { enquiryService } from '../../contract/services/enquiries.ts';
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

test('an enquiry needs a name, a number and a day to call', async () => {
  const enquiries = actAs(demoPhones.asha).service(enquiryService);
  const wanted = store.one<{ id: number }>('select class id from enquiry where branch = 1')!.id;
  const asked = { name: "S. Leela D'Souza", phones: '5550100123,', mail: '', address: '', note: '', reminder: today() };
  const sent = { class: wanted, level: 'high', source: 'hoarding', ...asked };
  const refusedEntries = {
    'a digit in the name': { name: 'R2' },
    'a number that is too short': { phones: '555' },
    'no day to call': { reminder: '' },
    'an unknown level of interest': { level: 'X' },
  };
  for (const [fault, entry] of Object.entries(refusedEntries))
    await assert.rejects(enquiries.addEnquiry({ ...sent, ...entry }), refused(commonCodes.notValid), fault);
  await enquiries.addEnquiry(sent);
  const found = (await enquiries.enquiries({ classId: wanted })).enquiries.find(({ name }) => name === asked.name)!;
  await enquiries.changeEnquiry({
    enquiry: found.id,
    name: '',
    phones: '',
    address: '',
    reminder: '',
    change: 'close',
  });
  // A colleague who still has the closed enquiry on the screen can't change it.
  await assert.rejects(
    enquiries.changeEnquiry({ ...asked, enquiry: found.id, change: 'save' }),
    refused(commonCodes.withReason),
  );
});

test('an enquiry from the last academic session is listed under the new class of the same name', async () => {
  const session = store.one<{ id: number }>('select max(id) id from academic_session where branch = 1')!.id;
  const asha = actAs(demoPhones.asha, undefined, { session: String(session) });
  const countOpen = async (classId: string) =>
    (await asha.service(enquiryService).enquiries({ classId })).enquiries.filter(({ state }) => state === 'open')
      .length;
  const classes = (await asha.service(classService).classes({ list: 'withEnquiries' })).classes;
  assert.equal(
    classes.reduce((sum, one) => sum + Number(one.enquiries), 0),
    await countOpen(allClasses),
  );
  for (const one of classes) assert.equal(Number(one.enquiries), await countOpen(one.id));
});
