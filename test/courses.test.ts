import type { Route } from '@playwright/test';
import { courseService } from '../contract/services/courses.ts';
import { importService } from '../contract/services/imports.ts';
import { peopleService } from '../contract/services/people.ts';
import { callsOf, expect, people, test } from './fixture.ts';

test('a course is built from the phone and read in class, also without a network', async ({ phone, server }) => {
  // Nina leaves her list of subjects open. It has the new one when she comes back to it.
  const nina = await phone(people.nina);
  const home = await nina.go('Learn');
  await expect(home.getByRole('button', { name: /^Science/ })).toBeVisible();
  await nina.go('Share');
  const asha = await phone(people.asha);
  const office = await asha.go('Learn');
  // A new subject is visible at once, even if the list was filtered.
  await office.getByLabel('Search subject or author').fill('english');
  await office.getByLabel('Add Subject').fill('  रोबोटिक्स ');
  await office.getByLabel('Add Subject').press('Enter');
  await office.getByRole('button', { name: 'Options, रोबोटिक्स' }).click();
  await office.getByRole('button', { name: 'Add To Class' }).click();
  // No class has the subject yet. The classes below the heading "Added Course" are those that can be added.
  await expect(office.getByText('No records')).toBeVisible();
  await office.getByRole('button', { name: 'Add 7' }).click();
  await expect(office.getByRole('list', { name: 'Added Course' })).toHaveText('7');
  await office.getByRole('button', { name: 'Back' }).click();
  await office.getByRole('button', { name: 'Options, रोबोटिक्स' }).click();
  await office.getByRole('button', { name: 'Assign Author' }).click();
  await office.getByRole('button', { name: 'Add Ravi Sen' }).click();
  await office.getByRole('button', { name: 'Back' }).click();
  await expect(office.getByRole('button', { name: 'रोबोटिक्स Class - 7 Ravi Sen' })).toBeVisible();

  // Ravi is an author of the new subject now, so he can write its chapters.
  const ravi = await phone(people.ravi);
  const desk = await ravi.go('Learn');
  await desk.getByRole('button', { name: /^रोबोटिक्स/ }).click();
  const newChapter = desk.getByLabel('Add Chapter');
  await newChapter.fill('   ');
  await newChapter.press('Enter');
  await expect(desk.getByText('Can not be empty')).toBeVisible();
  for (const name of ['Sensors', 'Motors']) {
    await newChapter.fill(name);
    await newChapter.press('Enter');
    await expect(newChapter).toHaveValue('');
  }
  // A chapter's name that was typed but not added stays with the subject for which it was typed.
  await newChapter.fill('Wheels');
  await desk.getByRole('button', { name: 'Back' }).click();
  await desk.getByRole('button', { name: /^English/ }).click();
  await expect(newChapter).toHaveValue('');
  await desk.getByRole('button', { name: 'Back' }).click();
  await desk.getByRole('button', { name: /^रोबोटिक्स/ }).click();
  await expect(newChapter).toHaveValue('Wheels');
  await newChapter.fill('');
  await desk.getByRole('button', { name: 'Options, Motors' }).click();
  await desk.getByRole('button', { name: 'UnPublish' }).click();
  await expect(desk.getByText('Not published')).toBeVisible();
  await desk.getByRole('button', { name: /^Ch .*Sensors/ }).click();

  await desk.getByRole('button', { name: 'Add Topic' }).click();
  await desk.getByLabel('Add Topic').fill('Light');
  await desk.getByLabel('Add Topic').press('Enter');
  await expect(desk.getByRole('list', { name: 'Topics' })).toHaveText('Light');
  await desk.getByRole('button', { name: 'Back' }).click();
  await desk.getByRole('button', { name: 'Add Summary' }).click();
  await desk.getByLabel('Heading').fill('Eyes of a robot');
  const text = `A sensor turns light into a <b>number</b>. https://example.org/${'sensor'.repeat(30)}`;
  await desk.getByRole('textbox', { name: 'Summary' }).fill(text);
  // The page is reloaded before the summary is saved. The form still has it afterwards.
  await ravi.page.reload();
  await ravi.open('Ravi Sen');
  await ravi.go('Learn');
  await desk.getByRole('button', { name: /^रोबोटिक्स/ }).click();
  await desk.getByRole('button', { name: /^Ch .*Sensors/ }).click();
  await desk.getByRole('button', { name: 'Add Summary' }).click();
  await expect(desk.getByLabel('Heading')).toHaveValue('Eyes of a robot');
  await desk.getByLabel('Topic', { exact: true }).selectOption('Light');
  await desk.getByRole('button', { name: 'Save' }).click();
  const summaries = desk.getByRole('list', { name: 'Summaries' });
  await expect(summaries).toContainText('Light');
  // A long link must not make the list wider than the screen.
  expect(await summaries.evaluate(list => list.scrollWidth <= window.innerWidth)).toBe(true);

  await desk.getByRole('tab', { name: 'Files' }).click();
  const chooser = ravi.page.waitForEvent('filechooser');
  await desk.getByRole('button', { name: 'Add Files' }).click();
  const pdf = { name: 'unit.v2.pdf', mimeType: 'application/pdf', buffer: Buffer.alloc(200_000, 'x') };
  const photo = { name: 'robot.JPG', mimeType: 'image/jpeg', buffer: Buffer.alloc(1000) };
  await (await chooser).setFiles([photo, pdf]);
  // "Add Image" makes photos smaller, so "Add Files" takes only the other file.
  await expect(ravi.page.getByText('Please upload image using gallery.')).toBeVisible();
  // The form proposes the file's name without its ending. Ravi saves the file under another name and changes it back.
  await expect(desk.getByLabel('Enter File Name')).toHaveValue('unit.v2');
  await desk.getByLabel('Enter File Name').fill('draft');
  await desk.getByRole('radio', { name: 'Book', exact: true }).click();
  // While a file is being uploaded, its button is "Cancel". Afterwards it is "Remove".
  await desk.getByRole('button', { name: 'Remove unit.v2.pdf' }).waitFor();
  await desk.getByRole('button', { name: 'Save' }).click();
  await desk.getByRole('button', { name: 'Options, draft.pdf' }).click();
  await desk.getByRole('button', { name: 'Edit File' }).click();
  await desk.getByLabel('Filename').fill('unit.v2');
  await desk.getByRole('button', { name: 'Save' }).click();
  await expect(desk.getByRole('list', { name: 'Book' })).toContainText('unit.v2.pdf');
  await desk.getByRole('tab', { name: 'Video' }).click();
  await desk.getByRole('button', { name: 'Add Video' }).click();
  await desk.getByLabel('Video Link').fill('https://youtu.be/EK32jo7i5LQ?si=x');
  await desk.getByLabel('Video Title').fill('Robots & light');
  await desk.getByRole('button', { name: 'Save' }).click();
  await expect(desk.getByRole('heading', { name: 'Robots & light' })).toBeVisible();

  await nina.go('Learn');
  /** Opens the files of the chapter "Sensors". It is the only one in the list, because "Motors" is unpublished. */
  const openFiles = async () => {
    await home.getByRole('button', { name: /^रोबोटिक्स/ }).click();
    await expect(home.getByRole('list', { name: 'Chapters' }).getByRole('listitem')).toHaveCount(1);
    await home.getByRole('button', { name: /Sensors/ }).click();
    await expect(home.getByText('A sensor turns light into a <b>number</b>.')).toBeVisible();
    await home.getByRole('tab', { name: 'Files' }).click();
  };
  await openFiles();
  const download = home.getByRole('button', { name: 'Download unit.v2.pdf' });
  // The download button disappears once the file is on the phone.
  await download.click();
  await expect(download).toBeHidden();
  await expect(home.getByRole('button', { name: 'Cancel unit.v2.pdf' })).toBeHidden();

  // Without a network Nina still has the chapter and its file of 200,000 bytes, which are 195.31 KB.
  await server.stop();
  await nina.page.reload();
  await nina.open('Nina Paul');
  await nina.go('Learn');
  await openFiles();
  await expect(home.getByText('195.31 KB')).toBeVisible();
  await expect(download).toBeHidden();
  await home.getByRole('tab', { name: 'Video' }).click();
  await expect(home.getByRole('heading', { name: 'Robots & light' })).toBeVisible();
  // Her phone would renew the list by itself once the server is back. The rest is about somebody whose list is older.
  await nina.page.route(callsOf(courseService, 'studiedChapters'), () => {});
  await server.start();

  // Ravi unpublishes the chapter. Nina can't read it any more, though it is still in her list and cached on her phone.
  const sensorsButton = home.getByRole('button', { name: /Sensors/ });
  await home.getByRole('button', { name: 'Back' }).click();
  await expect(sensorsButton).toBeVisible();
  await desk.getByRole('button', { name: 'Back' }).click();
  await expect(desk.getByRole('listitem').filter({ hasText: 'Sensors' })).toContainText('1 File · 1 Video');
  await desk.getByRole('button', { name: 'Options, Sensors' }).click();
  await desk.getByRole('button', { name: 'UnPublish' }).click();
  // "Motors" was unpublished before.
  await expect(desk.getByText('Not published')).toHaveCount(2);
  // The message disappears after four seconds, which a busy machine can miss.
  const message = nina.page.getByText('This is not there any more. Please open the list again.').waitFor();
  await sensorsButton.click();
  await message;
  await expect(home.getByText('A sensor turns light into a <b>number</b>.')).toBeHidden();
});

test('a teacher who changes a summary after a colleague sees both texts, and chosen files are still there after a reload', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const ravi = await phone(people.ravi);
  /** Opens the chapter "Heat" and returns the page. */
  const openHeat = async (person: typeof asha) => {
    const page = await person.go('Learn');
    await page.getByRole('button', { name: /^Science/ }).click();
    await page.getByRole('button', { name: /^Ch .*Heat/ }).click();
    return page;
  };
  const office = await openHeat(asha);
  const desk = await openHeat(ravi);
  for (const page of [office, desk]) {
    await page.getByRole('button', { name: 'Options, Heat is on the move' }).click();
    await page.getByRole('button', { name: 'Edit' }).click();
  }
  const summaryField = (page: typeof desk) => page.getByRole('textbox', { name: 'Summary' });
  // Asha saves first.
  await office.getByLabel('Heading').fill('Heat travels');
  await summaryField(office).fill('Written by Asha');
  await office.getByRole('button', { name: 'Save' }).click();
  await expect(office.getByRole('heading', { name: 'Heat travels' })).toBeVisible();
  // When Ravi saves his text, he sees Asha's. It is replaced only when he saves again.
  await summaryField(desk).fill('Written by Ravi');
  await desk.getByRole('button', { name: 'Save' }).click();
  await expect(desk.getByText('Written by Asha')).toBeVisible();
  await expect(desk.getByLabel('Heading')).toHaveValue('Heat travels');
  await ravi.screenshot('newer');
  await summaryField(desk).fill('Written by both');
  await desk.getByRole('button', { name: 'Save' }).click();
  await expect(desk.getByRole('list', { name: 'Summaries' })).toContainText('Heat travels');
  await expect(desk.getByRole('list', { name: 'Summaries' })).toContainText('Written by both');

  await desk.getByRole('tab', { name: 'Files' }).click();
  const chooser = ravi.page.waitForEvent('filechooser');
  // The phone has no room for copies, so the files are only on the server.
  await ravi.fillDevice('/lms/');
  await desk.getByRole('button', { name: 'Add Files' }).click();
  const names = ['warm.pdf', 'cold.pdf'];
  await (await chooser).setFiles(
    names.map(name => ({ name, mimeType: 'application/pdf', buffer: Buffer.alloc(5000, name) })),
  );
  for (const name of names) await desk.getByRole('button', { name: `Remove ${name}` }).waitFor();
  await ravi.page.reload();
  await ravi.open('Ravi Sen');
  const again = await openHeat(ravi);
  await again.getByRole('tab', { name: 'Files' }).click();
  await again.getByRole('button', { name: '2 files wait to be saved' }).click();
  await again.getByRole('button', { name: 'Save', exact: true }).click();
  for (const name of names) await expect(again.getByRole('list', { name: 'Notes' })).toContainText(name);
});

test('a reply that comes late is not shown in the next chapter, and a chapter that failed to load is tried again', async ({
  phone,
}) => {
  const nina = await phone(people.nina);
  const home = await nina.go('Learn');
  await home.getByRole('button', { name: /^Science/ }).click();
  // The call that loads the chapter "Heat" is held back at first.
  const heldCalls: Route[] = [];
  await nina.page.route(
    callsOf(courseService, 'lesson'),
    route => {
      heldCalls.push(route);
    },
    { times: 1 },
  );
  await home.getByRole('button', { name: /Heat/ }).click();
  await expect.poll(() => heldCalls.length).toBe(1);
  // When the call begins, the "Back" of the previous screen is still visible. The heading tells that the chapter is
  // open.
  await expect(home.getByRole('heading', { name: 'Heat' })).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  await home.getByRole('button', { name: /Nutrition/ }).click();
  await expect(home.getByRole('heading', { name: 'Food made of light' })).toBeVisible();
  // The page may have cancelled the call, which then can't go on.
  await heldCalls[0]!.continue().catch(() => {});
  await home.getByRole('tab', { name: 'Files' }).click();
  await expect(home.getByText('Leaf experiment.pdf')).toBeVisible();
  await home.getByRole('tab', { name: 'Summary' }).click();
  await expect(home.getByRole('heading', { name: 'Heat is on the move' })).toBeHidden();

  // The server can't be reached (502) when the next chapter is opened.
  await home.getByRole('button', { name: 'Back' }).click();
  await nina.page.route(callsOf(courseService, 'lesson'), route => route.fulfill({ status: 502 }), { times: 1 });
  await home.getByRole('button', { name: /Acids/ }).click();
  await home.getByRole('button', { name: 'Try again' }).click();
  await expect(home.getByRole('heading', { name: 'Sour and soapy' })).toBeVisible();
});

test('students search and find their recent topics where the settings say so', async ({ phone, server }) => {
  const nina = await phone(people.nina);
  const home = await nina.go('Learn');
  const searchField = home.getByLabel('Search chapter and topics');
  await expect(home.getByRole('button', { name: /^Science/ })).toBeVisible();
  await expect(searchField).toBeHidden();
  // Separately installed pages read the account from the page's address.
  const address = new URL(nina.frame('/lms/').url());
  expect(address.pathname).toMatch(/\/lms\/stu$/);
  expect(address.searchParams.get('glblOName')).toBe('Greenfield School');
  expect(address.searchParams.get('glblClsName')).toBe('7-B');
  // The app's settings leave the search out, so the story switches it on.
  await nina.frame('/lms/').evaluate(() => {
    window.OVConfig.learnSearch = true;
  });
  await home.getByRole('button', { name: 'Refresh' }).click();
  let searches = 0;
  nina.page.on('request', request => {
    if (callsOf(courseService, 'search').test(request.url())) searches++;
  });
  await searchField.pressSequentially('PLANTS');
  await expect(home.getByRole('list', { name: 'In Chapter' })).toHaveText('Nutrition in Plants');
  // The phone searches once, after the last letter.
  expect(searches).toBe(1);
  await home.getByRole('list', { name: 'In Chapter' }).getByRole('button').click();
  await expect(home.getByRole('list', { name: 'Topics' })).toContainText('Photosynthesis');
  // The list of topics doesn't hide the menu.
  await expect(nina.page.getByRole('navigation', { name: 'Modules' })).toBeVisible();
  await home.getByRole('button', { name: 'Back' }).click();
  await searchField.fill('plants');
  await home.getByRole('list', { name: 'In Topic' }).getByRole('button', { name: 'Plants that hunt' }).click();
  // Of the chapter's summaries only the one of this topic is shown.
  await expect(home.getByRole('heading', { name: 'A trap for insects' })).toBeVisible();
  await expect(home.getByRole('heading', { name: 'The recipe' })).toBeHidden();
  await home.getByRole('button', { name: 'Back' }).click();
  for (const topic of ['Indicators', 'Plants that hunt']) {
    await searchField.fill(topic);
    await home.getByRole('list', { name: 'In Topic' }).getByRole('button', { name: topic }).click();
    await home.getByRole('button', { name: 'Back' }).click();
  }
  await expect(home.getByRole('list', { name: 'Recent Topics' }).getByRole('listitem')).toHaveText([
    'Plants that hunt',
    'Indicators',
  ]);
  // Nina opened the topic "Indicators" before, and now its chapter. Each time the phone stored all topics of the chapter.
  // The search without a network, below, still has to find each topic only once.
  await home.getByRole('button', { name: /^Science/ }).click();
  await home.getByRole('button', { name: /Acids/ }).click();
  await expect(home.getByRole('heading', { name: 'Sour and soapy' })).toBeVisible();
  for (let screen = 0; screen < 2; screen++) await home.getByRole('button', { name: 'Back' }).click();
  const hits = home.getByRole('list', { name: 'In Topic' });
  const colourOfHit = () => hits.locator('[style]').getAttribute('style');
  await searchField.fill('neutral');
  await expect(hits).toHaveText('Neutralisation');
  const colourOfSubject = await colourOfHit();
  // The connection is lost. The first search that notices this already searches the phone's cache.
  await searchField.fill('');
  await server.stop();
  await searchField.fill('NEUTRAL');
  await expect(hits).toHaveText('Neutralisation');
  expect(await colourOfHit()).toBe(colourOfSubject);
});

test('the right to manage the courses comes and goes while the page is open', async ({ phone }) => {
  const [asha, isha] = await Promise.all([phone(people.asha), phone(people.isha)]);
  const desk = await isha.go('Learn');
  await expect(desk.getByText('You find the subjects here that you are an author of.')).toBeVisible();
  const office = asha.service(peopleService);
  const { id } = (await office.staff()).staff.find(({ name }) => name === 'Isha Nair')!;
  // "mLMS" is the right to manage the courses. The "@" separate four groups of rights, and the first three are empty.
  await office.changeRights({ member: id, access: '@@@mShare,mChat,mLMS' });
  await desk.getByRole('button', { name: 'Refresh' }).click();
  await expect(desk.getByLabel('Add Subject')).toBeVisible();
  await office.changeRights({ member: id, access: '@@@mShare,mChat' });
  // When the list of questions loads, the page also learns that the right is gone.
  await desk.getByRole('button', { name: /^Q&A/ }).click();
  await desk.getByRole('button', { name: 'Back' }).click();
  await expect(desk.getByLabel('Add Subject')).toBeHidden();
});

test('a chapter whose name is corrected after a lost reply is added once, and a new one scrolls into view', async ({
  phone,
}) => {
  const ravi = await phone(people.ravi);
  const courses = ravi.service(courseService);
  const { subjects } = await courses.subjects();
  const science = subjects.find(({ name }) => name === 'Science')!.key;
  // With so many chapters a new one is added below the edge of the screen.
  for (let unit = 1; unit <= 12; unit++) await courses.addChapter({ name: `Unit ${unit}`, subject: science });
  const desk = await ravi.go('Learn');
  await desk.getByRole('button', { name: /^Science/ }).click();
  const newChapter = desk.getByLabel('Add Chapter');
  // The server saves the misspelt name, but its reply is lost. The corrected name must not add a second chapter.
  await ravi.loseReply(callsOf(courseService, 'addChapter'));
  await newChapter.fill('Magnetsm');
  await newChapter.press('Enter');
  await expect(desk.getByRole('button', { name: /^Ch .*Magnetsm/ })).toBeAttached();
  await newChapter.fill('Magnetism');
  await newChapter.press('Enter');
  await expect(ravi.page.getByText('This was saved already')).toBeVisible();
  await expect(desk.getByRole('button', { name: /^Ch .*Magnet/ })).toHaveCount(1);
  await newChapter.fill('Last of all');
  await newChapter.press('Enter');
  const last = desk.getByRole('button', { name: /^Ch .*Last of all/ });
  await expect(last).toBeInViewport({ ratio: 1 });
  // The field for new chapters is below the list and must not cover the last chapter.
  const lastBox = (await last.boundingBox())!;
  const fieldBox = (await newChapter.boundingBox())!;
  expect(lastBox.y + lastBox.height).toBeLessThanOrEqual(fieldBox.y);
  await ravi.screenshot('chapter');
});

test('content that is synced again after a lost reply has what the head branch changed in between', async ({
  phone,
}) => {
  const asha = await phone(people.asha);
  const leela = await phone(people.leela);
  const imports = leela.service(importService);
  const [schoolClass] = (await imports.headContentClasses()).classes;
  const [subject] = (await imports.headContents({ schoolClass: schoolClass!.key })).subjects;
  await imports.takeContents({ subjects: [subject!.key], ownClass: schoolClass!.ownClass });

  const learning = await leela.go('Learn');
  await learning.getByRole('tab', { name: 'More' }).click();
  await learning.getByRole('button', { name: 'Import' }).click();
  const sync = learning.getByRole('button', { name: /^Sync Content/ });
  await leela.saveAndLoseReply(callsOf(importService, 'syncContents'), () => sync.click());
  const head = asha.service(courseService);
  const [chapter] = (await head.chapters({ subject: subject!.key })).chapters;
  await head.renameChapter({ name: 'Stories of the sea', chapter: chapter!.key });
  await sync.click();
  await expect(leela.page.getByText('Synced Successfully')).toBeVisible();
  const branch = leela.service(courseService);
  const copy = (await branch.subjects()).subjects.find(({ name }) => name === subject!.name)!;
  expect((await branch.chapters({ subject: copy.key })).chapters[0]!.name).toBe('Stories of the sea');
});
