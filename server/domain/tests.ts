/**
 * Tests of subjects and chapters, and their scheduled copies. Staff have the tests of the subjects that they write;
 * students have those of their batches, each with one sheet, and get the right answers once they can change nothing
 * more.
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
import { type Part, type Times, takeSeat, timesOfAnswer } from './seats.ts';
import { opaque, reveal } from './secrets.ts';

/** What can be changed of a test. */
export interface TestFields {
  title: string;
  text: string;
  /** How many options each question has. */
  options: number;
  /** A letter of `answersShown`. */
  reveal: string;
  /** How long a chapter's test should take. */
  minutes: number | null;
}
interface Stored extends TestFields {
  id: number;
  /** A letter of `typeLetters`. */
  type: 'A' | 'O';
  learning_subject: number;
  /** None of a test that belongs to the whole subject. */
  chapter: number | null;
  /** The test that this one was copied from for a batch. */
  master: number | null;
  /** The same, also once the master was deleted. */
  origin: number | null;
  /** Whether the right answers are published. */
  published: number;
}
const typeLetters = { quiz: 'A', sheet: 'O' } as const;
export const isQuiz = ({ type }: Pick<Stored, 'type'>) => type === typeLetters.quiz;
export const typeOf = (test: Pick<Stored, 'type'>): Test['type'] => (isQuiz(test) ? 'quiz' : 'sheet');
export interface Written extends Stored {
  section: null;
  starts: null;
  ends: null;
}
export interface Scheduled extends Stored {
  section: number;
  starts: number;
  ends: number;
}
export type StoredTest = Written | Scheduled;
export const isScheduled = (test: StoredTest): test is Scheduled => test.section !== null;

/** Those of a caller's tests for which a piece of SQL holds, with its values. */
function testsWhere<Row extends StoredTest>(caller: Caller, conditionSql: string, more = {}) {
  const values = { ...sqlValues(caller), ...more };
  if (caller.student) return store.all<Row>(givenTestsSql(caller, conditionSql), { ...values, now: now() });
  return store.all<Row>(
    `select t.* from test t join learning_subject s on s.id = t.learning_subject
     where ${conditionSql} and ${maySeeSubjectSql(caller)} order by t.starts, t.id`,
    values,
  );
}
const attendedSectionsSql = `(select section from ${attendedSql} e)`;
/**
 * Several of a student's batches can have copies of one test: the student gets one of them. That is the copy that was
 * begun, also when that batch was left for another one; before that the copy that runs or comes next, or the last one
 * that is over.
 */
const givenTestsSql = (caller: Caller, conditionSql: string) =>
  `select * from (
     select t.*, row_number() over (partition by coalesce(t.origin, t.id) order by b.started is null, b.started,
       t.ends <= :now, t.starts > :now, case when t.ends <= :now then -t.starts else t.starts end, t.id) turn
     from test t join learning_subject s on s.id = t.learning_subject
       left join test_sheet b on b.test = t.id and b.account = :account
     where ${conditionSql} and ${maySeeSubjectSql(caller)} and (t.section in ${attendedSectionsSql} or (
       b.id is not null and t.origin in (select origin from test where section in ${attendedSectionsSql})))) t
   where turn = 1 order by starts, id`;
/** A student may still have the copy of the other batch on view. */
const testById = (caller: Caller, id: number | string | undefined) =>
  testsWhere(caller, caller.student ? isAnyCopySql : 't.id = :id', { id: id ?? null })[0];
const isAnyCopySql = '(t.id = :id or t.origin = (select origin from test where id = :id))';
/** Says that a colleague has deleted what is still open on this phone. */
function refuseDeleted(table: 'test' | 'test_question', id: string | undefined) {
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return refuse(`This ${table === 'test' ? 'test' : 'question'} was deleted meanwhile.`);
}
export function testByKey(caller: Caller, key: string) {
  const id = reveal('test', key);
  return refuseDeleted('test', id) ?? testById(caller, id);
}
export function writtenTest(caller: Caller, key: string) {
  const test = testByKey(caller, key);
  return !test || 'errorCode' in test || !isScheduled(test) ? test : undefined;
}
export function scheduledTest(caller: Caller, key: string) {
  const test = testByKey(caller, key);
  return !test || 'errorCode' in test || isScheduled(test) ? test : undefined;
}

/* Questions. Those of an answer sheet are rows without texts. */

export interface StoredQuestion {
  id: number;
  test: number;
  text: string;
  /** A list of texts, as JSON. */
  options: string;
  /** The right option, from 1. */
  correct: number | null;
}
/** For staff: a question with its test. */
export function testQuestionByKey(caller: Caller, key: string) {
  const id = reveal('test question', key);
  const question = store.one<StoredQuestion>('select * from test_question where id = ?', id);
  const inTest = question && !caller.student ? testById(caller, question.test) : undefined;
  return inTest ? { ...question!, inTest } : refuseDeleted('test_question', id);
}
export const questionsOf = ({ id }: Pick<Stored, 'id'>) =>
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
export const addQuestion = (test: number, { text = '', options = [] as string[], correct = null as number | null }) =>
  store.add('test_question', { test, text, options: JSON.stringify(options), correct });

/** `chapter`: whose test it is, where it isn't one of the whole subject. */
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
/** Gives a batch a copy of the test: whatever becomes of the test afterwards, the batch keeps what it got. */
export const schedule = ({ id }: Pick<Stored, 'id'>, section: number, starts: number, ends: number) =>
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
const isOfSubjectSql = 't.learning_subject = :subject and t.chapter is null';
export const testsOfSubject = (caller: Caller, subject: number) =>
  testsWhere(caller, `${isOfSubjectSql} and t.section is null`, { subject }).map(testRow);
export const testsForBatch = (caller: Caller, batch: number, subject: number) =>
  testsWhere(caller, `${isOfSubjectSql} and (t.section is null or t.section = :batch)`, { subject, batch }).map(
    (test): BatchTest => ({ ...testRow(test), isMaster: !isScheduled(test), master: test.master }),
  );
function givenRow(test: Scheduled, account: number): GivenTest {
  const sheet = sheetOf(test, account);
  return {
    ...testRow(test),
    reveal: test.reveal === answersShown.atOnce || test.published ? test.reveal : withheld,
    sheetId: sheet?.id ?? null,
    sheet: sheet ? opaque('test sheet', sheet.id) : null,
    started: sheet ? wireTime(sheet.started) : null,
    submitted: sheet?.submitted ? wireTime(sheet.submitted) : null,
    choices: sheet ? choicesOf(sheet) : null,
  };
}
export const testsGivenTo = (caller: Caller, subject: number) =>
  testsWhere<Scheduled>(caller, isOfSubjectSql, { subject }).map(test => givenRow(test, caller.account));

/** A chapter's test never ends: each student's time counts up until it is submitted. */
export const noEnd = momentOf('9999-12-31', '00:00');
function durationOf({ minutes }: Stored) {
  const all = minutes ?? 0;
  return { hours: Math.floor(all / 60), minutes: all % 60 };
}
/** The batch's name after its course's: several courses can study the chapter, and have a batch of the same name. */
function batchNameOf(caller: Caller, { section }: Scheduled) {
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
  return tests.map(test => ({ ...givenRow(test as Scheduled, caller.account), ...durationOf(test) }));
}

/* Taking one */

export interface Sheet {
  id: number;
  test: number;
  account: number;
  started: number;
  submitted: number | null;
  /** The student has seen the right answers, or marks that tell them. */
  revealed: number;
}
export const sheetOf = ({ id }: Pick<Stored, 'id'>, account: number) =>
  store.one<Sheet>('select * from test_sheet where test = ? and account = ?', id, account);
/** For the student whose sheet it is. */
export function sheetByKey({ account }: Caller, key: string) {
  const sheet = store.one<Sheet>('select * from test_sheet where id = ?', reveal('test sheet', key));
  return sheet?.account === account ? sheet : undefined;
}
export const choicesOf = ({ id }: Pick<Sheet, 'id'>): Choices =>
  Object.fromEntries(
    store
      .all<{ question: number; option: number }>(
        'select question, option from test_choice where sheet = ? and option <> ?',
        id,
        noChoice,
      )
      .map(({ question, option }) => [question, option]),
  );

/** A student can choose nothing any more. */
export const isDone = ({ ends }: Pick<Scheduled, 'ends'>, sheet: Sheet | undefined) =>
  !!sheet?.submitted || now() >= ends;
/** Notes that a student has seen the right answers, or the marks: from then on no late choice counts any more. */
export const noteSeen = ({ id }: Scheduled, account: number) =>
  store.change('test_sheet', { test: id, account }, { revealed: 1 });
/** Whether a student gets the right answers now; that is noted. */
export function showsAnswers(test: Scheduled, account: number) {
  const isShown = (test.reveal === answersShown.atOnce || test.published === 1) && isDone(test, sheetOf(test, account));
  if (isShown) noteSeen(test, account);
  return isShown;
}
/** A student's sheet in a running test. It is begun once, however often and on whichever phone the test is opened. */
export function startTest(test: Scheduled, { account, device }: Caller) {
  if (now() < test.starts || now() >= test.ends) return sheetOf(test, account);
  store.run(
    'insert into test_sheet(test, account, started) values (?, ?, ?) on conflict(test, account) do nothing',
    test.id,
    account,
    now(),
  );
  const sheet = sheetOf(test, account)!;
  takeSeat(ownPart(test, sheet), device);
  return sheet;
}
const ownPart = ({ ends }: Scheduled, { id, started }: Sheet): Part => ({
  kind: 'test_sheet',
  id,
  turn: 0,
  started,
  ends,
});
export interface Choice {
  question: number;
  /** `noChoice` takes back what was chosen. */
  option: number;
  /** When the phone says that it was made; 0 when it doesn't. */
  at: number;
}
/**
 * Saves choices, and submits the test with the last ones. Answers a code when that is too late. Of two choices the
 * later one stays, whichever phone made it and whenever it arrives.
 */
export function saveChoices({ device }: Caller, sheet: Sheet, choices: readonly Choice[], isLast: boolean) {
  const test = store.one<Scheduled>('select * from test where id = ?', sheet.test)!;
  const isSaved = ({ question, at }: Choice) =>
    !!store.one(
      'select 1 from test_choice where sheet = ? and question = ? and given >= ?',
      sheet.id,
      question,
      Math.min(at || now(), now()),
    );
  // The phone may send once more what the call that submitted the test has brought.
  if (sheet.submitted) return !isLast && choices.every(isSaved) ? undefined : learningCodes.submitted;
  // A call without choices submits the test, which can come too late as well.
  const moments = choices.length ? choices.map(({ at }) => at) : [0];
  const times = moments.map(at => timesOfAnswer(ownPart(test, sheet), device, at));
  const isInTime = (found: (typeof times)[number]) => typeof found === 'object' && !(found.arrived && test.published);
  if ((now() >= test.ends && sheet.revealed) || !times.every(isInTime)) return learningCodes.examOver;
  store.transaction(() => {
    for (const [place, { question, option }] of choices.entries()) {
      const { given, arrived } = times[place] as Times;
      store.run(
        `insert into test_choice(sheet, question, option, given, arrived) values (?, ?, ?, ?, ?)
         on conflict(sheet, question) do update set option = excluded.option, given = excluded.given, arrived = excluded.arrived
           where excluded.given > test_choice.given
             or excluded.given = test_choice.given and excluded.option <> test_choice.option`,
        sheet.id,
        question,
        option,
        given,
        arrived,
      );
    }
    if (isLast) store.change('test_sheet', sheet.id, { submitted: now() });
  });
  return undefined;
}

/* Results */

function latestArrival(sheet: Sheet | undefined) {
  const found = store.one<{ last: number | null }>(
    'select max(arrived) last from test_choice where sheet = ?',
    sheet?.id ?? null,
  );
  return found?.last ? wireTime(found.last) : null;
}

/** A student's sheet in any copy of a test: it can have been taken with another batch. */
const sheetOfCopies = ({ id, origin }: Scheduled, account: number) =>
  store.one<Sheet & Pick<Scheduled, 'ends'>>(
    `select s.*, t.ends from test_sheet s join test t on t.id = s.test
     where s.account = :account and (t.id = :id or t.origin = :origin) order by t.id = :id desc, s.started limit 1`,
    { id, origin, account },
  );
/** What was chosen on a sheet, by the questions of this copy of the test. */
const choicesIn = (test: Scheduled, sheet: Sheet): Choices =>
  sheet.test === test.id
    ? choicesOf(sheet)
    : Object.fromEntries(
        store
          .all<{ question: number; option: number }>(
            `select q.id question, c.option from test_choice c join test_question a on a.id = c.question
               join test_question q on q.origin = a.origin and q.test = ? where c.sheet = ? and c.option <> ?`,
            test.id,
            sheet.id,
            noChoice,
          )
          .map(({ question, option }) => [question, option]),
      );

/** The copy of the student's own batch: whoever went to another one is ranked there. */
const copyOfOwnBatch = (caller: Caller, { id, origin }: Scheduled) =>
  store.one<Scheduled>(
    `select t.* from test t where (t.id = :id or t.origin = :origin) and t.section in ${attendedSectionsSql}
     order by t.id = :id desc, t.id limit 1`,
    { id, origin, account: caller.account },
  )!;
export function resultsOf(caller: Caller, given: Scheduled) {
  const test = caller.student ? copyOfOwnBatch(caller, given) : given;
  const place = placeOf(caller, String(test.section))!;
  return {
    takers: studentsIn(caller, place).map(({ id, name }) => {
      const sheet = sheetOfCopies(test, id);
      return {
        name,
        account: id,
        choices: sheet ? choicesIn(test, sheet) : null,
        late: latestArrival(sheet),
        isDone: isDone(sheet ?? test, sheet),
      };
    }),
    key: questionsOf(test).map(({ id, correct }) => ({ id, answer: correct })),
  };
}
/**
 * The same marks with made-up choices: option 1 is right in every question, and whoever has 3 marks chose it in the
 * first 3. Who is still writing has no marks yet: else a friend could read from them which choice was right.
 */
export function withoutChoices({ takers, key }: ReturnType<typeof resultsOf>) {
  const counted = key.filter(({ answer }) => answer !== null);
  const choicesFor = (marks: number) => Object.fromEntries(counted.slice(0, marks).map((_, at) => [at + 1, 1]));
  return {
    takers: takers.map(({ choices, isDone: hasEnded, ...taker }) => {
      const marks = counted.filter(({ id, answer }) => choices?.[id] === answer).length;
      return { ...taker, late: null, choices: choices && hasEnded ? choicesFor(marks) : null };
    }),
    key: counted.map((_, at) => ({ id: at + 1, answer: 1 })),
  };
}

/* What staff change */

export const testOfSheet = ({ test }: Sheet) => store.one<StoredTest>('select * from test where id = ?', test)!;
export const changeTest = ({ id }: StoredTest, { title, text, options, reveal: when, minutes }: TestFields) =>
  store.change('test', id, { title, text, options, reveal: when, minutes });
export const removeTest = ({ id }: StoredTest) => store.run('delete from test where id = ?', id);
export const hasBatch = ({ id }: StoredTest, batch: number) =>
  !!store.one('select 1 from test where master = ? and section = ?', id, batch);
/** The right answers are, or are not any more. */
export const setPublished = ({ id }: StoredTest, isPublished: boolean) =>
  store.change('test', id, { published: Number(isPublished) });
export const setReveal = ({ id }: StoredTest, when: string) => store.change('test', id, { reveal: when });

export const changeQuestion = (
  { id }: StoredQuestion,
  { text, options, correct }: Pick<StoredQuestion, 'text' | 'options' | 'correct'>,
) => store.change('test_question', id, { text, options, correct });
export const setCorrect = ({ id }: StoredQuestion, correct: number | null) =>
  store.change('test_question', id, { correct });
export const removeQuestion = ({ id }: StoredQuestion) => store.run('delete from test_question where id = ?', id);
