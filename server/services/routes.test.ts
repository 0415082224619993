import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { feedService } from '../../contract/services/feed.ts';
import { routeService } from '../../contract/services/routes.ts';
import { readOutbox } from '../domain/outbox.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused } from '../testing.ts';

before(openDemo);

const details = {
  name: 'Hill',
  bus: '4',
  registration: 'MH 1',
  busPhone: '9000000905',
  driver: 'Om',
  driverPhone: '9000000906',
};
/** Mohan looks after the buses. Meera and Nina are students of the same section. */
const people = () => ({
  mohan: actAs(demoPhones.mohan).service(routeService),
  meera: actAs(demoPhones.meera),
  nina: actAs(demoPhones.nina),
});

test('students are put on a route and taken off it, and get the messages to its travellers', async () => {
  const { mohan, meera, nina } = people();
  await assert.rejects(mohan.addRoute({ ...details, driverPhone: '1' }), refused(commonCodes.notValid));
  const { id: route } = await mohan.addRoute(details);
  const travellers = async () => (await mohan.travellers({ route })).travellers.map(({ name }) => name);
  const chooseTravellers = (...students: string[]) =>
    mohan.chooseTravellers({ route, students, place: meera.account.section });
  await chooseTravellers(meera.account.member, nina.account.member);
  assert.deepEqual(await travellers(), ['Meera Das', 'Nina Paul']);
  await chooseTravellers(meera.account.member);
  assert.deepEqual(await travellers(), ['Meera Das']);

  // A student who has left the school isn't counted.
  await chooseTravellers(meera.account.member, nina.account.member);
  store.run('update account set active = 0 where id = ?', nina.account.id);
  assert.equal((await mohan.routes()).routes.find(({ id }) => id === String(route))?.travellers, 1);
  store.run('update account set active = 1 where id = ?', nina.account.id);

  const send = (channel: 'app' | 'sms', students: string[]) =>
    mohan.send({ channel, text: 'Ten minutes late', students });
  await assert.rejects(send('app', []), { ...refused(commonCodes.withReason), message: 'No Participants' });
  await send('app', [meera.account.member]);
  const newestText = async (student: typeof meera) =>
    (await student.service(feedService).studentFeed({ after: 0 })).items[0]?.text;
  assert.equal(await newestText(meera), 'Ten minutes late');
  assert.notEqual(await newestText(nina), 'Ten minutes late');
  await send('sms', [meera.account.member]);
  const [newestMessage] = readOutbox();
  assert.equal(newestMessage?.to, demoPhones.meera);
  // Nina leaves the school while Mohan writes to both.
  store.run('update account set active = 0 where id = ?', nina.account.id);
  const sentBefore = readOutbox().length;
  await send('sms', [meera.account.member, nina.account.member]);
  // The outbox begins with the newest message.
  const newNumbers = readOutbox()
    .slice(0, -sentBefore)
    .map(({ to }) => to);
  assert.deepEqual(newNumbers, [demoPhones.meera]);
  store.run('update account set active = 1 where id = ?', nina.account.id);
});

test('when two colleagues edit a route at the same time, each save changes only what its person has edited', async () => {
  const { mohan, meera, nina } = people();
  const { id: route } = await mohan.addRoute(details);
  const place = meera.account.section;
  await mohan.chooseTravellers({ route, place, students: [meera.account.member, nina.account.member] });
  // The colleague who takes Nina off the bus doesn't see yet that Meera travels on it too. Meera stays.
  await mohan.chooseTravellers({ route, place, students: [], changedIds: nina.account.member });
  const { travellers } = await mohan.travellers({ route });
  assert.deepEqual(
    travellers.map(({ name }) => name),
    ['Meera Das'],
  );
  // The new phone number stays when a colleague, who still sees the old one, saves the number of the bus.
  await mohan.changeRoute({ ...details, route, driverPhone: '9000000907', changed: 'driverPhone' });
  await mohan.changeRoute({ ...details, route, bus: '5', changed: 'bus' });
  const { bus, driverPhone } = (await mohan.routes()).routes.find(({ id }) => id === String(route))!;
  assert.deepEqual([bus, driverPhone], ['5', '9000000907']);
});

test("administrators don't have the right to the buses unless it was given to them", async () => {
  await assert.rejects(actAs(demoPhones.asha).service(routeService).routes(), refused(commonCodes.notAllowed));
});
