import { batchService, coachingCourseService } from '../contract/services/batches.ts';
import { courseService } from '../contract/services/courses.ts';
import { enrolmentService } from '../contract/services/enrolments.ts';
import { accountService } from '../contract/services/fees.ts';
import { coachingSuggestionBox } from '../contract/services/suggestions.ts';
import { callsOf, clickOnTop, dayFrom, expect, farZone, type Person, people, test } from './fixture.ts';

// The phone is in another time zone. Payments and lessons must still have the institute's date.
test.use({ timezoneId: farZone });

test('the owner of an empty institute runs it alone, from the first course to the first payment', async ({
  phone,
  server,
}) => {
  const paul = await phone(people.paul);
  const home = await paul.go('Erp');
  const back = () => clickOnTop(home, 'Back');
  const tap = (name: string | RegExp) => home.getByRole('button', { name, exact: true }).click();
  const expectMessage = (text: string) => expect(paul.page.getByText(text)).toBeVisible();
  // The home of an institute without students shows a guide, in which the next step is marked as the current one.
  const guide = home.getByRole('region', { name: 'Set up your institute' });
  const step = (name: string) => guide.getByRole('button', { name });
  await expect(step('Courses')).toHaveAttribute('aria-current', 'step');

  await step('Courses').click();
  await home.getByLabel('Add Course').fill('Violin');
  await home.getByLabel('Add Course').press('Enter');
  await tap('Violin');
  await home.getByLabel('Add Subject').fill('Scales');
  await home.getByLabel('Add Subject').press('Enter');
  await expect(home.getByRole('button', { name: 'Delete Scales' })).toBeVisible();
  await paul.screenshot('subjects');
  await back();
  await paul.screenshot('courses');
  await back();

  await expect(step('Batches')).toHaveAttribute('aria-current', 'step');
  await paul.screenshot('guide');
  await step('Batches').click();
  await tap('Violin');
  await home.getByLabel('Name').fill('Monday');
  // A batch can't end on the day before it begins.
  await home.getByLabel('From').fill(dayFrom(0));
  await home.getByLabel('To', { exact: true }).fill(dayFrom(-1));
  await home.getByLabel('Login till').fill(dayFrom(100));
  await home.getByLabel('Admission Fee').fill('500');
  await home.getByLabel('Monthly Fee').fill('1200');
  await paul.screenshot('add-batch');
  await tap('Save');
  await expect(home.getByText('To date must be greater')).toBeVisible();
  await home.getByLabel('To', { exact: true }).fill(dayFrom(90));
  await tap('Save');
  await expectMessage('Added Successfully');
  await back();
  await back();

  // The batch gets a lesson on today's weekday. It appears in the timetable at once.
  await home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: /Batch/ }).click();
  await tap(/Violin/);
  await paul.screenshot('batches');
  await tap(/Monday/);
  await home.getByLabel('Staff').selectOption('Paul Dean');
  await home.getByLabel('Starts at').fill('17:00');
  await home.getByLabel('Ends at').fill('18:00');
  await tap('Add lesson');
  await expect(home.getByText('Please select all options')).toBeVisible();
  await home.getByLabel('Subject').selectOption('Scales');
  await tap('Add lesson');
  await expect(home.getByRole('list', { name: 'Lessons' })).toContainText('Scales');
  await paul.screenshot('batch');
  for (const _ of ['the batch', 'the batches', 'the courses']) await back();
  await home.getByRole('tab', { name: 'Slots' }).click();
  await expect(home.getByRole('list', { name: 'Lessons' })).toContainText('17:00 - 18:00');
  await paul.screenshot('slots');
  await back();

  // The first student pays a part of the fees and joins the batch.
  await step('First student').click();
  await tap(/Violin - Monday/);
  await home.getByLabel('Name', { exact: true }).fill('Ida Berg');
  await home.getByLabel('Number', { exact: true }).fill('9000000031');
  // The page is reloaded. The form still has what was typed.
  await paul.page.reload();
  await paul.open('Paul Dean');
  await paul.go('Erp');
  await step('First student').click();
  await tap(/Violin - Monday/);
  await expect(home.getByLabel('Name', { exact: true })).toHaveValue('Ida Berg');
  // The form proposes the admission fee and the first monthly fee together.
  await expect(home.getByLabel('Paid')).toHaveValue('1700');
  await home.getByLabel('Paid').fill('1000');
  await paul.screenshot('admission');
  await tap('Save');
  await expectMessage('Added Successfully');
  await home.getByRole('tab', { name: 'Batch' }).click();
  await expect(home.getByRole('list', { name: 'Batches' })).toContainText('Violin - Monday');
  await paul.screenshot('student');
  await back();
  await back();
  await expect(guide).toBeHidden();
  await paul.screenshot('home');

  // The student pays the rest. The home, the cash book and the batch's collections show the payment.
  const figures = home.getByRole('list', { name: 'Figures' });
  await expect(figures).toContainText(/700\s*Dues/);
  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Fee' }).click();
  await tap(/Violin - Monday/);
  await tap(/Ida Berg/);
  await expect(home.getByLabel('Amount')).toHaveValue('700');
  await paul.screenshot('fee');
  await tap('Save');
  await expectMessage('Transaction Completed Successfully');
  // There are four transactions: the admission fee, the first monthly fee and two payments.
  await tap('Show Transactions');
  await expect(home.getByRole('list', { name: 'Transactions' }).getByRole('listitem')).toHaveCount(4);
  await paul.screenshot('transactions');
  for (const _ of ['the fees', 'the students', 'the batches']) await back();
  await expect(figures).toContainText(/1,700\s*Earning/);
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('tabpanel').getByRole('button', { name: 'Finance' }).click();
  await tap('Batch Wise');
  await tap(/Violin - Monday/);
  await expect(home.getByRole('list', { name: 'Sums' })).toContainText('1,700');
  await paul.screenshot('collections');
  await back();
  await back();

  await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'SMS' }).click();
  await home.getByLabel('To').selectOption('Batch');
  await tap(/Violin - Monday/);
  await home.getByLabel('Message').fill('Welcome to the first lesson.');
  await paul.screenshot('sms');
  await tap('Send');
  await expectMessage('SMS Sent Successfully');
  const outbox = await (await paul.page.request.get(`${server.url}/outbox.json`)).json();
  expect(outbox[0]).toMatchObject({ to: '9000000031', text: 'Welcome to the first lesson.' });
});

test('whoever opens the attendance of a course without subjects reads where they are added', async ({ phone }) => {
  const paul = await phone(people.paul);
  // The server ignores `headBranch`.
  const { id } = await paul.service(coachingCourseService).addCourse({ headBranch: '', name: 'Drums' });
  const dates = { starts: dayFrom(), ends: dayFrom(90), until: dayFrom(90), admissionFee: 0, monthlyFee: 0 };
  // With `add`, the `id` is that of the course.
  await paul.service(batchService).saveBatch({ ...dates, name: 'Evening', id: Number(id), change: 'add' });
  const chat = await paul.go('Chat');
  await chat.getByRole('button', { name: 'Attendance of Drums Evening' }).click();
  await expect(paul.page.getByText('Drums Evening has no subjects yet.')).toContainText('Erp, More, Course');
  // Nor can the batch get a lesson.
  const home = await paul.go('Erp');
  await home.getByRole('list', { name: 'Figures' }).getByRole('button', { name: /Batch/ }).click();
  await home.getByRole('button', { name: /Drums/ }).click();
  await home.getByRole('button', { name: /Evening/ }).click();
  await expect(home.getByText('A lesson needs a subject')).toContainText('More, Course');
});

test('a student pays online, suggests something to the office, and joins a second batch', async ({ phone }) => {
  const [lena, omar] = await Promise.all([phone(people.lena), phone(people.omar)]);
  const [student, office] = await Promise.all([lena.go('Erp'), omar.go('Erp')]);
  await expect(student.getByText('Fee : 1,800')).toBeVisible();
  await student.getByRole('button', { name: 'Pay Now' }).click();
  const [bank] = await Promise.all([
    lena.page.context().waitForEvent('page'),
    student.getByRole('link', { name: 'Pay' }).click(),
  ]);
  // Schools have their payment page at another address.
  expect(bank.url()).toContain('/Coaching/paymentA/');
  await bank.getByRole('button', { name: 'Success' }).click();
  // The app's page is behind the bank's page, where a browser draws it only once a second.
  await lena.page.bringToFront();
  await expect(student.getByText('Fee : 0')).toBeVisible();
  // The office comes back from another module. Its home has the payment, although it was open all the time.
  await omar.go('Chat');
  await omar.go('Erp');
  await expect(office.getByRole('list', { name: 'Figures' })).toContainText(/5,400\s*Dues/);

  // The office adds a lesson. It appears in Lena's timetable at once, although her page was already open.
  await office.getByRole('list', { name: 'Figures' }).getByRole('button', { name: /Batch/ }).click();
  await office.getByRole('button', { name: /Science 11/ }).click();
  await office.getByRole('button', { name: /Morning/ }).click();
  await office.getByLabel('Staff').selectOption('Omar Khan');
  await office.getByLabel('Subject').selectOption('Physics');
  await office.getByLabel('Starts at').fill('17:00');
  await office.getByLabel('Ends at').fill('18:00');
  const back = () => clickOnTop(office, 'Back');
  // Somebody who has typed a lesson and forgotten to add it is asked before the page closes.
  await back();
  await office.getByRole('dialog', { name: 'Leave without saving ?' }).getByRole('button', { name: 'No' }).click();
  // "Save" adds the lesson too.
  await office.getByRole('button', { name: 'Save' }).click();
  await expect(omar.page.getByText('Added Successfully')).toBeVisible();
  for (const _ of ['the batch', 'the batches', 'the courses']) await back();
  await student.getByRole('tab', { name: 'Slots' }).click();
  await expect(student.getByLabel('Teacher')).toContainText('Omar Khan');
  await student.getByRole('button', { name: 'Back', exact: true }).click();

  // Students find only what is for them under "More", and nothing that only schools have.
  await student.getByRole('tab', { name: 'More' }).click();
  await expect(student.getByRole('tabpanel').getByRole('button')).toHaveText([
    'Leave Application',
    'Profile',
    'Fee Receipt',
    'Suggestion Box',
    'Exam',
    'PTM',
  ]);
  await student.getByRole('button', { name: 'Suggestion Box' }).click();
  await student.getByLabel('Title').fill('Lights');
  await student.getByLabel('Suggestion', { exact: true }).fill('The lamp over the last row flickers.');
  // The reply to the suggestion is lost. The list shows the suggestion, and sending it again doesn't add it twice.
  await lena.loseReply(callsOf(coachingSuggestionBox, 'addSuggestion'));
  await student.getByRole('button', { name: 'Send' }).click();
  await expect(student.getByRole('list', { name: 'Previous Suggestions' })).toContainText('Lights');
  await student.getByRole('button', { name: 'Send' }).click();
  await expect(lena.page.getByText('Sent Successfully')).toBeVisible();

  await office.getByRole('tab', { name: 'More' }).click();
  await office.getByRole('button', { name: 'Suggestion' }).click();
  await expect(office.getByRole('listitem').filter({ hasText: 'Lights' })).toContainText('Lena Voss (Science 11');

  // Lena joins a second batch, and gets its chat group.
  await office.getByRole('button', { name: 'Back' }).click();
  await office
    .getByRole('list', { name: 'Figures' })
    .getByRole('button', { name: /Student/ })
    .click();
  await office.getByRole('button', { name: /Science 11 - Morning/ }).click();
  await office.getByRole('button', { name: /^Lena Voss/ }).click();
  await office.getByRole('tab', { name: 'Batch' }).click();
  await office.getByRole('button', { name: 'Add to batch' }).click();
  await office.getByRole('button', { name: /Foundation - Noon/ }).click();
  // The batch has an admission fee of 500 and a monthly fee of 1,800.
  await expect(office.getByLabel('Paid')).toHaveValue('2300');
  // The reply to this save is lost. The office leaves the form, and finds the batch among those of the student.
  const save = office.getByRole('button', { name: 'Save' });
  await omar.saveAndLoseReply(callsOf(enrolmentService, 'enrol'), () => save.click());
  await back();
  await back();
  const batches = office.getByRole('list', { name: 'Batches' }).getByRole('listitem');
  await expect(batches).toHaveText([/Science 11 - Morning/, /Foundation - Noon/]);
  await student.getByRole('button', { name: 'Back' }).click();
  // The earlier news is still there, and not only what came with the move.
  await student.getByRole('tab', { name: 'Activity' }).click();
  await expect(student.getByText('Showing 1-10 of')).toBeVisible();
  const chat = await lena.go('Chat');
  await expect(chat.getByRole('button', { name: /Foundation Noon/ })).toBeVisible();

  await office.getByRole('button', { name: 'Take out of Foundation - Noon' }).click();
  await office.getByRole('button', { name: 'Yes' }).click();
  await expect(office.getByRole('button', { name: 'Put back into Foundation - Noon' })).toBeVisible();

  // The office cancels the payment for the second batch in the cash book, and Lena owes its 2,300 again. Her online
  // payment can't be cancelled there.
  for (const _ of ['the student', 'the students', 'the batches']) await back();
  await office
    .getByRole('list', { name: 'Figures' })
    .getByRole('button', { name: /Earning/ })
    .click();
  const cancel = office.getByRole('button', { name: 'Cancel Fee Lena Voss' });
  await expect(cancel).toHaveCount(1);
  await cancel.click();
  await office.getByRole('button', { name: 'Yes' }).click();
  await expect(cancel).toBeHidden();
  await lena.go('Erp');
  await expect(student.getByText('Fee : 2,300')).toBeVisible();
});

test('the office keeps the photo and the documents of a colleague', async ({ phone }) => {
  const omar = await phone(people.omar);
  const { page } = omar;
  const office = await omar.go('Erp');
  const tap = (name: string | RegExp) => office.getByRole('button', { name }).click();
  const picture = { name: 'picture.png', mimeType: 'image/png', buffer: await page.screenshot() };
  /** Chooses the picture as the photo or a document. It is uploaded when the dialog "Upload" is saved. */
  async function choosePicture(what: 'photo' | 'document') {
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), tap(`Choose ${what}`)]);
    await chooser.setFiles(picture);
  }
  await office.getByRole('list', { name: 'Figures' }).getByRole('button', { name: /Staff/ }).click();
  await tap(/^Tess Lowe/);
  const upload = office.getByRole('dialog', { name: 'Upload' });

  // The only picture is removed, so the upload closes.
  await choosePicture('photo');
  await upload.getByRole('button', { name: /^Remove/ }).click();
  await expect(upload).toBeHidden();

  await office.getByRole('tab', { name: 'Documents' }).click();
  await choosePicture('document');
  await expect(upload.getByRole('button', { name: /^Remove/ })).toBeVisible();
  await upload.getByRole('button', { name: 'Save' }).click();
  await expect(upload.getByText('Please select valid file type')).toBeVisible();
  await upload.getByLabel('Type').selectOption('ID Proof');
  await upload.getByRole('button', { name: 'Save' }).click();
  const documents = office.getByRole('list', { name: 'Documents' });
  await expect(documents.getByRole('combobox')).toHaveValue('idProof');
  await tap(/^Delete/);
  await tap('Yes');
  await expect(documents).toBeHidden();
  await tap('Back');

  // The next colleague opens with the same tab.
  await tap(/^Omar Khan/);
  await expect(office.getByRole('tab', { name: 'Documents' })).toHaveAttribute('aria-selected', 'true');
  // Omar's photo also appears in his list of accounts.
  await choosePicture('photo');
  await upload.getByRole('button', { name: 'Save' }).click();
  await expect(upload).toBeHidden();
  for (const _ of ['details', 'staff']) await tap('Back');
  await page.getByRole('navigation', { name: 'Modules' }).getByRole('button', { name: 'Switch' }).click();
  await expect(page.getByRole('button', { name: /^Omar Khan/ }).locator('.avatar img')).toBeVisible();
});

test('two clerks receive the same debt only once, also when the reply to the payment was lost', async ({ phone }) => {
  async function openLenasFees(clerk: Person, balance: string) {
    const home = await clerk.go('Erp');
    await home.getByRole('group', { name: 'Add' }).getByRole('button', { name: 'Fee' }).click();
    await home.getByRole('button', { name: /Science 11 - Morning/ }).click();
    await home.getByRole('button', { name: /Lena Voss/ }).click();
    // The balance stands above the word "Balance", in the same element.
    const owed = home.getByText('Balance', { exact: true }).locator('..');
    // Her name is also in the list of students, which lies under this screen.
    await expect(home.getByText('Lena Voss').last()).toBeVisible();
    await expect(owed).toContainText(balance);
    return { home, owed, page: clerk.page, save: () => home.getByRole('button', { name: 'Save' }).click() };
  }
  // One person signed in on two phones stands for both clerks.
  const [firstPhone, secondPhone] = [await phone(people.omar), await phone(people.omar)];
  // Both clerks open Lena's fees before one of them books something.
  const [first, second] = await Promise.all([openLenasFees(firstPhone, '1,800'), openLenasFees(secondPhone, '1,800')]);
  await first.home.getByLabel('Amount').fill('1000');
  // The payment is booked, but the reply is lost.
  await firstPhone.saveAndLoseReply(callsOf(accountService, 'book'), first.save);

  // The second clerk wants to receive the whole debt of 1,800, which the form proposed.
  await second.save();
  await expect(second.page.getByText('the balance is Rs. 800 now')).toBeVisible();
  await expect(second.home.getByLabel('Amount')).toHaveValue('800');
  // The newest payment is the first in the list. Below it are those of the demo.
  const cancelNewest = second.home
    .getByRole('list', { name: 'Transactions' })
    .getByRole('button', { name: 'Cancel Paid' })
    .first();
  await expect(cancelNewest).toBeVisible();

  // No reply came, so the first clerk starts the app again. The form still has the payment, but it isn't booked twice.
  await first.page.reload();
  await firstPhone.open('Omar Khan');
  const again = await openLenasFees(firstPhone, '800');
  await expect(again.home.getByLabel('Amount')).toHaveValue('1000');
  await again.save();
  await expect(first.page.getByText('This was saved already')).toBeVisible();
  await expect(again.home.getByRole('list', { name: 'Transactions' })).toContainText('1,000');
  await expect(again.owed).toContainText('800');

  // The form proposes the balance as the amount of a payment, but not of a charge.
  await second.home.getByRole('radio', { name: 'Charged' }).click();
  await expect(second.home.getByLabel('Amount')).toHaveValue('');
  await second.home.getByRole('radio', { name: 'Paid' }).click();
  await expect(second.home.getByLabel('Amount')).toHaveValue('800');

  // The payment was booked for the wrong student. It can be cancelled on the screen where fees are received.
  await cancelNewest.click();
  await second.home.getByRole('button', { name: 'Yes' }).click();
  await expect(second.owed).toContainText('1,800');

  // The first clerk has the old balance on the screen, and receives a part of it. The typed amount stays.
  await again.home.getByLabel('Amount').fill('500');
  await again.save();
  await expect(first.page.getByText('the balance is Rs. 1800 now')).toBeVisible();
  await expect(again.home.getByLabel('Amount')).toHaveValue('500');
});

test('a teacher enters the marks of a batch, and a student reads them', async ({ phone }) => {
  const ravi = await phone(people.raviAtSummit);
  const chat = await ravi.go('Chat');
  await chat.getByRole('button', { name: 'Options, Physics, morning batch' }).click();
  await chat.getByRole('button', { name: 'Exam', exact: true }).click();
  await chat.getByLabel('Subject').selectOption('Physics');
  await chat.getByRole('group', { name: /^Keypad/ }).waitFor();
  // Lena gets 41 of the 50 marks of "Mock Test", the institute's only exam.
  for (const button of [/Lena Voss/, '4', '1', 'Close', 'Save'])
    await chat.getByRole('button', { name: button, exact: true }).click();
  await expect(ravi.page.getByText('Saved Successfully')).toBeVisible();

  const lena = await phone(people.lena);
  const home = await lena.go('Erp');
  await home.getByRole('tab', { name: 'More' }).click();
  await home.getByRole('button', { name: 'Exam' }).click();
  await home.getByRole('button', { name: /Mock Test/ }).click();
  await expect(home.getByRole('row', { name: /Physics/ })).toContainText('41/50');
});

test('a student of two batches of a course has an attendance in each, and takes a test of both once', async ({
  phone,
}) => {
  const [omar, ravi, lena] = await Promise.all([phone(people.omar), phone(people.raviAtSummit), phone(people.lena)]);
  // The course gets a second batch, which Ravi Sen teaches too.
  const office = omar.service(batchService);
  const courses = omar.service(courseService);
  const { places } = await omar.service(enrolmentService).places({ list: 'used' });
  const course = places.find(({ className }) => className === 'Science 11')!.classId;
  const dates = { starts: dayFrom(), ends: dayFrom(90), until: dayFrom(90), admissionFee: 0, monthlyFee: 0 };
  await office.saveBatch({ ...dates, name: 'Late', id: Number(course), change: 'add' });
  const { batches, teachers, subjects } = await office.batches({ course });
  const late = batches.find(({ name }) => name === 'Late')!.id;
  const idOf = (rows: readonly { id: string; name: string }[], wanted: string) =>
    rows.find(({ name }) => name === wanted)!.id;
  const lesson = { teacher: idOf(teachers, 'Ravi Sen'), subject: idOf(subjects, 'Physics'), starts: '17:00', ends: '' };
  // Ravi teaches the batch because it has a lesson of his, here on Mondays.
  await office.addSlot({ ...lesson, batch: late, weekday: '1' });
  const physics = (await courses.subjects()).subjects.find(({ name }) => name === 'Physics')!.key;
  const { chapters } = await courses.chapters({ subject: physics });
  const chapter = chapters.find(({ name }) => name === 'Work and Energy')!.key;
  await courses.linkChapter({ batch: late, chapter });

  // Lena, who is in the morning batch, joins the new one too.
  const desk = await omar.go('Erp');
  const figures = desk.getByRole('list', { name: 'Figures' });
  await figures.getByRole('button', { name: /Student/ }).click();
  await desk.getByRole('button', { name: /Science 11 - Morning/ }).click();
  await desk.getByRole('button', { name: /^Lena Voss/ }).click();
  await desk.getByRole('tab', { name: 'Batch' }).click();
  await desk.getByRole('button', { name: 'Add to batch' }).click();
  await desk.getByRole('button', { name: /Science 11 - Late/ }).click();
  await desk.getByRole('button', { name: 'Save' }).click();
  await expect(desk.getByRole('list', { name: 'Batches' }).getByRole('listitem')).toHaveCount(2);

  // Ravi takes the attendance of both batches. Lena was absent in the morning and present in the late batch.
  const chat = await ravi.go('Chat');
  const saved = ravi.page.getByText('Saved Successfully');
  for (const group of ['Physics, morning batch', 'Science 11 Late']) {
    await chat.getByRole('button', { name: `Attendance of ${group}` }).click();
    await chat.getByLabel('Subject').selectOption('Physics');
    const present = chat.getByRole('checkbox', { name: 'A/P, Lena Voss' });
    await expect(present).toBeChecked();
    if (group === 'Physics, morning batch') await present.click();
    await chat.getByRole('button', { name: 'Save' }).click();
    await expect(saved).toBeVisible();
    // The next save must not be taken for done because this message is still there.
    await expect(saved).toBeHidden();
    await clickOnTop(chat, 'Back');
  }
  const home = await lena.go('Erp');
  await home.getByRole('button', { name: /Attendance: Last Absent on/ }).click();
  await expect(home.getByRole('row', { name: 'Physics (Science 11 - Morning) 0.0 %' })).toBeVisible();
  await expect(home.getByRole('row', { name: 'Physics (Science 11 - Late) 100.0 %' })).toBeVisible();

  // The morning batch has an assignment already. Ravi gives the same one to the new batch.
  const [teacher, student] = await Promise.all([ravi.go('Learn'), lena.go('Learn')]);
  for (const page of [teacher, student]) {
    await page.getByRole('button', { name: /^Physics/ }).click();
    await page.getByRole('button', { name: /^Ch .*Work and Energy/ }).click();
    await page.getByRole('tab', { name: 'Assignment' }).click();
  }
  const written = teacher.getByRole('list', { name: 'Assignments', exact: true });
  await written.getByRole('button', { name: 'Options, Work or no work?' }).click();
  await teacher.getByRole('button', { name: 'Give to a batch' }).click();
  await teacher.getByRole('button', { name: 'Science 11 - Late' }).click();
  const given = teacher
    .getByRole('list', { name: 'Published Assignments' })
    .getByRole('button', { name: /^Work or no/ });
  await expect(given).toHaveCount(2);

  // Lena sees the assignment once, and her answers count in both batches.
  await student.getByRole('button', { name: /^Work or no work/ }).click();
  await student.getByRole('button', { name: 'Start' }).click();
  await student.getByRole('radio', { name: 'None' }).click();
  await student.getByRole('button', { name: 'Submit' }).click();
  await student.getByRole('button', { name: 'Yes' }).click();
  await expect(student.getByRole('button', { name: 'Submit' })).toHaveCount(0);
  await clickOnTop(student, 'Back');
  await expect(student.getByRole('list', { name: 'Assignments' }).getByRole('listitem')).toHaveText([/Submitted/]);
  for (const assignment of await given.all()) {
    await assignment.click();
    // Behind the name are the rank and the marks.
    await expect(teacher.getByRole('row', { name: /Lena Voss/ })).toHaveText(/Lena Voss\s*1\s*1$/);
    await clickOnTop(teacher, 'Back');
  }
});
