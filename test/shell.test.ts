/**
 * Stories of the page around the modules: accounts, the back key, Log Out, the phone's database, taps and slow saves.
 */
import type { Frame, Page, Request } from '@playwright/test';
import { noAnchor } from '../contract/pages.ts';
import type { Account } from '../contract/records.ts';
import { accessText, tokenOf } from '../contract/rights.ts';
import { calendarService } from '../contract/services/calendar.ts';
import { enquiryService } from '../contract/services/enquiries.ts';
import { receiptService } from '../contract/services/fees.ts';
import { appLoginService } from '../contract/services/login.ts';
import { noticeService } from '../contract/services/notices.ts';
import { peopleService } from '../contract/services/people.ts';
import { callsOf, dayFrom, expect, groupRow, openExams, Person, people, signInAtDesk, test } from './fixture.ts';

const pressBackKey = async (person: Person) => {
  await person.page.goBack();
  // The shell counts several quick presses as one. After this time the next press is one of its own.
  await person.page.waitForTimeout(500);
};

/** The cookie of the open account. Without it the server takes the account as closed, but the person stays signed in. */
const accountCookie = 'ovUserLoginKey';

/** What a story uses of the shell's window. */
interface ShellWindow {
  runSql(statements: { sql: string }[]): Promise<{ rows: Record<string, unknown>[] }[]>;
  /** The queue to which separately installed pages add their SQL. */
  sqlQueue: object[];
}

/** Creates an empty file in the phone's storage, at a path such as "media/new.jpg". */
const createFile = (page: Page, path: string) =>
  page.evaluate(async names => {
    let folder = await navigator.storage.getDirectory();
    for (const name of names.slice(0, -1)) folder = await folder.getDirectoryHandle(name, { create: true });
    await folder.getFileHandle(names.at(-1)!, { create: true });
  }, path.split('/'));

/**
 * Runs SQL as separately installed pages do: they add jobs to the shell's queue. For a "select", the shell adds an
 * answer to the page's own queue. It asks the page to call the function `success` with the arguments in `param` and the
 * rows.
 */
const runJobs = (frame: Frame, jobs: { code: string; query: string; [field: string]: unknown }[]) =>
  frame.evaluate(async jobs => {
    const answer = new Promise<{ success: string; param: [string, { length: number; item(index: number): object }] }>(
      done => Object.assign(window, { callQueue: { push: done } }),
    );
    const { sqlQueue } = parent as unknown as ShellWindow;
    sqlQueue.push(...jobs.map(job => ({ module: 'elearn', obj: [], param: [], ...job })));
    const { success, param } = await answer;
    const [argument, rows] = param;
    return { success, argument, rows: Array.from({ length: rows.length }, (_, index) => rows.item(index)) };
  }, jobs);

test('a person switches between accounts, and finds each as it was left', async ({ person }) => {
  const ravi = await person();
  const { page } = ravi;
  await ravi.signIn(people.ravi.number);
  const accountOpenings: string[] = [];
  page.on('request', request => {
    if (request.url().includes('/admin/')) accountOpenings.push(request.url());
  });
  await ravi.open('Greenfield');
  await expect(page.getByRole('button', { name: 'Share' })).toHaveAttribute('aria-current', 'page');
  await ravi.go('Chat');
  // The shell calls this function when a person leaves the page. An error in it doesn't stop the shell.
  await ravi.frame('/chat/').evaluate(() => {
    const unsetFrameFocus = () => {
      Object.assign(window, { wasLeft: true });
      throw new Error('An error of this page');
    };
    Object.assign(window, { unsetFrameFocus });
  });
  await pressBackKey(ravi);
  await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();
  await ravi.open('Greenfield');
  await expect(page.getByRole('button', { name: 'Chat' })).toHaveAttribute('aria-current', 'page');
  expect(await ravi.frame('/chat/').evaluate(() => (window as never as { wasLeft: boolean }).wasLeft)).toBe(true);
  expect(accountOpenings).toHaveLength(1);

  // When two accounts are tapped one right after the other, the one that was tapped last opens.
  await ravi.go('Switch');
  await page.getByRole('button', { name: 'Ravi Sen' }).evaluateAll(([greenfield, summit]) => {
    (summit as HTMLElement).click();
    (greenfield as HTMLElement).click();
  });
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  const chat = await ravi.started('/chat/');
  // Greenfield is a school. The chat of a coaching institute, such as Summit, has the address "chat/coaching".
  expect(chat.url()).toContain('chat/index');

  // When the server has closed the account, the next call opens it again, and the person notices nothing.
  await page.context().clearCookies({ name: accountCookie });
  // This makes the chat ask the server for news.
  await chat.evaluate(() =>
    (window as never as { callQueue: object[] }).callQueue.push({ success: 'rfshChtClick', param: [] }),
  );
  const isOpen = async () => (await page.context().cookies()).some(({ name }) => name === accountCookie);
  await expect.poll(isOpen).toBe(true);

  // The session has ended. An account then can't be opened, and the list of accounts can still be used.
  await ravi.go('Switch');
  // The modules get no replies: otherwise one of them could learn that the session has ended, and show the sign-in.
  await page.route('**/Orvell/**', () => {});
  await page.context().clearCookies();
  await page.getByRole('button', { name: 'Summit' }).click();
  await expect(page.getByText('This account could not be opened.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Summit' })).toHaveAttribute('aria-current', 'false');
  await pressBackKey(ravi);
  await expect(page.getByText('Do you want to exit ?')).toBeVisible();
  // Another press closes the question.
  await pressBackKey(ravi);
  await expect(page.getByText('Do you want to exit ?')).toBeHidden();
});

test('an account closes as soon as the office ends it, and has its drafts when the office has taken that back', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const nina = await phone(people.nina);
  const { page } = nina;
  const office = asha.service(peopleService);
  const { id, member } = await page.evaluate(() => (window as never as { openAccount: Account }).openAccount);
  const chat = await nina.go('Chat');
  await groupRow(chat, '7 B').click();
  const message = chat.getByLabel('Message', { exact: true });
  await message.fill('Half a message');
  await office.endStudents({ students: [member], reason: 'Left' });
  const closed = page.getByText('This account is closed.');
  await expect(closed).toBeVisible();
  await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();
  await expect(closed).toBeHidden();
  // A notification from before says the same when it is tapped. After the tap, the service worker sends this message.
  const tapNotification = () =>
    page.evaluate(data => navigator.serviceWorker.dispatchEvent(new MessageEvent('message', { data })), {
      account: id,
      word: 'chat',
    });
  await tapNotification();
  await expect(closed).toBeVisible();
  // If the server gives no answer, the account may also be a new one.
  const signIns = callsOf(appLoginService, 'signIn');
  await page.route(signIns, route => route.fulfill({ status: 500 }));
  await tapNotification();
  await expect(page.getByText('Your accounts could not be refreshed.')).toBeVisible();
  await page.unroute(signIns);

  await office.takeBackStudent({ student: member });
  await page.getByRole('button', { name: 'Refresh' }).click();
  await nina.open(people.nina.account);
  await nina.go('Chat');
  await groupRow(chat, '7 B').click();
  await expect(message).toHaveValue('Half a message');
});

test('the chat goes on after a tunnel, also if the server restarts and an answer is lost', async ({ phone }) => {
  const asha = await phone(people.asha);
  const nina = await phone(people.nina);
  const chat = await nina.go('Chat');
  const offline = chat.getByRole('status').filter({ hasText: 'Offline' });
  const group = chat.getByRole('list', { name: 'Groups' }).getByRole('listitem').filter({ hasText: '7 B' });
  await group.waitFor();
  const network = nina.page.context();
  await network.setOffline(true);
  await expect(offline).toBeVisible();
  // With a network again, the phone signs its account in once more. The first try gets a 502, as from a server that
  // restarts, and the second gets no answer: the route that was added last is used first.
  await network.route('**/School/admin/**', route => route.abort(), { times: 1 });
  await network.route('**/School/admin/**', route => route.fulfill({ status: 502 }), { times: 1 });
  const lostAnswer = nina.page.waitForEvent('requestfailed', request => request.url().includes('/School/admin/'));
  await network.setOffline(false);
  await lostAnswer;

  const office = await asha.go('Chat');
  // Below this group, the office's list also has "7 B (2027-28)", the group of the next session.
  await office.getByRole('list', { name: 'Groups' }).getByRole('button', { name: /7 B/ }).first().click();
  await office.getByLabel('Message', { exact: true }).fill('The bus is late');
  await office.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(group).toContainText('The bus is late');
  await expect(offline).toBeHidden();
});

test('the accounts appear as soon as the page opens, and a tap works before the app has started', async ({
  person,
}) => {
  const ravi = await person();
  const { page } = ravi;
  await ravi.signIn(people.ravi.number);
  // The app stores the HTML of the account list as `drawn`, and shows it at the next start until the script has loaded.
  const storedList = () => page.evaluate(() => localStorage.getItem('drawn'));
  await expect.poll(storedList).toContain('Summit');
  // After the reload, the second account is tapped as soon as the stored list appears.
  await page.addInitScript(() => {
    const tapSecondAccount = () => {
      const [, row] = document.querySelectorAll<HTMLElement>('#home .row');
      row?.click();
      Object.assign(window, { tappedText: row?.textContent });
    };
    if (window.top === window) document.addEventListener('DOMContentLoaded', tapSecondAccount);
  });
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  // `aobj` is the open account, and `oname` the name of its institute. The list shows "Summit Classes" as "Summit
  // classes", so only the first word is compared.
  const institute = await page.evaluate(() => JSON.parse(localStorage.getItem('aobj') ?? '{}').oname as string);
  const tappedText = await page.evaluate(() => (window as never as { tappedText: string }).tappedText);
  expect(tappedText).toContain(institute.split(' ')[0]);

  await ravi.go('Switch');
  await page.getByRole('button', { name: 'Log Out' }).click();
  await page.getByText('Enter Your Mobile Number').waitFor();
  expect(await storedList()).toBeNull();
});

test('a notice is saved after the server has closed the account, and Log Out deletes everything on the phone', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const office = await asha.go('Erp');
  await office.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  const text = office.getByPlaceholder('Type a message');
  await text.fill('Written while the server restarted');
  await asha.page.context().clearCookies({ name: accountCookie });
  await office.getByRole('button', { name: 'Send' }).click();
  await expect(text).toHaveValue('');
  await text.fill('Half a notice');
  await office.getByRole('button', { name: 'Back' }).click();
  await expect(office.getByText('Written while the server restarted')).toBeVisible();

  // Log Out would delete the half-written notice, so the app asks first.
  await asha.go('Switch');
  await asha.page.getByRole('button', { name: 'Log Out' }).click();
  await expect(asha.page.getByText('Not sent yet: 1 draft')).toBeVisible();
  await asha.page.getByRole('button', { name: 'No' }).click();
  await expect(asha.page.getByRole('heading', { name: 'Users' })).toBeVisible();

  // Her data is deleted from the phone even if she closes the app right after "Yes".
  await asha.page.getByRole('button', { name: 'Log Out' }).click();
  await asha.page.getByRole('button', { name: 'Yes' }).evaluate(button => {
    (button as HTMLElement).click();
    location.reload();
  });
  await asha.page.getByText('Enter Your Mobile Number').waitFor();
  /** The names of tables and keys with her data that are still there. */
  const leftovers = () =>
    asha.page.evaluate(async () => {
      const shell = window as unknown as ShellWindow;
      const [tables] = await shell.runSql([{ sql: "SELECT name FROM sqlite_master WHERE type='table'" }]);
      return [...tables!.rows.map(({ name }) => String(name)), ...Object.keys(localStorage)].filter(name =>
        /notification|Post|Cht_Msg|FileSchema|draft|aobj|opened/.test(name),
      );
    });
  await expect.poll(leftovers).toEqual([]);
});

test('separately installed pages use the same database, and a failed write is undone as a whole', async ({
  person,
  server,
}) => {
  const nina = await person();
  const { page } = nina;
  // At the address of an icon, the test can write into the app's storage before the app starts.
  await page.goto(`${server.url}/icon.svg`);
  // The database keeps several files in this folder. Here it begins as if the window had been closed after the first.
  await createFile(page, '.orvellium/.opaque/first');
  await nina.signIn(people.nina.number);
  await nina.open('Nina Paul');
  const answer = await runJobs(nina.frame('/lms/'), [
    { code: 'update', query: 'CREATE TABLE t(a unique)' },
    // A missing row ends a batch, so only "1" and "2" are inserted.
    { code: 'batch', query: 'INSERT INTO t VALUES(?)', obj: [['1'], ['2'], null, ['3']] },
    { code: 'select', query: 'SELECT a FROM t ORDER BY a', success: 'showRows', param: ['Numbers'] },
  ]);
  expect(answer).toEqual({ success: 'showRows', argument: 'Numbers', rows: [{ a: '1' }, { a: '2' }] });
  /** Counts the rows as the app's own pages do, which call `runSql`. */
  const countRows = () =>
    nina.frame('/lms/').evaluate(async () => {
      const [counted] = await (parent as unknown as ShellWindow).runSql([{ sql: 'SELECT count(*) n FROM t' }]);
      return counted!.rows[0]!.n;
    });
  expect(await countRows()).toBe(2);

  // The value 1 is in the table already, so neither row is inserted. The person gets a page with ways to go on.
  const insertDuplicate = () =>
    nina.frame('/lms/').evaluate(() => {
      // The address of that page contains the statement, so the statement has signs that mean something in an address.
      const query = 'INSERT INTO t VALUES(?) -- a&b=50%';
      (parent as unknown as ShellWindow).sqlQueue.push({
        module: 'elearn',
        code: 'batch',
        query,
        obj: [['4'], ['1']],
      });
    });
  // The page offers something else after each failure of a day.
  for (const button of ['Restart App', 'Troubleshoot', 'Clean Up']) {
    await insertDuplicate();
    await expect(page.getByRole('heading', { name: 'Something Went Wrong' })).toBeVisible();
    await page.getByRole('button', { name: button }).click();
    await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();
    await nina.open('Nina Paul');
  }
  expect(await countRows()).toBe(2);
  // The Clean Up has set the number of today's failures to 0.
  expect(await page.evaluate(() => JSON.parse(localStorage.getItem('errcnt')!).cnt)).toBe(0);
});

test('the first start deletes the files of an earlier installation, and no other start deletes any', async ({
  person,
  server,
}) => {
  const { page } = await person();
  const addFile = (folder: string, name: string) => createFile(page, `media/Orvellium/${folder}/${name}`);
  const filesIn = (folder: string) =>
    page.evaluate(async folder => {
      const names: string[] = [];
      try {
        let files = await navigator.storage.getDirectory();
        for (const name of ['media', 'Orvellium', folder]) files = await files.getDirectoryHandle(name);
        for await (const name of (files as unknown as { keys(): AsyncIterable<string> }).keys()) names.push(name);
      } catch {}
      return names;
    }, folder);
  const images = 'Orvellium Images';
  await page.goto(`${server.url}/icon.svg`);
  await addFile(images, 'old.jpg');
  // One of the old files is still in use when the app first tries to delete them.
  await page.addInitScript(() => {
    const { removeEntry } = FileSystemDirectoryHandle.prototype;
    FileSystemDirectoryHandle.prototype.removeEntry = async function (name, options) {
      if (name === 'Orvellium' && !localStorage.getItem('tried')) {
        localStorage.setItem('tried', 'yes');
        throw new DOMException('In use', 'NoModificationAllowedError');
      }
      return removeEntry.call(this, name, options);
    };
  });
  await page.goto(server.url);
  await page.getByText('Enter Your Mobile Number').waitFor();
  await expect.poll(() => filesIn(images)).toEqual([]);

  await addFile(images, 'new.jpg');
  // The last thing that a start does is to delete old downloads. So the start is over when this one is gone.
  await addFile('Parts', 'old');
  await page.reload();
  await expect.poll(() => filesIn('Parts')).toEqual([]);
  expect(await filesIn(images)).toEqual(['new.jpg']);
});

test('only one window uses the app at a time, and the first can take it back', async ({ phone }) => {
  const nina = await phone(people.nina);
  const second = await nina.page.context().newPage();
  await second.goto(nina.server.url);
  await expect(second.getByRole('button', { name: 'Nina Paul' })).toBeVisible();
  await expect(nina.page.getByText('Orvellium is open in another window.')).toBeVisible();
  // The second window deletes the tables, as Log Out and "Clean Up" do. The pages in the first window need them again.
  // Only the table `Active` stays, which says who is signed in.
  await second.evaluate(async () => {
    const shell = window as unknown as ShellWindow;
    const [tables] = await shell.runSql([
      { sql: "SELECT name FROM sqlite_master WHERE type='table' AND name NOT LIKE 'sqlite_%' AND name <> 'Active'" },
    ]);
    await shell.runSql(tables!.rows.map(({ name }) => ({ sql: `DROP TABLE "${name}"` })));
  });
  await nina.page.getByRole('button', { name: 'Use it here' }).click();
  await expect(second.getByText('Orvellium is open in another window.')).toBeVisible();
  const rows = await nina.frame('/lms/').evaluate(async () => {
    const shell = parent as unknown as ShellWindow;
    await shell.runSql([{ sql: "INSERT INTO liked_post(pid, uid) VALUES('1', '1')" }]);
    return (await shell.runSql([{ sql: 'SELECT fname FROM Active' }]))[0]!.rows;
  });
  // The table has the names of people in lower case.
  expect(rows).toEqual([{ fname: 'nina' }]);
});

test('the app stays signed in when its person opens the web edition in the same browser', async ({ phone, server }) => {
  const meera = await phone(people.meera);
  const home = await meera.go('Erp');
  const web = await meera.page.context().newPage();
  await web.goto(`${server.url}/login`);
  await new Person(web, server).open(people.kiran.account);
  // Until all its pages are loading, the web edition stores its own account as the open one. It signs in meanwhile: its
  // posts come only after that.
  await expect.poll(() => web.frames().filter(frame => frame.url().includes('account=')).length).toBe(4);
  await expect(web.frameLocator('iframe[title="Share"]').locator('li[data-post]').first()).toBeVisible();
  // Who goes back to the app no longer sees the web edition. It would open its own account again for its first calls.
  await web.evaluate(() => void Object.defineProperty(document, 'hidden', { value: true }));
  /** Browsers without a screen don't tell a page that it is looked at again. */
  const comeBack = () => meera.page.evaluate(() => void document.dispatchEvent(new Event('visibilitychange')));
  // The server answers only the account that was opened last, so the app has to open Meera's again. Here a tap comes sooner.
  const tapIsAnswered = meera.page.waitForResponse(callsOf(receiptService, 'receipts'));
  await meera.page.route(/\/School\/admin\//, async route => {
    await tapIsAnswered;
    await route.continue();
  });
  await comeBack();
  await home.getByRole('button', { name: 'Fee Summary' }).click();
  await expect(home.getByText('Total Paid')).toBeVisible();

  // After a tunnel only the app signs in again: the hidden window would open Kiran's account instead.
  const signIns: string[] = [];
  for (const [name, window] of Object.entries({ app: meera.page, web }))
    window.on('request', request => {
      if (request.url().includes('/School/admin/')) signIns.push(name);
    });
  const isPing = (request: Request) => request.url().endsWith('/ping');
  const windows = [meera.page, web];
  const lost = windows.map(window => window.waitForEvent('requestfailed', isPing));
  await web.context().setOffline(true);
  await Promise.all(lost);
  const found = windows.map(window => window.waitForEvent('requestfinished', isPing));
  await web.context().setOffline(false);
  await Promise.all(found);
  await expect.poll(() => [...new Set(signIns)]).toEqual(['app']);

  await web.goto(`${server.url}/switch`);
  await web.getByRole('button', { name: 'Log Out' }).click();
  await web.getByText('Enter Your Mobile Number').waitFor();
  // The app may have noticed the Log Out by itself, and is loaded anew then.
  await comeBack().catch(() => {});
  await expect(meera.page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('the app closes the pages of its person when somebody else has signed in in the web edition', async ({
  phone,
  server,
}) => {
  const meera = await phone(people.meera);
  const web = await meera.page.context().newPage();
  // In a tunnel, the app doesn't hear of the Log Out before somebody else signs in.
  await meera.page.route('**/*', route => route.abort());
  await web.goto(`${server.url}/switch`);
  await web.getByRole('button', { name: 'Log Out' }).click();
  await web.getByText('Enter Your Mobile Number').waitFor();
  await signInAtDesk(web, server, people.nina.number);
  await meera.page.unroute('**/*');
  // The app looks for news after the tunnel, and so asks the server for the accounts. It may have noticed the end of the
  // tunnel by itself, and is loaded anew then.
  const endTunnel = () => {
    for (const name of ['offline', 'online']) window.dispatchEvent(new Event(name));
  };
  await meera.page.evaluate(endTunnel).catch(() => {});
  await expect(meera.page.getByRole('button', { name: people.nina.account })).toBeVisible();
  await expect(meera.page.getByRole('navigation', { name: 'Modules' })).toBeHidden();
});

test('what was sent and answered in one window is not left as it was in another', async ({ phone, server }) => {
  const first = await phone(people.nina);
  const second = new Person(await first.page.context().newPage(), server);
  const message = (person: Person) => person.module('Chat').getByRole('textbox', { name: 'Message' });
  const openThread = async (person: Person) => groupRow(await person.go('Chat'), '7 B').click();
  const openPractice = async (person: Person) => {
    const exam = await openExams(person);
    await exam.getByRole('button', { name: 'Start, Plants, practice - Science' }).click();
    await exam.getByRole('button', { name: 'Continue' }).click();
    await exam.getByText('The green parts').click();
    return exam;
  };
  await openThread(first);
  await message(first).fill('May I');
  await second.page.goto(server.url);
  await second.open(people.nina.account);
  await openThread(second);
  await expect(message(second)).toHaveValue('May I');
  await message(second).fill('May I bring a friend?');
  await second.module('Chat').getByRole('button', { name: 'Send', exact: true }).click();
  await second.module('Chat').getByRole('button', { name: 'Back' }).click();

  const useHere = ({ page }: Person) => page.getByRole('button', { name: 'Use it here' }).click();
  await useHere(first);
  await expect(message(first)).toHaveValue('');
  await first.module('Chat').getByRole('button', { name: 'Back' }).click();
  const examInFirst = await openPractice(first);
  await examInFirst.getByRole('radio', { name: 'The green parts' }).click();
  await useHere(second);
  const examInSecond = await openPractice(second);
  await examInSecond.getByRole('radio', { name: 'The root' }).click();
  await useHere(first);
  await expect(examInFirst.getByRole('radio', { name: 'The root' })).toBeChecked();
});

test('a double tap on "Post" posts once, and its second tap doesn\'t press what appears in its place', async ({
  person,
}) => {
  const isha = await person();
  const { page } = isha;
  await isha.signIn(people.isha.number);
  await isha.open('Isha Nair');
  const share = await isha.go('Share');
  // Each post of the club has a button with the club's name, which opens its page.
  await share.getByRole('button', { name: 'Science Club' }).first().click();
  const cases = [
    { taps: 2, gapMs: 120, replyMs: 0 },
    { taps: 3, gapMs: 120, replyMs: 0 },
    { taps: 2, gapMs: 400, replyMs: 0 },
    // The reply takes so long that the person taps once more.
    { taps: 2, gapMs: 1500, replyMs: 1300 },
  ];
  for (const { taps, gapMs, replyMs } of cases) {
    const text = `Telescopes, ${taps} taps in ${gapMs} ms`;
    // The address of every call to the server ends in ".dwr".
    await page.route('**/*.dwr', async route => {
      await new Promise(done => setTimeout(done, replyMs));
      await route.continue();
    });
    await share.getByRole('button', { name: 'Write Something' }).click();
    await share.getByPlaceholder('Type a message').fill(text);
    const post = share.getByRole('button', { name: 'Post', exact: true });
    // A person needs at least this long to type. Later taps don't count as part of an earlier double tap.
    await page.waitForTimeout(600);
    const box = (await post.boundingBox())!;
    // The taps come at this pace even when the page takes longer to handle one.
    const pendingTaps: Promise<void>[] = [];
    for (let tap = 0; tap < taps; tap++) {
      pendingTaps.push(page.touchscreen.tap(box.x + box.width / 2, box.y + box.height / 2));
      await page.waitForTimeout(gapMs);
    }
    await Promise.all(pendingTaps);
    await expect(share.getByText(text)).toHaveCount(1);
    await expect(page.getByRole('button', { name: 'Share' })).toHaveAttribute('aria-current', 'page');
    await expect(share.getByRole('heading', { name: 'Science Club' })).toBeVisible();
    await page.unrouteAll({ behavior: 'wait' });
  }
});

test('a person can leave a screen during a slow save, and is told when it has ended', async ({ phone }) => {
  const asha = await phone(people.asha);
  const { page } = asha;
  const home = await asha.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Calendar', exact: true }).click();
  const name = home.getByLabel('Name', { exact: true });
  const beginEntry = async (text: string) => {
    await home.getByRole('button', { name: 'Add', exact: true }).click();
    await name.fill(text);
  };
  await beginEntry('Lake Day');
  for (const label of ['Start Date', 'End Date']) await home.getByLabel(label).fill(dayFrom());

  let letSaveContinue = () => {};
  const saveCanContinue = new Promise<void>(done => {
    letSaveContinue = done;
  });
  await page.route('**/*.dwr', async (route, request) => {
    // Texts are encoded in a request, so the two words have no plain blank between them.
    if (/Lake.+Day/.test(request.postData() ?? '')) await saveCanContinue;
    await route.continue();
  });
  await home.getByRole('button', { name: 'Save' }).click();
  const question = home.getByRole('dialog', { name: 'Still saving' });
  // While the app saves, it covers the whole screen except for the back button.
  const backButton = (await home.getByRole('button', { name: 'Back' }).boundingBox())!;
  const tapBackButton = () =>
    page.touchscreen.tap(backButton.x + backButton.width / 2, backButton.y + backButton.height / 2);
  await tapBackButton();
  await question.getByRole('button', { name: 'No' }).click();
  await expect(name).toHaveValue('Lake Day');
  await page.goBack();
  await question.getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('heading', { name: 'Calendar' })).toBeVisible();

  // The late reply doesn't change the entry that was begun in the meantime.
  await beginEntry('Hill Day');
  letSaveContinue();
  await expect(page.getByText('What you left has been saved.')).toBeVisible();
  await expect(name).toHaveValue('Hill Day');
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('dialog', { name: 'Leave without saving ?' }).getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('heading', { name: 'Calendar' })).toBeVisible();
  await expect(home.getByText('Lake Day')).toBeVisible();

  // Once an entry is saved, the person can go back without a question, even if the list is still loading.
  await beginEntry('Sea Day');
  for (const label of ['Start Date', 'End Date']) await home.getByLabel(label).fill(dayFrom());
  // Only the call that saves the entry gets a reply.
  await page.route('**/*.dwr', () => {});
  await page.route(callsOf(calendarService, 'addEntry'), route => route.continue());
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Added Successfully')).toBeVisible();
  await tapBackButton();
  await expect(home.getByRole('heading', { name: 'Calendar' })).toBeVisible();
});

test('a refused change still counts as unsaved after the slow save of an earlier screen has succeeded', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const { page } = asha;
  const home = await asha.go('Erp');
  await home
    .getByRole('list', { name: 'Figures' })
    .getByRole('button', { name: /Enquiry/ })
    .click();
  await home.getByRole('button', { name: /^All/ }).click();
  const enquiries = home.getByRole('list', { name: 'Enquiries' }).getByRole('button');
  const changeAddress = async (index: number, address: string) => {
    await enquiries.nth(index).click();
    await home.getByLabel('Address').fill(address);
    await home.getByRole('button', { name: 'Save' }).click();
  };
  let letFirstSaveContinue = () => {};
  const firstSaveCanContinue = new Promise<void>(done => {
    letFirstSaveContinue = done;
  });
  await page.route(callsOf(enquiryService, 'changeEnquiry'), async (route, request) => {
    if (request.postData()?.includes('Hillside')) return route.fulfill({ status: 403, body: 'Refused today' });
    await firstSaveCanContinue;
    return route.continue();
  });
  await changeAddress(0, 'Lakeside');
  await page.goBack();
  await home.getByRole('dialog', { name: 'Still saving' }).getByRole('button', { name: 'Yes' }).click();
  await changeAddress(1, 'Hillside');
  await expect(page.getByText('Refused today')).toBeVisible();
  letFirstSaveContinue();
  await expect(page.getByText('What you left has been saved.')).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(home.getByRole('dialog', { name: 'Leave without saving ?' })).toBeVisible();
});

test('texts whose saving has hung are still in their forms after a change of account, and are saved only once', async ({
  phone,
  person,
}) => {
  const asha = await phone(people.asha);
  const office = asha.service(peopleService);
  const { id } = (await office.staff()).staff.find(({ name }) => name === 'Ravi Sen')!;
  const rightsOfRavi = ['addNotice', 'calendar', 'erp'] as const;
  await office.changeRights({ member: id, access: accessText(rightsOfRavi.map(tokenOf)) });
  /** How many of the two entries are stored: first the holiday, then the notice. */
  const storedCounts = async () => {
    const { entries } = await asha.service(calendarService).entries({ year: dayFrom().slice(0, 4) });
    const { rows } = await asha.service(noticeService).notices({ direction: 'first', anchor: noAnchor });
    return [
      entries.filter(({ name }) => name === 'Lake Day').length,
      rows.filter(({ text }) => text === 'Bring boats').length,
    ];
  };

  const ravi = await person();
  const { page } = ravi;
  await ravi.signIn(people.ravi.number);
  await ravi.open('Greenfield');
  const home = await ravi.go('Erp');
  const press = (name: string) => home.getByRole('button', { name, exact: true }).click();
  const leaveDuringSave = async () => {
    await page.goBack();
    await home.getByRole('dialog', { name: 'Still saving' }).getByRole('button', { name: 'Yes' }).click();
  };
  const writeNotice = async () => {
    await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
    return home.getByPlaceholder('Type a message');
  };
  const addEntry = async () => {
    await home.getByRole('tab', { name: 'More' }).click();
    await press('Calendar');
    await press('Add');
    return home.getByLabel('Name', { exact: true });
  };

  // The server stores the notice, but its reply never arrives. The holiday never reaches the server.
  await page.route(callsOf(noticeService, 'addNotice'), async route => void (await route.fetch()), { times: 1 });
  await page.route(callsOf(calendarService, 'addEntry'), () => {}, { times: 1 });
  await (await writeNotice()).fill('Bring boats');
  await press('Send');
  await expect.poll(storedCounts).toEqual([0, 1]);
  await leaveDuringSave();
  await (await addEntry()).fill('Lake Day');
  for (const label of ['Start Date', 'End Date']) await home.getByLabel(label).fill(dayFrom());
  await press('Save');
  await leaveDuringSave();
  await press('Back');
  await page.getByRole('button', { name: 'Switch' }).click();
  await ravi.open('Summit');
  await page.getByRole('button', { name: 'Switch' }).click();
  await ravi.open('Greenfield');
  await ravi.go('Erp');
  await expect(page.getByText('Perhaps not saved: Notice, Add Holidays / Events.')).toBeVisible();

  await expect(await writeNotice()).toHaveValue('Bring boats');
  await press('Send');
  await expect(page.getByText('Notice Created Successfully')).toBeVisible();
  await press('Back');
  await expect(await addEntry()).toHaveValue('Lake Day');
  await press('Save');
  await expect(page.getByText('Added Successfully')).toBeVisible();
  expect(await storedCounts()).toEqual([1, 1]);
});
