import { expect, test } from './fixture.ts';

test('the feed comes in pages, each item once, and shows only what concerns the account', async ({ person }) => {
  const meera = await person();
  await meera.signIn('9000000003');
  await meera.open('Meera Das');
  const home = await meera.go('Erp');
  const cards = home.getByRole('list', { name: 'Activity' }).getByRole('listitem');
  const older = home.getByRole('button', { name: 'Older' });

  const texts: string[] = [];
  for (const range of ['1-10', '11-20', '21-26']) {
    await expect(home.getByText(`Showing ${range} of 26`)).toBeVisible();
    texts.push(...(await cards.allInnerTexts()));
    if (await older.isEnabled()) await older.click();
  }
  // A failed login counts, but has no card.
  expect(new Set(texts).size).toBe(25);
  await expect(older).toBeDisabled();
  await home.getByRole('button', { name: 'Newer' }).click();
  await expect(home.getByRole('row', { name: 'English 5 4 5 5 Reads a lot' })).toBeVisible();

  await home.getByRole('tab', { name: 'Homework' }).click();
  await expect(home.getByRole('heading', { name: 'Mathematics, exercise 5.1' })).toBeVisible();

  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Practice papers, class 7' }).click();
  await home.getByRole('button', { name: 'Mathematics' }).click();
  await home.getByRole('navigation', { name: 'Folders' }).getByRole('button', { name: 'Drive' }).click();
  await expect(home.getByRole('button', { name: 'Forms and timetables' })).toBeVisible();
  await expect(home.getByRole('button', { name: 'Staff room' })).toBeHidden();

  // The brother is in another class.
  await meera.go('Switch');
  await meera.open('Kiran Das');
  await meera.go('Erp');
  await expect(home.getByText('Sports day photos')).toBeVisible();
  await expect(home.getByText('Mathematics, exercise 5.1')).toBeHidden();
  await home.getByRole('tab', { name: 'Drive' }).click();
  await expect(home.getByRole('button', { name: 'Forms and timetables' })).toBeVisible();
  await expect(home.getByRole('button', { name: 'Practice papers, class 7' })).toBeHidden();
});

test('feed, dashboard and drive can be read while the server is away', async ({ person, server }) => {
  const meera = await person();
  const { page } = meera;
  await meera.signIn('9000000003');
  await meera.open('Meera Das');
  const home = await meera.go('Erp');
  await expect(home.getByText('Sports day photos')).toBeVisible();
  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Practice papers, class 7' }).click();
  await expect(home.getByRole('button', { name: 'Mathematics' })).toBeVisible();

  await server.stop();
  await page.reload();
  await meera.open('Meera Das');
  await meera.go('Erp');
  await expect(home.getByText('Sports day photos')).toBeVisible();
  await home.getByRole('button', { name: /^Attendance: Last Absent on/ }).click();
  await expect(home.getByRole('list', { name: 'Absent on' }).getByRole('listitem').first()).toBeVisible();
  await home.getByRole('button', { name: /^Calendar: Parents' meeting on/ }).click();
  await expect(home.getByRole('row', { name: /Parents' meeting .* Event/ })).toBeVisible();
  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Practice papers, class 7' }).click();
  await expect(home.getByRole('button', { name: 'Mathematics' })).toBeVisible();
  await server.start();
});
