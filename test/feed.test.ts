/**
 * Stories of the home, which people open as "Erp": the feed with its notices, the dashboard, the calendar and the drive.
 */
import type { FrameLocator } from '@playwright/test';
import { roles } from '../contract/records.ts';
import { calendarService } from '../contract/services/calendar.ts';
import { chatService } from '../contract/services/chat.ts';
import { classService } from '../contract/services/classes.ts';
import { courseService } from '../contract/services/courses.ts';
import { driveService } from '../contract/services/drive.ts';
import { feedService } from '../contract/services/feed.ts';
import { noticeService } from '../contract/services/notices.ts';
import { peopleService, placeService } from '../contract/services/people.ts';
import { sessionService } from '../contract/services/sessions.ts';
import { callsOf, clickOnTop, dayFrom, expect, people, test } from './fixture.ts';

/** What a notice to all students needs beside its text. */
const toStudents = { audience: 'students', title: '', ids: [], names: [], files: '', website: false } as const;
/** The number of items in the feed, from its line "Showing 1-10 of 25". */
const itemCount = async (home: FrameLocator) =>
  Number((await home.getByText(/^Showing 1-10 of/).innerText()).split(' ').at(-1));

test('the feed comes in pages, each item once, and shows only what concerns the account', async ({ phone }) => {
  const nina = await phone(people.nina);
  const home = await nina.go('Erp');
  const cards = home.getByRole('list', { name: 'Activity' }).locator('> li');
  const older = home.getByRole('button', { name: 'Older' });

  // The number of items depends on the day: a session that has just begun has fewer.
  const total = await itemCount(home);
  expect(total).toBeGreaterThan(20);
  const texts: string[] = [];
  for (const range of ['1-10', '11-20', `21-${total}`]) {
    await expect(home.getByText(`Showing ${range} of ${total}`)).toBeVisible();
    texts.push(...(await cards.allInnerTexts()));
    if (await older.isEnabled()) await older.click();
  }
  expect(new Set(texts).size).toBe(total);
  await expect(older).toBeDisabled();
  await home.getByRole('radio', { name: 'Failed Login' }).click();
  await expect(home.getByText('Showing 1-1 of 1')).toBeVisible();
  await expect(cards).toContainText('Your PIN is locked');
  // After a look at another tab, the chosen kind is still in sight at the end of its line.
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('tab', { name: 'Activity' }).click();
  await expect(home.getByRole('radio', { name: 'Failed Login' })).toBeInViewport({ ratio: 1 });
  await home.getByRole('radio', { name: 'All' }).click();
  await expect(home.getByText(`Showing 1-10 of ${total}`)).toBeVisible();
  await older.click();
  // The second page has the report for parents, with four ratings in each subject.
  await expect(home.getByRole('row', { name: /^English( \d){4}/ })).toBeVisible();

  await home.getByRole('tab', { name: 'Homework' }).click();
  await expect(home.getByRole('heading', { name: 'Mathematics, exercise 5.1' })).toBeVisible();
  const download = home.getByRole('button', { name: 'Download Exercise 5.1.pdf' });
  await download.click();
  // Once a file is on the phone, its button no longer says "Download".
  await expect(download).toBeHidden();
  await expect(home.getByText('File Not Found')).toBeHidden();

  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Practice papers, class 7' }).click();
  await home.getByRole('button', { name: 'Mathematics' }).click();
  await home.getByRole('navigation', { name: 'Folders' }).getByRole('button', { name: 'Drive' }).click();
  await expect(home.getByRole('button', { name: 'Forms and timetables' })).toBeVisible();
  await expect(home.getByRole('button', { name: 'Staff room' })).toBeHidden();

  // Kiran is in another class.
  const kiran = await (await phone(people.kiran)).go('Erp');
  await expect(kiran.getByText('Sports day photos')).toBeVisible();
  await expect(kiran.getByText('Mathematics, exercise 5.1')).toBeHidden();
  await kiran.getByRole('tab', { name: 'Drive' }).click();
  await expect(kiran.getByRole('button', { name: 'Forms and timetables' })).toBeVisible();
  await expect(kiran.getByRole('button', { name: 'Practice papers, class 7' })).toBeHidden();
});

test('a pupil who is moved while the home is open sees the news and the homework of the new class', async ({
  phone,
}) => {
  const [asha, nina] = await Promise.all([phone(people.asha), phone(people.nina)]);
  const home = await nina.go('Erp');
  await home.getByRole('tab', { name: 'Homework' }).click();
  const homework = home.getByRole('heading', { name: 'Mathematics, exercise 5.1' });
  await expect(homework).toBeVisible();

  const { places } = await asha.service(placeService).places({ counts: 'everybody' });
  const idOf = (section: string) => places.find(({ className, name }) => className === '7' && name === section)!.id;
  const office = asha.service(peopleService);
  const { id } = (await office.students({ place: idOf('B') })).students.find(({ name }) => name === 'Nina Paul')!;
  const unchanged = { first: '', last: '', phones: '', mail: '', mother: '', father: '', address: '' };
  const move = { from: idOf('B'), to: idOf('A'), changed: 'place' };
  await office.changeDetails({ ...unchanged, ...move, member: id, role: roles.student });
  await expect(home.getByText('Nina Paul, 7 A')).toBeVisible();
  await expect(homework).toBeHidden();
  // News for the whole school are still there, as after a new start.
  await home.getByRole('tab', { name: 'Activity' }).click();
  await expect(home.getByText('Sports day photos')).toBeVisible();
});

test('notices arrive on top by themselves, newest first, for those to whom they were written', async ({ phone }) => {
  const [asha, nina] = await Promise.all([phone(people.asha), phone(people.nina)]);
  const home = await nina.go('Erp');
  const cards = home.getByRole('list', { name: 'Activity' }).locator('> li');
  await expect(cards.first()).toContainText('Sports day photos');

  const office = await asha.go('Erp');
  await office.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  await office.getByRole('radio', { name: 'Student' }).click();
  const text = office.getByPlaceholder('Type a message');
  for (const notice of ['No school on Monday', 'Sorry: no school on <Tuesday>']) {
    await text.fill(notice);
    await office.getByRole('button', { name: 'Send' }).click();
    await expect(text).toHaveValue('');
  }
  await expect(cards.first()).toContainText('no school on <Tuesday>');
  await expect(cards.nth(1)).toContainText('No school on Monday');
  await expect(cards.nth(2)).toContainText('Sports day photos');

  await office.getByRole('radio', { name: 'Staff' }).click();
  await text.fill('Cake in the staff room');
  await office.getByRole('button', { name: 'Send' }).click();
  await expect(text).toHaveValue('');
  await office.getByRole('button', { name: 'Back' }).click();
  await expect(office.getByText('Cake in the staff room')).toBeVisible();
  await expect(office.getByText('No school on Monday')).toBeHidden();
  await expect(home.getByText('Cake in the staff room')).toBeHidden();
});

test('somebody who was away for long gets all missed notices', async ({ phone }) => {
  const [asha, nina] = await Promise.all([phone(people.asha), phone(people.nina)]);
  const home = await nina.go('Erp');
  const notices = asha.service(noticeService);
  const addNotice = (text: string) => notices.addNotice({ text, ...toStudents });
  // When this notice is shown, all earlier items have arrived too, and can be counted.
  await addNotice('Enjoy your holidays');
  await expect(home.getByText('Enjoy your holidays')).toBeVisible();
  const before = await itemCount(home);
  await nina.page.goto('about:blank');

  // One reply of the server has at most 100 items, so the phone has to ask twice.
  for (let day = 1; day <= 120; day++) await addNotice(`Day ${day}`);
  await nina.page.goto(nina.server.url);
  await nina.open('Nina Paul');
  await nina.go('Erp');
  await expect(home.getByText(`Showing 1-10 of ${before + 120}`)).toBeVisible();
  await expect(home.getByText('Day 120')).toBeVisible();
});

test('news arrive although a first request fails, and a folder says that it could not be loaded', async ({
  person,
}) => {
  const asha = await person();
  const nina = await person();
  const failNext = (calls: RegExp) => nina.page.route(calls, route => route.fulfill({ status: 502 }), { times: 1 });
  await nina.signIn(people.nina.number);
  await failNext(callsOf(feedService, 'studentFeed'));
  await failNext(callsOf(feedService, 'dashboard'));
  await failNext(callsOf(courseService, 'figures'));
  await failNext(callsOf(courseService, 'studiedSubjects'));
  await failNext(callsOf(chatService, 'groups'));
  // A proxy answers with this status while the server behind it restarts.
  await nina.page.route('**/push?*', route => route.fulfill({ status: 502 }), { times: 1 });
  await nina.page.reload();
  await nina.open('Nina Paul');
  const home = await nina.go('Erp');
  await expect(home.getByText('Sports day photos')).toBeVisible();
  await expect(home.getByRole('button', { name: /^Attendance/ })).toBeVisible();
  const learn = await nina.go('Learn');
  await expect(learn.getByRole('list', { name: 'Figures' })).toContainText('Total');
  await expect(learn.getByRole('button', { name: /^Science/ })).toBeVisible();
  const chat = await nina.go('Chat');
  await expect(chat.getByRole('button', { name: /^7 B/ })).toBeVisible();
  await nina.go('Erp');

  await failNext(callsOf(feedService, 'studentFeed'));
  await asha.signIn(people.asha.number);
  await asha.open('Asha Rao');
  await asha.service(noticeService).addNotice({ text: 'Bring your boots', ...toStudents });
  await expect(home.getByText('Bring your boots')).toBeVisible();

  await home.getByRole('tab', { name: 'Drive' }).click();
  // The page may load the folder again by itself, because of the news.
  await nina.page.route(callsOf(feedService, 'folder'), route => route.fulfill({ status: 502 }));
  await home.getByRole('button', { name: 'Practice papers, class 7' }).click();
  await expect(home.getByText('This list could not be loaded.')).toBeVisible();
  await nina.page.unroute(callsOf(feedService, 'folder'));
  await home.getByRole('button', { name: 'Try again' }).click();
  await expect(home.getByRole('button', { name: 'Mathematics' })).toBeVisible();
  // The Refresh button loads the open folder too.
  const folderRequest = nina.page.waitForRequest(callsOf(feedService, 'folder'));
  await home.getByRole('button', { name: 'Refresh' }).click();
  await folderRequest;
  await expect(home.getByRole('button', { name: 'Mathematics' })).toBeVisible();
});

test('the office keeps the drive in order, and pupils find what is put there for them', async ({ phone }) => {
  const [asha, nina] = await Promise.all([phone(people.asha), phone(people.nina)]);
  // A folder for a class needs a class, but the form lists only those of this year. "Openings" is for a class of next
  // year. It can be renamed all the same, without choosing a class. The list of sessions begins with that of next year.
  const [nextSession] = (await asha.service(sessionService).sessions()).sessions;
  const chess = await asha.service(classService, { session: nextSession!.id }).addClass({ name: 'Chess', level: 8 });
  await asha.service(driveService).addFolder({ name: 'Openings', access: 'classes', classes: [String(chess.id)] });

  const office = await asha.go('Erp');
  await office.getByRole('tab', { name: 'Drive' }).click();
  const save = () => office.getByRole('button', { name: 'Save' }).click();
  await office.getByRole('button', { name: 'Edit Openings' }).click();
  await office.getByLabel('Name').fill('Endgames');
  await save();
  await expect(office.getByRole('button', { name: 'Edit Endgames' })).toBeVisible();

  await office.getByRole('button', { name: 'Add Folder' }).click();
  await office.getByLabel('Name').fill('Maps');
  await office.getByRole('radio', { name: 'Student' }).click();
  await save();
  await expect(office.getByText('Kindly select a class')).toBeVisible();
  await office.getByRole('checkbox', { name: '7', exact: true }).click();
  await save();
  await expect(asha.page.getByText('Added Successfully')).toBeVisible();
  await office.getByRole('button', { name: 'Back', exact: true }).click();

  await office.getByRole('button', { name: 'Add files to Maps' }).click();
  const addFile = async (name: string) => {
    const chooser = asha.page.waitForEvent('filechooser');
    await office.getByRole('button', { name: 'Document' }).click();
    await (await chooser).setFiles({ name, mimeType: '', buffer: Buffer.from('Ganga') });
    await save();
  };
  await addFile('Rivers.txt');
  await expect(asha.page.getByText('Files Saved Successfully')).toBeVisible();

  const home = await nina.go('Erp');
  await expect(home.getByText('New in the folder Maps')).toBeVisible();
  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Maps' }).click();
  await expect(home.getByText('Rivers.txt')).toBeVisible();
  // What the office adds now joins the open folder by itself.
  await addFile('Lakes.txt');
  await expect(home.getByRole('tabpanel', { name: 'Drive' }).getByText('Lakes.txt')).toBeVisible();

  // The office makes it a folder for the staff while Nina has it open.
  await office.getByRole('button', { name: 'Back', exact: true }).click();
  await office.getByRole('button', { name: 'Edit Maps' }).click();
  await office.getByRole('radio', { name: 'Employee' }).click();
  await save();
  await expect(home.getByRole('button', { name: 'Practice papers, class 7' })).toBeVisible();
  await expect(home.getByText('Rivers.txt')).toBeHidden();
});

test('feed, dashboard and drive can be read while the server is away', async ({ person, server }) => {
  const meera = await person();
  const { page } = meera;
  await meera.signIn(people.meera.number);
  // The feed is fetched before anybody opens its page.
  const feedResponse = page.waitForResponse(callsOf(feedService, 'studentFeed'));
  await meera.open('Meera Das');
  await feedResponse;
  const home = await meera.go('Erp');
  await expect(home.getByText('Sports day photos')).toBeVisible();
  const attendance = home.getByRole('button', { name: /^Attendance: / });
  const attendanceText = await attendance.innerText();
  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Practice papers, class 7' }).click();
  await expect(home.getByRole('button', { name: 'Mathematics' })).toBeVisible();

  await server.stop();
  await page.reload();
  await meera.open('Meera Das');
  await meera.go('Erp');
  await expect(home.getByText('Sports day photos')).toBeVisible();
  await expect(attendance).toHaveText(attendanceText, { useInnerText: true });
  await attendance.click();
  // Early in a month there may be no absence yet.
  const absences = home.getByRole('list', { name: 'Absent on' }).or(home.getByText('No Absent', { exact: true }));
  await expect(absences).toBeVisible();
  const meeting = home.getByRole('button', { name: /^Calendar: Parents' meeting on/ });
  await meeting.click();
  // The meeting is two school days ahead, which can be in the next month.
  const [, month] = / on \d\d (\w+)/.exec((await meeting.getAttribute('aria-label'))!)!;
  const shownMonth = home.getByRole('status').filter({ hasText: / - \d{4}$/ });
  if (!(await shownMonth.innerText()).startsWith(month!))
    await home.getByRole('button', { name: 'Next month' }).click();
  await expect(home.getByRole('row', { name: /Parents' meeting .* Event/ })).toBeVisible();
  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Practice papers, class 7' }).click();
  await expect(home.getByRole('button', { name: 'Mathematics' })).toBeVisible();
});

test('in a month without entries the calendar shows the next month that has some', async ({ phone, server }) => {
  const asha = await phone(people.asha);
  // In 70 days the demo's own entries are over, and the fair is still in a later month.
  const day = dayFrom(110);
  const fair = { type: 'event', name: 'Fair', starts: day, ends: day, reach: 'branch', audience: 'everybody' };
  await asha.service(calendarService).addEntry(fair);
  await fetch(`${server.url}/clock?now=${dayFrom(70)}T12:00%2B05:30`, { method: 'POST' });
  const home = await asha.go('Erp');
  await home.getByRole('button', { name: 'Refresh' }).click();
  await home.getByRole('button', { name: /^Calendar: Fair on/ }).click();
  await expect(home.getByRole('row', { name: /Fair .* Event/ })).toBeVisible();
});

test('a branch reads that a holiday or subject is for all branches before it takes it away from them', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const calendar = asha.service(calendarService);
  const day = dayFrom(0);
  const holiday = { type: 'holiday', name: 'Founders Day', starts: day, ends: day } as const;
  await calendar.addEntry({ ...holiday, reach: 'institute', audience: 'everybody' });
  // Parents don't wait for the attendance of this day.
  const ninasHome = await (await phone(people.nina)).go('Erp');
  await expect(ninasHome.getByRole('button', { name: /^Attendance/ })).toContainText('Holiday today');

  const leela = await phone(people.leela);
  const home = await leela.go('Erp');
  const press = (name: string) => home.getByRole('button', { name, exact: true }).click();
  await home.getByRole('tab', { name: 'More' }).click();
  await press('Calendar');
  await expect(home.getByRole('listitem').filter({ hasText: 'Founders Day' })).toContainText('All branches');
  await press('Options, Founders Day');
  await press('Delete');
  await expect(home.getByText('It is for all branches.')).toBeVisible();
  await press('No');
  await press('Options, Founders Day');
  await press('Edit');
  await home.getByRole('radio', { name: 'Branch' }).click();
  await press('Save');
  await expect(home.getByText('Only this branch will have it from now on.')).toBeVisible();
  await press('No');
  const { entries } = await calendar.entries({ year: day.slice(0, 4) });
  expect(entries.find(({ name }) => name === holiday.name)?.reach).toBe('institute');

  await leela.page.reload();
  await leela.open(people.leela.account);
  await leela.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  for (const name of ['Set up', 'Subject', '7']) await press(name);
  await press('Delete Mathematics');
  await expect(home.getByText('It is for all branches.')).toBeVisible();
});

test('people can delete the files that they added to the drive, and those of colleagues who don’t manage it', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  await home.getByRole('tab', { name: 'Drive' }).click();
  await home.getByRole('button', { name: 'Forms and timetables', exact: true }).click();
  await home.getByRole('button', { name: 'Add Files' }).click();
  const chooser = asha.page.waitForEvent('filechooser');
  await home.getByRole('button', { name: 'Document' }).click();
  await (await chooser).setFiles({ name: 'wrong.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') });
  await home.getByRole('button', { name: 'Save' }).click();
  // Once the file is saved, the form is empty again.
  await expect(home.getByText('wrong.pdf')).toBeHidden();
  await clickOnTop(home, 'Back');
  const remove = home.getByRole('button', { name: 'Delete wrong.pdf' });
  await remove.waitFor();
  await asha.screenshot('drive');
  // The leave form was added by a teacher who has no right to the drive.
  await expect(home.getByRole('button', { name: 'Delete Leave form.pdf' })).toBeVisible();
  await remove.click();
  await home.getByRole('dialog').getByRole('button', { name: 'Yes' }).click();
  await expect(remove).toBeHidden();
});
