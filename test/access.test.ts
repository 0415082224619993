/** Stories of people who use the app with a keyboard or a screen reader. */
import { AxeBuilder } from '@axe-core/playwright';
import { expect, groupRow, type Person, people, test } from './fixture.ts';

/**
 * How long a new screen takes to slide in. Presses of the back key (here Escape) that follow each other more quickly
 * count as one.
 */
const screenChangeMs = 400;

/** The faults of the page on view that keep people from using it, as axe describes them. */
async function accessFaults({ page }: Person) {
  const { violations } = await new AxeBuilder({ page }).analyze();
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html, failureSummary }) => `${id}: ${html}\n${failureSummary}`));
}

test('every module can be used with a keyboard and a screen reader', async ({ person }) => {
  const asha = await person();
  const { page } = asha;
  await asha.install();
  expect(await accessFaults(asha)).toEqual([]);
  await asha.signIn(people.asha.number);
  expect(await accessFaults(asha)).toEqual([]);
  await asha.open('Asha Rao');
  // The Tab key leads through the whole menu before it leads into the open page.
  await page.getByRole('button', { name: 'Share' }).focus();
  for (const caption of ['Chat', 'Learn', 'Erp']) {
    await page.keyboard.press('Tab');
    await expect(page.getByRole('button', { name: caption })).toBeFocused();
  }
  for (const caption of ['Share', 'Chat', 'Learn', 'Erp'] as const) {
    const module = await asha.go(caption);
    // While a page loads, it shows "Your groups are on their way" or "Loading posts".
    await expect(module.getByRole('status', { name: /way|Loading/ })).toHaveCount(0);
    await page.waitForTimeout(screenChangeMs);
    expect.soft(await accessFaults(asha), caption).toEqual([]);
  }
  const chat = await asha.go('Chat');
  await groupRow(chat, '7 B').click();
  await chat.getByRole('list', { name: 'Messages' }).waitFor();
  await page.waitForTimeout(screenChangeMs);
  expect.soft(await accessFaults(asha), 'thread').toEqual([]);
  await chat.getByRole('button', { name: 'Back' }).click();
  // When a menu closes, the focus returns to the button that has opened the menu.
  const options = chat.getByRole('button', { name: 'Options, 7 B', exact: true });
  await options.press('Enter');
  await chat.getByRole('dialog').waitFor();
  await page.keyboard.press('Escape');
  await expect(options).toBeFocused();
  // Escape leads back to the accounts. Pressed again, the app asks whether to exit, with the focus on "No".
  await page.waitForTimeout(screenChangeMs);
  await page.keyboard.press('Escape');
  await expect(page.getByRole('heading', { name: 'Users' })).toBeFocused();
  await page.waitForTimeout(screenChangeMs);
  await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name: 'No', exact: true })).toBeFocused();
  await page.keyboard.press('Enter');
  await asha.open('Asha Rao');

  const office = await asha.go('Erp');
  await office.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  await office.getByRole('radio', { name: 'Student' }).click();
  await page.keyboard.press('ArrowLeft');
  await expect(office.getByRole('radio', { name: 'Staff' })).toBeFocused();
  await expect(office.getByRole('radio', { name: 'Staff' })).toBeChecked();
});

test('a class gets its attendance and marks with the keyboard alone', async ({ phone }) => {
  const ravi = await phone(people.ravi);
  const { keyboard } = ravi.page;
  const chat = await ravi.go('Chat');
  const expectFocus = (name: string, role: 'checkbox' | 'button' = 'checkbox') =>
    expect(chat.getByRole(role, { name })).toBeFocused();
  await chat.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).press('Enter');
  await expect(chat.getByRole('heading', { name: 'Att (7 B)' })).toBeFocused();
  // Each student has a box "A/P", which is ticked for present, and a box "L" for late.
  await keyboard.press('Tab');
  await expectFocus('A/P, Meera Das');
  await keyboard.press('ArrowDown');
  await expectFocus('A/P, Nina Paul');
  await keyboard.press('Space');
  await keyboard.press('ArrowRight');
  await expectFocus('L, Nina Paul');
  // Tab leads from any student straight to "Save", past the students below.
  await keyboard.press('Tab');
  await expectFocus('Save', 'button');
  // Screen readers say a message only if they knew its element before.
  await expect(ravi.page.getByRole('status')).not.toHaveCount(0);
  await keyboard.press('Enter');
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();
  await expect(chat.getByRole('checkbox', { name: 'A/P, Nina Paul' })).not.toBeChecked();
  await keyboard.press('Escape');
  await expectFocus('Attendance of 7 B', 'button');

  await chat.getByRole('button', { name: 'Options, 7 B' }).press('Enter');
  await expectFocus('Exam', 'button');
  await keyboard.press('Enter');
  await chat.getByLabel('Subject').selectOption('English');
  await chat.getByRole('group', { name: 'Keypad for Meera Das' }).waitFor();
  await chat.getByLabel('Subject').press('Tab');
  // After 75 a third digit would exceed the 100 marks, so the cursor moves on to the next student.
  await keyboard.type('7568');
  await expect(chat.getByRole('row', { name: /Meera Das/ })).toContainText('75');
  await expect(chat.getByRole('row', { name: /Nina Paul/ })).toContainText('68');
  // On the keypad itself, a screen reader says who gets the next digit.
  await chat.getByRole('button', { name: 'Up', exact: true }).press('Enter');
  await chat.getByRole('button', { name: 'Clear' }).press('Enter');
  await chat.getByRole('button', { name: '8', exact: true }).press('Enter');
  await chat.getByRole('button', { name: '1', exact: true }).press('Enter');
  await expect(chat.getByRole('status')).toHaveText('Meera Das: 81. Nina Paul: 68');
});

test('a student answers an exam with the keyboard alone, and the focus is never lost', async ({ phone }) => {
  const meera = await phone(people.meera);
  const learn = await meera.go('Learn');
  const press = (name: string | RegExp) => learn.getByRole('button', { name }).press('Enter');
  await press(/^Assessment/);
  await press('Start, Plants, practice');
  await press('Continue');
  await expect(learn.getByRole('heading', { level: 1 })).toBeFocused();
  await press('Add Answer, Q1');
  await learn.getByRole('radio', { name: 'The root' }).press('ArrowDown');
  await expect(learn.getByRole('radio', { name: 'The green parts' })).toBeChecked();
  await press('Next');
  await expect(learn.getByRole('heading', { name: /^Q2.*1 mark/ })).toBeFocused();
  await press('Next');
  await press('Exit');
  await press('Yes');
  await press('Close');
  // The list of exams loads again, with new buttons.
  await expect(learn.getByRole('button', { name: 'Start, Plants, practice' })).toBeFocused();
});
