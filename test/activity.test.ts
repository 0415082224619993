import { execFileSync } from 'node:child_process';
import { cpSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { dayLength } from '../contract/dates.ts';
import { schoolHome } from '../contract/services/home.ts';
import { ledgerService } from '../contract/services/ledger.ts';
import { noticeService } from '../contract/services/notices.ts';
import { peopleService } from '../contract/services/people.ts';
import { callsOf, dayFrom, expect, type Person, people, setClockToYearEnd, test } from './fixture.ts';

/** The path of the home, the page that "Erp" opens. */
const homePath = '/notification/';
const schoolFigures = ['Student', 'Staff', 'Dues', 'Enquiry', 'Earning', 'Expense', 'SMS', 'Logins'];
const coachingFigures = ['Batch', 'Student', 'Staff', 'Dues', 'Enquiry', 'Earning', 'Expense', 'SMS'];

/**
 * Opens somebody's home and checks that it has exactly these figures, quick-add buttons and tabs. Large figures are
 * shortened, such as "7.2 K", "1.5 L" (lakh) and "2 Cr" (crore).
 */
async function openHome(
  somebody: Person,
  { figures = [], adds = [], tabs }: { figures?: string[]; adds?: string[]; tabs: string[] },
) {
  const home = await somebody.go('Erp');
  await expect(home.getByRole('tab')).toHaveText(tabs);
  await expect(home.getByRole('list', { name: 'Figures' }).getByRole('listitem')).toHaveText(
    figures.map(label => new RegExp(`^\\s*[\\d,.]+( [KL]| Cr)?\\s*${label}\\s*$`)),
  );
  await expect(home.getByRole('group', { name: 'Add' }).getByRole('button')).toHaveText(adds);
  return home;
}

test('a notice with a file reaches the staff within seconds, and nobody else', async ({ phone }) => {
  const [asha, ravi, nina] = await Promise.all([phone(people.asha), phone(people.ravi), phone(people.nina)]);
  const [home, teacher, student] = await Promise.all([
    openHome(asha, {
      figures: schoolFigures,
      adds: ['Enquiry', 'Student', 'Fee', 'Finance', 'Notice'],
      tabs: ['Activity', 'Drive', 'More'],
    }),
    openHome(ravi, {
      figures: ['Student'],
      adds: ['Notice'],
      tabs: ['Activity', 'Drive', 'More'],
    }),
    openHome(nina, { tabs: ['Activity', 'Homework', 'Drive', 'More'] }),
  ]);

  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  await home.getByRole('button', { name: 'Send' }).click();
  await expect(asha.page.getByText('Nothing to post')).toBeVisible();
  await home.getByRole('radio', { name: 'Staff' }).click();
  await home.getByPlaceholder('Type a message').fill('Marks < 40 are discussed today');
  const names = ['a,b@c.pdf', 'full.pdf'];
  for (const name of names) {
    // The phone has no room for a copy of the second file, which is then only on the server.
    if (name === 'full.pdf') await asha.fillDevice(homePath);
    const [chooser] = await Promise.all([
      asha.page.waitForEvent('filechooser'),
      home.getByRole('button', { name: 'Document' }).click(),
    ]);
    await chooser.setFiles({ name, mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') });
    await expect(home.getByRole('button', { name: `Remove ${name}` })).toBeVisible();
  }
  // The draft is still there after a reload, with its text, its files and its audience.
  await asha.page.reload();
  await asha.open('Asha Rao');
  await asha.go('Erp');
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  await expect(home.getByRole('radio', { name: 'Staff' })).toBeChecked();
  await expect(home.getByPlaceholder('Type a message')).toHaveValue('Marks < 40 are discussed today');
  for (const name of names) await expect(home.getByRole('button', { name: `Remove ${name}` })).toBeVisible();
  await asha.screenshot('notice-draft');
  // The server stores the notice, but its reply is lost. Asha sends the notice again, and still there is only one.
  await asha.saveAndLoseReply(callsOf(noticeService, 'addNotice'), () =>
    home.getByRole('button', { name: 'Send' }).click(),
  );
  await home.getByRole('button', { name: 'Send' }).click();
  await expect(asha.page.getByText('Notice Created Successfully')).toBeVisible();

  const card = teacher.getByRole('listitem').filter({ hasText: 'Marks < 40 are discussed today' });
  for (const name of names) await expect(card).toContainText(name);
  // A student doesn't get the notice, even after a reload.
  await nina.page.reload();
  await nina.open('Nina Paul');
  await nina.go('Erp');
  await expect(student.getByText(/Showing 1-/)).toBeVisible();
  await expect(student.getByText('Marks < 40')).toBeHidden();

  // The office finds the notice at the top of its list, and can publish it on the website.
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('tabpanel').getByRole('button', { name: 'Notice' }).click();
  const newest = home.getByRole('listitem').filter({ hasText: 'Marks < 40' });
  const website = newest.getByRole('button', { name: /^On website/ });
  const expectOnWebsite = (on: boolean) => expect(website).toHaveAttribute('aria-pressed', String(on));
  await website.click();
  await expectOnWebsite(true);
  // The switch is turned off, but the reply is lost.
  await asha.loseReply(callsOf(noticeService, 'showOnWebsite'));
  await website.click();
  await expect(asha.page.getByText('The answer did not arrive. Please try again.')).toBeVisible();
  const openList = async () => {
    await home.getByRole('button', { name: 'Back' }).click();
    await home.getByRole('tabpanel').getByRole('button', { name: 'Notice' }).click();
  };
  await openList();
  await expectOnWebsite(false);
  // The switch is turned on, and off again. This last call equals the one whose reply was lost, but the server has to
  // carry it out too. The story waits first, because the app takes equal calls within two seconds for a double tap.
  await asha.page.waitForTimeout(2000);
  for (const on of [true, false]) {
    await website.click();
    await expectOnWebsite(on);
  }
  await openList();
  await expectOnWebsite(false);
  // The demo's notices fill two pages of ten and a part of a third.
  const total = Number(/of (\d+)/.exec(await home.getByText(/Showing 1-10 of/).innerText())![1]);
  await home.getByRole('button', { name: 'Older' }).click();
  await expect(home.getByText('Showing 11-20 of')).toBeVisible();
  await home.getByRole('button', { name: 'Older' }).click();
  await expect(home.getByText(`Showing 21-${total} of ${total}`)).toBeVisible();
  await expect(home.getByRole('button', { name: 'Older' })).toBeDisabled();
  await home.getByRole('button', { name: 'Newer' }).click();
  await home.getByRole('button', { name: 'Newer' }).click();
  await expect(newest).toBeVisible();
});

test('Back cancels a screen that is still loading, and the home stays open', async ({ phone }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  for (const { figure, calls, title } of [
    { figure: 'Staff', calls: callsOf(peopleService, 'staff'), title: 'Staff Details' },
    { figure: 'Earning', calls: callsOf(ledgerService, 'totals'), title: 'Ledger' },
  ]) {
    // The call that loads the screen is held back until `letThrough` is called.
    let letThrough = () => {};
    const isLetThrough = new Promise<void>(done => {
      letThrough = done;
    });
    await asha.page.route(calls, route => isLetThrough.then(() => route.continue()));
    const request = asha.page.waitForRequest(calls);
    const response = asha.page.waitForResponse(calls);
    const button = home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: figure });
    await button.click();
    await request;
    await asha.page.goBack();
    await expect(home.getByRole('status', { name: 'Please wait' })).toHaveCount(0);
    letThrough();
    await response;
    // If the screen opened in spite of Back, it would open now.
    await asha.page.waitForTimeout(300);
    await expect(home.getByRole('heading', { name: title })).toHaveCount(0);
    await button.click();
    await expect(home.getByRole('heading', { name: title })).toBeVisible();
    await home.getByRole('button', { name: 'Back' }).click();
  }
});

test('the figures are those of the chosen academic session, until the next start', async ({ phone, server }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  const figures = home.getByRole('list', { name: 'Figures' });
  const session = home.locator('header').getByRole('button', { name: /^\d{4}-\d\d$/ });
  // Greenfield School has 31 students in the demo.
  await expect(figures).toContainText(/31\s*Student/);
  const currentSession = await session.innerText();
  await session.click();
  // The last session in the list is the oldest one, in which the demo has no students.
  await home
    .getByRole('button', { name: /^\d{4}-\d\d 01-Apr/ })
    .last()
    .click();
  await expect(figures).toContainText(/\b0\s*Student/);
  await expect(session).not.toHaveText(currentSession);
  await home.getByRole('button', { name: 'Refresh' }).click();
  await expect(session).not.toHaveText(currentSession);

  // The app starts again without a server. It shows the figures of the current session, which the phone has stored.
  await server.stop();
  await asha.page.reload();
  await asha.open('Asha Rao');
  await asha.go('Erp');
  await expect(session).toHaveText(currentSession);
  await expect(figures).toContainText(/31\s*Student/);
});

test('a list that stays open overnight is that of the new academic session on its first day', async ({
  person,
  server,
}) => {
  const { now } = await (await setClockToYearEnd(server)).json();
  const noonOfLastDay = Date.parse(`${now}+05:30`);
  const asha = await person();
  await asha.page.clock.install({ time: noonOfLastDay });
  await asha.signIn(people.asha.number);
  await asha.open('Asha Rao');
  const home = await asha.go('Erp');
  await home
    .getByRole('list', { name: 'Figures' })
    .getByRole('button', { name: /Student$/ })
    .click();
  // Students stay in their old class until somebody promotes them. In the new session, this class is listed with the
  // name of the old session, such as "7 (2026-27) - B".
  const lastYearsClass = home.getByRole('button', { name: /^7 \(\d{4}-\d\d\) - B/ });
  await expect(home.getByRole('button', { name: /^7 - B/ })).toBeVisible();
  await expect(lastYearsClass).toBeHidden();
  // The reply for the home says which session is the current one. Here it arrives only after the list of students has
  // been read again for the new day.
  await asha.page.route(callsOf(schoolHome, 'home'), async route => {
    await new Promise(done => setTimeout(done, 1000));
    await route.continue();
  });
  const nextMorning = noonOfLastDay + 20 * 3_600_000;
  await asha.setClocks(nextMorning);
  await asha.lookAgainAt(homePath);
  await expect(lastYearsClass).toBeVisible();
});

test('a student who is held back for dues sees the Activity page alone', async ({ phone }) => {
  const dev = await phone(people.dev);
  const home = dev.module('Erp');
  // The Activity page opens by itself.
  await expect(home.getByText(/Showing 1-/)).toBeVisible();
  // The menu still has the other modules, but a tap on them only says why they stay closed.
  await dev.go('Chat');
  await expect(dev.page.getByText('Kindly pay your dues.')).toBeVisible();
  await expect(home.getByRole('heading', { name: 'ERP' })).toBeVisible();
});

test('a coaching institute reads its timetable, adds a branch, and takes a notice off its website', async ({
  phone,
}) => {
  const [omar, lena] = await Promise.all([phone(people.omar), phone(people.lena)]);
  const [home, lenasHome] = await Promise.all([
    openHome(omar, {
      figures: coachingFigures,
      adds: ['Enquiry', 'Student', 'Fee', 'Finance', 'Notice', 'SMS', 'Batch'],
      tabs: ['Activity', 'Slots', 'More'],
    }),
    openHome(lena, { tabs: ['Activity', 'Slots', 'More'] }),
  ]);
  await home.getByRole('tab', { name: 'Slots' }).click();
  await home.getByRole('button', { name: 'Mon' }).click();
  const lessons = home.getByRole('list', { name: 'Lessons' }).getByRole('listitem');
  await expect(lessons).toHaveText([/Physics.*Science 11 - Morning.*09:00 - 10:00/s]);
  await home.getByLabel('Teacher').selectOption('Tess Lowe');
  await expect(lessons).toHaveText([/Chemistry/, /Mathematics.*Foundation - Noon/s]);
  await home.getByRole('button', { name: 'Sun' }).click();
  await expect(home.getByText('No lessons on this day')).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  // The figures are still those of today, though the timetable showed another day. In the demo four students have paid
  // 1,800 each today.
  await expect(home.getByRole('list', { name: 'Figures' })).toContainText(/7,200\s*Earning/);

  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Branch' }).click();
  await expect(omar.page.getByRole('navigation', { name: 'Modules' })).toBeHidden();
  const add = home.getByRole('textbox', { name: 'Add Branch' });
  await add.fill('Hilltop');
  await add.press('Enter');
  const branch = home.getByRole('listitem').filter({ hasText: 'Hilltop' });
  await expect(branch.getByRole('button', { name: 'Active' })).toBeVisible();
  // The institute's first branch already has this name.
  await add.fill('Summit Classes');
  await home.getByRole('button', { name: 'Add', exact: true }).click();
  await expect(omar.page.getByText('Duplicate Record Error')).toBeVisible();
  await branch.getByRole('button', { name: 'Active' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(branch.getByRole('button', { name: 'Inactive' })).toBeVisible();
  await home.getByRole('button', { name: 'Rename Hilltop' }).click();
  await home.getByRole('textbox', { name: 'Branch Name' }).fill('Hillside');
  await home.getByRole('button', { name: 'Save' }).click();
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('button', { name: 'Branch' }).click();
  await expect(home.getByRole('listitem').filter({ hasText: 'Hillside' })).toContainText('Inactive');

  // A notice that was published can be taken off the website again.
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  await home.getByPlaceholder('Type a message').fill('The hall is painted');
  await home.getByLabel('Publish on website').check();
  await home.getByRole('button', { name: 'Send' }).click();
  await expect(omar.page.getByText('Notice Created Successfully')).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('tabpanel').getByRole('button', { name: 'Notice' }).click();
  const notice = home.getByRole('listitem').filter({ hasText: 'The hall is painted' });
  await notice.getByRole('button', { name: /^On website/, pressed: true }).click();
  await expect(notice.getByRole('button', { name: /^On website/, pressed: false })).toBeVisible();

  // A student sees only the lessons of her own batch.
  await lenasHome.getByRole('tab', { name: 'Slots' }).click();
  await lenasHome.getByRole('button', { name: 'Mon' }).click();
  // The reply for Monday selects the first teacher again, so another one can be selected only after it.
  await expect(lenasHome.getByRole('button', { name: 'Mon' })).toHaveAttribute('aria-pressed', 'true');
  await lenasHome.getByLabel('Teacher').selectOption('Tess Lowe');
  await expect(lenasHome.getByRole('list', { name: 'Lessons' }).getByRole('listitem')).toHaveText([/Chemistry/]);

  // The home stays open overnight, and shows the figures of the new day, on which nobody has paid yet.
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(home.getByRole('list', { name: 'Figures' })).toContainText(/7,200\s*Earning/);
  await omar.page.clock.install();
  await omar.setClocks(Date.now() + dayLength);
  await omar.lookAgainAt(homePath);
  await expect(home.getByRole('list', { name: 'Figures' })).toContainText(/2\s*Batch.*Enquiry\s*0\s*Earning/s);
  // The next night a form for bookings stays open. What is booked in the morning gets the date of the new day.
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Finance' }).click();
  await omar.setClocks(Date.now() + 2 * dayLength);
  await omar.lookAgainAt(homePath);
  await expect(home.getByLabel('Date')).toHaveValue(dayFrom(2));
});

test('a poll can be submitted as soon as every question has an answer', async ({ phone, server }) => {
  const tara = await phone(people.tara);
  const home = await tara.go('Erp');
  await home.getByRole('button', { name: 'Start' }).click();
  async function answerAll() {
    const count = Number(/\d+$/.exec(await home.getByText(/^1 of \d+$/).innerText())![0]);
    for (let question = 1; question <= count; question++) {
      await expect(home.getByText(`${question} of ${count}`, { exact: true })).toBeVisible();
      await home.getByRole('radio').first().click();
    }
  }
  await answerAll();
  // The shell's Menu button is hidden here, because it would cover Submit.
  const submit = home.getByRole('button', { name: 'Submit' });
  await expect(submit).toBeVisible();
  await expect(tara.page.getByRole('button', { name: 'Menu', exact: true })).toBeHidden();
  // Before she submits it, the institute adds an option to the first question. Tara gets the new questions.
  const folder = join(server.data, 'institutes');
  cpSync('server/demo/institutes', folder, { recursive: true });
  const file = join(folder, 'greenfield.yaml');
  writeFileSync(file, readFileSync(file, 'utf8').replace('By car]', 'By car, By van]'));
  execFileSync(process.execPath, ['dist/server/institute.js', file], {
    env: { ...process.env, ...server.environment },
  });
  await submit.click();
  await expect(home.getByRole('radio', { name: 'By van' })).toBeVisible();
  await answerAll();
  await submit.click();
  await home.getByRole('button', { name: 'Close' }).click();
  await expect(home.getByRole('tab', { name: 'Activity' })).toBeVisible();
});
