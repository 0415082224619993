import { testService } from '../contract/services/tests.ts';
import { callsOf, dayFrom, expect, people, test } from './fixture.ts';

test('a teacher writes a quiz and an answer sheet, schedules them for a batch and sees who did best', async ({
  phone,
}) => {
  const ravi = await phone(people.raviAtSummit);
  const learning = await ravi.go('Learn');
  const click = (name: string | RegExp) => learning.getByRole('button', { name, exact: true }).first().click();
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
  await expect(learning.getByText('3 of 3')).toBeVisible();
  await click('Quick');
  await click('1');
  await expect(learning.getByLabel('Question', { exact: true })).toHaveValue('What falls?');
  await click('Delete');
  await click('Yes');
  await expect(learning.getByText('2 of 2')).toBeVisible();
  await click('Back');

  await write('Clouds', async () => {
    await learning.getByRole('radio', { name: 'OMR' }).click();
    await learning.getByLabel('No of questions').fill('3');
  });
  const mark = (row: number, option: number) =>
    learning
      .getByRole('radiogroup', { name: `Question ${row}` })
      .getByRole('radio', { name: String(option) })
      .click();
  await mark(1, 2);
  await mark(3, 1);
  await click('Delete question 2');
  await click('Yes');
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

  await click(/Motion, quick quiz/);
  // The best student has five marks. A student who hasn't taken the quiz has a "-".
  const rows = learning.getByRole('row');
  await expect(rows.nth(1)).toContainText('5');
  await expect(rows.last()).toContainText('-');
});

test('two phones change the same title and option, and the second one can take over the newer text', async ({
  phone,
}) => {
  const phones = [await phone(people.raviAtSummit), await phone(people.raviAtSummit)] as const;
  const open = async (person: (typeof phones)[0]) => {
    const page = await person.go('Learn');
    await page.getByRole('button', { name: /^Physics/ }).click();
    await page.getByRole('tab', { name: 'Assessment', exact: true }).click();
    return page;
  };
  const one = await open(phones[0]);
  const other = await open(phones[1]);
  const list = one.getByRole('list', { name: 'Assessments' });
  const title = (await list.locator('b').first().innerText()).trim();
  for (const page of [one, other]) {
    await page.getByRole('button', { name: `Options, ${title}` }).click();
    await page.getByRole('button', { name: 'Edit' }).click();
  }
  const rename = async (page: typeof one, to: string) => {
    await page.getByLabel('Title').fill(to);
    await page.getByRole('button', { name: 'Save' }).click();
  };
  await rename(one, 'Named here');
  await expect(list).toContainText('Named here');
  await rename(other, 'Named there');
  await expect(other.getByText('Named here').last()).toBeVisible();
  await other.getByRole('button', { name: 'Take this' }).click();
  await other.getByRole('button', { name: 'Save' }).click();

  for (const page of [one, other]) {
    await page.getByRole('button', { name: /^Named here/ }).click();
    await page.getByRole('button', { name: 'Quick' }).click();
    await page.getByRole('button', { name: /^1/ }).click();
  }
  const option = { name: 'Option 1', exact: true };
  const write = async (page: typeof one, text: string) => {
    await page.getByRole('textbox', option).fill(text);
    await page.getByRole('button', { name: 'Save' }).click();
  };
  await write(one, 'Mine');
  await expect(one.getByText('Saved', { exact: true })).toBeVisible();
  await write(other, 'Yours');
  await expect(other.getByText(/^Mine \/ /)).toBeVisible();
  await phones[1].screenshot('newer-options');
  await other.getByRole('button', { name: 'Take this' }).click();
  await expect(other.getByRole('textbox', option)).toHaveValue('Mine');
});

test("a chapter's test and its questions are saved once, even if replies are lost", async ({ phone }) => {
  const phones = [await phone(people.raviAtSummit), await phone(people.raviAtSummit)] as const;
  const [ravi, other] = phones;
  const pageOf = (person: (typeof phones)[0]) => person.module('Learn');
  const desk = pageOf(ravi);
  const tap = (name: string | RegExp, page = desk) => page.getByRole('button', { name }).last().click();
  async function open(person = ravi) {
    await person.go('Learn');
    await tap(/^Physics/, pageOf(person));
    await tap(/^Ch .*Motion/, pageOf(person));
    await pageOf(person).getByRole('tab', { name: 'Assignment' }).click();
  }
  await open();
  const write = async (title: string, fillOtherFields = async () => {}) => {
    await tap('Add Assignment');
    await desk.getByLabel('Title').fill(title);
    await desk.getByLabel('No of Options').selectOption('2');
    await desk.getByLabel('Description').fill('What falls');
    await fillOtherFields();
    await tap('Save');
    await expect(desk.getByRole('heading', { name: title })).toBeVisible();
  };

  await write('Marks', async () => {
    await desk.getByRole('radio', { name: 'OMR' }).click();
    await desk.getByLabel('No of questions').fill('2');
  });
  const rows = desk.getByRole('radiogroup');
  const option = (name: string) => rows.first().getByRole('radio', { name });
  await ravi.saveAndLoseReply(callsOf(testService, 'addRows'), () => tap('Add New'));
  await expect(rows).toHaveCount(3);
  await tap('Add New');
  await expect(rows).toHaveCount(4);
  await option('1').click();
  await ravi.saveAndLoseReply(callsOf(testService, 'saveKey'), () => tap('Save'));
  await expect(desk.getByText('3 of 4 without an answer')).toBeVisible();
  await option('2').click();
  // Leaving the screen saves the marked option.
  await tap('Back');
  await tap(/^Marks/);
  await expect(rows).toHaveCount(4);
  await expect(option('2')).toBeChecked();
  await tap('Back');

  await write('Words');
  const question = desk.getByLabel('Question', { exact: true });
  for (const text of ['What falls?', 'What rises?']) {
    await question.fill(text);
    await desk.getByLabel('Option 1', { exact: true }).fill('A stone');
    await desk.getByLabel('Option 2', { exact: true }).fill('Steam');
    await tap('Correct, option 2');
    await tap('Save');
    await expect(question).toHaveValue('');
  }
  const openFirst = async () => {
    await tap('Quick');
    await tap(/^1/);
  };
  await openFirst();
  await question.fill('What fals?');
  // The reply to the save is lost, and the questions can't be loaded after it either.
  await ravi.page.route(callsOf(testService, 'questions'), route => route.abort(), { times: 1 });
  await ravi.saveAndLoseReply(callsOf(testService, 'changeQuestion'), () => tap('Save'));
  await question.fill('What falls?');
  await tap('Save');
  await expect(desk.getByText('Saved', { exact: true })).toBeVisible();
  await tap('Back');
  await tap(/^Words/);
  await openFirst();
  await expect(question).toHaveValue('What falls?');
  await tap('Delete');
  await ravi.saveAndLoseReply(callsOf(testService, 'deleteQuestion'), () => tap('Yes'));
  await expect(desk.getByText('2 of 2')).toBeVisible();
  await expect(question).toHaveValue('');
  await tap('Back');

  // A colleague changes the same test meanwhile.
  await open(other);
  for (const [person, title] of [
    [ravi, 'Words here'],
    [other, 'Words there'],
  ] as const) {
    const page = pageOf(person);
    await tap('Options, Words', page);
    await tap('Edit', page);
    await page.getByLabel('Title').fill(title);
    await page.getByLabel('Minutes').selectOption('30 min');
  }
  await tap('Save');
  await expect(desk.getByRole('button', { name: /^Words here/ })).toContainText('30 min');
  await tap('Save', pageOf(other));
  await expect(pageOf(other).locator('.newer')).toHaveText(/Words here/);
  await tap('Save', pageOf(other));
  await expect(pageOf(other).getByRole('button', { name: /^Words there/ })).toContainText('30 min');
});
