/**
 * The tests of coaching institutes. Staff write them for a subject or a chapter, and schedule copies for batches.
 */
import { answersShown, type Test, type TestQuestion, unusedOption } from '../../contract/services/tests.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { dayOf, momentOf, now } from './clock.ts';
import { attendedSql, maySeeSubjectSql, sqlValues } from './courses.ts';
import { refuse } from './refusals.ts';
import { idOfKey, signedKey } from './secrets.ts';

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
export interface TestBase extends TestFields {
  id: number;
  /** A letter of `typeLetters`. */
  type: 'A' | 'O';
  learning_subject: number;
  /** Null for a test of the whole subject. */
  chapter: number | null;
  /** The test from which a batch's copy was made. Null once that test was deleted, and in the test itself. */
  master: number | null;
  /**
   * Copies with the same number count as the same test, which a student takes only once. It is the id of the `master`,
   * also after that was deleted, or of the first copy that was made after earlier batches had ended (`newestRoundOf`).
   */
  origin: number | null;
  /** Whether the right answers are published. */
  published: number;
}
const typeLetters = { quiz: 'A', sheet: 'O' } as const;
export const isQuiz = ({ type }: Pick<TestBase, 'type'>) => type === typeLetters.quiz;
export const typeOf = (test: Pick<TestBase, 'type'>): Test['type'] => (isQuiz(test) ? 'quiz' : 'sheet');
/** A test as staff wrote it. Students don't take this test itself, but the copy of it that their batch gets. */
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

/** Whether students may see the right answers of a test once they have submitted it. */
export const areAnswersReleased = (test: StoredTest) => test.reveal === answersShown.atOnce || test.published === 1;

/**
 * Sorts tests so that today's test isn't below those of the months before: first those that run now, then those to come,
 * the next one first, and then those that are over, the last one first. Tests for which a condition is false come before
 * those for which it is true.
 */
const runningFirstSql = [
  't.ends <= :now',
  't.starts > :now',
  'case when t.ends <= :now then -t.starts else t.starts end',
  't.id',
].join();
/** The caller's tests that match a condition in SQL. `parameters` has a value for each ":name" in the condition. */
export function testsWhere<Row extends StoredTest>(caller: Caller, conditionSql: string, parameters = {}) {
  const values = { ...sqlValues(caller), ...parameters, now: now() };
  if (caller.student) return store.all<Row>(givenTestsSql(caller, conditionSql), values);
  return store.all<Row>(
    `select t.* from test t join learning_subject s on s.id = t.learning_subject
     where ${conditionSql} and ${maySeeSubjectSql(caller)} order by ${runningFirstSql}`,
    values,
  );
}
/** The batches that the student attends today. */
export const attendedSectionsSql = `(select section from ${attendedSql} e)`;
const isForAttendedBatchSql = `t.section in ${attendedSectionsSql}`;
/** For a copy that was started in a batch which the student has left: whether a batch of today has the same test. */
const isStartedElsewhereSql = `(sheet.id is not null
  and t.origin in (select origin from test where section in ${attendedSectionsSql}))`;
/**
 * When several batches of a student have a copy of the same test, the student gets the first in this order: the copy that
 * the student has started, of several the one that was started first, and else the one that runs now or next.
 */
const orderOfCopiesSql = `sheet.started is null, sheet.started, ${runningFirstSql}`;
/** Selects a student's tests, each only once. */
const givenTestsSql = (caller: Caller, conditionSql: string) =>
  `select * from (
     select t.*, row_number() over (partition by coalesce(t.origin, t.id) order by ${orderOfCopiesSql}) copy_rank
     from test t join learning_subject s on s.id = t.learning_subject
       left join test_sheet sheet on sheet.test = t.id and sheet.account = :account
     where ${conditionSql} and ${maySeeSubjectSql(caller)} and (${isForAttendedBatchSql} or ${isStartedElsewhereSql})) t
   where copy_rank = 1 order by ${runningFirstSql}`;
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
  const id = idOfKey('test', key);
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
/** The end of every chapter's test, because students can submit these tests whenever they like. */
export const noEnd = momentOf('9999-12-31', '00:00');
/**
 * The `origin` of the newest copies of a test. `isOver`: one of them belongs to a batch that began before this one, a
 * `section`, and has ended before `day`. So next season's batches take the test anew, with students who have taken it in
 * an earlier batch.
 */
const newestRoundOf = ({ id }: Pick<TestBase, 'id'>, section: number, day: string) =>
  store.one<{ origin: number; isOver: number }>(
    `select origin, exists (
       select 1 from test same join batch earlier on earlier.section = same.section
         join batch own on own.section = :section and own.starts > earlier.starts
       where same.origin = newest.origin and earlier.ends < :day) isOver
     from test newest where master = :id order by id desc limit 1`,
    { id, section, day },
  );
/** Gives a batch a copy of the test, which stays the same when staff change or delete the test later. */
export const schedule = ({ id }: Pick<TestBase, 'id'>, section: number, starts: number, ends: number) =>
  store.transaction(() => {
    const round = newestRoundOf({ id }, section, dayOf(starts));
    const copy = store.insert(
      `insert into test(
         learning_subject, type, title, text, options, reveal, chapter, minutes, master, origin, section, starts, ends)
       select learning_subject, type, title, text, options, reveal, chapter, minutes, id, ?, ?, ?, ? from test
       where id = ?`,
      round?.origin ?? id,
      section,
      starts,
      ends,
      id,
    );
    if (round?.isOver) store.change('test', copy, { origin: copy });
    // `origin` tells which questions of two copies are the same. The results need it for students who change batches.
    store.run(
      `insert into test_question(test, text, options, correct, origin)
       select ?, text, options, correct, id from test_question where test = ? order by id`,
      copy,
      id,
    );
    return copy;
  });

export const changeTest = ({ id }: StoredTest, fields: TestFields) =>
  store.change('test', id, {
    title: fields.title,
    text: fields.text,
    options: fields.options,
    reveal: fields.reveal,
    minutes: fields.minutes,
  });
export const removeTest = ({ id }: StoredTest) => store.run('delete from test where id = ?', id);
/** Whether batches have copies of the test. */
export const isGiven = ({ id }: StoredTest) => !!store.one('select 1 from test where master = ?', id);
export const isScheduledFor = ({ id }: StoredTest, batch: number) =>
  !!store.one('select 1 from test where master = ? and section = ?', id, batch);
export const setPublished = ({ id }: StoredTest, isPublished: boolean) =>
  store.change('test', id, { published: Number(isPublished) });
/** Sets when students see the right answers, by a letter of `answersShown`. */
export const setReveal = ({ id }: StoredTest, letter: string) => store.change('test', id, { reveal: letter });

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
  const id = idOfKey('test question', key);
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
    key: signedKey('test question', id),
    text,
    option1: texts[0] ?? unusedOption,
    option2: texts[1] ?? unusedOption,
    option3: texts[2] ?? unusedOption,
    option4: texts[3] ?? unusedOption,
    option5: texts[4] ?? unusedOption,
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
export const changeQuestion = (
  { id }: StoredQuestion,
  { text, options, correct }: Pick<StoredQuestion, 'text' | 'options' | 'correct'>,
) => store.change('test_question', id, { text, options, correct });
export const setCorrect = ({ id }: StoredQuestion, correct: number | null) =>
  store.change('test_question', id, { correct });
export const removeQuestion = ({ id }: StoredQuestion) => store.run('delete from test_question where id = ?', id);
