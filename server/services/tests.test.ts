import assert from 'node:assert/strict';
import { afterEach, before, test } from 'node:test';
import { commonCodes, learningCodes } from '../../contract/codes.ts';
import { ranked } from '../../contract/ranking.ts';
import { orgTypes } from '../../contract/records.ts';
import { batchService } from '../../contract/services/batches.ts';
import { chapterTestService, type GivenChapterTest } from '../../contract/services/chapter-tests.ts';
import { courseService } from '../../contract/services/courses.ts';
import { enrolmentService } from '../../contract/services/enrolments.ts';
import {
  answersShown,
  noChoice,
  testBelongsTo,
  testService,
  unusedOption,
  withheld,
} from '../../contract/services/tests.ts';
import { decodeReply, encodeRequest } from '../../contract/wire.ts';
import { dayLength, daysAgo, minute, now, setClock, wireTime } from '../domain/clock.ts';
import { answerRequest } from '../remoting.ts';
import { store } from '../store/store.ts';
import { actAs, demoPhones, joinSecondBatch, noSignIn, openDemo, refused, resetClock } from '../testing.ts';

before(openDemo);
afterEach(resetClock);

// Ravi is a teacher, Lena a student, and Omar the administrator.
const staff = person(demoPhones.ravi);
const lena = person(demoPhones.lena);
const omar = person(demoPhones.omar);
/** A person of the coaching institute, with the services that these tests call. */
function person(phone: string) {
  const acting = () => actAs(phone, ({ type }) => type === orgTypes.coaching);
  return {
    tests: () => acting().service(testService),
    chapterTests: () => acting().service(chapterTestService),
    courses: () => acting().service(courseService),
  };
}

const physics = async () => (await staff.courses().subjects()).subjects.find(({ name }) => name === 'Physics')!.key;
const batch = async () => (await staff.courses().batches()).batches.find(({ name }) => name === 'Morning')!.id;
/** The test with this title in Lena's list. */
const testOfLena = async (title: string) =>
  (await lena.courses().studiedChapters({ subject: await physics(), section: '', class: '' })).tests.find(
    row => row.title === title,
  );
/** What the form for a new test sends. Staff publish the right answers of this test by hand. */
const newTest = { title: 'Light', text: 'Mirrors', options: 3, reveal: answersShown.byHand, rows: 0 };
/** A question of a quiz with three options, of which the first is right. */
const question = { text: 'Which is brightest?', option1: 'Sun', option2: 'Moon', option3: 'Venus', correct: 1 };
const noFurtherOptions = { option4: unusedOption, option5: unusedOption };
/**
 * The old values that a page sends when somebody changes a test or question. Without any, the server doesn't check
 * whether a colleague has changed something meanwhile.
 */
const seen: string[] = [];
/** For choices that are sent without the times when they were made, the server takes the time of the call. */
const justNow: number[] = [];

/**
 * Adds a test with three questions and schedules it for tomorrow from 10:00 to 11:00. Returns the key of the test that
 * staff wrote as `master`, and the key of the batch's copy as `test`.
 */
async function scheduleTest(type: 'quiz' | 'sheet', title: string, more = {}) {
  const subject = await physics();
  const { key: master } = await staff.tests().addTest({ ...newTest, ...more, title, type, subject, rows: 3 });
  if (type === 'quiz') {
    for (const text of ['One?', 'Two?', 'Three?'])
      await staff.tests().addQuestion({ ...question, ...noFurtherOptions, text, test: master });
  } else {
    const { rows } = await staff.tests().answerKey({ test: master });
    // Option 1 is right in the first two rows. The third has no right answer yet.
    await staff.tests().saveKey({ rows: rows.map(({ key }) => key), correct: [1, 1, null] });
  }
  const date = daysAgo(-1);
  const times = { day: date, start: '10:00:00', end: '11:00:00' };
  const { key } = await staff
    .tests()
    .schedule({ ...times, test: master, batch: await batch(), type, belongsTo: testBelongsTo.subject });
  return { master, test: key, starts: Date.parse(`${date}T10:00:00+05:30`) };
}
/** Lena starts a test or continues it. The server needs neither `first` nor `belongsTo`. */
const start = (test: string) => lena.tests().start({ test, first: true, belongsTo: testBelongsTo.subject });
/** The tests that Lena sees in a chapter, with her own results. The server looks only at `lesson`. */
const testsInChapter = async (chapter: string) =>
  (await lena.courses().lesson({ lesson: chapter, context: '', flag: 'A', chapter })).tests as GivenChapterTest[];
/** The other parameters of `takers`, which loads the results of a test. */
const resultParams = { section: '', type: 'quiz' };

test("a quiz runs by the server's clock, is submitted once and hides the right answers until then", async () => {
  const { test: quiz, starts } = await scheduleTest('quiz', 'Light', { reveal: answersShown.atOnce });
  const early = await start(quiz);
  assert.deepEqual([early.state, early.questions, early.key], ['early', [], null]);
  assert.ok(!(await lena.tests().hasBegun({ test: quiz })).begun);

  setClock(starts);
  const listed = await lena.courses().studiedChapters({ subject: await physics(), section: '', class: '' });
  assert.deepEqual(
    listed.tests.map(({ title }) => title),
    ['Laws of motion', 'Light', 'Motion, quick quiz'],
    'what is over comes last',
  );
  const { key: sheet, questions, state, started } = await start(quiz);
  assert.deepEqual(
    [state, started, questions.map(({ answer }) => answer)],
    ['running', wireTime(starts), [null, null, null]],
  );
  assert.deepEqual([questions[0]?.option3, questions[0]?.option4], ['Venus', unusedOption]);
  await assert.rejects(
    lena.tests().takers({ ...resultParams, test: quiz }),
    refused(commonCodes.withReason),
    'marks would tell what is right',
  );
  await assert.rejects(lena.tests().questions({ test: quiz }), refused(commonCodes.notAllowed));

  setClock(starts + 5 * minute);
  assert.deepEqual([(await start(quiz)).key, (await start(quiz)).started], [sheet, started], 'it begins once');
  const choose = (index: number, option: number) =>
    lena.tests().saveChoice({ sheet, question: questions[index]!.key, option, submits: false });
  const chooseAndSubmit = (index: number, option: number) =>
    lena.tests().saveChoice({ sheet, question: questions[index]!.key, option, submits: true });
  // The last choice in a question counts. `noChoice` takes a choice back, so only the first question has one in the end.
  await choose(0, 2);
  await choose(0, 1);
  await choose(1, 3);
  await assert.rejects(choose(1, 4), refused(commonCodes.notValid), 'no such option');
  const { choices } = await chooseAndSubmit(1, noChoice);
  assert.deepEqual(choices, { [questions[0]!.id]: 1 });
  await assert.rejects(chooseAndSubmit(2, 1), refused(learningCodes.submitted));
  // Now the questions come with their right answers.
  assert.deepEqual(
    (await start(quiz)).questions.map(({ answer }) => answer),
    [1, 1, 1],
  );
});

test('an answer sheet takes no choices after the end, and shows the right answers once they are published', async () => {
  const { test: paper, starts } = await scheduleTest('sheet', 'Light, on paper');
  setClock(starts + minute);
  const { key: sheet } = await start(paper);
  const loadRows = async () => (await lena.tests().answerKey({ test: paper })).rows;
  const rows = (await loadRows()).map(({ key }) => key);
  const fill = (options: number[], { submits = false } = {}) =>
    lena.tests().saveChoices({ sheet, questions: rows.slice(0, options.length), options, times: justNow, submits });
  await fill([2]);
  // The test has ended, but choices may take up to five seconds to arrive.
  setClock(starts + 60 * minute + 4000);
  await fill([1, 2]);
  setClock(starts + 61 * minute);
  await assert.rejects(fill([1, 1], { submits: true }), refused(learningCodes.examOver));

  assert.deepEqual([(await start(paper)).state, (await testOfLena('Light, on paper'))?.reveal], ['over', withheld]);
  assert.deepEqual(
    (await loadRows()).map(({ answer }) => answer),
    [null, null, null],
  );
  await staff.tests().publishAnswers({ value: 'yes', test: paper, what: 'published' });
  assert.deepEqual(
    (await loadRows()).map(({ answer }) => answer),
    [1, 1, null],
  );

  const marks = async (viewer: typeof staff) => {
    const { takers, answerKey } = await viewer.tests().takers({ ...resultParams, test: paper });
    return ranked(takers, answerKey).map(({ taker, marks: count, rank }) => [taker.name, count, rank]);
  };
  // Lena has one right answer, which is the best result.
  assert.deepEqual((await marks(staff))[0], ['Lena Voss', 1, 1]);
  assert.deepEqual(await marks(lena), await marks(staff));
});

test('a phone that was offline at the end can send choices made in time, until it has seen the right answers', async () => {
  const { test: quiz, starts } = await scheduleTest('quiz', 'Waves', { reveal: answersShown.atOnce });
  const end = starts + 60 * minute;
  const offlinePhone = lena.tests();
  setClock(end - minute);
  const { key: sheet, questions } = await offlinePhone.start({
    test: quiz,
    first: true,
    belongsTo: testBelongsTo.subject,
  });
  const choose = (option: number, time: number) =>
    offlinePhone.saveChoice({ sheet, question: questions[0]!.key, option, submits: false, givenAt: time });
  setClock(end + 120 * minute);
  assert.deepEqual(Object.values((await choose(2, end - 2000)).choices), [2]);
  assert.deepEqual(Object.values((await choose(3, end - 3000)).choices), [2], 'an earlier choice arrives later');
  await assert.rejects(choose(3, end + 2000), refused(learningCodes.examOver));
  setClock(end + 140 * minute);
  await assert.rejects(
    choose(3, end - 1000),
    refused(learningCodes.examOver),
    'a phone has 15 minutes to send its choices once it is online again, and this one was so 20 minutes ago',
  );
  // The clock goes back to one minute after the phone was online again. Lena opens the test and sees the answers.
  setClock(end + 121 * minute);
  assert.equal((await start(quiz)).questions[0]?.answer, 1);
  await assert.rejects(choose(1, end - 1000), refused(learningCodes.examOver));
});

test('of two choices on two phones the later one counts, whichever phone submits', async () => {
  const { test: quiz, starts } = await scheduleTest('quiz', 'Lenses');
  setClock(starts);
  const { key: sheet, questions } = await start(quiz);
  const [first, second, third] = questions.map(({ key }) => key);
  const choose = (question: string | undefined, option: number, givenAt: number) =>
    lena.tests().saveChoice({ sheet, question, option, submits: false, givenAt });
  setClock(starts + 10 * minute);
  await choose(first, 2, starts + 5 * minute);
  await choose(third, noChoice, starts + 5 * minute);
  // Lena's other phone had no network until now. It submits the test together with the choices that it has kept. Those
  // in the first and the third question are older than the choices above.
  const kept = {
    questions: [first, second, third],
    options: [1, 3, 1],
    times: [1, 2, 3].map(minutes => starts + minutes * minute),
  };
  const { choices } = await lena.tests().saveChoices({ sheet, ...kept, submits: true });
  const expected = { [questions[0]!.id]: 2, [questions[1]!.id]: 3 };
  assert.deepEqual(choices, expected);
  // A choice that was saved with the submission may arrive a second time, which is no error.
  assert.deepEqual((await choose(second, 3, starts + 2 * minute)).choices, expected);
  await assert.rejects(choose(second, 1, starts + 6 * minute), refused(learningCodes.submitted));
  const { choices: savedChoices, over } = await lena.tests().answerKey({ test: quiz });
  assert.deepEqual([savedChoices, over], [expected, true]);
});

test('a choice is still saved after the family has switched to the account of another child', async () => {
  const { test: quiz, starts } = await scheduleTest('quiz', 'Prisms');
  setClock(starts);
  const { key: sheet, questions } = await start(quiz);
  const lenasAccount = actAs(demoPhones.lena).account.id;
  // The phone belongs to Lena and to Nina, who goes to a school and whose account is open now.
  store.run('update person set phone = ? where phone = ?', demoPhones.lena, demoPhones.nina);
  const { sender } = actAs(demoPhones.lena, ({ type }) => type === orgTypes.school);
  // These are the arguments of `saveChoice`: option 2 is chosen, and "N" means that the test isn't submitted yet.
  const body = encodeRequest(
    [{ service: 'dwrElearningService', method: 'updAsgnAns', args: [sheet, questions[0]!.key, '2', 'N', ''] }],
    { batchId: 0, page: `/device/learning/index?account=${lenasAccount}` },
  );
  const [answer] = decodeReply(await answerRequest(body, 'Orvell', sender, noSignIn), 0).answers;
  assert.deepEqual(answer && 'result' in answer && (answer.result as { res: object }).res, {
    [questions[0]!.id]: 2,
  });
});

test('a student who has seen the marks after the end can send no more choices', async () => {
  const { test: paper, starts } = await scheduleTest('sheet', 'Shadows');
  setClock(starts);
  const { key: sheet, questions } = await start(paper);
  const givenAt = starts + minute;
  const choose = (option: number) =>
    lena.tests().saveChoice({ sheet, question: questions[0]!.key, option, submits: false, givenAt });
  setClock(starts + 120 * minute);
  await choose(2);
  await lena.tests().takers({ ...resultParams, test: paper });
  await assert.rejects(choose(1), refused(learningCodes.examOver));
});

test("students get marks and ranks, but nobody's choices", async () => {
  const quiz = (await testOfLena('Motion, quick quiz'))!.key;
  const forLena = await lena.tests().takers({ ...resultParams, test: quiz });
  const forStaff = await staff.tests().takers({ ...resultParams, test: quiz });
  const table = ({ takers, answerKey }: typeof forLena) =>
    ranked(takers, answerKey).map(({ taker, marks, rank }) => [taker.name, marks, rank]);
  assert.deepEqual(table(forLena), table(forStaff));
  // Students get made-up questions and choices that lead to the same marks: the questions have the ids 1, 2, 3 and so
  // on, and option 1 is right in each.
  assert.ok(forLena.takers.every(({ choices }) => Object.values(choices ?? {}).every(option => option === 1)));
  assert.ok(forLena.answerKey.every(({ id, answer }, index) => id === index + 1 && answer === 1));
});

test('in a scheduled test only the right answers can still be changed', async () => {
  const { master, test: quiz, starts } = await scheduleTest('quiz', 'Sound');
  const [first] = (await staff.tests().questions({ test: quiz })).questions;
  const { tests } = await staff.courses().chapters({ subject: await physics() });
  const isGiven = (title: string) => tests.find(row => row.title === title)?.given;
  assert.deepEqual([isGiven('Sound'), isGiven('Forces, second try')], [true, false], 'the page says which have copies');
  // The batch keeps its copy when the test that staff wrote is deleted.
  await staff.tests().deleteTest({ test: master });
  const change = (more = {}) =>
    staff.tests().changeQuestion({
      ...question,
      ...noFurtherOptions,
      text: first!.text,
      correct: 2,
      ...more,
      seen,
      question: first!.key,
    });
  await assert.rejects(change({ text: 'Which is loudest?' }), refused(commonCodes.notAllowed));
  await assert.rejects(staff.tests().deleteQuestion({ question: first!.key }), refused(commonCodes.notAllowed));
  setClock(starts + minute);
  await change();
  assert.equal((await staff.tests().questions({ test: quiz })).questions[0]?.answer, 2);
  await assert.rejects(
    staff.tests().unschedule({ test: quiz, type: 'quiz' }),
    refused(commonCodes.withReason),
    'it has begun',
  );
  await assert.rejects(start(master), refused(commonCodes.withReason), 'it was deleted');
});

test('a save is refused when a colleague has changed the same field of a test or question', async () => {
  const { key: test } = await staff.tests().addTest({ ...newTest, type: 'quiz', subject: await physics() });
  const { key } = await staff.tests().addQuestion({ ...question, ...noFurtherOptions, test });
  const rename = (title: string, titleBefore: string) =>
    staff.tests().changeTest({ ...newTest, type: 'quiz', test, title, changed: 'title', seen: [titleBefore] });
  // The page may still have the title as it was typed, with a space at the end.
  await rename('Hers', 'Light ');
  await assert.rejects(rename('His', 'Light'), refused(commonCodes.changedMeanwhile));
  await rename('His', 'Hers');

  // The options of a question count as one field, whose old value is sent as a JSON list.
  const write = (more: object, changed: string, valueBefore: string) =>
    staff
      .tests()
      .changeQuestion({ ...question, ...noFurtherOptions, ...more, question: key, changed, seen: [valueBefore] });
  await write({ option1: 'Sirius' }, 'options', '["Sun","Moon","Venus"]');
  await write({ correct: 2 }, 'correct', '1');
  await assert.rejects(
    write({ option1: 'Vega' }, 'options', '["Sun","Moon","Venus"]'),
    refused(commonCodes.changedMeanwhile),
  );
  await assert.rejects(write({ correct: 3 }, 'correct', '1'), refused(commonCodes.changedMeanwhile));
  const [kept] = (await staff.tests().questions({ test })).questions;
  assert.deepEqual([kept?.option1, kept?.answer], ['Sirius', 2]);
});

test('incomplete tests, questions and times are refused', async () => {
  const subject = await physics();
  const add = (more: object) => staff.tests().addTest({ ...newTest, type: 'quiz', subject, ...more });
  const wrongTests = {
    'blank title': { title: ' ' },
    'no description': { text: '' },
    'no number of options': { options: '' },
    'too many options': { options: 6 },
    'unknown type': { type: 'other' },
    'too many rows': { type: 'sheet', rows: 1000 },
  };
  for (const [reason, fields] of Object.entries(wrongTests))
    await assert.rejects(add(fields), refused(commonCodes.notValid), reason);

  const { key: master } = await add({});
  const times = {
    day: daysAgo(-1),
    start: '10:00:00',
    end: '11:00:00',
    type: 'quiz',
    belongsTo: testBelongsTo.subject,
  };
  const give = async (more = {}) => staff.tests().schedule({ ...times, test: master, batch: await batch(), ...more });
  await assert.rejects(give(), refused(commonCodes.withReason), 'no questions');
  const wrongQuestions = {
    'one of three options is empty': { option3: '' },
    'a fourth option': { option4: 'Mars' },
    'the right option does not exist': { correct: 4 },
    'no right option': { correct: '' },
    'too long': { text: 'x'.repeat(501) },
  };
  for (const [reason, fields] of Object.entries(wrongQuestions))
    await assert.rejects(
      staff.tests().addQuestion({ ...question, ...noFurtherOptions, ...fields, test: master }),
      refused(commonCodes.notValid),
      reason,
    );
  const { key: onlyQuestion } = await staff.tests().addQuestion({ ...question, ...noFurtherOptions, test: master });
  await assert.rejects(
    staff.tests().changeTest({ ...newTest, type: 'quiz', options: 4, seen, test: master }),
    refused(commonCodes.withReason),
    'a question has three options already',
  );
  const wrongTimes = {
    'ends when it starts': { end: '10:00:00' },
    'no such time': { end: '24:00:00' },
    'a past day': { day: daysAgo(1) },
    'no day': { day: '' },
  };
  for (const [reason, fields] of Object.entries(wrongTimes))
    await assert.rejects(give(fields), refused(commonCodes.notValid), reason);
  await give();
  await assert.rejects(give(), refused(commonCodes.withReason), 'the batch has it');

  await staff.tests().deleteQuestion({ question: onlyQuestion });
  await assert.rejects(
    staff.tests().changeQuestion({ ...question, ...noFurtherOptions, seen, question: onlyQuestion }),
    refused(commonCodes.withReason),
    'it was deleted meanwhile',
  );
});

test("a chapter's test has no end: a student can submit it days after the start", async () => {
  const subject = await physics();
  const { key: chapter } = (await staff.courses().chapters({ subject })).chapters[0]!;
  const typed = { ...newTest, type: 'quiz', chapter, hours: 1, minutes: 30 };
  const { key: master } = await staff.chapterTests().addTest(typed);
  await staff.tests().addQuestion({ ...question, ...noFurtherOptions, test: master });
  await staff.chapterTests().changeTest({ ...typed, title: 'Mirrors', hours: 0, test: master, seen });
  await assert.rejects(
    staff.chapterTests().addTest({ ...typed, hours: 13 }),
    refused(commonCodes.notValid),
    'at most 12 hours',
  );
  assert.deepEqual(await testsInChapter(chapter), []);
  await staff.tests().schedule({
    test: master,
    batch: await batch(),
    type: 'quiz',
    belongsTo: testBelongsTo.chapter,
    day: '',
    start: '',
    end: '',
  });
  assert.equal(await testOfLena('Mirrors'), undefined, 'only its chapter lists it');

  const [mirrors] = await testsInChapter(chapter);
  assert.deepEqual([mirrors!.title, mirrors!.hours, mirrors!.minutes], ['Mirrors', 0, 30]);
  const { key: sheet, started, questions } = await start(mirrors!.key);
  setClock(now() + 3 * dayLength);
  assert.equal((await start(mirrors!.key)).started, started);
  await lena.tests().saveChoice({ sheet: sheet!, question: questions[0]!.key, option: 1, submits: true });
  const review = await start(mirrors!.key);
  assert.deepEqual([review.state, review.questions[0]!.answer], ['over', 1]);
});

test('a student of two batches takes a test that both have only once, and both show her result', async () => {
  // The tests above have changed the demo.
  await openDemo();
  // `morning` and `late` are the ids of her batches.
  const { student, morning, late, enrolments } = await joinSecondBatch();
  const subject = await physics();
  const { key: chapter } = (await staff.courses().chapters({ subject })).chapters[0]!;
  await omar.courses().linkChapter({ batch: late, chapter });
  const typed = { ...newTest, type: 'quiz', chapter, hours: 0, minutes: 30 };
  const { key: master } = await staff.chapterTests().addTest(typed);
  for (const text of ['One?', 'Two?'])
    await staff.tests().addQuestion({ ...question, ...noFurtherOptions, text, test: master });
  const scheduleFor = async (batchId: string) =>
    (
      await staff.tests().schedule({
        test: master,
        batch: batchId,
        type: 'quiz',
        belongsTo: testBelongsTo.chapter,
        day: '',
        start: '',
        end: '',
      })
    ).key;
  const morningTest = await scheduleFor(morning);
  // Before the second batch gets the test, its first question is deleted and the second one corrected. So the batches have
  // different copies, and what Lena chooses in the morning's second question has to count in both.
  const [firstQuestion, secondQuestion] = (await staff.tests().questions({ test: master })).questions;
  await staff.tests().deleteQuestion({ question: firstQuestion!.key });
  await staff
    .tests()
    .changeQuestion({ ...question, ...noFurtherOptions, text: 'Which two?', seen, question: secondQuestion!.key });
  const lateTest = await scheduleFor(late);
  await staff.tests().deleteTest({ test: master });

  const lenasTests = async () => (await testsInChapter(chapter)).filter(({ title }) => title === newTest.title);
  assert.equal((await lenasTests()).length, 1);
  const { key: sheet, questions } = await start(morningTest);
  const questionKeys = questions.map(({ key }) => key);
  await lena.tests().saveChoices({ sheet, questions: questionKeys, options: [2, 1], times: justNow, submits: true });
  assert.equal((await start(lateTest)).state, 'over', 'an old list on her phone may still show the other copy');
  const marks = async (viewer: typeof staff, test: string) => {
    const { takers, answerKey } = await viewer.tests().takers({ ...resultParams, test });
    return ranked(takers, answerKey).find(({ taker }) => String(taker.account) === student)?.marks;
  };
  // Her choice in the first question is wrong, and that in the second one right.
  assert.deepEqual([await marks(staff, morningTest), await marks(staff, lateTest)], [1, 1]);

  // A student who leaves the batch in which she took the test still has it, and is ranked in her other batch.
  const { id } = enrolments.find(({ batchId }) => batchId === morning)!;
  const office = actAs(demoPhones.omar).service(enrolmentService);
  await office.changeEnrolment({ enrolment: id, student, batch: morning, change: 'leave' });
  const [takenTest, ...otherTests] = await lenasTests();
  assert.deepEqual([!!takenTest?.submitted, otherTests], [true, []]);
  assert.deepEqual([await marks(lena, takenTest!.key), await marks(staff, morningTest)], [1, undefined]);
});

test('a student who missed a test in one batch can take it in her other batch', async () => {
  await openDemo();
  const { late } = await joinSecondBatch();
  const { master, test: first, starts } = await scheduleTest('quiz', 'Twice');
  const times = {
    day: daysAgo(-1),
    start: '17:00:00',
    end: '18:00:00',
    type: 'quiz',
    belongsTo: testBelongsTo.subject,
  };
  const { key: second } = await staff.tests().schedule({ ...times, test: master, batch: late });
  /** When the test begins in Lena's list, which has only one of the two copies. */
  const shownStarts = async () => {
    const { tests } = await lena.courses().studiedChapters({ subject: await physics(), section: '', class: '' });
    return tests.filter(({ title }) => title === 'Twice').map(({ starts }) => starts!.slice(11, 16));
  };
  assert.deepEqual(await shownStarts(), ['10:00']);
  // At 11:30 the first batch's test is over, and at 17:30 the second batch takes it.
  setClock(starts + 90 * minute);
  assert.deepEqual(await shownStarts(), ['17:00']);
  // Whichever copy of the test she opens, she gets the one that she can still take.
  assert.equal((await start(first)).state, 'early');
  setClock(starts + 7.5 * 60 * minute);
  assert.equal((await start(first)).state, 'running');
  assert.deepEqual(await shownStarts(), ['17:00']);
  await assert.rejects(
    lena.tests().takers({ ...resultParams, test: second }),
    refused(commonCodes.withReason),
    'she has not submitted it yet',
  );
});

test("next season's batch takes a test anew, also with students who have taken it in the season before", async () => {
  await openDemo();
  const { morning, late } = await joinSecondBatch();
  const { master, test: first, starts } = await scheduleTest('quiz', 'Every season');
  setClock(starts);
  const { key: sheet, questions } = await start(first);
  const questionKeys = questions.map(({ key }) => key);
  await lena.tests().saveChoices({ sheet, questions: questionKeys, options: [1, 1, 1], times: justNow, submits: true });

  const office = actAs(demoPhones.omar).service(batchService);
  const details = { name: 'Morning', starts: daysAgo(0), until: '', admissionFee: 0, monthlyFee: 0 };
  await office.saveBatch({ ...details, id: Number(morning), ends: daysAgo(0), change: 'save', changed: 'ends' });
  setClock(starts + 7 * dayLength);
  const times = { day: daysAgo(0), start: '11:00:00', end: '12:00:00', type: 'quiz', belongsTo: testBelongsTo.subject };
  const { key: second } = await staff.tests().schedule({ ...times, test: master, batch: late });
  setClock(starts + 7 * dayLength + 90 * minute);
  const { tests } = await lena.courses().studiedChapters({ subject: await physics(), section: '', class: '' });
  const listed = tests.filter(({ title }) => title === 'Every season').map(({ submitted }) => !!submitted);
  assert.deepEqual(listed, [false, true]);
  assert.equal((await start(second)).state, 'running');
  const { takers } = await staff.tests().takers({ ...resultParams, test: first });
  assert.equal(Object.keys(takers.find(({ choices }) => choices)!.choices!).length, 3, 'the old result stays');
  const [taker] = (await staff.tests().takers({ ...resultParams, test: second })).takers;
  assert.deepEqual(taker!.choices, {});
});
