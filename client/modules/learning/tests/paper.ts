/**
 * Taking a test: every choice is kept as it is made, the server's clock ends it, and what was submitted is there to be
 * reviewed.
 */
import { learningCodes } from '../../../../contract/codes.ts';
import type { Choices, GivenTest, TestQuestion } from '../../../../contract/services/tests.ts';
import { testOf, testService } from '../../../../contract/services/tests.ts';
import { connection } from '../../../frame/server.ts';
import { ask, lastSaveHadNoAnswer, quietly } from '../../../kit/ask.ts';
import { serverTime } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { askSure } from '../../../kit/screens.ts';
import { hearRefusals, save, sendAll } from '../answering/answers.ts';
import { clock } from '../answering/clock.ts';
import { countdown, keptText } from '../answering/countdown.ts';
import { keepPaper, keptAnswers, keptPaper } from '../answering/papers.ts';
import { inTest, testKey, unsent } from '../answering/stored-answers.ts';
import { moduleTexts } from '../texts.ts';
import { countsUp, elapsedMs, noteEnd, noteTimes } from './elapsed.ts';
import { server } from './server.ts';

export const paper = store({
  test: {} as GivenTest,
  /** Names the student's sheet in calls; empty for a student who didn't take the test. */
  sheet: '',
  questions: [] as readonly TestQuestion[],
  choices: {} as Choices,
  /** The place of the question on view. */
  current: 0,
  /** The student can still choose. */
  isOpen: false,
});
export const choiceOf = ({ id }: TestQuestion) => paper.choices[id];
export const currentQuestion = () => paper.questions[paper.current]!;
export const answeredCount = () => paper.questions.filter(choiceOf).length;
/** What came of a question; nothing while the right answers are withheld. */
export function resultOf(question: TestQuestion) {
  if (paper.isOpen || question.answer === null) return undefined;
  return choiceOf(question) === question.answer ? 'right' : 'wrong';
}
/** The right option, and a wrong one that was chosen. */
export function optionResult(question: TestQuestion, option: number) {
  if (!resultOf(question)) return undefined;
  if (question.answer === option) return 'right';
  return choiceOf(question) === option ? 'wrong' : undefined;
}

const endOf = ({ ends }: GivenTest) => serverTime(ends!).getTime();
const nameOf = ({ id }: GivenTest) => `test ${id}`;

/** "1 hr 5 min 9 sec" */
export function timeText(milliseconds: number) {
  const seconds = Math.max(Math.ceil(milliseconds / 1000), 0);
  return `${Math.floor(seconds / 3600)} hr ${Math.floor(seconds / 60) % 60} min ${seconds % 60} sec`;
}

/** Choices that the server doesn't have yet. */
const unsentChoices = async (sheet = paper.sheet) =>
  [...(await unsent()).values()].filter(entry => entry.sheet === sheet);
/**
 * Sends the choices of a test. Answers whether the server has them all; other things may wait on this phone for longer.
 */
async function sendChoices(sheet = paper.sheet) {
  const areAllSent = async () => !(await unsentChoices(sheet)).length;
  return (await areAllSent()) || (await sendAll(10_000)) || areAllSent();
}

/** Starts a test, goes on with it, or shows it as it was at the end. Answers whether it is there. */
export async function load(test: GivenTest) {
  const isLoaded = paper.test.id === test.id || (await read(test));
  if (!isLoaded) return false;
  // The list that was tapped is newer than this paper: another phone may have submitted the test since.
  paper.test = test;
  if (!paper.isOpen || test.submitted) return review();
  goOn();
  return true;
}
function goOn() {
  paper.isOpen = true;
  countdown.start({
    ends: endOf(paper.test),
    over,
    hear,
    text: countsUp(paper.test) ? () => timeText(elapsedMs()) : timeText,
  });
  // The reply that opened the paper may be one that was lost before: then it brought the time of then.
  void hear();
}
async function read(test: GivenTest) {
  const areAllSent = await ask(test.sheet ? sendChoices(test.sheet) : sendAll(), { cover: true });
  // After the end the paper comes with the right answers, and the server takes no choice of a student who has seen
  // them.
  if (!areAllSent && endOf(test) <= clock.now()) {
    say(keptText, 'note');
    return false;
  }
  const began = performance.now();
  const call = server.start({ test: test.key, first: !test.sheetId, kind: testOf.subject });
  const reply = await ask(call);
  if (reply) clock.hear(reply.time, performance.now() - began);
  if (reply?.state === 'early') {
    say('Please wait.. Assessment not yet started');
    return false;
  }
  if (reply) void keepPaper(nameOf(test), test.title, reply);
  const found = reply ?? (await keptPaper(testService.methods.start.reply, nameOf(test), endOf(test)));
  if (!found) return false;
  const { questions, key: sheet, state } = found;
  // A paper that the phone has kept may have been submitted since.
  const isOpen = state === 'running' && !test.submitted;
  const known = reply ? await unsent() : await keptAnswers(questions.map(({ key }) => inTest(key)));
  const choices = { ...found.choices };
  for (const { id, key } of questions) {
    const entry = known.get(inTest(key));
    if (entry?.sheet === sheet) choices[id] = Number(entry.answer);
  }
  noteTimes(found.started ?? '', test.submitted ?? '');
  Object.assign(paper, { test, sheet: sheet ?? '', questions, choices, current: 0, isOpen });
  return true;
}
type Rows = Awaited<ReturnType<typeof server.key>>;
/** Asks for the time, the choices of the student's other phones, whether it is over, and then for the right answers. */
async function refresh(call: (test: string) => Promise<Rows | undefined>) {
  const { test, choices } = paper;
  const areAllSent = !(await unsentChoices()).length;
  const began = performance.now();
  const reply = await call(test.key);
  if (!reply || test !== paper.test) return undefined;
  clock.hear(reply.time, performance.now() - began);
  const key = new Map(reply.rows.map(({ id, answer }) => [id, answer]));
  paper.questions = paper.questions.map(one => ({ ...one, answer: key.get(one.id) ?? null }));
  // What was chosen meanwhile is newer than the reply.
  if (areAllSent && choices === paper.choices) paper.choices = reply.choices;
  return reply.over;
}
async function hear() {
  // After the end this call brings the right answers, and choices that come after it don't count.
  if (!(await sendChoices())) return;
  const isOver = await refresh(test => quietly(server.key, { test }));
  if (!isOver || !paper.isOpen) return;
  say(endOf(paper.test) - clock.now() > 2000 ? moduleTexts.submitted : overText, 'note');
  countdown.stop();
  paper.isOpen = false;
}
hearRefusals(() => {
  if (paper.sheet) void hear();
});

export function choose(question: TestQuestion, option: number) {
  if (!paper.isOpen) return;
  paper.choices = { ...paper.choices, [question.id]: option };
  const given = Math.min(clock.now(), endOf(paper.test));
  save({ question: inTest(question.key), sheet: paper.sheet, answer: String(option), given });
}
/** Every choice is sent as it is made; who taps "Save" hears when all have arrived. */
export async function saveNow() {
  if (!answeredCount()) return;
  if (await sendAll()) say(texts.updated);
  else say(keptText, 'note');
}

/** Shows the test as it is after its end: with the right answers, where they are shown. */
async function review(isSubmitted = false) {
  countdown.stop();
  paper.isOpen = false;
  const areAllSent = isSubmitted || (await ask(sendChoices(), { cover: true }));
  if (!areAllSent) {
    say(keptText, 'note');
    return true;
  }
  const isOver = await refresh(test => ask(server.key({ test }), { cover: true }));
  // The phone's clock was set forward, and the test still runs by the server's.
  if (isOver === false && endOf(paper.test) - clock.now() > 2000) goOn();
  return true;
}
const overText = 'The time is over. What you chose counts.';
function over() {
  say(overText, 'note');
  return review();
}
export async function submit() {
  if (!(await askSure(`Submit: ${paper.test.title}`))) return;
  if (!connection.online) return say(keptText, 'note');
  await ask(sendAll(), { cover: true });
  // A submitted test takes no more choices. Those that still wait travel with the call that submits it, each with its
  // time, because another phone may have chosen since.
  const waiting = await unsentChoices();
  const lastChoices = {
    sheet: paper.sheet,
    rows: waiting.map(({ question }) => testKey(question)),
    options: waiting.map(({ answer }) => answer),
    given: waiting.map(({ given }) => given),
    last: true,
  };
  const showReview = () => {
    void review();
  };
  const codes = { [learningCodes.submitted]: showReview, [learningCodes.examOver]: showReview };
  const send = () => ask(server.saveChoices(lastChoices), { done: texts.submitted, codes });
  let reply = await send();
  // Only the reply may have been lost: then the server gives the same one again, with the time of the end.
  if (!reply && lastSaveHadNoAnswer() && (await refresh(test => quietly(server.key, { test })))) reply = await send();
  if (!reply) return;
  paper.choices = reply.choices;
  noteEnd(reply.time);
  await review(true);
}
