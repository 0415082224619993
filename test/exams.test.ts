/** Stories of students who sit exams: without a network, on two phones, and until the last second. */
import { readFileSync } from 'node:fs';
import type { FrameLocator, Page } from '@playwright/test';
import { readStoredList, toStoredList } from '../contract/attachments.ts';
import { learningCodes } from '../contract/codes.ts';
import { dayLength } from '../contract/dates.ts';
import { noStem } from '../contract/paper.ts';
import { allMonths, allSections, examService, sittingService } from '../contract/services/exams.ts';
import {
  callsOf,
  clickOnTop,
  dayFrom,
  expect,
  holdUploads,
  openExams,
  Person,
  people,
  signInAtDesk,
  test,
} from './fixture.ts';

/** The name of the button that starts the demo's practice exam. */
const startPractice = 'Start, Plants, practice - Science';
/** How the server stores answers to the practice exam: as the number of the option, from 0. */
const storedAnswers = { greenParts: '1', mangoTree: '2', pitcherPlant: '0' };

/** Opens the practice exam from the list of exams. Its cover has the button "Continue". */
async function beginPractice(learning: FrameLocator) {
  await learning.getByRole('button', { name: startPractice }).click();
  await learning.getByRole('button', { name: 'Continue' }).click();
}
/** Adds a photo to the answer that is open. */
async function addPhoto(page: Page, exam: FrameLocator) {
  const chooser = page.waitForEvent('filechooser');
  await exam.getByRole('button', { name: 'Photos' }).click();
  await (await chooser).setFiles('server/demo/pictures/books.jpg');
}

/** The key of the practice exam, which calls about it need. */
async function practiceKey(student: Person) {
  const { exams } = await student.service(sittingService).givenExams({ over: false, month: allMonths });
  return exams.find(({ title }) => title === 'Plants, practice')!.key;
}
/** The teacher lets a student open the practice exam on another device. */
async function freeDevice(teacher: Person, student: Person, name: string) {
  const checking = teacher.service(sittingService);
  const { students } = await checking.sheets({ exam: await practiceKey(student), section: allSections });
  await checking.freeDevice({ sitting: students.find(one => one.name === name)!.key, answers: 'keep' });
}
/** Opens the practice exam as if on the device with this id. Returns its questions with the answers that are saved. */
async function openPracticeOn(device: string, student: Person) {
  const exam = await practiceKey(student);
  const { questions } = await student.service(sittingService).openPaper({ exam, mode: 'sit', device });
  return questions;
}
/** The id of a device that no student in these stories uses. */
const anotherDevice = 'another';
/** The questions of the practice exam with the answers that the server has saved, read on the student's own phone. */
async function answersOf(student: Person) {
  const ownDevice = (await student.page.evaluate(() => localStorage.getItem('device')))!;
  return openPracticeOn(ownDevice, student);
}
const thirdAnswerOf = async (person: Person) => (await answersOf(person))[2]!;
/** The photos in the answer to the third question. */
const photosOfThird = async (person: Person) => readStoredList((await thirdAnswerOf(person)).answerFiles);

/**
 * Rewrites the papers and lists that a phone has kept, so that they look as if an older version of the app wrote them.
 */
function storeAsOldVersion({ page }: Person) {
  /** What the app stores today, and what the older version stored in its place. */
  const oldTexts = {
    '"type":"options"': '"type":"O"',
    '"type":"words"': '"type":"S"',
    '"kind":"practice"': '"kind":"P"',
    '"marks":1,': '"marks":"1",',
    '"marks":2,': '"marks":"2",',
    '"review":false': '"review":"N"',
  };
  const statements = Object.entries(oldTexts).map(texts => ({
    sql: 'UPDATE Exm_Kept SET value = replace(value, ?, ?)',
    values: texts,
  }));
  return page.evaluate(
    list => (window as unknown as { runSql(statements: object[]): Promise<unknown> }).runSql(list),
    statements,
  );
}

test('a student loses the network and the page in the middle of an exam, but no answer', async ({ phone, server }) => {
  const nina = await phone(people.nina);
  // From now on, the story can put this phone's clock forward by the milliseconds in `localStorage.correction`.
  await nina.page.context().addInitScript(() => {
    const now = Date.now;
    Date.now = () => now() + Number(localStorage.getItem('correction'));
  });
  await nina.page.reload();
  await nina.open('Nina Paul');
  const exam = await openExams(nina);
  await beginPractice(exam);
  await exam.getByRole('button', { name: 'Add Answer, Q1' }).click();
  await exam.getByRole('radio', { name: 'The green parts' }).click();
  await expect(exam.getByRole('status').getByText('Saved')).toBeVisible();

  await server.stop();
  await exam.getByRole('button', { name: 'Next' }).click();
  await exam.getByRole('radio', { name: 'Mango tree' }).click();
  await exam.getByRole('radio', { name: 'Pitcher plant' }).click();
  await exam.getByLabel('Mark for review').check();
  await exam.getByRole('button', { name: 'Next' }).click();
  await exam.getByLabel('Answer', { exact: true }).fill('It lacks nitrogen');
  await addPhoto(nina.page, exam);
  await exam.getByRole('button', { name: /^Retry/ }).waitFor();
  // The app is updated before the student opens it again, so it finds what an older version has stored.
  await storeAsOldVersion(nina);
  const context = nina.page.context();
  // The phone's clock is put forward, far beyond the end of the exam. When the page is closed, it notes how the phone's
  // clock differs from the server's, so the student still has time after opening it again.
  const correction = String(400 * dayLength);
  await exam.locator('body').evaluate((_, text) => localStorage.setItem('correction', text), correction);
  await nina.page.close({ runBeforeUnload: true });

  const ninaAgain = new Person(await context.newPage(), server);
  await ninaAgain.page.goto(server.url);
  await ninaAgain.open('Nina Paul');
  const examAgain = await ninaAgain.go('Learn');
  // The home shows its numbers without a network too.
  await examAgain.getByRole('button', { name: /^Assessment.*Active/ }).click();
  await examAgain.getByText('Practice', { exact: true }).waitFor();
  await beginPractice(examAgain);
  await expect(examAgain.getByText('3/3')).toBeVisible();
  await expect(examAgain.getByText('Mango tree')).toBeVisible();
  await examAgain.getByRole('button', { name: 'Edit Answer, Q3' }).click();
  await expect(examAgain.getByLabel('Answer', { exact: true })).toHaveValue('It lacks nitrogen');
  // The paper, over which the answer's screen slides, says the same.
  await expect(examAgain.getByText('Kept on this phone').last()).toBeVisible();
  await examAgain.getByRole('button', { name: /^Retry/ }).waitFor();
  await server.start();
  await expect(examAgain.getByRole('status').getByText('Saved')).toBeVisible();

  const saved = await answersOf(ninaAgain);
  const { greenParts, pitcherPlant } = storedAnswers;
  expect(saved.map(({ answer }) => answer)).toEqual([greenParts, pitcherPlant, 'It lacks nitrogen']);
  expect(saved.map(({ review }) => review)).toEqual([false, true, false]);
  await expect.poll(() => photosOfThird(ninaAgain)).toHaveLength(1);
  await expect(openPracticeOn(anotherDevice, ninaAgain)).rejects.toMatchObject({ code: learningCodes.otherDevice });

  await examAgain.getByRole('button', { name: 'Exit' }).click();
  await examAgain
    .getByRole('dialog', { name: 'Answered: 3/3. Are You Sure?' })
    .getByRole('button', { name: 'Yes' })
    .click();
  await examAgain.getByText('Your answers are saved: 3/3.').waitFor();
  await ninaAgain.screenshot('exam-end');
  await examAgain.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await expect(examAgain.getByRole('button', { name: startPractice })).toBeVisible();
});

test('a photo that can not be uploaded holds nobody up, and arrives after Log Out and the next sign-in', async ({
  phone,
}) => {
  const meera = await phone(people.meera);
  const { page } = meera;
  await page.setViewportSize({ width: 360, height: 800 });
  const exam = await openExams(meera);
  await beginPractice(exam);
  await exam.getByRole('button', { name: 'Add Answer, Q3' }).click();
  let cutLine = () => {};
  const lineIsCut = new Promise<void>(done => {
    cutLine = done;
  });
  await page.route('**/AppUpload', route => lineIsCut.then(() => route.abort()));
  await addPhoto(page, exam);
  // While photos are being uploaded, "Prev" leads to no other question, but "Back" leads to the paper. Once an upload has
  // failed, both do.
  await exam.getByRole('button', { name: 'Prev' }).click();
  await expect(page.getByText('Please wait. Upload in progress')).toBeVisible();
  await exam.getByRole('button', { name: 'Back' }).click();
  await exam.getByRole('button', { name: 'Add Answer, Q3' }).click();
  await exam.getByRole('button', { name: /^Cancel/ }).waitFor();
  cutLine();
  await exam.getByRole('button', { name: /^Retry/ }).waitFor();
  await expect(exam.getByRole('status').getByText('Saving...')).toBeVisible();
  // A tap near the middle of a photo opens it: its buttons "Retry" and "Remove" leave room there.
  const photo = (await exam.getByRole('button', { name: /^Open/ }).boundingBox())!;
  await page.mouse.click(photo.x + photo.width / 2 + 5, photo.y + photo.height / 2 - 5);
  await page.getByRole('button', { name: 'Close (Esc)' }).click();
  await exam.getByRole('button', { name: 'Prev' }).click();
  await expect(exam.getByRole('article', { name: 'Q2' })).toBeVisible();
  await page.reload();
  // Only the phone has the photo when the student logs out.
  expect(await photosOfThird(meera)).toHaveLength(0);
  await page.getByRole('button', { name: 'Log Out' }).click();
  await page.getByText('Enter Your Mobile Number').waitFor();
  await page.unroute('**/AppUpload');
  await page.keyboard.type(people.meera.number);
  await page.keyboard.press('Enter');
  await page.getByText('Enter PIN').waitFor();
  await page.keyboard.type('1234');
  await page.keyboard.press('Enter');
  await meera.open('Meera Das');
  await meera.go('Learn');
  await expect.poll(() => photosOfThird(meera)).toHaveLength(1);
});

test('at a computer, photos that are not uploaded yet and answers that the server refused are still there after a reload', async ({
  page,
  phone,
  server,
}) => {
  const nina = new Person(page, server);
  await signInAtDesk(page, server, people.nina.number);
  await page.getByRole('button', { name: /Nina Paul/ }).click();
  const exam = nina.module('Learn');
  await openExams(nina);
  await beginPractice(exam);
  await page.route('**/AppUpload', route => route.abort());
  await exam.getByRole('button', { name: 'Add Answer, Q3' }).click();
  await addPhoto(page, exam);
  await exam.getByRole('button', { name: /^Retry/ }).waitFor();
  await page.unroute('**/AppUpload');
  await page.reload();
  await expect.poll(() => photosOfThird(nina)).toHaveLength(1);

  // After the reload the list of exams is open.
  await beginPractice(exam);
  await exam.getByRole('button', { name: 'Add Answer, Q1' }).click();
  await exam.getByRole('radio', { name: 'The green parts' }).click();
  await expect(exam.getByRole('status').getByText('Saved')).toBeVisible();
  // The teacher frees the device, and the exam is opened on another one.
  await freeDevice(await phone(people.ravi), nina, 'Nina Paul');
  await openPracticeOn(anotherDevice, nina);
  // An answer given before the other device opened the exam would count. After this wait the next answer is clearly
  // later.
  await page.waitForTimeout(3000);
  await exam.getByRole('radio', { name: 'The root' }).click();
  await exam.getByRole('dialog', { name: /another device/ }).waitFor();
  await page.reload();
  await exam.getByRole('button', { name: '1 answer was not taken' }).click();
  await expect(exam.getByRole('list', { name: 'Answers that were not taken' })).toContainText('The root');

  // Once they were read, they can be deleted. Their button disappears with them.
  await exam.getByRole('button', { name: 'Delete' }).click();
  await exam.getByRole('button', { name: 'Yes' }).click();
  await page.reload();
  await expect(exam.getByRole('button', { name: startPractice })).toBeVisible();
  await expect(exam.getByRole('button', { name: /not taken/ })).toBeHidden();
});

test('a photo that the old phone sends late counts, and stays when the answer is changed on the new phone', async ({
  phone,
}) => {
  const nina = await phone(people.nina);
  const newPhone = await phone(people.nina);
  const ravi = await phone(people.ravi);
  const exam = await openExams(nina);
  await beginPractice(exam);
  await exam.getByRole('button', { name: 'Add Answer, Q3' }).click();
  await exam.getByLabel('Answer', { exact: true }).fill('See the photo');
  await nina.page.route('**/AppUpload', route => route.abort());
  await addPhoto(nina.page, exam);
  const retry = exam.getByRole('button', { name: /^Retry/ });
  await retry.waitFor();
  await expect.poll(async () => (await thirdAnswerOf(nina)).answer).toBe('See the photo');

  await freeDevice(ravi, nina, 'Nina Paul');
  const examOnNew = await openExams(newPhone);
  await beginPractice(examOnNew);
  await examOnNew.getByRole('button', { name: 'Edit Answer, Q3' }).click();
  expect(await photosOfThird(newPhone)).toHaveLength(0);
  // The photo counts because it was taken before the new phone opened the exam. The wait makes sure that it is sent
  // clearly after that.
  await nina.page.waitForTimeout(1500);
  // The tap starts a second upload. If it comes too early and fails, it is tried again by itself. Uploads work only after
  // the tap: otherwise the first upload could have succeeded by itself, and "Retry" would be gone.
  await retry.click();
  await nina.page.unroute('**/AppUpload');
  await expect.poll(() => photosOfThird(newPhone)).toHaveLength(1);
  await examOnNew.getByLabel('Mark for review').check();
  await expect.poll(async () => (await thirdAnswerOf(newPhone)).review).toBe(true);
  await examOnNew.getByLabel('Answer', { exact: true }).fill('See my photo');
  await expect.poll(async () => (await thirdAnswerOf(newPhone)).answer).toBe('See my photo');
  expect(await photosOfThird(newPhone)).toHaveLength(1);
  // Five seconds after its failure, the first upload notices that there was a second one. The old phone must not save the
  // photo again then, because its answers are refused by now.
  await nina.page.waitForTimeout(5500);
  await expect(exam.getByRole('dialog', { name: /another device/ })).toBeHidden();
});

test('photos that a student adds in two windows all belong to the answer', async ({ phone, server }) => {
  const first = await phone(people.nina);
  const second = new Person(await first.page.context().newPage(), server);
  const openThird = async (window: Person) => {
    const exam = await openExams(window);
    await beginPractice(exam);
    await exam.getByRole('button', { name: /Answer, Q3/ }).click();
    return exam;
  };
  const expectPhotos = (exam: FrameLocator, count: number) =>
    expect(exam.getByRole('button', { name: /^Remove/ })).toHaveCount(count);
  const addTo = async ({ page }: Person, exam: FrameLocator, photosAfter: number) => {
    await addPhoto(page, exam);
    await expectPhotos(exam, photosAfter);
  };
  // The first photo is still uploading when the second window opens the exam, which then uploads it too.
  const finishUpload = await holdUploads(first);
  const finishSecondUpload = await holdUploads(second);
  const uploadFrom = ({ page }: Person) => page.waitForRequest('**/AppUpload');
  const examInFirst = await openThird(first);
  await Promise.all([uploadFrom(first), addPhoto(first.page, examInFirst)]);
  await second.page.goto(server.url);
  await second.open(people.nina.account);
  const [examInSecond] = await Promise.all([openThird(second), uploadFrom(second)]);
  finishUpload();
  await expect.poll(() => photosOfThird(first)).toHaveLength(1);
  finishSecondUpload();
  await expectPhotos(examInSecond, 1);
  await addTo(second, examInSecond, 2);
  await first.page.getByRole('button', { name: 'Use it here' }).click();
  await addTo(first, examInFirst, 3);
  await expect.poll(() => photosOfThird(first)).toHaveLength(3);
});

test('an open list of exams highlights the button of an exam once it begins', async ({ person, server }) => {
  const nina = await person();
  await nina.page.clock.install({ time: Date.now() });
  await nina.signIn(people.nina.number);
  await nina.open('Nina Paul');
  const exam = await openExams(nina);
  const unitTest = exam.getByRole('button', { name: 'Start, Unit Test 2 - Science' });
  // A button with the class "soft" is not highlighted.
  await expect(unitTest).toHaveClass(/soft/);
  // The exam begins 15 minutes after the demo was made. This puts both clocks forward by 17 minutes. The server's counts
  // too: when the new time is after midnight, the list is read again.
  await fetch(`${server.url}/clock?now=${new Date(Date.now() + 17 * 60_000).toISOString()}`, { method: 'POST' });
  await nina.page.clock.fastForward('17:00');
  await expect(unitTest).not.toHaveClass(/soft/);
  // Only the exam that ends first is highlighted.
  await expect(exam.getByRole('button', { name: startPractice })).toHaveClass(/soft/);
});

test('the time ends by the clock of the server, and what was typed last counts', async ({ phone, server }) => {
  const ravi = await phone(people.ravi);
  const meera = await phone(people.meera);
  const calls = meera.service(sittingService);
  const { exams } = await calls.givenExams({ over: false, month: allMonths });
  const { endDay, endTime, key } = exams.find(({ title }) => title === 'Unit Test 2')!;
  const end = Date.parse(`${endDay}T${endTime}:00+05:30`);
  const exam = await openExams(meera);
  /** Sets the server's clock to so many seconds before the end of the exam. */
  const leaveSeconds = (seconds: number) =>
    fetch(`${server.url}/clock?now=${new Date(end - seconds * 1000).toISOString()}`, { method: 'POST' });
  await leaveSeconds(600);
  await exam.getByRole('button', { name: 'Start, Unit Test 2 - Science' }).click();
  // The cover and the instructions have a button "Continue" each.
  for (let step = 0; step < 2; step++) await exam.getByRole('button', { name: 'Continue' }).click();
  await exam.getByRole('button', { name: 'Add Answer, Q4' }).click();
  // The paper, over which the answer's screen slides, has a timer too.
  await expect(exam.getByRole('timer').last()).toHaveText(/^00:0\d:\d\d$/);
  // The upload of a photo that is taken in time lasts until after the end of the exam.
  let letUploadGo = () => {};
  const mayGo = new Promise<void>(done => {
    letUploadGo = done;
  });
  await meera.page.context().route('**/Upload/**', route => mayGo.then(() => route.continue()));
  await addPhoto(meera.page, exam);
  const answer = exam.getByLabel('Answer', { exact: true });
  const over = exam.getByText('Exam time over. Thank you for Appearing.');
  // The phone gets the server's new time with the next answer that it saves. The student types until the time is over.
  await leaveSeconds(10);
  for (let letters = ''; !(await over.isVisible()); letters += 'a')
    await answer.fill(letters, { timeout: 300 }).catch(() => {});
  const typed = await answer.inputValue();
  // She has a connection, so she isn't told that her answers wait for one.
  await expect(exam.getByText('Your answers are being sent.')).toBeVisible();
  await exam.getByRole('button', { name: 'Submit' }).click();
  await expect(exam.getByRole('tab', { name: 'Inactive' })).toBeVisible();

  const checking = ravi.service(sittingService);
  const { students: rows } = await checking.sheets({ exam: key, section: allSections });
  const { student } = rows.find(({ name }) => name === 'Meera Das')!;
  /** The answer to Q4, the last question but one. */
  const savedAnswer = async () => (await checking.sheet({ exam: key, student })).answers.at(-2);
  await expect.poll(async () => (await savedAnswer())?.answer).toBe(typed);
  // The photo still counts when it arrives now.
  expect((await savedAnswer())?.answerFiles).toBe('');
  letUploadGo();
  await expect.poll(async () => readStoredList((await savedAnswer())?.answerFiles).length).toBe(1);
});

test('a student whose exam gets another end while it is open is told, and goes on writing', async ({
  phone,
  server,
}) => {
  const ravi = await phone(people.ravi);
  const meera = await phone(people.meera);
  const staff = ravi.service(examService);
  const key = await practiceKey(meera);
  const lastDay = dayFrom(1);
  const times = { startDay: dayFrom(-1), startTime: '00:00', endDay: lastDay };
  /** Only a draft can be changed, so the teacher withdraws the exam for a moment. */
  async function endAt(endTime: string) {
    await staff.publishExam({ exam: key, published: false }, { effect: 'takesBack' });
    const title = 'Plants, practice';
    await staff.changeExam({ exam: key, title, ...times, endTime, shuffle: false, instructions: '', kind: 'practice' });
    await staff.publishExam({ exam: key, published: true });
  }
  const setTime = (time: string) => fetch(`${server.url}/clock?now=${lastDay}T${time}%2B05:30`, { method: 'POST' });
  await endAt('11:00');
  await setTime('09:50:00');
  const exam = await openExams(meera);
  await exam.getByRole('button', { name: startPractice }).waitFor();
  // She still has the list with the old end when she begins.
  await endAt('10:00');
  await beginPractice(exam);
  await expect(exam.getByRole('timer').last()).toHaveText(/^00:(10:00|09:\d\d)$/);
  await exam.getByRole('button', { name: 'Add Answer, Q1' }).click();
  // The phone can't load what was changed, and so hears of the new end only when the time is over.
  const callsForChanges = callsOf(sittingService, 'changedPaper');
  await meera.page.route(callsForChanges, route => route.abort());
  await endAt('10:30');
  await setTime('09:59:50');
  // The phone gets the server's new time with the answer that it saves.
  await exam.getByRole('radio').first().click();
  await expect(meera.page.getByText(/^You have more time, until/)).toBeVisible();
  await expect(exam.getByText('Exam time over. Thank you for Appearing.')).toBeHidden();
  await expect(exam.getByRole('timer').last()).toHaveText(/^00:(30:00|29:\d\d)$/);
  await exam.getByRole('radio').last().click();
  const savedAnswer = async () => Number((await answersOf(meera))[0]!.answer);
  await expect.poll(savedAnswer).toBeGreaterThan(0);
  await meera.page.unroute(callsForChanges);
  await endAt('10:20');
  await exam.getByRole('radio').first().click();
  await expect(meera.page.getByText(/^This exam ends earlier now, at/)).toBeVisible();
  await expect(exam.getByRole('timer').last()).toHaveText(/^00:(20:00|1\d:\d\d)$/);

  // The teacher begins to add time in the last minute, and is ready only after the end.
  await staff.publishExam({ exam: key, published: false }, { effect: 'takesBack' });
  await setTime('10:19:55');
  await exam.getByRole('radio').last().click();
  await expect(exam.getByText('Please wait: your teacher is changing this exam.')).toBeVisible();
  await endAt('10:50');
  await expect(exam.getByText('Exam time over. Thank you for Appearing.')).toBeHidden();
  await exam.getByRole('radio').first().click();
  await expect(exam.getByRole('status').getByText('Saved').last()).toBeVisible();
  // The phone knows the new end without a network too, when the app is opened again.
  await server.stop();
  await meera.page.reload();
  await meera.open(people.meera.account);
  const examAgain = await openExams(meera);
  await beginPractice(examAgain);
  await expect(examAgain.getByRole('timer').last()).toHaveText(/^00:(30:00|2\d:\d\d)$/);
});

test('a student who has the paper open gets the questions that the teacher adds and corrects', async ({ phone }) => {
  const ravi = await phone(people.ravi);
  const meera = await phone(people.meera);
  const staff = ravi.service(examService);
  const key = await practiceKey(meera);
  const exam = await openExams(meera);
  await beginPractice(exam);
  await exam.getByRole('button', { name: 'Add Answer, Q3' }).click();

  await staff.publishExam({ exam: key, published: false }, { effect: 'takesBack' });
  const { sections, questions } = await staff.questions({ exam: key });
  const [first] = questions;
  const section = sections[0]!.key;
  await staff.changeQuestion({ ...first!, section, question: first!.key, text: 'Where does a leaf make food?' });
  const field = exam.getByRole('textbox', { name: 'Answer' });
  await field.fill('To get ');
  await expect(exam.getByText('Saved').last()).toBeVisible();
  const added = { ...first!, exam: key, section, parent: noStem, text: 'Name a plant without leaves.' };
  await staff.addQuestion({ ...added, type: 'words', correct: '-1', options: '[]' });
  await staff.changeSection({ section, name: 'Part A', remark: 'Answer any two', total: '' });
  await staff.publishExam({ exam: key, published: true });

  // Her next words are saved, and with them the phone hears of the change. She goes on writing meanwhile.
  await field.press('End');
  await field.pressSequentially('nitrogen, ', { delay: 50 });
  await expect(meera.page.getByText('Please read again: Part A, Q1, Q4')).toBeVisible();
  await field.pressSequentially('which the soil lacks');
  await expect(field).toHaveValue('To get nitrogen, which the soil lacks');
  await clickOnTop(exam, 'Next');
  await expect(exam.getByText('Name a plant without leaves.').last()).toBeVisible();
  // Whoever has missed the message still finds what is new.
  await expect(exam.getByRole('article', { name: 'Q4' }).getByText('New', { exact: true })).toBeVisible();
  await field.fill('A cactus');
  await clickOnTop(exam, 'Exit');
  await expect(exam.getByText('Answered: 2/4')).toBeVisible();
  await expect
    .poll(async () => (await answersOf(meera)).map(({ answer }) => answer))
    .toEqual(['', '', 'To get nitrogen, which the soil lacks', 'A cactus']);
});

test('a lost reply does not change the time that is left, and a student on a device that was freed is told to stop', async ({
  phone,
}) => {
  const meera = await phone(people.meera);
  const ravi = await phone(people.ravi);
  const exam = await openExams(meera);
  await beginPractice(exam);
  await exam.getByRole('button', { name: 'Add Answer, Q1' }).click();
  const { exams } = await meera.service(sittingService).givenExams({ over: false, month: allMonths });
  const { endDay, endTime } = exams.find(({ title }) => title === 'Plants, practice')!;
  /** How many seconds more the phone shows than are really left. */
  const surplus = async () => {
    const left = (Date.parse(`${endDay}T${endTime}:00+05:30`) - Date.now()) / 1000;
    const [, days, ...clock] = /(\d+) days (\d+):(\d+):(\d+)/.exec(await exam.getByRole('timer').last().innerText())!;
    const [hours, minutes, seconds] = clock.map(Number) as [number, number, number];
    const shown = ((Number(days) * 24 + hours) * 60 + minutes) * 60 + seconds;
    return shown - left;
  };
  const before = await surplus();
  // The server saves the next answer, but its reply is held back for six seconds and then lost.
  let isLost = false;
  await meera.page.route(
    callsOf(sittingService, 'saveAnswer'),
    async route => {
      await route.fetch();
      await new Promise(done => setTimeout(done, 6000));
      isLost = true;
      await route.abort();
    },
    { times: 1 },
  );
  await exam.getByRole('radio', { name: 'The green parts' }).click();
  for (const text of ['Saving...', 'Saved']) await expect(exam.getByRole('status').getByText(text)).toBeVisible();
  expect(isLost).toBe(true);
  // The phone sends the answer again, and the server repeats its first reply. If the phone had set its clock by the old
  // time in it, the difference would be six seconds. Less than five can come from a busy machine.
  expect((await surplus()) - before).toBeLessThan(5);

  await freeDevice(ravi, meera, 'Meera Das');
  expect((await openPracticeOn(anotherDevice, meera))[0]?.answer).toBe(storedAnswers.greenParts);
  // An answer given before the other device opened the exam would count. After this wait the next answer is clearly
  // later.
  await meera.page.waitForTimeout(3000);
  await exam.getByRole('radio', { name: 'The root' }).click();
  const notice = exam.getByRole('dialog', { name: /another device/ });
  await notice.getByRole('button', { name: 'Close' }).click();
  await expect(exam.getByRole('button', { name: startPractice })).toBeVisible();
  await exam.getByRole('button', { name: '1 answer was not taken' }).click();
  await expect(exam.getByRole('list', { name: 'Answers that were not taken' })).toContainText('The root');
  await meera.screenshot('refused');
  expect((await openPracticeOn(anotherDevice, meera))[0]?.answer).toBe(storedAnswers.greenParts);
});

test('the pictures of a paper are on the phone before the network is lost', async ({ phone, server }) => {
  const meera = await phone(people.meera);
  const ravi = await phone(people.ravi);
  const staff = ravi.service(examService);
  const times = { startDay: dayFrom(), startTime: '00:00', endDay: dayFrom(1), endTime: '23:59' };
  const { key: exam } = await staff.addExam({
    title: 'Maps',
    ...times,
    shuffle: false,
    instructions: '',
    kind: 'practice',
  });
  const { classes } = await staff.classes({ exam });
  const schoolClass = classes.find(({ name }) => name === '7')!.key;
  const { subjects } = await staff.subjects({ schoolClass });
  const subject = subjects.find(({ name }) => name === 'English')!.key;
  await staff.addPart({ exam, schoolClass, subject });
  const { key: section } = await staff.addSection({ exam, name: 'A', remark: '', total: '' });
  const file = { name: 'map.jpg', mimeType: 'image/jpeg', buffer: readFileSync('server/demo/pictures/garden.jpg') };
  /** The module code with which the app uploads the files of exam questions. */
  const questionFiles = 'LMSASMTQ';
  const sent = await ravi.page.request.post(`${server.url}/Upload/AppUpload`, {
    multipart: { module: questionFiles, file },
  });
  const [id] = (await sent.json()).fileIdListBean;
  const files = toStoredList([{ id, name: file.name, size: file.buffer.length, duration: '' }]);
  // A question that is answered in words has no right option, so `correct` is -1.
  const question = { exam, section, parent: noStem, marks: '1', type: 'words', correct: -1, options: '[]' };
  // The first question is so long that the picture of the second one is not on the screen at first.
  await staff.addQuestion({ ...question, text: 'Read this first.\n'.repeat(150), files: '' });
  await staff.addQuestion({ ...question, text: 'Where is the school?', files });
  await staff.publishExam({ exam, published: true });

  const sheet = await openExams(meera);
  const pictureResponse = meera.page.waitForResponse(/\/download\//);
  await sheet.getByRole('button', { name: /^Start, Maps/ }).click();
  await (await pictureResponse).finished();
  await server.stop();
  await sheet.getByRole('button', { name: 'Continue' }).click();
  const secondQuestion = sheet.getByRole('article', { name: 'Q2' });
  await secondQuestion.scrollIntoViewIfNeeded();
  const picture = secondQuestion.locator('img');
  // A picture that has not loaded has no width.
  await expect.poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0);
});

test('a student changes phones: the unsent answers of the old one count, and a reset first says how many answers it deletes', async ({
  phone,
  server,
}) => {
  const oldPhone = await phone(people.nina);
  const newPhone = await phone(people.nina);
  const examOnOld = await openExams(oldPhone);
  await beginPractice(examOnOld);
  // A tap on an option of the paper opens the question, where it can be chosen.
  await examOnOld.getByText('The green parts').click();
  await examOnOld.getByRole('radio', { name: 'The green parts' }).click();
  await expect(examOnOld.getByRole('status').getByText('Saved')).toBeVisible();
  await oldPhone.page.context().setOffline(true);
  await examOnOld.getByRole('button', { name: 'Next' }).click();
  await examOnOld.getByRole('radio', { name: 'Mango tree' }).click();
  // This answer counts only if it was clearly given before the new phone takes the exam over.
  await oldPhone.page.waitForTimeout(1500);

  const examOnNew = await openExams(newPhone);
  await examOnNew.getByRole('button', { name: startPractice }).click();
  await expect(newPhone.page.getByText(/Ask your teacher/)).toBeVisible();
  const ravi = await phone(people.ravi);
  const learning = await ravi.go('Learn');
  const click = (name: string | RegExp) => clickOnTop(learning, name);
  const openAnswers = async () => {
    await click(/Plants, practice - Science/);
    // The list of exams, which is still there for a moment, has a filter "Class" too.
    await learning.getByText('Choose a class, or all').waitFor();
    await learning.getByRole('combobox', { name: 'Class', exact: true }).selectOption('All');
  };
  await click(/^Assessment/);
  await learning.getByRole('tab', { name: 'Published' }).click();
  // The practice began yesterday, which may have been in another month.
  await learning.getByRole('combobox', { name: 'Month' }).selectOption(`${dayFrom(-1).slice(0, 7)}-01`);
  await openAnswers();
  await click('Clear Device of Nina Paul');
  await click('Yes');
  await expect(learning.getByRole('button', { name: 'Clear Device of Nina Paul' })).toBeHidden();
  await beginPractice(examOnNew);
  await examOnNew.getByRole('button', { name: 'Add Answer, Q3' }).click();
  await examOnNew.getByLabel('Answer', { exact: true }).fill('From the new phone');
  await expect(examOnNew.getByRole('status').getByText('Saved')).toBeVisible();
  await oldPhone.page.context().setOffline(false);
  const answers = async () => (await answersOf(newPhone)).map(({ answer }) => answer);
  const { greenParts, mangoTree } = storedAnswers;
  await expect.poll(answers).toEqual([greenParts, mangoTree, 'From the new phone']);

  // "Reset" is offered only when the exam is open on no device, so the teacher frees the new phone too.
  await click('Refresh');
  await click('Clear Device of Nina Paul');
  await click('Yes');
  await click('Refresh');
  await click('Reset Nina Paul');
  // While the teacher is asked, the student removes an answer. So the teacher is asked again, with the new number.
  // The `key` of a question is that of the student's answer sheet.
  const [firstQuestion] = await answersOf(newPhone);
  const removal = {
    question: firstQuestion!.id,
    sheet: firstQuestion!.key,
    answer: '',
    files: '',
    review: false,
    givenAt: Date.now(),
  };
  await newPhone.service(sittingService).saveAnswer(removal);
  await learning
    .getByRole('dialog', { name: /answered: 3\/3/ })
    .getByRole('button', { name: 'Yes' })
    .click();
  const question = learning.getByRole('dialog', { name: /loses what was answered: 2\/3/ });
  await question.waitFor();
  await ravi.screenshot('reset');
  // The practice ends while the teacher is still asked, so nothing is deleted.
  await fetch(`${server.url}/clock?now=${new Date(Date.now() + 90 * dayLength).toISOString()}`, { method: 'POST' });
  await question.getByRole('button', { name: 'Yes' }).click();
  await expect(ravi.page.getByText('This exam is over: what was answered stays.')).toBeVisible();
  await click('Back');
  await openAnswers();
  await learning.getByRole('button', { name: 'Check Nina Paul' }).waitFor();
  await expect(learning.getByRole('button', { name: 'Reset Nina Paul' })).toBeHidden();
});

test('a list of exams that stayed open overnight no longer shows those of the day before', async ({ phone }) => {
  const nina = await phone(people.nina);
  await nina.page.clock.install();
  const exams = await openExams(nina);
  const examOfToday = exams.getByRole('button', { name: 'Start, Unit Test 2 - Science' });
  await expect(examOfToday).toBeVisible();
  await nina.setClocks(Date.now() + dayLength);
  await nina.lookAgainAt('/lms/');
  await expect(examOfToday).toHaveCount(0);
  await expect(exams.getByRole('button', { name: startPractice })).toBeVisible();
});

test('students find the exams and results that were published while they looked at something else', async ({
  phone,
}) => {
  const nina = await phone(people.nina);
  const asha = await phone(people.asha);
  const exam = await practiceKey(nina);
  const publish = (published: boolean) => asha.service(examService).publishExam({ published, exam });
  await publish(false);
  const home = await nina.go('Learn');
  const counter = home.getByRole('button', { name: /^Assessment/ });
  await expect(counter).toContainText('1 Active');
  // The exam is published while she reads in a subject. Back on the home, she finds it counted.
  await home.getByRole('button', { name: /^Science/ }).click();
  await home.getByRole('list', { name: 'Chapters' }).waitFor();
  await publish(true);
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(counter).toContainText('2 Active');

  const learning = await openExams(nina);
  const result = learning.getByRole('button', { name: 'View Result, Plants, practice - Science' });
  await result.click();
  await nina.page.getByText('Result not Published').waitFor();
  await nina.go('Share');
  await asha.service(examService).publishResults({ published: true, exam });
  await nina.go('Learn');
  // The list shows this line only for exams with published results.
  await expect(learning.getByText('Attempted : 0')).toBeVisible();
  await result.click();
  await expect(learning.getByRole('heading', { name: 'Plants, practice - Science' })).toBeVisible();
  // The list, which is still there for a moment, has the same heading and a "Back" too.
  await expect(learning.getByText('Where in the leaf is food made?')).toBeVisible();
  // Whoever opens a result also has the list read again.
  await clickOnTop(learning, 'Back');
  await asha.service(examService).publishResults({ published: false, exam: await practiceKey(nina) });
  await result.click();
  await expect(learning.getByText('Attempted : 0')).toBeHidden();
});

test('a month without past exams tells students that other months have some', async ({ phone }) => {
  const nina = await phone(people.nina);
  const exams = await openExams(nina);
  await exams.getByRole('tab', { name: 'Inactive' }).click();
  const months = exams.getByLabel('Month');
  const monthsToChoose = await months
    .locator('option')
    .evaluateAll(options => options.map(option => (option as HTMLOptionElement).value));
  // The demo has a single exam that is over. It took place six days ago, and may have ended after midnight.
  const monthsOfExam = [dayFrom(-6), dayFrom(-5)].map(day => `${day.slice(0, 7)}-01`);
  await months.selectOption(monthsToChoose.find(month => month && !monthsOfExam.includes(month))!);
  await expect(exams.getByText('No exams in this month, 1 in others')).toBeVisible();
});

test("the list of an exam's questions stays open when the network comes and goes", async ({ phone }) => {
  const nina = await phone(people.nina);
  const exam = await openExams(nina);
  await beginPractice(exam);
  await exam.getByRole('button', { name: 'Add Answer, Q1' }).click();
  // Somebody who comes back to the list after "Next" finds it closed. Here "Next" was tapped before the list was opened,
  // so the list has to stay.
  await clickOnTop(exam, 'Next');
  await clickOnTop(exam, 'Back');
  await clickOnTop(exam, 'Navigator');
  const navigator = exam.getByRole('heading', { name: 'Navigator' });
  await expect(navigator).toBeVisible();
  const context = nina.page.context();
  await context.setOffline(true);
  await expect(exam.getByText('Offline')).toBeVisible();
  await context.setOffline(false);
  await expect(exam.getByText('Offline')).toBeHidden();
  await expect(navigator).toBeVisible();
});
