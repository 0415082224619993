/**
 * The test that is open. A student's choices are kept on the phone and sent one by one. The test ends by the server's
 * clock, or when the student submits it, and can be reviewed after that.
 */
import { learningCodes } from '../../../../contract/codes.ts';
import type { Choices, GivenTest, TestQuestion } from '../../../../contract/services/tests.ts';
import { testBelongsTo, testService } from '../../../../contract/services/tests.ts';
import { connection } from '../../../frame/server.ts';
import { ask, quietly } from '../../../kit/ask.ts';
import { serverTime } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { askSure } from '../../../kit/screens.ts';
import { lastSaveHadNoReply } from '../../../kit/waiting.ts';
import { asWork } from '../../../remote/client.ts';
import { onAnswerInOtherWindow, onRefusals, saveAnswer, sendAll } from '../answering/answers.ts';
import { clock } from '../answering/clock.ts';
import { countdown, keptText } from '../answering/countdown.ts';
import { allAnswersOfPhone, keepPaper, keptPaper } from '../answering/papers.ts';
import { readUnsent, testQuestionId, testQuestionKey } from '../answering/stored-answers.ts';
import { moduleTexts } from '../texts.ts';
import { countsUp, elapsedMs, noteSubmission, noteTimes } from './elapsed.ts';
import { server } from './server.ts';

export const paper = store({
  test: {} as GivenTest,
  /** The key of the sheet on which the server notes the student's choices. Empty if the student didn't take the test. */
  sheet: '',
  questions: [] as readonly TestQuestion[],
  choices: {} as Choices,
  /** The index of the question that is shown. */
  current: 0,
  /** Whether the student can still choose answers. */
  isOpen: false,
});
export const choiceOf = ({ id }: TestQuestion) => paper.choices[id];
export const currentQuestion = () => paper.questions[paper.current]!;
export const answeredCount = () => paper.questions.filter(choiceOf).length;
/**
 * Whether the student's choice was right. A question without a choice counts as wrong. Undefined while the right answers
 * are not shown.
 */
export function resultOf(question: TestQuestion) {
  if (paper.isOpen || question.answer === null) return undefined;
  return choiceOf(question) === question.answer ? 'right' : 'wrong';
}
/** Marks the right option, and the student's choice if it was wrong. Undefined for all other options. */
export function optionResult(question: TestQuestion, option: number) {
  if (!resultOf(question)) return undefined;
  if (question.answer === option) return 'right';
  return choiceOf(question) === option ? 'wrong' : undefined;
}

const endOf = ({ ends }: GivenTest) => serverTime(ends!).getTime();
/** Whether the test on view still has time left. The last two seconds don't count, because clocks differ a little. */
const hasTimeLeft = () => endOf(paper.test) - clock.now() > 2000;
/** The name under which the phone keeps the paper of a test. */
const keptName = ({ id }: GivenTest) => `test ${id}`;

/** "1 hr 5 min 9 sec" */
export function timeText(milliseconds: number) {
  const seconds = Math.max(Math.ceil(milliseconds / 1000), 0);
  return `${Math.floor(seconds / 3600)} hr ${Math.floor(seconds / 60) % 60} min ${seconds % 60} sec`;
}

/** The choices of a test that the server doesn't have yet. */
const unsentChoices = async (sheet = paper.sheet) =>
  [...(await readUnsent()).values()].filter(entry => entry.sheet === sheet);
/**
 * Sends the choices of a test. Returns whether the server has them all, even if the phone still has to send answers of
 * other tests.
 */
async function sendChoices(sheet = paper.sheet) {
  const areAllSent = async () => !(await unsentChoices(sheet)).length;
  if (await areAllSent()) return true;
  const longestMs = 10_000;
  const isEverythingSent = await sendAll(longestMs);
  return isEverythingSent || areAllSent();
}

/** Starts a test, continues it, or shows it for review if it is over. Returns false if it could not be loaded. */
export async function openTest(test: GivenTest) {
  const isLoaded = paper.test.id === test.id || (await loadPaper(test));
  if (!isLoaded) return false;
  // `test` comes from the list, which is newer than the loaded paper: another phone may have submitted the test since.
  paper.test = test;
  if (!paper.isOpen || test.submitted) await review();
  else continueTest();
  return true;
}
function continueTest() {
  paper.isOpen = true;
  countdown.start({
    endsAt: endOf(paper.test),
    afterEnd: endTest,
    askForTime: checkForEnd,
    format: countsUp(paper.test) ? () => timeText(elapsedMs()) : timeText,
  });
  // This also sets the clock again. `loadPaper` has set it by the reply to `start`, whose time is too early if the first
  // reply was lost and the server has repeated it.
  void checkForEnd();
}
type OpenedPaper = NonNullable<Awaited<ReturnType<typeof server.start>>>;
/** The choices of a paper, together with those that only this phone has. */
async function allChoices({ questions, key: sheet, choices }: OpenedPaper, { isKept }: { isKept: boolean }) {
  // A new reply of the server lacks only the unsent choices. A paper that was kept on the phone is an older reply: it
  // also lacks the choices that were sent since.
  const questionIds = questions.map(({ key }) => testQuestionId(key));
  const ownChoices = isKept ? await allAnswersOfPhone(questionIds) : await readUnsent();
  const all = { ...choices };
  // The phone stores choices by the keys of the questions, but a paper has them by the questions' ids.
  for (const { id, key } of questions) {
    const entry = ownChoices.get(testQuestionId(key));
    if (entry?.sheet === sheet) all[id] = Number(entry.answer);
  }
  return all;
}
async function loadPaper(test: GivenTest) {
  // Until the list has the student's sheet, the phone can't tell which choices belong to this test, and sends them all.
  const areAllSent = await ask(asWork(test.sheet ? sendChoices(test.sheet) : sendAll()), { coversPage: true });
  // After the end the paper comes with the right answers. Once a student has seen them, the server accepts no more
  // choices, so all have to be sent before.
  if (!areAllSent && endOf(test) <= clock.now()) {
    say(keptText, 'note');
    return false;
  }
  const began = performance.now();
  // The server doesn't need `first` and `belongsTo`, but the method has these parameters.
  const reply = await ask(server.start({ test: test.key, first: !test.sheet, belongsTo: testBelongsTo.subject }));
  if (reply) clock.sync(reply.time, performance.now() - began);
  if (reply?.state === 'early') {
    say('Please wait.. Assessment not yet started');
    return false;
  }
  if (reply) void keepPaper(keptName(test), test.title, reply);
  const opened = reply ?? (await keptPaper(testService.methods.start.reply, keptName(test), endOf(test)));
  if (!opened) return false;
  const { questions, key: sheet, state } = opened;
  // A paper that was kept on the phone still says "running" after the test was submitted.
  const isOpen = state === 'running' && !test.submitted;
  const choices = await allChoices(opened, { isKept: !reply });
  noteTimes(opened.started ?? '', test.submitted ?? '');
  Object.assign(paper, { test, sheet: sheet ?? '', questions, choices, current: 0, isOpen });
  return true;
}
type AnswerKey = Awaited<ReturnType<typeof server.answerKey>>;
/**
 * Asks the server for the time, for the choices that the student made on other phones and, after the end, for the right
 * answers. Returns whether the test is over, or undefined if no answer came.
 */
async function refresh(call: (test: string) => Promise<AnswerKey | undefined>) {
  const { test, choices } = paper;
  const areAllSent = !(await unsentChoices()).length;
  const began = performance.now();
  const reply = await call(test.key);
  if (!reply || test !== paper.test) return undefined;
  clock.sync(reply.time, performance.now() - began);
  const rightAnswers = new Map(reply.rows.map(({ id, answer }) => [id, answer]));
  paper.questions = paper.questions.map(question => ({ ...question, answer: rightAnswers.get(question.id) ?? null }));
  // If the student has chosen something in the meantime, the phone's choices are newer than the reply.
  if (areAllSent && choices === paper.choices) paper.choices = reply.choices;
  return reply.over;
}
/**
 * Gets the newest state of the test from the server. If the server says that the test is over, the student can't choose
 * any more.
 */
async function checkForEnd() {
  // After the end `refresh` brings the right answers, and choices that reach the server later don't count.
  if (!(await sendChoices())) return;
  const isOver = await refresh(test => quietly(server.answerKey, { test }));
  if (!isOver || !paper.isOpen) return;
  // If there is time left, the student has submitted the test, for example on another phone.
  say(hasTimeLeft() ? moduleTexts.submitted : overText, 'note');
  countdown.stop();
  paper.isOpen = false;
}
onRefusals(() => {
  if (paper.sheet) void checkForEnd();
});

onAnswerInOtherWindow(({ question: id, sheet, answer }) => {
  const question = paper.questions.find(({ key }) => testQuestionId(key) === id);
  if (question && sheet === paper.sheet) paper.choices = { ...paper.choices, [question.id]: Number(answer) };
});

export function choose(question: TestQuestion, option: number) {
  if (!paper.isOpen) return;
  paper.choices = { ...paper.choices, [question.id]: option };
  const given = Math.min(clock.now(), endOf(paper.test));
  saveAnswer({ question: testQuestionId(question.key), sheet: paper.sheet, answer: String(option), given });
}
/** Choices are sent as they are made. The button "Save" only tells the student whether all of them have arrived. */
export async function saveNow() {
  if (!answeredCount()) return;
  if (await sendAll()) say(texts.updated);
  else say(keptText, 'note');
}

/** Shows the test after its end, with the right answers if the teacher lets students see them. */
async function review({ areChoicesSent = false } = {}) {
  countdown.stop();
  paper.isOpen = false;
  const areAllSent = areChoicesSent || (await ask(asWork(sendChoices()), { coversPage: true }));
  if (!areAllSent) return say(keptText, 'note');
  const isOver = await refresh(test => ask(server.answerKey({ test }), { coversPage: true }));
  // If the phone's clock was ahead, the test is still running by the server's clock.
  if (isOver === false && hasTimeLeft()) continueTest();
}
const overText = 'The time is over. What you chose counts.';
function endTest() {
  say(overText, 'note');
  return review();
}
export async function submit() {
  if (!(await askSure(`Submit: ${paper.test.title}`))) return;
  if (!connection.online) return say(keptText, 'note');
  await ask(asWork(sendAll()), { coversPage: true });
  // A submitted test accepts no more choices, so those that are not sent yet travel with the call that submits it. Each
  // has its time, because the student may have chosen something else on another phone since.
  const waiting = await unsentChoices();
  const lastChoices = {
    sheet: paper.sheet,
    questions: waiting.map(({ question }) => testQuestionKey(question)),
    options: waiting.map(({ answer }) => answer),
    times: waiting.map(({ given }) => given),
    submits: true,
  };
  const showReview = () => {
    void review();
  };
  const onErrorCode = { [learningCodes.submitted]: showReview, [learningCodes.examOver]: showReview };
  const send = () => ask(server.saveChoices(lastChoices), { successText: texts.submitted, onErrorCode });
  let reply = await send();
  if (!reply && lastSaveHadNoReply()) {
    const isOver = await refresh(test => quietly(server.answerKey, { test }));
    // Probably the test was submitted, and only the reply was lost. The server repeats it when the call is sent again.
    if (isOver) reply = await send();
  }
  if (!reply) return;
  paper.choices = reply.choices;
  noteSubmission(reply.time);
  await review({ areChoicesSent: true });
}
