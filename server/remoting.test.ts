import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../contract/codes.ts';
import { holds } from '../contract/rights.ts';
import { lateCall, notOpen, paramsOf, reads, service } from '../contract/service.ts';
import { branchService } from '../contract/services/branches.ts';
import { chatService } from '../contract/services/chat.ts';
import { schoolHome } from '../contract/services/home.ts';
import { noticeService } from '../contract/services/notices.ts';
import { decodeReply, encodeRequest } from '../contract/wire.ts';
import { longestReply } from './domain/budget.ts';
import { answerRequest, serve, servedMethods } from './remoting.ts';
import { store } from './store/store.ts';
import { actAs, openDemo, refused } from './testing.ts';
import { tryMethod } from './trying.ts';

before(openDemo);

test('records of others are refused before a handler runs, whoever asks', async () => {
  const greenfield = actAs('9000000001');
  const summit = actAs('9000000009');
  await greenfield.service(branchService).renameBranch({ branch: 2, name: 'Lakeview' });
  await assert.rejects(
    summit.service(branchService).renameBranch({ branch: 2, name: 'Mine' }),
    refused(commonCodes.notAllowed),
  );
  const [notice] = (await greenfield.service(noticeService).notices({ direction: 'first', anchor: '0' })).rows;
  await assert.rejects(
    summit.service(noticeService).showOnWebsite({ notice: notice!.id, website: true }),
    refused(commonCodes.notAllowed),
  );
  await assert.rejects(actAs('9000000008').service(noticeService).count(), refused(commonCodes.notAllowed));
});

test('a message may come late, for another account of the same person only', async () => {
  const school = actAs('9000000002', ({ type }) => type === 'S');
  const { sender } = actAs('9000000002', ({ type }) => type === 'C');
  const staff = (await school.service(chatService).groups()).groups.find(({ name }) => name === 'Staff')!;
  const send = async (method: string, args: unknown[], account: string, app = '/device') => {
    const body = encodeRequest([{ service: 'dwrChatService', method, args }], {
      batchId: 0,
      page: `${app}/chat/index?account=${account}`,
    });
    const [answer] = decodeReply(await answerRequest(body, 'Orvell', sender, () => ''), 0).answers;
    return answer && 'result' in answer ? answer.result : answer;
  };
  const one = (value: string) => [value];
  const message = [one(''), one(''), one('late'), one(String(staff.id)), one(''), one(''), one('d'), one('l1')];
  const late = [...message, '', one(''), one('')];
  assert.equal(((await send('addMsg', late, school.account.id)) as { errorCode: null }).errorCode, null);
  const others = actAs('9000000001').account.id;
  assert.deepEqual(await send('addMsg', late, others), { errorCode: lateCall });
  assert.deepEqual(await send('getGroup', [''], school.account.id), { errorCode: lateCall });
  // Windows of the web edition have an account each, of the person alone.
  const groups = await send('getGroup', [''], school.account.id, '/web');
  assert.equal((groups as { errorCode: null }).errorCode, null);
  assert.equal(((await send('getGroup', [''], others, '/web')) as { error: Error }).error.name, notOpen);
});

test('one request gets no more than a server can carry, however often it asks', async () => {
  const { service, sender } = actAs('9000000001');
  const text = 'x'.repeat(90_000);
  const group = (await service(chatService).groups()).groups[0]!;
  for (let n = 0; n < 12; n++) {
    store.run(
      `insert into chat_message(chat_group, sender, role, text, files, time) select ?, min(id), 'A', ?, '', ? from account`,
      group.id,
      text,
      n,
    );
  }
  const calls = Array.from({ length: 100 }, () => ({ service: 'dwrChatService', method: 'getMsg', args: [group.key] }));
  const said: string[] = [];
  console.log = line => said.push(line);
  const asked = answerRequest(encodeRequest(calls, { batchId: 0 }), 'Orvell', sender, () => '');
  // Whoever asks for one thing meanwhile doesn't wait for all of that.
  const first = await Promise.race([asked, actAs('9000000008').service(chatService).groups()]);
  assert.equal(typeof first, 'object');
  const reply = await asked;
  assert.ok(reply.length < 2 * longestReply);
  assert.equal(said.length, 1);
  const { answers } = decodeReply(reply, 0);
  assert.ok('result' in answers[0]! && 'error' in answers[99]!);
});

test('no method gives the administrator of another institute a record of this one', async () => {
  const others = { S: actAs('9000000020'), C: actAs('9000000009') };
  for (const served of servedMethods()) {
    if (paramsOf(served.method.params).some(({ kind }) => kind))
      await assert.rejects(tryMethod(served, others), { name: 'Refused' }, served.address);
  }
});

test('no method gives a pupil what is of another one', async () => {
  const school = actAs('9000000061');
  const coaching = actAs('9000001026');
  const personal = ['submission', 'payment', 'receipt', 'examAnswers', 'testSheet', 'ownComment', 'portrait'];
  const tried = servedMethods().filter(
    ({ method }) =>
      holds({ role: 'S', access: null }, method.right) &&
      paramsOf(method.params).some(({ kind }) => kind && personal.includes(kind)),
  );
  assert.ok(tried.length > 7);
  for (const served of tried) {
    // What all kinds of institutes have is tried where the records are.
    const by = { S: school, C: served.address.endsWith(' C') ? coaching : school };
    await assert.rejects(tryMethod(served, by), { name: 'Refused' }, served.address);
  }
});

test('a colleague without the token is refused, and a call that names another branch', async () => {
  const isha = actAs('9000000011');
  const tess = actAs(store.one<{ phone: string }>("select phone from person where first_name = 'Tess'")!.phone);
  const open = ['public', 'anyone', 'student', 'staff', 'share', 'chat'];
  for (const served of servedMethods()) {
    if (![served.method.right].flat().some(right => open.includes(right)))
      await assert.rejects(tryMethod(served, { S: isha, C: tess }), refused(commonCodes.notAllowed), served.address);
  }
  const elsewhere = actAs('9000000001', undefined, { bid: '2' });
  await assert.rejects(elsewhere.service(noticeService).count(), refused(commonCodes.notAllowed));
});

test('staff get the figures that their rights show, and no others', async () => {
  const figures = async (phone: string) => {
    const { figures } = await actAs(phone).service(schoolHome).home({ day: '', session: 'null@@' });
    return Object.entries(figures[0] ?? {}).flatMap(([name, value]) => (value === null ? [] : name));
  };
  assert.deepEqual(await figures('9000000002'), ['students']);
  assert.deepEqual(await figures('9000000011'), []);
  assert.equal((await figures('9000000001')).length, 9);
});

test('one of several tokens opens a method; students hold none', () => {
  const teacher = { role: 'E', access: 'mnMnu_2@@mnMnu_21@mChat' };
  for (const [holder, right, expected] of [
    [teacher, ['addNotice', 'notices'], true],
    [teacher, ['addNotice', 'batches'], false],
    [teacher, 'admin', false],
    [{ ...teacher, role: 'S' }, 'students', false],
    [{ role: 'S', access: null }, ['staff', 'student'], true],
    [{ role: 'A', access: 'NA' }, 'earnings', true],
    [{ role: 'A', access: null }, 'student', false],
  ] as const)
    assert.equal(holds(holder, right), expected, JSON.stringify([holder, right]));
});

test('two methods of one name are noticed at start', () => {
  const twice = service('dwrCoachingOVService', { count: reads('getNoticeCount', 'staff', '') }, 'Orvell', 'S');
  assert.throws(() => serve(twice, { count: () => ({}) }), /Two methods/);
});
