import { expect, type Person, people, test } from './fixture.ts';

test('a teacher enters marks of a class, and the student reads the result', async ({ phone }) => {
  const ravi = await phone(people.ravi);
  const chat = await ravi.go('Chat');
  await chat.getByRole('button', { name: 'Options, 7 B' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByRole('button', { name: /Meera Das/ }).click();
  await expect(ravi.page.getByText('Please select subject')).toBeVisible();
  // The pad opens for the first student without marks, who is Meera.
  await chat.getByLabel('Subject').selectOption('English');
  const pad = chat.getByRole('group', { name: /^Keypad/ });
  // When the phone is held sideways, the student is still on view beside the keypad.
  const uprightSize = ravi.page.viewportSize()!;
  await ravi.page.setViewportSize({ width: 640, height: 360 });
  await expect(chat.getByRole('row', { name: /Meera Das/ })).toBeInViewport();
  await expect(pad.getByRole('button', { name: 'Close' })).toBeInViewport();
  await ravi.page.setViewportSize(uprightSize);
  for (const key of ['1', '0', '1']) await pad.getByRole('button', { name: key, exact: true }).click();
  const message = ravi.page.getByText('Maximum marks is 100');
  await expect(message).toBeVisible();
  // The message moves along with the title when the phone is turned. It ends after some seconds, so a busy machine may
  // have to ask for it again.
  const title = chat.getByRole('heading', { name: 'First Term' });
  const left = async (place: typeof title) => (await place.boundingBox({ timeout: 1000 }))!.x;
  await expect(async () => {
    await ravi.page.setViewportSize(uprightSize);
    await pad.getByRole('button', { name: '1', exact: true }).click();
    await ravi.page.setViewportSize({ width: 640, height: 360 });
    await expect.poll(async () => (await left(message)) >= (await left(title)), { timeout: 2000 }).toBe(true);
  }).toPass();
  await ravi.page.setViewportSize(uprightSize);
  await pad.getByRole('button', { name: 'Clear' }).click();
  // After 88 the pad goes on to the next student, Nina, who is absent.
  for (const key of ['8', '8', 'Abs', 'Close']) await pad.getByRole('button', { name: key, exact: true }).click();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();
  await chat.getByRole('button', { name: 'Back' }).click();

  const meera = await phone(people.meera);
  const home = await meera.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Exam' }).click();
  await home.getByRole('button', { name: /First Term/ }).click();
  // Her brother uses the same phone.
  await expect(home.getByRole('main').getByText('Meera Das', { exact: true })).toBeVisible();
  await expect(home.getByRole('row', { name: /English/ })).toContainText('88/100');
  // English is the only subject with marks in this exam.
  await expect(home.getByText('Percentage : 88.00')).toBeVisible();

  // The teacher corrects the mark while the student's phone shows it. It is read again when the student comes back.
  await chat.getByRole('button', { name: 'Options, 7 B' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByLabel('Subject').selectOption('English');
  await chat.getByRole('button', { name: /Meera Das/ }).click();
  for (const key of ['9', '1']) await pad.getByRole('button', { name: key, exact: true }).click();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();
  await meera.go('Chat');
  await meera.go('Erp');
  await expect(home.getByRole('row', { name: /English/ })).toContainText('91/100');
});

/** Opens the English marks of 7 B on a teacher's phone, to change those of Nina Paul. */
async function openMarks(teacher: Person) {
  const chat = await teacher.go('Chat');
  const press = (name: string) => chat.getByRole('button', { name, exact: true }).click();
  await press('Options, 7 B');
  await press('Exam');
  await chat.getByLabel('Subject').selectOption('English');
  await chat.getByRole('group', { name: /^Keypad/ }).waitFor();
  const saveMarks = async (marks: string) => {
    await chat.getByRole('button', { name: /Nina Paul/ }).click();
    for (const digit of marks) await press(digit);
    await press('Close');
    await press('Save');
  };
  return {
    saveMarks,
    press,
    row: chat.getByRole('row', { name: /Nina Paul/ }),
    message: (text: string) => teacher.page.getByText(text),
  };
}

test('a teacher who saves a mark is told that a colleague has entered another one in the meantime', async ({
  phone,
}) => {
  // A second phone of the same teacher stands for the colleague. The phones sign in one after the other, because each
  // takes the newest one-time password of the number.
  const firstPhone = await phone(people.ravi);
  const secondPhone = await phone(people.ravi);
  // Both open the marks before one of them saves.
  const [first, second] = await Promise.all([openMarks(firstPhone), openMarks(secondPhone)]);
  await first.saveMarks('71');
  await first.message('Saved Successfully').waitFor();
  await second.saveMarks('64');
  await second.message('Entered meanwhile: Nina Paul 71.').waitFor();
  await expect(second.row).toContainText('64');
  // Saving again replaces the colleague's marks.
  await second.press('Save');
  await second.message('Saved Successfully').waitFor();
});
