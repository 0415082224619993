/**
 * Stories of teachers who write and schedule tests at a coaching institute. `tests-taken.test.ts` has those of the
 * students.
 */
import type { FrameLocator } from '@playwright/test';
import { testService } from '../contract/services/tests.ts';
import { callsOf, clickOnTop, dayFrom, expect, type Person, people, test } from './fixture.ts';

test('a teacher writes a quiz and an answer sheet, schedules them for a batch and sees who did best', async ({
  phone,
}) => {
  const ravi = await phone(people.raviAtSummit);
  const learning = await ravi.go('Learn');
  const click = (name: string | RegExp) => clickOnTop(learning, name);
  const tab = (name: string) => learning.getByRole('tab', { name, exact: true }).click();
  const choose = (name: string, label: string) => learning.getByRole('combobox', { name }).selectOption(label);
  const write = async (title: string, fillOtherFields = async () => {}) => {
    await click('Add Assessment');
    await learning.getByLabel('Title').fill(title);
    await choose('Reveal Answers', 'Manual');
    await choose('No of Options', '3');
    await fillOtherFields();
    await learning.getByLabel('Description').fill('For the monsoon');
    await click('Save');
    await expect(learning.getByRole('heading', { name: title })).toBeVisible();
  };

  await click(/^Physics/);
  await tab('Assessment');
  await write('Rain');
  for (const [text, correct] of [
    ['What falls?', 2],
    ['What rises?', 3],
  ] as const) {
    await learning.getByLabel('Question', { exact: true }).fill(text);
    for (const [index, option] of ['Hail', 'Rain', 'Steam'].entries())
      await learning.getByLabel(`Option ${index + 1}`, { exact: true }).fill(option);
    if (text === 'What rises?') {
      // Without a right answer the question is not saved: it stays on the screen.
      await click('Save');
      await expect(learning.getByText('2 of 2')).toBeVisible();
    }
    await click(`Correct, option ${correct}`);
    await click('Save');
    await expect(learning.getByLabel('Question', { exact: true })).toHaveValue('');
  }
  // Two questions are saved, and the empty form for a new one counts as the third.
  await expect(learning.getByText('3 of 3')).toBeVisible();
  // "Quick" opens the numbers of all questions.
  await click('Quick');
  await click('1');
  await expect(learning.getByLabel('Question', { exact: true })).toHaveValue('What falls?');
  await click('Delete');
  await click('Yes');
  await expect(learning.getByText('2 of 2')).toBeVisible();
  await click('Back');

  // An answer sheet ("OMR") has no texts, only a row of options for each question of a printed paper.
  await write('Clouds', async () => {
    await learning.getByRole('radio', { name: 'OMR' }).click();
    await learning.getByLabel('No of questions').fill('3');
  });
  const mark = (question: number, option: number) =>
    learning
      .getByRole('radiogroup', { name: `Question ${question}` })
      .getByRole('radio', { name: String(option) })
      .click();
  await mark(1, 2);
  await mark(3, 1);
  await click('Delete question 2');
  await click('Yes');
  // The old question 3 is now question 2, so the new one is question 3.
  await click('Add New');
  await expect(learning.getByRole('radiogroup')).toHaveCount(3);
  await mark(3, 3);
  // Leaving the screen saves the marked options.
  await click('Back');
  await click('Clouds OMR');
  await expect(learning.getByRole('radio', { checked: true })).toHaveCount(3);
  await click('Back');
  await click('Back');

  await tab('Batch');
  await click(/Morning/);
  await click('Physics');
  await tab('Assessment');
  const tomorrow = dayFrom(1);
  for (const title of ['Rain', 'Clouds']) {
    await click(`Add ${title}`);
    await learning.getByLabel('Date').fill(tomorrow);
    await learning.getByLabel('Start Time').fill('10:00');
    // The end is before the start, so the form stays open.
    await learning.getByLabel('End Time').fill('09:00');
    await click('Save');
    await learning.getByLabel('End Time').fill('11:00');
    // The reply is lost. After "Back", the list shows that the test was scheduled.
    await ravi.saveAndLoseReply(callsOf(testService, 'schedule'), () => click('Save'));
    await click('Back');
    await expect(
      learning.getByRole('list', { name: 'Active Assessments' }).getByText(title, { exact: true }),
    ).toBeVisible();
  }
  await click('Options, Rain');
  await click('Edit Answers');
  // Once a quiz is scheduled, only its right answers can be changed.
  await expect(learning.getByLabel('Question', { exact: true })).not.toBeEditable();
  await click('Correct, option 1');
  // Leaving the screen saves the changed right answer.
  await click('Back');
  await click('Options, Rain');
  await click('Edit Answers');
  await expect(learning.getByRole('button', { name: 'Correct, option 1' })).toHaveAttribute('aria-pressed', 'true');
  await expect(learning.getByText('Not saved yet')).toBeHidden();
  await click('Back');
  await click('Options, Rain');
  await click('Delete');
  await ravi.saveAndLoseReply(callsOf(testService, 'unschedule'), () => click('Yes'));
  await expect(learning.getByRole('button', { name: 'Add Rain' })).toBeVisible();

  await click(/^Motion, quick quiz/);
  // The best student has five marks. A student who hasn't taken the quiz has a "-".
  const rows = learning.getByRole('row');
  await expect(rows.nth(1)).toContainText('5');
  await expect(rows.last()).toContainText('-');
});

test('two phones change the same title and option, and the second one can take over the newer text', async ({
  phone,
}) => {
  const openAssessments = async (person: Person) => {
    const page = await person.go('Learn');
    await page.getByRole('button', { name: /^Physics/ }).click();
    await page.getByRole('tab', { name: 'Assessment', exact: true }).click();
    return page;
  };
  const firstPhone = await phone(people.raviAtSummit);
  const secondPhone = await phone(people.raviAtSummit);
  const firstPage = await openAssessments(firstPhone);
  const secondPage = await openAssessments(secondPhone);
  const assessments = firstPage.getByRole('list', { name: 'Assessments' });
  const title = (await assessments.locator('b').first().innerText()).trim();
  for (const page of [firstPage, secondPage]) {
    await page.getByRole('button', { name: `Options, ${title}` }).click();
    await page.getByRole('button', { name: 'Edit' }).click();
  }
  const rename = async (page: FrameLocator, newTitle: string) => {
    await page.getByLabel('Title').fill(newTitle);
    await page.getByRole('button', { name: 'Save' }).click();
  };
  await rename(firstPage, 'Named here');
  await expect(assessments).toContainText('Named here');
  // The second phone still has the old title in its form. So it doesn't overwrite the new title, but shows it.
  await rename(secondPage, 'Named there');
  await expect(secondPage.getByText('Named here').last()).toBeVisible();
  await secondPage.getByRole('button', { name: 'Take this' }).click();
  await secondPage.getByRole('button', { name: 'Save' }).click();

  // Both phones open the first question of the test.
  for (const page of [firstPage, secondPage]) {
    await page.getByRole('button', { name: /^Named here/ }).click();
    await page.getByRole('button', { name: 'Quick' }).click();
    await page.getByRole('button', { name: /^1/ }).click();
  }
  const firstOption = (page: FrameLocator) => page.getByRole('textbox', { name: 'Option 1', exact: true });
  const changeOption = async (page: FrameLocator, text: string) => {
    await firstOption(page).fill(text);
    await page.getByRole('button', { name: 'Save' }).click();
  };
  await changeOption(firstPage, 'Mine');
  await expect(firstPage.getByText('Saved', { exact: true })).toBeVisible();
  await changeOption(secondPage, 'Yours');
  // The newer options are shown in one line, with " / " between them.
  await expect(secondPage.getByText(/^Mine \/ /)).toBeVisible();
  await secondPhone.screenshot('newer-options');
  await secondPage.getByRole('button', { name: 'Take this' }).click();
  await expect(firstOption(secondPage)).toHaveValue('Mine');
});

test("a chapter's test and its questions are saved once, even if replies are lost", async ({ phone }) => {
  const ravi = await phone(people.raviAtSummit);
  const secondPhone = await phone(people.raviAtSummit);
  const learning = ravi.module('Learn');
  const tap = (name: string | RegExp, page = learning) => clickOnTop(page, name);
  /** Opens the list of the chapter's tests, and returns the page that has it. */
  async function openChapterTests(person: Person) {
    const page = await person.go('Learn');
    await tap(/^Physics/, page);
    await tap(/^Ch .*Laws of Motion/, page);
    await page.getByRole('tab', { name: 'Assignment' }).click();
    return page;
  }
  await openChapterTests(ravi);
  const write = async (title: string, fillOtherFields = async () => {}) => {
    await tap('Add Assignment');
    await learning.getByLabel('Title').fill(title);
    await learning.getByLabel('No of Options').selectOption('2');
    await learning.getByLabel('Description').fill('What falls');
    await fillOtherFields();
    await tap('Save');
    await expect(learning.getByRole('heading', { name: title })).toBeVisible();
  };

  await write('Marks', async () => {
    await learning.getByRole('radio', { name: 'OMR' }).click();
    await learning.getByLabel('No of questions').fill('2');
  });
  const rows = learning.getByRole('radiogroup');
  const optionOfFirstRow = (name: string) => rows.first().getByRole('radio', { name });
  // The answer sheet has two rows. Each tap on "Add New" adds exactly one, although the first reply is lost.
  await ravi.saveAndLoseReply(callsOf(testService, 'addRow'), () => tap('Add New'));
  await expect(rows).toHaveCount(3);
  await tap('Add New');
  await expect(rows).toHaveCount(4);
  await optionOfFirstRow('1').click();
  await ravi.saveAndLoseReply(callsOf(testService, 'saveKey'), () => tap('Save'));
  await expect(learning.getByText('3 of 4 without an answer')).toBeVisible();
  await optionOfFirstRow('2').click();
  // Leaving the screen saves the marked option.
  await tap('Back');
  await tap(/^Marks/);
  await expect(rows).toHaveCount(4);
  await expect(optionOfFirstRow('2')).toBeChecked();
  await tap('Back');

  await write('Words');
  const question = learning.getByLabel('Question', { exact: true });
  for (const text of ['What falls?', 'What rises?']) {
    await question.fill(text);
    await learning.getByLabel('Option 1', { exact: true }).fill('A stone');
    await learning.getByLabel('Option 2', { exact: true }).fill('Steam');
    await tap('Correct, option 2');
    await ravi.saveAndLoseReply(callsOf(testService, 'addQuestion'), () => tap('Save'));
    // The question is saved, but still in the form. The second save must not list it twice.
    await tap('Save');
    await expect(question).toHaveValue('');
  }
  // There are two questions, and the empty form for a new one counts as the third.
  await expect(learning.getByText('3 of 3')).toBeVisible();
  const openFirstQuestion = async () => {
    await tap('Quick');
    await tap(/^1/);
  };
  await openFirstQuestion();
  await question.fill('What fals?');
  // The reply to the save is lost, and the questions can't be loaded after it either.
  await ravi.page.route(callsOf(testService, 'questions'), route => route.abort(), { times: 1 });
  await ravi.saveAndLoseReply(callsOf(testService, 'changeQuestion'), () => tap('Save'));
  // The server has stored "What fals?", but the phone doesn't know that. Before the next save it loads the questions, and
  // must not think that a colleague has written this text.
  await question.fill('What falls?');
  await tap('Save');
  await expect(learning.getByText('Saved', { exact: true })).toBeVisible();
  await tap('Back');
  await tap(/^Words/);
  await openFirstQuestion();
  await expect(question).toHaveValue('What falls?');
  await tap('Delete');
  await ravi.saveAndLoseReply(callsOf(testService, 'deleteQuestion'), () => tap('Yes'));
  // One question is left, and the empty form for a new one counts as the second.
  await expect(learning.getByText('2 of 2')).toBeVisible();
  await expect(question).toHaveValue('');
  await tap('Back');

  // Ravi changes the same test on two phones at once.
  const secondPage = await openChapterTests(secondPhone);
  for (const [page, title] of [
    [learning, 'Words here'],
    [secondPage, 'Words there'],
  ] as const) {
    await tap('Options, Words', page);
    await tap('Edit', page);
    await page.getByLabel('Title').fill(title);
    await page.getByLabel('Minutes').selectOption('30 min');
  }
  await tap('Save');
  await expect(learning.getByRole('button', { name: /^Words here/ })).toContainText('30 min');
  await tap('Save', secondPage);
  // The second phone shows the newer title. "Save" then overwrites it.
  await expect(secondPage.locator('.newer')).toHaveText(/Words here/);
  await tap('Save', secondPage);
  await expect(secondPage.getByRole('button', { name: /^Words there/ })).toContainText('30 min');
});
