/** The workbench: a text with pictures, and files that go to the server and come back. */
import { expect, test } from './fixture.ts';

test('a text keeps its caret while pictures are tapped in, and a file arrives, fails, and is fetched again', async ({
  phone,
  server,
}) => {
  const ravi = await phone('9000000002', /Greenfield/);
  const page = await ravi.page.context().newPage();
  await page.goto(`${server.url}/workbench`);
  const text = page.getByLabel('Text with pictures');
  await text.fill('Well done!');
  for (let n = 0; n < 6; n++) await text.press('ArrowLeft');
  await page.getByRole('button', { name: 'Emoji' }).click();
  for (const picture of ['😀', '😁']) await page.getByRole('button', { name: picture, exact: true }).click();
  await page.getByRole('tab', { name: 'Signs' }).click();
  await page.getByRole('button', { name: '1️⃣' }).click();
  await expect(text).toHaveValue('Well😀😁1️⃣ done!');
  await page.getByRole('button', { name: 'Erase' }).click();
  await page.keyboard.type('!');
  await expect(text).toHaveValue('Well😀😁! done!');
  await page.getByRole('button', { name: 'Emoji' }).click();

  // The first try hangs until it is stopped.
  await page.route('**/AppUpload', () => {}, { times: 1 });
  const choosing = page.waitForEvent('filechooser');
  const sending = page.waitForRequest('**/AppUpload');
  await page.getByRole('button', { name: 'Document' }).click();
  await (await choosing).setFiles({ name: 'Plan.txt', mimeType: 'text/plain', buffer: Buffer.from('At four.') });
  await sending;
  await page.getByRole('button', { name: 'Cancel Plan.txt' }).click();
  await page.getByRole('button', { name: 'Retry Plan.txt' }).click();
  await expect(page.getByRole('button', { name: 'Retry Plan.txt' })).toBeHidden();
  await page.getByRole('button', { name: 'Send' }).click();
  await expect(page.getByText('Well😀😁! done!')).toBeVisible();

  await page.getByRole('button', { name: 'Download Plan.txt' }).click();
  const plan = page.getByRole('button', { name: /Plan\.txt/ });
  // Nothing is left to do but to open it.
  await expect(plan).toHaveCount(1);
  const opened = page.waitForEvent('popup');
  await plan.click();
  await expect((await opened).getByText('At four.')).toBeVisible();

  // The same in words, as before; the first edition asks.
  await page.getByRole('tab', { name: 'First' }).click();
  const others = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Others' }).click();
  await (await others).setFiles({ name: 'List.txt', mimeType: 'text/plain', buffer: Buffer.from('Chalk.') });
  await page.getByRole('button', { name: 'Yes' }).click();
  await page.getByRole('button', { name: 'Download: List.txt' }).click();
  await page.getByRole('button', { name: 'Yes' }).click();
  const again = page.waitForEvent('popup');
  await page.getByRole('button', { name: 'Open download: List.txt' }).click();
  await expect((await again).getByText('Chalk.')).toBeVisible();
  await page.close();
});

test("a student's time in a chapter's test counts up, also over a reload, until it is submitted", async ({
  phone,
  server,
}) => {
  const bench = async (number: string, account: string | RegExp) => {
    const person = await phone(number, account);
    const page = await person.page.context().newPage();
    const tap = (name: string | RegExp) => page.getByRole('button', { name }).last().click();
    const openChapter = async () => {
      await page.goto(`${server.url}/workbench`);
      for (const name of ['Tests of chapters', 'Physics', 'Motion']) await tap(name);
    };
    await openChapter();
    return { page, tap, openChapter };
  };
  const ravi = await bench('9000000002', /Summit/);
  await ravi.tap('Add Assignment');
  await ravi.page.getByLabel('Title').fill('Falling');
  await ravi.page.getByLabel('Minutes').selectOption('30 min');
  await ravi.page.getByLabel('No of Options').selectOption('2');
  await ravi.page.getByLabel('Description').fill('What falls, and how fast.');
  await ravi.tap('Save');
  await ravi.page.getByLabel('Question', { exact: true }).fill('What falls faster in a void?');
  await ravi.page.getByLabel('Option 1', { exact: true }).fill('A stone');
  await ravi.page.getByLabel('Option 2', { exact: true }).fill('Neither');
  await ravi.tap('Correct, option 2');
  await ravi.tap('Save');
  await expect(ravi.page.getByText('2 of 2')).toBeVisible();
  await ravi.tap('Back');
  await ravi.tap('Options, Falling');
  await ravi.tap('Give to a batch');
  await ravi.tap(/Morning/);
  await expect(ravi.page.getByRole('list', { name: 'Published Assignments' }).getByText('Falling')).toBeVisible();

  const lena = await bench('9000000010', 'Lena Voss');
  await lena.tap(/^Falling/);
  await lena.tap('Start');
  const clock = lena.page.getByRole('timer');
  await expect(clock).toHaveText(/^0 hr 0 min [1-9]\d? sec$/);
  await lena.page.getByRole('radio', { name: 'Neither' }).click();
  await expect(lena.page.getByRole('status').getByText('Saved')).toBeVisible();
  await fetch(`${server.url}/clock?now=${encodeURIComponent(new Date(Date.now() + 26 * 3_600_000).toISOString())}`, {
    method: 'POST',
  });
  await lena.openChapter();
  await lena.tap(/^Falling/);
  await expect(lena.page.getByRole('radio', { name: 'Neither' })).toBeChecked();
  await expect(clock).toHaveText(/^26 hr \d+ min \d+ sec$/);
  await lena.tap('Submit');
  await lena.tap('Yes');
  await expect(lena.page.getByText(/^1\/1 in 26 hr \d+ min \d+ sec$/)).toBeVisible();
  await expect(lena.page.getByText('Your Answer')).toBeVisible();
});
