/**
 * The rules of tests in coaching institutes. Staff write tests for a subject or a chapter and schedule copies for
 * batches. Each student fills in one sheet, and sees the right answers only when the choices can't be changed any more.
 */
import { learningCodes } from '../../contract/codes.ts';
import type { GivenChapterTest, WrittenChapterTest } from '../../contract/services/chapter-tests.ts';
import {
  answersShown,
  type BatchTest,
  type Choices,
  type GivenTest,
  noChoice,
  noOption,
  type Test,
  type TestQuestion,
  withheld,
} from '../../contract/services/tests.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { studentsIn } from './assignments.ts';
import { momentOf, now, wireTime } from './clock.ts';
import { attendedSql, maySeeSubjectSql, sqlValues } from './courses.ts';
import { placeOf } from './places.ts';
import { refuse } from './refusals.ts';
import { type Sitting, type Times, takeSeat, timesOfAnswer } from './seats.ts';
import { opaque, reveal } from './secrets.ts';

/** The fields of a test that staff can change. */
export interface TestFields {
  title: string;
  text: string;
  /** How many options each question has. */
  options: number;
  /** When students see the right answers: a letter of `answersShown`. */
  reveal: string;
  /** How long a chapter's test should take. Null for the test of a subject. */
  minutes: number | null;
}
interface TestBase extends TestFields {
  id: number;
  /** A letter of `typeLetters`. */
  type: 'A' | 'O';
  learning_subject: number;
  /** Null for a test of the whole subject. */
  chapter: number | null;
  /** The test from which a batch's copy was made. Null once that test was deleted, and in the test itself. */
  master: number | null;
  /** The id of the `master`, which stays when that test is deleted. */
  origin: number | null;
  /** Whether the right answers are published. */
  published: number;
}
const typeLetters = { quiz: 'A', sheet: 'O' } as const;
export const isQuiz = ({ type }: Pick<TestBase, 'type'>) => type === typeLetters.quiz;
export const typeOf = (test: Pick<TestBase, 'type'>): Test['type'] => (isQuiz(test) ? 'quiz' : 'sheet');
/** A test as staff write it, before and after copies of it are scheduled. */
export interface WrittenTest extends TestBase {
  section: null;
  starts: null;
  ends: null;
}
/** A batch's copy of a test. Its students take it between `starts` and `ends`. */
export interface ScheduledTest extends TestBase {
  section: number;
  starts: number;
  ends: number;
}
export type StoredTest = WrittenTest | ScheduledTest;
export const isScheduled = (test: StoredTest): test is ScheduledTest => test.section !== null;

/** The caller's tests that match a condition in SQL. `parameters` has a value for each ":name" in the condition. */
function testsWhere<Row extends StoredTest>(caller: Caller, conditionSql: string, parameters = {}) {
  const values = { ...sqlValues(caller), ...parameters };
  if (caller.student) return store.all<Row>(givenTestsSql(caller, conditionSql), { ...values, now: now() });
  return store.all<Row>(
    `select t.* from test t join learning_subject s on s.id = t.learning_subject
     where ${conditionSql} and ${maySeeSubjectSql(caller)} order by t.starts, t.id`,
    values,
  );
}
/** The batches that the student attends today. */
const attendedSectionsSql = `(select section from ${attendedSql} e)`;
/**
 * Selects a student's tests. When several of the student's batches have a copy of the same test, the student gets only
 * one: the copy that was started, even if its batch was left since. If none was started, it is the copy that runs now,
 * then the next one to come, then the last one that is over.
 */
const givenTestsSql = (caller: Caller, conditionSql: string) =>
  `select * from (
     select t.*, row_number() over (partition by coalesce(t.origin, t.id) order by
         sheet.started is null, sheet.started,
         t.ends <= :now, t.starts > :now,
         case when t.ends <= :now then -t.starts else t.starts end, t.id) copy_rank
     from test t join learning_subject s on s.id = t.learning_subject
       left join test_sheet sheet on sheet.test = t.id and sheet.account = :account
     where ${conditionSql} and ${maySeeSubjectSql(caller)} and (t.section in ${attendedSectionsSql} or (
       sheet.id is not null and t.origin in (select origin from test where section in ${attendedSectionsSql})))) t
   where copy_rank = 1 order by starts, id`;
/** Whether a test has this id, or is another batch's copy of the same test. */
const isAnyCopySql = '(t.id = :id or t.origin = (select origin from test where id = :id))';
/**
 * Finds a caller's test. A student's phone may still show another batch's copy of the same test: then this returns the
 * copy that the student takes.
 */
const testById = (caller: Caller, id: number | string | undefined) =>
  testsWhere(caller, caller.student ? isAnyCopySql : 't.id = :id', { id: id ?? null })[0];
/**
 * Returns a refusal if there is no test or question with this id any more: somebody has deleted it while a phone still
 * shows it.
 */
function refuseDeleted(table: 'test' | 'test_question', id: string | undefined) {
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return refuse(`This ${table === 'test' ? 'test' : 'question'} was deleted meanwhile.`);
}
/** Finds a caller's test. If it was deleted, this returns a refusal, which has an `errorCode`. */
export function testByKey(caller: Caller, key: string) {
  const id = reveal('test', key);
  return refuseDeleted('test', id) ?? testById(caller, id);
}
/** Finds a test that staff wrote. A batch's copy is not found. */
export function writtenTest(caller: Caller, key: string) {
  const test = testByKey(caller, key);
  if (!test || 'errorCode' in test) return test;
  return isScheduled(test) ? undefined : test;
}
/** Finds a batch's copy of a test. */
export function scheduledTest(caller: Caller, key: string) {
  const test = testByKey(caller, key);
  if (!test || 'errorCode' in test) return test;
  return isScheduled(test) ? test : undefined;
}

/* Questions. An answer sheet has them too, but without texts. */

export interface StoredQuestion {
  id: number;
  test: number;
  text: string;
  /** A JSON list, '["Sun","Moon"]', empty in an answer sheet. */
  options: string;
  /** The number of the right option, from 1. */
  correct: number | null;
}
/** Finds a question together with its test, for staff only. */
export function testQuestionByKey(caller: Caller, key: string) {
  const id = reveal('test question', key);
  const question = store.one<StoredQuestion>('select * from test_question where id = ?', id);
  if (!question) return refuseDeleted('test_question', id);
  const storedTest = caller.student ? undefined : testById(caller, question.test);
  return storedTest && { ...question, storedTest };
}
export const questionsOf = ({ id }: Pick<TestBase, 'id'>) =>
  store.all<StoredQuestion>('select * from test_question where test = ? order by id', id);
export function questionRow({ id, text, options, correct }: StoredQuestion, withAnswer = true): TestQuestion {
  const texts = JSON.parse(options) as string[];
  return {
    id,
    key: opaque('test question', id),
    text,
    option1: texts[0] ?? noOption,
    option2: texts[1] ?? noOption,
    option3: texts[2] ?? noOption,
    option4: texts[3] ?? noOption,
    option5: texts[4] ?? noOption,
    answer: withAnswer ? correct : null,
  };
}
interface NewQuestion {
  text: string;
  options: readonly string[];
  correct: number | null;
}
/** Adds a question. In an answer sheet it has no texts, and its right option can be set later. */
export const addQuestion = (test: number, { text = '', options = [], correct = null }: Partial<NewQuestion> = {}) =>
  store.add('test_question', { test, text, options: JSON.stringify(options), correct });

/** Adds a test of a chapter, or of the whole subject if `chapter` is null. */
export const addTest = (subject: number, type: Test['type'], fields: TestFields, chapter: number | null = null) =>
  store.add('test', {
    learning_subject: subject,
    chapter,
    type: typeLetters[type],
    title: fields.title,
    text: fields.text,
    options: fields.options,
    reveal: fields.reveal,
    minutes: fields.minutes,
  });
/** Gives a batch a copy of the test, which stays the same when staff change or delete the test later. */
export const schedule = ({ id }: Pick<TestBase, 'id'>, section: number, starts: number, ends: number) =>
  store.transaction(() => {
    const copy = store.insert(
      `insert into test(
         learning_subject, type, title, text, options, reveal, chapter, minutes, master, origin, section, starts, ends)
       select learning_subject, type, title, text, options, reveal, chapter, minutes, id, id, ?, ?, ? from test
       where id = ?`,
      section,
      starts,
      ends,
      id,
    );
    store.run(
      `insert into test_question(test, text, options, correct, origin)
       select ?, text, options, correct, id from test_question where test = ? order by id`,
      copy,
      id,
    );
    return copy;
  });

/* Lists */

const testRow = (test: StoredTest): Test => ({
  id: test.id,
  key: opaque('test', test.id),
  type: typeOf(test),
  title: test.title,
  text: test.text,
  options: test.options,
  reveal: test.reveal,
  published: !!test.published,
  starts: isScheduled(test) ? wireTime(test.starts) : null,
  ends: isScheduled(test) ? wireTime(test.ends) : null,
});
/** Whether a test is about the whole subject and not about one of its chapters. */
const isOfSubjectSql = 't.learning_subject = :subject and t.chapter is null';
/** The tests that staff have written for a subject, without the copies for batches. */
export const testsOfSubject = (caller: Caller, subject: number) =>
  testsWhere(caller, `${isOfSubjectSql} and t.section is null`, { subject }).map(testRow);
/** The tests that staff have written for a subject, and the copies that were scheduled for this batch. */
export const testsForBatch = (caller: Caller, batch: number, subject: number) =>
  testsWhere(caller, `${isOfSubjectSql} and (t.section is null or t.section = :batch)`, { subject, batch }).map(
    (test): BatchTest => ({ ...testRow(test), isMaster: !isScheduled(test), master: test.master }),
  );
/** Whether students may see the right answers of a test once they have submitted it. */
const areAnswersReleased = (test: StoredTest) => test.reveal === answersShown.atOnce || test.published === 1;
/** A test in the list of a student, with the student's sheet. */
function givenRow(test: ScheduledTest, account: number): GivenTest {
  const sheet = sheetOf(test, account);
  return {
    ...testRow(test),
    reveal: areAnswersReleased(test) ? test.reveal : withheld,
    sheetId: sheet?.id ?? null,
    sheet: sheet ? opaque('test sheet', sheet.id) : null,
    started: sheet ? wireTime(sheet.started) : null,
    submitted: sheet?.submitted ? wireTime(sheet.submitted) : null,
    choices: sheet ? choicesOf(sheet) : null,
  };
}
/** The tests of a subject that a student can take or has taken. */
export const testsGivenTo = (caller: Caller, subject: number) =>
  testsWhere<ScheduledTest>(caller, isOfSubjectSql, { subject }).map(test => givenRow(test, caller.account));

/** The end of every chapter's test, because students can submit these tests whenever they like. */
export const noEnd = momentOf('9999-12-31', '00:00');
/** How long a chapter's test should take: 90 minutes are `{ hours: 1, minutes: 30 }`. */
function durationOf({ minutes }: TestBase) {
  const total = minutes ?? 0;
  return { hours: Math.floor(total / 60), minutes: total % 60 };
}
/** "Science 11 - Morning". The course is needed, because another course may have a batch of the same name. */
function batchNameOf(caller: Caller, { section }: ScheduledTest) {
  const place = placeOf(caller, String(section));
  return place ? `${place.className} - ${place.name}` : null;
}
const writtenChapterRow = (caller: Caller, test: StoredTest): WrittenChapterTest => ({
  ...testRow(test),
  ...durationOf(test),
  isMaster: !isScheduled(test),
  master: test.master,
  batch: isScheduled(test) ? String(test.section) : null,
  batchName: isScheduled(test) ? batchNameOf(caller, test) : null,
});
export function testsOfChapter(caller: Caller, chapter: number): (WrittenChapterTest | GivenChapterTest)[] {
  const tests = testsWhere(caller, 't.chapter = :chapter', { chapter });
  if (!caller.student) return tests.map(test => writtenChapterRow(caller, test));
  return tests.map(test => ({ ...givenRow(test as ScheduledTest, caller.account), ...durationOf(test) }));
}

/* Taking a test */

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
  const sheet = store.one<Sheet>('select * from test_sheet where id = ?', reveal('test sheet', key));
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
 * phones, go on with the same sheet.
 */
export function startTest(test: ScheduledTest, { account, device }: Caller) {
  if (now() < test.starts || now() >= test.ends) return sheetOf(test, account);
  store.run(
    'insert into test_sheet(test, account, started) values (?, ?, ?) on conflict(test, account) do nothing',
    test.id,
    account,
    now(),
  );
  const sheet = sheetOf(test, account)!;
  // Notes which phone the test is open on. If it loses its network, it gets time after the end to send choices.
  takeSeat(toSitting(test, sheet), device);
  return sheet;
}
/** The sheet in the form that `seats.ts` needs to decide whether late choices count. */
const toSitting = ({ ends }: ScheduledTest, { id, started }: Sheet): Sitting => ({
  kind: 'test_sheet',
  id,
  // Only an exam can be taken over by another phone.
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
 * Saves a choice, unless the server already has a later one for the same question. Of two choices that were made in the
 * same second, the one that arrives last counts.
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
function timesIfCounted(test: ScheduledTest, sheet: Sheet, device: string, phoneTimes: readonly number[]) {
  const allTimes: Times[] = [];
  for (const phoneTime of phoneTimes) {
    const times = timesOfAnswer(toSitting(test, sheet), device, phoneTime);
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
export function saveChoices({ device }: Caller, sheet: Sheet, choices: readonly Choice[], submits: boolean) {
  const test = store.one<ScheduledTest>('select * from test where id = ?', sheet.test)!;
  if (sheet.submitted) {
    // A submitted test takes no new choices. But a phone may send a choice again that was saved before the test was
    // submitted, or together with it. That is no error.
    const isRepeated = !submits && choices.every(choice => isChoiceSaved(sheet, choice));
    return isRepeated ? undefined : learningCodes.submitted;
  }
  // A call without choices only submits the test, which has to be in time too. 0 stands for the present time.
  const phoneTimes = choices.length ? choices.map(({ givenAt }) => givenAt) : [0];
  const times = timesIfCounted(test, sheet, device, phoneTimes);
  const knowsAnswers = now() >= test.ends && sheet.revealed === 1;
  if (knowsAnswers || !times) return learningCodes.examOver;
  store.transaction(() => {
    for (const [index, choice] of choices.entries()) storeChoice(sheet, choice, times[index]!);
    if (submits) store.change('test_sheet', sheet.id, { submitted: now() });
  });
  return undefined;
}

/* Results */

/** When the last late choice of a student arrived. Null if there was none. */
function latestArrival(sheet: Sheet | undefined) {
  const row = store.one<{ latest: number | null }>(
    'select max(arrived) latest from test_choice where sheet = ?',
    sheet?.id ?? null,
  );
  return row?.latest ? wireTime(row.latest) : null;
}

/** A student's sheet for this copy of a test, or else for another batch's copy that the student has taken. */
const sheetInAnyCopy = ({ id, origin }: ScheduledTest, account: number) =>
  store.one<Sheet & Pick<ScheduledTest, 'ends'>>(
    `select s.*, t.ends from test_sheet s join test t on t.id = s.test
     where s.account = :account and (t.id = :id or t.origin = :origin) order by t.id = :id desc, s.started limit 1`,
    { id, origin, account },
  );
/**
 * The choices on a sheet, by the question ids of `test`. Each copy of a test has questions with ids of its own, so
 * those of a sheet that belongs to another copy are replaced.
 */
function choicesIn(test: ScheduledTest, sheet: Sheet): Choices {
  if (sheet.test === test.id) return choicesOf(sheet);
  const choices = store.all<{ question: number; option: number }>(
    `select same.id question, c.option from test_choice c join test_question answered on answered.id = c.question
       join test_question same on same.origin = answered.origin and same.test = ? where c.sheet = ? and c.option <> ?`,
    test.id,
    sheet.id,
    noChoice,
  );
  return Object.fromEntries(choices.map(({ question, option }) => [question, option]));
}

/**
 * The copy of a test that belongs to the batch which the student attends now. Students who have changed batches are
 * ranked in the new one, even if they took the test in the old one.
 */
const copyOfOwnBatch = (caller: Caller, { id, origin }: ScheduledTest) =>
  store.one<ScheduledTest>(
    `select t.* from test t where (t.id = :id or t.origin = :origin) and t.section in ${attendedSectionsSql}
     order by t.id = :id desc, t.id limit 1`,
    { id, origin, account: caller.account },
  )!;
/**
 * The choices of all students in a test's batch, and the right answers. Students get the results of their own batch.
 */
export function resultsOf(caller: Caller, shownTest: ScheduledTest) {
  const test = caller.student ? copyOfOwnBatch(caller, shownTest) : shownTest;
  const place = placeOf(caller, String(test.section))!;
  return {
    takers: studentsIn(caller, place).map(({ id, name }) => {
      const sheet = sheetInAnyCopy(test, id);
      return {
        name,
        account: id,
        choices: sheet ? choicesIn(test, sheet) : null,
        late: latestArrival(sheet),
        // A sheet comes with the end of its own copy, which can be another one than that of `test`.
        isDone: isDone(sheet ?? test, sheet),
      };
    }),
    answerKey: questionsOf(test).map(({ id, correct }) => ({ id, answer: correct })),
  };
}
/**
 * The results as students get them, who see everybody's marks but not what others have chosen. The choices are replaced
 * by made-up ones that lead to the same marks: option 1 is right in every question, and a student with 3 marks chose it
 * in the first 3. Students who are still writing get no marks yet, because these would tell them whether a choice was
 * right.
 */
export function withoutChoices({ takers, answerKey }: ReturnType<typeof resultsOf>) {
  const counted = answerKey.filter(({ answer }) => answer !== null);
  const choicesFor = (marks: number) => Object.fromEntries(counted.slice(0, marks).map((_, index) => [index + 1, 1]));
  return {
    takers: takers.map(({ choices, isDone: hasEnded, ...taker }) => {
      const marks = counted.filter(({ id, answer }) => choices?.[id] === answer).length;
      return { ...taker, late: null, choices: choices && hasEnded ? choicesFor(marks) : null };
    }),
    answerKey: counted.map((_, index) => ({ id: index + 1, answer: 1 })),
  };
}

/* What staff change */

export const changeTest = ({ id }: StoredTest, fields: TestFields) =>
  store.change('test', id, {
    title: fields.title,
    text: fields.text,
    options: fields.options,
    reveal: fields.reveal,
    minutes: fields.minutes,
  });
export const removeTest = ({ id }: StoredTest) => store.run('delete from test where id = ?', id);
export const isScheduledFor = ({ id }: StoredTest, batch: number) =>
  !!store.one('select 1 from test where master = ? and section = ?', id, batch);
export const setPublished = ({ id }: StoredTest, isPublished: boolean) =>
  store.change('test', id, { published: Number(isPublished) });
/** Sets when students see the right answers, by a letter of `answersShown`. */
export const setReveal = ({ id }: StoredTest, letter: string) => store.change('test', id, { reveal: letter });

export const changeQuestion = (
  { id }: StoredQuestion,
  { text, options, correct }: Pick<StoredQuestion, 'text' | 'options' | 'correct'>,
) => store.change('test_question', id, { text, options, correct });
export const setCorrect = ({ id }: StoredQuestion, correct: number | null) =>
  store.change('test_question', id, { correct });
export const removeQuestion = ({ id }: StoredQuestion) => store.run('delete from test_question where id = ?', id);
