/** The web edition: an office at its PC, and a family at the computer that it shares. */
import { expect, signInAtDesk, test } from './fixture.ts';

test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false });

test('the office signs in on a page and works beside the news, with a menu for everything', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, '9000000001');
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  await expect(page).toHaveURL(`${server.url}/school`);
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Erp' }).click();
  const [erp, share] = ['Erp', 'Share'].map(title => page.frameLocator(`iframe[title="${title}"]`));
  await expect(share!.getByText('Our water rocket')).toBeVisible();
  const menu = erp!.getByRole('navigation', { name: 'Erp' });
  await menu.getByRole('button', { name: 'Notice' }).click();
  await expect(erp!.getByRole('heading', { name: 'Notice', level: 1 })).toBeVisible();
  await expect(menu.getByRole('button', { name: 'Notice' })).toHaveAttribute('aria-current', 'page');
  await menu.getByRole('button', { name: 'Drive' }).click();
  await expect(erp!.getByRole('tabpanel', { name: 'Drive' })).toBeVisible();
  await menu.getByRole('button', { name: 'Calendar' }).click();
  await erp!.getByRole('heading', { name: 'Calendar' }).waitFor();
  await page.goBack();
  await expect(erp!.getByRole('heading', { name: '2026-27' })).toBeVisible();

  // Who comes back is led on; to another host, never.
  await page.goto(`${server.url}/login`);
  await expect(page).toHaveURL(`${server.url}/school`);
  await modules.getByRole('button', { name: 'Switch' }).click();
  await expect(page).toHaveURL(`${server.url}/switch`);
  await page.context().addCookies([{ name: 'autourl', value: '"http://localhost:1/school"', url: server.url }]);
  await page.goto(`${server.url}/login`);
  await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();

  // Without the server nobody is led into an empty page.
  await server.stop();
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  await expect(page.getByText('No internet connection.').first()).toBeVisible();
  await expect(page).toHaveURL(`${server.url}/login`);
  await server.start();
  await page.goto(`${server.url}/logout`);
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('lists are tables, and stay beside what they open', async ({ page, server }) => {
  await page.setViewportSize({ width: 1440, height: 900 });
  await signInAtDesk(page, server, '9000000001');
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Erp' }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  await erp
    .getByRole('button', { name: /Student$/ })
    .first()
    .click();
  await erp.getByRole('button', { name: /7 - B/ }).click();
  const students = erp.getByRole('table', { name: 'Students' });
  await expect(students.getByRole('columnheader')).toHaveText(['Name', 'Phone', 'Father', 'Mother', 'Address']);
  await students.getByRole('button', { name: 'Meera Das' }).click();
  const name = erp.getByRole('textbox', { name: 'Name' });
  await expect(name).toHaveValue('Meera Das');
  // What was written there is asked for before another one takes its place.
  await name.fill('Meera D');
  const nina = erp.getByRole('list', { name: 'Students' }).getByRole('button', { name: 'Nina Paul' });
  await nina.click();
  await erp.getByRole('button', { name: 'No', exact: true }).click();
  await expect(name).toHaveValue('Meera D');
  await nina.click();
  await erp.getByRole('button', { name: 'Yes' }).click();
  await expect(name).toHaveValue('Nina Paul');
  await page.keyboard.press('Escape');
  await expect(students).toBeVisible();

  await modules.getByRole('button', { name: 'Chat' }).click();
  const chat = page.frameLocator('iframe[title="Chat"]');
  for (const group of ['7 B', 'Staff']) {
    await chat
      .getByRole('list', { name: 'Groups' })
      .getByRole('button', { name: new RegExp(`^${group}`) })
      .first()
      .click();
    await expect(chat.getByRole('heading', { name: group, exact: true })).toBeVisible();
  }

  // Without a connection a message waits; Log Out asks before it throws it away.
  await page.route('**/*ChatService*', route => route.abort());
  await chat.getByRole('textbox', { name: 'Message' }).fill('The hall is free');
  await page.keyboard.press('Enter');
  await expect(chat.getByText('The hall is free').first()).toBeVisible();
  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page.getByText('Not sent yet: 1 message')).toBeVisible();
  await page.unrouteAll();
  await page.getByRole('button', { name: 'No' }).click();
  await expect(page).toHaveURL(`${server.url}/school`);
  await expect
    .poll(() => page.evaluate(() => Object.keys(localStorage).some(key => key.startsWith('chtout'))))
    .toBe(false);
  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('a teacher marks a class with the keyboard, cell by cell, and reads the other subjects beside', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, '9000000002');
  await page
    .getByRole('button', { name: /Greenfield/ })
    .first()
    .click();
  await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
  const chat = page.frameLocator('iframe[title="Chat"]');
  await chat.getByRole('button', { name: 'Options, 7 B' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByLabel('Subject').selectOption('English');
  const cell = (name: string) => chat.getByRole('textbox', { name: `Marks, ${name}` });
  await expect(cell('Meera Das')).toBeFocused();
  await page.keyboard.type('101');
  await expect(page.getByText('Maximum marks is 100')).toBeVisible();
  await page.keyboard.press('ControlOrMeta+a');
  for (const key of ['8', '8', 'Enter']) await page.keyboard.press(key);
  await expect(cell('Nina Paul')).toBeFocused();
  // Below the last one there is nothing but to save.
  for (const key of ['a', 'Enter']) await page.keyboard.press(key);
  await expect(page.getByText('Saved Successfully')).toBeVisible();
  await expect(cell('Nina Paul')).toHaveValue('Abs');
  await chat.getByRole('columnheader', { name: 'Hindi' }).getByRole('button').click();
  await expect(chat.getByRole('row', { name: /Meera Das/ })).toContainText('88');

  await page.keyboard.press('Escape');
  await chat.getByRole('button', { name: 'Attendance of 7 B' }).click();
  const late = chat.getByRole('checkbox', { name: 'L, Nina Paul' });
  await late.focus();
  await page.keyboard.press('Space');
  await expect(late).toBeChecked();
  await page.keyboard.press('Enter');
  await expect(page.getByText('Saved Successfully').last()).toBeVisible();
  await expect(late).toBeChecked();
});

test('two windows have an account each, also after a reload', async ({ page, server }) => {
  await signInAtDesk(page, server, '9000000002');
  await page
    .getByRole('button', { name: /Greenfield/ })
    .first()
    .click();
  await expect(page).toHaveURL(`${server.url}/school`);
  const other = await page.context().newPage();
  await other.goto(`${server.url}/switch`);
  await other
    .getByRole('button', { name: /Summit/ })
    .first()
    .click();
  await expect(other).toHaveURL(`${server.url}/coaching`);
  for (const window of [page, other, page]) {
    await window.reload();
    await window.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
    const chat = window.frameLocator('iframe[title="Chat"]');
    const group = chat
      .getByRole('list', { name: 'Groups' })
      .getByRole('button', { name: window === page ? /^7 B/ : /^Staff/ });
    await group.first().click();
    await chat.getByRole('textbox', { name: 'Message' }).fill('From this window');
    await window.keyboard.press('Enter');
    const sent = chat.getByRole('listitem').filter({ hasText: 'From this window' }).last();
    await expect(sent.getByRole('img', { name: 'Sent', exact: true })).toBeVisible();
  }
});

test('logging out ends every window and leaves nothing on a shared computer', async ({ page, server }) => {
  await signInAtDesk(page, server, '9000000008');
  await page.getByRole('button', { name: /Nina Paul/ }).click();
  const menu = page.frameLocator('iframe[title="Learn"]').getByRole('navigation', { name: 'Learn' });
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Learn' }).click();
  await menu.getByRole('button', { name: /Science/ }).click();
  await expect(menu.getByRole('button', { name: /Science/ })).toHaveAttribute('aria-current', 'page');

  const other = await page.context().newPage();
  await other.goto(`${server.url}/switch`);
  await other.getByRole('button', { name: 'Log Out' }).click();
  for (const window of [other, page]) await expect(window.getByText('Enter Your Mobile Number')).toBeVisible();
  const kept = await page.evaluate(() => JSON.stringify({ ...localStorage }) + document.cookie);
  expect(kept).not.toMatch(/nina|9000000008/i);
});
