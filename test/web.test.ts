/** Stories of the web edition: the office at its computers, a teacher, and a family that shares a computer. */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { FrameLocator, Page } from '@playwright/test';
import { orgTypes } from '../contract/records.ts';
import { peopleService } from '../contract/services/people.ts';
import { questionService } from '../contract/services/questions.ts';
import {
  callsOf,
  clickOnTop,
  expect,
  groupRow,
  holdUploads,
  Person,
  people,
  signInAtDesk,
  startServer,
  test,
} from './fixture.ts';

test.use({ viewport: { width: 1280, height: 800 }, hasTouch: false });

test('each window keeps what is written there, and the next window gets the texts of closed ones', async ({
  page,
  server,
}) => {
  const openModule = async (window: Page, name: string) => {
    await window.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name }).click();
    return window.frameLocator(`iframe[title="${name}"]`);
  };
  const openNotice = async (window: Page) => {
    const erp = await openModule(window, 'Erp');
    await erp.getByRole('navigation', { name: 'Erp' }).getByRole('button', { name: 'Notice' }).click();
    await erp.getByRole('button', { name: '+ Notice' }).click();
    return erp;
  };
  const openMessage = async (window: Page) => {
    const chat = await openModule(window, 'Chat');
    await groupRow(chat, '10').click();
    return chat.getByRole('textbox', { name: 'Message' });
  };
  const expectNotice = async (window: Page, text: string, audience: string) => {
    const erp = await openNotice(window);
    await expect(erp.getByPlaceholder('Type a message')).toHaveValue(text);
    await expect(erp.getByRole('radio', { name: audience })).toBeChecked();
    return erp;
  };
  const write = async (erp: FrameLocator, text: string, audience: string) => {
    await erp.getByRole('radio', { name: audience }).click();
    await erp.getByPlaceholder('Type a message').fill(text);
  };
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  await write(await openNotice(page), 'Salaries come on Friday.', 'Staff');
  const openWindow = async () => {
    const window = await page.context().newPage();
    await window.goto(`${server.url}/school`);
    return window;
  };
  const second = await openWindow();
  await write(await expectNotice(second, '', 'All'), 'Bring your books.', 'Student');
  // What was read in one window is read in the other, too, and after a reload.
  const news = (window: Page) => window.frameLocator('iframe[title="Share"]');
  const bell = (window: Page) => news(window).getByRole('button', { name: /^Notifications/ });
  await expect(bell(second)).toHaveAccessibleName('Notifications, new');
  await bell(page).click();
  await expect(bell(second)).toHaveAccessibleName('Notifications');
  await page.reload();
  await second.reload();
  await bell(page).click();
  await expect(news(page).getByText('added a new post').first()).toBeVisible();
  await expect(news(page).getByRole('img', { name: 'New', exact: true })).toHaveCount(0);
  const sendNotice = async (text: string) => {
    const notice = await expectNotice(second, text, 'Student');
    await notice.getByRole('button', { name: 'Send' }).click();
    await expect(notice.getByPlaceholder('Type a message')).toHaveValue('');
    return notice;
  };
  const nextNotice = await sendNotice('Bring your books.');
  // The students stay chosen for the next notice, also when the page is reloaded before it is sent.
  await nextNotice.getByPlaceholder('Type a message').fill('And your lunch.');
  await second.reload();
  await sendNotice('And your lunch.');
  await expectNotice(page, 'Salaries come on Friday.', 'Staff');
  const unread = groupRow(await openModule(page, 'Chat'), '10').getByRole('img', { name: /unread/ });
  await expect(unread).toBeVisible();
  await (await openMessage(second)).fill('No lessons today');
  await expect(unread).toBeHidden();

  await page.close();
  await second.close();
  const third = await openWindow();
  await expectNotice(third, 'Salaries come on Friday.', 'Staff');
  await expect(await openMessage(third)).toHaveValue('No lessons today');
});

test('the office signs in on the web and opens its screens from a menu, beside the news', async ({ page, server }) => {
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  await expect(page).toHaveURL(`${server.url}/school`);
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Erp' }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  const share = page.frameLocator('iframe[title="Share"]');
  await expect(share.getByText('Our water rocket')).toBeVisible();
  const menu = erp.getByRole('navigation', { name: 'Erp' });
  const compressedPart = page.waitForResponse(
    response => /\/part-\w+\.js$/.test(response.url()) && response.headers()['content-encoding'] === 'gzip',
  );
  await menu.getByRole('button', { name: 'Notice' }).click();
  await expect(erp.getByRole('heading', { name: 'Notice', level: 1 })).toBeVisible();
  // The browser keeps the files of a screen. On a slow line, asking for them again would take longer than the records.
  expect((await compressedPart).headers()['cache-control']).toContain('immutable');
  await expect(menu.getByRole('button', { name: 'Notice' })).toHaveAttribute('aria-current', 'page');
  await menu.getByRole('button', { name: 'Drive' }).click();
  await expect(erp.getByRole('tabpanel', { name: 'Drive' })).toBeVisible();
  // A click on the entry also leads out of a folder.
  const folder = erp.getByRole('button', { name: 'Staff room', exact: true });
  await folder.click();
  await expect(folder).toBeHidden();
  await menu.getByRole('button', { name: 'Drive' }).click();
  await expect(folder).toBeVisible();
  await menu.getByRole('button', { name: 'Calendar' }).click();
  await erp.getByRole('heading', { name: 'Calendar' }).waitFor();
  await page.goBack();
  await expect(erp.getByRole('heading', { name: 'Drive' })).toBeVisible();
  await menu.getByRole('button', { name: 'Home', exact: true }).click();
  // The heading of the home is the academic session, such as "2026-27".
  await expect(erp.getByRole('heading', { name: /^\d{4}-\d\d$/ })).toBeVisible();
  // Another click on the entry leads back to the top.
  const figures = erp.getByRole('list', { name: 'Figures' });
  await erp.getByText('Please label bottles and lunch boxes.').scrollIntoViewIfNeeded();
  await expect(figures).not.toBeInViewport();
  await menu.getByRole('button', { name: 'Home', exact: true }).click();
  await expect(figures).toBeInViewport();
  // Enter chooses a radio button, as a click does.
  const notices = erp.getByRole('radio', { name: 'Notice' });
  await notices.press('Enter');
  await expect(notices).toBeChecked();
  // The ledger of a typed date opens once the date is complete.
  await menu.getByRole('button', { name: 'Earning' }).click();
  const day = erp.getByLabel('Day', { exact: true });
  await day.pressSequentially('01312026');
  await day.press('Enter');
  await expect(erp.getByRole('status').getByText('31 Jan 2026')).toBeVisible();
  await expect(day).toHaveValue('2026-01-31');
  // An entry whose screen is open already opens it anew.
  const earning = erp.getByRole('tab', { name: 'Earning' });
  await erp.getByRole('tab', { name: 'Expense' }).click();
  await expect(earning).toHaveAttribute('aria-selected', 'false');
  await menu.getByRole('button', { name: 'Earning' }).click();
  await expect(earning).toHaveAttribute('aria-selected', 'true');
  await menu.getByRole('button', { name: 'Home', exact: true }).click();
  // Without a connection, a screen that has not been loaded yet opens only once the connection is back.
  await page.context().setOffline(true);
  const logins = menu.getByRole('button', { name: 'Logins' });
  await logins.click();
  await expect(page.getByText('No internet connection.').first()).toBeVisible();
  await page.context().setOffline(false);
  await logins.click();
  await expect(logins).toHaveAttribute('aria-current', 'page');
  await menu.getByRole('button', { name: 'Home', exact: true }).click();
  // A slow screen is also marked when somebody has clicked twice.
  let loadScreen = () => {};
  const mayLoad = new Promise<void>(done => {
    loadScreen = done;
  });
  await page.route('**/*.js', route => mayLoad.then(() => route.continue()));
  // Only the second answer opens the list, so it comes last.
  let answered = Promise.resolve();
  await page.route(callsOf(peopleService, 'staff'), route => {
    answered = answered.then(async () => route.fulfill({ response: await route.fetch() }));
    return answered;
  });
  const staff = menu.getByRole('button', { name: 'Staff' });
  await staff.click();
  await staff.click();
  loadScreen();
  await erp.getByRole('heading', { name: 'Staff Details' }).waitFor();
  await expect(staff).toHaveAttribute('aria-current', 'page');
  await page.unroute('**/*.js');
  await menu.getByRole('button', { name: 'Home', exact: true }).click();
  // A screen that was opened from the home is marked in the menu, too.
  await figures.getByRole('button', { name: /Dues$/ }).click();
  await expect(menu.getByRole('button', { name: 'Dues' })).toHaveAttribute('aria-current', 'page');
  // A reload opens the same screen again.
  await page.reload();
  await expect(erp.getByRole('heading', { name: 'Dues', level: 1 })).toBeVisible();
  await expect(menu.getByRole('button', { name: 'Dues' })).toHaveAttribute('aria-current', 'page');
  // The menu has the focus, but no ring for people who use the mouse.
  await expect(modules.locator(':focus')).toHaveCSS('outline-style', 'none');
  // Beside the posts, the small page shows its news. The dues come back with the room for them.
  await modules.getByRole('button', { name: 'Share' }).click();
  await expect(figures).toBeVisible();
  await modules.getByRole('button', { name: 'Chat' }).click();
  await page.reload();
  await modules.getByRole('button', { name: 'Erp' }).click();
  await expect(erp.getByRole('heading', { name: 'Dues', level: 1 })).toBeVisible();
  await expect(menu.getByRole('button', { name: 'Dues' })).toHaveAttribute('aria-current', 'page');
  // A reload also opens a page whose name was clicked in a post.
  await modules.getByRole('button', { name: 'Share' }).click();
  await share.getByRole('main').getByRole('button', { name: 'Science Club' }).first().click();
  await page.reload();
  await expect(share.getByRole('heading', { name: 'Science Club', level: 1 })).toBeVisible();
  const clubInMenu = share.getByRole('navigation', { name: 'Share' }).getByRole('button', { name: 'Science Club' });
  await expect(clubInMenu).toHaveAttribute('aria-current', 'page');
  // A post is also sent when its photo arrives only after the writer has gone to another module.
  await share.getByRole('button', { name: 'Write Something' }).click();
  const releaseUploads = await holdUploads(new Person(page, server));
  const choosingPhoto = page.waitForEvent('filechooser');
  await share.getByRole('button', { name: 'Photos', exact: true }).click();
  await (await choosingPhoto).setFiles('server/demo/pictures/books.jpg');
  await share.getByPlaceholder('Type a message').fill('New books have come');
  await share.getByRole('button', { name: 'Post', exact: true }).click();
  await expect(page.getByText('Please wait. Upload in progress')).toBeVisible();
  await modules.getByRole('button', { name: 'Learn' }).click();
  releaseUploads();
  await expect(share.getByRole('listitem').filter({ hasText: 'New books have come' })).toBeVisible();
  // Somebody who chooses the next entry while a list is loading finds that entry marked, and open after a reload.
  const learning = page.frameLocator('iframe[title="Learn"]');
  const learnMenu = learning.getByRole('navigation', { name: 'Learn' });
  const questions = callsOf(questionService, 'openQuestions');
  let sendQuestions = () => {};
  const questionsAreSent = new Promise<void>(done => {
    sendQuestions = done;
  });
  await page.route(questions, route => questionsAreSent.then(() => route.continue()), { times: 1 });
  await learnMenu.getByRole('button', { name: 'Q&A' }).click();
  await learning.getByRole('heading', { name: 'Questions & Answers' }).waitFor();
  await learnMenu.getByRole('button', { name: 'Import' }).click();
  await learning.getByRole('heading', { name: 'Import' }).waitFor();
  const questionsHaveCome = page.waitForResponse(questions);
  sendQuestions();
  await (await questionsHaveCome).finished();
  await page.reload();
  await expect(learnMenu.getByRole('button', { name: 'Import' })).toHaveAttribute('aria-current', 'page');

  // `/login` leads a person who is signed in to the site of the account, but never to another host.
  await page.goto(`${server.url}/login`);
  await expect(page).toHaveURL(`${server.url}/school`);
  // The keyboard of a tablet leaves a low window, in which "Log Out" does not lie on "Switch".
  await page.setViewportSize({ width: 1024, height: 400 });
  await modules.getByRole('button', { name: 'Switch' }).click();
  await expect(page).toHaveURL(`${server.url}/switch`);
  await page.setViewportSize({ width: 1280, height: 800 });
  // This cookie names the site that was open last.
  await page.context().addCookies([{ name: 'autourl', value: '"http://localhost:1/school"', url: server.url }]);
  await page.goto(`${server.url}/login`);
  await expect(page.getByRole('heading', { name: 'Users' })).toBeVisible();

  // While the server is down, the person stays on the list of accounts instead of getting an empty page.
  await server.stop();
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  // The text can be there twice: as the answer to the tap, and as the sign that the connection is lost.
  await expect(page.getByText('No internet connection.').first()).toBeVisible();
  await expect(page).toHaveURL(`${server.url}/login`);
  await server.start();
  await page.goto(`${server.url}/logout`);
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('lists are shown as tables, and stay beside the record that is opened from them', async ({ page, server }) => {
  await page.setViewportSize({ width: 1440, height: 900 });
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Erp' }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  await erp.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Student' }).click();
  await erp.getByRole('button', { name: /7 - B/ }).click();
  const students = erp.getByRole('table', { name: 'Students' });
  await expect(students.getByRole('columnheader')).toHaveText([
    'Name',
    'Phone',
    'Email',
    'Father',
    'Mother',
    'Address',
  ]);
  await students.getByRole('button', { name: 'Meera Das' }).click();
  const name = erp.getByRole('textbox', { name: 'Name' });
  await expect(name).toHaveValue('Meera Das');
  // The app asks before another student replaces one with unsaved changes.
  await name.fill('Meera D');
  const nina = erp.getByRole('list', { name: 'Students' }).getByRole('button', { name: 'Nina Paul' });
  await nina.click();
  await erp.getByRole('button', { name: 'No', exact: true }).click();
  await expect(name).toHaveValue('Meera D');
  await nina.click();
  await erp.getByRole('button', { name: 'Yes' }).click();
  await expect(name).toHaveValue('Nina Paul');
  // Her row is marked, but not beside the form for a new student.
  const rowOfNina = erp.getByRole('listitem').filter({ hasText: 'Nina Paul' });
  await expect(rowOfNina).toHaveAttribute('aria-current', 'true');
  await erp.getByRole('button', { name: '+ Student' }).click();
  await expect(erp.getByText('New student')).toBeVisible();
  await expect(rowOfNina).not.toHaveAttribute('aria-current', 'true');
  // Once the new student is admitted, his page opens, and his row is marked.
  await name.fill('Yash Gill');
  await erp.getByLabel('Number', { exact: true }).fill('9000000098');
  await erp.getByLabel('DOB').fill('2014-05-04');
  await erp.getByRole('button', { name: 'Save' }).click();
  await expect(erp.getByRole('heading', { name: 'Yash Gill' })).toBeVisible();
  const newRow = erp.getByRole('listitem').filter({ hasText: 'Yash Gill' });
  await expect(newRow).toHaveAttribute('aria-current', 'true');
  await nina.click();
  await expect(name).toHaveValue('Nina Paul');
  // The title of the narrow list is not cut off by the buttons beside it, also in a smaller window.
  await page.setViewportSize({ width: 1280, height: 800 });
  const listTitle = erp.getByRole('heading', { name: 'Student List' });
  await expect.poll(() => listTitle.evaluate(title => title.scrollWidth <= title.clientWidth)).toBe(true);
  await page.setViewportSize({ width: 1440, height: 900 });
  // A reload opens the student again, and "Back" still leads to the list.
  await page.reload();
  await expect(name).toHaveValue('Nina Paul');
  await clickOnTop(erp, 'Back');
  await expect(students).toBeVisible();

  // A receipt opens beside the list of receipts. When it is cancelled, it closes and leaves the list.
  await erp.getByRole('navigation', { name: 'Erp' }).getByRole('button', { name: 'Home', exact: true }).click();
  await erp.getByRole('button', { name: 'Search' }).click();
  await erp.getByPlaceholder('search ...').fill('meera');
  await erp.getByRole('button', { name: /Meera Das/ }).click();
  // Ctrl+S also saves where the button stands above a list.
  await erp.getByRole('button', { name: 'Remark' }).click();
  await erp.getByRole('textbox', { name: 'Remark' }).fill('Reads aloud well');
  await page.keyboard.press('Control+s');
  await expect(erp.getByRole('list', { name: 'Previous Remarks' })).toContainText('Reads aloud well');
  await clickOnTop(erp, 'Back');
  await erp.getByRole('button', { name: 'Fee Summary' }).click();
  const receipts = erp.getByRole('table', { name: 'Receipts' });
  // The row with the headings counts too.
  await expect(receipts.getByRole('row')).toHaveCount(3);
  // The newest receipt is the first one. Only this one can be cancelled.
  await receipts.getByRole('button').first().click();
  await expect(erp.getByRole('list', { name: 'Receipts' }).getByRole('listitem')).toHaveCount(2);
  await erp.getByRole('button', { name: 'Cancel Receipt' }).click();
  await erp.getByRole('button', { name: 'Yes' }).click();
  await expect(receipts.getByRole('row')).toHaveCount(2);

  // A title that is too long for the narrow list gets a second line.
  await page.setViewportSize({ width: 1280, height: 800 });
  await modules.getByRole('button', { name: 'Learn' }).click();
  const learning = page.frameLocator('iframe[title="Learn"]');
  await learning.getByRole('button', { name: /^Q&A/ }).first().click();
  await learning.getByRole('table', { name: 'Questions' }).getByRole('button').first().click();
  await expect(learning.getByRole('heading', { name: 'Question', exact: true })).toBeVisible();
  const longTitle = learning.getByRole('heading', { name: 'Questions & Answers' });
  await expect.poll(() => longTitle.evaluate(title => title.scrollWidth <= title.clientWidth)).toBe(true);
  await page.setViewportSize({ width: 1440, height: 900 });

  // "Add Topic" shows the chapter's topics with a search above them. What is typed at once is a new topic.
  await learning.getByRole('button', { name: 'Home', exact: true }).click();
  await learning.getByRole('button', { name: /^Science/ }).click();
  await learning.getByRole('button', { name: /^Ch .*Heat/ }).click();
  await learning.getByRole('button', { name: 'Add Topic' }).click();
  await expect(learning.getByLabel('Add Topic')).toBeFocused();
  await page.keyboard.type('Thermometers');
  await page.keyboard.press('Enter');
  await expect(learning.getByRole('list', { name: 'Topics' })).toContainText('Thermometers');
  // After a topic was renamed, the search doesn't get the focus. A long list would scroll up to it.
  await learning.getByRole('button', { name: 'Options, Thermometers' }).click();
  await learning.getByRole('button', { name: 'Edit' }).click();
  await learning.getByLabel('Topic Name').fill('Scales');
  await page.keyboard.press('Enter');
  await expect(learning.getByRole('list', { name: 'Topics' })).toContainText('Scales');
  await expect(learning.getByRole('heading', { name: 'Topic', exact: true })).toBeFocused();

  await modules.getByRole('button', { name: 'Chat' }).click();
  const chat = page.frameLocator('iframe[title="Chat"]');
  // The list of groups stays beside an open group, so the second one can be opened from it too.
  for (const group of ['7 B', 'Staff']) {
    await groupRow(chat, group).click();
    await expect(chat.getByRole('heading', { name: group, exact: true })).toBeVisible();
  }
  // Escape leads back to the group that was open last, and Enter opens it again.
  await page.keyboard.press('Escape');
  await expect(groupRow(chat, 'Staff')).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(chat.getByRole('heading', { name: 'Staff', exact: true })).toBeVisible();

  // Without a connection a message stays on the computer. Log Out asks before it deletes the message.
  await page.route('**/*ChatService*', route => route.abort());
  await chat.getByRole('textbox', { name: 'Message' }).fill('The hall is free');
  await page.keyboard.press('Enter');
  await expect(chat.getByRole('list', { name: 'Messages' }).getByText('The hall is free')).toBeVisible();
  await chat.getByRole('textbox', { name: 'Message' }).fill('And the');
  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page.getByText('Not sent yet: 1 message and 1 draft')).toBeVisible();
  await page.unrouteAll();
  await expect(page.getByRole('button', { name: 'No' })).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(page).toHaveURL(`${server.url}/school`);
  // Waits until the server has the message. Until then the message is in `localStorage`.
  await expect
    .poll(() => page.evaluate(() => Object.keys(localStorage).some(key => key.startsWith('chtout'))))
    .toBe(false);
  await chat.getByRole('textbox', { name: 'Message' }).fill('');
  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();

  // What was read before the Log Out is not unread after the next sign-in.
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  await modules.getByRole('button', { name: 'Chat' }).click();
  const unread = (group: string) => groupRow(chat, group).getByRole('img', { name: /unread/ });
  await expect(unread('10')).toBeVisible();
  await expect(unread('Staff')).toBeHidden();
});

test('a teacher enters marks and attendance with the keyboard', async ({ page, server }) => {
  await signInAtDesk(page, server, people.ravi.number);
  await page.getByRole('button', { name: /Greenfield/ }).click();
  await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
  const chat = page.frameLocator('iframe[title="Chat"]');
  await chat.getByRole('button', { name: 'Options, 7 B' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByLabel('Subject').selectOption('English');
  const cell = (name: string) => chat.getByRole('textbox', { name: `Marks, ${name}` });
  await expect(cell('Meera Das')).toBeFocused();
  // As with people, the page is drawn between two keys.
  await page.keyboard.type('45.5', { delay: 50 });
  await page.keyboard.press('Enter');
  await expect(page.getByText('Marks are whole numbers')).toBeVisible();
  await page.keyboard.press('ArrowUp');
  await expect(cell('Meera Das')).toBeFocused();
  await page.keyboard.type('101');
  await expect(page.getByText('Maximum marks is 100')).toBeVisible();
  await page.keyboard.press('ControlOrMeta+a');
  // Digits of a Hindi keyboard count too, once each, also when the keyboard composes them as it does words.
  const devTools = await page.context().newCDPSession(page);
  for (const text of ['८', '८८']) {
    const { length } = text;
    await devTools.send('Input.imeSetComposition', { text, selectionStart: length, selectionEnd: length });
  }
  await page.keyboard.insertText('८८');
  await expect(cell('Meera Das')).toHaveValue('88');
  // An Enter that chooses a suggested word does nothing else.
  await cell('Meera Das').dispatchEvent('keydown', { key: 'Enter', isComposing: true });
  await expect(cell('Meera Das')).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(cell('Nina Paul')).toBeFocused();
  // "a" stands for absent. Enter in the last row saves the marks.
  for (const key of ['a', 'Enter']) await page.keyboard.press(key);
  await expect(page.getByText('Saved Successfully')).toBeVisible();
  await expect(cell('Nina Paul')).toHaveValue('Abs');
  // Who then clicks "Save" too reads the same again.
  await expect(page.getByText('Saved Successfully')).toBeHidden();
  await chat.getByRole('button', { name: 'Save' }).click();
  await expect(page.getByText('Saved Successfully')).toBeVisible();
  await chat.getByRole('columnheader', { name: 'Hindi' }).getByRole('button').click();
  // The cursor appears once the marks of the subject have loaded. An earlier Escape would cancel the loading.
  await expect(chat.locator('input:focus')).toBeVisible();
  await expect(chat.getByRole('row', { name: /Meera Das/ })).toContainText('88');

  // A smaller window has the sheet of a phone, with its keypad. The first digits already reach the first student.
  await page.keyboard.press('Escape');
  await page.setViewportSize({ width: 1024, height: 640 });
  await chat.getByRole('button', { name: 'Options, 7 B' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByLabel('Subject').selectOption('Mathematics');
  await expect(chat.getByRole('button', { name: /Meera Das/ })).toBeFocused();
  await page.keyboard.type('72');
  await expect(chat.getByRole('row', { name: /Meera Das/ })).toContainText('72');
  await chat.getByRole('button', { name: 'Back' }).click();
  await chat.getByRole('button', { name: 'Yes' }).click();
  await page.setViewportSize({ width: 1280, height: 800 });

  await chat.getByRole('button', { name: 'ATT, Attendance of 7 B', exact: true }).click();
  const late = chat.getByRole('checkbox', { name: 'L, Nina Paul' });
  await late.focus();
  await page.keyboard.press('Space');
  await expect(late).toBeChecked();
  await page.keyboard.press('Enter');
  await expect(page.getByText('Saved Successfully')).toBeVisible();
  await expect(late).toBeChecked();
});

test('two windows can each have another account open, also after a reload', async ({ page, server }) => {
  await signInAtDesk(page, server, people.ravi.number);
  await page.getByRole('button', { name: /Greenfield/ }).click();
  await expect(page).toHaveURL(`${server.url}/school`);
  const other = await page.context().newPage();
  await other.goto(`${server.url}/switch`);
  await other.getByRole('button', { name: /Summit/ }).click();
  await expect(other).toHaveURL(`${server.url}/coaching`);
  const deviceIds = new Set<string>();
  // The first window has its second turn after the other account was used.
  for (const window of [page, other, page]) {
    await window.reload();
    await window.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
    const chat = window.frameLocator('iframe[title="Chat"]');
    const group = groupRow(chat, window === page ? '7 B' : 'Staff');
    // After a reload, a coaching institute's threads are fetched first.
    await expect(group).not.toContainText('Syncing');
    await group.click();
    await chat.getByRole('textbox', { name: 'Message' }).fill('From this window');
    await window.keyboard.press('Enter');
    const sent = chat.getByRole('listitem').filter({ hasText: 'From this window' }).last();
    await expect(sent.getByRole('img', { name: 'Sent', exact: true })).toBeVisible();
    deviceIds.add(await window.evaluate(() => (globalThis as unknown as { getDeviceID(): string }).getDeviceID()));
  }
  // Each account has a device id of its own, which travels with its messages.
  expect(deviceIds.size).toBe(2);

  // After a reload, the open module and the news beside it appear at once, and not after two seconds.
  await page.addInitScript(() => {
    const setTimer = window.setTimeout;
    Object.assign(window, { setTimeout: (run: () => void, ms: number) => (ms === 2000 ? 0 : setTimer(run, ms)) });
  });
  for (const [module, content] of [
    ['Chat', '7 B'],
    ['Learn', 'Science'],
    ['Erp', 'Recent Activity'],
  ] as const) {
    await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: module }).click();
    await page.reload();
    await expect(page.frameLocator(`iframe[title="${module}"]`).getByText(content).first()).toBeVisible();
    await expect(page.frameLocator('iframe[title="Share"]').getByText('Recent post')).toBeVisible();
  }
});

test('a student with unpaid fees sees only the page to pay them, and the news as soon as they are paid', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, people.dev.number);
  await page.getByRole('button', { name: /Dev Roy.*8 A/ }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  await expect(erp.getByText('Fee : 7,500')).toBeVisible();
  const news = page.locator('iframe[title="Share"]');
  await expect(news).toBeHidden();

  // In a second window, his account as a member of the staff owes nothing.
  const other = await page.context().newPage();
  await other.goto(`${server.url}/switch`);
  await other.getByRole('button', { name: people.devAtWork.account }).click();
  await other.frameLocator('iframe[title="Erp"]').getByText('Attendance, homework, marks').waitFor();
  await page.reload();
  await expect(erp.getByText('Fee : 7,500')).toBeVisible();
  await other.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
  await expect(other.locator('iframe[title="Chat"]')).toBeVisible();
  await other.close();
  await erp.getByRole('button', { name: 'Pay Now' }).click();
  const [bankPage] = await Promise.all([
    page.context().waitForEvent('page'),
    erp.getByRole('link', { name: 'Pay' }).click(),
  ]);
  await bankPage.getByRole('button', { name: 'Success' }).click();
  await page.bringToFront();
  await expect(news).toBeVisible();
  await expect(erp.getByText('Fee : 0')).toBeVisible();
});

test('Log Out signs out every window and deletes everything on a shared computer', async ({ page, server }) => {
  await signInAtDesk(page, server, people.nina.number);
  await page.getByRole('button', { name: /Nina Paul/ }).click();
  const learning = page.frameLocator('iframe[title="Learn"]');
  const menu = learning.getByRole('navigation', { name: 'Learn' });
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await modules.getByRole('button', { name: 'Learn' }).click();
  const science = menu.getByRole('button', { name: /Science/ });
  // The menu marks a subject that was opened by its tile, too.
  await learning
    .getByRole('list', { name: 'Your Subjects' })
    .getByRole('button', { name: /Science/ })
    .click();
  await expect(science).toHaveAttribute('aria-current', 'page');
  await science.click();
  await expect(science).toHaveAttribute('aria-current', 'page');
  // A reload opens the same tab of the same chapter again.
  await learning.getByRole('button', { name: /Heat/ }).click();
  await learning.getByRole('tab', { name: 'Files' }).click();
  await page.reload();
  await expect(learning.getByRole('tab', { name: 'Files' })).toHaveAttribute('aria-selected', 'true');
  // Once the chapter was left, it begins with its first tab, also after a reload.
  await science.click();
  await expect(learning.getByRole('tab', { name: 'Files' })).toBeHidden();
  await page.reload();
  await learning.getByRole('button', { name: /Heat/ }).click();
  await expect(learning.getByRole('tab', { name: 'Summary' })).toHaveAttribute('aria-selected', 'true');

  // The first window still stores a draft while Log Out in the other window deletes everything.
  const keepStoring = () => {
    void setInterval(() => localStorage.setItem('draft late', 'Nina'), 10);
  };
  await science.evaluate(keepStoring);
  const other = await page.context().newPage();
  await other.goto(`${server.url}/switch`);
  await other.getByRole('button', { name: 'Log Out' }).click();
  await other.getByRole('button', { name: 'Yes' }).click();
  for (const window of [other, page]) await expect(window.getByText('Enter Your Mobile Number')).toBeVisible();
  // What the first window has stored too late is deleted right after the page of the sign-in was drawn.
  const leftovers = () => page.evaluate(() => JSON.stringify({ ...localStorage }) + document.cookie);
  await expect.poll(leftovers).not.toMatch(/nina|9000000008/i);
  // A sign-in counts in every window, as the Log Out did.
  await signInAtDesk(page, server, people.nina.number);
  await expect(other.getByRole('heading', { name: 'Users' })).toBeVisible();
});

test('after a new build everybody has to sign in again', async ({ page, server }) => {
  const openAccount = () => page.getByRole('button', { name: /Nina Paul/ }).click();
  const modules = page.getByRole('navigation', { name: 'Modules' });
  await signInAtDesk(page, server, people.nina.number);
  await openAccount();
  await modules.waitFor();
  // This cookie has the date of the build with which the person has signed in.
  await page.context().addCookies([{ name: 'edate', value: '"08-Oct-2018"', url: server.url }]);
  await page.reload();
  await expect(page.getByText('You were signed out. Please sign in again.')).toBeVisible();
  await expect(page).toHaveURL(`${server.url}/login`);

  await page.getByLabel('Mobile Number').fill(people.nina.number);
  await page.keyboard.press('Enter');
  await page.getByText('Enter PIN').waitFor();
  await page.keyboard.type('1234');
  await page.keyboard.press('Enter');
  await openAccount();
  await modules.waitFor();
  await page.reload();
  await modules.waitFor();
  await expect(page).toHaveURL(`${server.url}/school`);
});

test('attached files survive a reload, and the browser asks before unsaved changes are lost', async ({
  page,
  server,
}) => {
  await signInAtDesk(page, server, people.asha.number);
  await page.getByRole('button', { name: /Asha Rao/ }).click();
  const modules = page.getByRole('navigation', { name: 'Modules' });
  const chat = page.frameLocator('iframe[title="Chat"]');
  const openAttachments = async (group: string) => {
    await modules.getByRole('button', { name: 'Chat' }).click();
    await groupRow(chat, group).click();
    await chat.getByRole('heading', { name: group }).waitFor();
    await chat.getByRole('button', { name: 'Attach Files' }).click();
  };
  const attach = async (name: string) => {
    const choosing = page.waitForEvent('filechooser');
    await chat.getByRole('button', { name: 'Document' }).click();
    await (await choosing).setFiles({ name, mimeType: '', buffer: Buffer.from(name) });
    await chat.getByRole('button', { name: `Remove ${name}` }).waitFor();
  };
  await openAttachments('7 B');
  await attach('One.txt');
  await page.reload();
  // The reload has opened the thread again.
  await chat.getByRole('heading', { name: /^7 B/ }).waitFor();
  await openAttachments('Staff');
  await attach('Two.txt');
  await clickOnTop(chat, 'Back');
  await openAttachments('7 B');
  await chat.getByRole('button', { name: 'Remove One.txt' }).click();
  await page.reload();
  // Each thread keeps its own files: removing the file for 7 B has not removed the one for the staff.
  await openAttachments('Staff');
  await expect(chat.getByRole('button', { name: 'Remove Two.txt' })).toBeVisible();

  await modules.getByRole('button', { name: 'Erp' }).click();
  const erp = page.frameLocator('iframe[title="Erp"]');
  await erp.getByRole('navigation', { name: 'Erp' }).getByRole('button', { name: 'Area' }).click();
  const ratingArea = erp.getByRole('checkbox').first();
  const isChecked = !(await ratingArea.isChecked());
  await ratingArea.click();
  await expect(ratingArea).toBeChecked({ checked: isChecked });
  const dialogTypes: string[] = [];
  page.once('dialog', dialog => {
    dialogTypes.push(dialog.type());
    void dialog.dismiss();
  });
  await modules.getByRole('button', { name: 'Switch' }).click();
  await expect.poll(() => dialogTypes).toEqual(['beforeunload']);
  await expect(ratingArea).toBeChecked({ checked: isChecked });
  await page.getByRole('link', { name: 'Log Out' }).click();
  // The two drafts are the message with Two.txt and the unsaved change of a rating area.
  await expect(page.getByText('Not sent yet: 2 drafts')).toBeVisible();
  await page.getByRole('button', { name: 'Yes' }).click();
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
});

test('texts and documents open in the page, and a file that could contain scripts is downloaded', async ({ page }) => {
  // Documents are shown by a viewer that others run. It fetches a file by its address, without a session.
  const fetchedAddresses: string[] = [];
  const viewer = createServer(async (request, response) => {
    const address = new URL(request.url!, 'http://viewer').searchParams.get('url')!;
    const file = await fetch(address);
    fetchedAddresses.push(address);
    response.setHeader('Content-Type', 'text/html').end(`<p>Viewed: ${await file.text()}</p>`);
  }).listen(0, 'localhost');
  await once(viewer, 'listening');
  const { port } = viewer.address() as AddressInfo;
  const server = await startServer({ ORVELLIUM_VIEWER: `http://localhost:${port}/view?embedded=true` });
  try {
    await signInAtDesk(page, server, people.asha.number);
    await page.getByRole('button', { name: /Asha Rao/ }).click();
    await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Chat' }).click();
    const chat = page.frameLocator('iframe[title="Chat"]');
    await groupRow(chat, 'Staff').click();
    await chat.getByRole('button', { name: 'Attach Files' }).click();
    const choosing = page.waitForEvent('filechooser');
    await chat.getByRole('button', { name: 'Document' }).click();
    const file = (name: string, text: string) => ({ name, mimeType: '', buffer: Buffer.from(text) });
    await (await choosing).setFiles([
      file('Rules.txt', '<b>No running</b> – ever'),
      // An editor can begin a text with the mark "\ufeff", also when nothing follows.
      file('Blank.txt', '\ufeff'),
      file('Plan.docx', 'the plan'),
      file('Trick.html', '<script>parent.tricked = true</script>'),
    ]);
    await chat.getByRole('button', { name: 'Remove Trick.html' }).waitFor();
    await chat.getByRole('button', { name: 'Send', exact: true }).click();
    const sent = (name: string) => chat.getByRole('list', { name: 'Messages' }).getByRole('button', { name }).last();

    await sent('Rules.txt').click();
    const text = page.getByRole('dialog', { name: 'Rules.txt' });
    await expect(text.getByText('<b>No running</b> – ever')).toBeVisible();
    const saving = page.waitForEvent('download');
    await text.getByRole('link', { name: 'Download' }).click();
    expect((await saving).suggestedFilename()).toBe('Rules.txt');
    await page.keyboard.press('Escape');
    await expect(text).toBeHidden();
    await expect(sent('Rules.txt')).toBeVisible();
    await sent('Blank.txt').click();
    await expect(page.getByRole('dialog', { name: 'Blank.txt' }).locator('pre')).toHaveText('');
    await page.keyboard.press('Escape');

    await sent('Plan.docx').click();
    await expect(page.frameLocator('#docIframe').getByText('Viewed: the plan')).toBeVisible();
    await page.goBack();
    await expect(page.getByRole('dialog')).toBeHidden();
    // The address contains a ticket, which only the viewer gets. After ten minutes the ticket has expired.
    const address = fetchedAddresses[0]!;
    const statusOf = async (url: string) => (await fetch(url)).status;
    expect(await statusOf(address)).toBe(200);
    expect(await statusOf(address.replace(/\?.*/, ''))).toBe(404);
    const ticket = new URL(address).search;
    const loadedByPage = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name));
    expect(loadedByPage.every(name => !name.includes(ticket))).toBe(true);
    await fetch(`${server.url}/clock?now=${new Date(Date.now() + 11 * 60_000).toISOString()}`, { method: 'POST' });
    expect(await statusOf(address)).toBe(404);

    const savingTrick = page.waitForEvent('download');
    await sent('Trick.html').click();
    expect((await savingTrick).suggestedFilename()).toBe('Trick.html');
    await expect(page.getByRole('dialog')).toBeHidden();
    expect(await page.evaluate(() => 'tricked' in window)).toBe(false);
  } finally {
    viewer.close();
    await server.remove();
  }
});

test('one sign-in counts for sites on several hosts, and Log Out ends it on all of them', async ({ page, server }) => {
  const { port } = new URL(server.url);
  const domain = '.orvellium.localhost';
  const siteAt = (label: string) => `http://${label}${domain}:${port}`;
  Object.assign(server.environment, {
    ORVELLIUM_ORIGINS: ['accounts', 'school', 'coaching'].map(siteAt).join(),
    ORVELLIUM_DOMAIN: domain,
    ORVELLIUM_FILE_SERVER: 'files',
    ORVELLIUM_BOX_SERVER: 'box',
  });
  await server.stop();
  await server.start();
  // The people who run the servers edit this file to name their own hosts. In mode 1 all servers share one host.
  const body = readFileSync('dist/web/app/properties.js', 'utf8')
    .replace('mode = 1', 'mode = 2')
    .replace(/scheme: "https:\/\/",\s*domain: "\.test[^"]*"/, `scheme: "http://", domain: "${domain}:${port}"`);
  expect(body).toContain(`${domain}:${port}`);
  await page.context().route('**/properties.js*', route => route.fulfill({ body, contentType: 'text/javascript' }));
  await signInAtDesk(page, { ...server, url: siteAt('accounts') }, people.ravi.number);
  const openAccount = async (institute: RegExp) => {
    await page.getByRole('button', { name: institute }).click();
    return page.getByRole('navigation', { name: 'Modules' });
  };
  await (await openAccount(/Greenfield/)).waitFor();
  await expect(page).toHaveURL(`${siteAt('school')}/school`);
  await expect(page.frameLocator('iframe[title="Share"]').getByText('Our water rocket')).toBeVisible();
  await page.reload();
  await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Switch' }).click();
  await expect(page).toHaveURL(`${siteAt('accounts')}/switch`);
  await (await openAccount(/Summit/)).waitFor();
  await expect(page).toHaveURL(`${siteAt('coaching')}/coaching`);
  await page.goto(`${siteAt('accounts')}/login`);
  await expect(page).toHaveURL(`${siteAt('coaching')}/coaching`);

  // Other sites of the domain can read from a cookie who is signed in, but none of the keys that open the account.
  const cookies = await page.context().cookies(siteAt('school'));
  const cookieText = cookies.find(({ name }) => name === 'wcookie')!.value;
  // The cookie is a JSON text that was written as JSON once more. `org` is the type of the institute.
  const signedIn = JSON.parse(JSON.parse(cookieText));
  expect(signedIn).toMatchObject({
    phone: people.ravi.number,
    fname: 'ravi',
    lname: 'sen',
    org: orgTypes.coaching,
    fsid: 'files',
    bxid: 'box',
  });
  expect(JSON.parse(signedIn.obj)).toMatchObject({ otype: orgTypes.coaching, phone1: people.ravi.number });
  // The secret keys are in fields with these names.
  expect(cookieText).not.toMatch(/cookie|euserid/);

  await page.getByRole('link', { name: 'Log Out' }).click();
  await expect(page).toHaveURL(`${siteAt('accounts')}/login`);
  await expect(page.getByText('Enter Your Mobile Number')).toBeVisible();
  for (const label of ['accounts', 'school', 'coaching']) {
    await page.goto(`${siteAt(label)}/icon.svg`);
    expect(await page.evaluate(() => JSON.stringify({ ...localStorage }) + document.cookie)).not.toMatch(
      /ravi|9000000002/i,
    );
  }
});
