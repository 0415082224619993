import { readFileSync } from 'node:fs';
import type { Route } from '@playwright/test';
import { courseService } from '../contract/services/courses.ts';
import { questionService } from '../contract/services/questions.ts';
import { callsOf, expect, people, test } from './fixture.ts';

const photo = readFileSync(new URL('../server/demo/pictures/garden.jpg', import.meta.url));

test('a student asks with a photo, the teacher answers and closes, and both see the same', async ({
  phone,
  server,
}) => {
  const [nina, ravi] = await Promise.all([phone(people.nina), phone(people.ravi)]);
  const student = await nina.go('Learn');
  const teacher = await ravi.go('Learn');

  const openQuestions = async () => {
    await student.getByRole('button', { name: /Science/ }).click();
    await student.getByRole('button', { name: /^Ch .*Acids, Bases and Salts/ }).click();
    await student.getByRole('tab', { name: 'Q&A' }).click();
  };
  await openQuestions();
  await student.getByRole('button', { name: 'Ask Question' }).click();
  const photoChooser = nina.page.waitForEvent('filechooser');
  await student.getByRole('button', { name: 'Photos' }).click();
  await (await photoChooser).setFiles({ name: 'stain.jpg', mimeType: 'image/jpeg', buffer: photo });
  await student.getByRole('button', { name: /^Remove/ }).waitFor();
  await student.getByRole('button', { name: 'Save' }).click();
  await expect(nina.page.getByText('Question Cannot be Blank')).toBeVisible();
  await student.getByPlaceholder('Type Your Question Here').fill('Why did my curry stain turn red in the wash?');
  // Ravi deletes the topic that Nina has chosen. After the refusal her form doesn't offer it any more.
  await student.getByLabel('Topic').selectOption('Neutralisation');
  const courses = ravi.service(courseService);
  const { key: subject } = (await courses.subjects()).subjects.find(({ name }) => name === 'Science')!;
  const { key: chapter } = (await courses.chapters({ subject })).chapters.find(({ name }) => name.startsWith('Acids'))!;
  const { key: topic } = (await courses.topics({ chapter })).topics.find(({ name }) => name === 'Neutralisation')!;
  await courses.deleteTopic({ topic });
  await student.getByRole('button', { name: 'Save' }).click();
  await expect(student.getByRole('option', { name: 'Neutralisation' })).toHaveCount(0);
  await student.getByLabel('Topic').selectOption('Indicators');
  await student.getByRole('button', { name: 'Save' }).click();
  const studentsQuestion = student.getByRole('listitem').filter({ hasText: 'curry stain' });
  await expect(studentsQuestion).toContainText('No answer yet');

  await teacher.getByRole('button', { name: /^Q&A/ }).click();
  const teachersQuestion = teacher.getByRole('listitem').filter({ hasText: 'curry stain' });
  await expect(teachersQuestion).toContainText('asked today - Nina Paul (7-B)');
  await expect(teachersQuestion).toContainText('Indicators');
  await teachersQuestion.getByRole('button', { name: 'Why did my curry stain' }).click();
  await expect(teacher.getByRole('article').locator('.pictures img')).toBeVisible();
  await teacher.getByRole('button', { name: 'Post Answer' }).click();
  await teacher.getByPlaceholder('Type Your Answer Here').fill('Soap is a base, and turmeric shows it.');
  const documentChooser = ravi.page.waitForEvent('filechooser');
  await teacher.getByRole('button', { name: 'Document' }).click();
  await (await documentChooser).setFiles({
    name: 'bases.pdf',
    mimeType: 'application/pdf',
    buffer: Buffer.from('%PDF-1.4'),
  });
  await teacher.getByRole('button', { name: 'Remove bases.pdf' }).waitFor();
  await teacher.getByRole('button', { name: 'Save' }).click();
  const answer = teacher.getByRole('listitem').filter({ hasText: 'turmeric shows it' });
  // The first answer counts as verified when a teacher wrote it.
  await expect(answer).toContainText('Verified');
  await teacher.getByPlaceholder('Add comment').fill('Half a thought');
  await answer.getByRole('button', { name: 'Edit' }).click();
  const correctedAnswer =
    'Soap is a base, and turmeric shows it: example.org/soap and example.org/soap.pdf. Try lemon!';
  await teacher.getByPlaceholder('Type Your Answer Here').fill(correctedAnswer);
  // After a reload Ravi still finds his unsent comment, the unsaved change of his answer and the answer's file.
  await ravi.page.reload();
  await ravi.open(/Greenfield/);
  await ravi.go('Learn');
  await teacher.getByRole('button', { name: /^Q&A/ }).click();
  await teachersQuestion.getByRole('button', { name: 'Why did my curry stain' }).click();
  await expect(teacher.getByPlaceholder('Add comment')).toHaveValue('Half a thought');
  await answer.getByRole('button', { name: 'Edit' }).click();
  await expect(teacher.getByPlaceholder('Type Your Answer Here')).toHaveValue(/Try lemon!$/);
  await expect(teacher.getByRole('button', { name: 'Remove bases.pdf' })).toBeVisible();
  await teacher.getByRole('button', { name: 'Save' }).click();
  await expect(answer).toContainText('Try lemon!');
  // The address of a web page becomes a link. The address of a file does not.
  await expect(answer.getByRole('link')).toHaveText(['example.org/soap']);

  await studentsQuestion.getByRole('button', { name: 'Why did my curry stain' }).click();
  const answerOnStudentsPhone = student.getByRole('listitem').filter({ hasText: 'Try lemon!' });
  await answerOnStudentsPhone.getByRole('button', { name: 'Like answer of Ravi Sen' }).click();
  await expect(answerOnStudentsPhone.getByRole('button', { name: /^Like/ })).toHaveText('1');
  await student.getByPlaceholder('Add comment').fill('Thanks');
  await student.getByRole('button', { name: 'Send comment' }).click();
  await expect(student.getByText('Minimum allowed length - 10')).toBeVisible();
  await student.getByPlaceholder('Add comment').fill('Lemon turned it yellow again!');
  await student.getByRole('button', { name: 'Send comment' }).click();
  await expect(student.getByText('- Nina Paul (7-B) now')).toBeVisible();
  await nina.screenshot('comment');
  await student.getByRole('button', { name: 'Delete comment: Lemon' }).click();
  await student.getByRole('dialog').getByRole('button', { name: 'Yes' }).click();
  await expect(student.getByText('Lemon turned it yellow again!')).toBeHidden();
  // Nina writes the comment again. At the end of this test she reads it without a network.
  await student.getByPlaceholder('Add comment').fill('Lemon turned it yellow again!');
  await student.getByRole('button', { name: 'Send comment' }).click();
  await expect(student.getByText('- Nina Paul (7-B) now')).toBeVisible();

  await teacher.getByRole('button', { name: 'Back' }).click();
  await expect(teachersQuestion).toContainText('Answer - Soap is a base');
  await teacher.getByRole('button', { name: 'Back' }).click();
  await teacher.getByRole('button', { name: /^Science/ }).click();
  await teacher.getByRole('button', { name: /^Ch .*Acids, Bases and Salts/ }).click();
  await teacher.getByRole('tab', { name: 'Q&A' }).click();
  await teachersQuestion.getByRole('button', { name: /^Options/ }).click();
  await teacher.getByRole('button', { name: 'Close Question' }).click();
  await expect(teachersQuestion).toContainText('Closed');
  await teacher.getByRole('button', { name: 'Back' }).click();
  await teacher.getByRole('button', { name: 'Back' }).click();
  // The home no longer counts the closed question, only the five that were open before.
  await expect(teacher.getByRole('button', { name: /^Q&A/ })).toContainText('5 Open');

  await student.getByRole('button', { name: 'Back' }).click();
  await expect(studentsQuestion).toContainText('1 answers');
  await studentsQuestion.getByRole('button', { name: 'Why did my curry stain' }).click();
  await expect(student.getByText('Closed today by Ravi Sen')).toBeVisible();
  await expect(student.getByPlaceholder('Add comment')).toBeHidden();

  // A question that was opened before can be read without a network.
  await server.stop();
  await nina.page.reload();
  await nina.open('Nina Paul');
  await nina.go('Learn');
  await openQuestions();
  await studentsQuestion.getByRole('button', { name: 'Why did my curry stain' }).click();
  await expect(answerOnStudentsPhone).toBeVisible();
  await expect(student.getByRole('article').locator('.pictures img')).toBeVisible();
  await expect(student.getByText('Lemon turned it yellow again!')).toBeVisible();
});

test('markup is shown as it was typed, and a comment that was corrected after a lost reply is there once', async ({
  phone,
}) => {
  const [nina, ravi] = await Promise.all([phone(people.nina), phone(people.ravi)]);
  const student = await nina.go('Learn');
  const teacher = await ravi.go('Learn');
  /** The question, and later the answer and the comments on it. Nothing in it may become a link or bold. */
  const text = '<a href="x"> <!-- hi --> 3<4 &lt; <b onclick="x()">bold</b>';
  await student.getByRole('button', { name: /English/ }).click();
  await student.getByRole('button', { name: /Poems/ }).click();
  await student.getByRole('tab', { name: 'Q&A' }).click();
  await student.getByRole('button', { name: 'Ask Question' }).click();
  await student.getByPlaceholder('Type Your Question Here').fill(text);
  await student.getByRole('button', { name: 'Save' }).click();
  await student.getByRole('button', { name: text }).click();

  await teacher.getByRole('button', { name: /^Q&A/ }).click();
  await teacher.getByRole('button', { name: text }).click();
  await teacher.getByRole('button', { name: 'Post Answer' }).click();
  // The reply to the first answer is lost. Ravi corrects the answer and saves it again.
  await ravi.loseReply(callsOf(questionService, 'saveAnswer'));
  await teacher.getByPlaceholder('Type Your Answer Here').fill(`A slip: ${text}`);
  await teacher.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('The answer did not arrive')).toBeVisible();
  await teacher.getByPlaceholder('Type Your Answer Here').fill(text);
  await teacher.getByRole('button', { name: 'Save' }).click();
  await expect(teacher.getByRole('list', { name: 'Answers' }).getByRole('listitem')).toContainText(`Answer - ${text}`);
  await student.getByRole('button', { name: 'Back' }).click();
  await student.getByRole('button', { name: 'Back' }).click();
  const home = await nina.go('Erp');
  await expect(home.getByText(`Ravi Sen answered your question: ${text}`)).toBeVisible();
  await nina.screenshot('feed');

  // The reply is lost, and the comment is corrected before it is sent once more.
  await ravi.loseReply(callsOf(questionService, 'comment'));
  const comment = teacher.getByPlaceholder('Add comment');
  await comment.fill(`${text} is a lnik`);
  await comment.press('Enter');
  await expect(teacher.getByRole('list').filter({ hasText: 'is a lnik' })).toBeVisible();
  await comment.fill(`${text} is a link`);
  await comment.press('Enter');
  await expect(ravi.page.getByText('This was saved already')).toBeVisible();
  // The comment stays as it was first sent. The corrected text waits in the field.
  await expect(teacher.getByText(/is a (lnik|link)/)).toHaveCount(1);
  await expect(comment).toHaveValue(/link/);

  // The comment is deleted, and again the reply is lost.
  await ravi.loseReply(callsOf(questionService, 'deleteComment'));
  await teacher.getByRole('button', { name: /^Delete comment/ }).click();
  await teacher.getByRole('button', { name: 'Yes' }).click();
  await expect(teacher.getByText(/is a (lnik|link)/)).toHaveCount(0);
  // The text that waits in the field is sent now. The server adds it, but the reply is lost, so Ravi sends it again.
  await ravi.loseReply(callsOf(questionService, 'comment'));
  await comment.press('Enter');
  await expect(teacher.getByText(/is a link/)).toHaveCount(1);
  await comment.press('Enter');
  await expect(comment).toHaveValue('');
  await expect(teacher.getByText(/is a link/)).toHaveCount(1);
});

test('on a slow phone a new question is saved once, and the lesson is on view again', async ({ phone }) => {
  const nina = await phone(people.nina);
  const student = await nina.go('Learn');
  await student.getByRole('button', { name: /English/ }).click();
  await student.getByRole('button', { name: /Poems/ }).click();
  await student.getByRole('tab', { name: 'Q&A' }).click();
  const ask = async (text: string) => {
    await student.getByRole('button', { name: 'Ask Question' }).click();
    await student.getByPlaceholder('Type Your Question Here').fill(text);
    await student.getByRole('button', { name: 'Save' }).click();
  };
  const question = (text: string) => student.getByRole('button', { name: text, exact: true });

  const heldCalls: Route[] = [];
  const holdNextCall = (address: RegExp) =>
    nina.page.route(
      address,
      route => {
        heldCalls.push(route);
      },
      { times: 1 },
    );

  // The form closes before the slow lesson has loaded again: people who still saw the form would send the question
  // twice.
  await holdNextCall(callsOf(courseService, 'lesson'));
  await ask('Does a poem need rhymes?');
  await expect(student.getByRole('heading', { name: 'Poems to Read Aloud' })).toBeVisible();
  await expect.poll(() => heldCalls.length).toBe(1);
  await heldCalls[0]!.continue();
  await expect(question('Does a poem need rhymes?')).toBeVisible();

  // Going back while the question is being saved only shows a message. The form closes after the reply, and the student
  // sees the lesson again, not the screen below it.
  await holdNextCall(callsOf(questionService, 'ask'));
  await ask('Who was the first poet?');
  await expect.poll(() => heldCalls.length).toBe(2);
  await student.locator('body').press('Escape');
  await expect(student.getByText('Still saving')).toBeVisible();
  await heldCalls[1]!.continue();
  // The new question is the last one in the list, and the list has scrolled to it.
  await expect(student.getByRole('listitem').last()).toContainText('Who was the first poet?');
  await expect(question('Who was the first poet?')).toBeInViewport();
  await expect(student.getByRole('heading', { name: 'Poems to Read Aloud' })).toBeVisible();
});
