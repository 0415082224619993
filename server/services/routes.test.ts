import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { feedService } from '../../contract/services/feed.ts';
import { routeService } from '../../contract/services/routes.ts';
import { readOutbox } from '../domain/outbox.ts';
import { store } from '../store/store.ts';
import { actAs, openDemo, refused } from '../testing.ts';

before(openDemo);

test('a route has its travellers, and they get its messages', async () => {
  const mohan = actAs('9000000014').service(routeService);
  const meera = actAs('9000000003');
  const values = {
    name: 'Hill',
    bus: '4',
    registration: 'MH 1',
    busPhone: '9000000905',
    driver: 'Om',
    driverPhone: '1',
  };
  await assert.rejects(mohan.addRoute(values), refused(commonCodes.notValid));
  const { id: route } = await mohan.addRoute({ ...values, driverPhone: '9000000906' });
  const travellers = async () => (await mohan.travellers({ route })).travellers.map(({ name }) => name);
  const put = (...students: string[]) => mohan.chooseTravellers({ route, students, place: meera.account.section });
  const nina = actAs('9000000008').account.member;
  await put(meera.account.member, nina);
  assert.deepEqual(await travellers(), ['Meera Das', 'Nina Paul']);
  await put(meera.account.member);
  assert.deepEqual(await travellers(), ['Meera Das']);

  await put(meera.account.member, nina);
  store.run('update account set active = 0 where id = ?', nina);
  assert.equal((await mohan.routes()).routes.find(({ id }) => id === String(route))?.travellers, 1);
  store.run('update account set active = 1 where id = ?', nina);

  const send = (channel: 'app' | 'sms', students: string[]) =>
    mohan.send({ channel, text: 'Ten minutes late', students });
  await assert.rejects(send('app', []), { ...refused(commonCodes.withReason), message: 'No Participants' });
  await send('app', [meera.account.member]);
  const news = async (who = meera) => (await who.service(feedService).studentFeed({ after: 0 })).items[0]?.text;
  assert.equal(await news(), 'Ten minutes late');
  assert.notEqual(await news(actAs('9000000008')), 'Ten minutes late');
  await send('sms', [meera.account.member]);
  assert.equal(readOutbox()[0]?.to, '9000000003');

  // Two who look after it: a sheet that was opened before takes nobody off the bus, and no number back.
  await mohan.chooseTravellers({ route, students: [], place: meera.account.section, changed: nina });
  assert.deepEqual(await travellers(), ['Meera Das']);
  const stored = { ...values, driverPhone: '9000000906', route };
  await mohan.changeRoute({ ...stored, driverPhone: '9000000907', changed: 'driverPhone' });
  await mohan.changeRoute({ ...stored, bus: '5', changed: 'bus' });
  const { bus, driverPhone } = (await mohan.routes()).routes.find(({ id }) => id === String(route))!;
  assert.deepEqual([bus, driverPhone], ['5', '9000000907']);

  // Not even an administrator has this right by role.
  await assert.rejects(actAs('9000000001').service(routeService).routes(), refused(commonCodes.notAllowed));
});
