import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { allClasses, classService } from '../../contract/services/classes.ts';
import { enquiryService } from '../../contract/services/enquiries.ts';
import { today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

/** The branch in which Asha works. */
const mainBranch = 1;

test('an enquiry needs a name, a number and a day to call', async () => {
  const enquiries = actAs(demoPhones.asha).service(enquiryService);
  const { classId } = store.one<{ classId: number }>('select class classId from enquiry where branch = ?', mainBranch)!;
  const details = {
    name: "S. Leela D'Souza",
    // The number. An alternate one could follow after the comma.
    phones: '5550100123,',
    mail: '',
    address: '',
    note: '',
    reminder: today(),
  };
  const enquiry = { class: classId, level: 'high', source: 'hoarding', ...details };
  const refusedEntries = {
    'a digit in the name': { name: 'R2' },
    'a number that is too short': { phones: '555' },
    'no day to call': { reminder: '' },
    'an unknown level of interest': { level: 'X' },
  };
  for (const [fault, entry] of Object.entries(refusedEntries))
    await assert.rejects(enquiries.addEnquiry({ ...enquiry, ...entry }), refused(commonCodes.notValid), fault);
  await enquiries.addEnquiry(enquiry);
  const listed = (await enquiries.enquiries({ classId })).enquiries;
  const { id } = listed.find(({ name }) => name === details.name)!;
  // Closing an enquiry needs no details.
  const noDetails = { name: '', phones: '', address: '', reminder: '' };
  await enquiries.changeEnquiry({ ...noDetails, enquiry: id, change: 'close' });
  // A colleague who still has the closed enquiry on the screen can't change it.
  await assert.rejects(
    enquiries.changeEnquiry({ ...details, enquiry: id, change: 'save' }),
    refused(commonCodes.withReason),
  );
});

test('an enquiry from the last academic session is listed under the new class of the same name', async () => {
  const newestSession = store.one<{ id: number }>(
    'select max(id) id from academic_session where branch = ?',
    mainBranch,
  )!.id;
  const asha = actAs(demoPhones.asha, undefined, { session: String(newestSession) });
  const countOpen = async (classId: string) => {
    const { enquiries } = await asha.service(enquiryService).enquiries({ classId });
    return enquiries.filter(({ state }) => state === 'open').length;
  };
  // These are only the classes of the newest session, but together they have all open enquiries.
  const { classes } = await asha.service(classService).classes({ list: 'withEnquiries' });
  let total = 0;
  for (const { id, enquiries } of classes) {
    assert.equal(Number(enquiries), await countOpen(id));
    total += Number(enquiries);
  }
  assert.equal(total, await countOpen(allClasses));
});

test('a class lists the enquiries about last year’s class of its name, also after it is renamed', async () => {
  const asha = actAs(demoPhones.asha);
  const { classes } = await asha.service(classService).classes({ list: 'withEnquiries' });
  const seven = classes.find(({ name }) => name === '7')!.id;
  const openEnquiries = async () =>
    (await asha.service(enquiryService).enquiries({ classId: seven })).enquiries.map(({ name }) => name);
  const before = await openEnquiries();
  const lastYearsSeven = store.one<{ id: number }>(
    "select min(id) id from class where name = '7' and branch = ?",
    mainBranch,
  )!;
  // Now all these enquiries are about last year's class.
  const changedRows = store.run('update enquiry set class = ? where class = ?', lastYearsSeven.id, Number(seven));
  assert.equal(changedRows, before.length);
  assert.deepEqual(await openEnquiries(), before);
  await asha.service(classService).renameClass({ schoolClass: seven, name: 'Seven' });
  assert.deepEqual(await openEnquiries(), before);
});

test('an enquiry stays in the lists of all years, whichever year’s class is renamed', async () => {
  const sessions = store.all<{ id: number }>(
    'select id from academic_session where branch = ? order by starts desc',
    mainBranch,
  );
  /** Acts as Asha on pages of the next session, or of the running one. */
  const ashaIn = (year: 'next' | 'running') =>
    actAs(demoPhones.asha, undefined, { session: String(sessions[year === 'next' ? 0 : 1]!.id) });
  const findClass = async (year: 'next' | 'running', name: string) =>
    (await ashaIn(year).service(classService).classes({ list: 'withEnquiries' })).classes.find(
      one => one.name === name,
    )!;
  const rename = (schoolClass: string, name: string) =>
    ashaIn('running').service(classService).renameClass({ schoolClass, name });
  const running = await findClass('running', '8');
  const next = await findClass('next', '8');
  await ashaIn('running').service(enquiryService).addEnquiry({
    class: running.id,
    level: 'high',
    source: 'hoarding',
    name: 'Uma Bose',
    phones: '5550100124,',
    mail: '',
    address: '',
    note: '',
    reminder: today(),
  });
  /** Checks that both classes, which have these names by now, list and count the enquiry. */
  async function checkLists(names: { running: string; next: string }) {
    for (const year of ['running', 'next'] as const) {
      const { id, enquiries: count } = await findClass(year, names[year]);
      const { enquiries } = await ashaIn(year).service(enquiryService).enquiries({ classId: id });
      assert.ok(
        enquiries.some(({ name }) => name === 'Uma Bose'),
        year,
      );
      assert.equal(count, enquiries.filter(({ state }) => state === 'open').length, year);
    }
  }
  await checkLists({ running: '8', next: '8' });
  await rename(running.id, 'VIII');
  await checkLists({ running: 'VIII', next: '8' });
  await rename(next.id, 'Eight');
  await rename(running.id, 'Class 8');
  await checkLists({ running: 'Class 8', next: 'Eight' });
  // Another of next year's classes gets the name of this year's class. It doesn't list the enquiry, then or later.
  const other = await findClass('next', '7');
  await rename(other.id, 'Class 8');
  await rename(running.id, 'Class VIII');
  await checkLists({ running: 'Class VIII', next: 'Eight' });
  const { enquiries } = await ashaIn('next').service(enquiryService).enquiries({ classId: other.id });
  assert.ok(!enquiries.some(({ name }) => name === 'Uma Bose'));
});
