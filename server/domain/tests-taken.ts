/**
 * Students who take a test. Each fills in one sheet, and sees the right answers only when the choices can't be changed
 * any more.
 */
import { learningCodes } from '../../contract/codes.ts';
import { type Choices, noChoice } from '../../contract/services/tests.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { type Sitting, type Times, takeSeat, timesOfAnswer } from './seats.ts';
import { idOfKey } from './secrets.ts';
import { areAnswersReleased, type ScheduledTest, type StoredTest, type TestBase } from './tests.ts';

/** The sheet that a student gets when starting a test. The student's choices belong to it. */
export interface Sheet {
  id: number;
  test: number;
  account: number;
  started: number;
  submitted: number | null;
  /** 1 once the student has seen the right answers, or marks that tell them. */
  revealed: number;
}
export const sheetOf = ({ id }: Pick<TestBase, 'id'>, account: number) =>
  store.one<Sheet>('select * from test_sheet where test = ? and account = ?', id, account);
/** Finds a sheet for the student to whom it belongs. */
export function sheetByKey({ account }: Caller, key: string) {
  const sheet = store.one<Sheet>('select * from test_sheet where id = ?', idOfKey('test sheet', key));
  return sheet?.account === account ? sheet : undefined;
}
export const testOfSheet = ({ test }: Sheet) => store.one<StoredTest>('select * from test where id = ?', test)!;
export function choicesOf({ id }: Pick<Sheet, 'id'>): Choices {
  const choices = store.all<{ question: number; option: number }>(
    'select question, option from test_choice where sheet = ? and option <> ?',
    id,
    noChoice,
  );
  return Object.fromEntries(choices.map(({ question, option }) => [question, option]));
}

/** Whether the student has submitted the test, or its time is over. */
export const isDone = ({ ends }: Pick<ScheduledTest, 'ends'>, sheet: Sheet | undefined) =>
  !!sheet?.submitted || now() >= ends;
/** Notes that a student has seen the right answers or the marks. After that, choices that arrive late don't count. */
export const noteAnswersSeen = ({ id }: ScheduledTest, account: number) =>
  store.change('test_sheet', { test: id, account }, { revealed: 1 });
/** Whether a student may see the right answers now. If so, it is noted that the student has seen them. */
export function showsAnswers(test: ScheduledTest, account: number) {
  const isShown = areAnswersReleased(test) && isDone(test, sheetOf(test, account));
  if (isShown) noteAnswersSeen(test, account);
  return isShown;
}
/**
 * Returns the student's sheet. It is added when the student first opens the running test; later openings, also on other
 * phones, go on with the same sheet. Students who open the test only after its end have none.
 */
export function startTest(test: ScheduledTest, { account, sessionHash }: Caller) {
  if (now() < test.starts || now() >= test.ends) return sheetOf(test, account);
  store.run(
    'insert into test_sheet(test, account, started) values (?, ?, ?) on conflict(test, account) do nothing',
    test.id,
    account,
    now(),
  );
  const sheet = sheetOf(test, account)!;
  // Notes which phone the test is open on. If it loses its network, it gets time after the end to send choices.
  takeSeat(toSitting(test, sheet), sessionHash);
  return sheet;
}
/** The sheet in the form that `seats.ts` needs to decide whether late choices count. */
const toSitting = ({ ends }: ScheduledTest, { id, started }: Sheet): Sitting => ({
  kind: 'test_sheet',
  id,
  // Several phones can have a test open at the same time. Only exams count how often another phone takes over.
  turn: 0,
  started,
  ends,
});
/** An option that a student has chosen, as it arrives from a phone. */
export interface Choice {
  question: number;
  /** The number of the option, or `noChoice`. */
  option: number;
  /** When the student chose, as the phone reports it in milliseconds. 0 if the phone doesn't report it. */
  givenAt: number;
}
/** Whether the server has this choice already, or one that the student made later for the same question. */
function isChoiceSaved(sheet: Sheet, { question, givenAt }: Choice) {
  // A phone's clock may be ahead of the server's.
  const given = Math.min(givenAt || now(), now());
  return !!store.one(
    'select 1 from test_choice where sheet = ? and question = ? and given >= ?',
    sheet.id,
    question,
    given,
  );
}
/**
 * Saves a choice, unless the server already has a later one for the same question. Of two choices with the same time,
 * the one that arrives last counts. A choice that is only sent again keeps the time of its first arrival.
 */
const storeChoice = (sheet: Sheet, { question, option }: Choice, { given, arrived }: Times) =>
  store.run(
    `insert into test_choice(sheet, question, option, given, arrived) values (?, ?, ?, ?, ?)
     on conflict(sheet, question) do update
       set option = excluded.option, given = excluded.given, arrived = excluded.arrived
       where excluded.given > test_choice.given
         or excluded.given = test_choice.given and excluded.option <> test_choice.option`,
    sheet.id,
    question,
    option,
    given,
    arrived,
  );
/** The times to store with choices that arrive now. Undefined if one of the choices is too late to count. */
function timesIfCounted(test: ScheduledTest, sheet: Sheet, sessionHash: string, phoneTimes: readonly number[]) {
  const allTimes: Times[] = [];
  for (const phoneTime of phoneTimes) {
    const times = timesOfAnswer(toSitting(test, sheet), sessionHash, phoneTime);
    // For a choice that doesn't count, `timesOfAnswer` returns a word that says why.
    if (typeof times === 'string') return undefined;
    // Once the right answers are published, the student could know them, so late choices don't count any more.
    const isLate = times.arrived !== null;
    if (isLate && test.published) return undefined;
    allTimes.push(times);
  }
  return allTimes;
}
/**
 * Saves choices, and with `submits` also submits the test. Returns an error code if it is too late, otherwise
 * undefined.
 */
export function saveChoices({ sessionHash }: Caller, sheet: Sheet, choices: readonly Choice[], submits: boolean) {
  const test = store.one<ScheduledTest>('select * from test where id = ?', sheet.test)!;
  if (sheet.submitted) {
    // A submitted test takes no new choices. But a phone may send a choice again that was saved before the test was
    // submitted, or together with it. That is no error.
    const isRepeated = !submits && choices.every(choice => isChoiceSaved(sheet, choice));
    return isRepeated ? undefined : learningCodes.submitted;
  }
  // A call without choices only submits the test, which has to be in time too. 0 stands for the present time.
  const phoneTimes = choices.length ? choices.map(({ givenAt }) => givenAt) : [0];
  const times = timesIfCounted(test, sheet, sessionHash, phoneTimes);
  // After the end, choices can still come from a phone that was offline, but not from a student who knows the answers.
  const isAfterAnswers = now() >= test.ends && sheet.revealed === 1;
  if (isAfterAnswers || !times) return learningCodes.examOver;
  store.transaction(() => {
    for (const [index, choice] of choices.entries()) storeChoice(sheet, choice, times[index]!);
    if (submits) store.change('test_sheet', sheet.id, { submitted: now() });
  });
  return undefined;
}
