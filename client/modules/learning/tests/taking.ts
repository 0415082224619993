/**
 * Taking a test: every choice is kept as it is made, the server's clock ends it, and what was submitted is there to be
 * reviewed.
 */
import type { Choices, GivenTest, TestQuestion } from '../../../../contract/services/tests.ts';
import { testCodes } from '../../../../contract/services/tests.ts';
import { connection } from '../../../frame/server.ts';
import { ask, quietly } from '../../../kit/ask.ts';
import { serverTime } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { say, texts } from '../../../kit/messages.ts';
import { showConfirm } from '../../../kit/screens.ts';
import { clock, type Entry, inTest, save, sendAll, unsent } from '../answering/answers.ts';
import { countdown, keptText } from '../answering/countdown.ts';
import { keepPaper, keptAnswers, keptPaper } from '../answering/papers.ts';
import { server } from './server.ts';

export const taking = store({
  test: {} as GivenTest,
  /** Names the student's part in calls; none for who took no part. */
  sheet: '',
  questions: [] as readonly TestQuestion[],
  choices: {} as Choices,
  /** The place of the question on view. */
  current: 0,
  isOpen: false,
});
export const choiceOf = ({ quesId }: TestQuestion) => taking.choices[quesId];
export const currentQuestion = () => taking.questions[taking.current]!;
export const answeredCount = () => taking.questions.filter(choiceOf).length;
/** What came of a question; nothing while the right answers are withheld. */
export function resultOf(question: TestQuestion) {
  if (taking.isOpen || question.answer === null) return undefined;
  return choiceOf(question) === question.answer ? 'right' : 'wrong';
}
/** The right option, and a wrong one that was chosen. */
export function optionResult(question: TestQuestion, option: number) {
  if (!resultOf(question)) return undefined;
  if (question.answer === option) return 'right';
  return choiceOf(question) === option ? 'wrong' : undefined;
}

type Reply = Awaited<ReturnType<typeof server.addAsgnAns>>;
const endOf = ({ edt }: GivenTest) => serverTime(edt!).getTime();
const nameOf = ({ asgnId }: GivenTest) => `test ${asgnId}`;

/** "1 hr 5 min 9 sec" */
function timeText(left: number) {
  const seconds = Math.max(Math.ceil(left / 1000), 0);
  return `${Math.floor(seconds / 3600)} hr ${Math.floor(seconds / 60) % 60} min ${seconds % 60} sec`;
}

/** Starts a test, goes on with it, or shows it as it was at the end. Answers whether it is there. */
export async function load(test: GivenTest) {
  const isLoaded = taking.test.asgnId === test.asgnId || (await read(test));
  if (!isLoaded) return false;
  if (!taking.isOpen) return review();
  countdown.start({ ends: endOf(test), over, hear, text: timeText });
  // A first reply that was lost comes again as it was then, with the time of then.
  void hear();
  return true;
}
async function read(test: GivenTest) {
  // After the end the server takes nothing more from who has seen the right answers.
  if (!(await sendAll(10_000)) && endOf(test) <= Date.now()) {
    say(keptText, 'note');
    return false;
  }
  const began = performance.now();
  const call = server.addAsgnAns({ test: test.xa, flag: test.ansId ? 'N' : 'Y', kind: 'B' });
  const reply = await ask(call, { cover: true });
  if (reply) clock.hear(reply.dt1, performance.now() - began);
  if (reply?.chkFlg === '') {
    say('Please wait.. Assessment not yet started');
    return false;
  }
  if (reply) void keepPaper(nameOf(test), reply);
  const found = reply ?? (await keptPaper<Reply>(nameOf(test), endOf(test)));
  if (!found) return false;
  const { qstnList: questions, xl: sheet, chkFlg } = found;
  // A paper that was kept doesn't know that it was submitted since.
  const isOpen = chkFlg === 'A' && !test.uedt;
  const own = reply ? await unsent() : await keptAnswers(questions.map(({ xq }) => inTest(xq)));
  const choices = { ...found.res };
  for (const { quesId, xq } of questions) {
    const entry = own.get(inTest(xq));
    if (entry?.sheet === sheet) choices[quesId] = Number(entry.answer);
  }
  Object.assign(taking, { test, sheet: sheet ?? '', questions, choices, current: 0, isOpen });
  return true;
}
/** Asks for the right answers, and what time it is. */
async function readKey(call: Promise<Awaited<ReturnType<typeof server.getOMRQues>> | undefined>) {
  const { test } = taking;
  const began = performance.now();
  const reply = await call;
  if (!reply || test !== taking.test) return;
  clock.hear(reply.dt1, performance.now() - began);
  const key = new Map(reply.qstnList.map(({ quesId, answer }) => [quesId, answer]));
  taking.questions = taking.questions.map(one => ({ ...one, answer: key.get(one.quesId) ?? null }));
}
const hear = () => readKey(quietly(() => server.getOMRQues({ test: taking.test.xa })));

export function choose(question: TestQuestion, option: number) {
  if (!taking.isOpen) return;
  taking.choices = { ...taking.choices, [question.quesId]: option };
  const given = Math.min(clock.now(), endOf(taking.test));
  const entry: Entry = {
    question: inTest(question.xq),
    sheet: taking.sheet,
    answer: String(option),
    files: '',
    review: 'N',
    given,
  };
  save(entry);
}
/** What was chosen is on its way already; this tells when it has arrived. */
export async function saveNow() {
  if (!answeredCount()) return;
  if (await sendAll()) say(texts.updated);
  else say(keptText, 'note');
}

/** The test as it is after its end: with the right answers, where they are shown. */
async function review() {
  countdown.stop();
  taking.isOpen = false;
  if (await sendAll(10_000)) await readKey(ask(server.getOMRQues({ test: taking.test.xa }), { cover: true }));
  else say(keptText, 'note');
  return true;
}
function over() {
  say('The time is over. What you chose counts.', 'note');
  return review();
}
export async function submit() {
  if (!(await showConfirm())) return;
  if (!connection.online) return say(keptText, 'note');
  // A submitted test takes nothing more: what waits goes first, and everything once more with the end.
  await sendAll();
  const chosen = taking.questions.filter(choiceOf);
  const call = server.updOMRAns({
    sheet: taking.sheet,
    rows: chosen.map(({ xq }) => xq),
    options: chosen.map(choiceOf),
    last: 'Y',
  });
  const again = () => void review();
  const codes = { [testCodes.submitted]: again, [testCodes.over]: again };
  if (await ask(call, { cover: true, done: texts.submitted, codes })) await review();
}
