import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, openSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { signedPaise } from '../../contract/money.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { calendarService } from '../../contract/services/calendar.ts';
import { chatService } from '../../contract/services/chat.ts';
import { courseService } from '../../contract/services/courses.ts';
import { examService } from '../../contract/services/exams.ts';
import { counterService, signedDue } from '../../contract/services/fees.ts';
import { noticeService } from '../../contract/services/notices.ts';
import { peopleService } from '../../contract/services/people.ts';
import { websiteService } from '../../contract/services/website.ts';
import { limits } from '../../contract/wire.ts';
import { fillDemo } from '../demo/demo.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { newDatabase } from '../store/testing.ts';
import { type ActingPerson, actAs, resetClock } from '../testing.ts';
import { now, setClock, today } from './clock.ts';
import { opaque } from './secrets.ts';

/** What a full disk does to the database is for this server to mend only where it keeps it itself. */
const skip = !!settings.database;
const folder = mkdtempSync(join(tmpdir(), 'orvellium-calls-'));
before(async () => {
  console.log = () => {};
  settings.database = newDatabase();
  store.open(folder);
  settings.demo = true;
  await fillDemo();
});
after(() => {
  store.close();
  rmSync(folder, { recursive: true });
});

function notice({ service, sender }: ActingPerson, text: string, key?: string, audience = 'A') {
  sender.key = key;
  const about = { title: 'Notice', text, audience: audience, ids: [], names: [], files: '', website: false };
  return service(noticeService).addNotice(about);
}
const stored = (text: string) => store.all('select 1 from notice where text = ?', text).length;

test('a call whose reply was lost is saved once, also when the server was started anew', async () => {
  const asha = actAs('9000000001');
  const reply = await notice(asha, 'Sports day', 'first');
  assert.deepEqual(await notice(asha, 'Sports day', 'first'), reply);
  store.close();
  store.open(folder);
  assert.deepEqual(await notice(asha, 'Sports day', 'first'), reply);
  assert.equal(stored('Sports day'), 1);
  // The same text on purpose, and the same key of somebody else, are other notices.
  await notice(asha, 'Sports day', 'second');
  await notice(actAs('9000000002'), 'Sports day', 'first');
  assert.equal(stored('Sports day'), 3);

  setClock(now() + 13 * 3_600_000);
  await notice(asha, 'Later', 'third');
  assert.equal(store.all('select 1 from reply').length, 1);
  resetClock();
});

test('what a form adds is added once, also with words that changed after a lost reply', async () => {
  const asha = actAs('9000000001');
  const entry = crypto.randomUUID();
  await assert.rejects(notice(asha, ' ', `${entry}.a`), { code: 26 });
  await notice(asha, 'Fair on Moday', `${entry}.b`);
  await notice(asha, 'Fair on Moday', `${entry}.b`);
  await assert.rejects(notice(asha, 'Fair on Monday', `${entry}.c`), { code: 2000, message: /saved already/ });
  assert.deepEqual([stored('Fair on Moday'), stored('Fair on Monday')], [1, 0]);
  await notice(asha, 'Fair on Monday', `${crypto.randomUUID()}.c`);
  assert.equal(stored('Fair on Monday'), 1);
});

/** Two administrators of one branch, each with a phone. */
function colleagues() {
  const isha = actAs('9000000011');
  store.run("update account set role = 'A' where id = ?", isha.account.id);
  return [actAs('9000000001'), actAs('9000000011')] as const;
}
const count = (rows: string) => store.all(`select 1 from ${rows}`).length;

test('what a colleague took back since its reply was lost is added anew, and nothing else is', async () => {
  const [asha, isha] = colleagues();
  const student = opaque('member', actAs('9000000005', ({ role }) => role === 'S').account.id);
  const { lines, balance, key } = await asha.service(counterService).openFees({ student, classId: '' });
  const payable = lines.reduce((sum, line) => sum + signedDue(line), signedPaise(balance)) / 100;
  const receipt = {
    ...{ names: [], days: [], amounts: [], types: [], waived: [], details: [] },
    ...{ total: '', name: '', sameName: '', classId: '', previous: '', payable, paid: String(payable) },
    ...{ student, lines: [...lines.map(({ key }) => key), key], mode: payMode.cash, day: today() },
  };
  const fair = { name: 'Fair', type: 'event', starts: today(), ends: today(), reach: 'branch', audience: 'everybody' };
  const { groups } = await asha.service(chatService).groups();
  const group = groups.find(({ name }) => name === '7 B')!.key;
  const member = {
    group,
    person: (await asha.service(chatService).colleagues({ group, branch: '', type: '' })).colleagues[0]!.key,
  };
  const newest = (table: string) => store.one<{ id: number }>(`select max(id) id from ${table}`)!.id;
  const exam = opaque('exam', newest("exam where state = 'P'"));
  await asha.service(examService).publishExam({ exam, published: false });

  const cases: {
    rows: string;
    add(who: ActingPerson): Promise<unknown>;
    takeBack(who: ActingPerson): Promise<unknown>;
  }[] = [
    {
      rows: 'receipt where cancelled = 0',
      add: who => who.service(counterService).addReceipt(receipt),
      takeBack: who =>
        who
          .service(counterService)
          .cancelReceipt({ student, classId: '', receipt: newest('receipt'), paid: '', name: '' }),
    },
    {
      rows: 'calendar_entry',
      add: who => who.service(calendarService).addEntry(fair),
      takeBack: who => who.service(calendarService).deleteEntry({ entry: newest('calendar_entry') }),
    },
    {
      rows: 'learning_subject where removed = 0',
      add: who => who.service(courseService).addSubject({ name: 'Botany', colour: 'green' }),
      takeBack: who =>
        who.service(courseService).deleteSubject({ subject: opaque('learning subject', newest('learning_subject')) }),
    },
    {
      rows: 'chat_member',
      add: who => who.service(chatService).addMember(member),
      takeBack: who =>
        who.service(chatService).removeMember({ membership: opaque('chat member', newest('chat_member')) }),
    },
    {
      rows: "exam where state = 'P'",
      add: who => who.service(examService).announceExam({ exam, publishes: true, text: 'Bring a map.' }),
      takeBack: who => who.service(examService).publishExam({ exam, published: false }),
    },
    {
      rows: "website_part where section = 'album' and texts <> '{}'",
      add: who => who.service(websiteService).addAlbum({ name: 'Sports' }),
      async takeBack(who) {
        const { albums } = await who.service(websiteService).albums();
        return who.service(websiteService).deleteAlbum({ album: albums.at(-1)!.id });
      },
    },
  ];
  for (const { rows, add, takeBack } of cases) {
    const before = count(rows);
    const added = async (key?: string) => {
      asha.sender.key = key;
      await add(asha);
      return count(rows) - before;
    };
    assert.deepEqual([await added('lost'), await added('lost')], [1, 1], `once: ${rows}`);
    await takeBack(isha);
    assert.deepEqual([await added('lost'), await added('lost')], [1, 1], `anew: ${rows}`);
  }
});

test('what a colleague has said otherwise since, or taken back, is done again', async () => {
  const [asha, isha] = colleagues();
  const { id } = actAs('9000000002', ({ type }) => type === 'S').account;
  const end = ({ service, sender }: ActingPerson, ends: boolean) => {
    sender.key = `ends ${ends}`;
    return service(peopleService).endMember({ member: id, ends, role: 'E' });
  };
  const isThere = () => count(`account where active = 1 and id = ${id}`) === 1;
  await end(asha, true);
  await end(isha, false);
  assert.ok(isThere());
  await end(asha, true);
  assert.ok(!isThere());
  await end(isha, false);

  const calendar = (who: ActingPerson, key: string) => {
    who.sender.key = key;
    return who.service(calendarService);
  };
  const fair = {
    name: 'Picnic',
    type: 'event',
    starts: today(),
    ends: today(),
    reach: 'branch',
    audience: 'everybody',
  };
  const entry = await calendar(isha, 'other').addEntry({ ...fair, name: 'Visit' });
  await calendar(asha, 'picnic').addEntry(fair);
  await calendar(isha, 'no visit').deleteEntry({ entry: entry.id });
  await calendar(asha, 'picnic').addEntry(fair);
  assert.equal(count("calendar_entry where name = 'Picnic'"), 1, 'something else was taken back');
  await calendar(isha, 'no visit').deleteEntry({ entry: entry.id });
});

test('a call that failed half-way saved nothing, and works the next time', async () => {
  const asha = actAs('9000000001');
  store.run('alter table feed_item rename column title to missing');
  await assert.rejects(notice(asha, 'Half', 'key'), /Something went wrong/);
  store.run('alter table feed_item rename column missing to title');
  assert.equal(stored('Half'), 0);
  await notice(asha, 'Half', 'key');
  assert.equal(stored('Half'), 1);
});

test('who may not call is refused before the arguments are read', async () => {
  const tooLong = 'x'.repeat(limits.text + 1);
  const stranger = actAs('9000000001');
  stranger.sender.session = undefined;
  await assert.rejects(notice(stranger, tooLong), /open your account/);
  await assert.rejects(notice(actAs('9000000008'), tooLong), { code: 1001 });
  await assert.rejects(notice(actAs('9000000001'), tooLong), /too long/);
});

test('an audience is one of the list, not of what every list has', async () => {
  for (const audience of ['toString', '__proto__', ''])
    await assert.rejects(notice(actAs('9000000001'), 'Hello', undefined, audience), { code: 1002 });
});

test('a server that is up to date starts without writing, as it must with a full disk', { skip }, () => {
  store.close();
  store.open(folder);
  assert.equal(statSync(join(folder, 'orvellium.sqlite-wal')).size, 0);
});

test('a log on a full disk does not stop the server', { skip: !existsSync('/dev/full') }, () => {
  const script = `import('./server/log.ts').then(({ log }) => { log('one'); setTimeout(() => process.exit(7), 50); })`;
  const { status } = spawnSync(process.execPath, ['--import', 'tsx', '-e', script], {
    stdio: ['ignore', openSync('/dev/full', 'w'), 'ignore'],
  });
  assert.equal(status, 7);
});

test('with a full disk people go on reading, and are told why nothing is saved', { skip }, async () => {
  const asha = actAs('9000000001');
  const { page_count: pages } = store.one<{ page_count: number }>('pragma page_count')!;
  store.one(`pragma max_page_count = ${pages}`);
  // What is free inside the database is used up first.
  const fill = async () => {
    for (let n = 0; n < 100; n++) await notice(asha, 'x'.repeat(limits.text));
  };
  await assert.rejects(fill, /no room left/);
  assert.ok((await asha.service(noticeService).count()).count > 0);
  store.one('pragma max_page_count = 1000000');
});
