import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { filesIn, writeArchive } from '../build/archives.ts';
import { chatService } from '../contract/services/chat.ts';
import { expect, Person, people, startServer, test } from './fixture.ts';

const firstArchive = 'update_25-03-2023.zip';
const stored = (person: Person, key: string) => person.page.evaluate(name => localStorage.getItem(name), key);

/** A server whose archives can be changed, and somebody with a new phone. */
const changeable = test.extend<{ archives: string; someone: Person }>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants this form
  archives: async ({}, use) => {
    const folder = mkdtempSync(join(tmpdir(), 'archives-'));
    cpSync('dist/archives', folder, { recursive: true });
    await use(folder);
    rmSync(folder, { recursive: true });
  },
  someone: async ({ archives, page }, use) => {
    const server = await startServer({ ORVELLIUM_ARCHIVES: archives });
    await use(new Person(page, server));
    await server.end();
  },
});

/** Several updates are told in one. */
const hearsOf = ({ page }: Person, module: string) =>
  page.getByText(new RegExp(`^Updated .*${module}.*\\. Please restart if needed\\.$`)).waitFor();

/** Publishes a release whose screens have other files than the one before. */
function release(archives: string, name: string, folder: string) {
  const files = Object.entries(filesIn(join('dist/app', folder))).map(([name, data]) => [
    name.replace('part-', 'part-NEW'),
    /\.(js|css|html)$/.test(name) ? Buffer.from(Buffer.from(data).toString().replaceAll('part-', 'part-NEW')) : data,
  ]);
  writeArchive(join(archives, `${name}-${Math.floor(Date.now() / 1000) + 2000}.zip`), Object.fromEntries(files));
}
/** Publishes a module whose pages say something else, or an archive that was changed on its way. */
function publish(archives: string, name: string, folder: string, change: 'heading' | 'damage', page = 'index.html') {
  const files = filesIn(join('dist/app', folder));
  const changed = Buffer.from(files[page]!)
    .toString()
    .replace(/<title>.*</, '<title>Brand new<');
  const path = join(archives, `${name}-${Math.floor(Date.now() / 1000) + 1000}.zip`);
  writeArchive(path, { ...files, [page]: Buffer.from(changed) });
  if (change === 'damage') damage(path);
}
function damage(path: string) {
  const bytes = readFileSync(path);
  bytes[200]! ^= 1;
  writeFileSync(path, bytes);
}

changeable(
  'an archive that was changed is refused, and a retry installs the right one',
  async ({ archives, someone }) => {
    const { page, server } = someone;
    damage(join(archives, firstArchive));
    await page.goto(server.url);
    await expect(page.getByText('The download is damaged. Nothing was installed.')).toBeVisible();
    expect(await stored(someone, 'extroot')).toBeNull();
    cpSync(join('dist/archives', firstArchive), join(archives, firstArchive));
    await page.getByRole('button', { name: 'Retry' }).click();
    await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
    expect(await stored(someone, 'timestamp')).toMatch(/^\d+$/);
  },
);

changeable('modules update on their own, and one bad archive stops no other', async ({ archives, someone }) => {
  const { page } = someone;
  await someone.signIn(people.nina.number);
  // The shell comes first and has the largest files.
  publish(archives, 'Framework', 'app', 'heading', 'login.html');
  publish(archives, 'Activity', 'notification', 'damage');
  publish(archives, 'Chat', 'chat', 'heading');
  publish(archives, 'Worksheet', 'tandrel', 'heading', 'level.html');
  // One that hangs holds up no other.
  publish(archives, 'Community', 'wall', 'heading');
  await page.route('**/Community-*.zip', () => {});
  await page.reload();
  const told = page.getByRole('button', { name: 'WorkSheet 100% done' }).waitFor();
  await hearsOf(someone, 'Chat');
  const { settings } = JSON.parse((await stored(someone, 'setting'))!);
  const stamp = (name: string) => Number(settings.find((row: { name: string }) => row.name === name).timestamp);
  expect(stamp('Chat')).toBeGreaterThan(stamp('Activity'));
  await told;
  await someone.open('Nina Paul');
  expect(await someone.frame('/chat/').title()).toBe('Brand new');
  expect(await someone.frame('/notification/').title()).not.toBe('Brand new');

  // A release comes while an account is open: its screens go on opening.
  for (const [name, folder] of [['Activity', 'notification'] as const, ['Chat', 'chat'] as const])
    release(archives, name, folder);
  let open = () => {};
  const opened = new Promise<void>(done => {
    open = done;
  });
  await page.route('**/*fetchUpdate*', route => opened.then(() => route.continue()));
  await page.reload();
  await expect(page).toHaveTitle('Brand new');
  await someone.open('Nina Paul');
  const activity = await someone.go('Erp');
  await activity.getByRole('tab', { name: 'More' }).waitFor();
  open();
  await hearsOf(someone, 'Chat');
  // Another window starts with the new version, and leaves this one its own.
  const other = await page.context().newPage();
  await other.goto(someone.server.url);
  await other.getByRole('button', { name: 'Nina Paul' }).waitFor();
  await page.getByRole('button', { name: 'Use it here' }).click();
  await activity.getByRole('tab', { name: 'More' }).click();
  await activity.getByRole('button', { name: 'Suggestion' }).click();
  await expect(activity.getByRole('heading', { name: 'Suggestion Box' })).toBeVisible();
});

changeable('the installed app opens without the server, also at its first address', async ({ someone }) => {
  const { page, server } = someone;
  await someone.signIn(people.nina.number);
  await someone.open('Nina Paul');
  await server.stop();
  await page.goto(server.url);
  await expect(page.getByRole('button', { name: 'Nina Paul' })).toBeVisible();
  // An account that was open before opens with what the device has.
  await someone.open('Nina Paul');
  await server.start();
  await page.getByRole('button', { name: 'Switch' }).click();
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect(page.getByRole('button', { name: 'Nina Paul' })).toBeVisible();

  // Who logs out without the server is out: an answer on its way changes nothing, and the session ends later.
  await page.route('**/*refreshUser*', async route => {
    await page.waitForTimeout(1000);
    await route.continue();
  });
  await page.getByRole('button', { name: 'Refresh' }).click();
  await page.route('**/logout', route => route.abort());
  // A page that is closing writes on, while its tables go.
  await page.evaluate(() => {
    const shell = window as unknown as { runSql(list: object[]): Promise<unknown> };
    setInterval(() => shell.runSql([{ sql: 'UPDATE Cht_Act_Grp SET gid = 1' }]).catch(() => {}), 10);
  });
  await page.getByRole('button', { name: 'Log Out' }).click();
  await page.getByText('Enter Your Mobile Number').waitFor();
  await page.unrouteAll({ behavior: 'ignoreErrors' });
  await page.reload();
  const session = async () => (await page.context().cookies()).some(({ name }) => name === 'ovSession');
  await expect.poll(session).toBe(false);
  expect(await stored(someone, 'errcnt')).toBeNull();
});

changeable('an app whose files the browser cleared away comes back by itself', async ({ archives, someone: nina }) => {
  await nina.signIn(people.nina.number);
  // It happens while an update is on its way.
  publish(archives, 'Chat', 'chat', 'heading');
  let open = () => {};
  const opened = new Promise<void>(done => {
    open = done;
  });
  await nina.page.route('**/*fetchUpdate*', route => opened.then(() => route.continue()));
  const asked = nina.page.waitForRequest('**/*fetchUpdate*');
  await nina.page.reload();
  await asked;
  await nina.open('Nina Paul');
  const tools = await nina.page.context().newCDPSession(nina.page);
  const origin = nina.server.url;
  await tools.send('Storage.clearDataForOrigin', { origin, storageTypes: 'file_systems' });
  const refused = nina.page.waitForEvent('console', message => message.text().startsWith('Chat was not updated'));
  open();
  await refused;
  const visited: string[] = [];
  nina.page.on('framenavigated', frame => visited.push(frame.url()));
  await nina.page.reload();
  await nina.page.getByText(/(Downloading|Extracting) files/).waitFor();
  await nina.open('Nina Paul');
  expect(visited.filter(address => address.includes('overr'))).toEqual([]);
});

changeable('a device without space says so, and goes on with what it has', async ({ someone }) => {
  const { page, server } = someone;
  const tools = await page.context().newCDPSession(page);
  const limit = (quotaSize?: number) => tools.send('Storage.overrideQuotaForOrigin', { origin: server.url, quotaSize });
  await limit(300_000);
  await page.goto(server.url);
  await expect(page.getByText('This device has no space left for the app.')).toBeVisible();
  await limit();
  await page.getByRole('button', { name: 'Retry' }).click();
  await someone.signIn(people.nina.number);
  await limit(await page.evaluate(async () => ((await navigator.storage.estimate()).usage ?? 0) + 1000));
  await page.reload();
  await someone.open('Nina Paul');
  await expect(page.getByText('This device could not store anything.')).toBeVisible();

  // Reading goes on, also where screens are drawn from the device's copy. What is written outlives the page.
  await expect((await someone.go('Erp')).getByRole('list', { name: 'Activity' }).getByRole('listitem')).not.toHaveCount(
    0,
  );
  const openGroup = async () => {
    const chat = await someone.go('Chat');
    await chat.getByRole('button', { name: /^7 B/ }).click();
    return chat;
  };
  await page.route('**/*addMsg*', route => route.abort());
  const thread = await openGroup();
  await thread.getByPlaceholder('Message').fill('Written on a full phone');
  await thread.getByRole('button', { name: 'Send' }).click();
  await expect(thread.getByText('Written on a full phone')).toBeVisible();
  await page.reload();
  await page.unroute('**/*addMsg*');
  await someone.open('Nina Paul');
  const written = (await openGroup()).getByRole('listitem').filter({ hasText: 'Written on a full phone' });
  await expect(written).toHaveCount(1);
  const messages = async () => (await someone.service(chatService).groups()).groups.map(({ text }) => text);
  await expect.poll(messages).toContain('Written on a full phone');
});

test('what the server says of itself is there from the first screen: edition, helpline and the number to try', async ({
  browser,
}) => {
  const server = await startServer({
    ORVELLIUM_EDITION: 'mossbeck',
    ORVELLIUM_TRIAL: '9000000007:4321',
    ORVELLIUM_HELP_PHONES: '080 1234 5678',
    ORVELLIUM_HELP_PLACE: '4 Lake Road',
  });
  const uma = new Person(await (await browser.newContext()).newPage(), server);
  const { page } = uma;
  await uma.install();
  await expect(page.locator('header').first()).toHaveCSS('background-color', 'rgb(101, 59, 123)');
  await page.keyboard.type('9000000007');
  await page.keyboard.press('Enter');
  await page.getByText('Enter OTP').waitFor();
  await page.keyboard.type('4321');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Skip' }).click();
  await expect(page.getByRole('listitem')).toHaveCount(1);
  await expect(page.getByRole('listitem')).toHaveText(/Mossbeck school/);
  await expect(page.getByText('OTP - 4321')).toBeVisible();

  const meera = new Person(await (await browser.newContext()).newPage(), server);
  await meera.signIn(people.meera.number);
  await meera.page.getByRole('button', { name: 'Contact us' }).click();
  await expect(meera.page.getByRole('link', { name: '080 1234 5678' })).toHaveAttribute('href', 'tel:08012345678');
  await expect(meera.page.getByText('4 Lake Road')).toBeVisible();
  await server.end();
});
