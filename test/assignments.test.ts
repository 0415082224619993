import { courseService } from '../contract/services/courses.ts';
import { type DemoPerson, dayFrom, expect, holdUploads, Person, people, signInAtDesk, test } from './fixture.ts';

async function openAssignments(person: Person, { number, account }: DemoPerson) {
  await person.signIn(number);
  await person.open(account);
  const learning = await person.go('Learn');
  await learning.getByRole('button', { name: /^Assignment/ }).click();
  return learning;
}

test('a teacher hands out a worksheet, a student answers it with a file, and it is given back and accepted', async ({
  person,
}) => {
  const ravi = await person();
  const nina = await person();
  const teacher = await openAssignments(ravi, people.ravi);
  await teacher.getByRole('button', { name: 'Assign Assignment' }).click();
  await teacher.getByLabel('Assignment Title').fill('Three similes');
  const subject = teacher.getByRole('combobox', { name: 'Subject', exact: true });
  const chapter = teacher.getByRole('combobox', { name: 'Chapter', exact: true });
  await subject.selectOption('English');
  await chapter.selectOption('Poems to Read Aloud');
  // He takes the subject back. No chapters are being loaded then, so their list must not wait for any.
  await subject.selectOption('');
  await expect(chapter).toBeEnabled();
  await subject.selectOption('English');
  await chapter.selectOption('Poems to Read Aloud');
  await teacher.getByRole('button', { name: 'Save' }).click();
  await expect(teacher.getByText('Please select Assignment')).toBeVisible();
  await teacher.getByRole('combobox', { name: 'Assignment', exact: true }).selectOption('Write your own simile.pdf');
  await teacher.getByRole('combobox', { name: 'Class', exact: true }).selectOption('7-B');
  // On a phone the whole class is ticked at first. The worksheet is not for Meera, so only Nina gets it.
  await teacher.getByRole('checkbox', { name: 'Meera Das' }).click();
  await teacher.getByLabel('Submit By').fill(dayFrom(2));
  await teacher.getByLabel('Instructions').fill('One of them about the rain.');
  // He leaves the form before it is saved. When he opens it again, it still has his entries.
  await teacher.getByRole('button', { name: 'Back' }).click();
  await teacher.getByRole('button', { name: 'Assign Assignment' }).click();
  await expect(teacher.getByRole('checkbox', { name: 'Nina Paul' })).toBeChecked();
  await expect(teacher.getByRole('checkbox', { name: 'Meera Das' })).not.toBeChecked();
  await teacher.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('Created Successfully')).toBeVisible();
  await teacher.getByRole('button', { name: 'Back' }).click();
  const assignment = teacher.getByRole('listitem').filter({ hasText: 'Three similes (English)' });
  await expect(assignment).toContainText('0/1 Submitted');

  const student = await openAssignments(nina, people.nina);
  const openAnswer = async (phone: typeof student) => {
    await phone.getByRole('button', { name: /Three similes/ }).click();
    await phone.getByRole('button', { name: 'Upload Assignment' }).click();
    return phone.getByPlaceholder('Type Your Answer Here');
  };
  const writeAnswer = async (text: string) => (await openAnswer(student)).fill(text);
  // She begins on her mother's phone, and then goes on with her own.
  const mothersPhone = await person();
  const begun = await openAssignments(mothersPhone, people.nina);
  await (await openAnswer(begun)).fill('Rain like');
  const send = async () => {
    await student.getByRole('button', { name: 'Save' }).click();
    await student.getByRole('button', { name: 'Yes' }).click();
    await expect(student.getByRole('button', { name: /Three similes/ })).toBeHidden();
  };
  await writeAnswer('Rain like a thousand small drums.');
  const chooser = nina.page.waitForEvent('filechooser');
  await student.getByRole('button', { name: 'Document' }).click();
  await (await chooser).setFiles({
    name: 'similes.docx',
    mimeType: 'application/msword',
    buffer: Buffer.from('Like rain'),
  });
  await student.getByRole('button', { name: 'Remove similes.docx' }).waitFor();
  await send();
  // Learn counts her active assignments. She goes to another page, and will see the new count when she comes back.
  await student.getByRole('button', { name: 'Back' }).click();
  const counter = student.getByRole('button', { name: /^Assignment/ });
  const { active } = (await nina.service(courseService).figures()).assignments[0]!;
  await expect(counter).toContainText(`${active} Active`);
  await nina.go('Erp');

  const review = async (stars: number, comment: string, decision: string) => {
    await teacher.getByRole('button', { name: 'Review Nina Paul' }).click();
    await teacher.getByRole('radio', { name: `${stars} of 5 stars` }).click();
    await teacher.getByPlaceholder('Type your comment').fill(comment);
    await teacher.getByRole('button', { name: decision }).click();
    await teacher.getByRole('button', { name: 'Yes' }).click();
    await expect(teacher.getByRole('img', { name: `${stars} of 5 stars` })).toBeVisible();
  };

  const classFilter = teacher.getByRole('combobox', { name: 'Class', exact: true });
  await classFilter.selectOption('7-B');
  await assignment.getByRole('button', { name: /^Three similes/ }).click();
  await teacher.getByRole('button', { name: 'Review Nina Paul' }).waitFor();
  // His list is older than her answer. When he comes back to it, it counts the answer too.
  await teacher.getByRole('button', { name: 'Back' }).click();
  await expect(assignment).toContainText('1/1 Submitted');
  await assignment.getByRole('button', { name: /^Three similes/ }).click();
  await teacher.getByRole('button', { name: 'Review Nina Paul' }).click();
  await expect(teacher.getByText('Rain like a thousand small drums.')).toBeVisible();
  await expect(teacher.getByText('similes.docx')).toBeVisible();
  // He goes back before he has decided. When he opens the review again, it still has his comment.
  const comment = teacher.getByPlaceholder('Type your comment');
  await comment.fill('Lovely.');
  await teacher.getByRole('button', { name: 'Back' }).click();
  await teacher.getByRole('button', { name: 'Review Nina Paul' }).click();
  await expect(comment).toHaveValue('Lovely.');
  await teacher.getByRole('button', { name: 'Back' }).click();
  await review(3, 'Lovely. Where are the other two?', 'Reassign');
  await expect(teacher.getByText('Given back')).toBeVisible();
  await ravi.screenshot('assignment');

  // She comes back to Learn. The assignment waits for her again, so it counts as active.
  await nina.go('Learn');
  await expect(counter).toContainText(`${Number(active) + 1} Active`);
  await counter.click();
  await expect(student.getByText('Where are the other two?')).toBeVisible();
  // The other phone still has what she began there, and offers what she has sent.
  await mothersPhone.page.reload();
  await mothersPhone.open(people.nina.account);
  await (await mothersPhone.go('Learn')).getByRole('button', { name: /^Assignment/ }).click();
  const beginning = await openAnswer(begun);
  await expect(beginning).toHaveValue('Rain like');
  await begun.getByRole('button', { name: 'Take this' }).click();
  await expect(beginning).toHaveValue('Rain like a thousand small drums.');
  await writeAnswer('Rain like drums, fog like wool, sun like a coin.');
  // The file of her first answer is still attached, and can be opened.
  await expect(student.getByRole('button', { name: 'Remove similes.docx' })).toBeVisible();
  const opened = nina.page.waitForEvent('download');
  await student.getByRole('button', { name: /^similes.docx/ }).click();
  expect((await opened).suggestedFilename()).toBe('similes.docx');
  await send();
  // He has left the assignment open. When he looks at his phone again, the new answer can be reviewed.
  await ravi.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(teacher.getByRole('button', { name: 'Review Nina Paul' })).toBeVisible();
  await teacher.getByRole('button', { name: 'Back' }).click();
  await expect(classFilter).toHaveValue('7-B');
  await assignment.getByRole('button', { name: /^Three similes/ }).click();
  await review(5, 'Perfect.', 'Accept');
  await student.getByRole('tab', { name: 'Submitted' }).click();
  const acceptedAnswer = student.getByRole('listitem').filter({ hasText: 'Three similes' });
  await expect(acceptedAnswer.getByRole('img', { name: '5 of 5 stars' })).toBeVisible();
  await expect(acceptedAnswer).toContainText('Perfect.');
  // The list offers the months of the academic session. The arrows also lead to earlier months.
  const months = student.getByRole('combobox', { name: 'Month' }).getByRole('option');
  await expect(months).toHaveCount(12);
  await expect(months.first()).toContainText('Apr');
  await student.getByRole('combobox', { name: 'Month' }).selectOption({ index: 0 });
  await student.getByRole('button', { name: 'Previous month' }).click();
  await expect(student.getByRole('status').filter({ hasText: 'Mar' })).toBeVisible();
});

test('a teacher of two sections, who has English in two classes, finds the assignments of one section', async ({
  phone,
}) => {
  // Class 8 has an English of its own.
  const office = (await phone(people.asha)).service(courseService);
  const { key: subject } = await office.addSubject({ name: 'English', colour: 'pink' });
  const { classes } = await office.classesOfSubject({ subject });
  await office.linkClass({ subject, schoolClass: classes.find(({ name }) => name === '8')!.key });
  const { authors } = await office.authorsOfSubject({ subject });
  await office.linkAuthor({ subject, author: authors.find(({ name }) => name === 'Ravi Sen')!.key });

  const ravi = await phone(people.ravi);
  const teacher = await ravi.go('Learn');
  await teacher.getByRole('button', { name: /^Assignment/ }).click();
  await teacher.getByRole('button', { name: 'Assign Assignment' }).click();
  const choose = (field: string, option: string) =>
    teacher.getByRole('combobox', { name: field, exact: true }).selectOption(option);
  await teacher.getByLabel('Assignment Title').fill('Three similes');
  await choose('Subject', 'English (7)');
  await choose('Chapter', 'Poems to Read Aloud');
  await choose('Assignment', 'Write your own simile.pdf');
  await choose('Class', '7-A');
  await teacher.getByLabel('Submit By').fill(dayFrom(2));
  await expect(teacher.getByRole('checkbox', { name: 'Maya Joshi' })).toBeChecked();
  await teacher.getByRole('button', { name: 'Save' }).click();
  await expect(ravi.page.getByText('Created Successfully')).toBeVisible();
  await teacher.getByRole('button', { name: 'Back' }).click();

  const assignments = teacher.getByRole('list', { name: 'Assignments' });
  await choose('Class', '7-A');
  await expect(assignments.getByRole('listitem')).toHaveText([/Three similes.*7-A/s]);
  await choose('Class', '7-B');
  await expect(assignments).toContainText('Half a leaf');
  await expect(assignments).not.toContainText('7-A');
  // After he has deleted the only one of 7-A, he sees the others again.
  await choose('Class', '7-A');
  await teacher.getByRole('button', { name: 'Options, Three similes' }).click();
  await teacher.getByRole('button', { name: 'Delete' }).click();
  await teacher.getByRole('button', { name: 'Yes' }).click();
  await expect(assignments).toContainText('Half a leaf');
});

test('at a desk, students are found in their class by name', async ({ page, server }) => {
  await page.setViewportSize({ width: 1280, height: 800 });
  await signInAtDesk(page, server, people.ravi.number);
  await page.getByRole('button', { name: /Greenfield/ }).click();
  await page.getByRole('button', { name: 'Learn' }).click();
  const learning = page.frameLocator('iframe[title="Learn"]');
  await learning.getByRole('button', { name: 'Assignment', exact: true }).click();
  await learning.getByRole('button', { name: 'Assign Assignment' }).first().click();
  await learning.getByRole('combobox', { name: 'Subject', exact: true }).selectOption('English');
  await learning.getByRole('combobox', { name: 'Class', exact: true }).selectOption('7-B');
  const meera = learning.getByRole('checkbox', { name: 'Meera Das' });
  const nina = learning.getByRole('checkbox', { name: 'Nina Paul' });
  // At a desk nobody is ticked at first.
  await expect(meera).not.toBeChecked();
  const search = learning.getByRole('searchbox', { name: 'Search student' });
  for (const [typed, found, other] of [
    ['nin', nina, meera],
    ['meer', meera, nina],
  ] as const) {
    await search.fill(typed);
    await expect(found).toBeVisible();
    await expect(other).toBeHidden();
    // Enter ticks the student who was found.
    await search.press('Enter');
    await expect(search).toHaveValue('');
  }
  await expect(meera).toBeChecked();
  await expect(nina).toBeChecked();
  // Enter in the search field has not tried to save the form: an empty title would be marked as invalid.
  await expect(learning.getByLabel('Assignment Title')).toHaveAttribute('aria-invalid', 'false');
});

test('a student who changes tabs without a network can go back to the list that was there', async ({ person }) => {
  const nina = await person();
  const student = await openAssignments(nina, people.nina);
  const given = student.getByRole('list', { name: 'Assignments' }).getByRole('listitem');
  await expect(given).not.toHaveCount(0);
  const before = await given.allTextContents();
  await nina.go('Erp');
  await nina.page.context().setOffline(true);
  await nina.go('Learn');
  await student.getByRole('tab', { name: 'Submitted' }).click();
  await expect(student.getByText('This list could not be loaded.')).toBeVisible();
  await student.getByRole('tab', { name: 'Pending' }).click();
  await expect(given).toHaveText(before);
});

test('a student goes on with an answer in another window, and its text and its file stay together', async ({
  person,
  server,
}) => {
  const first = await person();
  const second = new Person(await first.page.context().newPage(), server);
  const useHere = ({ page }: Person) => page.getByRole('button', { name: 'Use it here' }).click();
  const inFirst = await openAssignments(first, people.nina);
  const answerIn = (learning: typeof inFirst) => learning.getByPlaceholder('Type Your Answer Here');
  const openAnswer = (learning: typeof inFirst) => learning.getByRole('button', { name: 'Upload Assignment' }).click();
  await inFirst.getByRole('button', { name: /Half a leaf/ }).click();
  await openAnswer(inFirst);
  // Until the form is there, the last "Back" is that of the screen below it.
  await answerIn(inFirst).waitFor();
  await inFirst.getByRole('button', { name: 'Back' }).last().click();

  await second.page.goto(server.url);
  await second.open(people.nina.account);
  const inSecond = await second.go('Learn');
  await inSecond.getByRole('button', { name: /^Assignment/ }).click();
  await inSecond.getByRole('button', { name: /Half a leaf/ }).click();
  await openAnswer(inSecond);
  await answerIn(inSecond).fill('It stays');

  await useHere(first);
  await openAnswer(inFirst);
  await expect(answerIn(inFirst)).toHaveValue('It stays');
  const finishUpload = await holdUploads(first);
  const chooser = first.page.waitForEvent('filechooser');
  await inFirst.getByRole('button', { name: 'Document' }).click();
  await (await chooser).setFiles({ name: 'leaf.pdf', mimeType: 'application/pdf', buffer: Buffer.from('Leaf') });
  await expect(inFirst.getByText('leaf.pdf')).toBeVisible();

  await useHere(second);
  await answerIn(inSecond).fill('It stays white.');
  finishUpload();
  await expect(inSecond.getByRole('button', { name: 'Remove leaf.pdf' })).toBeVisible();
  await useHere(first);
  await expect(answerIn(inFirst)).toHaveValue('It stays white.');
  await expect(inFirst.getByRole('button', { name: 'Remove leaf.pdf' })).toBeVisible();
});
