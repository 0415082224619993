import type { FrameLocator } from '@playwright/test';
import { dayLength } from '../contract/dates.ts';
import { allMonths, examService, sittingService } from '../contract/services/exams.ts';
import { callsOf, dayFrom, expect, type Person, people, test } from './fixture.ts';

/** Writes the practice "Rivers", up to a second question that is typed but not saved. */
async function writeExam(teacher: FrameLocator) {
  const click = (name: string | RegExp) => teacher.getByRole('button', { name, exact: true }).first().click();
  const choose = (name: string, label: string) =>
    teacher.getByRole('combobox', { name, exact: true }).selectOption(label);
  const back = () => click('Back');
  const today = dayFrom();
  await click('Add Assessment');
  await teacher.getByRole('radio', { name: 'Practice' }).click();
  await teacher.getByLabel('Assessment Title').fill('Rivers');
  await teacher.getByLabel('Start Date').fill(today);
  await teacher.getByLabel('Time').first().fill('00:00');
  await teacher.getByLabel('Time').last().fill('23:59');
  await click('Save');
  await choose('Class', '7');
  await choose('Subject', 'Science');
  await click('Add');
  await click('Advance, 7, Science');
  // This set has every second student of a section: Nina, but not Meera.
  await choose('Select by formula', 'Set 2B');
  await expect(teacher.getByRole('checkbox', { name: 'Nina Paul' })).toBeChecked();
  await expect(teacher.getByRole('checkbox', { name: 'Meera Das' })).not.toBeChecked();
  await back();
  await teacher.getByRole('dialog', { name: 'Leave without saving ?' }).getByRole('button', { name: 'No' }).click();
  await click('Save');
  await click('Yes');
  await back();
  await expect(teacher.getByText('3 Students')).toBeVisible();
  await click('Questions');
  await expect(teacher.getByText('This paper is empty')).toBeVisible();
  await back();
  // The form of the next exam starts with the same kind. After the save, the list shows the month of that exam.
  await click('Add Assessment');
  await expect(teacher.getByRole('radio', { name: 'Practice' })).toBeChecked();
  await teacher.getByLabel('Assessment Title').fill('Lakes');
  await teacher.getByLabel('Start Date').fill(dayFrom(300));
  await teacher.getByLabel('Time').first().fill('09:00');
  await teacher.getByLabel('Time').last().fill('10:00');
  await click('Save');
  await teacher.getByText('Nobody sits this exam yet').waitFor();
  await back();
  await expect(teacher.getByText('Lakes')).toBeVisible();
  await click('Previous month');
  await expect(teacher.getByText(/^No drafts in this month, \d in others$/)).toBeVisible();
  await teacher.getByRole('tab', { name: 'Published' }).click();
  await teacher.getByLabel('Month', { exact: true }).selectOption({ index: 0 });
  await expect(teacher.getByText(/^None published in this month, \d in others$/)).toBeVisible();
  await teacher.getByRole('tab', { name: 'Draft' }).click();

  await click(/Rivers - Science/);
  await click('Add Section');
  await teacher.getByLabel('Section', { exact: true }).fill('Part A');
  await click('Save');
  await expect(teacher.getByLabel('Section', { exact: true })).toHaveValue('');
  await click('Add Question');
  await choose('Marks', '0 (shared text)');
  await teacher.getByLabel('Text').fill('The Ganga rises in the mountains.');
  await click('Save');
  await expect(teacher.getByLabel('Text')).toHaveValue('');
  await choose('Marks', '2.5');
  await teacher.getByLabel('Text').fill('Draw a river.');
  return { click, choose, back };
}

/** Uploads a photo of 60 x 80 pixels for a student. Returns it as a list of files, "id@river.jpg@size@,". */
async function uploadPhoto({ page, server }: Person) {
  const data = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 80 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = '#fff';
    context.fillRect(0, 0, 60, 80);
    return canvas.toDataURL('image/jpeg').split(',')[1]!;
  });
  const file = { name: 'river.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(data, 'base64') };
  const reply = await page.request.post(`${server.url}/Upload/AppUpload`, { multipart: { module: 'LMSASMTA', file } });
  const [id] = (await reply.json()).fileIdListBean;
  return `${id}@river.jpg@${file.buffer.length}@,`;
}

test('a teacher writes, previews and publishes an exam, checks the answers and draws on a photo; the student sees it', async ({
  phone,
  server,
}) => {
  const ravi = await phone(people.ravi);
  const openAssessments = async () => {
    const learning = await ravi.go('Learn');
    await learning.getByRole('button', { name: /^Assessment/ }).click();
    return learning;
  };
  const teacher = await openAssessments();
  const { click, choose, back } = await writeExam(teacher);

  // The phone dies before the question is saved, and the app is updated. The draft is from an older version, which kept
  // a letter for the kind of question.
  await ravi.page.evaluate(() => {
    const name = Object.keys(localStorage).find(key => /^draft .* question$/.test(key))!;
    localStorage.setItem(name, JSON.stringify({ ...JSON.parse(localStorage.getItem(name)!), type: 'O' }));
  });
  await ravi.page.reload();
  await ravi.open(/Greenfield/);
  await openAssessments();
  await click(/Rivers - Science/);
  await click('Add Question');
  await expect(teacher.getByLabel('Text')).toHaveValue('Draw a river.');
  await expect(teacher.getByRole('textbox', { name: 'Option A', exact: true })).toBeVisible();
  await teacher.getByRole('radio', { name: 'Subjective' }).click();
  await click('Save');
  await expect(teacher.getByLabel('Text')).toHaveValue('');
  await back();
  await click('Add Sub Question to Q1');
  await choose('Marks', '1');
  await teacher.getByRole('radio', { name: 'Objective' }).click();
  await teacher.getByLabel('Text').fill('Where does it end?');
  for (const [name, text] of Object.entries({ A: 'In a lake', B: 'In the sea', C: 'In a desert' }))
    await teacher.getByRole('textbox', { name: `Option ${name}`, exact: true }).fill(text);
  await click('Delete option D');
  await click('Save');
  await expect(teacher.getByText('Please select correct answer')).toBeVisible();
  await click('Correct, option B');
  await click('Save');
  await expect(teacher.getByLabel('Text')).toHaveValue('');
  await back();
  await expect(teacher.getByRole('article', { name: 'Q1A' })).toContainText('Where does it end?');
  await back();

  await click('Options, Rivers');
  await click('Preview');
  await expect(teacher.getByText('M. M. : 3.5')).toBeVisible();
  await click('Continue');
  await expect(teacher.getByText('0/2')).toBeVisible();
  // After some questions, Back leads to the whole paper and not to the question before.
  await click('Navigator');
  await click(/^Q1A/);
  await click('Next');
  const chooser = ravi.page.waitForEvent('filechooser');
  await click('Camera');
  await (await chooser).setFiles('server/demo/pictures/books.jpg');
  await expect(teacher.getByRole('button', { name: 'Remove photo' })).toBeVisible();
  await ravi.screenshot('preview');
  await back();
  await expect(teacher.getByRole('button', { name: 'Add Answer, Q1A' })).toBeVisible();
  await back();
  await click('Options, Rivers');
  await click('Publish & Lock');
  await click('Yes');
  await expect(teacher.getByText('Rivers - Science')).toBeHidden();

  const nina = await phone(people.nina);
  const student = nina.service(sittingService);
  const { exams: given } = await student.givenExams({ over: false, month: allMonths });
  const exam = given.find(({ title }) => title === 'Rivers')!.key;
  const { questions } = await student.openPaper({ exam, mode: 'sit', device: 'phone', model: 'Pixel' });
  const files = await uploadPhoto(nina);
  // The `key` of a question is that of the student's answer sheet. The answer "1" is option B, the right one.
  for (const { id: question, type, key: sheet, marks } of questions) {
    if (marks > 0) {
      await student.saveAnswer({
        sheet,
        question,
        review: false,
        given: '',
        ...(type === 'options' ? { answer: '1', files: '' } : { answer: 'Like this', files }),
      });
    }
  }

  await teacher.getByRole('tab', { name: 'Published' }).click();
  await click(/Rivers - Science/);
  // The list of exams, which is still there for a moment, has a filter "Class" too.
  await teacher.getByText('Choose a class, or all').waitFor();
  await choose('Class', 'All');
  await click('Clear Device of Nina Paul');
  await expect(teacher.getByText('Device - Pixel')).toBeVisible();
  await click('Yes');
  await click('Check Nina Paul');
  await expect(ravi.page.getByText(/Checking allowed after/)).toBeVisible();
  await fetch(`${server.url}/clock?now=${new Date(Date.now() + dayLength).toISOString()}`, { method: 'POST' });
  await click('Check Nina Paul');
  await expect(teacher.getByText('Scored 1/3.5')).toBeVisible();

  await click('river.jpg');
  await click('Rotate right');
  await click('Draw');
  const photo = (await teacher.locator('canvas').boundingBox())!;
  expect(photo.width).toBeGreaterThan(photo.height);
  await ravi.page.mouse.move(photo.x + 50, photo.y + 50);
  await ravi.page.mouse.down();
  await ravi.page.mouse.move(photo.x + 100, photo.y + 80, { steps: 5 });
  // The palm of the hand leaves the screen, which doesn't end the line.
  const canvas = teacher.locator('canvas');
  const drawn = () => canvas.evaluate((element: HTMLCanvasElement) => element.toDataURL());
  await canvas.dispatchEvent('pointerup', { pointerId: 99, pointerType: 'touch', isPrimary: true, bubbles: true });
  const before = await drawn();
  await ravi.page.mouse.move(photo.x + 200, photo.y + 150, { steps: 5 });
  expect(await drawn()).not.toBe(before);
  await ravi.page.mouse.up();
  await click('Save');
  await expect(teacher.getByRole('button', { name: 'Draw', exact: true })).toBeVisible();
  await back();
  await teacher.getByRole('radio', { name: '2', exact: true }).click();
  await teacher.getByLabel('Remarks on Q2').fill('Where is the sea?');
  await click('Save Marks of Q2');
  await expect(teacher.getByText('Scored 3/3.5')).toBeVisible();
  await back();
  await back();
  await click('Options, Rivers');
  await click('Publish Result');
  await click('Yes');
  await expect(ravi.page.getByText('Updated Successfully')).toBeVisible();

  const learning = await nina.go('Learn');
  await learning.getByRole('button', { name: /^Assessment/ }).click();
  await learning.getByRole('tab', { name: 'Inactive' }).click();
  // The exam may have been on the last day of a month.
  await learning.getByRole('combobox', { name: 'Month' }).selectOption('All');
  await learning.getByRole('button', { name: 'View Result, Rivers - Science' }).click();
  const result = learning.getByRole('article').filter({ hasText: 'Draw a river.' });
  await expect(result).toContainText('Where is the sea?');
  await expect(result).toContainText('Scored : 2/2.5');
  const { questions: corrected } = await student.openPaper({ exam, mode: 'read' });
  // The photo with the drawing has replaced the student's photo.
  const photos = corrected.map(({ answerFiles }) => answerFiles).filter(Boolean);
  expect(photos).toHaveLength(1);
  expect(photos[0]).not.toBe(files);
});

test('an exam is written, published and announced once, even if the replies to the calls are lost', async ({
  phone,
}) => {
  const ravi = await phone(people.ravi);
  const asha = await phone(people.asha);
  const nina = await phone(people.nina);
  const pageOf = async (person: Person) => {
    const learning = await person.go('Learn');
    const click = (name: string | RegExp) => learning.getByRole('button', { name, exact: true }).first().click();
    await learning.getByRole('button', { name: /^Assessment/ }).click();
    return { learning, click };
  };
  const { learning: teacher, click } = await pageOf(ravi);
  const choose = (name: string, label: string) =>
    teacher.getByRole('combobox', { name, exact: true }).selectOption(label);
  const addClass7 = async () => {
    await choose('Class', '7');
    await choose('Subject', 'Science');
    await click('Add');
  };
  await click('Add Assessment');
  await teacher.getByRole('radio', { name: 'Exam' }).click();
  await teacher.getByLabel('Assessment Title').fill('Seas');
  await teacher.getByLabel('Start Date').fill(dayFrom());
  await teacher.getByLabel('Time').first().fill('00:00');
  await teacher.getByLabel('Time').last().fill('23:59');
  await click('Save');
  // The screen with the exams has a list of classes too, and comes on view for a moment.
  await expect(teacher.getByRole('heading', { name: 'Add/Edit Participant' })).toBeVisible();
  await addClass7();
  await click('Delete 7, Science');
  await ravi.saveAndLoseReply(callsOf(examService, 'deletePart'), () => click('Yes'));
  await expect(teacher.getByText('Nobody sits this exam yet')).toBeVisible();
  await addClass7();

  await click('Advance, 7, Science');
  const checkboxOfNina = teacher.getByRole('checkbox', { name: 'Nina Paul' });
  // Nina is left out, and the reply is lost. Then she is ticked again.
  await checkboxOfNina.click();
  await click('Save');
  await ravi.saveAndLoseReply(callsOf(examService, 'changePart'), () => click('Yes'));
  await checkboxOfNina.click();
  await click('Back');
  await teacher.getByRole('dialog', { name: 'Leave without saving ?' }).getByRole('button', { name: 'No' }).click();
  await click('Save');
  await click('Yes');
  await expect(ravi.page.getByText('Updated Successfully')).toBeVisible();
  await click('Back');
  await click('Questions');
  await click('Add Section');
  await teacher.getByLabel('Section', { exact: true }).fill('Part A');
  // The section is saved, but the paper can't be reloaded. The form is emptied, so that no second section is added.
  await ravi.page.route(callsOf(examService, 'questions'), route => route.abort(), { times: 1 });
  await click('Save');
  await expect(teacher.getByLabel('Section', { exact: true })).toHaveValue('');
  await click('Back');
  await expect(teacher.getByText('Part A')).toHaveCount(1);
  await click('Add Question');
  for (const text of ['Name a sea.', 'Name a lake.']) {
    await choose('Marks', '1');
    await teacher.getByLabel('Text').fill(text);
    await click('Save');
    await expect(teacher.getByLabel('Text')).toHaveValue('');
  }
  await click('Back');
  await click('Options, Q2');
  await click('Delete');
  await ravi.saveAndLoseReply(callsOf(examService, 'deleteQuestion'), () => click('Yes'));
  await expect(teacher.getByText('Name a lake.')).toBeHidden();

  const office = await pageOf(asha);
  const chooseOption = async (name: string) => {
    await office.click('Options, Seas');
    await office.click(name);
  };
  const isGivenToNina = async () => {
    const { exams } = await nina.service(sittingService).givenExams({ over: false, month: allMonths });
    return exams.some(({ title }) => title === 'Seas');
  };
  const writeAnnouncement = async () => {
    await chooseOption('Publish & Notify');
    await office.learning.getByLabel('Message').fill('Bring a map.');
  };
  await writeAnnouncement();
  await asha.saveAndLoseReply(callsOf(examService, 'announceExam'), () => office.click('Save'));
  expect(await isGivenToNina()).toBe(true);
  await office.click('Back');
  await office.learning.getByRole('tab', { name: 'Published' }).click();
  // A second announcement with the same words is not taken for a repetition of the first.
  await chooseOption('UnPublish');
  await office.click('Yes');
  await expect.poll(isGivenToNina).toBe(false);
  await office.learning.getByRole('tab', { name: 'Draft' }).click();
  await writeAnnouncement();
  await office.click('Save');
  await expect(asha.page.getByText('Sent Successfully')).toBeVisible();
  expect(await isGivenToNina()).toBe(true);
});
