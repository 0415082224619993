import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { activityCodes } from '../../contract/codes.ts';
import { roles } from '../../contract/records.ts';
import { allPlaces, loginService } from '../../contract/services/logins.ts';
import { peopleService, placeService } from '../../contract/services/people.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo } from '../testing.ts';
import { contactsOf, sendSms } from './messages.ts';
import { readOutbox } from './outbox.ts';
import { nobodyChosen } from './refusals.ts';

before(openDemo);
/** The branch of Greenfield School. */
const greenfield = 1;
const smsLeft = () => store.one<{ left: number }>('select sms_left "left" from branch where id = ?', greenfield)!.left;
const lastInTrack = () =>
  store.one<object>('select text, used, balance from sms where branch = ? order by id desc limit 1', greenfield);

test('an SMS goes to each number once, is paid for and is listed in the SMS track', () => {
  const before = smsLeft();
  const numbers = contactsOf({ branch: greenfield, who: 'students' }).map(({ phone }) => phone);
  assert.ok(numbers.includes(demoPhones.meera) && numbers.includes(demoPhones.nina));
  // Meera's number stands in this list twice, and one entry is blank.
  assert.equal(sendSms(greenfield, [...numbers, demoPhones.meera, ' '], 'Bring a hat'), undefined);
  assert.deepEqual(
    readOutbox()
      .filter(({ text }) => text === 'Bring a hat')
      .map(({ to }) => to)
      .sort(),
    [...new Set(numbers)].sort(),
  );
  assert.equal(smsLeft(), before - new Set(numbers).size);
  assert.deepEqual(lastInTrack(), { text: 'Bring a hat', used: new Set(numbers).size, balance: smsLeft() });
});

test('an SMS to more numbers than the balance covers is sent to none of them', () => {
  store.change('branch', greenfield, { sms_left: 1 });
  // `sendSms` returns why it has sent nothing, or undefined. A number that is given twice needs only one SMS.
  assert.match(sendSms(greenfield, [demoPhones.meera, demoPhones.nina], 'Too many')!.reason!, /^You have 1 SMS Left/);
  assert.equal(sendSms(greenfield, [demoPhones.meera, demoPhones.meera], 'The last'), undefined);
  assert.equal(sendSms(greenfield, [demoPhones.meera], 'None left')?.errorCode, activityCodes.noSmsLeft);
  assert.equal(sendSms(greenfield, [], 'To nobody'), nobodyChosen);
  assert.deepEqual(
    readOutbox().filter(({ text }) => /Too many|None/.test(text)),
    [],
  );
  assert.deepEqual(lastInTrack(), { text: 'The last', used: 1, balance: 0 });
});

test('the trial account, which everybody can open, can send nothing to people outside the app', async () => {
  settings.deployment.trial = { number: demoPhones.asha, code: '4321' };
  const sent = readOutbox();
  // The reminder goes to students who have not opened the app for 15 days. Without any visits, these are all students.
  store.run('delete from visit');
  const visitor = actAs(demoPhones.asha);
  const { rows } = await visitor.service(loginService).logins({ place: allPlaces, period: '15' });
  const reminder = { places: rows.map(({ key }) => key!), period: '15', text: 'Buy this' };
  for (const sms of [true, false]) {
    await assert.rejects(visitor.service(loginService).remind({ ...reminder, sms }), /so nothing is sent/);
  }
  // When any other account changes a student's phone number, the old number gets an SMS about it.
  const { places } = await visitor.service(placeService).places({ counts: 'everybody' });
  const people = visitor.service(peopleService);
  const [anyPlace] = places;
  const [anyStudent] = (await people.students({ place: anyPlace!.id })).students;
  const ignoredDetails = { first: '', last: '', mother: '', father: '', address: '', mail: '' };
  await people.changeDetails({
    ...ignoredDetails,
    member: anyStudent!.id,
    role: roles.student,
    phones: '9111111111',
    changed: 'phone',
  });
  assert.deepEqual(readOutbox(), sent);
  settings.deployment.trial = null;
});
