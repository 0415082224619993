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

  await page.route('**/AppUpload', route => route.abort(), { times: 1 });
  const choosing = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Document' }).click();
  await (await choosing).setFiles({ name: 'Plan.txt', mimeType: 'text/plain', buffer: Buffer.from('At four.') });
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
  await page.close();
});
