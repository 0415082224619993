/** The service of tests in coaching institutes, with their questions, choices and results. */
import { chapterTestService } from '../../contract/services/chapter-tests.ts';
import { answersShown, limits, noChoice, type Test, testService, unusedOption } from '../../contract/services/tests.ts';
import type { Caller } from '../domain/accounts.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { momentOf, now, today, wireTime } from '../domain/clock.ts';
import { subjectsOfClass } from '../domain/courses.ts';
import { invalid, notAllowed, outdated, refuse } from '../domain/refusals.ts';
import { idOfKey, signedKey } from '../domain/secrets.ts';
import {
  addQuestion,
  addTest,
  changeQuestion,
  changeTest,
  isQuiz,
  isScheduled,
  isScheduledFor,
  noEnd,
  questionRow,
  questionsOf,
  removeQuestion,
  removeTest,
  type StoredQuestion,
  type StoredTest,
  schedule,
  setCorrect,
  setPublished,
  setReveal,
  type TestFields,
  typeOf,
} from '../domain/tests.ts';
import { resultsOf, withoutChoices } from '../domain/tests-results.ts';
import {
  type Choice,
  choicesOf,
  isDone,
  noteAnswersSeen,
  type Sheet,
  saveChoices,
  sheetOf,
  showsAnswers,
  startTest,
  testOfSheet,
} from '../domain/tests-taken.ts';
import { serve } from '../remoting.ts';

/** The reply of calls that add a record. */
const idAndKey = (kind: string, id: number) => ({ id, key: signedKey(kind, id) });

type TypedTest = Pick<Test, 'title' | 'text'> & {
  /** How many options each question has. */
  options: string;
  /** When students see the right answers: a letter of `answersShown`. */
  reveal?: string | undefined;
};
const fieldsOf = ({ title, text, options, reveal = answersShown.byHand }: TypedTest): TestFields => ({
  title,
  text,
  reveal,
  options: Number(options),
  // Only a chapter's test has a duration (`chapterTestFields`).
  minutes: null,
});

/** Reads the number of an option, from 1. Undefined if the test doesn't have that many. */
const readOption = ({ options }: Pick<StoredTest, 'options'>, text: string) =>
  /^[1-5]$/.test(text) && Number(text) <= options ? Number(text) : undefined;
type TypedQuestion = Record<'text' | 'option1' | 'option2' | 'option3' | 'option4' | 'option5' | 'correct', string>;
/** Turns the texts of a call into the fields of a quiz question. Undefined if they are not valid. */
function questionFields(test: StoredTest, typed: TypedQuestion) {
  if (!isQuiz(test)) return undefined;
  const { option1, option2, option3, option4, option5 } = typed;
  const texts = [option1, option2, option3, option4, option5].map(option => option.trim());
  const text = typed.text.trim();
  const options = texts.slice(0, test.options);
  const unusedTexts = texts.slice(test.options);
  const correct = readOption(test, typed.correct);
  const isValid =
    text &&
    text.length <= limits.question &&
    options.every(option => option && option.length <= limits.option) &&
    unusedTexts.every(unused => !unused || unused === unusedOption);
  return isValid && correct ? { text, options, correct } : undefined;
}

/** Choices as a call sends them: the keys of the questions, the chosen options, and when each was chosen (optional). */
type SentChoices = Record<'questions' | 'options' | 'times', readonly string[]>;
/** Returns undefined if one of the questions, options or times is not valid. */
function readChoices(sheet: Sheet, { questions, options, times }: SentChoices) {
  const test = testOfSheet(sheet);
  const questionIds = new Set(questionsOf(test).map(({ id }) => id));
  const choices = questions.map((key, index): Choice | undefined => {
    const question = Number(idOfKey('test question', key));
    const sent = options[index] ?? '';
    const time = times[index] ?? '';
    const isTakenBack = !sent || sent === String(noChoice);
    const option = isTakenBack ? noChoice : readOption(test, sent);
    const isValid = option !== undefined && questionIds.has(question) && /^\d*$/.test(time);
    return isValid ? { question, option, givenAt: Number(time) } : undefined;
  });
  const areValid = questions.length === options.length && choices.every(choice => choice !== undefined);
  return areValid ? (choices as Choice[]) : undefined;
}
/** Saves a student's choices. The reply has all choices on the sheet, also those from the student's other phones. */
function save(caller: Caller, sheet: Sheet, sent: SentChoices, submits: boolean) {
  const choices = readChoices(sheet, sent);
  if (!choices) return invalid;
  const errorCode = saveChoices(caller, sheet, choices, submits);
  return errorCode ? { errorCode } : { choices: choicesOf(sheet), time: wireTime(now()) };
}

/** Adds a test. An answer sheet starts with `rows` empty rows. */
function add(type: Test['type'], fields: TestFields, rows: number, subject: number, chapter?: number) {
  const count = type === 'sheet' ? rows : 0;
  if (!Number.isInteger(count) || count < 0 || count > limits.rows) return invalid;
  const id = addTest(subject, type, fields, chapter);
  for (let row = 0; row < count; row++) addQuestion(id);
  return idAndKey('test', id);
}
/** What a call sends beside the new fields of a test. `changed` and `seen` are explained at `withSeenChanges`. */
interface Changes {
  type: Test['type'];
  changed: string;
  seen: readonly string[];
}
function change(test: StoredTest, entered: TestFields, { type, changed, seen }: Changes) {
  if (type !== typeOf(test)) return invalid;
  const fields = withSeenChanges<TestFields>(test, entered, changed, seen);
  if (!fields) return outdated;
  if (fields.options !== test.options && isNumberOfOptionsFixed(test, fields.options))
    return refuse('The number of options is fixed: questions use it already.');
  changeTest(test, fields);
  return {};
}
/**
 * Whether the questions of a test rule out another number of options. Each question of a quiz has a text for every
 * option. In an answer sheet only the right options have to stay within the new number.
 */
const isNumberOfOptionsFixed = (test: StoredTest, options: number) =>
  questionsOf(test).some(({ correct }) => isQuiz(test) || Number(correct) > options);

/** How many minutes a chapter's test should take. Undefined if the typed time is not valid. */
function minutesOf({ hours, minutes }: Record<'hours' | 'minutes', number>) {
  const areNumbers = Number.isInteger(hours) && Number.isInteger(minutes);
  const isInRange = hours >= 0 && hours <= 12 && minutes >= 0 && minutes < 60;
  return areNumbers && isInRange ? hours * 60 + minutes : undefined;
}
/** Accepts "10:30:00". */
const isTime = (time: string) => /^([01]\d|2[0-3]):[0-5]\d:00$/.test(time);

serve(testService, {
  addTest: (_, { subject, type, rows, ...typed }) => add(type, fieldsOf(typed), rows, subject.id),
  // The call has no duration, so the test keeps its own.
  changeTest: (_, { test, type, changed, seen, ...typed }) =>
    change(test, { ...fieldsOf(typed), minutes: test.minutes }, { type, changed, seen }),
  deleteTest(_, { test }) {
    removeTest(test);
    return {};
  },

  questions: (_, { test }) => ({ questions: questionsOf(test).map(question => questionRow(question)) }),
  addQuestion(_, { test, ...typed }) {
    const fields = questionFields(test, typed);
    return fields ? idAndKey('test question', addQuestion(test.id, fields)) : invalid;
  },
  changeQuestion(_, { question, changed, seen, ...typed }) {
    const { storedTest } = question;
    const fields = questionFields(storedTest, typed);
    if (!fields) return invalid;
    const storedRow = { text: question.text, options: question.options, correct: question.correct ?? 0 };
    // The database has the options of a question in one text.
    const typedRow = { ...fields, options: JSON.stringify(fields.options) };
    const newRow = withSeenChanges<typeof typedRow>(storedRow, typedRow, changed, seen);
    if (!newRow) return outdated;
    const changesTexts = newRow.text !== question.text || newRow.options !== question.options;
    // Students may have answered a scheduled test already, so only the right option can still be corrected.
    if (isScheduled(storedTest) && changesTexts) return notAllowed;
    changeQuestion(question, newRow);
    return {};
  },
  deleteQuestion: (_, { question }) => removeUnlessScheduled(question),
  answerKey(caller, { test }) {
    // Staff always see the right answers. A student's test is always a scheduled one, but its type doesn't say so.
    const withAnswers = !caller.student || (isScheduled(test) && showsAnswers(test, caller.account));
    const rows = questionsOf(test).map(question => questionRow(question, withAnswers));
    const sheet = caller.student ? sheetOf(test, caller.account) : undefined;
    return {
      rows: rows.map(({ id, key, answer }) => ({ id, key, answer })),
      time: wireTime(now()),
      choices: sheet ? choicesOf(sheet) : {},
      over: isScheduled(test) && isDone(test, sheet),
    };
  },
  addRow(_, { test }) {
    if (isQuiz(test) || questionsOf(test).length >= limits.rows) return invalid;
    return idAndKey('test question', addQuestion(test.id));
  },
  saveKey(_, { rows, correct }) {
    // An empty text removes the right option of a row.
    const options = rows.map(({ storedTest }, index) =>
      correct[index] ? readOption(storedTest, correct[index]) : null,
    );
    const isOneSheet = rows.every(({ storedTest }) => !isQuiz(storedTest) && storedTest.id === rows[0]?.storedTest.id);
    if (!isOneSheet || rows.length !== correct.length || options.includes(undefined)) return invalid;
    for (const [index, row] of rows.entries()) setCorrect(row, options[index] ?? null);
    return {};
  },
  deleteRow: (_, { row }) => removeUnlessScheduled(row),

  schedule(caller, { test, batch, day, start, end }) {
    const isStudied = subjectsOfClass(caller, batch.class).some(({ id }) => id === test.learning_subject);
    // A chapter's test begins at once and has no end, so it is sent without times.
    const isOfChapter = test.chapter !== null;
    const areTimesValid = isOfChapter || (isTime(start) && isTime(end) && day >= today());
    if (!isStudied || !areTimesValid) return invalid;
    const starts = isOfChapter ? now() : momentOf(day, start);
    const ends = isOfChapter ? noEnd : momentOf(day, end);
    // A day that doesn't exist gives NaN, which is neither smaller nor larger than any time.
    if (!(starts < ends)) return invalid;
    if (ends <= now()) return refuse('It would be over already.');
    if (!questionsOf(test).length) return refuse('It has no questions yet.');
    if (isScheduledFor(test, batch.id)) return refuse('This batch has it already.');
    return idAndKey('test', schedule(test, batch.id, starts, ends));
  },
  unschedule(_, { test }) {
    if (test.starts <= now()) return refuse('It has begun already.');
    removeTest(test);
    return {};
  },
  publishAnswers(_, { value, test, what }) {
    // `value` is "yes" or "no" if `what` is "published", and a letter of `answersShown` if it is "reveal".
    const isYesOrNo = value === 'yes' || value === 'no';
    const isValid = what === 'published' ? isYesOrNo : !isYesOrNo;
    if (!isValid) return invalid;
    if (isYesOrNo) setPublished(test, value === 'yes');
    else setReveal(test, value);
    return {};
  },
  takers(caller, { test }) {
    const results = resultsOf(caller, test);
    if (!caller.student) return results;
    if (!isDone(test, sheetOf(test, caller.account)))
      return refuse('You see the results once you have submitted the test.');
    // The results show the marks, so choices that arrive after the end of the test don't count any more.
    noteAnswersSeen(test, caller.account);
    return withoutChoices(results);
  },

  // A boolean would travel as a text, but phones expect the number 1 or 0.
  hasBegun: (_, { test }) => ({ begun: Number(now() >= test.starts) }),
  start(caller, { test }) {
    const emptyReply = { started: null, time: wireTime(now()), id: null, key: null, questions: [], choices: {} };
    if (now() < test.starts) return { ...emptyReply, state: 'early' };
    // There is no sheet if the student opens the test for the first time after its end.
    const sheet = startTest(test, caller);
    const withAnswers = showsAnswers(test, caller.account);
    return {
      ...emptyReply,
      // The id and the key are those of the student's sheet, with which choices are saved.
      ...(sheet && {
        ...idAndKey('test sheet', sheet.id),
        started: wireTime(sheet.started),
        choices: choicesOf(sheet),
      }),
      state: isDone(test, sheet) ? 'over' : 'running',
      questions: questionsOf(test).map(question => questionRow(question, withAnswers)),
    };
  },
  saveChoice: (caller, { sheet, question, option, submits, givenAt }) =>
    save(caller, sheet, { questions: [question], options: [option], times: [givenAt] }, submits),
  saveChoices: (caller, { sheet, questions, options, submits, times }) =>
    save(caller, sheet, { questions, options, times }, submits),
});

/** In a chapter's test, students always see the right answers as soon as they have submitted. */
const chapterTestFields = (typed: TypedTest, minutes: number) => ({
  ...fieldsOf({ ...typed, reveal: answersShown.atOnce }),
  minutes,
});
serve(chapterTestService, {
  addTest(_, { chapter, type, rows, hours, minutes, ...typed }) {
    const duration = minutesOf({ hours, minutes });
    if (duration === undefined) return invalid;
    return add(type, chapterTestFields(typed, duration), rows, chapter.subject, chapter.id);
  },
  changeTest(_, { test, type, changed, seen, hours, minutes, ...typed }) {
    const duration = minutesOf({ hours, minutes });
    if (duration === undefined) return invalid;
    return change(test, chapterTestFields(typed, duration), { type, changed, seen });
  },
});

/** Deletes a question. A scheduled test keeps all its questions, because students may have answered them. */
function removeUnlessScheduled(question: StoredQuestion & { storedTest: StoredTest }) {
  if (isScheduled(question.storedTest)) return notAllowed;
  removeQuestion(question);
  return {};
}
