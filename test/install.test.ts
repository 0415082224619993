/** Stories of installing and updating the app on a phone: damaged downloads, no connection, no space left. */
import { cpSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from '@playwright/test';
import { filesIn, writeArchive } from '../build/archives.ts';
import * as keys from '../client/device/keys.ts';
import { modules } from '../client/shell/modules.ts';
import { orgTypes } from '../contract/records.ts';
import { chatService } from '../contract/services/chat.ts';
import { appLoginService } from '../contract/services/login.ts';
import { callsOf, expect, Person, people, startServer, test } from './fixture.ts';

/** The archive from which new phones install the app. */
const firstArchive = 'update_25-03-2023.zip';
const storedText = (person: Person, key: string) => person.page.evaluate(name => localStorage.getItem(name), key);

/** A test with archives of its own, which it can change, and with somebody who has a new phone. */
const testWithArchives = test.extend<{ archives: string; someone: Person }>({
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
    await server.remove();
  },
});

/** Waits for the message that a module was updated. One message can name several modules. */
const waitForUpdate = ({ page }: Person, module: string) =>
  page.getByText(new RegExp(`^Updated .*${module}.*\\. Please restart if needed\\.$`)).waitFor();

/** Holds back the phone's questions for updates. Returns a function that lets them through. */
async function holdUpdates(page: Page) {
  let allowUpdate = () => {};
  const updateAllowed = new Promise<void>(done => {
    allowUpdate = done;
  });
  await page.route(callsOf(appLoginService, 'moduleUpdate'), route => updateAllowed.then(() => route.continue()));
  return allowUpdate;
}

/** The path of a new archive. Its name ends in its time, which has to be later than that of the installed archive. */
const newArchive = (archives: string, module: string, secondsAhead: number) =>
  join(archives, `${module}-${Math.floor(Date.now() / 1000) + secondsAhead}.zip`);

const moduleNamed = (wanted: string) => modules.find(({ name }) => name === wanted)!;
/** The title of a module's start page in the open account. */
const titleOf = (person: Person, module: string) => person.frame(`/${moduleNamed(module).folder}/`).title();
/** Publishes a module whose screens load scripts with new file names. */
function publishRenamedScripts(archives: string, module: string) {
  const { folder } = moduleNamed(module);
  const withNewNames = (data: Uint8Array) => Buffer.from(Buffer.from(data).toString().replaceAll('part-', 'part-NEW'));
  const files = Object.entries(filesIn(join('dist/app', folder))).map(([name, data]) => [
    name.replace('part-', 'part-NEW'),
    /\.(js|css|html)$/.test(name) ? withNewNames(data) : data,
  ]);
  // This archive has to be later than those of `publishNewTitle`.
  writeArchive(newArchive(archives, module, 2000), Object.fromEntries(files));
}

/** Publishes a module whose start page has the new title "Brand new". Returns the path of the archive. */
function publishNewTitle(archives: string, module: string) {
  const { folder, pages } = moduleNamed(module);
  const page = `${pages[orgTypes.school]}.html`;
  const files = filesIn(join('dist/app', folder));
  const changed = Buffer.from(files[page]!)
    .toString()
    .replace(/<title>.*</, '<title>Brand new<');
  const path = newArchive(archives, module, 1000);
  writeArchive(path, { ...files, [page]: Buffer.from(changed) });
  return path;
}
/** Changes one bit of an archive, so that its signature doesn't fit any more. */
function damage(path: string) {
  const bytes = readFileSync(path);
  bytes[200]! ^= 1;
  writeFileSync(path, bytes);
}

testWithArchives(
  'a phone refuses a damaged archive, and "Retry" installs the right one',
  async ({ archives, someone }) => {
    const { page, server } = someone;
    damage(join(archives, firstArchive));
    await page.goto(server.url);
    await expect(page.getByText('The download is damaged. Nothing was installed.')).toBeVisible();
    expect(await storedText(someone, keys.appRoot)).toBeNull();
    cpSync(join('dist/archives', firstArchive), join(archives, firstArchive));
    await page.getByRole('button', { name: 'Retry' }).click();
    await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
    expect(await storedText(someone, keys.installedStamp)).toMatch(/^\d+$/);
  },
);

testWithArchives(
  'modules are updated one by one, and a damaged archive stops no other',
  async ({ archives, someone }) => {
    const { page } = someone;
    await someone.signIn(people.nina.number);
    publishNewTitle(archives, 'Framework');
    damage(publishNewTitle(archives, 'Activity'));
    publishNewTitle(archives, 'Chat');
    publishNewTitle(archives, 'Worksheet');
    // The download of this module never ends. The other modules are still updated.
    publishNewTitle(archives, 'Community');
    await page.route('**/Community-*.zip', () => {});
    await page.reload();
    // "100% done" disappears after a second, so the test waits for it from now on.
    const worksheetProgress = page.getByRole('button', { name: 'WorkSheet 100% done' }).waitFor();
    await waitForUpdate(someone, 'Chat');
    const { settings } = JSON.parse((await storedText(someone, keys.moduleTable))!);
    // The module "Activity" has kept its old version, because its new archive is damaged.
    const stamp = (name: string) => Number(settings.find((row: { name: string }) => row.name === name).timestamp);
    expect(stamp('Chat')).toBeGreaterThan(stamp('Activity'));
    await worksheetProgress;
    await someone.open('Nina Paul');
    expect(await titleOf(someone, 'Chat')).toBe('Brand new');
    expect(await titleOf(someone, 'Activity')).not.toBe('Brand new');

    // While an account is open, an update replaces the module's scripts. Its screens can still be opened.
    publishRenamedScripts(archives, 'Activity');
    publishRenamedScripts(archives, 'Chat');
    const allowUpdate = await holdUpdates(page);
    await page.reload();
    // The module "Framework", which was updated above, is the page with the accounts.
    await expect(page).toHaveTitle('Brand new');
    await someone.open('Nina Paul');
    // In the menu, the module "Activity" is called "Erp".
    const activity = await someone.go('Erp');
    await activity.getByRole('tab', { name: 'More' }).waitFor();
    allowUpdate();
    await waitForUpdate(someone, 'Chat');
    // Another window starts with the new version. When this window is used again, it still has the old one.
    const otherWindow = await page.context().newPage();
    await otherWindow.goto(someone.server.url);
    await otherWindow.getByRole('button', { name: 'Nina Paul' }).waitFor();
    await page.getByRole('button', { name: 'Use it here' }).click();
    await activity.getByRole('tab', { name: 'More' }).click();
    await activity.getByRole('button', { name: 'Suggestion' }).click();
    await expect(activity.getByRole('heading', { name: 'Suggestion Box' })).toBeVisible();
  },
);

testWithArchives('a phone without school accounts downloads no worksheets', async ({ archives, someone }) => {
  await someone.signIn(people.omar.number);
  publishNewTitle(archives, 'Chat');
  publishNewTitle(archives, 'Worksheet');
  await someone.page.reload();
  // One message names all modules that were updated.
  await expect(someone.page.getByText('Updated Chat. Please restart if needed.')).toBeVisible();
});

testWithArchives('the installed app opens while the server is down, and logs out without it', async ({ someone }) => {
  const { page, server } = someone;
  await someone.signIn(people.nina.number);
  await someone.open('Nina Paul');
  await server.stop();
  await page.goto(server.url);
  await expect(page.getByRole('button', { name: 'Nina Paul' })).toBeVisible();
  // An account that was open before shows what the phone has stored.
  await someone.open('Nina Paul');
  await server.start();
  await page.getByRole('button', { name: 'Switch' }).click();
  await page.getByRole('button', { name: 'Refresh' }).click();
  await expect(page.getByRole('button', { name: 'Nina Paul' })).toBeVisible();

  // Nina logs out while the server can't be reached. A late reply to "Refresh" doesn't sign her in again, and the
  // server's session ends as soon as the phone reaches it.
  await page.route(callsOf(appLoginService, 'signIn'), async route => {
    await page.waitForTimeout(1000);
    await route.continue();
  });
  await page.getByRole('button', { name: 'Refresh' }).click();
  await page.route('**/logout', route => route.abort());
  // A page that is being closed still writes to the database, while Log Out deletes the tables.
  await page.evaluate(() => {
    const shell = window as unknown as { runSql(list: object[]): Promise<unknown> };
    setInterval(() => shell.runSql([{ sql: 'UPDATE Cht_Act_Grp SET gid = 1' }]).catch(() => {}), 10);
  });
  await page.getByRole('button', { name: 'Log Out' }).click();
  await page.getByText('Enter Your Mobile Number').waitFor();
  await page.unrouteAll({ behavior: 'ignoreErrors' });
  await page.reload();
  const hasSession = async () => (await page.context().cookies()).some(({ name }) => name === 'ovSession');
  await expect.poll(hasSession).toBe(false);
  // The page for database errors has not appeared: it would have stored how often the database failed.
  expect(await storedText(someone, keys.databaseFailures)).toBeNull();
});

testWithArchives(
  'the app installs itself again after the browser has deleted its files',
  async ({ archives, someone: nina }) => {
    await nina.signIn(people.nina.number);
    // The browser deletes the files while the phone is loading an update.
    publishNewTitle(archives, 'Chat');
    const allowUpdate = await holdUpdates(nina.page);
    const updateRequested = nina.page.waitForRequest(callsOf(appLoginService, 'moduleUpdate'));
    await nina.page.reload();
    await updateRequested;
    await nina.open('Nina Paul');
    const tools = await nina.page.context().newCDPSession(nina.page);
    const origin = nina.server.url;
    await tools.send('Storage.clearDataForOrigin', { origin, storageTypes: 'file_systems' });
    const updateFailed = nina.page.waitForEvent('console', message =>
      message.text().startsWith('Chat was not updated'),
    );
    allowUpdate();
    await updateFailed;
    const visited: string[] = [];
    nina.page.on('framenavigated', frame => visited.push(frame.url()));
    await nina.page.reload();
    await nina.page.getByText(/(Downloading|Extracting) files/).waitFor();
    await nina.open('Nina Paul');
    // The page for database errors has not appeared.
    expect(visited.filter(address => address.includes('overr'))).toEqual([]);
  },
);

testWithArchives(
  'the app says that the phone has no free space, and people can still read and write',
  async ({ someone }) => {
    const { page, server } = someone;
    const tools = await page.context().newCDPSession(page);
    /**
     * Sets the space that the browser gives the app, in bytes. Without a number, the browser's own limit counts again.
     */
    const limitSpace = (quotaSize?: number) =>
      tools.send('Storage.overrideQuotaForOrigin', { origin: server.url, quotaSize });
    await limitSpace(300_000);
    await page.goto(server.url);
    await expect(page.getByText('This device has no space left for the app.')).toBeVisible();
    await limitSpace();
    await page.getByRole('button', { name: 'Retry' }).click();
    await someone.signIn(people.nina.number);
    const { usage = 0 } = await page.evaluate(() => navigator.storage.estimate());
    await limitSpace(usage + 1000);
    await page.reload();
    await someone.open('Nina Paul');
    await expect(page.getByText('This device could not store anything.')).toBeVisible();

    // Screens that usually show what the phone has stored still show their lists. An unsent message survives a reload.
    await expect(
      (await someone.go('Erp')).getByRole('list', { name: 'Activity' }).getByRole('listitem'),
    ).not.toHaveCount(0);
    const openGroup = async () => {
      const chat = await someone.go('Chat');
      await chat.getByRole('button', { name: /^7 B/ }).click();
      return chat;
    };
    await page.route(callsOf(chatService, 'sendMessages'), route => route.abort());
    const thread = await openGroup();
    await thread.getByPlaceholder('Message').fill('Written on a full phone');
    await thread.getByRole('button', { name: 'Send' }).click();
    await expect(thread.getByText('Written on a full phone')).toBeVisible();
    await page.reload();
    await page.unroute(callsOf(chatService, 'sendMessages'));
    await someone.open('Nina Paul');
    const written = (await openGroup()).getByRole('listitem').filter({ hasText: 'Written on a full phone' });
    await expect(written).toHaveCount(1);
    const lastMessages = async () => (await someone.service(chatService).groups()).groups.map(({ text }) => text);
    await expect.poll(lastMessages).toContain('Written on a full phone');
  },
);

test('the first screen has the colours of the edition, and people find the trial number and the helpline', async ({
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
  // The purple of the edition "mossbeck".
  await expect(page.locator('header').first()).toHaveCSS('background-color', 'rgb(101, 59, 123)');
  await page.keyboard.type('9000000007');
  await page.keyboard.press('Enter');
  await page.getByText('Enter OTP').waitFor();
  await page.keyboard.type('4321');
  await page.keyboard.press('Enter');
  // Uma doesn't choose a PIN.
  await page.getByRole('button', { name: 'Skip' }).click();
  // Uma also works at Greenfield School, but this edition shows only the accounts at Mossbeck school.
  await expect(page.getByRole('listitem')).toHaveCount(1);
  await expect(page.getByRole('listitem')).toHaveText(/Mossbeck school/);
  // Below the accounts, the app advertises the trial number with its code.
  await expect(page.getByText('OTP - 4321')).toBeVisible();

  const meera = new Person(await (await browser.newContext()).newPage(), server);
  await meera.signIn(people.meera.number);
  await meera.page.getByRole('button', { name: 'Contact us' }).click();
  await expect(meera.page.getByRole('link', { name: '080 1234 5678' })).toHaveAttribute('href', 'tel:08012345678');
  await expect(meera.page.getByText('4 Lake Road')).toBeVisible();
  await server.remove();
});
