import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { dateText } from '../../contract/dates.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import { calendarService } from '../../contract/services/calendar.ts';
import { chatService } from '../../contract/services/chat.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { tagOf } from '../../contract/topics.ts';
import { startPushService } from '../push-testing.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { type ActingPerson, actAs, demoPhones, openDemo } from '../testing.ts';
import { addPhone } from './alerts.ts';
import { takeAttendance } from './attendance.ts';
import { dayLength, now, today } from './clock.ts';
import { endOtherSessions, endSession, sessionByKey } from './signin.ts';

let pushService: Awaited<ReturnType<typeof startPushService>>;
before(async () => {
  await openDemo();
  settings.pushServices = ['localhost'];
  pushService = await startPushService();
});
after(() => pushService.end());

const sessionOf = ({ sender }: ActingPerson) => sessionByKey(sender.session)!;
async function until(isTrue: () => boolean) {
  for (let tries = 0; !isTrue() && tries < 500; tries++) await wait(10);
  assert.ok(isTrue());
}
/** The HTTP statuses with which the push service of these tests answers. With 0 it never answers. */
const pushStatus = { silent: 0, accepted: 201, unknownPhone: 410, failed: 503 };
/**
 * Has notifications sent to a new phone of this person. The returned function waits for notifications with exactly
 * these texts.
 */
function connectPhone(who: ActingPerson, status = pushStatus.accepted) {
  const { subscription, received } = pushService.phone(status);
  assert.ok(addPhone(sessionOf(who), subscription));
  return async (...texts: string[]) => {
    await until(() => received.length >= texts.length);
    const notifications = received.splice(0).map(({ title, text }) => `${title}, ${text}`);
    assert.deepEqual(notifications.sort(), texts);
  };
}
const countPhones = () => store.one<{ count: number }>('select count(*) count from alerted_phone')!.count;
/** The arguments of `sendMessages`. It can send several messages, so each field is a list with an entry for each. */
function messageTo(group: number, text: string, localId = '') {
  const empty = [''];
  const sender = { senders: empty, senderNames: empty, roles: empty, devices: empty, localIds: [localId] };
  const addressee = { addressees: empty, addresseeNames: empty, groupName: '' };
  return { ...sender, ...addressee, files: empty, groups: [group], texts: [text] };
}
const holiday = {
  name: 'Holi',
  type: 'holiday',
  starts: today(),
  ends: today(),
  reach: 'institute',
  audience: 'everybody',
} as const;
const notice = { audience: 'students', title: '', ids: [], names: [], files: '', website: false } as const;

test('a notification says whom the news concern and what kind they are, and none comes after signing out', async () => {
  const asha = actAs(demoPhones.asha);
  // Ravi also works at a coaching institute.
  const ravi = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
  const meera = actAs(demoPhones.meera);
  const officeHears = connectPhone(asha);
  const teacherHears = connectPhone(ravi);
  const familyHears = connectPhone(meera);
  await asha.service(noticeService).addNotice({ ...notice, text: 'The fees of Meera are due' });
  // Meera and Kiran share a phone number.
  await familyHears('Kiran Das, Notice', 'Meera Das, Notice');

  const id = Number(meera.account.id);
  // An academic session that begins today, without any attendance yet.
  const register = { starts: today(), read: () => '', write() {} };
  takeAttendance(register, [{ id, name: 'Meera Das' }], new Map([[String(id), 'A']]));
  await familyHears(`Meera Das, Absent on ${dateText(today(), 'dd Mmm')}`);

  const chat = ravi.service(chatService);
  const group = (await chat.groups()).groups.find(({ name }) => name === '7 B')!;
  const boots = messageTo(group.id, 'Bring your boots', 'boots');
  // Nina is Ravi's daughter and has his number. Her mother uses it too, on a phone of her own.
  const giveNinaNumberOf = (who: string) =>
    store.run(`update person set phone = ? where first_name = 'Nina' and last_name = 'Paul'`, who);
  giveNinaNumberOf(demoPhones.ravi);
  const mother = actAs(demoPhones.ravi, ({ firstName }) => firstName === 'Nina');
  const motherHears = connectPhone(mother);
  await chat.sendMessages(boots);
  await motherHears('Nina Paul, 7 B: Ravi Sen');
  endSession(sessionOf(mother));
  await familyHears('Meera Das, 7 B: Ravi Sen');
  await officeHears('Greenfield School, 7 B: Ravi Sen');
  // His app was closed before the reply came. It sends the message again when he opens it after the weekend.
  await chat.sendMessages({ ...boots, writtenAt: now() - 2 * dayLength });
  // Ravi wrote the message himself, so his phone gets no notification, neither for him nor for his daughter.
  await teacherHears();
  giveNinaNumberOf(demoPhones.nina);
  // Once Asha works in two branches, her notifications also name the branch.
  const accountInLakeside = store.insert(
    `insert into account(person, branch, role, since)
     select a.person, b.id, '${roles.administrator}', 0 from account a, branch b
     where a.id = ? and b.name = 'Lakeside'`,
    Number(asha.account.id),
  );
  await chat.sendMessages(messageTo(group.id, 'And a hat'));
  await familyHears('Meera Das, 7 B: Ravi Sen');
  await officeHears('Main, Greenfield School, 7 B: Ravi Sen');
  // News for all branches come once, and not to the phone of whoever has written them.
  const announce = (who: ActingPerson) => who.service(calendarService).addEntry(holiday);
  await announce(asha);
  await familyHears('Kiran Das, Calendar', 'Meera Das, Calendar');
  await announce(actAs(demoPhones.leela));
  await familyHears('Kiran Das, Calendar', 'Meera Das, Calendar');
  await officeHears('Greenfield School, Calendar');
  store.run('delete from account where id = ?', accountInLakeside);

  // This happens when somebody sets a new PIN: all other phones of the number are signed out.
  const phoneWithNewPin = actAs(demoPhones.meera);
  endOtherSessions(demoPhones.meera, sessionOf(phoneWithNewPin).hash);
  endSession(sessionOf(ravi));
  // Only Asha's phone is left.
  assert.equal(countPhones(), 1);
});

test('a message replaces the notification of its own group, but not that of another group', async () => {
  const asha = actAs(demoPhones.asha);
  const chat = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).service(chatService);
  const { groups } = await chat.groups();
  const [first, second] = groups.map(({ id }) => id) as [number, number];
  const { subscription, received } = pushService.phone();
  assert.ok(addPhone(sessionOf(asha), subscription));
  for (const group of [first, second, first]) await chat.sendMessages(messageTo(group, 'Bring your boots'));
  await until(() => received.length === 3);
  const replacementKeys = new Set(received.map(tagOf));
  assert.equal(replacementKeys.size, 2);
});

test('a push service that is slow, fails or has forgotten a phone holds up no other notification', async () => {
  const asha = actAs(demoPhones.asha);
  const meera = actAs(demoPhones.meera);
  const nina = actAs(demoPhones.nina);
  connectPhone(meera, pushStatus.silent);
  connectPhone(actAs(demoPhones.meera), pushStatus.failed);
  connectPhone(actAs(demoPhones.meera), pushStatus.unknownPhone);
  const ninaHears = connectPhone(nina);
  const countBefore = countPhones();
  await asha.service(noticeService).addNotice({ ...notice, text: 'No school on Monday' });
  await ninaHears('Nina Paul, Notice');
  // The server forgets the phone that its push service doesn't know any more.
  await until(() => countPhones() === countBefore - 1);
});

test('a number has notifications on 20 phones at most, and none in the portal', () => {
  const countBefore = countPhones();
  for (let phone = 0; phone < 25; phone++) connectPhone(actAs(demoPhones.maya));
  assert.equal(countPhones(), countBefore + 20);

  const meera = actAs(demoPhones.meera);
  const { subscription } = pushService.phone();
  store.run(
    'insert into portal_session(session, person) select ?, person from account where id = ?',
    sessionOf(meera).hash,
    Number(meera.account.id),
  );
  assert.equal(addPhone(sessionOf(meera), subscription), false);
});

test('the server refuses addresses that belong to no push service, and keys that can not encrypt', () => {
  const { subscription } = pushService.phone();
  const wrong = {
    'another server': { address: 'https://10.0.0.1/' },
    'a host that only ends like a push service': { address: 'https://notlocalhost/' },
    'an address without https': { address: 'http://push.apple.com/' },
    'a file': { address: 'file:///etc' },
    'no address': { address: '' },
    'a key that is no point of the curve': { key: 'A'.repeat(87) },
  };
  for (const [description, change] of Object.entries(wrong)) {
    assert.equal(addPhone(sessionOf(actAs(demoPhones.meera)), { ...subscription, ...change }), false, description);
  }
  assert.equal(addPhone(sessionOf(actAs(demoPhones.meera)), subscription), true);
});
