import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { holds } from '../contract/rights.ts';
import { type Context, lateCall, paramsOf, reads, service } from '../contract/service.ts';
import { branchService } from '../contract/services/branches.ts';
import { chatService } from '../contract/services/chat.ts';
import { schoolHome } from '../contract/services/home.ts';
import { noticeService } from '../contract/services/notices.ts';
import { decodeReply, encodeRequest } from '../contract/wire.ts';
import { longestReply } from './domain/budget.ts';
import { openPayment } from './domain/payments.ts';
import type { Kinds } from './domain/records.ts';
import { opaque } from './domain/secrets.ts';
import { addPart, keyOf, pictureKey } from './domain/website.ts';
import { answerRequest, serve, servedMethods } from './remoting.ts';
import { store } from './store/store.ts';
import { type Acting, actAs, openDemo } from './testing.ts';

before(openDemo);
const refused = (code: number) => ({ name: 'Refused', code });

test('records of others are refused before a handler runs, whoever asks', async () => {
  const [greenfield, summit] = [actAs('9000000001'), actAs('9000000009')];
  await greenfield.service(branchService).renameBranch({ id: 2, name: 'Lakeview' });
  await assert.rejects(summit.service(branchService).renameBranch({ id: 2, name: 'Mine' }), refused(1001));
  const [notice] = (await greenfield.service(noticeService).notices({ direction: '0', anchor: '0' })).rows;
  await assert.rejects(summit.service(noticeService).showOnWebsite({ id: notice!.id, website: 'Y' }), refused(1001));
  await assert.rejects(actAs('9000000008').service(noticeService).count(), refused(1001));
});

test('a message may come late, for another account of the same person only', async () => {
  const school = actAs('9000000002', ({ otype }) => otype === 'S');
  const { sender } = actAs('9000000002', ({ otype }) => otype === 'C');
  const staff = (await school.service(chatService).groups()).groups.find(({ name }) => name === 'Staff')!;
  const send = async (method: string, args: unknown[], account: string) => {
    const body = encodeRequest([{ service: 'dwrChatService', method, args }], {
      batchId: 0,
      page: `/device/chat/index?account=${account}`,
    });
    const [answer] = decodeReply(await answerRequest(body, 'Orvell', sender, () => ''), 0).answers;
    return answer && 'result' in answer ? answer.result : answer;
  };
  const one = (value: string) => [value];
  const message = [one(''), one(''), one('late'), one(String(staff.groupId)), one(''), one(''), one('d'), one('l1')];
  const late = [...message, '', one(''), one('')];
  assert.equal(((await send('addMsg', late, school.account.accountid)) as { errorCode: null }).errorCode, null);
  const others = actAs('9000000001').account.accountid;
  assert.deepEqual(await send('addMsg', late, others), { errorCode: lateCall });
  assert.deepEqual(await send('getGroup', [''], school.account.accountid), { errorCode: lateCall });
});

test('one request gets no more than a server can carry, however often it asks', async () => {
  const { service, sender } = actAs('9000000001');
  const text = 'x'.repeat(90_000);
  const group = (await service(chatService).groups()).groups[0]!;
  for (let n = 0; n < 12; n++)
    store.run(
      `insert into chat_message(chat_group, sender, role, text, files, time) select ?, min(id), 'A', ?, '', ? from account`,
      ...[group.groupId, text, n],
    );
  const calls = Array.from({ length: 100 }, () => ({ service: 'dwrChatService', method: 'getMsg', args: [group.xg] }));
  const reply = await answerRequest(encodeRequest(calls, { batchId: 0 }), 'Orvell', sender, () => '');
  assert.ok(reply.length < 2 * longestReply);
  const { answers } = decodeReply(reply, 0);
  assert.ok('result' in answers[0]! && 'error' in answers[99]!);
});

/** A record of Greenfield for each kind: a new kind brings its own. */
const records: Record<keyof Kinds, () => string> = {
  assignment: () => opaque('assignment', 1),
  batch: () => records.section(),
  // Schools have no batches; this one is given a link of their kind.
  batchChapter: () =>
    opaque(
      'batch chapter',
      idOf(
        `insert into batch_chapter(section, chapter) select min(id), 1 from section where true
         on conflict(section, chapter) do update set chapter = 1 returning id`,
      ),
    ),
  booking: () => idOf('select id from ledger where branch = 1'),
  branch: () => '1',
  class: () => idOf('select id from class where branch = 1'),
  classGroup: () => idOf('select id from section where branch = 1'),
  chapter: () => opaque('chapter', 1),
  chapterFile: () => opaque('chapter file', idOf("select min(id) id from material where kind = 'F'")),
  colleague: () => opaque('member', 1),
  charge: () =>
    idOf('select c.id from charge c join account a on a.id = c.account where branch = 1 and receipt is null'),
  comment: () =>
    opaque('comment', idOf('select c.id from post_comment c join post p on p.id = c.post where p.branch = 1')),
  cycle: () =>
    String(
      store.insert(
        "insert into cycle(branch, academic_session, name) select 1, id, 'Autumn' from academic_session where branch = 1 limit 1",
      ),
    ),
  document: () => {
    const [file, account] = [records.upload(), records.member()];
    store.run(
      "insert into document(file, account, name, type, time) values (?, ?, 'a.pdf', '1', 0) on conflict do nothing",
      file,
      account,
    );
    return file;
  },
  enrolment: () => idOf('select e.id from enrolment e join account a on a.id = e.account where branch = 1'),
  entry: () => idOf('select id from calendar_entry where organisation = 12'),
  folder: () => idOf('select id from drive_folder where branch = 1 and parent is null'),
  contribution: () => opaque('answer', 1),
  exam: () => opaque('exam', 1),
  examDraft: () => opaque('exam', idOf("select id from exam where state = 'D'")),
  examQuestion: () => opaque('exam question', 1),
  examAnswers: () => opaque('exam answers', idOf("select id || '.' || turn id from exam_sheet")),
  examSheet: () => opaque('exam sheet', idOf("select exam || '.' || account id from exam_sheet")),
  examSection: () => opaque('exam section', 1),
  group: () => opaque('chat group', idOf('select id from chat_group where branch = 1')),
  mark: () =>
    idOf("select exam || '-' || subject || '-' || account id from mark where exam = (select min(id) from term_exam)"),
  member: () => idOf("select id from account where branch = 1 and role = 'E'"),
  headSubject: () => opaque('learning subject', 1),
  learningSubject: () => opaque('learning subject', 1),
  lesson: () => opaque('chapter', 1),
  libraryVideo: () => idOf('select min(id) id from library_video'),
  notice: () => idOf('select id from notice where branch = 1'),
  page: () => opaque('page', idOf('select id from community_page where branch = 1')),
  post: () => opaque('post', idOf('select id from post where branch = 1')),
  payment: () =>
    opaque('payment', openPayment(Number(idOf("select id from account where branch = 1 and role = 'S'")), null)!.id),
  place: () => idOf('select id from section where branch = 1'),
  poll: () => idOf('select id from poll where branch = 1'),
  ownPromotion: () => records.promotion(),
  promotion: () => idOf('select id from promotion where branch = 1'),
  promotionContact: () => idOf('select min(id) id from promotion_contact'),
  promotionDetail: () => idOf('select min(id) id from promotion_detail'),
  question: () => opaque('question', 1),
  enquiry: () => idOf('select id from enquiry where branch = 1'),
  rating: () =>
    idOf("select cycle || '-' || subject || '-' || account id from rating where cycle = (select min(id) from cycle)"),
  receipt: () => idOf('select r.id from receipt r join account a on a.id = r.account where branch = 1'),
  route: () => idOf('select id from route where branch = 1'),
  traveller: () => idOf('select min(id) id from traveller'),
  student: () => idOf("select id from account where branch = 1 and role = 'S'"),
  portrait: () => records.member(),
  scheduledTest: () =>
    opaque(
      'test',
      idOf(
        `insert into test(learning_subject, type, title, text, options, section, starts, ends)
         select 1, 'A', 'A', 'A', 2, ${records.section()}, 0, 1 returning id`,
      ),
    ),
  section: () => idOf('select id from section where branch = 1'),
  submission: () => opaque('submission', 1),
  session: () => idOf('select id from academic_session where branch = 1'),
  slot: () =>
    idOf(
      `insert into slot(section, weekday, subject, teacher, starts)
       select ${records.section()}, 1, ${records.subject()}, ${records.member()}, '09:00' returning id`,
    ),
  subject: () => idOf('select id from subject where branch = 1'),
  subjectAuthor: () => opaque('subject author', 1),
  subjectClass: () => opaque('subject class', 1),
  summary: () => opaque('summary', idOf("select min(id) id from material where kind = 'S'")),
  termExam: () => idOf('select min(id) id from term_exam'),
  teacher: () => records.member(),
  test: () => records.scheduledTest(),
  testQuestion: () =>
    opaque(
      'test question',
      idOf('insert into test_question(test) select id from test where learning_subject = 1 limit 1 returning id'),
    ),
  testSheet: () => opaque('test sheet', idOf('select id from test_sheet')),
  topic: () => opaque('topic', 1),
  video: () => idOf("select min(id) id from material where kind = 'V'"),
  websiteAlbum: () => keyOf(addPart(1, 'album', { name: 'Sports' })),
  websiteBranch: () => keyOf(addPart(1, 'branch', { name: 'Hilltop' })),
  websiteDetail: () => keyOf(addPart(1, 'detail', { heading: 'Training' })),
  websitePicture: () =>
    pictureKey({ album: addPart(1, 'album', { name: 'Sports', files: 'f1@a.jpg@1@,' }), file: 'f1' }),
  websiteProgramme: () => keyOf({ branch: 1, section: 'programme', number: 1 }),
  videoCategory: () => idOf('select min(id) id from video_category'),
  worksheet: () => idOf('select id from worksheet where branch = 1'),
  worksheetSubmission: () =>
    String(
      store.insert(
        `insert into worksheet_submission(worksheet, account, time)
         select w.id, a.id, 0 from worksheet w join account a on a.branch = w.branch where w.branch = 1 limit 1
         on conflict(worksheet, account) do update set time = 0`,
      ),
    ),
  writtenTest: () =>
    opaque(
      'test',
      idOf("insert into test(learning_subject, type, title, text, options) values (1, 'A', 'A', 'A', 2) returning id"),
    ),
  upload: () => idOf("select id from file where module = 'NOTICE' and organisation = 12"),
};
const idOf = (query: string) => String(store.one<{ id: number }>(query)!.id);

type Served = ReturnType<typeof servedMethods>[number];
/** Calls a method with records of Greenfield, and something in the place of all else. */
function tryMethod({ address, method }: Served, by: Record<'S' | 'C', Acting>) {
  const args = Object.fromEntries(
    paramsOf(method.params).map(({ name, kind, list, number }) => {
      const value = kind ? records[kind as keyof Kinds]() : number ? 1 : '1';
      return [name, list ? [value] : value];
    }),
  );
  const [context, path, only = 'C'] = address.split(' ') as [Context, string, 'S' | 'C' | undefined];
  const [name, called] = path.split('.') as [string, string];
  const client = by[only].service(service(name, { [called]: method }, context));
  return (client as Record<string, (args: object) => Promise<object>>)[called]!(args);
}

test('no method gives the administrator of another institute a record of this one', async () => {
  const others = { S: actAs('9000000020'), C: actAs('9000000009') };
  for (const served of servedMethods())
    if (paramsOf(served.method.params).some(({ kind }) => kind))
      await assert.rejects(tryMethod(served, others), { name: 'Refused' }, served.address);
});

test('a colleague without the token is refused, and a call that names another branch', async () => {
  const isha = actAs('9000000011');
  const tess = actAs(store.one<{ phone: string }>("select phone from person where first_name = 'Tess'")!.phone);
  const open = ['public', 'anyone', 'student', 'staff', 'mShare', 'mChat'];
  for (const served of servedMethods())
    if (![served.method.right].flat().some(right => open.includes(right)))
      await assert.rejects(tryMethod(served, { S: isha, C: tess }), refused(1001), served.address);
  const elsewhere = actAs('9000000001', undefined, { bid: '2' });
  await assert.rejects(elsewhere.service(noticeService).count(), refused(1001));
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
    [teacher, ['mnMnu_17', 'mnMnu_21'], true],
    [teacher, ['mnMnu_17', 'mnMnu_1'], false],
    [teacher, 'admin', false],
    [{ ...teacher, role: 'S' }, 'mnMnu_2', false],
    [{ role: 'S', access: null }, ['staff', 'student'], true],
    [{ role: 'A', access: 'NA' }, 'mnMnu_6', true],
    [{ role: 'A', access: null }, 'student', false],
  ] as const)
    assert.equal(holds(holder, right), expected, JSON.stringify([holder, right]));
});

test('two methods of one name are noticed at start', () => {
  const twice = service('dwrCoachingOVService', { count: reads('getNoticeCount', 'staff', '') }, 'Orvell', 'S');
  assert.throws(() => serve(twice, { count: () => ({}) }), /Two methods/);
});
