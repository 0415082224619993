/** Stories of teachers who write, publish and check exams. `exams.test.ts` has those of the students. */
import { readFileSync } from 'node:fs';
import type { FrameLocator } from '@playwright/test';
import { type Attachment, readStoredList, toStoredList } from '../contract/attachments.ts';
import { dayLength } from '../contract/dates.ts';
import {
  allMonths,
  allSections,
  drawingForm,
  examService,
  photoModule,
  sittingService,
} from '../contract/services/exams.ts';
import { callsOf, clickOnTop, dayFrom, expect, openExams, type Person, people, test } from './fixture.ts';

/** Functions that click a button of a page, and choose an option in one of its lists. */
const controlsOf = (page: FrameLocator) => ({
  click: (name: string | RegExp) => clickOnTop(page, name),
  choose: (name: string, label: string) => page.getByRole('combobox', { name, exact: true }).selectOption(label),
});

/** Fills in the form of a new exam, which starts and ends on the same day. */
async function fillExamForm(
  teacher: FrameLocator,
  { title, day, startTime, endTime }: Record<'title' | 'day' | 'startTime' | 'endTime', string>,
) {
  await teacher.getByLabel('Assessment Title').fill(title);
  // The form then enters the same day as the end date.
  await teacher.getByLabel('Start Date').fill(day);
  await teacher.getByLabel('Time').first().fill(startTime);
  await teacher.getByLabel('Time').last().fill(endTime);
}

/** Writes the practice exam "Rivers", up to a question that is typed but not saved. */
async function writeExam(teacher: FrameLocator) {
  const { click, choose } = controlsOf(teacher);
  await click('Add Assessment');
  await teacher.getByRole('radio', { name: 'Practice' }).click();
  await fillExamForm(teacher, { title: 'Rivers', day: dayFrom(), startTime: '00:00', endTime: '23:59' });
  await click('Save');
  // The list, which is on view for a moment, also has a field "Class".
  await teacher.getByText('Nobody sits this exam yet').waitFor();
  await choose('Class', '7');
  await choose('Subject', 'Science');
  await click('Add');
  await click('Advance, 7, Science');
  // This set has every second student of a section: in 7 B Nina but not Meera, and two of the four students of 7 A.
  await choose('Select by formula', 'Set 2B');
  await expect(teacher.getByRole('checkbox', { name: 'Nina Paul' })).toBeChecked();
  await expect(teacher.getByRole('checkbox', { name: 'Meera Das' })).not.toBeChecked();
  // Back asks before the unsaved choice is lost. After "No" it can still be saved.
  await click('Back');
  await teacher.getByRole('dialog', { name: 'Leave without saving ?' }).getByRole('button', { name: 'No' }).click();
  await click('Save');
  await click('Yes');
  await click('Back');
  await expect(teacher.getByText('3 Students')).toBeVisible();
  await click('Questions');
  await expect(teacher.getByText('This paper is empty')).toBeVisible();
  await click('Back');
  // The form of the next exam starts with the kind of the last one. After the save, the list shows the month of the new
  // exam.
  await click('Add Assessment');
  await expect(teacher.getByRole('radio', { name: 'Practice' })).toBeChecked();
  await teacher.getByRole('radio', { name: 'Exam' }).click();
  await fillExamForm(teacher, { title: 'Lakes', day: dayFrom(300), startTime: '09:00', endTime: '10:00' });
  await click('Save');
  await teacher.getByText('Nobody sits this exam yet').waitFor();
  await click('Back');
  await expect(teacher.getByText('Lakes')).toBeVisible();
  await expect(teacher.getByText('The office publishes exams.')).toBeVisible();
  // The arrow stays in its place when the next month has no exams, so that a second tap hits it too.
  const arrow = teacher.getByRole('button', { name: 'Previous month' });
  const place = await arrow.boundingBox();
  await arrow.click();
  await expect(teacher.getByText(/^No drafts in this month, \d in others$/)).toBeVisible();
  expect(await arrow.boundingBox()).toEqual(place);
  await teacher.getByRole('tab', { name: 'Published' }).click();
  // The latest month that the list offers comes first. It is half a year ahead, and has no published exam yet.
  await teacher.getByLabel('Month', { exact: true }).selectOption({ index: 0 });
  await expect(teacher.getByText(/^None published in this month, \d in others$/)).toBeVisible();
  await teacher.getByRole('tab', { name: 'Draft' }).click();

  await click(/Rivers - Science/);
  await click('Add Section');
  await teacher.getByLabel('Section', { exact: true }).fill('Part A');
  await click('Save');
  await expect(teacher.getByLabel('Section', { exact: true })).toHaveValue('');
  // Q1 is a text without marks, to which the teacher later adds the question Q1A. Q2 is the drawing.
  await click('Add Question');
  await choose('Marks', '0 (shared text)');
  await teacher.getByLabel('Text').fill('The Ganga rises in the mountains.');
  await click('Save');
  await expect(teacher.getByLabel('Text')).toHaveValue('');
  await choose('Marks', '2.5');
  await teacher.getByLabel('Text').fill('Draw a river.');
}

/** Uploads an upright photo as a student. Returns the list of files for the student's answer, with only this photo. */
async function uploadPhoto({ page, server }: Person) {
  const data = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 60, height: 80 });
    const context = canvas.getContext('2d')!;
    context.fillStyle = '#fff';
    context.fillRect(0, 0, 60, 80);
    return canvas.toDataURL('image/jpeg').split(',')[1]!;
  });
  const file = { name: 'river.jpg', mimeType: 'image/jpeg', buffer: Buffer.from(data, 'base64') };
  const reply = await page.request.post(`${server.url}/Upload/AppUpload`, { multipart: { module: photoModule, file } });
  const [id] = (await reply.json()).fileIdListBean;
  return toStoredList([{ id, name: file.name, size: file.buffer.length, duration: '' }]);
}

/** Saves the question that `writeExam` has typed, from its draft, and adds the sub question Q1A. */
async function finishPaper(ravi: Person, teacher: FrameLocator) {
  const { click, choose } = controlsOf(teacher);
  // The phone dies before the question is saved, and the app is updated. So the draft of the question is from an older
  // version, which stored the letter "O" for a question with options.
  await ravi.page.evaluate(() => {
    const name = Object.keys(localStorage).find(key => /^draft .* question$/.test(key))!;
    localStorage.setItem(name, JSON.stringify({ ...JSON.parse(localStorage.getItem(name)!), type: 'O' }));
  });
  await ravi.page.reload();
  await ravi.open(/Greenfield/);
  await openExams(ravi);
  await click(/Rivers - Science/);
  await click('Add Question');
  await expect(teacher.getByLabel('Text')).toHaveValue('Draw a river.');
  await expect(teacher.getByRole('textbox', { name: 'Option A', exact: true })).toBeVisible();
  await teacher.getByRole('radio', { name: 'Subjective' }).click();
  const chooser = ravi.page.waitForEvent('filechooser');
  await click('Photos');
  await (await chooser).setFiles('server/demo/pictures/books.jpg');
  // Ravi leaves before the question is saved. The next question then begins without its text and picture.
  let letSaveContinue = () => {};
  const saveCanContinue = new Promise<void>(done => {
    letSaveContinue = done;
  });
  await ravi.page.route(callsOf(examService, 'addQuestion'), async route => {
    await saveCanContinue;
    await route.continue();
  });
  const save = ravi.page.waitForRequest(callsOf(examService, 'addQuestion'));
  await click('Save');
  await save;
  await ravi.page.goBack();
  await teacher.getByRole('dialog', { name: 'Still saving' }).getByRole('button', { name: 'Yes' }).click();
  letSaveContinue();
  await expect(ravi.page.getByText('What you left has been saved.')).toBeVisible();
  await click('Add Question');
  await expect(teacher.getByLabel('Text')).toHaveValue('');
  await expect(teacher.getByRole('button', { name: /^Remove/ })).toHaveCount(0);
  await click('Back');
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
  await click('Back');
  await expect(teacher.getByRole('article', { name: 'Q1A' })).toContainText('Where does it end?');
  await click('Back');
}

/** Opens "Rivers" as its students will see it, and adds a photo to the answer of Q2. */
async function previewExam(ravi: Person, teacher: FrameLocator) {
  const { click } = controlsOf(teacher);
  await click('Options, Rivers');
  await click('Preview');
  // The maximum marks: 1 for Q1A and 2.5 for Q2.
  await expect(teacher.getByText('M. M. : 3.5')).toBeVisible();
  await click('Continue');
  // Neither of the two questions is answered yet.
  await expect(teacher.getByText('0/2')).toBeVisible();
  await click('Navigator');
  await click(/^Q1A/);
  await click('Next');
  const chooser = ravi.page.waitForEvent('filechooser');
  await click('Camera');
  await (await chooser).setFiles('server/demo/pictures/books.jpg');
  await expect(teacher.getByRole('button', { name: 'Remove photo' })).toBeVisible();
  await ravi.screenshot('preview');
  // After "Next", Back leads to the whole paper, past the question before and the navigator.
  await click('Back');
  await expect(teacher.getByRole('button', { name: 'Add Answer, Q1A' })).toBeVisible();
  await click('Back');
}

/** Sits "Rivers" as a student. Returns the exam's key, and the photo with which Q2 was answered. */
async function sitExam(nina: Person) {
  const student = nina.service(sittingService);
  const { exams } = await student.givenExams({ over: false, month: allMonths });
  const exam = exams.find(({ title }) => title === 'Rivers')!.key;
  const { questions } = await student.openPaper({ exam, mode: 'sit', device: 'phone', model: 'Pixel' });
  const photo = await uploadPhoto(nina);
  // Q1 has no marks and can't be answered. In Q1A, Nina chooses option B, the right one, whose number is "1".
  const answers = { options: { answer: '1', files: '' }, words: { answer: 'Like this', files: photo } };
  // The answers have no time of their own (`givenAt`), so they count from when they arrive.
  for (const { id: question, type, key: sheet } of questions.filter(({ marks }) => marks > 0))
    await student.saveAnswer({ sheet, question, review: false, givenAt: '', ...answers[type] });
  return { exam, photo };
}

/** Turns the photo of an answer, draws a line on it and saves it. A colleague draws on the same photo meanwhile. */
async function drawOnPhoto(ravi: Person, teacher: FrameLocator, drawAsColleague: () => Promise<unknown>) {
  const { click } = controlsOf(teacher);
  await click('river.jpg');
  await click('Rotate right');
  await click('Draw');
  const canvas = teacher.locator('canvas');
  const photo = (await canvas.boundingBox())!;
  // The upright photo now lies on its side.
  expect(photo.width).toBeGreaterThan(photo.height);
  await ravi.page.mouse.move(photo.x + 50, photo.y + 50);
  await ravi.page.mouse.down();
  await ravi.page.mouse.move(photo.x + 100, photo.y + 80, { steps: 5 });
  const drawing = () => canvas.evaluate((element: HTMLCanvasElement) => element.toDataURL());
  // The palm of the hand leaves the screen, which doesn't end the line.
  await canvas.dispatchEvent('pointerup', { pointerId: 99, pointerType: 'touch', isPrimary: true, bubbles: true });
  const drawingBefore = await drawing();
  await ravi.page.mouse.move(photo.x + 200, photo.y + 150, { steps: 5 });
  expect(await drawing()).not.toBe(drawingBefore);
  await ravi.page.mouse.up();
  await drawAsColleague();
  await click('Save');
  await expect(ravi.page.getByText('A colleague has drawn on this photo meanwhile.')).toBeVisible();
  await ravi.screenshot('drawn-meanwhile');
  await click('Save');
  await expect(teacher.getByRole('button', { name: 'Draw', exact: true })).toBeVisible();
  await click('Back');
}

test('a teacher writes, previews and publishes an exam, checks the answers and draws on a photo; the student sees it', async ({
  phone,
  server,
}) => {
  const ravi = await phone(people.ravi);
  const teacher = await openExams(ravi);
  const { click, choose } = controlsOf(teacher);
  await writeExam(teacher);
  await finishPaper(ravi, teacher);
  await previewExam(ravi, teacher);
  await click('Options, Rivers');
  await click('Publish & Lock');
  await click('Yes');
  await expect(teacher.getByText('Rivers - Science')).toBeHidden();

  const nina = await phone(people.nina);
  const { exam, photo } = await sitExam(nina);

  await teacher.getByRole('tab', { name: 'Published' }).click();
  await choose('Subject', 'Science');
  await click(/Rivers - Science/);
  // The list of exams, which is still there for a moment, has a filter "Class" too.
  await teacher.getByText('Choose a class, or all').waitFor();
  await expect(teacher.getByRole('heading', { name: 'Science - Rivers' })).toBeVisible();
  await choose('Class', 'All');
  // This lets Nina go on with the exam on another phone. The question names the phone that she has used so far.
  await click('Clear Device of Nina Paul');
  await expect(teacher.getByText('Device - Pixel')).toBeVisible();
  await click('Yes');
  await click('Check Nina Paul');
  // Answers can be checked only after the end of the exam, which is today at 23:59.
  await expect(ravi.page.getByText(/Checking allowed after/)).toBeVisible();
  await fetch(`${server.url}/clock?now=${new Date(Date.now() + dayLength).toISOString()}`, { method: 'POST' });
  await click('Check Nina Paul');
  // Q1A was marked automatically.
  await expect(teacher.getByText('Scored 1/3.5')).toBeVisible();

  const checking = ravi.service(sittingService);
  const [row] = (await checking.sheets({ exam, section: allSections })).students.filter(({ appeared }) => appeared);
  const answer = (await checking.sheet({ exam, student: row!.student })).answers.at(-1)!;
  await drawOnPhoto(ravi, teacher, async () => {
    const { sitting, id: question } = answer;
    const [{ id }] = readStoredList(answer.answerFiles) as [Attachment];
    const picture = `data:image/jpeg;base64,${readFileSync('server/demo/pictures/books.jpg', 'base64')}`;
    const data = drawingForm({ picture, photo: id, sitting, question }).toString();
    const headers = { 'Content-Type': 'application/x-www-form-urlencoded' };
    const reply = await ravi.page.request.post(`${server.url}/Orvell/uploadCanvas`, { data, headers });
    expect(reply.ok()).toBe(true);
  });
  await teacher.getByRole('radio', { name: '2', exact: true }).click();
  await teacher.getByLabel('Remarks on Q2').fill('Where is the sea?');
  // On another device somebody has marked this answer meanwhile. Ravi reads that before he replaces the marks.
  await checking.saveMarks({ sitting: answer.sitting, question: answer.id, marks: '1', remark: 'Short' });
  await click('Save Marks of Q2');
  await expect(teacher.getByText('Marked meanwhile: 1, Short. Save again to replace this.')).toBeVisible();
  await ravi.screenshot('marked-meanwhile');
  await click('Save Marks of Q2');
  await expect(teacher.getByText('Scored 3/3.5')).toBeVisible();
  await click('Back');
  // On the way back the list can't be loaded again, so its exams stay as they were.
  const callsForList = callsOf(examService, 'exams');
  await ravi.page.route(callsForList, route => route.abort());
  const failedCall = ravi.page.waitForEvent('requestfailed', request => callsForList.test(request.url()));
  await click('Back');
  await failedCall;
  await click('Options, Rivers');
  await ravi.page.unroute(callsForList);
  await click('Publish Result');
  await click('Yes');
  await expect(ravi.page.getByText('Updated Successfully')).toBeVisible();
  // The list still shows only the subject that he has chosen.
  await expect(teacher.getByRole('combobox', { name: 'Subject' })).toHaveValue('Science');

  const learning = await nina.go('Learn');
  await learning.getByRole('button', { name: /^Assessment/ }).click();
  await learning.getByRole('tab', { name: 'Inactive' }).click();
  // The exam was yesterday by the server's clock, which may have been in another month.
  await learning.getByRole('combobox', { name: 'Month' }).selectOption('All');
  await learning.getByRole('button', { name: 'View Result, Rivers - Science' }).click();
  const result = learning.getByRole('article').filter({ hasText: 'Draw a river.' });
  await expect(result).toContainText('Where is the sea?');
  await expect(result).toContainText('Scored : 2/2.5');
  const { questions: corrected } = await nina.service(sittingService).openPaper({ exam, mode: 'read' });
  // The photo with the drawing has replaced the student's photo.
  const photos = corrected.map(({ answerFiles }) => answerFiles).filter(Boolean);
  expect(photos).toHaveLength(1);
  expect(photos[0]).not.toBe(photo);
});

test('an exam is written, published and announced once, even if the replies to the calls are lost', async ({
  phone,
}) => {
  const ravi = await phone(people.ravi);
  const asha = await phone(people.asha);
  const nina = await phone(people.nina);
  const teacher = await openExams(ravi);
  const { click, choose } = controlsOf(teacher);
  const addClass7 = async () => {
    await choose('Class', '7');
    await choose('Subject', 'Science');
    await click('Add');
  };
  await click('Add Assessment');
  await teacher.getByRole('radio', { name: 'Exam' }).click();
  await fillExamForm(teacher, { title: 'Seas', day: dayFrom(), startTime: '00:00', endTime: '23:59' });
  await click('Save');
  // The list of exams, which is still there for a moment, has a filter "Class" too.
  await expect(teacher.getByRole('heading', { name: 'Add/Edit Participant' })).toBeVisible();
  await addClass7();
  await click('Delete 7, Science');
  await ravi.saveAndLoseReply(callsOf(examService, 'deletePart'), () => click('Yes'));
  await expect(teacher.getByText('Nobody sits this exam yet')).toBeVisible();
  await addClass7();

  await click('Advance, 7, Science');
  const checkboxOfNina = teacher.getByRole('checkbox', { name: 'Nina Paul' });
  // Nina is left out, and the reply is lost. The page has to find out that this was saved all the same. Only then does it
  // take it for a change when she is ticked again, and ask about it before the screen is left.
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

  const office = await openExams(asha);
  const { click: clickInOffice } = controlsOf(office);
  const chooseOption = async (name: string) => {
    await clickInOffice('Options, Seas');
    await clickInOffice(name);
  };
  const isGivenToNina = async () => {
    const { exams } = await nina.service(sittingService).givenExams({ over: false, month: allMonths });
    return exams.some(({ title }) => title === 'Seas');
  };
  const writeAnnouncement = async () => {
    await chooseOption('Publish & Notify');
    await office.getByLabel('Message').fill('Bring a map.');
  };
  await writeAnnouncement();
  await asha.saveAndLoseReply(callsOf(examService, 'announceExam'), () => clickInOffice('Save'));
  expect(await isGivenToNina()).toBe(true);
  await clickInOffice('Back');
  await office.getByRole('tab', { name: 'Published' }).click();
  // A second announcement with the same words is not taken for a repetition of the first.
  await chooseOption('UnPublish');
  await clickInOffice('Yes');
  await expect.poll(isGivenToNina).toBe(false);
  await office.getByRole('tab', { name: 'Draft' }).click();
  await writeAnnouncement();
  await clickInOffice('Save');
  await expect(asha.page.getByText('Sent Successfully')).toBeVisible();
  expect(await isGivenToNina()).toBe(true);
});
