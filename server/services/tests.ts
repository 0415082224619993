/** The service of tests: those of subjects and chapters, their questions, sheets and results. */
import { chapterTestService } from '../../contract/services/chapter-tests.ts';
import { limits, noChoice, noOption, type Test, testService } from '../../contract/services/tests.ts';
import type { Caller } from '../domain/accounts.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { now, today, wireTime } from '../domain/clock.ts';
import { subjectsOfClass } from '../domain/courses.ts';
import { invalid, notAllowed, outdated, refuse } from '../domain/refusals.ts';
import { opaque, reveal } from '../domain/secrets.ts';
import {
  addQuestion,
  addTest,
  begin,
  type Choice,
  changeQuestion,
  changeTest,
  choicesOf,
  choose,
  dropQuestion,
  hasBatch,
  isDone,
  isScheduled,
  never,
  publish,
  questionRow,
  questionsOf,
  removeTest,
  resultsOf,
  reveals,
  type Sheet,
  type StoredTest,
  schedule,
  setCorrect,
  sheetOf,
  showsAnswers,
  shut,
  type TestFields,
  testOfSheet,
  veiled,
} from '../domain/tests.ts';
import { serve } from '../remoting.ts';

const madeOf = (kind: string, id: number) => ({ id, key: opaque(kind, id) });

type Typed = Pick<Test, 'type' | 'title' | 'text'> & { options: string; reveal?: 'I' | 'M' | undefined };
const fieldsOf = ({ type, title, text, options, reveal = 'M' }: Typed): TestFields => ({
  type: type === 'quiz' ? 'A' : 'O',
  title,
  text,
  reveal,
  options: Number(options),
});

/** A right option of a test, from 1. */
const readOption = ({ options }: Pick<StoredTest, 'options'>, text: string) =>
  /^[1-5]$/.test(text) && Number(text) <= options ? Number(text) : undefined;
type TypedQuestion = Record<'text' | `option${1 | 2 | 3 | 4 | 5}` | 'correct', string>;
function questionFields(test: StoredTest, { text: typed, correct: right, ...more }: TypedQuestion) {
  const { option1, option2, option3, option4, option5 } = more;
  const all = [option1, option2, option3, option4, option5].map(option => option.trim());
  const text = typed.trim();
  const options = all.slice(0, test.options);
  const correct = readOption(test, right);
  const isGood =
    text &&
    text.length <= limits.question &&
    options.every(option => option && option.length <= limits.option) &&
    all.slice(test.options).every(option => !option || option === noOption);
  return isGood && correct ? { text, options, correct } : undefined;
}

/** Choices as they are sent, or nothing when one names no question, option or time. */
function readChoices(
  { test: of }: Sheet,
  questions: readonly string[],
  options: readonly string[],
  times: readonly string[],
) {
  const test = testOfSheet(of);
  const known = new Set(questionsOf(test).map(({ id }) => id));
  const choices = questions.map((key, at): Choice | undefined => {
    const question = Number(reveal('test question', key));
    const sent = options[at] ?? '';
    const time = times[at] ?? '';
    const option = sent === String(noChoice) || !sent ? noChoice : readOption(test, sent);
    return known.has(question) && option && /^\d*$/.test(time) ? { question, option, at: Number(time) } : undefined;
  });
  const isGood = questions.length === options.length && choices.every(choice => choice !== undefined);
  return isGood ? (choices as Choice[]) : undefined;
}
function take(
  caller: Caller,
  sheet: Sheet,
  questions: readonly string[],
  options: readonly string[],
  times: readonly string[],
  last: boolean,
) {
  const choices = readChoices(sheet, questions, options, times);
  if (!choices) return invalid;
  const errorCode = choose(caller, sheet, choices, last);
  return errorCode ? { errorCode } : { choices: choicesOf(sheet), time: wireTime(now()) };
}

/** A new test, with the empty rows of an answer sheet. */
function add(fields: TestFields, rows: number, ...[subject, ...more]: [number, number?, number?]) {
  const count = fields.type === 'O' ? rows : 0;
  if (!Number.isInteger(count) || count < 0 || count > limits.rows) return invalid;
  const id = addTest(subject, fields, ...more);
  for (let row = 0; row < count; row++) addQuestion(id, {});
  return madeOf('test', id);
}
function change(
  test: StoredTest,
  fields: TestFields,
  { changed, seen = [] }: { changed: string; seen?: readonly string[] },
  time = test.minutes,
) {
  if (fields.type !== test.type) return invalid;
  const entered = { ...fields, minutes: time };
  const found = withSeenChanges<typeof entered>(test, entered, changed, seen);
  if (!found) return outdated;
  const { options } = found;
  const isBound = questionsOf(test).some(
    ({ correct }) => options !== test.options && (test.type === 'A' || Number(correct) > options),
  );
  if (isBound) return refuse('The number of options is fixed: questions use it already.');
  changeTest(test, found);
  return {};
}
const minutesOf = ({ hours, minutes }: Record<'hours' | 'minutes', number>) =>
  Number.isInteger(hours) && Number.isInteger(minutes) && hours >= 0 && hours <= 12 && minutes >= 0 && minutes < 60
    ? hours * 60 + minutes
    : undefined;
/** From one time of a day to another; none of a day that is over. */
function spanOf(day: string, ...times: [string, string]): [number, number] {
  const isTime = times.every(time => /^([01]\d|2[0-3]):[0-5]\d:00$/.test(time));
  if (!isTime || day < today()) return [Number.NaN, Number.NaN];
  return times.map(time => Date.parse(`${day}T${time}+05:30`)) as [number, number];
}
/** Students see the right answers of a chapter's test once they have submitted. */
const atOnce = { reveal: 'I' } as const;

serve(testService, {
  addTest: (_, { subject, rows, ...typed }) => add(fieldsOf(typed), rows, subject.id),
  changeTest: (_, { test, changed, seen, ...typed }) => change(test, fieldsOf(typed), { changed, seen }),
  deleteTest(_, { test }) {
    removeTest(test);
    return {};
  },

  questions: (_, { test }) => ({ questions: questionsOf(test).map(question => questionRow(question)) }),
  addQuestion(_, { test, ...typed }) {
    const fields = test.type === 'A' ? questionFields(test, typed) : undefined;
    return fields ? madeOf('test question', addQuestion(test.id, fields)) : invalid;
  },
  changeQuestion(_, { question, changed, seen, ...typed }) {
    const entered = question.of.type === 'A' ? questionFields(question.of, typed) : undefined;
    if (!entered) return invalid;
    const { correct, ...stored } = question;
    const written = { ...entered, options: JSON.stringify(entered.options) };
    const fields = withSeenChanges<typeof written>({ ...stored, correct: correct ?? 0 }, written, changed, seen);
    if (!fields) return outdated;
    const { text, options } = fields;
    if (isScheduled(question.of) && (text !== question.text || options !== question.options)) return notAllowed;
    changeQuestion(question, fields);
    return {};
  },
  deleteQuestion: (_, { question }) => removeQuestion(question),
  key(caller, { test }) {
    const withKey = !caller.student || (isScheduled(test) && showsAnswers(test, caller.account));
    const rows = questionsOf(test).map(question => questionRow(question, withKey));
    const sheet = caller.student ? sheetOf(test, caller.account) : undefined;
    return {
      rows: rows.map(({ id, key, answer }) => ({ id, key, answer })),
      time: wireTime(now()),
      choices: sheet ? choicesOf(sheet) : {},
      over: isScheduled(test) && isDone(test, sheet),
    };
  },
  addRows(_, { test }) {
    if (test.type !== 'O' || questionsOf(test).length >= limits.rows) return invalid;
    return madeOf('test question', addQuestion(test.id, {}));
  },
  saveKey(_, { rows, correct }) {
    const key = rows.map((row, at) => (correct[at] ? readOption(row.of, correct[at]) : null));
    const isGood = rows.length === correct.length && rows.every(({ of }) => of.type === 'O' && of.id === rows[0]?.test);
    if (!isGood || key.includes(undefined)) return invalid;
    for (const [at, row] of rows.entries()) setCorrect(row, key[at] ?? null);
    return {};
  },
  deleteRow: (_, { row }) => removeQuestion(row),

  schedule(caller, { test, batch, day, start, end }) {
    const isStudied = subjectsOfClass(caller, batch.class).some(({ id }) => id === test.learning_subject);
    const [starts, ends] = test.chapter ? [now(), never] : spanOf(day, start, end);
    if (!isStudied || !(starts < ends)) return invalid;
    if (ends <= now()) return refuse('It would be over already.');
    if (!questionsOf(test).length) return refuse('It has no questions yet.');
    if (hasBatch(test, batch.id)) return refuse('This batch has it already.');
    return madeOf('test', schedule(test, batch.id, starts, ends));
  },
  unschedule(_, { test }) {
    if (test.starts <= now()) return refuse('It has begun already.');
    removeTest(test);
    return {};
  },
  publishAnswers(_, { value, test, kind }) {
    if (kind === 'P' && /^[PU]$/.test(value)) publish(test, value === 'P');
    else if (kind === 'A' && /^[IM]$/.test(value)) reveals(test, value);
    else return invalid;
    return {};
  },
  takers(caller, { test }) {
    const results = resultsOf(caller, test);
    if (!caller.student) return results;
    if (!isDone(test, sheetOf(test, caller.account)))
      return refuse('You see the results once you have submitted the test.');
    shut(test, caller.account);
    return veiled(results);
  },

  hasBegun: (_, { test }) => ({ begun: Number(now() >= test.starts) }),
  start(caller, { test }) {
    const none = { started: null, time: wireTime(now()), id: null, key: null, questions: [], choices: {} };
    if (now() < test.starts) return { ...none, state: 'early' };
    const sheet = begin(test, caller);
    const withKey = showsAnswers(test, caller.account);
    return {
      ...none,
      ...(sheet && { ...madeOf('test sheet', sheet.id), started: wireTime(sheet.started), choices: choicesOf(sheet) }),
      state: isDone(test, sheet) ? 'over' : 'running',
      questions: questionsOf(test).map(question => questionRow(question, withKey)),
    };
  },
  saveChoice: (caller, { sheet, question, option, last, given }) =>
    take(caller, sheet, [question], [option], [given], last),
  saveChoices: (caller, { sheet, rows, options, last, given }) => take(caller, sheet, rows, options, given, last),
});

serve(chapterTestService, {
  addTest(_, { chapter, rows, hours, minutes, ...typed }) {
    const time = minutesOf({ hours, minutes });
    if (time === undefined) return invalid;
    return add(fieldsOf({ ...typed, ...atOnce }), rows, chapter.subject, chapter.id, time);
  },
  changeTest(_, { test, changed, seen, hours, minutes, ...typed }) {
    const time = minutesOf({ hours, minutes });
    return time === undefined ? invalid : change(test, fieldsOf({ ...typed, ...atOnce }), { changed, seen }, time);
  },
});

/** Only a test that nobody takes loses questions. */
function removeQuestion({ id, of }: { id: number; of: StoredTest }) {
  if (isScheduled(of)) return notAllowed;
  dropQuestion(id);
  return {};
}
