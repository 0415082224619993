/** The web edition: an office at its PC, and a family at the computer that it shares. */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, people, signInAtDesk, startServer, test } from './fixture.ts';

test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false });

test('the office signs in on a page and works beside the news, with a menu for everything', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  await expect(page).toHaveURL(`${server.url}/school`);
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Erp' }).click();
  const [erp, share] = ['Erp', 'Share'].map(title => page.frameLocator(`iframe[title="${title}"]`));
  await expect(share!.getByText('Our water rocket')).toBeVisible();
  const menu = erp!.getByRole('navigation', { name: 'Erp' });
  await menu.getByRole('button', { name: 'Notice' }).click();
  await expect(erp!.getByRole('heading', { name: 'Notice', level: 1 })).toBeVisible();
  await expect(menu.getByRole('button', { name: 'Notice' })).toHaveAttribute('aria-current', 'page');
  await menu.getByRole('button', { name: 'Drive' }).click();
  await expect(erp!.getByRole('tabpanel', { name: 'Drive' })).toBeVisible();
  await menu.getByRole('button', { name: 'Calendar' }).click();
  await erp!.getByRole('heading', { name: 'Calendar' }).waitFor();
  await page.goBack();
  await expect(erp!.getByRole('heading', { name: 'Drive' })).toBeVisible();
  await menu.getByRole('button', { name: 'Home', exact: true }).click();
  await expect(erp!.getByRole('heading', { name: /^\d{4}-\d\d$/ })).toBeVisible();
  // What the home leads to has its entry in the menu too.
  await erp!.getByRole('list', { name: 'Figures' }).getByRole('button', { name: /Dues$/ }).click();
  await expect(menu.getByRole('button', { name: 'Dues' })).toHaveAttribute('aria-current', 'page');
  // A reload leads back there.
  await page.reload();
  await expect(erp!.getByRole('heading', { name: 'Dues', level: 1 })).toBeVisible();
  await expect(menu.getByRole('button', { name: 'Dues' })).toHaveAttribute('aria-current', 'page');

  // Who comes back is led on; to another host, never.
  await page.goto(`${server.url}/login`);
  await expect(page).toHaveURL(`${server.url}/school`);
  await modules.getByRole('button', { name: 'Switch' }).click();
  await expect(page).toHaveURL(`${server.url}/switch`);
  await page.context().addCookies([{ name: 'autourl', value: '"http://localhost:1/school"', url: server.url }]);
  await page.goto(`${server.url}/login`);
  await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();

  // Without the server nobody is led into an empty page.
  await server.stop();
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  await expect(page.getByText('No internet connection.').first()).toBeVisible();
  await expect(page).toHaveURL(`${server.url}/login`);
  await server.start();
  await page.goto(`${server.url}/logout`);
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('lists are tables, and stay beside what they open', async ({ page, server }) => {
  await page.setViewportSize({ width: 1440, height: 900 });
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Erp' }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  await erp
    .getByRole('button', { name: /Student$/ })
    .first()
    .click();
  await erp.getByRole('button', { name: /7 - B/ }).click();
  const students = erp.getByRole('table', { name: 'Students' });
  await expect(students.getByRole('columnheader')).toHaveText([
    'Name',
    'Phone',
    'Email',
    'Father',
    'Mother',
    'Address',
  ]);
  await students.getByRole('button', { name: 'Meera Das' }).click();
  const name = erp.getByRole('textbox', { name: 'Name' });
  await expect(name).toHaveValue('Meera Das');
  // What was written there is asked for before another one takes its place.
  await name.fill('Meera D');
  const nina = erp.getByRole('list', { name: 'Students' }).getByRole('button', { name: 'Nina Paul' });
  await nina.click();
  await erp.getByRole('button', { name: 'No', exact: true }).click();
  await expect(name).toHaveValue('Meera D');
  await nina.click();
  await erp.getByRole('button', { name: 'Yes' }).click();
  await expect(name).toHaveValue('Nina Paul');
  // A reload leads back to the student, and from there the way is as before.
  await page.reload();
  await expect(name).toHaveValue('Nina Paul');
  await erp.getByRole('button', { name: 'Back' }).last().click();
  await expect(students).toBeVisible();

  // A receipt opens beside the others, and goes with its place there.
  await erp.getByRole('navigation', { name: 'Erp' }).getByRole('button', { name: 'Home', exact: true }).click();
  await erp.getByRole('button', { name: 'Search' }).click();
  await erp.getByPlaceholder('search ...').fill('meera');
  await erp.getByRole('button', { name: /Meera Das/ }).click();
  await erp.getByRole('button', { name: 'Fee Summary' }).click();
  const receipts = erp.getByRole('table', { name: 'Receipts' });
  await expect(receipts.getByRole('row')).toHaveCount(3);
  await receipts.getByRole('button').first().click();
  await expect(erp.getByRole('list', { name: 'Receipts' }).getByRole('listitem')).toHaveCount(2);
  await erp.getByRole('button', { name: 'Cancel Receipt' }).click();
  await erp.getByRole('button', { name: 'Yes' }).click();
  await expect(receipts.getByRole('row')).toHaveCount(2);

  await modules.getByRole('button', { name: 'Chat' }).click();
  const chat = page.frameLocator('iframe[title="Chat"]');
  for (const group of ['7 B', 'Staff']) {
    await chat
      .getByRole('list', { name: 'Groups' })
      .getByRole('button', { name: new RegExp(`^${group}`) })
      .first()
      .click();
    await expect(chat.getByRole('heading', { name: group, exact: true })).toBeVisible();
  }

  // Without a connection a message waits; Log Out asks before it throws it away.
  await page.route('**/*ChatService*', route => route.abort());
  await chat.getByRole('textbox', { name: 'Message' }).fill('The hall is free');
  await page.keyboard.press('Enter');
  await expect(chat.getByText('The hall is free').first()).toBeVisible();
  await chat.getByRole('textbox', { name: 'Message' }).fill('And the');
  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page.getByText('Not sent yet: 1 message and 1 draft')).toBeVisible();
  await page.unrouteAll();
  await expect(page.getByRole('button', { name: 'No' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(page).toHaveURL(`${server.url}/school`);
  await expect
    .poll(() => page.evaluate(() => Object.keys(localStorage).some(key => key.startsWith('chtout'))))
    .toBe(false);
  await chat.getByRole('textbox', { name: 'Message' }).fill('');
  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('a teacher marks a class with the keyboard, cell by cell, and reads the other subjects beside', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, people.ravi.number);
  await page
    .getByRole('button', { name: /Greenfield/ })
    .first()
    .click();
  await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
  const chat = page.frameLocator('iframe[title="Chat"]');
  await chat.getByRole('button', { name: 'Options, 7 B' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByLabel('Subject').selectOption('English');
  const cell = (name: string) => chat.getByRole('textbox', { name: `Marks, ${name}` });
  await expect(cell('Meera Das')).toBeFocused();
  await page.keyboard.type('101');
  await expect(page.getByText('Maximum marks is 100')).toBeVisible();
  await page.keyboard.press('ControlOrMeta+a');
  for (const key of ['8', '8', 'Enter']) await page.keyboard.press(key);
  await expect(cell('Nina Paul')).toBeFocused();
  // Below the last one there is nothing but to save.
  for (const key of ['a', 'Enter']) await page.keyboard.press(key);
  await expect(page.getByText('Saved Successfully')).toBeVisible();
  await expect(cell('Nina Paul')).toHaveValue('Abs');
  await chat.getByRole('columnheader', { name: 'Hindi' }).getByRole('button').click();
  // The cursor comes with the subject's marks; Escape before them would give them up.
  await expect(chat.locator('input:focus')).toBeVisible();
  await expect(chat.getByRole('row', { name: /Meera Das/ })).toContainText('88');

  await page.keyboard.press('Escape');
  await chat.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
  const late = chat.getByRole('checkbox', { name: 'L, Nina Paul' });
  await late.focus();
  await page.keyboard.press('Space');
  await expect(late).toBeChecked();
  await page.keyboard.press('Enter');
  await expect(page.getByText('Saved Successfully').last()).toBeVisible();
  await expect(late).toBeChecked();
});

test('two windows have an account each, also after a reload', async ({ page, server }) => {
  await signInAtDesk(page, server, people.ravi.number);
  await page
    .getByRole('button', { name: /Greenfield/ })
    .first()
    .click();
  await expect(page).toHaveURL(`${server.url}/school`);
  const other = await page.context().newPage();
  await other.goto(`${server.url}/switch`);
  await other
    .getByRole('button', { name: /Summit/ })
    .first()
    .click();
  await expect(other).toHaveURL(`${server.url}/coaching`);
  const devices = new Set<string>();
  for (const window of [page, other, page]) {
    await window.reload();
    await window.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
    const chat = window.frameLocator('iframe[title="Chat"]');
    const group = chat
      .getByRole('list', { name: 'Groups' })
      .getByRole('button', { name: window === page ? /^7 B/ : /^Staff/ });
    await group.first().click();
    await chat.getByRole('textbox', { name: 'Message' }).fill('From this window');
    await window.keyboard.press('Enter');
    const sent = chat.getByRole('listitem').filter({ hasText: 'From this window' }).last();
    await expect(sent.getByRole('img', { name: 'Sent', exact: true })).toBeVisible();
    devices.add(await window.evaluate(() => (globalThis as unknown as { getDeviceID(): string }).getDeviceID()));
  }
  // A message says which account's window it comes from.
  expect(devices.size).toBe(2);
});

test('who is held back for dues has one page, and the news beside it as soon as all is paid', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, people.dev.number);
  await page.getByRole('button', { name: /Dev Roy.*8 A/ }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  await expect(erp.getByText('Fee : 7,500')).toBeVisible();
  const news = page.locator('iframe[title="Share"]');
  await expect(news).toBeHidden();
  await erp.getByRole('button', { name: 'Pay Now' }).click();
  const [bank] = await Promise.all([
    page.context().waitForEvent('page'),
    erp.getByRole('link', { name: 'Pay' }).click(),
  ]);
  await bank.getByRole('button', { name: 'Success' }).click();
  await page.bringToFront();
  await expect(news).toBeVisible();
  await expect(erp.getByText('Fee : 0')).toBeVisible();
});

test('logging out ends every window and leaves nothing on a shared computer', async ({ page, server }) => {
  await signInAtDesk(page, server, people.nina.number);
  await page.getByRole('button', { name: /Nina Paul/ }).click();
  const menu = page.frameLocator('iframe[title="Learn"]').getByRole('navigation', { name: 'Learn' });
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Learn' }).click();
  await menu.getByRole('button', { name: /Science/ }).click();
  await expect(menu.getByRole('button', { name: /Science/ })).toHaveAttribute('aria-current', 'page');

  // Somebody still writes there while the other window clears everything.
  const writing = () => {
    void setInterval(() => localStorage.setItem('draft late', 'Nina'), 10);
  };
  await page
    .frames()
    .find(frame => frame.url().includes('/lms/'))!
    .evaluate(writing);
  const other = await page.context().newPage();
  await other.goto(`${server.url}/switch`);
  await other.getByRole('button', { name: 'Log Out' }).click();
  await other.getByRole('button', { name: 'Yes' }).click();
  for (const window of [other, page]) await expect(window.getByText('Enter Your Mobile Number')).toBeVisible();
  const kept = await page.evaluate(() => JSON.stringify({ ...localStorage }) + document.cookie);
  expect(kept).not.toMatch(/nina|9000000008/i);
});

test('after a new build everybody has to sign in again', async ({ page, server }) => {
  const open = () => page.getByRole('button', { name: /Nina Paul/ }).click();
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await signInAtDesk(page, server, people.nina.number);
  await open();
  await modules.waitFor();
  await page.context().addCookies([{ name: 'edate', value: '"08-Oct-2018"', url: server.url }]);
  await page.reload();
  await expect(page.getByText('You were signed out. Please sign in again.')).toBeVisible();
  await expect(page).toHaveURL(`${server.url}/login`);

  await page.getByLabel('Mobile Number').fill('9000000008');
  await page.keyboard.press('Enter');
  await page.getByText('Enter PIN').waitFor();
  await page.keyboard.type('1234');
  await page.keyboard.press('Enter');
  await open();
  await modules.waitFor();
  await page.reload();
  await modules.waitFor();
  await expect(page).toHaveURL(`${server.url}/school`);
});

test('what was begun lasts through a reload, and the browser asks about the rest', async ({ page, server }) => {
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  const modules = page.getByRole('navigation', { name: 'Modules' });
  const chat = page.frameLocator('iframe[title="Chat"]');
  const openFiles = async (group: RegExp) => {
    await modules.getByRole('button', { name: 'Chat' }).click();
    await chat.getByRole('list', { name: 'Groups' }).getByRole('button', { name: group }).first().click();
    await chat.getByRole('heading', { name: group }).waitFor();
    await chat.getByRole('button', { name: 'Attach Files' }).click();
  };
  const attach = async (name: string) => {
    const choosing = page.waitForEvent('filechooser');
    await chat.getByRole('button', { name: 'Document' }).click();
    await (await choosing).setFiles({ name, mimeType: '', buffer: Buffer.from(name) });
    await chat.getByRole('button', { name: `Remove ${name}` }).waitFor();
  };
  await openFiles(/^7 B/);
  await attach('One.txt');
  await page.reload();
  // The thread is open again.
  await chat.getByRole('heading', { name: /^7 B/ }).waitFor();
  await openFiles(/^Staff/);
  await attach('Two.txt');
  await chat.getByRole('button', { name: 'Back' }).last().click();
  await openFiles(/^7 B/);
  await chat.getByRole('button', { name: 'Remove One.txt' }).click();
  await page.reload();
  await openFiles(/^Staff/);
  await expect(chat.getByRole('button', { name: 'Remove Two.txt' })).toBeVisible();

  await modules.getByRole('button', { name: 'Erp' }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  await erp.getByRole('navigation', { name: 'Erp' }).getByRole('button', { name: 'Area' }).click();
  const area = erp.getByRole('checkbox').first();
  await area.click();
  const chosen = await area.isChecked();
  const asked: string[] = [];
  page.once('dialog', question => {
    asked.push(question.type());
    void question.dismiss();
  });
  await modules.getByRole('button', { name: 'Switch' }).click();
  await expect.poll(() => asked).toEqual(['beforeunload']);
  await expect(area).toBeChecked({ checked: chosen });
  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page.getByText('Not sent yet: 2 drafts')).toBeVisible();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('files open in the page: what can run is saved, and a viewer gets the one file for a while', async ({ page }) => {
  // A viewer as others run them: it fetches the file by its address, without anybody's session.
  const fetched: string[] = [];
  const viewer = createServer(async (request, response) => {
    const address = new URL(request.url!, 'http://viewer').searchParams.get('url')!;
    const file = await fetch(address);
    fetched.push(address);
    response.setHeader('Content-Type', 'text/html').end(`<p>Viewed: ${await file.text()}</p>`);
  }).listen(0, 'localhost');
  await once(viewer, 'listening');
  const { port } = viewer.address() as AddressInfo;
  const server = await startServer({ ORVELLIUM_VIEWER: `http://localhost:${port}/view?embedded=true` });
  try {
    await signInAtDesk(page, server, people.asha.number);
    await page.getByRole('button', { name: /Asha Rao/ }).click();
    await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
    const chat = page.frameLocator('iframe[title="Chat"]');
    await chat
      .getByRole('list', { name: 'Groups' })
      .getByRole('button', { name: /^Staff/ })
      .first()
      .click();
    await chat.getByRole('button', { name: 'Attach Files' }).click();
    const choosing = page.waitForEvent('filechooser');
    await chat.getByRole('button', { name: 'Document' }).click();
    const file = (name: string, text: string) => ({ name, mimeType: '', buffer: Buffer.from(text) });
    await (await choosing).setFiles([
      file('Rules.txt', '<b>No running</b> – ever'),
      file('Plan.docx', 'the plan'),
      file('Trick.html', '<script>parent.tricked = true</script>'),
    ]);
    await chat.getByRole('button', { name: 'Remove Trick.html' }).waitFor();
    await chat.getByRole('button', { name: 'Send', exact: true }).click();
    const sent = (name: string) => chat.getByRole('list', { name: 'Messages' }).getByRole('button', { name }).last();

    await sent('Rules.txt').click();
    const text = page.getByRole('dialog', { name: 'Rules.txt' });
    await expect(text.getByText('<b>No running</b> – ever')).toBeVisible();
    const saving = page.waitForEvent('download');
    await text.getByRole('link', { name: 'Download' }).click();
    expect((await saving).suggestedFilename()).toBe('Rules.txt');
    await page.keyboard.press('Escape');
    await expect(text).toBeHidden();
    await expect(sent('Rules.txt')).toBeVisible();

    await sent('Plan.docx').click();
    await expect(page.frameLocator('#docIframe').getByText('Viewed: the plan')).toBeVisible();
    await page.goBack();
    await expect(page.getByRole('dialog')).toBeHidden();
    const [address] = fetched;
    const status = async (changed: string) => (await fetch(changed)).status;
    expect(await status(address!)).toBe(200);
    expect(await status(address!.replace(/\?.*/, ''))).toBe(404);
    const ticket = new URL(address!).search;
    const other = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
    expect(other.every(name => !name.includes(ticket))).toBe(true);
    await fetch(`${server.url}/clock?now=${new Date(Date.now() + 11 * 60_000).toISOString()}`, { method: 'POST' });
    expect(await status(address!)).toBe(404);

    const trick = page.waitForEvent('download');
    await sent('Trick.html').click();
    expect((await trick).suggestedFilename()).toBe('Trick.html');
    await expect(page.getByRole('dialog')).toBeHidden();
    expect(await page.evaluate(() => 'tricked' in window)).toBe(false);
  } finally {
    viewer.close();
    await server.end();
  }
});

test('sites on hosts of their own know who has signed in, and forget it with the others', async ({ page, server }) => {
  const { port } = new URL(server.url);
  const domain = '.orvellium.localhost';
  const at = (label: string) => `http://${label}${domain}:${port}`;
  Object.assign(server.environment, {
    ORVELLIUM_ORIGINS: ['accounts', 'school', 'coaching'].map(at).join(),
    ORVELLIUM_DOMAIN: domain,
    ORVELLIUM_FILE_SERVER: 'files',
    ORVELLIUM_BOX_SERVER: 'box',
  });
  await server.stop();
  await server.start();
  // As whoever runs the servers edits it.
  const body = readFileSync('dist/web/app/properties.js', 'utf8')
    .replace('mode = 1', 'mode = 2')
    .replace(/scheme: "https:\/\/",\s*domain: "\.test[^"]*"/, `scheme: "http://", domain: "${domain}:${port}"`);
  expect(body).toContain(`${domain}:${port}`);
  await page.context().route('**/properties.js*', route => route.fulfill({ body, contentType: 'text/javascript' }));
  await signInAtDesk(page, { ...server, url: at('accounts') }, '9000000002');
  const open = async (institute: RegExp) => {
    await page.getByRole('button', { name: institute }).first().click();
    return page.getByRole('navigation', { name: 'Modules' });
  };
  await (await open(/Greenfield/)).waitFor();
  await expect(page).toHaveURL(`${at('school')}/school`);
  await expect(page.frameLocator('iframe[title="Share"]').getByText('Our water rocket')).toBeVisible();
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Switch' }).click();
  await expect(page).toHaveURL(`${at('accounts')}/switch`);
  await (await open(/Summit/)).waitFor();
  await expect(page).toHaveURL(`${at('coaching')}/coaching`);
  await page.goto(`${at('accounts')}/login`);
  await expect(page).toHaveURL(`${at('coaching')}/coaching`);

  // Others of the domain read whose site it is, and nothing that opens it.
  const cookies = await page.context().cookies(at('school'));
  const told = cookies.find(({ name }) => name === 'wcookie')!.value;
  const record = JSON.parse(JSON.parse(told));
  expect(record).toMatchObject({
    phone: '9000000002',
    fname: 'ravi',
    lname: 'sen',
    org: 'C',
    fsid: 'files',
    bxid: 'box',
  });
  expect(JSON.parse(record.obj)).toMatchObject({ otype: 'C', phone1: '9000000002' });
  expect(told).not.toMatch(/cookie|euserid/);

  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page).toHaveURL(`${at('accounts')}/login`);
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
  for (const label of ['accounts', 'school', 'coaching']) {
    await page.goto(`${at(label)}/icon.svg`);
    expect(await page.evaluate(() => JSON.stringify({ ...localStorage }) + document.cookie)).not.toMatch(
      /ravi|9000000002/i,
    );
  }
});
