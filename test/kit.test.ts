import { expect, type Page, test } from '@playwright/test';
import { serveKit } from './kit/serve.ts';

let kit: Awaited<ReturnType<typeof serveKit>>;
test.beforeAll(async () => {
  kit = await serveKit();
});
test.afterAll(() => kit.end());

async function open(page: Page) {
  await page.goto(kit.url);
  const frame = page.frameLocator('iframe');
  await frame.getByRole('heading', { name: 'Kit' }).waitFor();
  const press = (name: string) => frame.getByRole('button', { name, exact: true }).click();
  const back = () => page.getByRole('button', { name: 'Back key' }).click();
  return { frame, press, back, toast: page.locator('#toast'), menu: page.locator('#menu') };
}

test('the back key takes away what is on top, one thing at a time', async ({ page }) => {
  const { frame, press, back, menu } = await open(page);
  await press('List');
  const row = frame.getByRole('button', { name: 'Row 150' });
  await row.click();
  await expect(frame.getByRole('heading', { name: 'Row 150' })).toBeFocused();
  await frame.getByRole('button', { name: 'Back', exact: true }).click();
  // The list is where it was left, for eyes and keyboard.
  await expect(row).toBeInViewport();
  await expect(row).toBeFocused();
  await row.click();
  await back();
  await back();
  await press('Question');
  await expect(menu).toHaveText('Menu hidden');
  await back();
  await expect(frame.getByText('Answer: no')).toBeVisible();
  await expect(menu).toHaveText('Menu shown');
  await press('Options');
  await back();
  await expect(frame.getByRole('dialog')).toBeHidden();
  await back();
  await expect(page.locator('#place')).toHaveText('Account list');
});

test('options ask before they delete, and Yes counts once', async ({ page }) => {
  const { frame, press, menu } = await open(page);
  await press('Options');
  await press('Delete');
  await expect(frame.getByText('Delete this row ?')).toBeVisible();
  await press('No');
  await expect(frame.getByText('Answer:')).not.toContainText('deleted');
  await press('Options');
  await press('Delete');
  await frame.getByRole('button', { name: 'Yes' }).dblclick();
  await expect(frame.getByText('Answer: deleted')).toBeVisible();
  await press('Options');
  await press('Edit');
  await expect(menu).toHaveText('Menu hidden');
});

test('a form tells its first problem, shows dates both ways and empties after a save', async ({ page }) => {
  const { frame, press, back, toast } = await open(page);
  await press('Form');
  await press('Save');
  await expect(frame.getByText('Can not be empty')).toBeVisible();
  await expect(frame.getByLabel('Name')).toBeFocused();
  await frame.getByLabel('Name').fill('Asha Rao');
  await frame.getByLabel('Amount').fill('12.345');
  await expect(frame.getByText('Only numbers with up to two decimals allowed')).toBeVisible();
  await frame.getByLabel('Amount').fill('12.5');
  await frame.getByLabel('Born').fill('5/1/2019');
  await frame.getByLabel('E-mail').focus();
  await expect(frame.getByLabel('Born')).toHaveValue('05-Jan-2019');
  await frame.getByLabel('Born').focus();
  await expect(frame.getByLabel('Born')).toHaveValue('05/01/2019');
  await press('Save');
  await expect(toast).toHaveText('At least one must be selected');
  await frame.getByLabel('Subject').selectOption('Science');
  await back();
  await press('No');
  await press('Save');
  await expect(toast).toHaveText('Submitted Successfully');
  await expect(frame.getByText('"amount":"12.5"')).toContainText('"subject":"2","mode":"cash"');
  await expect(frame.getByLabel('Name')).toHaveValue('');
  await expect(frame.getByLabel('Subject')).toHaveValue('');
});

test('a failed callback, an unknown one and a bare record leave the page working', async ({ page }) => {
  const { frame } = await open(page);
  const alerts: string[] = [];
  page.on('dialog', dialog => {
    alerts.push(dialog.message());
    void dialog.accept();
  });
  await page.evaluate(() => {
    const queue = (frames[0] as unknown as { callQueue: unknown[] }).callQueue;
    queue.push({ success: 'broken', param: [] }, { success: 'nobody', param: [] }, { success: 'refresh' });
  });
  await expect(frame.getByText('Refreshed: 1')).toBeVisible();
  expect(alerts).toEqual(['Not match found-nobody']);
});

test('answers of the server are told in words, and texts are safe', async ({ page }) => {
  const { frame, press, toast } = await open(page);
  const cases = [
    ['Call that goes well', 'Updated Successfully'],
    ['Call without the right', 'You are not authorised to perform this action'],
    ['Call with a warning', 'Already taken today'],
    ['Call with an unknown code', 'Something went wrong (777). Please try again.'],
  ] as const;
  for (const [button, text] of cases) {
    await press(button);
    await expect(toast).toHaveText(text);
  }
  await expect(frame.getByText('<script>alert(1)</script> and a < b & c')).toBeVisible();
  await frame.getByRole('link', { name: 'www.example.org' }).click();
  await expect(page.locator('#place')).toHaveText('https://www.example.org');
});
