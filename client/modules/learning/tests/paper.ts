/**
 * Taking a test: every choice is kept as it is made, the server's clock ends it, and what was submitted is there to be
 * reviewed.
 */
import { learningCodes } from '../../../../contract/codes.ts';
import type { Choices, GivenTest, TestQuestion } from '../../../../contract/services/tests.ts';
import { testOf, testService } from '../../../../contract/services/tests.ts';
import { connection } from '../../../frame/server.ts';
import { ask, isInDoubt, quietly } from '../../../kit/ask.ts';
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
import { countsUp, elapsed, noteEnd, noteTimes } from './elapsed.ts';
import { server } from './server.ts';

export const paper = store({
  test: {} as GivenTest,
  /** Names the student's part in calls; none for who took no part. */
  sheet: '',
  questions: [] as readonly TestQuestion[],
  choices: {} as Choices,
  /** The place of the question on view. */
  current: 0,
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
export function timeText(left: number) {
  const seconds = Math.max(Math.ceil(left / 1000), 0);
  return `${Math.floor(seconds / 3600)} hr ${Math.floor(seconds / 60) % 60} min ${seconds % 60} sec`;
}

/** Choices that the server doesn't have yet. */
const left = async (sheet = paper.sheet) => [...(await unsent()).values()].filter(entry => entry.sheet === sheet);
/** Whether the server has every choice of a test. Other things may wait on this phone for longer. */
async function isSent(sheet = paper.sheet) {
  const hasNone = async () => !(await left(sheet)).length;
  return (await hasNone()) || (await sendAll(10_000)) || hasNone();
}

/** Starts a test, goes on with it, or shows it as it was at the end. Answers whether it is there. */
export async function load(test: GivenTest) {
  const isLoaded = paper.test.id === test.id || (await read(test));
  if (!isLoaded) return false;
  // The list knows what another phone did since.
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
    text: countsUp(paper.test) ? () => timeText(elapsed()) : timeText,
  });
  // A first reply that was lost comes again as it was then, with the time of then.
  void hear();
}
async function read(test: GivenTest) {
  // After the end the server takes nothing more from who has seen the right answers.
  if (!(await ask(test.sheet ? isSent(test.sheet) : sendAll(), { cover: true })) && endOf(test) <= clock.now()) {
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
  // A paper that was kept doesn't know that it was submitted since.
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
  const isSettled = !(await left()).length;
  const began = performance.now();
  const reply = await call(test.key);
  if (!reply || test !== paper.test) return undefined;
  clock.hear(reply.time, performance.now() - began);
  const key = new Map(reply.rows.map(({ id, answer }) => [id, answer]));
  paper.questions = paper.questions.map(one => ({ ...one, answer: key.get(one.id) ?? null }));
  // What was chosen meanwhile is newer.
  if (isSettled && choices === paper.choices) paper.choices = reply.choices;
  return reply.over;
}
async function hear() {
  // After the end the right answers would be on their way, and nothing more would count.
  if (!(await isSent())) return;
  const isOver = await refresh(test => quietly(server.key, { test }));
  if (!isOver || !paper.isOpen) return;
  say(endOf(paper.test) - clock.now() > 2000 ? moduleTexts.submitted : overText, 'note');
  countdown.stop();
  paper.isOpen = false;
}
hearRefusals(() => paper.sheet && void hear());

export function choose(question: TestQuestion, option: number) {
  if (!paper.isOpen) return;
  paper.choices = { ...paper.choices, [question.id]: option };
  const given = Math.min(clock.now(), endOf(paper.test));
  save({ question: inTest(question.key), sheet: paper.sheet, answer: String(option), given });
}
/** What was chosen is on its way already; this tells when it has arrived. */
export async function saveNow() {
  if (!answeredCount()) return;
  if (await sendAll()) say(texts.updated);
  else say(keptText, 'note');
}

/** The test as it is after its end: with the right answers, where they are shown. */
async function review(hasAll = false) {
  countdown.stop();
  paper.isOpen = false;
  if (!hasAll && !(await ask(isSent(), { cover: true }))) say(keptText, 'note');
  else {
    const isOver = await refresh(test => ask(server.key({ test }), { cover: true }));
    // The phone's clock was set forward meanwhile; the server's counts.
    if (isOver === false && endOf(paper.test) - clock.now() > 2000) goOn();
  }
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
  // A submitted test takes nothing more: what still waits goes with the end, each with its time, because another phone
  // may have chosen since.
  const waits = await left();
  const last = {
    sheet: paper.sheet,
    rows: waits.map(({ question }) => testKey(question)),
    options: waits.map(({ answer }) => answer),
    given: waits.map(({ given }) => given),
    last: true,
  };
  const again = () => {
    void review();
  };
  const codes = { [learningCodes.submitted]: again, [learningCodes.examOver]: again };
  const end = () => ask(server.saveChoices(last), { done: texts.submitted, codes });
  let reply = await end();
  // It may have arrived without an answer: then the server answers once more as it did, with the time of the end.
  if (!reply && isInDoubt() && (await refresh(test => quietly(server.key, { test })))) reply = await end();
  if (!reply) return;
  paper.choices = reply.choices;
  noteEnd(reply.time);
  await review(true);
}
