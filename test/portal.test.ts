/** Browser tests of the portal, on its own page and in a frame of an institute's site. */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { FrameLocator, Page } from '@playwright/test';
import { portalService } from '../contract/services/portal.ts';
import { decodeRequest, encodeReply } from '../contract/wire.ts';
import { test as base, callsOf, expect, people, type Server, startServer } from './fixture.ts';

/** The page of an institute's site. It sends the institute's id to the portal in its frame until it gets an answer. */
const sitePage = (portal: string, institute: string) => `<!doctype html><iframe src="${portal}"></iframe><script>
  const timer = setInterval(() => frames[0].postMessage('${institute}', '*'), 50);
  onmessage = ({ data }) => { if (data === 'CLEARINTERVAL') { clearInterval(timer); document.title = 'Heard'; } };
</script>`;

/** The password that everybody chooses here. */
const password = 'Summer2026';

interface Sites {
  /** The address of an institute's own site. */
  site: string;
}
const test = base.extend<Sites>({
  // biome-ignore lint/correctness/noEmptyPattern: the test runner wants this form
  site: async ({}, use) => {
    const pages = createServer(({ url = '' }, reply) => {
      const { searchParams } = new URL(url, 'http://site');
      const html = sitePage(searchParams.get('portal')!, searchParams.get('institute')!);
      reply.setHeader('Content-Type', 'text/html').end(html);
    });
    await new Promise<void>(done => pages.listen(0, '127.0.0.1', done));
    await use(`http://127.0.0.1:${(pages.address() as AddressInfo).port}`);
    pages.close();
  },
  server: async ({ site }, use) => {
    // The workbench signs developers in with the test account. Here this is Asha's, whose user id is 1.
    const server = await startServer({ ORVELLIUM_PORTAL_SITES: site, ORVELLIUM_TEST_ACCOUNT: `1:${password}` });
    await use(server);
    await server.remove();
  },
});

async function requestPassword(page: Page | FrameLocator, number: string, name: string) {
  await page.getByRole('button', { name: 'Get a password' }).click();
  await page.getByLabel('Mobile number').fill(number);
  await page.getByLabel('Full name').fill(name);
  await page.getByRole('button', { name: 'Send' }).click();
}
/** Asks for a one-time password, chooses a password with it and signs in. Returns the user id. */
async function choosePassword(page: Page | FrameLocator, server: Server, number: string, name: string) {
  await requestPassword(page, number, name);
  await page.getByText('If your institute has this name').waitFor();
  // The newest message comes first. It has the user id and the one-time password.
  const [{ text }] = (await (await fetch(`${server.url}/outbox.json`)).json()) as [{ text: string }];
  const [, userId = ''] = /id: (\d+)/.exec(text) ?? [];
  await page.getByLabel('User id').fill(userId);
  await page.getByLabel('Password').fill(await server.otp(number));
  await page.getByRole('button', { name: 'Sign In' }).click();
  for (const label of ['New password', 'The same again']) await page.getByLabel(label).fill(password);
  await page.getByRole('button', { name: 'Save' }).click();
  await page.getByLabel('Password', { exact: true }).fill(password);
  await page.getByRole('button', { name: 'Sign In' }).click();
  return userId;
}

test('an administrator writes to a colleague, and finds the portal locked after a reload', async ({ page, server }) => {
  await page.clock.install();
  await page.goto(`${server.url}/portal/login`);
  await expect(page.getByLabel('User id')).toBeFocused();
  await page.getByRole('button', { name: 'Sign In' }).click();
  // The problem below an empty field has the colour of the field's border, not that of a hint.
  const borderColour = await page.getByLabel('User id').evaluate(field => getComputedStyle(field).borderTopColor);
  await expect(page.getByText('Can not be empty').first()).toHaveCSS('color', borderColour);

  // A second password would replace the first, whose message may still be on its way.
  const { number } = people.ravi;
  const countMessages = async () => {
    const messages: { to: string }[] = await (await fetch(`${server.url}/outbox.json`)).json();
    return messages.filter(({ to }) => to === number).length;
  };
  const sentBefore = await countMessages();
  await requestPassword(page, number, 'Ravi Sen');
  await page.getByText('If your institute has this name').waitFor();
  await requestPassword(page, number, 'Ravi Sen');
  await expect(page.getByText('You have just asked for this password')).toBeVisible();
  expect(await countMessages()).toBe(sentBefore + 1);
  // After six minutes the page lets people ask again.
  await page.clock.fastForward('06:00');
  await page.getByRole('button', { name: 'Send' }).click();
  await page.getByText('If your institute has this name').waitFor();
  expect(await countMessages()).toBe(sentBefore + 2);

  await choosePassword(page, server, people.asha.number, 'Asha Rao');
  await page.getByRole('button', { name: 'Staff' }).click();
  await page.getByRole('button', { name: 'Ravi Sen' }).click();
  await page.getByLabel('Message').fill('The hall is free at four.');
  await page.getByRole('button', { name: 'SMS' }).click();
  await expect(page.getByText('Sent Successfully')).toBeVisible();
  expect(await (await fetch(`${server.url}/outbox.json`)).text()).toContain('The hall is free at four.');
  // Leaves the card and then the list of staff.
  for (let screen = 0; screen < 2; screen++) await page.keyboard.press('Escape');

  // While the server fails, the portal doesn't open. The account is not locked by that.
  const accountCalls = callsOf(portalService, 'accounts');
  await page.route(accountCalls, route => {
    const { batchId } = decodeRequest(route.request().postData()!);
    const body = encodeReply({ batchId, answers: [{ id: 0, error: { message: 'Something went wrong' } }] });
    return route.fulfill({ contentType: 'text/plain', body });
  });
  await page.reload();
  await expect(page.getByText('The portal could not be opened')).toBeVisible();
  await page.unroute(accountCalls);
  await page.reload();

  // What happens to the account in one window of the portal happens in the others too.
  const otherWindow = await page.context().newPage();
  await otherWindow.goto(`${server.url}/portal`);
  await otherWindow.getByRole('button', { name: 'My Profile' }).click();
  await page.getByRole('button', { name: 'Lock' }).click();
  await page.getByRole('button', { name: 'Unlock' }).waitFor();
  await expect(otherWindow.getByRole('button', { name: 'Unlock' })).toBeVisible();
  await page.reload();
  await expect(page.getByText('Asha Rao')).toBeVisible();
  await page.getByLabel('Password').fill('Winter2026');
  await page.keyboard.press('Enter');
  // People have 15 tries a day.
  await expect(page.getByText('Tries left: 14')).toBeVisible();
  await page.getByLabel('Password').fill(password);
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'My Profile' }).waitFor();
  await otherWindow.getByRole('button', { name: 'My Profile' }).waitFor();
  await page.getByRole('button', { name: 'Log Out' }).click();
  for (const window of [page, otherWindow]) await expect(window.getByLabel('User id')).toBeVisible();

  // The workbench signs in as Asha, with the test account.
  await page.goto(`${server.url}/workbench`);
  await page.getByRole('button', { name: /^Sign-in/ }).click();
  await expect(page.getByRole('button', { name: 'My Profile' })).toBeVisible();
});

test('the office sees all of its profile, and finds, sorts and adds branches', async ({ page, server }) => {
  await page.goto(`${server.url}/portal/login`);
  await choosePassword(page, server, people.asha.number, 'Asha Rao');
  await page.getByRole('button', { name: 'My Profile' }).click();
  for (const fact of ['User id', 'Registration ID', 'Blood Group', 'Pin code', 'State'])
    await expect(page.getByText(fact, { exact: true })).toBeVisible();
  await page.keyboard.press('Escape');

  await page.getByRole('button', { name: 'Addresses' }).click();
  const list = page.getByRole('list', { name: 'Addresses' });
  await page.getByRole('button', { name: 'Add branch' }).click();
  await page.getByLabel('Name', { exact: true }).fill('Terminal Road');
  await page.getByLabel('Pin code').fill('560001');
  await expect(page.getByLabel('City')).toHaveValue('Bangalore');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Created Successfully')).toBeVisible();
  await expect(list.getByRole('listitem')).toHaveText([/Lakeside/, /Main/, /Terminal Road/]);
  // The other two branches have no city, so they come last.
  await page.getByLabel('Sorted by').selectOption('City');
  await expect(list.getByRole('listitem').first()).toContainText('Terminal Road');
  await page.getByRole('searchbox').fill('banga');
  await expect(list.getByRole('listitem')).toHaveText([/Terminal Road/]);
  await list.getByRole('button', { name: /Terminal Road/ }).click();
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('No modifications to save in the current form')).toBeVisible();

  // Leaves the form and then the list of branches.
  for (let screen = 0; screen < 2; screen++) await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name: 'My Profile' })).toBeVisible();
  // On the portal's home, one press of the browser's back button leaves the portal.
  await page.evaluate(() => history.back());
  await expect(page).toHaveURL('about:blank');
});

test('on the site of an institute only its own people sign in', async ({ page, server, site }) => {
  const portal = page.frameLocator('iframe');
  // Browsers can deny these to a page in a frame of another site.
  await page.addInitScript(() => {
    const get = () => {
      throw new DOMException('Denied', 'SecurityError');
    };
    if (window === window.top) return;
    for (const name of ['localStorage', 'BroadcastChannel'])
      Object.defineProperty(window, name, { configurable: true, get });
  });
  const open = async (institute: number) => {
    await page.goto(`${site}/?institute=${institute}&portal=${server.url}/portal/mlogin.html`);
    await expect(page).toHaveTitle('Heard');
  };
  // The ids of the demo's school and of its coaching institute.
  const greenfield = 12;
  const summit = 40;
  await open(greenfield);
  // A button without a colour would mean that the styles were not loaded.
  const signInButton = portal.getByRole('button', { name: 'Sign In' });
  await expect(signInButton).not.toHaveCSS('background-color', 'rgba(0, 0, 0, 0)');
  const userId = await choosePassword(portal, server, people.nina.number, 'Nina Paul');
  await portal.getByRole('button', { name: 'Classmates' }).click();
  await expect(portal.getByText('Meera Das')).toBeVisible();
  await portal.getByRole('searchbox', { name: 'Search Classmates' }).fill('Nobody');
  await expect(portal.getByText('No records found')).toBeVisible();
  await portal.locator('body').evaluate(() => history.back());
  await portal.getByRole('button', { name: 'Log Out' }).click();
  await portal.getByLabel('User id').waitFor();

  await open(summit);
  await portal.getByLabel('User id').fill(userId);
  await portal.getByLabel('Password').fill(password);
  await portal.getByRole('button', { name: 'Sign In' }).click();
  await expect(portal.getByText('This user id belongs to another institute.')).toBeVisible();
});
