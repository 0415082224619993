import { noticeService } from '../contract/services/notices.ts';
import { peopleService } from '../contract/services/people.ts';
import { callsOf, expect, type Person, people, test } from './fixture.ts';

const schoolFigures = ['Student', 'Staff', 'Dues', 'Enquiry', 'Earning', 'Expense', 'SMS', 'Logins'];
const coachingFigures = ['Batch', 'Student', 'Staff', 'Dues', 'Enquiry', 'Earning', 'Expense', 'SMS'];

/** Opens the home and sees exactly these figures, quick-add buttons and tabs. */
async function enter(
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
    enter(asha, {
      figures: schoolFigures,
      adds: ['Enquiry', 'Student', 'Fee', 'Finance', 'Notice'],
      tabs: ['Activity', 'Drive', 'More'],
    }),
    enter(ravi, {
      figures: ['Student'],
      adds: ['Notice'],
      tabs: ['Activity', 'Drive', 'More'],
    }),
    enter(nina, { tabs: ['Activity', 'Homework', 'Drive', 'More'] }),
  ]);

  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  await home.getByRole('button', { name: 'Send' }).click();
  await expect(asha.page.getByText('Nothing to post')).toBeVisible();
  await home.getByRole('radio', { name: 'Staff' }).click();
  await home.getByPlaceholder('Type a message').fill('Marks < 40 are discussed today');
  const [chooser] = await Promise.all([
    asha.page.waitForEvent('filechooser'),
    home.getByRole('button', { name: 'Document' }).click(),
  ]);
  await chooser.setFiles({ name: 'a,b@c.pdf', mimeType: 'application/pdf', buffer: Buffer.from('%PDF-1.4') });
  await expect(home.getByRole('button', { name: 'Remove a,b@c.pdf' })).toBeVisible();
  // What was begun outlives the page: its text, its file and for whom it is.
  await asha.page.reload();
  await asha.open('Asha Rao');
  await asha.go('Erp');
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Notice' }).click();
  await expect(home.getByRole('radio', { name: 'Staff' })).toBeChecked();
  await expect(home.getByPlaceholder('Type a message')).toHaveValue('Marks < 40 are discussed today');
  await expect(home.getByRole('button', { name: 'Remove a,b@c.pdf' })).toBeVisible();
  // The server stores it, but its reply is lost, and the person sends it again: it stays one notice.
  const lost = new Promise<void>(done =>
    asha.page.route(
      callsOf(noticeService, 'addNotice'),
      async route => {
        await route.fetch();
        await route.abort();
        done();
      },
      { times: 1 },
    ),
  );
  await home.getByRole('button', { name: 'Send' }).click();
  await lost;
  await home.getByRole('button', { name: 'Send' }).click();
  await expect(asha.page.getByText('Notice Created Successfully')).toBeVisible();

  const card = teacher.getByRole('listitem').filter({ hasText: 'Marks < 40 are discussed today' });
  await expect(card).toContainText('a,b@c.pdf');
  // A student's device asks anew as well, and finds nothing.
  await nina.page.reload();
  await nina.open('Nina Paul');
  await nina.go('Erp');
  await expect(student.getByText(/Showing 1-/)).toBeVisible();
  await expect(student.getByText('Marks < 40')).toBeHidden();

  // The sender's list has it on top of the older ones, ten at a time, and publishes it.
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('tabpanel').getByRole('button', { name: 'Notice' }).click();
  const newest = home.getByRole('listitem').filter({ hasText: 'Marks < 40' });
  const website = newest.getByRole('button', { name: /^On website/ });
  const isOn = (on: boolean) => expect(website).toHaveAttribute('aria-pressed', String(on));
  await website.click();
  await isOn(true);
  // What was switched since is switched anew, not answered with a reply that was lost before.
  await asha.loseReply(callsOf(noticeService, 'showOnWebsite'));
  await website.click();
  await expect(asha.page.getByText('The answer did not arrive. Please try again.')).toBeVisible();
  const openList = async () => {
    await home.getByRole('button', { name: 'Back' }).click();
    await home.getByRole('tabpanel').getByRole('button', { name: 'Notice' }).click();
  };
  await openList();
  await isOn(false);
  // Equal taps within two seconds would count as one.
  await asha.page.waitForTimeout(2000);
  for (const on of [true, false]) {
    await website.click();
    await isOn(on);
  }
  await openList();
  await isOn(false);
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

test('a press on back gives up what is being opened, and stays', async ({ phone }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  let answer = () => {};
  const held = new Promise<void>(done => {
    answer = done;
  });
  await asha.page.route(callsOf(peopleService, 'staff'), route => held.then(() => route.continue()));
  const asked = asha.page.waitForRequest(callsOf(peopleService, 'staff'));
  const answered = asha.page.waitForResponse(callsOf(peopleService, 'staff'));
  const staff = home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: 'Staff' });
  await staff.click();
  await asked;
  await asha.page.goBack();
  await expect(home.getByRole('status', { name: 'Please wait' })).toHaveCount(0);
  answer();
  await answered;
  await asha.page.waitForTimeout(300);
  await expect(home.getByRole('heading', { name: 'Staff Details' })).toHaveCount(0);
  await staff.click();
  await expect(home.getByRole('heading', { name: 'Staff Details' })).toBeVisible();
});

test('the figures are those of the picked academic session, until the next start', async ({ phone, server }) => {
  const asha = await phone(people.asha);
  const home = await asha.go('Erp');
  const figures = home.getByRole('list', { name: 'Figures' });
  const session = home.locator('header').getByRole('button', { name: /^\d{4}-\d\d$/ });
  await expect(figures).toContainText(/31\s*Student/);
  const running = await session.innerText();
  await session.click();
  await home
    .getByRole('button', { name: /^\d{4}-\d\d 01-Apr/ })
    .last()
    .click();
  await expect(figures).toContainText(/\b0\s*Student/);
  await expect(session).not.toHaveText(running);
  await home.getByRole('button', { name: 'Refresh' }).click();
  await expect(session).not.toHaveText(running);

  await server.stop();
  await asha.page.reload();
  await asha.open('Asha Rao');
  await asha.go('Erp');
  await expect(session).toHaveText(running);
  await expect(figures).toContainText(/31\s*Student/);
});

test('a student who is held back for dues sees the Activity page alone', async ({ phone }) => {
  const dev = await phone(people.dev);
  const home = dev.module('Erp');
  // He is there without a tap.
  await expect(home.getByText(/Showing 1-/)).toBeVisible();
  await dev.go('Chat');
  await expect(dev.page.getByText('Kindly pay your dues.')).toBeVisible();
  await expect(home.getByRole('heading', { name: 'ERP' })).toBeVisible();
});

test('a coaching institute has its timetable and its branches', async ({ phone }) => {
  const [omar, lena] = await Promise.all([phone(people.omar), phone(people.lena)]);
  const [home, hers] = await Promise.all([
    enter(omar, {
      figures: coachingFigures,
      adds: ['Enquiry', 'Student', 'Fee', 'Finance', 'Notice', 'SMS', 'Batch'],
      tabs: ['Activity', 'Slots', 'More'],
    }),
    enter(lena, { tabs: ['Activity', 'Slots', 'More'] }),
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
  // Figures are today's, whatever day was looked at.
  await expect(home.getByRole('list', { name: 'Figures' })).toContainText(/7,200\s*Earning/);

  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Branch' }).click();
  await expect(omar.page.getByRole('navigation', { name: 'Modules' })).toBeHidden();
  const add = home.getByRole('textbox', { name: 'Add Branch' });
  await add.fill('Hilltop');
  await add.press('Enter');
  const branch = home.getByRole('listitem').filter({ hasText: 'Hilltop' });
  await expect(branch.getByRole('button', { name: 'Active' })).toBeVisible();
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

  // A notice that was published is taken from the website again.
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

  // A student sees the lessons of the own batch alone.
  await hers.getByRole('tab', { name: 'Slots' }).click();
  await hers.getByRole('button', { name: 'Mon' }).click();
  // Its answer begins with the first teacher again.
  await expect(hers.getByRole('button', { name: 'Mon' })).toHaveAttribute('aria-pressed', 'true');
  await hers.getByLabel('Teacher').selectOption('Tess Lowe');
  await expect(hers.getByRole('list', { name: 'Lessons' }).getByRole('listitem')).toHaveText([/Chemistry/]);

  // Whoever left the home open in the evening finds the figures of the new day.
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(home.getByRole('list', { name: 'Figures' })).toContainText(/7,200\s*Earning/);
  await omar.page.clock.install();
  await omar.moveTo(Date.now() + 86_400_000);
  await omar.lookAgainAt('/notification/');
  await expect(home.getByRole('list', { name: 'Figures' })).toContainText(/2\s*Batch.*Enquiry\s*0\s*Earning/s);
});

test('a poll can be sent once each question has its answer', async ({ phone }) => {
  const tara = await phone(people.tara);
  const home = await tara.go('Erp');
  await home.getByRole('button', { name: 'Start' }).click();
  const count = Number(/\d+$/.exec(await home.getByText(/^1 of \d+$/).innerText())![0]);
  for (let at = 1; at <= count; at++) {
    await expect(home.getByText(`${at} of ${count}`, { exact: true })).toBeVisible();
    await home.getByRole('radio').first().click();
  }
  // The shell's own button would lie on it.
  const submit = home.getByRole('button', { name: 'Submit' });
  await expect(submit).toBeVisible();
  await expect(tara.page.getByRole('button', { name: 'Menu', exact: true })).toBeHidden();
  await submit.click();
  await home.getByRole('button', { name: 'Close' }).click();
  await expect(home.getByRole('tab', { name: 'Activity' })).toBeVisible();
});
