/**
 * Stories of students who take tests at a coaching institute: quizzes, answer sheets and the tests of a chapter.
 * `tests-written.test.ts` has those of the teachers.
 */
import { learningCodes } from '../contract/codes.ts';
import { courseService } from '../contract/services/courses.ts';
import { testBelongsTo, testService } from '../contract/services/tests.ts';
import { callsOf, clickOnTop, expect, Person, people, test } from './fixture.ts';

/** Opens the list of a student's tests in a subject, and returns what a student does there. */
async function openTests(person: Person, subject: string) {
  const learning = await person.go('Learn');
  await learning.getByRole('button', { name: subject }).click();
  await learning.getByRole('tab', { name: 'Assesment' }).click();
  const tap = (name: string | RegExp) => clickOnTop(learning, name);
  return {
    learning,
    tap,
    choose: (name: string) => learning.getByRole('radio', { name }).click(),
    async submit() {
      await tap('Submit');
      await tap('Yes');
      await expect(learning.getByRole('button', { name: 'Submit' })).toHaveCount(0);
    },
  };
}

test('a student loses the network and closes the app during a quiz, and every choice still counts', async ({
  person,
  phone,
  server,
}) => {
  const lena = await person();
  // The clock of her phone is a year ahead.
  await lena.page.context().addInitScript(() => {
    const now = Date.now;
    Date.now = () => now() + 365 * 24 * 3_600_000;
  });
  await lena.signIn(people.lena.number);
  await lena.open(people.lena.account);
  const quiz = await openTests(lena, 'Physics');
  await expect(quiz.learning.getByRole('button', { name: /^Laws of motion/ })).not.toContainText('Over');
  await lena.screenshot('list');
  await quiz.tap(/^Laws of motion/);
  await lena.screenshot('description');
  await quiz.tap('Start');
  await quiz.choose('It stays as it is');
  await expect(quiz.learning.getByRole('status').getByText('Saved')).toBeVisible();
  await lena.screenshot('question');

  await server.stop();
  await quiz.tap('Next');
  // She changes her choice for the second question at once.
  await quiz.choose('0.2 m/s²');
  await quiz.choose('5 m/s²');
  await quiz.tap('Questions');
  await lena.screenshot('navigator');
  await quiz.tap('5, not answered');
  await quiz.choose('Newton');
  const context = lena.page.context();
  await lena.page.close();

  const lenaAgain = new Person(await context.newPage(), server);
  await lenaAgain.page.goto(server.url);
  await lenaAgain.open('Lena Voss');
  const reopened = await openTests(lenaAgain, 'Physics');
  await reopened.tap(/^Laws of motion/);
  // She has answered three of the five questions.
  await expect(reopened.learning.getByText('3/5')).toBeVisible();
  await expect(reopened.learning.getByText('Kept on this phone')).toBeVisible();
  await reopened.tap('Next');
  await expect(reopened.learning.getByRole('radio', { name: '5 m/s²' })).toBeChecked();
  await lenaAgain.screenshot('offline');
  await server.start();
  await expect(reopened.learning.getByRole('status').getByText('Saved')).toBeVisible();

  const saanvi = await phone(people.saanvi);
  const quizOfSaanvi = await openTests(saanvi, 'Physics');
  await quizOfSaanvi.tap(/^Laws of motion/);
  await quizOfSaanvi.tap('Start');
  await quizOfSaanvi.choose('It moves left');
  await quizOfSaanvi.submit();
  await expect(quizOfSaanvi.learning.getByRole('radio', { name: /It stays as it is.*Correct/ })).toBeVisible();
  await saanvi.screenshot('review');

  await reopened.submit();
  await reopened.tap('Back');
  await reopened.tap('Result, Laws of motion');
  // Each row has a number, the name, the rank and the marks. The first row has the headings. Lena's three answers are
  // right, and Saanvi's only answer is wrong.
  const rows = reopened.learning.getByRole('row');
  await expect(rows.nth(1)).toHaveText(/1\s*Lena Voss\s*1\s*3/);
  await expect(rows.nth(2)).toHaveText(/2\s*Saanvi Kapoor\s*2\s*0/);
  await lenaAgain.screenshot('results');
});

test('a student with two phones keeps the later choice, and both know when the quiz was submitted', async ({
  phone,
}) => {
  const openQuiz = async (person: Person) => {
    const quiz = await openTests(person, 'Physics');
    await quiz.tap(/^Laws of motion/);
    return { ...quiz, saved: quiz.learning.getByRole('status').getByText('Saved') };
  };
  const firstPhone = await phone(people.arjun);
  const first = await openQuiz(firstPhone);
  await first.tap('Start');
  await first.learning.getByRole('timer').waitFor();
  // The quiz has started on the second phone too, so nobody taps "Start" there.
  const second = await openQuiz(await phone(people.arjun));
  await second.learning.getByRole('timer').waitFor();
  await first.choose('It moves left');
  await expect(first.saved).toBeVisible();
  // A phone knows the server's time only to the second, so the second choice has to be made clearly later.
  await firstPhone.page.waitForTimeout(1500);
  await second.choose('It stays as it is');
  await expect(second.saved).toBeVisible();
  await first.submit();
  await expect(first.learning.getByRole('radio', { name: /It stays as it is.*Your Answer/ })).toBeChecked();

  // The second phone learns from its next choice that the quiz was submitted. That choice doesn't count.
  await second.tap('Next');
  await second.choose('20 m/s²');
  await expect(second.learning.getByRole('button', { name: 'Submit' })).toHaveCount(0);
  await expect(second.learning.getByRole('radio', { checked: true })).toHaveCount(0);
  // This quiz shows its right answers once it is submitted.
  await expect(second.learning.getByRole('radio', { name: /^3\. 5 m\/s².*Correct/ })).toBeVisible();
});

test("an answer sheet ends by the server's clock, and the last marked option counts", async ({ phone, server }) => {
  const lena = await phone(people.lena);
  const courses = lena.service(courseService);
  const { subjects } = await courses.studiedSubjects();
  const subject = subjects.find(({ name }) => name === 'Mathematics')!.key;
  const readTest = async () =>
    (await courses.studiedChapters({ subject, section: '', class: '' })).tests.find(
      ({ title }) => title === 'Functions, paper 2',
    )!;
  const { ends, key: testKey } = await readTest();
  /** Sets the server's clock so that the test ends in so many seconds. */
  const letTestEndIn = (seconds: number) => {
    const time = Date.parse(`${ends!.replace(' ', 'T')}+05:30`) - seconds * 1000;
    return fetch(`${server.url}/clock?now=${new Date(time).toISOString()}`, { method: 'POST' });
  };

  const sheet = await openTests(lena, 'Mathematics');
  await sheet.tap(/^Functions, paper 2/);
  await letTestEndIn(600);
  await sheet.tap('Start');
  const option = (question: number, name: string) =>
    sheet.learning.getByRole('radiogroup', { name: `Question ${question}`, exact: true }).getByRole('radio', { name });
  await option(1, '2').click();
  await sheet.tap('Save');
  await lena.screenshot('sheet');
  // The phone notices the new time with the reply to the next choice that it saves. So Lena marks another option of
  // question 2 again and again, until the sheet closes. A tap fails if the sheet closes just then.
  await letTestEndIn(10);
  for (let turn = 1; await sheet.learning.getByRole('timer').isVisible(); turn++) {
    await option(2, String((turn % 4) + 1))
      .click({ timeout: 300 })
      .catch(() => {});
  }
  // She has answered two of the ten questions.
  await expect(sheet.learning.getByText('2/10')).toBeVisible();
  await lena.screenshot('sheet-over');
  const lastMarked = await sheet.learning.getByRole('radio', { checked: true }).last().innerText();
  // The server has option 2 for the first question, and for the second the option that was marked last.
  await expect.poll(async () => Object.values((await readTest()).choices!).map(String)).toEqual(['2', lastMarked]);

  // A choice that is made after the end is refused, even if it also submits the test. `start` returns the keys that a
  // choice is sent with.
  const { questions, key: sheetKey } = await lena
    .service(testService)
    .start({ test: testKey, first: false, belongsTo: testBelongsTo.subject });
  const lateChoice = { sheet: sheetKey, question: questions[2]!.key, option: 1, submits: true };
  await letTestEndIn(-60);
  await expect(lena.service(testService).saveChoice(lateChoice)).rejects.toMatchObject({
    code: learningCodes.examOver,
  });
});

test("a teacher writes a chapter's test; a student's time in it counts up, also over a reload, until it is submitted", async ({
  phone,
  server,
}) => {
  const openChapter = async (person: Person) => {
    const learning = await person.go('Learn');
    const tap = (name: string | RegExp) => clickOnTop(learning, name);
    await tap(/^Physics/);
    await tap(/^Ch .*Motion/);
    return { learning, tap, testsTab: learning.getByRole('tab', { name: 'Assignment' }) };
  };
  const lena = await phone(people.lena);
  const chapterWithoutTests = await openChapter(lena);
  await chapterWithoutTests.learning.getByRole('tab', { name: 'Q&A' }).waitFor();
  await expect(chapterWithoutTests.testsTab).toBeHidden();

  const ravi = await phone(people.raviAtSummit);
  const { learning, tap, testsTab } = await openChapter(ravi);
  await testsTab.click();
  await tap('Add Assignment');
  await learning.getByLabel('Title').fill('Falling');
  await learning.getByLabel('Minutes').selectOption('30 min');
  await learning.getByLabel('No of Options').selectOption('2');
  await learning.getByLabel('Description').fill('What falls, and how fast.');
  await tap('Save');
  await learning.getByLabel('Question', { exact: true }).fill('What falls faster in a void?');
  await learning.getByLabel('Option 1', { exact: true }).fill('A stone');
  await learning.getByLabel('Option 2', { exact: true }).fill('Neither');
  await tap('Correct, option 2');
  await tap('Save');
  // The question is saved, and an empty form for a second one is open.
  await expect(learning.getByText('2 of 2')).toBeVisible();
  await tap('Back');
  const setClock = (time: number) =>
    fetch(`${server.url}/clock?now=${new Date(time).toISOString()}`, { method: 'POST' });
  // Ravi's batch ends in 240 days. The batch of another course runs until day 270, but he can't choose it.
  await setClock(Date.now() + 255 * 24 * 3_600_000);
  await tap('Options, Falling');
  await tap('Give to a batch');
  await expect(ravi.page.getByText('No other batch is running.')).toBeVisible();
  await setClock(Date.now());
  await tap('Options, Falling');
  await tap('Give to a batch');
  await tap(/Morning/);
  await expect(learning.getByRole('list', { name: 'Published Assignments' })).toContainText('Morning');
  await ravi.screenshot('chapter-tests');

  await lena.page.reload();
  await lena.open('Lena Voss');
  const firstDay = await openChapter(lena);
  await firstDay.testsTab.click();
  await lena.screenshot('chapter-tests-given');
  await firstDay.tap(/^Falling/);
  await firstDay.tap('Start');
  await expect(firstDay.learning.getByRole('timer')).toHaveText(/^0 hr \d min \d+ sec$/);
  await firstDay.learning.getByRole('radio', { name: 'Neither' }).click();
  await expect(firstDay.learning.getByRole('status').getByText('Saved')).toBeVisible();
  // Lena goes on after 26 hours.
  await setClock(Date.now() + 26 * 3_600_000);
  await lena.page.reload();
  await lena.open('Lena Voss');
  const nextDay = await openChapter(lena);
  await nextDay.testsTab.click();
  await nextDay.tap(/^Falling/);
  await expect(nextDay.learning.getByRole('radio', { name: 'Neither' })).toBeChecked();
  await expect(nextDay.learning.getByRole('timer')).toHaveText(/^26 hr \d+ min \d+ sec$/);
  await nextDay.tap('Submit');
  await lena.saveAndLoseReply(callsOf(testService, 'saveChoices'), () => nextDay.tap('Yes'));
  await expect(nextDay.learning.getByText(/^1\/1 in 26 hr \d+ min \d+ sec$/)).toBeVisible();
  await expect(nextDay.learning.getByText('Your Answer')).toBeVisible();
});
