/** Stories of administrators who set up an empty school, its calendar and a new school year. */
import { placeService } from '../contract/services/people.ts';
import { sessionService } from '../contract/services/sessions.ts';
import { dayFrom, expect, people, setClockToYearEnd, test } from './fixture.ts';

const today = dayFrom();
const year = Number(today.slice(0, 4));

test('the administrator of an empty school sets it up as far as its first student', async ({ phone }) => {
  const ella = await phone(people.ella);
  const home = await ella.go('Erp');
  const back = () => home.getByRole('button', { name: 'Back', exact: true }).click();
  const guide = home.getByRole('region', { name: 'Set up your school' });
  const step = (name: string) => guide.getByRole('button', { name });
  await expect(step('Session')).toHaveAttribute('aria-current', 'step');

  // Whoever begins with the classes is led to the session, to which they belong.
  await step('Classes').click();
  await home.getByRole('button', { name: 'Add a session' }).click();
  await home.getByRole('button', { name: 'Add the first' }).click();
  await home.getByLabel('Name').fill(String(year));
  await home.getByLabel('From', { exact: true }).fill(`${year}-01-01`);
  await home.getByLabel('To', { exact: true }).fill(`${year + 1}-01-03`);
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(home.getByText('Session cannot be greater than 366 days')).toBeVisible();
  await home.getByLabel('To', { exact: true }).fill(`${year}-12-31`);
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(ella.page.getByText('Added Successfully')).toBeVisible();
  await back();
  await home.getByRole('button', { name: `Options, ${year}` }).click();
  await home.getByRole('button', { name: 'Edit' }).click();
  // Only a new session can copy the classes of another one.
  await expect(home.getByLabel('Copy from')).toBeHidden();
  await home.getByLabel('Name').fill(`Year ${year}`);
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(home.getByRole('list', { name: 'Sessions' })).toContainText(`Year ${year}`);
  await back();
  for (const name of ['One', 'Two']) {
    await home.getByLabel('Add Class').fill(name);
    await home.getByRole('button', { name: 'Add', exact: true }).click();
    await expect(home.getByRole('button', { name: `Rename ${name}` })).toBeVisible();
  }
  await back();
  await step('Sections').click();
  await home.getByRole('button', { name: 'One', exact: true }).click();
  await home.getByLabel('Add Section').fill('A');
  await home.getByLabel('Add Section').press('Enter');
  await expect(home.getByRole('button', { name: 'Delete A' })).toBeVisible();
  await back();
  await back();

  // The subjects of a class are on the screen of that class.
  await step('Classes').click();
  await home.getByRole('button', { name: 'One', exact: true }).click();
  await home.getByRole('button', { name: /^Subjects/ }).click();
  await home.getByLabel('Add Subject').fill('English');
  await home.getByLabel('Add Subject').press('Enter');
  await expect(home.getByRole('button', { name: 'Delete English' })).toBeVisible();
  await back();
  await expect(home.getByRole('button', { name: /^Subjects/ })).toContainText('English');
  await back();
  await back();

  await step('Staff').click();
  await home.getByRole('button', { name: 'Add staff' }).click();
  await home.getByLabel('Name', { exact: true }).fill('Ines Roy');
  await home.getByLabel('Number', { exact: true }).fill('9000000022');
  await home.getByLabel('DOB').fill('1990-02-03');
  await home.getByRole('button', { name: 'Save' }).click();
  await home.getByRole('tab', { name: 'Assign Access' }).click();
  await home.getByRole('checkbox', { name: 'Calendar' }).click();
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(ella.page.getByText('Updated Successfully')).toBeVisible();
  await back();
  await back();

  await step('Teachers').click();
  await home.getByRole('button', { name: 'One', exact: true }).click();
  await home.getByRole('button', { name: /^One A/ }).click();
  await home.getByRole('button', { name: 'Add Ines Roy' }).click();
  await back();
  await expect(home.getByRole('button', { name: /^One A/ })).toContainText('Ines Roy');
  await back();
  await back();

  await step('First student').click();
  await home.getByRole('button', { name: /One/ }).click();
  await home.getByLabel('Name', { exact: true }).fill('Asim Das');
  await home.getByLabel('Number', { exact: true }).fill('9000000021');
  await home.getByLabel('DOB').fill('2018-05-04');
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(ella.page.getByText('Added Successfully')).toBeVisible();
  await expect(home.getByRole('heading', { name: 'Asim Das' })).toBeVisible();
  await back();
  await back();
  // The second class still has no subjects and no teachers. The steps that are done make room.
  await expect(step('First student')).toBeHidden();
  await expect(step('Subjects')).toHaveAttribute('aria-current', 'step');
  await expect(step('Subjects')).toContainText('Still missing in Two');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Set up', exact: true }).click();
  await home.getByRole('button', { name: 'Class', exact: true }).click();
  await home.getByRole('button', { name: 'Delete Two' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(home.getByRole('button', { name: 'Delete Two' })).toBeHidden();
  await back();
  await expect(guide).toBeHidden();
  await expect(home.getByRole('list', { name: 'Figures' })).toContainText(/1\s*Student/);

  const share = await ella.go('Share');
  await share.getByRole('button', { name: 'Write the first post' }).click();
  await expect(share.getByRole('button', { name: 'Write Something' })).toBeVisible();
});

test('a half-written holiday survives a reload, and appears in the year to which it belongs once it is saved', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const openNewEntry = async () => {
    const home = await asha.go('Erp');
    await home.getByRole('tab', { name: 'More' }).click();
    await home.getByRole('button', { name: 'Calendar', exact: true }).click();
    await home.getByRole('button', { name: 'Add', exact: true }).click();
    return home;
  };
  const name = (await openNewEntry()).getByRole('textbox', { name: 'Name', exact: true });
  await name.fill('Harvest');
  await asha.page.reload();
  await asha.open('Asha Rao');
  const home = await openNewEntry();
  await expect(name).toHaveValue('Harvest');
  for (const day of ['Start Date', 'End Date']) await home.getByLabel(day).fill(`${year + 1}-01-14`);
  await home.getByRole('button', { name: 'Save' }).click();
  // Once the holiday is saved, the form is empty for the next entry.
  await expect(name).toHaveValue('');
  await home.getByRole('button', { name: 'Back', exact: true }).click();
  // The name stands above the line "Holiday, 14 Jan".
  await expect(home.getByRole('list', { name: 'Calendar' })).toContainText('HarvestHoliday, 14 Jan');
  await expect(home.getByRole('radio', { name: String(year + 1) })).toBeChecked();

  // The switch follows every tap, even when taps follow each other quickly.
  const website = home.getByRole('button', { name: 'On website, Harvest' });
  for (const isOn of ['true', 'false', 'true']) {
    await website.click();
    await expect(website).toHaveAttribute('aria-pressed', isOn);
  }

  // An unsaved change of an entry survives a reload too, and doesn't appear in the form for a new entry.
  const editEntry = async () => {
    await home.getByRole('button', { name: 'Options, Harvest' }).click();
    await home.getByRole('button', { name: 'Edit' }).click();
  };
  await editEntry();
  await name.fill('Harvest Day');
  await asha.page.reload();
  await asha.open('Asha Rao');
  await openNewEntry();
  await expect(name).toHaveValue('');
  await home.getByRole('button', { name: 'Back', exact: true }).click();
  await home.getByRole('radio', { name: String(year + 1) }).click();
  await editEntry();
  await expect(name).toHaveValue('Harvest Day');
  await home.getByRole('button', { name: 'Save' }).click();
  await expect(home.getByRole('list', { name: 'Calendar' })).toContainText('Harvest DayHoliday, 14 Jan');
});

test('the office prepares a new school year, and a teacher takes attendance on its first day', async ({
  person,
  phone,
  server,
}) => {
  await setClockToYearEnd(server);
  const asha = await phone(people.asha);
  const [nextSession, runningSession] = (await asha.service(sessionService).sessions()).sessions;
  // Each class of the next session has a group in the chat already. Whoever is added to it will teach the class.
  const chat = await asha.go('Chat');
  await chat.getByRole('list', { name: 'Groups' }).getByText(`8 A (${nextSession!.name})`, { exact: true }).click();
  await chat.getByRole('button', { name: 'Add Participant' }).click();
  await chat.getByRole('button', { name: 'Add Ravi Sen' }).click();
  await expect(chat.getByRole('list', { name: 'Added Employee' })).toContainText('Ravi Sen');
  const back = chat.getByRole('button', { name: 'Back', exact: true });
  await back.click();
  await back.click();

  const home = await asha.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Promote Students' }).click();
  // After an empty choice, the sessions are listed from the newest to the oldest: 1 is the next one, 2 the running one.
  await home.getByLabel('From', { exact: true }).selectOption({ index: 2 });
  await home.getByLabel('To', { exact: true }).selectOption({ index: 1 });
  const classAfter7B = home.getByLabel('To, for 7 - B');
  await classAfter7B.selectOption('8 - A');
  await home.getByRole('button', { name: 'Back', exact: true }).click();
  await home.getByRole('dialog', { name: 'Leave without saving ?' }).getByRole('button', { name: 'No' }).click();
  await home.getByRole('button', { name: 'Promote' }).click();
  await expect(home.getByText(/^Promote \d+ students of 7 - B to 8 - A \?$/)).toBeVisible();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(asha.page.getByText('Promoted Successfully')).toBeVisible();
  // Class 7 B has disappeared from the list, so nobody promotes it twice.
  await expect(classAfter7B).toBeHidden();
  await expect(home.getByLabel('To, for 7 - A')).toBeVisible();
  await home.getByRole('button', { name: 'Promote' }).click();
  await expect(asha.page.getByText('Nothing to save')).toBeVisible();
  // Class 7 A is promoted while it is still on Asha's screen, as if by a colleague. She then learns that it was promoted
  // before.
  // `counts` says which students of a place the reply counts. Here only the ids of the place are needed.
  const placeIn = async (session: string, title: string) =>
    (await asha.service(placeService, { session }).places({ counts: 'waiting' })).places.find(
      ({ className, name }) => `${className} ${name}` === title,
    )!;
  const from = await placeIn(runningSession!.id, '7 A');
  const to = await placeIn(nextSession!.id, '8 A');
  await asha.service(sessionService).promoteStudents({
    from: [from.id],
    fromClass: [from.classId],
    to: [to.id],
    toClass: [to.classId],
    target: nextSession!.id,
    charges: false,
  });
  await home.getByLabel('To, for 7 - A').selectOption('8 - B');
  await home.getByRole('button', { name: 'Promote' }).click();
  await home.getByRole('button', { name: 'Yes' }).click();
  await expect(asha.page.getByText(/^7 - A has been promoted to another class before/)).toBeVisible();
  await expect(home.getByLabel('To, for 7 - A')).toBeHidden();
  await home.getByRole('button', { name: 'Back', exact: true }).click();
  // The home reminds the office of students who were not promoted, but only once the old session has ended.
  const guide = home.getByRole('region', { name: 'A new school year' });
  await expect(guide).toBeHidden();
  const firstMorning = `${nextSession!.starts}T08:00:00+05:30`;
  await fetch(`${server.url}/clock?now=${encodeURIComponent(firstMorning)}`, { method: 'POST' });
  await home.getByRole('button', { name: 'Refresh' }).click();
  await expect(guide.getByRole('button', { name: 'Promote Students' })).toContainText(/\d+ students still in last/);

  const ravi = await person();
  // Ravi's phone shows the same time as the server.
  await ravi.page.clock.install({ time: firstMorning });
  await ravi.signIn(people.ravi.number);
  await ravi.open(/Greenfield/);
  const chatOfRavi = await ravi.go('Chat');
  await chatOfRavi.getByRole('button', { name: /Attendance of 8 A$/ }).click();
  // Nina has come from 7 B. A tap on "A/P" marks her absent.
  await chatOfRavi.getByRole('checkbox', { name: 'A/P, Nina Paul' }).click();
  await chatOfRavi.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();
  await chatOfRavi.getByRole('button', { name: 'Back' }).click();
  // Attendance of last year's class is refused. All its students were promoted.
  await chatOfRavi.getByRole('button', { name: /Attendance of 7 B \(/ }).click();
  await expect(ravi.page.getByText(/has ended. All students have left this class/)).toBeVisible();
  // Kiran was not promoted yet. His attendance opens with the last month of the old session.
  const kiran = await phone(people.kiran);
  const homeOfKiran = await kiran.go('Erp');
  await homeOfKiran.getByRole('button', { name: /^Attendance/ }).click();
  const lastMonth = `Mar - ${nextSession!.starts.slice(0, 4)}`;
  await expect(homeOfKiran.getByRole('status').filter({ hasText: lastMonth })).toBeVisible();
});
