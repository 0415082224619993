/** Stories of worksheets: teachers hand them out, and students collect stars in them or colour pictures. */
import type { Page } from '@playwright/test';
import { boxServer } from '../client/device/keys.ts';
import { feedService } from '../contract/services/feed.ts';
import { appLoginService } from '../contract/services/login.ts';
import { worksheetService } from '../contract/services/worksheets.ts';
import { callsOf, expect, farZone, people, signInAtDesk, test } from './fixture.ts';

// The phones are in a time zone where another day may have begun. Homework belongs to the day at the institute.
test.use({ timezoneId: farZone });

test('worksheets are handed out to a class, a student does them, and the office sees the result and takes one back', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const office = await asha.go('Chat');
  await office.getByRole('button', { name: 'WS, Worksheets of 5 A', exact: true }).click();
  await office.getByRole('button', { name: 'Hand out' }).click();
  const catalogue = asha.module('WsWorkbook');
  const handOut = catalogue.getByRole('button', { name: 'Hand out to 5 A' });
  // The reply for the first worksheet is lost. The second one must not replace the first.
  await catalogue.getByRole('button', { name: 'Adding to 10' }).click();
  await asha.saveAndLoseReply(callsOf(worksheetService, 'giveWorksheet'), () => handOut.click());
  await expect(office.getByRole('button', { name: 'Adding' })).toHaveCount(1);
  await catalogue.getByRole('button', { name: 'Back' }).click();
  await catalogue.getByRole('button', { name: 'Colour the flower' }).click();
  await handOut.click();
  await expect(office.getByRole('heading', { name: 'Drawing - In the garden' })).toBeVisible();

  const tara = await phone(people.tara);
  let chat = await tara.go('Chat');
  const openToday = () => chat.getByRole('group', { name: 'Days' }).getByRole('button').last().click();
  const submitButton = (worksheetName: string) =>
    chat.getByRole('listitem').filter({ hasText: worksheetName }).getByRole('button', { name: 'Submit' });
  await openToday();
  await submitButton('Adding').click();
  await expect(tara.page.getByText('Collect 5 more stars before submitting')).toBeVisible();

  const worksheet = tara.module('WsWorkbook');
  await chat.getByRole('button', { name: 'Adding' }).click();
  for (let star = 1; star <= 5; star++) {
    // The picture's label says how many apples there are to add: "3 and 4".
    const apples = (await worksheet.getByRole('img', { name: ' and ' }).getAttribute('aria-label'))!;
    const [first, second] = apples.split(' and ').map(Number) as [number, number];
    await worksheet.getByRole('button', { name: String(first + second), exact: true }).click();
    // After the fifth star the round is over, and its page is left.
    if (star === 5) break;
    await expect(worksheet.getByRole('status', { name: `${star} of 5 stars` })).toBeVisible();
    await expect(worksheet.getByRole('img', { name: apples, exact: true })).toBeHidden();
  }
  await tara.module('WsCompletion').getByRole('button', { name: 'Play again' }).click();
  // This click only waits until nothing covers the new round any more.
  await worksheet.getByRole('status', { name: '0 of 5 stars' }).click();
  await worksheet.getByRole('button', { name: 'Back' }).click();
  await expect(chat.getByLabel('5 of 5 stars')).toBeVisible();
  await expect(tara.page.getByRole('navigation', { name: 'Modules' })).toBeVisible();

  // Tara has two colourings, and both are called "Colorpad". She does the first one, and colours the whole paper blue.
  // This still counts as a coloured picture.
  await chat.getByRole('button', { name: 'Colorpad' }).first().click();
  await worksheet.getByRole('radio', { name: 'Blue' }).click();
  const paper = (await worksheet.locator('canvas').boundingBox())!;
  // A thumb that holds the phone touches the paper, while another finger colours.
  const browserTools = await tara.page.context().newCDPSession(tara.page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...points: [x: number, y: number][]) =>
    browserTools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: points.map(([x, y], id) => ({ id, x: paper.x + x, y: paper.y + y })),
    });
  const thumb: [number, number] = [5, 5];
  await touch('touchStart', thumb);
  await touch('touchStart', thumb, [30, 30]);
  for (let y = 1; y < paper.height; y += 10) {
    for (const x of [1, paper.width - 1]) await touch('touchMove', thumb, [x, y]);
  }
  await touch('touchEnd');
  // Stars and pictures that are not handed in yet are still there after a reload.
  await tara.page.reload();
  await tara.open(/Tara Sen.*5 A/);
  chat = await tara.go('Chat');
  await openToday();
  // Her mother looks at the same worksheets on a phone of her own.
  const mother = await phone(people.tara);
  const mothersChat = await mother.go('Chat');
  await mothersChat.getByRole('group', { name: 'Days' }).getByRole('button').last().click();
  const addingOfMother = mothersChat.getByRole('button', { name: 'Adding' });
  await expect(addingOfMother).toBeVisible();
  for (const [worksheetName, buttonsLeft] of [
    // The button that is left belongs to the other colouring.
    ['Colorpad', 1],
    ['Adding', 0],
  ] as const) {
    await submitButton(worksheetName).first().click();
    await tara.saveAndLoseReply(callsOf(worksheetService, 'submitWorksheet'), () =>
      chat.getByRole('button', { name: 'Yes' }).click(),
    );
    await expect(submitButton(worksheetName)).toHaveCount(buttonsLeft);
    await expect(tara.page.getByText('Submitted Successfully')).toBeVisible();
  }
  await expect(addingOfMother).toBeHidden();

  await office.getByRole('button', { name: 'Back' }).click();
  await office.getByRole('button', { name: 'WS, Worksheets of 5 A', exact: true }).click();
  // Tara has handed in two of the worksheets, and the class has four students.
  await expect(office.getByText('1 out of 4')).toHaveCount(2);
  // Asha's list begins with the colouring that Tara has done.
  await office.getByRole('button', { name: 'Status' }).first().click();
  await expect(office.getByRole('img', { name: 'Colouring of Tara Sen' })).toBeVisible();
  await office.getByRole('button', { name: 'Back' }).click();

  // The second worksheet in Asha's list is the drawing of a fish.
  const fishHeading = chat.getByRole('heading', { name: 'Drawing - Under water' });
  await expect(fishHeading).toBeVisible();
  await office.getByRole('button', { name: 'Delete' }).nth(1).click();
  await office.getByRole('button', { name: 'Yes' }).click();
  await expect(fishHeading).toBeHidden();
  await expect(office.getByRole('heading', { name: 'Drawing - Under water' })).toBeHidden();

  // The reply to a reminder, which the call `standing` sends, is lost. Asha sends the reminder again, and the class
  // still gets only one.
  await asha.loseReply(callsOf(worksheetService, 'standing'));
  for (const message of ['The answer did not arrive', 'Notified Successfully']) {
    await office.getByRole('button', { name: 'Notify' }).click();
    await office.getByRole('button', { name: 'Yes' }).click();
    await expect(asha.page.getByText(message)).toBeVisible();
  }
  const { items: feed } = await tara.service(feedService).studentFeed({ after: 0 });
  expect(feed.filter(({ title }) => title === 'Worksheet')).toHaveLength(1);

  // Everything was sent, so Log Out doesn't ask.
  await tara.go('Switch');
  await tara.page.getByRole('button', { name: 'Log Out' }).click();
  await expect(tara.page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('on a computer that others use too, a colouring lasts until it is handed in or its child logs out', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, people.tara.number);
  /** Opens the colouring in a window. `coloured` counts the coloured pixels, and `stroke` draws a line. */
  async function openColouring(window: Page) {
    await window.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
    const chat = window.frameLocator('iframe[title="Chat"]');
    await chat.getByRole('group', { name: 'Days' }).getByRole('button').last().click();
    await chat.getByRole('button', { name: 'Colorpad' }).click();
    const canvas = window.frameLocator('iframe[title="WsWorkbook"]').locator('canvas');
    // Waits until the picture can be coloured.
    await canvas.click({ trial: true });
    const coloured = () =>
      canvas.evaluate(element => {
        const paper = element as HTMLCanvasElement;
        const { data } = paper.getContext('2d')!.getImageData(0, 0, paper.width, paper.height);
        // Every pixel has four values: red, green, blue and opacity. Red crayon has little blue, white paper has much.
        return data.filter((value, index) => index % 4 === 2 && value < 128).length;
      });
    const paper = async () => (await canvas.boundingBox())!;
    async function stroke(y: number) {
      const before = await coloured();
      const { x, y: top, width } = await paper();
      await window.mouse.move(x + 20, top + y);
      await window.mouse.down();
      await window.mouse.move(x + width - 20, top + y);
      await window.mouse.up();
      expect(await coloured()).toBeGreaterThan(before + 1000);
    }
    return { coloured, paper, stroke };
  }
  await page.getByRole('button', { name: /Tara Sen.*5 A/ }).click();
  const first = await openColouring(page);
  await first.stroke(40);
  await page.reload();
  const reloaded = await openColouring(page);
  const afterOneStroke = await reloaded.coloured();
  expect(afterOneStroke).toBeGreaterThan(1000);
  // The paper stays square on a low screen. Otherwise the colour would not appear where the child points.
  await page.setViewportSize({ width: 1024, height: 552 });
  const { width, height } = await reloaded.paper();
  expect(height).toBeCloseTo(width);

  // The same colouring is open in a second window, and each window shows what was coloured in the other.
  const other = await page.context().newPage();
  await other.goto(`${server.url}/school`);
  const inOtherWindow = await openColouring(other);
  expect(await inOtherWindow.coloured()).toBe(afterOneStroke);
  await inOtherWindow.stroke(120);
  await expect.poll(reloaded.coloured).toBeGreaterThan(afterOneStroke + 1000);
  await other.close();
  await page.keyboard.press('Escape');
  await expect(page.frameLocator('iframe[title="Chat"]').getByRole('button', { name: 'Colorpad' })).toBeVisible();

  await page.goto(`${server.url}/switch`);
  await page.getByRole('button', { name: 'Log Out' }).click();
  await expect(page.getByText('Not sent yet: 1 worksheet')).toBeVisible();
  await page.getByRole('button', { name: 'No' }).click();
  await page.getByRole('button', { name: /Tara Sen.*5 A/ }).click();
  expect(await (await openColouring(page)).coloured()).toBeGreaterThan(afterOneStroke + 1000);
  await page.goto(`${server.url}/logout`);
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
  expect(await page.evaluate(() => JSON.stringify({ ...localStorage }))).not.toContain('data:image');
});

test('worksheets open from the account list for those whose institute has them', async ({ person }) => {
  const ravi = await person();
  await ravi.signIn(people.ravi.number);
  await ravi.page.getByRole('button', { name: 'WorkSheet' }).click();
  await ravi
    .module('WorksheetMenu')
    .getByRole('button', { name: /Mathematics/ })
    .click();
  await ravi
    .module('WsSubject')
    .getByRole('button', { name: /Adding/ })
    .click();
  const worksheet = ravi.module('WsWorkbook');
  // This click only waits until nothing covers the worksheet any more.
  await worksheet.getByRole('heading', { name: 'How many together?' }).click();
  // When the phone is turned, the shell calls the page's function `resizeUpload`, in which separately installed pages
  // work out their sizes again.
  const body = worksheet.locator('body');
  await body.evaluate(page => Object.assign(window, { resizeUpload: () => page.append('Measured') }));
  await ravi.page.setViewportSize({ width: 800, height: 400 });
  await expect(body).toContainText('Measured');
  await ravi.page.keyboard.press('Escape');
  await ravi.module('WsSubject').getByRole('button', { name: 'Back' }).click();
  await ravi.module('WorksheetMenu').getByRole('button', { name: 'Back' }).click();
  await expect(ravi.page.getByRole('heading', { name: 'Users' })).toBeVisible();

  const meera = await person();
  await meera.signIn(people.meera.number);
  await meera.page.getByRole('button', { name: 'WorkSheet' }).click();
  await expect(meera.page.getByText('Feature Not Enabled. Contact Admin')).toBeVisible();
});

test('a worksheet subject that is opened again has as long to load as the first time', async ({ person }) => {
  const ravi = await person();
  const { page } = ravi;
  await page.clock.install();
  await ravi.signIn(people.ravi.number);
  await page.getByRole('button', { name: 'WorkSheet' }).click();
  await ravi.module('WorksheetMenu').getByRole('button', { name: 'Back' }).waitFor();
  // The worksheets' pages call these functions of the shell. An empty page never calls `showSubject` to say that it is
  // ready, so the test does.
  const loadSlowPage = 'loadSubject("about:blank")';
  await page.evaluate(loadSlowPage);
  await page.clock.runFor(1000);
  await page.evaluate('showSubject()');
  // Back to the menu.
  await page.evaluate('showLevel()');
  await page.clock.runFor(8000);
  await page.evaluate(loadSlowPage);
  // A page has ten seconds. Twelve have passed since the first time, but only three since the second.
  await page.clock.runFor(3000);
  await expect(page.getByRole('img', { name: 'Loading' })).toBeVisible();
  await page.clock.runFor(8000);
  await expect(page.getByText('This worksheet could not be opened.')).toBeVisible();
});

test('a student who does not wait for slow worksheets goes on elsewhere, and is not interrupted later', async ({
  person,
}) => {
  const tara = await person();
  await tara.signIn(people.tara.number);
  const { page } = tara;
  const worksheetButton = page.getByRole('button', { name: 'WorkSheet' });
  /** Holds back some calls on their way to the server. The returned function lets them go. */
  async function hold(calls: string | RegExp) {
    let release = () => {};
    const released = new Promise<void>(done => {
      release = done;
    });
    await page.route(calls, route => released.then(() => route.continue()));
    return release;
  }
  // The app asks the server whether the student's institute has worksheets.
  const featureCalls = callsOf(appLoginService, 'findWorksheets');
  const letFeatureCallGo = await hold(featureCalls);
  await worksheetButton.click();
  await tara.open(/Tara Sen.*5 A/);
  const chat = await tara.go('Chat');
  const response = page.waitForResponse(featureCalls);
  letFeatureCallGo();
  await response;
  await chat.getByRole('button', { name: 'Adding' }).click();
  // This click only waits until nothing covers the worksheet any more.
  await tara.module('WsWorkbook').getByRole('heading', { name: 'How many together?' }).click();
  await page.keyboard.press('Escape');
  await tara.go('Switch');

  // Each account can have servers of its own. Worksheets use the servers of the student's account, not the servers that
  // were used last.
  await page.evaluate(key => localStorage.setItem(key, 'elsewhere'), boxServer);
  await worksheetButton.click();
  await tara.module('WorksheetMenu').getByRole('button', { name: 'Back' }).click();
  expect(await page.evaluate(key => localStorage.getItem(key), boxServer)).not.toBe('elsewhere');
  // Before the worksheets open, the app signs in to the student's account. Tara goes back while this takes long.
  const letSignInGo = await hold('**/School/admin/**');
  await worksheetButton.click();
  await expect(page.getByRole('img', { name: 'Loading' })).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('img', { name: 'Loading' })).toBeHidden();
  letSignInGo();
  await tara.open(/Tara Sen.*5 A/);
});
