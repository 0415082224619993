import assert from 'node:assert/strict';
import { afterEach, before, test } from 'node:test';
import { commonCodes, learningCodes } from '../../contract/codes.ts';
import { limits, noStem, readOptions, toOptions } from '../../contract/paper.ts';
import { orgTypes } from '../../contract/records.ts';
import {
  allMonths,
  allSections,
  arrivalText,
  examService,
  marksText,
  photoModule,
  progressText,
  sittingService,
} from '../../contract/services/exams.ts';
import { feedService } from '../../contract/services/feed.ts';
import { hour, minute, setClock, wireTime } from '../domain/clock.ts';
import { isFileUsed } from '../domain/files.ts';
import { signedKey } from '../domain/secrets.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import { actAs, addUpload, demoPhones, openDemo, refused, resetClock } from '../testing.ts';

before(openDemo);
const { examOpenings } = settings;
afterEach(() => {
  resetClock();
  settings.examOpenings = examOpenings;
});

// Nina and Meera are students of class 7 B. Meera's brother uses the same phone number, and Ravi, their teacher, also
// has an account in a coaching institute. Asha is the administrator.
const nina = () => actAs(demoPhones.nina).service(sittingService);
const meera = () => actAs(demoPhones.meera, ({ firstName }) => firstName === 'Meera').service(sittingService);
const ravi = () => actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).service(sittingService);
const asha = () => actAs(demoPhones.asha).service(examService);

interface StoredExam {
  id: number;
  starts: number;
  ends: number;
}
/** Finds an exam of the demo and sets the clock to `seconds` after its start. */
function begin(title: string, seconds = 60) {
  const exam = store.one<StoredExam>('select id, starts, ends from exam where title = ?', title)!;
  setClock(exam.starts + seconds * 1000);
  /** The time some minutes after the start. */
  const minutesIn = (minutes: number) => exam.starts + minutes * minute;
  return { ...exam, key: signedKey('exam', exam.id), minutesIn };
}
const openPaper = (exam: string, device = 'phone', by = nina()) =>
  by.openPaper({ exam, mode: 'sit', device, model: 'Pixel' });
/** Opens Nina's paper with her result. */
const readResult = (exam: string) => nina().openPaper({ exam, mode: 'read', device: '', model: '' });
/** A student's row in the list of sheets that teachers see. */
const rowFor = async (exam: string, student = 'Nina Paul') =>
  (await ravi().sheets({ exam, section: allSections })).students.find(({ name }) => name === student)!;
/** Lets Nina continue the exam on another device. Each test needs this first if an earlier one has opened the exam. */
const freeNinasDevice = async (exam: string) =>
  ravi().freeDevice({ sitting: (await rowFor(exam)).key, answers: 'keep' });

test('a paper opens from the first to the last second, without its right answers', async () => {
  const { key, starts, ends } = begin('Unit Test 2', -1);
  await assert.rejects(openPaper(key), refused(learningCodes.examNotYet));
  await assert.rejects(readResult(key), refused(commonCodes.notAllowed));
  setClock(starts);
  const { questions, time } = await openPaper(key);
  assert.equal(time, wireTime(starts));
  assert.deepEqual([...new Set(questions.map(({ correct }) => correct))], ['']);
  setClock(ends);
  await assert.rejects(openPaper(key), refused(learningCodes.examOver));
  const unknownExam = signedKey('exam', 999);
  await assert.rejects(openPaper(unknownExam), refused(commonCodes.notAllowed));
});

test('answers are saved as they change, and every version is kept', async () => {
  const { key, starts, ends } = begin('Unit Test 2');
  const questions = (await openPaper(key)).questions;
  // The first two questions have options. The third is a stem: a text that the questions below it share.
  const stem = 2;
  const questionInWords = 5;
  // An answer is a text or the index of an option. A question's `key` is that of the student's sheet.
  const save = (index: number, answer: string, more = {}) =>
    nina().saveAnswer({
      answer,
      files: '',
      review: false,
      sheet: questions[index]!.key,
      question: questions[index]!.id,
      ...more,
    });
  await save(0, '0');
  await save(0, '1');
  await save(0, '1', { review: true });
  const [first] = (await openPaper(key)).questions;
  assert.deepEqual([first?.answer, first?.review], ['1', true]);
  // The mark for review is no new version.
  const versions = await ravi().versions({ sitting: (await rowFor(key)).key, question: questions[0]!.id });
  assert.deepEqual(
    versions.versions.map(({ answer }) => answer),
    ['0', '1'],
  );

  // Text that is typed without a long pause is one version. An older text that arrives late changes nothing.
  for (const [answer, seconds] of [
    ['Ligh', 10],
    ['Light', 12],
    ['Lig', 9],
  ] as const)
    await save(questionInWords, answer, { givenAt: starts + seconds * 1000 });
  assert.equal((await openPaper(key)).questions[questionInWords]?.answer, 'Light');
  const typed = await ravi().versions({ sitting: (await rowFor(key)).key, question: questions[questionInWords]!.id });
  assert.deepEqual(
    typed.versions.map(({ answer }) => answer),
    ['Light'],
  );

  await assert.rejects(save(0, '4'), refused(commonCodes.notValid), 'no such option');
  await assert.rejects(save(stem, 'x'), refused(commonCodes.notValid), 'a stem');
  await assert.rejects(save(questionInWords, 'x'.repeat(limits.answer + 1)), refused(commonCodes.notValid), 'too long');
  const ninasAnswer = { files: '', review: false, sheet: questions[0]!.key, question: questions[0]!.id, answer: '2' };
  await assert.rejects(meera().saveAnswer(ninasAnswer), refused(commonCodes.notAllowed), "somebody else's sheet");

  setClock(ends + 60_000);
  await assert.rejects(save(1, '2'), refused(learningCodes.examOver), 'given after the end');
  await save(1, '2', { givenAt: ends - 1000 });
  const { score, attempted } = await rowFor(key);
  // Two right options have earned a mark each. The third answer is a text, which nobody has marked yet.
  assert.deepEqual([score, attempted], ['2/10', '3/6']);
  await asha().publishResults({ exam: key, published: true });
  await assert.rejects(save(1, '1', { givenAt: ends - 1000 }), refused(learningCodes.examOver), 'after the results');
  assert.equal((await readResult(key)).questions[1]?.correct, '2');
});

test('a late answer counts while its phone may have been offline, and no answer after the right ones were seen', async () => {
  const { key, ends } = begin('Unit Test 3');
  // In the demo, this exam is still a draft.
  await asha().publishExam({ exam: key, published: true });
  const phone = meera();
  const otherPhone = meera();
  const openQuestions = async () => (await openPaper(key, 'phone of Meera', phone)).questions;
  const [question] = await openQuestions();
  const save = (answer: string, givenAt: number) =>
    phone.saveAnswer({ answer, files: '', review: false, sheet: question!.key, question: question!.id, givenAt });
  /** By any call the server sees that a phone has a network. This one loads the list of exams. */
  const connect = (by: ReturnType<typeof meera>) => by.givenExams({ over: false, month: allMonths });
  // The exam that ends first is on top: a practice has begun earlier, but is open for longer.
  assert.equal((await connect(phone)).exams[0]?.title, 'Unit Test 3');
  setClock(ends + hour);
  // The phone that sits the exam may still be without a network.
  await connect(otherPhone);
  setClock(ends + 2 * hour);
  // The teacher marks the answer as missing before it arrives.
  const { key: sitting, student } = await rowFor(key, 'Meera Das');
  await ravi().saveMarks({ sitting, question: question!.id, marks: '0', remark: '' });
  // From now on it has 15 minutes to send what was answered in time.
  await connect(phone);
  await save('1', ends - 1000);
  const answer = (await ravi().sheet({ exam: key, student })).answers.find(({ id }) => id === question!.id);
  assert.deepEqual([answer?.answer, answer?.checked], ['1', false], 'it has to be marked again');
  // A teacher whose page is older than the answer has to see it first.
  const mark = (late: string | null) =>
    ravi().saveMarks({ sitting, question: question!.id, marks: '0', remark: '', seenArrival: arrivalText({ late }) });
  await assert.rejects(mark(null), refused(commonCodes.changedMeanwhile));
  await mark(answer!.late);
  // The answer was saved: `ended` is the time of the latest one.
  assert.equal((await rowFor(key, 'Meera Das')).ended, wireTime(ends - 1000));
  setClock(ends + 3 * hour);
  await assert.rejects(save('2', ends - 500), refused(learningCodes.examOver));

  // The results are published by mistake while the exam runs. It goes on as long as no student has looked at them.
  begin('Unit Test 3', 120);
  const publishResults = (published: boolean) => asha().publishResults({ exam: key, published });
  await publishResults(true);
  await publishResults(false);
  await openQuestions();
  await publishResults(true);
  await readResult(key);
  await publishResults(false);
  await assert.rejects(openQuestions(), refused(learningCodes.examOver));
});

/**
 * Stores a photo as if Nina had uploaded it, and returns its entry for the `files` of an answer. This is a text, and the
 * texts of several photos are simply joined.
 */
const uploadPhoto = (id: string) => addUpload(actAs(demoPhones.nina), { id, module: photoModule });
test('the server keeps a photo that the student has replaced by another one', async () => {
  const { key } = begin('Plants, practice');
  // The third question is answered in words and photos.
  const question = (await openPaper(key)).questions[2]!;
  const save = (files: string) =>
    nina().saveAnswer({ answer: '', files, review: false, sheet: question.key, question: question.id });
  const photos = ['fa', 'fb', 'fc', 'fd', 'fe', 'ff'].map(uploadPhoto);
  await assert.rejects(save(photos.join('')), refused(commonCodes.notValid), 'six photos');
  await save(photos[0]!);
  await save(photos[1]!);
  // The third photo was only in the refused answer.
  assert.deepEqual(
    ['fa', 'fb', 'fc'].map(id => isFileUsed({ id })),
    [true, true, false],
  );
});

test('one device holds the exam until a teacher frees it; a reset starts it anew', async () => {
  const { key } = begin('Plants, practice');
  const [question] = (await openPaper(key)).questions;
  const save = (sheet: string) =>
    nina().saveAnswer({ answer: '1', files: '', review: false, sheet, question: question!.id });
  await save(question!.key);
  await assert.rejects(openPaper(key, 'tablet'), refused(learningCodes.otherDevice));

  const sitting = (await rowFor(key)).key;
  const [device] = (await ravi().device({ sitting })).devices;
  assert.deepEqual([device?.studentName, device?.model], ['Nina Paul', 'Pixel']);
  await ravi().freeDevice({ sitting, answers: 'keep' });
  // The phone can still save answers until another device opens the exam.
  await save(question!.key);
  const [onTablet] = (await openPaper(key, 'tablet')).questions;
  assert.equal(onTablet?.answer, '1');
  await assert.rejects(save(question!.key), refused(learningCodes.otherDevice));
  await save(onTablet!.key);

  await ravi().freeDevice({ sitting, answers: 'reset' });
  await assert.rejects(save(onTablet!.key), refused(learningCodes.otherDevice));
  assert.equal((await openPaper(key, 'phone')).questions[0]?.answer, '');
});

test('when too many students open their papers in the same second, the next one has to wait', async () => {
  settings.examOpenings = 1;
  const { key } = begin('Plants, practice', 60);
  // A student who opens the paper twice counts once.
  await openPaper(key);
  await openPaper(key);
  await assert.rejects(openPaper(key, 'phone of Meera', meera()), refused(learningCodes.crowded));
  // One second later there is room again.
  begin('Plants, practice', 61);
  await openPaper(key, 'phone of Meera', meera());
});

test('a teacher marks answers after the end; the student sees the result and asks for a recheck', async () => {
  const { key, ends } = begin('Unit Test 1');
  const student = (await rowFor(key)).student;
  await assert.rejects(ravi().sheet({ exam: key, student }), refused(learningCodes.checkedAfter));
  setClock(ends);
  const sheet = async () => (await ravi().sheet({ exam: key, student })).answers;
  // In the demo, Nina has chosen a wrong option in the second question, and got 1.5 of 3 marks for her text in the last.
  const [, objective, last] = await sheet();
  assert.deepEqual([objective?.checked, objective?.score, last?.score], [true, 0, 1.5]);
  const lastAnswer = { sitting: last!.sitting, question: last!.id };
  const mark = (marks: string) => ravi().saveMarks({ ...lastAnswer, marks, remark: 'Better' });
  await assert.rejects(mark('3.5'), refused(commonCodes.notValid), 'more than the question is worth');

  const result = async () => (await readResult(key)).questions[2]!;
  await nina().askForRecheck({ sheet: (await result()).key, question: last!.id });
  assert.deepEqual([(await sheet())[2]?.recheck, (await sheet())[2]?.checked], [true, false]);
  await mark('2.5');
  // A colleague who has seen the answer before that can't replace the new marks unseen.
  const markAsSeen = (seen: typeof last) =>
    ravi().saveMarks({ ...lastAnswer, marks: '1', remark: '', seenMarks: marksText(seen!) });
  await assert.rejects(markAsSeen(last), refused(commonCodes.changedMeanwhile));
  await markAsSeen((await sheet())[2]);
  await mark('2.5');
  const { score, remark, recheck } = await result();
  assert.deepEqual([score, remark, recheck], ['2.5', 'Better', false]);
  const { exams } = await nina().givenExams({ over: true, month: allMonths });
  const ninasExam = exams.find(({ title }) => title === 'Unit Test 1');
  // She also has 1 mark for the first question.
  assert.deepEqual([ninasExam?.attempted, ninasExam?.score], ['3', '3.5']);

  // Ravi first confirms that her option is wrong, and then finds that the paper itself names a wrong one.
  await ravi().saveMarks({ sitting: objective!.sitting, question: objective!.id, marks: '0', remark: '' });
  const writer = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).service(examService);
  const newestNews = async () =>
    (await actAs(demoPhones.nina).service(feedService).studentFeed({ after: 0 })).items[0]?.text;
  await asha().publishExam({ exam: key, published: false });
  assert.equal(await newestNews(), 'Unit Test 1: the results are not published yet.');
  const { sections, questions } = await writer.questions({ exam: key });
  const wrongQuestion = questions.find(({ id }) => id === objective!.id)!;
  await writer.changeQuestion({
    ...wrongQuestion,
    section: sections.find(({ id }) => id === wrongQuestion.section)!.key,
    question: wrongQuestion.key,
    correct: objective!.answer,
  });
  await asha().publishExam({ exam: key, published: true });
  assert.equal(await newestNews(), 'Unit Test 1: the results are in Learn.');
  const [, corrected, lastAfterwards] = await sheet();
  assert.deepEqual([corrected?.score, lastAfterwards?.score], [objective!.marks, 2.5]);
});

test('a student who did not appear reads the right answers, and no marks', async () => {
  const { key, ends } = begin('Unit Test 2');
  setClock(ends);
  const row = await rowFor(key, 'Meera Das');
  await asha().publishResults({ exam: key, published: true });
  const { questions } = await meera().openPaper({ exam: key, mode: 'read', device: '', model: '' });
  assert.deepEqual([row.appeared, questions[0]?.correct, questions[0]?.marked], [false, '1', false]);
});

test('an answer with more marks than its question gives since a correction has to be marked again', async () => {
  const { key, ends } = begin('Unit Test 1');
  setClock(ends);
  const { student } = await rowFor(key, 'Meera Das');
  const lastAnswer = async () => (await ravi().sheet({ exam: key, student })).answers.at(-1)!;
  assert.equal((await lastAnswer()).score, 3);

  const writer = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).service(examService);
  await asha().publishExam({ exam: key, published: false });
  const { sections, questions } = await writer.questions({ exam: key });
  const question = questions.at(-1)!;
  const section = sections.find(({ id }) => id === question.section)!.key;
  const saveMarksOfQuestion = (marks: number) =>
    writer.changeQuestion({ ...question, section, question: question.key, marks: String(marks) });
  await saveMarksOfQuestion(2);
  const { score, checked, remark } = await lastAnswer();
  assert.deepEqual([score, checked, remark], [null, false, 'Clear and right.']);
  await saveMarksOfQuestion(question.marks);
  await asha().publishExam({ exam: key, published: true });
});

interface SentAnswer {
  /** The index of the question. */
  question: number;
  /** When the answer was given, in minutes after the start of the exam. It may arrive later. */
  minutes: number;
  answer?: string;
  files?: string;
  review?: boolean;
  /** The parts that the student has changed, such as "files". */
  changed?: string;
}
/** Opens an exam on one of Nina's phones. */
async function openOnPhone({ key, minutesIn }: ReturnType<typeof begin>, device: string) {
  const phone = nina();
  const readQuestions = async () => (await openPaper(key, device, phone)).questions;
  const questions = await readQuestions();
  const send = ({ question: index, minutes, ...parts }: SentAnswer) => {
    const { id: question, key: sheet } = questions[index]!;
    const givenAt = minutesIn(minutes);
    return phone.saveAnswer({ answer: '', files: '', review: false, sheet, question, givenAt, ...parts });
  };
  return { readQuestions, send };
}

test('late answers of the first phone count where the next phone has no newer ones', async () => {
  const exam = begin('Plants, practice');
  const { key, minutesIn } = exam;
  await freeNinasDevice(key);
  const oldPhone = await openOnPhone(exam, 'old');
  await freeNinasDevice(key);
  setClock(minutesIn(10));
  const nextPhone = await openOnPhone(exam, 'next');
  setClock(minutesIn(12));
  await nextPhone.send({ question: 0, minutes: 11, answer: '1' });
  await nextPhone.send({ question: 1, minutes: 11, review: true });
  // These two answers were given on the old phone, which had no network then.
  await oldPhone.send({ question: 0, minutes: 9, answer: '0' });
  await oldPhone.send({ question: 1, minutes: 9, answer: '0' });
  await assert.rejects(
    oldPhone.send({ question: 1, minutes: 11, answer: '1' }),
    refused(learningCodes.otherDevice),
    'given after the next phone had opened the exam',
  );
  setClock(minutesIn(30));
  await assert.rejects(
    oldPhone.send({ question: 1, minutes: 9.5, answer: '1' }),
    refused(learningCodes.otherDevice),
    'the old phone has had a network for 18 minutes',
  );
  const [first, second] = await nextPhone.readQuestions();
  assert.equal(first?.answer, '1');
  assert.deepEqual([second?.answer, second?.review], ['0', true]);
});

test('a teacher resets an exam only before its end, and only if the student has answered no more since', async () => {
  const { key, ends } = begin('Plants, practice');
  const answerQuestion = async (index: number) => {
    const question = (await openPaper(key)).questions[index]!;
    await nina().saveAnswer({ answer: '0', files: '', review: false, sheet: question.key, question: question.id });
  };
  /** The teacher's app also sends how far the student was when it loaded the list. */
  const reset = (loadedRow: Awaited<ReturnType<typeof rowFor>>) =>
    ravi().freeDevice({ sitting: loadedRow.key, answers: 'reset', seenProgress: progressText(loadedRow) });

  // Without the answers of earlier tests, the two answers below are Nina's first.
  await reset(await rowFor(key));
  await answerQuestion(0);
  const outdatedRow = await rowFor(key);
  await answerQuestion(1);
  await assert.rejects(reset(outdatedRow), refused(commonCodes.changedMeanwhile));
  await reset(await rowFor(key));
  assert.equal((await rowFor(key)).appeared, false);

  await answerQuestion(0);
  setClock(ends);
  await assert.rejects(reset(await rowFor(key)), refused(commonCodes.withReason));
  assert.equal((await rowFor(key)).appeared, true);
});

test('text, photos and review mark of an answer arrive late and twice from two phones, and none is lost', async () => {
  const exam = begin('Plants, practice');
  const { key, minutesIn } = exam;
  // The third question is answered in words and photos.
  const question = 2;
  await freeNinasDevice(key);
  const oldPhone = await openOnPhone(exam, 'with photo');
  await oldPhone.send({ question, minutes: 2, changed: 'answer', answer: 'See the photo' });
  const latePhoto = uploadPhoto('late');
  await freeNinasDevice(key);
  setClock(minutesIn(5));
  const nextPhone = await openOnPhone(exam, 'without photo');
  setClock(minutesIn(8));
  await nextPhone.send({ question, minutes: 6, changed: 'review', review: true });
  // The old phone took this photo before the next phone opened the exam, but sends it only now, and twice.
  const sendPhoto = () => oldPhone.send({ question, minutes: 3, changed: 'files', files: latePhoto });
  await sendPhoto();
  await nextPhone.send({ question, minutes: 7, changed: 'answer', answer: 'See my photo' });
  await sendPhoto();
  // This text is older than the one from the next phone, and doesn't replace it.
  await oldPhone.send({ question, minutes: 4, changed: 'answer', answer: 'Look' });
  // Each phone now sends a photo that the other one doesn't have.
  const nextPhonesPhoto = uploadPhoto('new');
  await nextPhone.send({ question, minutes: 7, changed: 'files', files: nextPhonesPhoto });
  const secondLatePhoto = uploadPhoto('latest');
  await oldPhone.send({ question, minutes: 4, changed: 'files', files: latePhoto + secondLatePhoto });
  const readSaved = async () => {
    const { answer, answerFiles, review } = (await nextPhone.readQuestions())[question]!;
    return { answer, photos: answerFiles, review };
  };
  const allPhotos = nextPhonesPhoto + latePhoto + secondLatePhoto;
  assert.deepEqual(await readSaved(), { answer: 'See my photo', photos: allPhotos, review: true });
  // The next phone has loaded all photos with the paper. When its list lacks some now, the student has removed them.
  await nextPhone.send({ question, minutes: 7, changed: 'files', files: nextPhonesPhoto });
  assert.equal((await readSaved()).photos, nextPhonesPhoto);

  // Earlier versions of the app don't name the changed parts and always send all of them.
  await nextPhone.send({ question, minutes: 8, changed: '', answer: 'No photo' });
  assert.deepEqual(await readSaved(), { answer: 'No photo', photos: '', review: false });
});

test('late lists of photos from two earlier phones add photos and remove none that the student still sees', async () => {
  const exam = begin('Plants, practice');
  const { key, minutesIn } = exam;
  // Nina has answered this question in an earlier test, up to the eighth minute.
  const question = 2;
  const sendPhotos = (phone: Awaited<ReturnType<typeof openOnPhone>>, minutes: number, ...photos: string[]) =>
    phone.send({ question, minutes, changed: 'files', files: photos.join('') });
  const [shared, first, second] = ['shared', 'first', 'second'].map(uploadPhoto) as [string, string, string];
  const openNext = async (minutes: number, device: string) => {
    await freeNinasDevice(key);
    setClock(minutesIn(minutes));
    return openOnPhone(exam, device);
  };
  const firstPhone = await openNext(11, 'first');
  await sendPhotos(firstPhone, 11, shared);
  const secondPhone = await openNext(14, 'second');
  const thirdPhone = await openNext(17, 'third');
  setClock(minutesIn(18));
  // Both earlier phones had no network. The student has removed the shared photo on the second one, but sees it again on
  // the third, where it can be removed.
  await sendPhotos(firstPhone, 12, shared, first);
  await sendPhotos(secondPhone, 15, second);
  assert.equal((await thirdPhone.readQuestions())[question]!.answerFiles, shared + first + second);
});

test('once a student has got a question, its options keep their order, and it stays until the end', async () => {
  const { id, key: exam, starts, ends } = begin('Plants, practice');
  const paper = await openPaper(exam, 'phone of Meera', meera());
  // Ravi wrote this exam. He can change it only after withdrawing it.
  const writer = actAs(demoPhones.ravi, ({ type }) => type === orgTypes.school).service(examService);
  await writer.publishExam({ exam, published: false });
  const { sections, questions } = await writer.questions({ exam });
  const question = questions.find(({ type }) => type === 'options')!;
  const { marks, text, correct, key } = question;
  const [first, second, ...rest] = readOptions(question.options) as [string, string, ...string[]];
  const save = (options: string[], more = {}) =>
    writer.changeQuestion({
      section: sections[0]!.key,
      marks,
      text,
      correct,
      question: key,
      options: toOptions(options),
      ...more,
    });
  await assert.rejects(save([second, first, ...rest]), refused(commonCodes.withReason), 'another order');
  await assert.rejects(save([second, ...rest]), refused(commonCodes.withReason), 'an option is missing');
  await assert.rejects(
    save([first, second, ...rest], { marks: '0' }),
    refused(commonCodes.withReason),
    'with 0 marks it would be a stem',
  );
  // Words can be corrected, an option added at the end, and another option marked as the right one.
  await save([`${first}!`, second, ...rest, 'One more'], { correct: '0' });
  const addQuestion = () => writer.addQuestion({ ...question, exam, section: sections[0]!.key, parent: noStem });
  // Nobody has got these questions yet, so the one that was added by mistake can be changed and deleted.
  const { key: mistake } = await addQuestion();
  const oneOption = { correct: '0', options: toOptions(['No']) };
  await writer.changeQuestion({ ...question, ...oneOption, section: sections[0]!.key, question: mistake });
  await writer.deleteQuestion({ question: mistake });
  const { key: added } = await addQuestion();

  // Meera hears of the change with her next answer, once the paper is published again.
  const answer = { answer: '0', files: '', review: false, question: question.id, sheet: paper.questions[0]!.key };
  assert.equal((await meera().saveAnswer(answer)).version, undefined, 'while the paper is changed');
  await writer.publishExam({ exam, published: true });
  const { version } = await meera().saveAnswer(answer);
  assert.notEqual(version, paper.version);
  const changed = await meera().changedPaper({ sheet: answer.sheet });
  assert.equal(changed.version, version);
  assert.equal(changed.questions.length, paper.questions.length + 1);
  // Now she may be answering the new question. It can be deleted once the exam is over.
  await writer.publishExam({ exam, published: false });
  const remove = () => writer.deleteQuestion({ question: added });
  await assert.rejects(remove(), refused(commonCodes.withReason), 'deleted during the exam');

  // Ravi moves the exam to a later time. A phone that still has it open doesn't get the new paper before.
  store.change('exam', id, { starts: ends - minute });
  await writer.publishExam({ exam, published: true });
  await assert.rejects(meera().changedPaper({ sheet: answer.sheet }), refused(learningCodes.examNotYet));
  await writer.publishExam({ exam, published: false });
  store.change('exam', id, { starts });
  setClock(ends);
  await remove();
  await writer.publishExam({ exam, published: true });
});
