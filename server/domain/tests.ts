/**
 * Tests of subjects and their scheduled copies. Staff have those of the subjects that they write; students those of
 * their batches, each with one sheet, and the right answers once nothing can be changed any more.
 */
import type { GivenChapterTest, WrittenChapterTest } from '../../contract/services/chapter-tests.ts';
import {
  type BatchTest,
  type Choices,
  type GivenTest,
  noChoice,
  noOption,
  type Test,
  type TestQuestion,
  testCodes,
} from '../../contract/services/tests.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { studentsIn } from './assignments.ts';
import { now, wireTime } from './clock.ts';
import { attended, subjectFor, valuesOf } from './courses.ts';
import { placeOf } from './places.ts';
import { refuse } from './refusals.ts';
import { type Moment, momentOf, type Part, takeSeat } from './seats.ts';
import { opaque, reveal } from './secrets.ts';

export interface TestFields {
  type: 'A' | 'O';
  title: string;
  text: string;
  options: number;
  reveal: string;
}
interface Stored extends TestFields {
  id: number;
  learning_subject: number;
  master: number | null;
  /** The same, also once that was deleted. */
  origin: number | null;
  published: number;
  /** Of a chapter's test: its chapter, and how long it should take. */
  chapter: number | null;
  minutes: number | null;
}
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

const testsWhere = <Row extends StoredTest>(caller: Caller, condition: string, more = {}) =>
  store.all<Row>(
    caller.student
      ? givenTests(caller, condition)
      : `select t.* from test t join learning_subject s on s.id = t.learning_subject
         where ${condition} and ${subjectFor(caller)} order by t.starts, t.id`,
    { ...valuesOf(caller), ...(caller.student && { now: now() }), ...more },
  );
const attendedSections = `(select section from ${attended} e)`;
/**
 * Several of a student's batches can have a test: it is given once. What was begun stays, also when that batch was left for
 * another one; else it is the copy that runs or comes next, or the last one that is over.
 */
const givenTests = (caller: Caller, condition: string) =>
  `select * from (
     select t.*, row_number() over (partition by coalesce(t.origin, t.id) order by b.started is null, b.started,
       t.ends <= :now, t.starts > :now, case when t.ends <= :now then -t.starts else t.starts end, t.id) turn
     from test t join learning_subject s on s.id = t.learning_subject
       left join test_sheet b on b.test = t.id and b.account = :account
     where ${condition} and ${subjectFor(caller)} and (t.section in ${attendedSections} or (
       b.id is not null and t.origin in (select origin from test where section in ${attendedSections})))) t
   where turn = 1 order by starts, id`;
/** A student may have the other copy on view. */
const testById = (caller: Caller, id: number | string | undefined) =>
  testsWhere(caller, caller.student ? anyCopy : 't.id = :id', { id: id ?? null })[0];
const anyCopy = '(t.id = :id or t.origin = (select origin from test where id = :id))';
/** A colleague may have deleted what is still open elsewhere. */
function gone(table: 'test' | 'test_question', id: string | undefined) {
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return refuse(`This ${table === 'test' ? 'test' : 'question'} was deleted meanwhile.`);
}
export function testByKey(caller: Caller, key: string) {
  const id = reveal('test', key);
  return gone('test', id) ?? testById(caller, id);
}
export function writtenTest(caller: Caller, key: string) {
  const test = testByKey(caller, key);
  return !test || 'errorCode' in test || !isScheduled(test) ? test : undefined;
}
export function scheduledTest(caller: Caller, key: string) {
  const test = testByKey(caller, key);
  return !test || 'errorCode' in test || isScheduled(test) ? test : undefined;
}

/* Questions; an answer sheet's are rows without texts. */

export interface StoredQuestion {
  id: number;
  test: number;
  text: string;
  options: string;
  correct: number | null;
}
/** For staff: a question with its test. */
export function testQuestionByKey(caller: Caller, key: string) {
  const id = reveal('test question', key);
  const question = store.one<StoredQuestion>('select * from test_question where id = ?', id);
  const of = question && !caller.student ? testById(caller, question.test) : undefined;
  return of ? { ...question!, of } : gone('test_question', id);
}
export const questionsOf = ({ id }: Pick<Stored, 'id'>) =>
  store.all<StoredQuestion>('select * from test_question where test = ? order by id', id);
export function questionRow({ id, text, options, correct }: StoredQuestion, withAnswer = true): TestQuestion {
  const [option1, option2, option3, option4, option5] = [
    ...(JSON.parse(options) as string[]),
    ...Array<string>(5).fill(noOption),
  ] as [string, string, string, string, string];
  const answer = withAnswer ? correct : null;
  return {
    id,
    key: opaque('test question', id),
    text,
    option1,
    option2,
    option3,
    option4,
    option5,
    answer,
  };
}
export const addQuestion = (test: number, { text = '', options = [] as string[], correct = null as number | null }) =>
  store.add('test_question', { test, text, options: JSON.stringify(options), correct });

export const addTest = (
  subject: number,
  { type, title, text, options, reveal: mode }: TestFields,
  chapter: number | null = null,
  minutes: number | null = null,
) => store.add('test', { learning_subject: subject, type, title, text, options, reveal: mode, chapter, minutes });
/** What happens to the test afterwards doesn't touch the batch. */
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
  type: test.type === 'A' ? 'quiz' : 'sheet',
  title: test.title,
  text: test.text,
  options: test.options,
  reveal: test.reveal,
  published: !!test.published,
  starts: isScheduled(test) ? wireTime(test.starts) : null,
  ends: isScheduled(test) ? wireTime(test.ends) : null,
});
const ofSubject = 't.learning_subject = :subject and t.chapter is null';
export const testsOfSubject = (caller: Caller, subject: number) =>
  testsWhere(caller, `${ofSubject} and t.section is null`, { subject }).map(testRow);
export const testsForBatch = (caller: Caller, batch: number, subject: number) =>
  testsWhere(caller, `${ofSubject} and (t.section is null or t.section = :batch)`, { subject, batch }).map(
    (test): BatchTest => ({ ...testRow(test), isMaster: !isScheduled(test), master: test.master }),
  );
function givenRow(test: Scheduled, account: number): GivenTest {
  const sheet = sheetOf(test, account);
  return {
    ...testRow(test),
    reveal: test.reveal === 'I' || test.published ? test.reveal : 'U',
    sheetId: sheet?.id ?? null,
    sheet: sheet ? opaque('test sheet', sheet.id) : null,
    started: sheet ? wireTime(sheet.started) : null,
    submitted: sheet?.submitted ? wireTime(sheet.submitted) : null,
    choices: sheet ? choicesOf(sheet) : null,
  };
}
export const testsGivenTo = (caller: Caller, subject: number) =>
  testsWhere<Scheduled>(caller, ofSubject, { subject }).map(test => givenRow(test, caller.account));

/** A chapter's test never ends: each student's time counts up until it is submitted. */
export const never = Date.parse('9999-12-31T00:00:00+05:30');
const durationOf = ({ minutes }: Stored) => ({
  hours: Math.floor((minutes ?? 0) / 60),
  minutes: (minutes ?? 0) % 60,
});
/** With its course: several can study the chapter, and have a batch of the same name. */
function batchNameOf(caller: Caller, { section }: Scheduled) {
  const place = placeOf(caller, String(section));
  return place ? `${place.className} - ${place.name}` : null;
}
export const testsOfChapter = (caller: Caller, chapter: number): (WrittenChapterTest | GivenChapterTest)[] =>
  testsWhere(caller, 't.chapter = :chapter', { chapter }).map(test =>
    caller.student
      ? { ...givenRow(test as Scheduled, caller.account), ...durationOf(test) }
      : {
          ...testRow(test),
          ...durationOf(test),
          isMaster: !isScheduled(test),
          master: test.master,
          batch: isScheduled(test) ? String(test.section) : null,
          batchName: isScheduled(test) ? batchNameOf(caller, test) : null,
        },
  );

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
/** A student's own. */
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
/** Whoever has seen the right answers or the marks answers no more, whenever it was chosen. */
export const shut = ({ id }: Scheduled, account: number) =>
  store.run('update test_sheet set revealed = 1 where test = ? and account = ?', id, account);
/** Whether a student gets the right answers now. */
export function showsAnswers(test: Scheduled, account: number) {
  const isShown = (test.reveal === 'I' || test.published === 1) && isDone(test, sheetOf(test, account));
  if (isShown) shut(test, account);
  return isShown;
}
/** A student's part in a running test. It begins once, however often and wherever it is opened. */
export function begin(test: Scheduled, { account, device }: Caller) {
  if (now() < test.starts || now() >= test.ends) return sheetOf(test, account);
  store.run(
    'insert into test_sheet(test, account, started) values (?, ?, ?) on conflict(test, account) do nothing',
    test.id,
    account,
    now(),
  );
  const sheet = sheetOf(test, account)!;
  takeSeat(partOf(test, sheet), device);
  return sheet;
}
const partOf = ({ ends }: Scheduled, { id, started }: Sheet): Part => ({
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
 * Saves choices, and submits the test with the last ones. Answers a code when that is too late. Of two choices the later
 * one stays, whichever phone made it and whenever it arrives.
 */
export function choose({ device }: Caller, sheet: Sheet, choices: readonly Choice[], isLast: boolean) {
  const test = store.one<Scheduled>('select * from test where id = ?', sheet.test)!;
  const isKnown = ({ question, at }: Choice) =>
    !!store.one(
      'select 1 from test_choice where sheet = ? and question = ? and given >= ?',
      sheet.id,
      question,
      Math.min(at || now(), now()),
    );
  // The phone may send once more what came with the end.
  if (sheet.submitted) return !isLast && choices.every(isKnown) ? undefined : testCodes.submitted;
  const moments = (choices.length ? choices : [{ at: 0 }]).map(({ at }) => momentOf(partOf(test, sheet), device, at));
  const isCounted = (moment: (typeof moments)[number]) =>
    typeof moment === 'object' && !(moment.arrived && test.published);
  if ((now() >= test.ends && sheet.revealed) || !moments.every(isCounted)) return testCodes.over;
  store.transaction(() => {
    for (const [place, { question, option }] of choices.entries()) {
      const { given, arrived } = moments[place] as Moment;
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
    if (isLast) store.run('update test_sheet set submitted = ? where id = ?', now(), sheet.id);
  });
  return undefined;
}

/* Results */

function lateIn(sheet: Sheet | undefined) {
  const found = store.one<{ last: number | null }>(
    'select max(arrived) last from test_choice where sheet = ?',
    sheet?.id ?? null,
  );
  return found?.last ? wireTime(found.last) : null;
}

/** A student can have taken the test with another batch. */
const sheetOfCopies = ({ id, origin }: Scheduled, account: number) =>
  store.one<Sheet & Pick<Scheduled, 'ends'>>(
    `select s.*, t.ends from test_sheet s join test t on t.id = s.test
     where s.account = :account and (t.id = :id or t.origin = :origin) order by t.id = :id desc, s.started limit 1`,
    { id, origin, account },
  );
/** What was chosen there, by the questions of this copy. */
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

/** Whoever went to another batch is ranked there. */
const copyOfBatch = (caller: Caller, { id, origin }: Scheduled) =>
  store.one<Scheduled>(
    `select t.* from test t where (t.id = :id or t.origin = :origin) and t.section in ${attendedSections}
     order by t.id = :id desc, t.id limit 1`,
    { id, origin, account: caller.account },
  )!;
export function resultsOf(caller: Caller, given: Scheduled) {
  const test = caller.student ? copyOfBatch(caller, given) : given;
  const place = placeOf(caller, String(test.section))!;
  return {
    takers: studentsIn(caller, place).map(({ id, name }) => {
      const sheet = sheetOfCopies(test, id);
      return {
        name,
        account: id,
        choices: sheet ? choicesIn(test, sheet) : null,
        late: lateIn(sheet),
        isDone: isDone(sheet ?? test, sheet),
      };
    }),
    key: questionsOf(test).map(({ id, correct }) => ({ id, answer: correct })),
  };
}
/**
 * The same marks without anybody's choices or the key. Who is still writing has none yet: else a friend could read from
 * them which choice was right.
 */
export function veiled({ takers, key }: ReturnType<typeof resultsOf>) {
  const scored = key.filter(({ answer }) => answer !== null);
  const first = (count: number) => Object.fromEntries(scored.slice(0, count).map((_, at) => [at + 1, 1]));
  return {
    takers: takers.map(({ choices, isDone: done, ...taker }) => ({
      ...taker,
      late: null,
      choices: choices && done ? first(scored.filter(({ id, answer }) => choices[id] === answer).length) : null,
    })),
    key: scored.map((_, at) => ({ id: at + 1, answer: 1 })),
  };
}

/* What staff change */

export const testOfSheet = (id: number) => store.one<StoredTest>('select * from test where id = ?', id)!;
export const changeTest = (
  { id }: StoredTest,
  { title, text, options, reveal: mode, minutes }: Omit<TestFields, 'type'> & Pick<Stored, 'minutes'>,
) =>
  store.run(
    'update test set title = ?, text = ?, options = ?, reveal = ?, minutes = ? where id = ?',
    title,
    text,
    options,
    mode,
    minutes,
    id,
  );
export const removeTest = ({ id }: StoredTest) => store.run('delete from test where id = ?', id);
export const hasBatch = ({ id }: StoredTest, batch: number) =>
  !!store.one('select 1 from test where master = ? and section = ?', id, batch);
export const publish = ({ id }: StoredTest, isPublic: boolean) =>
  store.run('update test set published = ? where id = ?', Number(isPublic), id);
export const reveals = ({ id }: StoredTest, when: string) =>
  store.run('update test set reveal = ? where id = ?', when, id);

export const changeQuestion = (
  { id }: StoredQuestion,
  { text, options, correct }: Pick<StoredQuestion, 'text' | 'options' | 'correct'>,
) => store.run('update test_question set text = ?, options = ?, correct = ? where id = ?', text, options, correct, id);
export const setCorrect = ({ id }: StoredQuestion, correct: number | null) =>
  store.run('update test_question set correct = ? where id = ?', correct, id);
export const dropQuestion = (id: number) => store.run('delete from test_question where id = ?', id);
