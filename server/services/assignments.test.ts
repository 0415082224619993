import assert from 'node:assert/strict';
import { before, test } from 'node:test';
import { commonCodes } from '../../contract/codes.ts';
import { orgTypes, roles } from '../../contract/records.ts';
import { assignmentService, limits, reviewedText } from '../../contract/services/assignments.ts';
import { courseService } from '../../contract/services/courses.ts';
import { feedService, newsKind } from '../../contract/services/feed.ts';
import { peopleService, placeService } from '../../contract/services/people.ts';
import { dayLength, momentOf, now, plusDays, setClock, today } from '../domain/clock.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, openDemo, refused, resetClock } from '../testing.ts';

before(openDemo);
/** The first day of this month, by which calls name the month. */
const thisMonth = () => `${today().slice(0, 7)}-01`;

const ravi = () => actAs(demoPhones.ravi).service(assignmentService);
const nina = () => actAs(demoPhones.nina).service(assignmentService);
// Meera's brother uses the same phone number.
const meera = () => actAs(demoPhones.meera, ({ firstName }) => firstName === 'Meera').service(assignmentService);

/** What the form sends when a worksheet of the demo is handed out to all students of 7 B. */
async function filledForm() {
  const { subjects } = await actAs(demoPhones.ravi).service(courseService).subjects();
  const subject = subjects.find(({ name }) => name === 'English')!.key;
  const { chapters, places } = await ravi().chaptersAndPlaces({ subject });
  const chapter = chapters.find(({ name }) => name === 'Poems to Read Aloud')!.key;
  const [file] = (await ravi().worksheets({ chapter })).worksheets;
  const place = places.find(({ name }) => name === '7-B')!.key;
  const students = (await ravi().students({ place })).students;
  const typed = { title: 'Rhymes', instructions: '', due: today() };
  return { subject, chapter, file: file!.key, place, students: students.map(({ key }) => key), ...typed };
}
const findByTitle = <Row extends { title: string }>(rows: Row[], title = 'Rhymes') =>
  rows.find(row => row.title === title);
/** An assignment of the demo, which Ravi has given to the students of 7 B. */
const leafExperiment = 'Half a leaf in the dark';
// These two lists have the assignments of all months, so the month is empty.
const runningAssignments = async () => (await ravi().assignments({ kind: 'running', month: '' })).assignments;
const openAssignments = async () => (await nina().givenAssignments({ kind: 'open', month: '' })).assignments;

test('an assignment goes to the chosen students, is answered once, given back and accepted', async () => {
  const form = await filledForm();
  await ravi().addAssignment(form);
  const waiting = findByTitle(await openAssignments())!;
  assert.deepEqual([waiting.subject, waiting.state, waiting.due], ['English', 'open', `${today()} 23:59:59`]);

  const answer = { text: ' Time, rhyme ', files: '', submission: waiting.submission };
  const blank = nina().submitAssignment({ ...answer, text: '  ' });
  await assert.rejects(blank, refused(commonCodes.notValid), 'an answer of blanks');
  const tooLong = nina().submitAssignment({ ...answer, text: 'x'.repeat(limits.text + 1) });
  await assert.rejects(tooLong, refused(commonCodes.notValid), 'an answer that is too long');
  await assert.rejects(meera().submitAssignment(answer), refused(commonCodes.notAllowed), "Nina's, not Meera's");
  await nina().submitAssignment(answer);
  await assert.rejects(nina().submitAssignment(answer), refused(commonCodes.withReason), 'it is submitted already');

  const teachersRow = async () => findByTitle(await runningAssignments())!;
  // The other student of 7 B has not answered yet.
  assert.deepEqual([(await teachersRow()).submitted, (await teachersRow()).reviewed], ['1/2', '0/2']);
  const submission = async () =>
    (await ravi().assignment({ assignment: (await teachersRow()).key })).submissions.find(({ student }) =>
      student.startsWith('Nina Paul'),
    )!;
  assert.deepEqual([(await submission()).state, (await submission()).text], ['sent', 'Time, rhyme']);

  const review = { accepted: false, rating: 2, comment: 'Two more, please', submission: (await submission()).key };
  await assert.rejects(
    ravi().reviewSubmission({ ...review, rating: 6 }),
    refused(commonCodes.notValid),
    'there are only five stars',
  );
  await ravi().reviewSubmission(review);
  const back = findByTitle(await openAssignments())!;
  assert.deepEqual([back.remark, back.rating], ['Two more, please', 2]);
  await assert.rejects(ravi().reviewSubmission(review), refused(commonCodes.notAllowed), 'no new answer yet');
  await nina().submitAssignment({ ...answer, text: 'Time & rhyme,\n<climb>' });
  // For the student, an answer is "open" until the teacher has reviewed it.
  assert.equal((await nina().assignment({ assignment: waiting.key })).submissions[0]?.state, 'open');
  const listed = async () =>
    findByTitle((await nina().givenAssignments({ kind: 'submitted', month: thisMonth() })).assignments);
  assert.equal((await listed())?.rating, 0, 'the stars were for the first answer');
  await ravi().reviewSubmission({ ...review, accepted: true, rating: 5 });
  assert.equal((await teachersRow()).reviewed, '1/2');
  assert.deepEqual([(await listed())?.state, (await listed())?.rating], ['accepted', 5]);

  // A colleague whose screen still shows the answer without these stars can't replace them unseen.
  const seenBefore = reviewedText({ ...(await submission()), state: 'sent', rating: 2, comment: review.comment });
  const reviewAgain = (seen: string) => ravi().reviewSubmission({ ...review, accepted: true, rating: 1, seen });
  await assert.rejects(reviewAgain(seenBefore), refused(commonCodes.changedMeanwhile));
  await reviewAgain(reviewedText(await submission()));
  assert.equal((await listed())?.rating, 1);
});

test('an assignment can’t be due in the past, and is listed from the month in which it was given to that of late answers', async () => {
  const form = await filledForm();
  await assert.rejects(ravi().addAssignment({ ...form, due: '2020-05-01' }), refused(commonCodes.withReason));
  await ravi().addAssignment({ ...form, title: 'Limericks' });
  // Its last day was moved to an earlier month.
  store.run("update assignment set due = '2020-05-01' where title = 'Limericks'");
  const row = findByTitle((await ravi().assignments({ kind: 'over', month: thisMonth() })).assignments, 'Limericks')!;
  assert.ok(findByTitle((await nina().givenAssignments({ kind: 'all', month: thisMonth() })).assignments, 'Limericks'));
  const typed = { assignment: row.key, title: 'Odes', due: row.due, instructions: '' };
  await ravi().changeAssignment({ ...typed, changed: 'title', seen: ['Limericks'] });
  // The day that is stored lies in the past and may stay, but no other past day is accepted.
  const older = ravi().changeAssignment({ ...typed, due: '2020-04-01', changed: 'due', seen: ['2020-05-01'] });
  await assert.rejects(older, refused(commonCodes.withReason));

  // Nina answers two months late. Her teacher finds the answer in the month that the page opens with.
  const { submission } = findByTitle(await openAssignments(), 'Odes')!;
  store.run("update assignment set created = ? where title = 'Odes'", now() - 60 * dayLength);
  const ofThisMonth = async () =>
    findByTitle((await ravi().assignments({ kind: 'over', month: thisMonth() })).assignments, 'Odes');
  assert.equal(await ofThisMonth(), undefined);
  await nina().submitAssignment({ text: 'O rain', files: '', submission });
  assert.equal((await ofThisMonth())?.submitted, '1/2');
});

test('two who change one assignment are told of newer texts', async () => {
  const { key: assignment, ...row } = findByTitle(await runningAssignments(), leafExperiment)!;
  // The row also has the time, "2026-02-28 23:59:59".
  const due = row.due.slice(0, 10);
  const fields = { assignment, title: row.title, due, instructions: row.instructions };
  const asha = actAs(demoPhones.asha).service(assignmentService);
  const changeInstructions = (person: typeof asha, instructions: string, before: string) =>
    person.changeAssignment({ ...fields, instructions, changed: 'instructions', seen: [before] });
  const changeDue = (person: typeof asha, newDue: string, before: string) =>
    person.changeAssignment({ ...fields, due: newDue, changed: 'due', seen: [before] });
  await changeInstructions(asha, 'Hers', row.instructions);
  await changeDue(asha, '2099-01-01', due);
  await assert.rejects(changeInstructions(ravi(), 'His', row.instructions), refused(commonCodes.changedMeanwhile));
  await assert.rejects(changeDue(ravi(), '2099-01-02', due), refused(commonCodes.changedMeanwhile));
  // With her text in `seen`, the call tells that he has read it, so he may replace it.
  await changeInstructions(ravi(), 'His', 'Hers');
  await changeDue(ravi(), due, '2099-01-01');
});

test('an answer to a deleted assignment is not handed in for the one that was given in its place', async () => {
  const form = await filledForm();
  await ravi().addAssignment({ ...form, title: 'Wrong poem' });
  const given = findByTitle(await openAssignments(), 'Wrong poem')!;
  const wrongRow = findByTitle(await runningAssignments(), 'Wrong poem')!;
  await ravi().deleteAssignment({ assignment: wrongRow.key, seen: wrongRow.submitted });
  await ravi().addAssignment({ ...form, title: 'Right poem' });
  const isDeleted = { message: 'This assignment was deleted meanwhile.' };
  const answer = { text: 'Rain', files: '', submission: given.submission };
  await assert.rejects(nina().submitAssignment(answer), isDeleted);
  // A colleague whose list still shows the deleted assignment may try to delete it again.
  await assert.rejects(ravi().deleteAssignment({ assignment: wrongRow.key, seen: wrongRow.submitted }), isDeleted);
  assert.equal(findByTitle(await openAssignments(), 'Right poem')?.state, 'open');
});

test('an assignment is shown to its students, each with their own answer, to its teacher and to administrators', async () => {
  const given = findByTitle(await openAssignments(), leafExperiment)!;
  const { submissions, files } = await nina().assignment({ assignment: given.key });
  assert.deepEqual(
    [submissions.map(({ account }) => account), files[0]?.name],
    [[actAs(demoPhones.nina).account.member], 'Leaf experiment.pdf'],
  );
  const strangers = {
    'a student of 7 A': demoPhones.maya,
    'a teacher who did not hand it out': demoPhones.isha,
    'the administrator of another institute': demoPhones.omar,
  };
  for (const [stranger, phone] of Object.entries(strangers)) {
    await assert.rejects(
      actAs(phone).service(assignmentService).assignment({ assignment: given.key }),
      refused(commonCodes.notAllowed),
      stranger,
    );
  }
  const seenByAsha = await actAs(demoPhones.asha)
    .service(assignmentService)
    .assignments({ kind: 'running', month: '' });
  assert.equal(findByTitle(seenByAsha.assignments, leafExperiment)?.mayChange, true);
});

test('the form takes one chapter, its worksheet and students of one class', async () => {
  const form = await filledForm();
  const { chapters } = await ravi().chaptersAndPlaces({ subject: form.subject });
  const otherChapter = chapters.find(({ key }) => key !== form.chapter)!.key;
  const studentOfOtherClass = store.one<{ id: number }>(
    'select a.id from account a join person p on p.id = a.person where p.phone = ?',
    demoPhones.maya,
  )!;
  const refusedEntries = {
    'a title of blanks': { title: ' ' },
    'a title that is too long': { title: 'x'.repeat(limits.title + 1) },
    'a day that does not exist': { due: '2026-02-30' },
    'no students': { students: [] },
    'a student of another class': { students: [String(studentOfOtherClass.id)] },
    'a chapter without this worksheet': { chapter: otherChapter },
  };
  for (const [fault, entry] of Object.entries(refusedEntries))
    await assert.rejects(ravi().addAssignment({ ...form, ...entry }), refused(commonCodes.notValid), fault);

  // A call for students of this class and of another one is not refused: somebody may have changed classes since the form
  // was opened. Only those who are in the class get the assignment.
  const students = [...form.students, String(studentOfOtherClass.id)];
  await ravi().addAssignment({ ...form, students, title: 'For who is left' });
  assert.equal(findByTitle(await runningAssignments(), 'For who is left')?.submitted, `0/${form.students.length}`);
});

test('an assignment is not for students whom their batches don’t let sign in any more', async () => {
  // Ravi signs in each time, because the clock is put forward by years.
  async function countStudents() {
    const teacher = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.coaching);
    const [subject] = (await teacher.service(courseService).subjects()).subjects;
    const assignments = teacher.service(assignmentService);
    const { places } = await assignments.chaptersAndPlaces({ subject: subject!.key });
    const morning = places.find(({ name }) => name === 'Science 11-Morning')!.key;
    return (await assignments.students({ place: morning })).students.length;
  }
  assert.notEqual(await countStudents(), 0);
  // All batches of the demo have ended long ago.
  setClock(momentOf('2030-06-15', '12:00'));
  assert.equal(await countStudents(), 0);
  resetClock();
});

test('a worksheet that was deleted from its chapter is kept until its assignment is deleted, too', async () => {
  const row = findByTitle(await runningAssignments(), leafExperiment)!;
  const [file] = (await ravi().assignment({ assignment: row.key })).files;
  const given = findByTitle(await openAssignments(), leafExperiment)!;
  const fileExists = () => !!store.one('select 1 from file where id = ?', file!.file);
  await actAs(demoPhones.ravi).service(courseService).deleteFile({ chapterFile: file!.key });
  assert.ok(fileExists());
  await assert.rejects(
    ravi().deleteAssignment({ assignment: row.key, seen: '9/9' }),
    refused(commonCodes.changedMeanwhile),
    'the page shows an outdated count of submissions',
  );
  await ravi().deleteAssignment({ assignment: row.key, seen: row.submitted });
  assert.ok(!fileExists());
  // A student who still has the deleted assignment on the screen is told so.
  await assert.rejects(nina().assignment({ assignment: given.key }), refused(commonCodes.withReason));
  await assert.rejects(
    nina().submitAssignment({ text: 'Brown', files: '', submission: given.submission }),
    refused(commonCodes.withReason),
  );
});

test('whoever has left the class need not answer its assignments, but keeps the answers', async () => {
  const asha = actAs(demoPhones.asha);
  const { places } = await asha.service(placeService).places({ counts: 'everybody' });
  const idOf = (className: string, section: string) =>
    places.find(place => place.className === className && place.name === section)!.id;
  const member = actAs(demoPhones.nina).account.member!;
  const unchanged = { first: '', last: '', phones: '', mail: '', mother: '', father: '', address: '' };
  const move = (from: string, to: string) =>
    asha
      .service(peopleService)
      .changeDetails({ ...unchanged, from, to, changed: 'place', member, role: roles.student });
  const title = 'For 7 B';
  await ravi().addAssignment({ ...(await filledForm()), title });
  const submitted = async () => findByTitle(await runningAssignments(), title)?.submitted;
  assert.equal(await submitted(), '0/2');
  const waiting = findByTitle(await openAssignments(), title)!;

  await move(idOf('7', 'B'), idOf('8', 'A'));
  assert.deepEqual([await submitted(), await openAssignments()], ['0/1', []]);
  await move(idOf('8', 'A'), idOf('7', 'B'));
  assert.equal(await submitted(), '0/2');
  await nina().submitAssignment({ text: 'It is pale', files: '', submission: waiting.submission });
  await move(idOf('7', 'B'), idOf('8', 'A'));
  assert.equal(await submitted(), '1/2');
  await move(idOf('8', 'A'), idOf('7', 'B'));
});

test('when an assignment is deleted, its news say so, unless its last day is over', async () => {
  const newest = async () =>
    (await actAs(demoPhones.nina).service(feedService).studentFeed({ after: 0 })).items
      .filter(({ title }) => newsKind(title) === 'Assignment')
      .map(({ text }) => text)
      .slice(0, 2);
  const before = await newest();
  const add = async (title: string) => {
    await ravi().addAssignment({ ...(await filledForm()), title });
    return findByTitle(await runningAssignments(), title)!.key;
  };
  const first = await add('Wrong class');
  assert.deepEqual(await newest(), ['English: Wrong class', before[0]]);
  await ravi().deleteAssignment({ assignment: first });
  assert.deepEqual(await newest(), ['English: Wrong class was taken back.', before[0]]);
  const second = await add('Last week');
  setClock(momentOf(plusDays(today(), 7), '12:00'));
  await ravi().deleteAssignment({ assignment: second });
  assert.deepEqual(await newest(), ['English: Last week', 'English: Wrong class was taken back.']);
  resetClock();
});
