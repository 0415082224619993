/** Tests every component of `client/kit` on the page that shows them, `test/kit/page.ts`. */
import { AxeBuilder } from '@axe-core/playwright';
import { expect, type Page, test } from '@playwright/test';
import { serveKit } from './kit/serve.ts';

let kit: Awaited<ReturnType<typeof serveKit>>;
test.beforeAll(async () => {
  kit = await serveKit();
});
test.afterAll(() => kit.end());

/**
 * Opens the kit's page, which runs in a frame as in the app. The page around the frame stands in for the shell:
 * `#toast` shows the messages, `#menu` says whether the bottom menu is hidden, and `#place` where the shell was asked
 * to go.
 */
async function open(page: Page) {
  await page.goto(kit.url);
  const frame = page.frameLocator('iframe');
  await frame.getByRole('heading', { name: 'Kit' }).waitFor();
  const press = (name: string) => frame.getByRole('button', { name, exact: true }).click();
  const back = () => page.getByRole('button', { name: 'Back key' }).click();
  return { frame, press, back, toast: page.locator('#toast'), menu: page.locator('#menu') };
}

test('the back key closes one question, menu or screen at a time', async ({ page }) => {
  const { frame, press, back, menu } = await open(page);
  await press('List');
  const row = frame.getByRole('button', { name: 'Row 150' });
  await row.click();
  await expect(frame.getByRole('heading', { name: 'Row 150' })).toBeFocused();
  await frame.getByRole('button', { name: 'Back', exact: true }).click();
  // The list is still scrolled to the row, and the row has the focus again.
  await expect(row).toBeInViewport();
  await expect(row).toBeFocused();
  await row.click();
  // Back from the row to the list, and from there to the first screen.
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
  await press('Screen with a fault');
  await expect(frame.getByText('This screen could not be shown.')).toBeVisible();
  await frame.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(frame.getByRole('heading', { name: 'Kit' })).toBeVisible();
  // On a module's first screen, the back key leads to the list of accounts.
  await back();
  await expect(page.locator('#place')).toHaveText('Account list');
});

test('"Delete" asks before it deletes, and a double tap on "Yes" does nothing else', async ({ page }) => {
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
  // "Edit" closes the options and opens a form, which hides the menu too.
  await press('Edit');
  await expect(menu).toHaveText('Menu hidden');
});

test('a double tap on "Delete" does not delete the row that moves up under the finger', async ({ page }) => {
  const devTools = await page.context().newCDPSession(page);
  const { frame, press } = await open(page);
  const rows = frame.getByRole('list', { name: 'Records' }).getByRole('listitem');
  await press('Pages');
  // All taps of this test are on the same place: the button "Delete" of the first row.
  const box = (await frame.getByRole('button', { name: 'Delete Record 23' }).boundingBox())!;
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
  const tap = () => page.touchscreen.tap(x, y);
  /**
   * The second tap comes when the next row is there already, as on a busy phone. By its time stamp the finger came down
   * 150 ms after the first one.
   */
  async function doubleTap() {
    const start = Date.now() / 1000;
    const touch = async (timestamp: number) => {
      await devTools.send('Input.dispatchTouchEvent', { type: 'touchStart', timestamp, touchPoints: [{ x, y }] });
      await devTools.send('Input.dispatchTouchEvent', { type: 'touchEnd', timestamp, touchPoints: [] });
    };
    await touch(start);
    await expect(rows).toHaveCount(rowsLeft - 1);
    await touch(start + 0.15);
  }
  /** The kit ignores a tap on a row that has come under the finger less than 500 ms ago. */
  const timeToSeeNextRow = 600;
  /** `slowdown` 6 makes the browser six times slower, as on an old phone. */
  const cases = [
    { tapTwice: () => page.mouse.dblclick(x, y), slowdown: 1 },
    { tapTwice: doubleTap, slowdown: 1 },
    { tapTwice: doubleTap, slowdown: 6 },
  ];
  /** A page of the list has ten rows. */
  let rowsLeft = 10;
  for (const { tapTwice, slowdown } of cases) {
    await devTools.send('Emulation.setCPUThrottlingRate', { rate: slowdown });
    await page.waitForTimeout(timeToSeeNextRow);
    await tapTwice();
    await expect(rows).toHaveCount(--rowsLeft);
    // After this pause the person has seen the next row, and means to delete it.
    await page.waitForTimeout(timeToSeeNextRow);
    await tap();
    await expect(rows).toHaveCount(--rowsLeft);
  }
});

test('a form shows all its problems at once, keeps its values after a refusal, and is empty after a save', async ({
  page,
}) => {
  const { frame, press, back, toast } = await open(page);
  await press('Form');
  await expect(frame.getByLabel('Remark')).toHaveAttribute('placeholder', 'Optional');
  await press('Save');
  await expect(frame.locator('.problem')).toHaveText([
    'Can not be empty',
    'Please enter a date',
    'Can not be empty',
    'At least one must be selected',
  ]);
  const name = frame.getByLabel('Name');
  await expect(name).toBeFocused();
  // The kit's page refuses to save this name.
  await name.fill('Nobody');
  await frame.getByLabel('Ph No.').fill('+91 98765 43210');
  await frame.getByLabel('Amount').fill('12.345');
  // The problem appears only when the person leaves the field, and not while typing.
  const decimals = frame.getByText('Only numbers with up to two decimals allowed');
  await page.waitForTimeout(400);
  await expect(decimals).toBeHidden();
  // Writing in another field at once, as people do who type fast, leaves this one.
  await name.fill('Nobody');
  await expect(decimals).toBeVisible();
  await expect(toast).toBeHidden();
  // Some Hindi keyboards compose digits as they do words, and end this only when the person leaves the field.
  const amount = frame.getByLabel('Amount');
  await amount.fill('');
  const devTools = await page.context().newCDPSession(page);
  for (const text of ['१', '१२']) {
    const { length } = text;
    await devTools.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length });
  }
  await name.focus();
  await expect(amount).toHaveValue('12');
  await expect(decimals).toBeHidden();
  // The keypad adds digits to the amount, which becomes 125. "Travel" is a text for the remark.
  await press('5');
  await press('0');
  await press('Remove last');
  await press('Travel');
  await expect(frame.getByLabel('With 10 % fee')).toHaveText('137.5');
  await frame.getByLabel('Born').fill('2199-01-05');
  await press('Save');
  await expect(frame.getByText('Only past date allowed')).toBeVisible();
  await frame.getByLabel('Born').fill('2019-01-05');
  await press('Save');
  await expect(frame.getByText('At least one must be selected')).toBeVisible();
  await frame.getByLabel('Subject').selectOption('Science');
  for (const also of ['History', 'English']) await frame.getByRole('checkbox', { name: also }).click();
  await frame.getByRole('radio', { name: 'Cheque' }).click();
  await press('Save');
  await expect(frame.getByLabel('Cheque number')).toBeFocused();
  await frame.getByLabel('Cheque number').fill('123456');
  await press('Save');
  await expect(toast).toHaveText('Something went wrong (33). Please try again.');
  // "No" is the answer to "Leave without saving ?", so the form stays open.
  await back();
  await press('No');
  await expect(frame.getByLabel('Remark')).toHaveValue('Travel');
  // A phone's keyboard puts a blank behind each word that it proposes. The form drops it.
  await name.fill('Asha Rao ');
  await name.press('Enter');
  await expect(toast).toHaveText('Submitted Successfully');
  await expect(frame.getByText('"name":"Asha Rao","phone":"9876543210"')).toContainText(
    '"born":"2019-01-05","amount":"125"',
  );
  // Subjects are saved by their numbers: Science is 2, English 1 and History 3.
  await expect(frame.getByText('"subject":"2","also":"1,3","mode":"cheque","number":"123456"')).toBeVisible();
  for (const label of ['Name', 'Born', 'Subject', 'Cheque number'])
    await expect(frame.getByLabel(label, { exact: true })).toHaveValue('');
  await back();
  await expect(frame.getByRole('heading', { name: 'Kit' })).toBeVisible();
});

test('a long list has pages, and a list that could not be loaded does not look empty', async ({ page }) => {
  const { frame, press } = await open(page);
  await press('Pages');
  const range = frame.getByRole('navigation').getByRole('status');
  await expect(range).toHaveText('Showing 1-10 of 23');
  await press('Older');
  await press('Older');
  await expect(range).toHaveText('Showing 21-23 of 23');
  await expect(frame.getByRole('button', { name: 'Older' })).toBeDisabled();
  for (const number of [3, 2, 1]) await press(`Delete Record ${number}`);
  // The last page has no rows any more, so the list is loaded again from its first page. The kit's page deletes nothing
  // for good, so there are 23 rows again.
  await expect(range).toHaveText('Showing 1-10 of 23');
  await press('none');
  await expect(range).toHaveText('Showing 0 of 0');
  await expect(frame.getByText('Choose another day')).toBeVisible();
  await press('fails');
  await expect(frame.getByText('This list could not be loaded.')).toBeVisible();
  await press('all');
  await expect(range).toHaveText('Showing 1-10 of 23');
});

test('a saved record moves to another tab, and the arrows of a period go on by a day or by a month', async ({
  page,
}) => {
  const { frame, press } = await open(page);
  await press('Records');
  const people = frame.getByRole('list', { name: 'People' });
  await frame.getByRole('tab', { name: 'Left' }).click();
  await expect(people).toContainText('Nina Paul');
  await press('Take Nina back');
  await expect(frame.getByText('Nobody has left')).toBeVisible();
  await frame.getByRole('tab', { name: 'Here' }).click();
  const active = people.getByRole('button', { name: 'Active, Nina Paul' });
  await active.click();
  await expect(active).toHaveAttribute('aria-pressed', 'true');
  // The page begins with 31 January 2020.
  await press('Next day');
  await expect(frame.getByText('01 Feb 2020')).toBeVisible();
  await frame.getByLabel('Day', { exact: true }).fill('2020-03-31');
  await press('Whole month');
  await press('Previous month');
  await expect(frame.getByRole('status').filter({ hasText: 'Feb 2020' })).toBeVisible();
});

test('names are added, renamed and deleted within their list', async ({ page }) => {
  const { frame, press, back, toast } = await open(page);
  // Whenever this list is opened, it has only the class 8 again.
  await press('Names');
  const add = frame.getByLabel('Add Class');
  await press('Add');
  await expect(frame.getByText('Can not be empty')).toBeVisible();
  await add.fill('7');
  await frame.getByLabel('Stands for').selectOption('Class 7');
  await add.press('Enter');
  const names = frame.getByRole('list', { name: 'Class' });
  await expect(names.getByRole('listitem')).toHaveText([/8/, /7/]);
  await expect(add).toHaveValue('');
  await press('Rename 7');
  // The kit's page refuses this name, as a server refuses one that another class has.
  await frame.getByLabel('Class Name').fill('taken');
  await press('Save');
  await expect(toast).toHaveText('Duplicate Record Error');
  await frame.getByLabel('Class Name').fill('7 A');
  await frame.getByLabel('Class Name').press('Enter');
  await press('Delete 8');
  await press('Yes');
  await expect(names.getByRole('listitem')).toHaveText([/7 A/]);
  // When a person leaves the list while renaming a row, the row shows its name the next time.
  for (const _ of ['first time', 'second time']) {
    await back();
    await press('Names');
    await press('Rename 8');
  }
});

test('boxes of attendance can be ticked and unlocked, and the pad for marks goes on to the next student', async ({
  page,
}) => {
  const { frame, press, back, toast } = await open(page);
  await press('Sheet');
  /** Each student has the boxes "A/P", which is ticked for present, and "L" for late: "L, Tara Sen". */
  const box = (name: string) => frame.getByRole('checkbox', { name });
  await expect(box('A/P, Kiran Das')).not.toBeChecked();
  // Kiran is on leave. A tap on his name shows the reason.
  await press('Kiran Das');
  await expect(frame.getByText('Fever')).toBeVisible();
  // His name can still be read on the chosen button.
  expect((await new AxeBuilder({ page }).withRules('color-contrast').analyze()).violations).toEqual([]);
  await box('A/P, Meera Das').click();
  await expect(box('A/P, Meera Das')).not.toBeChecked();
  await expect(box('A/P, Meera Das')).toHaveText('A');
  // Who is only ticked as late is not absent.
  await box('L, Meera Das').click();
  await expect(box('A/P, Meera Das')).toHaveText('');
  // The first tap unlocks a locked box, and the next one ticks it.
  await box('L, Tara Sen, locked').click();
  await expect(box('L, Tara Sen')).not.toBeChecked();
  await box('L, Tara Sen').click();
  await expect(box('L, Tara Sen')).toBeChecked();
  await back();

  const row = (name: string) => frame.getByRole('row', { name });
  const typeOnPad = async (keys: string) => {
    for (const key of keys) await press(key);
  };
  await press('Marks');
  await row('Meera Das').click();
  // The second 1 would make 101, so the pad refuses it and keeps 10. A 0 then makes 100.
  await typeOnPad('101');
  await expect(toast).toHaveText('Maximum marks is 100');
  await typeOnPad('0');
  // The pad goes on to the next student when no further digit can follow, as after 100, 85 or 0.
  await expect(row('Kiran Das')).toHaveAttribute('aria-current', 'true');
  // "Abs" stays on Kiran, so "Up" leads to Meera, who gets the 0.
  await press('Abs');
  await press('Up');
  await typeOnPad('0');
  // Kiran stays absent until his own marks are typed.
  await expect(row('Kiran Das')).toContainText('Abs');
  await typeOnPad('85');
  // The marks of Meera and Kiran. The other two students have none yet.
  await expect(frame.getByRole('cell')).toHaveText(['0', '85', '', '']);
  await back();

  await press('Ratings');
  await row('Meera Das').click();
  // After the last of the four ratings, the pad goes on to the next student.
  for (const area of ['Reading', 'Manners', 'Neatness', 'Enthusiastic'])
    await frame.getByRole('group', { name: area }).getByRole('button', { name: '4' }).click();
  await expect(row('Kiran Das')).toHaveAttribute('aria-current', 'true');
});

test('the page goes on working after callbacks that fail, are unknown or have no parameters', async ({ page }) => {
  const { frame } = await open(page);
  const alerts: string[] = [];
  page.on('dialog', dialog => {
    alerts.push(dialog.message());
    void dialog.accept();
  });
  // The shell calls a function of a module's page by pushing its name onto the page's `callQueue`.
  await page.evaluate(() => {
    const queue = (frames[0] as unknown as { callQueue: unknown[] }).callQueue;
    queue.push({ success: 'broken', param: [] }, { success: 'nobody', param: [] }, { success: 'refresh' });
  });
  await expect(frame.getByText('Refreshed: 1')).toBeVisible();
  expect(alerts).toEqual(['Not match found-nobody']);
  // When the file of a screen can't be loaded, the page offers a restart.
  await frame.locator('body').evaluate(() => {
    // As a plain string, so that TypeScript doesn't look for the file.
    const missingFile: string = '/gone.js';
    void import(missingFile);
  });
  await frame.getByRole('dialog', { name: 'This screen could not be loaded. Restart the app ?' }).waitFor();
});

test('every way in which a call can end has a message, and markup in texts is not run', async ({ page }) => {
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

test('a tip stays beside its button until somebody taps elsewhere, and an overlay appears with an effect', async ({
  page,
}) => {
  const { frame, press } = await open(page);
  await press('Floating');
  await press('Options');
  const tip = frame.getByRole('status').filter({ hasText: 'Edit' });
  const tipBox = (await tip.boundingBox())!;
  const buttonBox = (await frame.getByRole('button', { name: 'Options' }).boundingBox())!;
  expect(tipBox.x + tipBox.width).toBeLessThan(buttonBox.x);
  await frame.getByRole('heading', { name: 'Floating' }).click();
  await expect(tip).toBeHidden();
  await press('Dialog');
  await press('bounce-zoom');
  await expect(frame.getByRole('dialog', { name: 'bounce-zoom' })).toBeVisible();
});
