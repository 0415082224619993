import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../contract/codes.ts';
import { noAnchor } from '../contract/pages.ts';
import { orgTypes, roles } from '../contract/records.ts';
import { accessText, holds, tokenOf } from '../contract/rights.ts';
import { accountNotOpen, lateCallCode, paramsOf, reads, service } from '../contract/service.ts';
import { branchService } from '../contract/services/branches.ts';
import { chatService } from '../contract/services/chat.ts';
import { noneChosen, schoolHome } from '../contract/services/home.ts';
import { noticeService } from '../contract/services/notices.ts';
import { decodeReply, encodeRequest } from '../contract/wire.ts';
import { longestReply } from './domain/budget.ts';
import { answerRequest, type Sender, serve, servedMethods } from './remoting.ts';
import { store } from './store/store.ts';
import { actAs, demoPhones, openDemo, refused } from './testing.ts';
import { tryMethod, typeWithMethod } from './trying.ts';

before(openDemo);

/** The id of Lakeside, the second branch of Greenfield School. */
const lakeside = 2;
/**
 * Answers a request to the modules' services, whose addresses begin with "/Orvell". The sender has signed in already,
 * so no session is started.
 */
const answerTo = (body: string, sender: Sender) => answerRequest(body, 'Orvell', sender, () => '');

test('a call with a record of another institute is refused before its handler runs', async () => {
  const greenfield = actAs(demoPhones.asha);
  const summit = actAs(demoPhones.omar);
  await greenfield.service(branchService).renameBranch({ branch: lakeside, name: 'Lakeview' });
  await assert.rejects(
    summit.service(branchService).renameBranch({ branch: lakeside, name: 'Mine' }),
    refused(commonCodes.notAllowed),
  );
  const [notice] = (await greenfield.service(noticeService).notices({ direction: 'first', anchor: noAnchor })).rows;
  await assert.rejects(
    summit.service(noticeService).showOnWebsite({ notice: notice!.id, website: true }),
    refused(commonCodes.notAllowed),
  );
  // A student has no right to count the notices.
  await assert.rejects(actAs(demoPhones.nina).service(noticeService).count(), refused(commonCodes.notAllowed));
});

test('a message that was written in one account still arrives after the person has opened another one', async () => {
  const school = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school);
  const { sender } = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.coaching);
  const staff = (await school.service(chatService).groups()).groups.find(({ name }) => name === 'Staff')!;
  /**
   * Calls the chat from a page that was opened for this account, while the sender's coaching account is open. The pages
   * of the phone's edition are in the folder "/device", those of the web edition in "/web".
   */
  const callFrom = async (account: string, method: string, args: unknown[], folder = '/device') => {
    const page = `${folder}/chat/index?account=${account}`;
    const body = encodeRequest([{ service: 'dwrChatService', method, args }], { batchId: 0, page });
    const [answer] = decodeReply(await answerTo(body, sender), 0).answers;
    return answer && 'result' in answer ? answer.result : answer;
  };
  /** The arguments of "addMsg" in their order. Those that a message doesn't need are lists with an empty text. */
  const argumentsOf = (message: Record<string, unknown>) =>
    paramsOf(chatService.methods.sendMessages.params).map(({ name }) => message[name] ?? ['']);
  const message = argumentsOf({
    texts: ['late'],
    groups: [String(staff.id)],
    devices: ['phone'],
    localIds: ['1'],
    groupName: '',
    writtenAt: '',
  });
  const sent = await callFrom(school.account.id, 'addMsg', message);
  // A reply has the code null when the server has done what the call asked for.
  assert.equal((sent as { errorCode: null }).errorCode, null);
  const accountOfSomebodyElse = actAs(demoPhones.asha).account.id;
  assert.deepEqual(await callFrom(accountOfSomebodyElse, 'addMsg', message), { errorCode: lateCallCode });
  // Calls that only read something are refused when they come late.
  assert.deepEqual(await callFrom(school.account.id, 'getGroup', ['']), { errorCode: lateCallCode });
  // In the web edition each window can have another account of the same person.
  const groups = await callFrom(school.account.id, 'getGroup', [''], '/web');
  assert.equal((groups as { errorCode: null }).errorCode, null);
  const refusal = await callFrom(accountOfSomebodyElse, 'getGroup', [''], '/web');
  assert.equal((refusal as { error: Error }).error.name, accountNotOpen);
});

test('the reply to a request with many calls stays within a limit, and other people don’t wait for it', async t => {
  const { account, service, sender } = actAs(demoPhones.asha);
  const group = (await service(chatService).groups()).groups[0]!;
  // Each reply with these messages has about a million bytes. So only some of the 100 calls below fit into the limit.
  const text = 'x'.repeat(90_000);
  for (let n = 0; n < 12; n++) {
    store.add('chat_message', {
      chat_group: group.id,
      sender: Number(account.id),
      role: roles.administrator,
      text,
      files: '',
      time: n,
    });
  }
  const calls = Array.from({ length: 100 }, () => ({ service: 'dwrChatService', method: 'getMsg', args: [group.key] }));
  const log = t.mock.method(console, 'log', () => {});
  const largeReply = answerTo(encodeRequest(calls, { batchId: 0 }), sender);
  const firstReply = await Promise.race([largeReply, actAs(demoPhones.nina).service(chatService).groups()]);
  // The large reply is a text, so an object is the reply to the single call of the other person.
  assert.equal(typeof firstReply, 'object');
  const reply = await largeReply;
  // The last reply that begins within the limit is still sent whole.
  assert.ok(reply.length < 2 * longestReply);
  // All refused calls of a request share one line of the log.
  assert.equal(log.mock.callCount(), 1);
  const { answers } = decodeReply(reply, 0);
  assert.ok('result' in answers[0]! && 'error' in answers[99]!);
});

test('no method gives the administrator of another institute a record of Greenfield School', async () => {
  const ofOtherSchool = actAs(demoPhones.ella);
  const ofCoachingInstitute = actAs(demoPhones.omar);
  for (const served of servedMethods()) {
    const administrator = typeWithMethod(served) === orgTypes.school ? ofOtherSchool : ofCoachingInstitute;
    if (paramsOf(served.method.params).some(({ recordKind }) => recordKind))
      await assert.rejects(tryMethod(served, administrator), { name: 'Refused' }, served.address);
  }
});

test('no method gives a student a personal record of another student', async () => {
  const schoolStudent = actAs(demoPhones.maya);
  const kabirOfSummitClasses = '9000001026';
  const coachingStudent = actAs(kabirOfSummitClasses);
  const personalKinds = [
    'submission',
    'payment',
    'receipt',
    'examAnswers',
    'testSheet',
    'ownQuestionComment',
    'photoOwner',
  ];
  const methodsOfStudents = servedMethods().filter(
    ({ method }) =>
      holds({ role: roles.student, access: null }, method.right) &&
      paramsOf(method.params).some(({ recordKind }) => recordKind && personalKinds.includes(recordKind)),
  );
  // Each kind needs a method here, and some have several. Otherwise the loop below would test too little, for example
  // after a kind was renamed.
  const kindsOfMethods = methodsOfStudents.flatMap(({ method }) =>
    paramsOf(method.params).map(param => param.recordKind),
  );
  for (const kind of personalKinds) assert.ok(kindsOfMethods.includes(kind), kind);
  assert.ok(methodsOfStudents.length > personalKinds.length);
  for (const served of methodsOfStudents) {
    // The records belong to students of the school, so a student of the same school tries all methods that schools have.
    const student = typeWithMethod(served) === orgTypes.coaching ? coachingStudent : schoolStudent;
    await assert.rejects(tryMethod(served, student), { name: 'Refused' }, served.address);
  }
});

test('staff can’t call methods for which they have no right, nor name a branch that is not theirs', async () => {
  /** A colleague at Greenfield School who has only the rights for the chat and the community. */
  const isha = actAs(demoPhones.isha);
  /** A colleague at Summit Classes, the coaching institute, who has no rights. */
  const tess = actAs(store.one<{ phone: string }>("select phone from person where first_name = 'Tess'")!.phone);
  const rightsOfIsha = ['public', 'anyone', 'staff', 'share', 'chat'];
  for (const served of servedMethods()) {
    const colleague = typeWithMethod(served) === orgTypes.school ? isha : tess;
    if (![served.method.right].flat().some(right => rightsOfIsha.includes(right)))
      await assert.rejects(tryMethod(served, colleague), refused(commonCodes.notAllowed), served.address);
  }
  // Pages send the id of their branch as "bid".
  const onPageOfOtherBranch = actAs(demoPhones.asha, undefined, { bid: String(lakeside) });
  await assert.rejects(onPageOfOtherBranch.service(noticeService).count(), refused(commonCodes.notAllowed));
});

test('the home shows staff only the figures for which they have the right', async () => {
  const visibleFigures = async (phone: string) => {
    const { figures } = await actAs(phone).service(schoolHome).home({ day: '', session: noneChosen });
    return Object.entries(figures[0] ?? {}).flatMap(([name, value]) => (value === null ? [] : name));
  };
  assert.deepEqual(await visibleFigures(demoPhones.ravi), ['students']);
  assert.deepEqual(await visibleFigures(demoPhones.isha), []);
  const allFigures = ['sections', 'students', 'staff', 'dues', 'enquiries', 'earning', 'expense', 'sms', 'logins'];
  assert.deepEqual(await visibleFigures(demoPhones.asha), allFigures, 'the administrator');
});

test('staff can call a method if they have one of its rights, and students have none of the staff’s rights', () => {
  const teacher = { role: roles.staff, access: accessText([tokenOf('students'), tokenOf('notices')]) };
  for (const [holder, right, expected] of [
    [teacher, ['addNotice', 'notices'], true],
    [teacher, ['addNotice', 'batches'], false],
    [teacher, 'admin', false],
    [{ ...teacher, role: roles.student }, 'students', false],
    [{ role: roles.student, access: null }, ['staff', 'student'], true],
    // "NA" stands for no chosen rights. Administrators have most rights without them.
    [{ role: roles.administrator, access: 'NA' }, 'earnings', true],
    [{ role: roles.administrator, access: null }, 'student', false],
  ] as const)
    assert.equal(holds(holder, right), expected, JSON.stringify([holder, right]));
});

test('two methods with the same name keep the server from starting', () => {
  // The notices have a method "getNoticeCount" in this service already.
  const twice = service(
    'dwrCoachingOVService',
    { count: reads('getNoticeCount', 'staff', '') },
    { onlyFor: orgTypes.school },
  );
  assert.throws(() => serve(twice, { count: () => ({}) }), /Two methods/);
});
