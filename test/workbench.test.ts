/** Stories of the workbench: texts with emoji, files, recordings, raw calls, the local database and a questionnaire. */
import { questionnaireService } from '../contract/services/questionnaire.ts';
import config from '../playwright.config.ts';
import { callsOf, clickOnTop, expect, groupRow, Person, people, type Server, test } from './fixture.ts';

// The browser has a camera and a microphone that record a test picture and a tone.
test.use({
  launchOptions: {
    ...config.use!.launchOptions,
    args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
  },
});

/** Opens the workbench in a second window of the person, and taps the buttons with these names. */
async function openWorkbench(person: Person, server: Server, ...names: (string | RegExp)[]) {
  const page = await person.page.context().newPage();
  const tap = (name: string | RegExp) => clickOnTop(page, name);
  await page.goto(`${server.url}/workbench`);
  for (const name of names) await tap(name);
  return { page, tap };
}

test('emoji are inserted at the cursor, and a file is sent after a failed upload and opened by its receiver', async ({
  phone,
  server,
}) => {
  const ravi = await phone(people.ravi);
  const { page, tap } = await openWorkbench(ravi, server, /^Text with pictures/);
  const text = page.getByLabel('Text with pictures');
  await text.fill('Well done!');
  // Moves the cursor back to the end of "Well".
  for (const _ of ' done!') await text.press('ArrowLeft');
  await page.getByRole('button', { name: 'Emoji' }).click();
  for (const picture of ['😀', '😁']) await page.getByRole('button', { name: picture, exact: true }).click();
  await page.getByRole('tab', { name: 'Signs' }).click();
  await page.getByRole('button', { name: '1️⃣' }).click();
  await expect(text).toHaveValue('Well😀😁1️⃣ done!');
  await page.getByRole('button', { name: 'Erase' }).click();
  await page.keyboard.type('!');
  await expect(text).toHaveValue('Well😀😁! done!');
  // The back key closes the emoji first, and not the screen.
  await page.keyboard.press('Escape');
  await expect(page.getByRole('button', { name: 'Erase' })).toBeHidden();

  // The first upload hangs. Ravi cancels it and tries again.
  await page.route('**/AppUpload', () => {}, { times: 1 });
  const choosing = page.waitForEvent('filechooser');
  const sending = page.waitForRequest('**/AppUpload');
  await page.getByRole('button', { name: 'Document' }).click();
  await (await choosing).setFiles({ name: 'Plan.txt', mimeType: 'text/plain', buffer: Buffer.from('At four.') });
  await sending;
  await page.getByRole('button', { name: 'Cancel Plan.txt' }).click();
  await page.getByRole('button', { name: 'Retry Plan.txt' }).click();
  await expect(page.getByRole('button', { name: 'Retry Plan.txt' })).toBeHidden();
  await page.getByRole('button', { name: 'Send' }).click();
  await expect(page.getByText('Well😀😁! done!')).toBeVisible();

  await page.getByRole('button', { name: 'Download Plan.txt' }).click();
  const plan = page.getByRole('button', { name: /Plan\.txt/ });
  // Once the file is downloaded, its only button opens it.
  await expect(plan).toHaveCount(1);
  const opened = page.waitForEvent('popup');
  await plan.click();
  await expect((await opened).getByText('At four.')).toBeVisible();

  // The tab "First" has an older look, which asks before it sends or downloads a file.
  await tap('Back');
  await tap(/^Attachments/);
  await page.getByRole('tab', { name: 'First' }).click();
  await tap('Attach');
  const choosingOther = page.waitForEvent('filechooser');
  await tap('Others');
  // The file has no extension. The app adds one, so that the receiver can open the file.
  await (await choosingOther).setFiles({ name: 'List', mimeType: 'text/plain', buffer: Buffer.from('Chalk.') });
  await tap('Yes');
  await tap('Download: List.txt');
  await tap('Yes');
  // Ravi can open the file that he has sent, and the one that he has downloaded.
  await expect(page.getByRole('button', { name: 'Open: List.txt' })).toHaveCount(2);
  const openedList = page.waitForEvent('popup');
  await tap('Open: List.txt');
  await expect((await openedList).getByText('Chalk.')).toBeVisible();

  await page.close();
});

test('recordings and photos appear in the table of local files, until that table is dropped', async ({
  phone,
  server,
}) => {
  const ravi = await phone(people.ravi);
  const { page, tap } = await openWorkbench(ravi, server, /^Attachments/);
  const attach = async (source: string) => {
    await tap('Attach');
    await tap(source);
  };
  await attach('Audio');
  await expect(page.getByText('2 sec')).toBeVisible();
  await tap(/^Stop/);
  await tap(/^Play/);
  // The button says "Play" again if the short recording has ended by now.
  await tap(/^(Pause|Play)/);
  await attach('Video');
  await tap('Record');
  // The camera records for a moment.
  await page.waitForTimeout(1500);
  await tap('Stop');
  await attach('Photo');
  await tap('Take photo');
  const picture = page.getByRole('button', { name: /^Enlarge/ });
  const width = async () => (await picture.boundingBox())!.width;
  const widthBefore = await width();
  await picture.click();
  await expect.poll(width).toBeGreaterThan(2 * widthBefore);
  await expect(page.getByRole('list', { name: 'Download Attachments' }).getByRole('listitem')).toHaveCount(3);

  await tap('Back');
  await tap(/^Local database/);
  await tap('Files, newest first');
  await expect(page.getByText('3 rows')).toBeVisible();
  await tap('Drop');
  await tap('Yes');
  await tap('Files, newest first');
  await expect(page.getByText(/SQL ERROR: .*no such table/)).toBeVisible();
  await page.close();
});

test('two calls travel in one request, and each gets its reply', async ({ phone, server }) => {
  const { page, tap } = await openWorkbench(await phone(people.ravi), server, /^Calls/);
  // The button makes two calls. The address of a request with several calls has their number.
  const sent = page.waitForRequest('**/Multiple.2.dwr');
  await tap('Call: module');
  await sent;
  await expect(page.getByText(/Answered in/)).toBeVisible();
});

test('a post for two pages appears on both, and on the timeline of its writer', async ({ phone, server }) => {
  const asha = await phone(people.asha);
  const { page, tap } = await openWorkbench(asha, server, /^Several pages/);
  await tap('Write Something');
  // The app has the same spelling, because people know the text like that.
  await expect(page.getByText('Please select apllicable for')).toBeVisible();
  for (const name of ['Science Club', 'Library Corner', 'Write Something']) await tap(name);
  await page.getByLabel('Type a message').fill('The fair is on Friday.');
  await tap('Post');
  await tap('Posts');
  const posts = page.getByText('The fair is on Friday.');
  await expect(posts).toHaveCount(2);
  for (const name of ['Back', 'Back', /^Timelines/]) await tap(name);
  await expect(posts).toHaveCount(2);
  // Asha's timeline has a list of friends, who have timelines too.
  await tap('Isha Nair');
  await expect(page.getByRole('heading', { name: 'Isha Nair' })).toBeVisible();
});

test('the office finds a student by name and sends her a message', async ({ phone, server }) => {
  const asha = await phone(people.asha);
  const { page, tap } = await openWorkbench(asha, server, /^Message to a student/);
  await page.getByLabel('Search').fill('meera');
  await tap(/^Meera Das/);
  await expect(page.getByRole('heading', { name: 'Msg to Meera Das' })).toBeVisible();
  await tap('Send');
  await expect(page.getByText('Nothing to send')).toBeVisible();
  await page.getByLabel('Type a message').fill('Your form is at the office.');
  await tap('Send');
  await expect(page.getByText('Sent Successfully')).toBeVisible();
  // A message to one student is in the chat of the student's class, and says to whom it went.
  const chat = await asha.go('Chat');
  await groupRow(chat, '7 B').click();
  const message = chat.getByRole('list', { name: 'Messages' }).getByRole('listitem').last();
  await expect(message).toContainText('Your form is at the office.');
  await expect(message).toContainText('Meera Das');
});

test('the office writes a questionnaire, and the Activity page runs without the shell', async ({ phone, server }) => {
  const omar = await phone(people.omar);
  const { page, tap } = await openWorkbench(omar, server, /^Questionnaire/);
  const add = page.getByLabel('Add Question');
  // The reply to the first save is lost. Omar corrects the question and saves again, and learns that it was saved
  // already.
  const secondWindow = new Person(page, server);
  await secondWindow.loseReply(callsOf(questionnaireService, 'saveQuestions'));
  await add.fill('Is it lowd?');
  await add.press('Enter');
  await expect(page.getByText('Is it lowd?')).toBeVisible();
  await add.fill('Is it loud?');
  await add.press('Enter');
  await expect(page.getByText('This was saved already')).toBeVisible();
  await tap('Delete Is it lowd?');
  await tap('Yes');
  for (const question of ['Is the hall warm?', 'Is it quiet?']) {
    await add.fill(question);
    await add.press('Enter');
    await expect(add).toHaveValue('');
  }
  await tap('Rename Is the hall warm?');
  await page.getByLabel('Question Name').fill('Is the hall warm enough?');
  await tap('Save');
  await tap('Delete Is it quiet?');
  await tap('Yes');
  await tap('Back');
  await tap(/^Questionnaire/);
  await expect(page.getByRole('listitem').filter({ hasText: '?' })).toHaveText('Is the hall warm enough?');

  await tap('Back');
  await tap(/^Activity/);
  await expect(page.frameLocator('iframe').getByRole('list', { name: 'Activity' })).toContainText(
    'The new timetable starts on Monday.',
  );
});
