import { calendarService } from '../contract/services/calendar.ts';
import { noticeService } from '../contract/services/notices.ts';
import { peopleService } from '../contract/services/people.ts';
import { callsOf, dayFrom, expect, type Person, people, test } from './fixture.ts';

const back = async (person: Person) => {
  await person.page.goBack();
  // A burst of presses counts once: the shell waits for its end.
  await person.page.waitForTimeout(500);
};

test('accounts open, switch and come back as they were left', async ({ person, server }) => {
  const ravi = await person();
  const { page } = ravi;
  await ravi.signIn(people.ravi.number);
  const logins: string[] = [];
  page.on('request', request => {
    if (request.url().includes('/admin/')) logins.push(request.url());
  });
  await ravi.open('Greenfield');
  await expect(page.getByRole('button', { name: 'Share' })).toHaveAttribute('aria-current', 'page');
  await ravi.go('Chat');
  // A page hears that it is left. What it does wrong then holds nobody up.
  await ravi.frame('/chat/').evaluate(() => {
    const unsetFrameFocus = () => {
      Object.assign(window, { mark: 'kept' });
      throw new Error('Of this page alone');
    };
    Object.assign(window, { unsetFrameFocus });
  });
  await back(ravi);
  await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();
  await ravi.open('Greenfield');
  await expect(page.getByRole('button', { name: 'Chat' })).toHaveAttribute('aria-current', 'page');
  expect(await ravi.frame('/chat/').evaluate(() => (window as never as { mark: string }).mark)).toBe('kept');
  expect(logins).toHaveLength(1);

  // Two rows tapped: the last one opens.
  await ravi.go('Switch');
  await page.getByRole('button', { name: 'Ravi Sen' }).evaluateAll(([first, second]) => {
    (second as HTMLElement).click();
    (first as HTMLElement).click();
  });
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  const chat = await ravi.started('/chat/');
  expect(chat.url()).toContain('chat/index');

  // An account that the server forgot is opened again behind the person's back.
  await page.context().clearCookies({ name: 'ovUserLoginKey' });
  await chat.evaluate(() =>
    (window as never as { callQueue: object[] }).callQueue.push({ success: 'rfshChtClick', param: [] }),
  );
  const isOpen = async () => (await page.context().cookies()).some(({ name }) => name === 'ovUserLoginKey');
  await expect.poll(isOpen).toBe(true);

  // Somebody else's session ends here: the row is refused and the list stays usable.
  await ravi.go('Switch');
  // A module that calls the server now would find out first, and lead to the sign-in.
  await page.route('**/Orvell/**', () => {});
  await page.context().clearCookies();
  await page.getByRole('button', { name: 'Summit' }).click();
  await expect(page.getByText('This account could not be opened.')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Summit' })).toHaveAttribute('aria-current', 'false');
  await back(ravi);
  await expect(page.getByText('Do you want to exit ?')).toBeVisible();
  await back(ravi);
  await expect(page.getByText('Do you want to exit ?')).toBeHidden();
  expect(server.url).toBeTruthy();
});

test('the next start shows the accounts at once, and a tap counts before the app has started', async ({ person }) => {
  const ravi = await person();
  const { page } = ravi;
  await ravi.signIn(people.ravi.number);
  await expect.poll(() => page.evaluate(() => localStorage.getItem('drawn'))).toContain('Summit');
  await page.addInitScript(() => {
    const tap = () => {
      const [, second] = document.querySelectorAll<HTMLElement>('#home .row');
      second?.click();
      Object.assign(window, { tapped: second?.textContent });
    };
    if (window.top === window) document.addEventListener('DOMContentLoaded', tap);
  });
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).waitFor();
  const opened = await page.evaluate(() => JSON.parse(localStorage.getItem('aobj') ?? '{}').oname as string);
  expect(await page.evaluate(() => (window as never as { tapped: string }).tapped)).toContain(opened.split(' ')[0]);

  await ravi.go('Switch');
  await page.getByRole('button', { name: 'Log Out' }).click();
  await page.getByText('Enter Your Mobile Number').waitFor();
  expect(await page.evaluate(() => localStorage.getItem('drawn'))).toBeNull();
});

test('a save waits until its account is open again, and Log Out leaves nothing on the phone', async ({ phone }) => {
  const asha = await phone(people.asha);
  const office = await asha.go('Erp');
  await office.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  const text = office.getByPlaceholder('Type a message');
  await text.fill('Written while the server restarted');
  await asha.page.context().clearCookies({ name: 'ovUserLoginKey' });
  await office.getByRole('button', { name: 'Send' }).click();
  await expect(text).toHaveValue('');
  await text.fill('Half a notice');
  await office.getByRole('button', { name: 'Back' }).click();
  await expect(office.getByText('Written while the server restarted')).toBeVisible();

  // What only she can finish would go.
  await asha.go('Switch');
  await asha.page.getByRole('button', { name: 'Log Out' }).click();
  await expect(asha.page.getByText('Not sent yet: 1 draft')).toBeVisible();
  await asha.page.getByRole('button', { name: 'No' }).click();
  await expect(asha.page.getByRole('heading', { name: 'Users' })).toBeVisible();

  // Whoever has the phone next finds nothing of hers on it, also when she closes the app at once.
  await asha.page.getByRole('button', { name: 'Log Out' }).click();
  await asha.page.getByRole('button', { name: 'Yes' }).evaluate(button => {
    (button as HTMLElement).click();
    location.reload();
  });
  await asha.page.getByText('Enter Your Mobile Number').waitFor();
  const left = () =>
    asha.page.evaluate(async () => {
      const shell = window as unknown as { runSql(list: object[]): Promise<{ rows: { name: string }[] }[]> };
      const [tables] = await shell.runSql([{ sql: "SELECT name FROM sqlite_master WHERE type='table'" }]);
      return [...tables!.rows.map(({ name }) => name), ...Object.keys(localStorage)].filter(name =>
        /notification|Post|Cht_Msg|FileSchema|draft|aobj|opened|gpdta/.test(name),
      );
    });
  await expect.poll(left).toEqual([]);
});

test('frames share the one database: in order, whole or not at all', async ({ person, server }) => {
  const nina = await person();
  const { page } = nina;
  // A window closed in its first moment: the database's folder is there, but not all of its files.
  await page.goto(`${server.url}/icon.svg`);
  await page.evaluate(async () => {
    let folder = await navigator.storage.getDirectory();
    for (const name of ['.orvellium', '.opaque']) folder = await folder.getDirectoryHandle(name, { create: true });
    await folder.getFileHandle('first', { create: true });
  });
  await nina.signIn(people.nina.number);
  await nina.open('Nina Paul');
  const frame = nina.frame('/lms/');
  const answers = await frame.evaluate(async () => {
    const shell = parent as unknown as { sqlQueue: object[]; runSql(list: object[]): Promise<{ rows: object[] }[]> };
    const record = new Promise<{ success: string; param: unknown[] }>(done => {
      // What a separately installed page does: jobs in, a record on its own queue out.
      Object.assign(window, { callQueue: { push: done } });
    });
    const job = { module: 'elearn', code: 'update', obj: [], param: [] };
    shell.sqlQueue.push(
      { ...job, query: 'CREATE TABLE t(a unique)' },
      { ...job, code: 'batch', query: 'INSERT INTO t VALUES(?)', obj: [['1'], ['2'], null, ['3']] },
      { ...job, code: 'select', query: 'SELECT a FROM t ORDER BY a', success: 'seen', param: ['x'] },
    );
    const { success, param } = await record;
    const rows = param[1] as { length: number; item(at: number): object };
    const [direct] = await shell.runSql([{ sql: 'SELECT count(*) n FROM t' }]);
    return [success, param[0], rows.length, rows.item(1), direct!.rows];
  });
  expect(answers).toEqual(['seen', 'x', 2, { a: '2' }, [{ n: 2 }]]);

  // The second row breaks the key: none is kept, and the person gets a way out.
  const fail = () =>
    nina.frame('/lms/').evaluate(() => {
      const query = 'INSERT INTO t VALUES(?) -- a&b=50%';
      (parent as never as { sqlQueue: object[] }).sqlQueue.push({
        module: 'elearn',
        code: 'batch',
        query,
        obj: [['4'], ['1']],
      });
    });
  for (const button of ['Restart App', 'Troubleshoot', 'Clean Up']) {
    await fail();
    await expect(page.getByRole('heading', { name: 'Something Went Wrong' })).toBeVisible();
    await page.getByRole('button', { name: button }).click();
    await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();
    await nina.open('Nina Paul');
  }
  const left = await nina.frame('/lms/').evaluate(async () => {
    const shell = parent as unknown as { runSql(list: object[]): Promise<{ rows: { n: number }[] }[]> };
    const [kept] = await shell.runSql([{ sql: 'SELECT count(*) n FROM t' }]);
    return [kept!.rows[0]!.n, JSON.parse(localStorage.getItem('errcnt')!).cnt];
  });
  expect(left).toEqual([2, 0]);
});

test('a second window takes the app over, and gives it back', async ({ phone }) => {
  const nina = await phone(people.nina);
  const second = await nina.page.context().newPage();
  await second.goto(nina.server.url);
  await expect(second.getByRole('button', { name: 'Nina Paul' })).toBeVisible();
  await expect(nina.page.getByText('Orvellium is open in another window.')).toBeVisible();
  // Log Out and Clean Up there take the tables of the pages that are open here.
  await second.evaluate(async () => {
    const shell = window as unknown as { runSql(list: object[]): Promise<{ rows: { name: string }[] }[]> };
    const [tables] = await shell.runSql([
      { sql: "SELECT name FROM sqlite_master WHERE type='table' AND name NOT LIKE 'sqlite_%' AND name <> 'Active'" },
    ]);
    await shell.runSql(tables!.rows.map(({ name }) => ({ sql: `DROP TABLE "${name}"` })));
  });
  await nina.page.getByRole('button', { name: 'Use it here' }).click();
  await expect(second.getByText('Orvellium is open in another window.')).toBeVisible();
  const rows = await nina.frame('/lms/').evaluate(async () => {
    const shell = parent as unknown as { runSql(list: object[]): Promise<{ rows: object[] }[]> };
    await shell.runSql([{ sql: "INSERT INTO liked_post(pid, uid) VALUES('1', '1')" }]);
    return (await shell.runSql([{ sql: 'SELECT fname FROM Active' }]))[0]!.rows;
  });
  expect(rows).toEqual([{ fname: 'nina' }]);
});

test('the second half of a double tap never hits what came on view beneath', async ({ person }) => {
  const isha = await person();
  const { page } = isha;
  await isha.signIn(people.isha.number);
  await isha.open('Isha Nair');
  const share = await isha.go('Share');
  await share.getByRole('button', { name: 'Science Club' }).first().click();
  // Twice, thrice, and once more because the reply takes long.
  for (const [taps, gap, delay] of [
    [2, 120, 0],
    [3, 120, 0],
    [2, 400, 0],
    [2, 1500, 1300],
  ] as const) {
    const text = `Telescopes, ${taps} taps in ${gap} ms`;
    await page.route('**/*.dwr', async route => {
      await new Promise(done => setTimeout(done, delay));
      await route.continue();
    });
    await share.getByRole('button', { name: 'Write Something' }).click();
    await share.getByPlaceholder('Type a message').fill(text);
    const post = share.getByRole('button', { name: 'Post', exact: true });
    // Nobody writes faster: the screen has slid in, and what is tapped now is not the end of the taps before.
    await page.waitForTimeout(600);
    const foot = (await post.boundingBox())!;
    // The finger keeps its pace, however long the page takes for each tap.
    const sent: Promise<void>[] = [];
    for (let tap = 0; tap < taps; tap++) {
      sent.push(page.touchscreen.tap(foot.x + foot.width / 2, foot.y + foot.height / 2));
      await page.waitForTimeout(gap);
    }
    await Promise.all(sent);
    await expect(share.getByText(text)).toHaveCount(1);
    await expect(page.getByRole('button', { name: 'Share' })).toHaveAttribute('aria-current', 'page');
    await expect(share.getByRole('heading', { name: 'Science Club' })).toBeVisible();
    await page.unrouteAll({ behavior: 'wait' });
  }
});

test('who does not want to wait for a slow save can leave, and hears what became of it', async ({ phone }) => {
  const asha = await phone(people.asha);
  const { page } = asha;
  const home = await asha.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Calendar', exact: true }).click();
  const name = home.getByLabel('Name', { exact: true });
  const write = async (text: string) => {
    await home.getByRole('button', { name: 'Add', exact: true }).click();
    await name.fill(text);
  };
  await write('Lake Day');
  for (const label of ['Start Date', 'End Date']) await home.getByLabel(label).fill(dayFrom());

  let answer = () => {};
  const held = new Promise<void>(done => {
    answer = done;
  });
  await page.route('**/*.dwr', async (route, request) => {
    if (/Lake.+Day/.test(request.postData() ?? '')) await held;
    await route.continue();
  });
  await home.getByRole('button', { name: 'Save' }).click();
  const question = home.getByRole('dialog', { name: 'Still saving' });
  // The page is covered; the way back isn't.
  const back = (await home.getByRole('button', { name: 'Back' }).boundingBox())!;
  await page.touchscreen.tap(back.x + back.width / 2, back.y + back.height / 2);
  await question.getByRole('button', { name: 'No' }).click();
  await expect(name).toHaveValue('Lake Day');
  await page.goBack();
  await question.getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('heading', { name: 'Calendar' })).toBeVisible();

  // Nothing that was begun since suffers from the late answer.
  await write('Hill Day');
  answer();
  await expect(page.getByText('What you left has been saved.')).toBeVisible();
  await expect(name).toHaveValue('Hill Day');
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('dialog', { name: 'Leave without saving ?' }).getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('heading', { name: 'Calendar' })).toBeVisible();
  await expect(home.getByText('Lake Day')).toBeVisible();

  // What is stored is no reason to ask, however long the lists take to follow.
  await write('Sea Day');
  for (const label of ['Start Date', 'End Date']) await home.getByLabel(label).fill(dayFrom());
  await page.route(/\/(?!.*addHol)[^/]+\.dwr/, () => {});
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Added Successfully')).toBeVisible();
  await page.touchscreen.tap(back.x + back.width / 2, back.y + back.height / 2);
  await expect(home.getByRole('heading', { name: 'Calendar' })).toBeVisible();
});

test('whoever opens another account during saves that hang finds what was written, and saves it once', async ({
  phone,
  person,
}) => {
  const asha = await phone(people.asha);
  const office = asha.service(peopleService);
  const { id } = (await office.staff()).staff.find(({ name }) => name === 'Ravi Sen')!;
  await office.changeRights({ member: id, access: '@mnMnu_17@mnMnu_35@mERP' });
  const stored = async () => {
    const { entries } = await asha.service(calendarService).entries({ year: dayFrom().slice(0, 4) });
    const { rows } = await asha.service(noticeService).notices({ direction: 'first', anchor: '0' });
    return [
      entries.filter(({ name }) => name === 'Lake Day').length,
      rows.filter(({ text }) => text === 'Bring boats').length,
    ];
  };

  const ravi = await person();
  const { page } = ravi;
  await ravi.signIn(people.ravi.number);
  await ravi.open(/Greenfield/i);
  const home = await ravi.go('Erp');
  const press = (name: string) => home.getByRole('button', { name, exact: true }).click();
  const leave = async () => {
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

  // One is stored and its answer hangs, the other never arrives.
  await page.route(callsOf(noticeService, 'addNotice'), async route => void (await route.fetch()), { times: 1 });
  await page.route(callsOf(calendarService, 'addEntry'), () => {}, { times: 1 });
  await (await writeNotice()).fill('Bring boats');
  await press('Send');
  await expect.poll(stored).toEqual([0, 1]);
  await leave();
  await (await addEntry()).fill('Lake Day');
  for (const label of ['Start Date', 'End Date']) await home.getByLabel(label).fill(dayFrom());
  await press('Save');
  await leave();
  await press('Back');
  await page.getByRole('button', { name: 'Switch' }).click();
  await ravi.open(/Summit/i);
  await page.getByRole('button', { name: 'Switch' }).click();
  await ravi.open(/Greenfield/i);
  await ravi.go('Erp');
  await expect(page.getByText('Perhaps not saved: Notice, Add Holidays / Events.')).toBeVisible();

  await expect(await writeNotice()).toHaveValue('Bring boats');
  await press('Send');
  await expect(page.getByText('Notice Created Successfully')).toBeVisible();
  await press('Back');
  await expect(await addEntry()).toHaveValue('Lake Day');
  await press('Save');
  await expect(page.getByText('Added Successfully')).toBeVisible();
  expect(await stored()).toEqual([1, 1]);
});
