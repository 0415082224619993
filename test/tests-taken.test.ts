import { learningCodes } from '../contract/codes.ts';
import { courseService } from '../contract/services/courses.ts';
import { testOf, testService } from '../contract/services/tests.ts';
import { callsOf, expect, Person, people, test } from './fixture.ts';

/** Opens the list of a student's tests in a subject, and returns what a student does there. */
async function openTests(person: Person, subject: string) {
  const learning = await person.go('Learn');
  await learning.getByRole('button', { name: subject }).click();
  await learning.getByRole('tab', { name: 'Assesment' }).click();
  const tap = (name: string | RegExp) =>
    learning
      .getByRole('button', { name, exact: typeof name === 'string' })
      .last()
      .click();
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
  phone,
  server,
}) => {
  const lena = await phone(people.lena);
  const quiz = await openTests(lena, 'Physics');
  await lena.screenshot('list');
  await quiz.tap(/^Laws of motion/);
  await lena.screenshot('description');
  await quiz.tap('Start');
  await quiz.choose('It stays as it is');
  await expect(quiz.learning.getByRole('status').getByText('Saved')).toBeVisible();
  await lena.screenshot('question');

  await server.stop();
  await quiz.tap('Next');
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
  await expect(reopened.learning.getByText('3/5')).toBeVisible();
  await expect(reopened.learning.getByText('Kept on this phone')).toBeVisible();
  await reopened.tap('Next');
  await expect(reopened.learning.getByRole('radio', { name: '5 m/s²' })).toBeChecked();
  await lenaAgain.screenshot('offline');
  await server.start();
  await expect(reopened.learning.getByRole('status').getByText('Saved')).toBeVisible();

  const saanvi = await phone(people.saanvi);
  const other = await openTests(saanvi, 'Physics');
  await other.tap(/^Laws of motion/);
  await other.tap('Start');
  await other.choose('It moves left');
  await other.submit();
  await expect(other.learning.getByRole('radio', { name: /It stays as it is.*Correct/ })).toBeVisible();
  await saanvi.screenshot('review');

  await reopened.submit();
  await reopened.tap('Back');
  await reopened.tap('Result, Laws of motion');
  // Each row has a number, the name, the rank and the marks. The first row has the headings.
  const rows = reopened.learning.getByRole('row');
  await expect(rows.nth(1)).toHaveText(/1\s*Lena Voss\s*1\s*3/);
  await expect(rows.nth(2)).toHaveText(/2\s*Saanvi Kapoor\s*2\s*0/);
  await lenaAgain.screenshot('results');
});

test('a student with two phones keeps the later choice, and both know when the quiz was submitted', async ({
  person,
}) => {
  const old = await person();
  const other = await person();
  const quizzes = [];
  for (const phone of [old, other]) {
    await phone.signIn(people.arjun.number);
    await phone.open(people.arjun.account);
    const quiz = await openTests(phone, 'Physics');
    await quiz.tap(/^Laws of motion/);
    if (phone === old) await quiz.tap('Start');
    await quiz.learning.getByRole('timer').waitFor();
    quizzes.push({ ...quiz, saved: quiz.learning.getByRole('status').getByText('Saved') });
  }
  const [first, second] = quizzes as [(typeof quizzes)[0], (typeof quizzes)[0]];
  await first.choose('It moves left');
  await expect(first.saved).toBeVisible();
  // A phone knows the server's time only to the second, so the second choice has to be made clearly later.
  await old.page.waitForTimeout(1500);
  await second.choose('It stays as it is');
  await expect(second.saved).toBeVisible();
  await first.submit();
  await expect(first.learning.getByRole('radio', { name: /It stays as it is.*Your Answer/ })).toBeChecked();

  await second.tap('Next');
  await second.choose('20 m/s²');
  await expect(second.learning.getByRole('button', { name: 'Submit' })).toHaveCount(0);
  await expect(second.learning.getByRole('radio', { checked: true })).toHaveCount(0);
  await expect(second.learning.getByRole('radio', { name: /^3. 5 m.*Correct/ })).toBeVisible();
});

test("an answer sheet ends by the server's clock, and the last marked option counts", async ({ phone, server }) => {
  const lena = await phone(people.lena);
  const courses = lena.service(courseService);
  const { subjects } = await courses.studiedSubjects();
  const subject = subjects.find(({ name }) => name === 'Mathematics')!.key;
  const given = async () =>
    (await courses.studiedChapters({ subject, section: '', class: '' })).tests.find(
      ({ title }) => title === 'Functions, paper 2',
    )!;
  const { ends, key: test } = await given();
  const endsIn = (seconds: number) => {
    const time = Date.parse(`${ends!.replace(' ', 'T')}+05:30`) - seconds * 1000;
    return fetch(`${server.url}/clock?now=${new Date(time).toISOString()}`, { method: 'POST' });
  };

  const sheet = await openTests(lena, 'Mathematics');
  await sheet.tap(/^Functions, paper 2/);
  await endsIn(600);
  await sheet.tap('Start');
  const option = (question: number, name: string) =>
    sheet.learning.getByRole('radiogroup', { name: `Question ${question}`, exact: true }).getByRole('radio', { name });
  await option(1, '2').click();
  await sheet.tap('Save');
  await lena.screenshot('sheet');
  // The phone notices the new time with the reply to the next choice that it saves.
  await endsIn(10);
  for (let turn = 1; await sheet.learning.getByRole('timer').isVisible(); turn++) {
    await option(2, String((turn % 4) + 1))
      .click({ timeout: 300 })
      .catch(() => {});
  }
  await expect(sheet.learning.getByText('2/10')).toBeVisible();
  await lena.screenshot('sheet-over');
  const last = await sheet.learning.getByRole('radio', { checked: true }).last().innerText();
  await expect.poll(async () => Object.values((await given()).choices!).map(String)).toEqual(['2', last]);
  const { questions, key: sheetKey } = await lena
    .service(testService)
    .start({ test, first: false, kind: testOf.subject });
  const lateChoice = { sheet: sheetKey, question: questions[2]!.key, option: 1, submits: true };
  await endsIn(-60);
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
    const tap = (name: string | RegExp) => learning.getByRole('button', { name }).last().click();
    await tap(/^Physics/);
    await tap(/^Ch .*Motion/);
    return { learning, tap, tab: learning.getByRole('tab', { name: 'Assignment' }) };
  };
  const lena = await phone(people.lena);
  const chapterWithoutTests = await openChapter(lena);
  await chapterWithoutTests.learning.getByRole('tab', { name: 'Q&A' }).waitFor();
  await expect(chapterWithoutTests.tab).toBeHidden();

  const ravi = await phone(people.raviAtSummit);
  const { learning: desk, tap, tab } = await openChapter(ravi);
  await tab.click();
  await tap('Add Assignment');
  await desk.getByLabel('Title').fill('Falling');
  await desk.getByLabel('Minutes').selectOption('30 min');
  await desk.getByLabel('No of Options').selectOption('2');
  await desk.getByLabel('Description').fill('What falls, and how fast.');
  await tap('Save');
  await desk.getByLabel('Question', { exact: true }).fill('What falls faster in a void?');
  await desk.getByLabel('Option 1', { exact: true }).fill('A stone');
  await desk.getByLabel('Option 2', { exact: true }).fill('Neither');
  await tap('Correct, option 2');
  await tap('Save');
  await expect(desk.getByText('2 of 2')).toBeVisible();
  await tap('Back');
  await tap('Options, Falling');
  await tap('Give to a batch');
  await tap(/Morning/);
  await expect(desk.getByRole('list', { name: 'Published Assignments' })).toContainText('Morning');
  await ravi.screenshot('chapter-tests');

  await lena.page.reload();
  await lena.open('Lena Voss');
  const first = await openChapter(lena);
  await first.tab.click();
  await lena.screenshot('chapter-tests-given');
  await first.tap(/^Falling/);
  await first.tap('Start');
  await expect(first.learning.getByRole('timer')).toHaveText(/^0 hr \d min \d+ sec$/);
  await first.learning.getByRole('radio', { name: 'Neither' }).click();
  await expect(first.learning.getByRole('status').getByText('Saved')).toBeVisible();
  await fetch(`${server.url}/clock?now=${encodeURIComponent(new Date(Date.now() + 26 * 3_600_000).toISOString())}`, {
    method: 'POST',
  });
  await lena.page.reload();
  await lena.open('Lena Voss');
  const later = await openChapter(lena);
  await later.tab.click();
  await later.tap(/^Falling/);
  await expect(later.learning.getByRole('radio', { name: 'Neither' })).toBeChecked();
  await expect(later.learning.getByRole('timer')).toHaveText(/^26 hr \d+ min \d+ sec$/);
  await later.tap('Submit');
  await lena.saveAndLoseReply(callsOf(testService, 'saveChoices'), () => later.tap('Yes'));
  await expect(later.learning.getByText(/^1\/1 in 26 hr \d+ min \d+ sec$/)).toBeVisible();
  await expect(later.learning.getByText('Your Answer')).toBeVisible();
});
