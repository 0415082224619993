import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, openSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { activityCodes, commonCodes } from '../../contract/codes.ts';
import { signedPaise } from '../../contract/money.ts';
import { payMode } from '../../contract/payment-modes.ts';
import { orgTypes, roles } from '../../contract/records.ts';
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
import { type ActingPerson, actAs, demoPhones, refused, resetClock } from '../testing.ts';
import { hour, now, setClock, today } from './clock.ts';
import { signedKey } from './secrets.ts';

/** Tests that need the database as a file in the data folder are skipped with PostgreSQL, which has none there. */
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

/** Adds a notice by a call with this key. A second call with the same key is a repeated one. */
function addNotice({ service, sender }: ActingPerson, text: string, key?: string, audience = 'everybody') {
  sender.requestKey = key;
  const fields = { title: 'Notice', text, audience, ids: [], names: [], files: '', website: false };
  return service(noticeService).addNotice(fields);
}
const countNotices = (text: string) => store.all('select 1 from notice where text = ?', text).length;

test('a call that is repeated because its reply was lost saves only once, also after a restart of the server', async () => {
  const asha = actAs(demoPhones.asha);
  const reply = await addNotice(asha, 'Sports day', 'first');
  assert.deepEqual(await addNotice(asha, 'Sports day', 'first'), reply);
  store.close();
  store.open(folder);
  assert.deepEqual(await addNotice(asha, 'Sports day', 'first'), reply);
  assert.equal(countNotices('Sports day'), 1);
  // A call with another key, or with the same key from somebody else, is no repeated call.
  await addNotice(asha, 'Sports day', 'second');
  await addNotice(actAs(demoPhones.ravi), 'Sports day', 'first');
  assert.equal(countNotices('Sports day'), 3);

  // Replies are deleted after twelve hours.
  setClock(now() + 13 * hour);
  await addNotice(asha, 'Later', 'third');
  assert.equal(store.all('select 1 from reply').length, 1);
  resetClock();
});

test('a form whose reply was lost adds one record, even if the person has changed its words before saving again', async () => {
  const asha = actAs(demoPhones.asha);
  /** The part of the keys that stays the same while the person changes the words. */
  const entry = crypto.randomUUID();
  await assert.rejects(addNotice(asha, ' ', `${entry}.a`), refused(activityCodes.nothingToPost));
  await addNotice(asha, 'Fair on Moday', `${entry}.b`);
  await addNotice(asha, 'Fair on Moday', `${entry}.b`);
  await assert.rejects(addNotice(asha, 'Fair on Monday', `${entry}.c`), {
    ...refused(commonCodes.withReason),
    message: /saved already/,
  });
  assert.deepEqual([countNotices('Fair on Moday'), countNotices('Fair on Monday')], [1, 0]);
  // Written in a new form, the same text is a new notice.
  const newEntry = crypto.randomUUID();
  await addNotice(asha, 'Fair on Monday', `${newEntry}.a`);
  assert.equal(countNotices('Fair on Monday'), 1);
});

/** Two administrators of the same branch. */
function twoAdministrators() {
  const { account } = actAs(demoPhones.isha);
  store.run('update account set role = ? where id = ?', roles.administrator, account.id);
  // Isha opens her account again, now as an administrator.
  return [actAs(demoPhones.asha), actAs(demoPhones.isha)] as const;
}
/** The number of rows, as in "receipt where cancelled = 0". */
const count = (rows: string) => store.all(`select 1 from ${rows}`).length;

test('a repeated call adds its record again only if a colleague has taken the first one back', async () => {
  const [asha, isha] = twoAdministrators();
  const student = signedKey('member', actAs(demoPhones.dev, ({ role }) => role === roles.student).account.id);
  const { lines, balance, key } = await asha.service(counterService).openFees({ student, classId: '' });
  const payable = lines.reduce((sum, line) => sum + signedDue(line), signedPaise(balance)) / 100;
  // The student pays all that is due in cash. The server doesn't need the fields that are empty.
  const receipt = {
    student,
    // The last line is the balance of earlier receipts.
    lines: [...lines.map(({ key }) => key), key],
    payable,
    paid: String(payable),
    mode: payMode.cash,
    day: today(),
    names: [],
    days: [],
    amounts: [],
    types: [],
    waived: [],
    details: [],
    total: '',
    name: '',
    sameName: '',
    classId: '',
    previous: '',
  };
  const fair = { name: 'Fair', type: 'event', starts: today(), ends: today(), reach: 'branch', audience: 'everybody' };
  const { groups } = await asha.service(chatService).groups();
  const group = groups.find(({ name }) => name === '7 B')!.key;
  const member = {
    group,
    person: (await asha.service(chatService).colleagues({ group, branch: '', type: '' })).colleagues[0]!.key,
  };
  /** The highest id among these rows. */
  const newest = (rows: string) => store.one<{ id: number }>(`select max(id) id from ${rows}`)!.id;
  const publishedExams = "exam where state = 'P'";
  // This exam is withdrawn, so that one of the cases below can publish it.
  const exam = signedKey('exam', newest(publishedExams));
  await asha.service(examService).publishExam({ exam, published: false });

  const cases: {
    /** What the call adds to, as `count` reads it. */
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
        who
          .service(courseService)
          .deleteSubject({ subject: signedKey('learning subject', newest('learning_subject')) }),
    },
    {
      rows: 'chat_member',
      add: who => who.service(chatService).addMember(member),
      takeBack: who =>
        who.service(chatService).removeMember({ membership: signedKey('chat member', newest('chat_member')) }),
    },
    {
      rows: publishedExams,
      add: who => who.service(examService).announceExam({ exam, publishes: true, text: 'Bring a map.' }),
      takeBack: who => who.service(examService).publishExam({ exam, published: false }),
    },
    {
      // The row of a deleted album stays, without its texts.
      rows: "website_part where section = 'album' and texts <> '{}'",
      add: who => who.service(websiteService).addAlbum({ name: 'Sports' }),
      async takeBack(who) {
        const { albums } = await who.service(websiteService).albums();
        return who.service(websiteService).deleteAlbum({ album: albums.at(-1)!.id });
      },
    },
  ];
  for (const { rows, add, takeBack } of cases) {
    const countBefore = count(rows);
    /** Calls `add` with the same key each time, and returns how many records there are more than at the beginning. */
    const addAndCount = async () => {
      // The server adds the method's name to this key, so it is another key in each case.
      asha.sender.requestKey = 'lost';
      await add(asha);
      return count(rows) - countBefore;
    };
    assert.deepEqual([await addAndCount(), await addAndCount()], [1, 1], `once: ${rows}`);
    await takeBack(isha);
    assert.deepEqual([await addAndCount(), await addAndCount()], [1, 1], `anew: ${rows}`);
  }
});

test('a repeated call changes a record again if a colleague has changed it in between', async () => {
  const [asha, isha] = twoAdministrators();
  const ravi = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).account.id;
  /**
   * Ends Ravi's account, or opens it again. Each has its own key, so when somebody does the same a second time, it counts
   * as a repeated call.
   */
  const endAccount = ({ service, sender }: ActingPerson, ends: boolean) => {
    sender.requestKey = `ends ${ends}`;
    return service(peopleService).endMember({ member: ravi, ends, role: roles.staff });
  };
  const isActive = () => count(`account where active = 1 and id = ${ravi}`) === 1;
  await endAccount(asha, true);
  await endAccount(isha, false);
  assert.ok(isActive());
  await endAccount(asha, true);
  assert.ok(!isActive());
  // Ravi's account is open again for the tests that follow.
  await endAccount(isha, false);
});

test('a repeated call does not add its record again when a colleague has deleted another one', async () => {
  const [asha, isha] = twoAdministrators();
  /** The calendar's methods for a call with this key. */
  const calendar = (who: ActingPerson, key: string) => {
    who.sender.requestKey = key;
    return who.service(calendarService);
  };
  const picnic = {
    name: 'Picnic',
    type: 'event',
    starts: today(),
    ends: today(),
    reach: 'branch',
    audience: 'everybody',
  };
  const entry = await calendar(isha, 'other').addEntry({ ...picnic, name: 'Visit' });
  await calendar(asha, 'picnic').addEntry(picnic);
  await calendar(isha, 'no visit').deleteEntry({ entry: entry.id });
  await calendar(asha, 'picnic').addEntry(picnic);
  assert.equal(count("calendar_entry where name = 'Picnic'"), 1);
  // The visit is gone, but a repeated call to delete it is not refused.
  await calendar(isha, 'no visit').deleteEntry({ entry: entry.id });
});

test('a call that fails halfway saves nothing, and the repeated call saves everything', async () => {
  const asha = actAs(demoPhones.asha);
  // Without this column the notice can be saved, but not the news of it that follows.
  store.run('alter table feed_item rename column title to missing');
  await assert.rejects(addNotice(asha, 'Half', 'key'), /Something went wrong/);
  store.run('alter table feed_item rename column missing to title');
  assert.equal(countNotices('Half'), 0);
  await addNotice(asha, 'Half', 'key');
  assert.equal(countNotices('Half'), 1);
});

test('a call without session or right is refused before its arguments are read', async () => {
  const tooLong = 'x'.repeat(limits.charactersInText + 1);
  const stranger = actAs(demoPhones.asha);
  stranger.sender.session = undefined;
  await assert.rejects(addNotice(stranger, tooLong), /open your account/);
  // Nina is a student without the right to add notices.
  await assert.rejects(addNotice(actAs(demoPhones.nina), tooLong), refused(commonCodes.notAllowed));
  await assert.rejects(addNotice(actAs(demoPhones.asha), tooLong), /too long/);
});

test('a notice with an unknown audience is refused, also when JavaScript objects have a member of that name', async () => {
  for (const audience of ['toString', '__proto__', ''])
    await assert.rejects(
      addNotice(actAs(demoPhones.asha), 'Hello', undefined, audience),
      refused(commonCodes.notValid),
    );
});

test('a server whose database is up to date writes nothing when it starts, so it can start with a full disk', {
  skip,
}, () => {
  store.close();
  store.open(folder);
  assert.equal(statSync(join(folder, 'orvellium.sqlite-wal')).size, 0);
});

test('a log on a full disk does not stop the server', { skip: !existsSync('/dev/full') }, () => {
  const script = `import('./server/log.ts').then(({ log }) => { log('one'); setTimeout(() => process.exit(7), 50); })`;
  const { status } = spawnSync(process.execPath, ['--import', 'tsx', '-e', script], {
    stdio: ['ignore', openSync('/dev/full', 'w'), 'ignore'],
  });
  assert.equal(status, 7, 'after the failed log the script still runs, and ends itself with 7');
});

test('with a full disk people can still read, and learn why nothing is saved', { skip }, async () => {
  const asha = actAs(demoPhones.asha);
  const { page_count: pages } = store.one<{ page_count: number }>('pragma page_count')!;
  store.one(`pragma max_page_count = ${pages}`);
  // Saving fails only after the free pages inside the database file are used up, so this adds many long notices.
  const fill = async () => {
    for (let n = 0; n < 100; n++) await addNotice(asha, 'x'.repeat(limits.charactersInText));
  };
  await assert.rejects(fill, /no room left/);
  assert.ok((await asha.service(noticeService).count()).count > 0);
  store.one('pragma max_page_count = 1000000');
});
