import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { dwrChatService, moreMessages } from '../../contract/services/chat.ts';
import { actAs, openDemo } from '../testing.ts';

before(() => openDemo());

test('a thread of very long messages opens piece by piece, and no call gets more than that', async () => {
  const chat = actAs('9000000001').service(dwrChatService);
  const group = (await chat.getGroup()).grpList.find(({ name }) => name === 'Staff')!;
  const none = [''];
  const about = { byId: none, byName: none, role: none, attch: none, deviceId: none, lcalId: none, toid: none };
  const ids: number[] = [];
  for (let n = 0; n < 45; n++) {
    const msg = [String(n).padEnd(90_000, '.')];
    ids.unshift((await chat.addMsg({ ...about, msg, grpId: [group.groupId], gname: '', toname: none })).lastInsertId);
  }
  const first = (await chat.getMsg({ group: group.xg })).cmntList;
  const more = (await chat.loadMoreMsg({ group: group.xg, oldest: first.at(-1)!.xm })).cmntList;
  assert.equal(first.length, moreMessages);
  assert.deepEqual(
    [...first, ...more].map(({ msgId }) => msgId),
    ids.slice(0, 2 * moreMessages),
  );
  const groups = Array.from({ length: 500 }, () => group.groupId);
  const news = await chat.pollMsg({ groups, seen: groups.map(() => 1), device: '' });
  assert.ok(news.cmntList.reduce((sum, { msg }) => sum + msg.length, 0) < 1_200_000);
});
