/**
 * Tests of coaching institutes. A quiz has questions with options. An answer sheet has only numbered rows, for
 * questions on printed paper, and the right option of each. Staff write a test for a subject and schedule copies of it
 * for batches; students answer their batch's copy between its start and its end.
 */
import { orgTypes } from '../records.ts';
import { adds, as, does, ensures, reads, service, sets, takesBack, valued, type WireNames } from '../service.ts';

/**
 * The most letters of each text, the most rows of an answer sheet, and the numbers of options that a question can have.
 */
export const limits = {
  title: 100,
  text: 500,
  question: 500,
  option: 50,
  rows: 999,
  optionCounts: [2, 3, 4, 5],
} as const;
/** Stands in place of an option's text when a question has fewer than five options. */
export const unusedOption = '@@';
/** Stands in place of an option's number when a student has taken a choice back or made none. */
export const noChoice = 9;

/**
 * When students see the right answers: as soon as they have submitted the test, or only after staff have published the
 * answers. Pages use the stored letters too, because a save also sends the stored value that the person saw (`seen`).
 */
export const answersShown = { atOnce: 'I', byHand: 'M' } as const;
/** Stands in place of `reveal` in a student's test until the right answers are published. */
export const withheld = 'U';

/** `key`, here and below, is the id that calls take. Times are the server's, "2027-04-01 07:30:00". */
export interface Test {
  id: number;
  key: string;
  /** `sheet` is an answer sheet. */
  type: 'quiz' | 'sheet';
  title: string;
  text: string;
  /** How many options each question has. */
  options: number;
  /** A letter of `answersShown`, or `withheld`. */
  reveal: string;
  /** Whether the right answers are published. */
  published: boolean;
  starts: string | null;
  ends: string | null;
  /** Whether batches have copies of the test. Only the list of a subject's tests says it. */
  given?: boolean;
}
export const testFields: WireNames<Test> = {
  id: 'asgnId',
  key: 'xa',
  type: 'type:quiz-A|sheet-O',
  text: 'desc',
  options: 'optn',
  reveal: 'rans',
  published: 'stat:P/U',
  starts: 'sdt',
  ends: 'edt',
  given: 'given:yes',
};
/**
 * A test in the list of a batch. A master is the test that staff wrote and can schedule. Any other test is the batch's
 * copy, and `master` is the id of the test that it was made from.
 */
export interface BatchTest extends Test {
  isMaster: boolean;
  master: number | null;
}
/** The id of the master really travels as "chapId", though it isn't a chapter's. */
export const batchTestFields: WireNames<BatchTest> = { ...testFields, isMaster: 'isMaster:yes', master: 'chapId' };
/** The number of the chosen option, from 1, by the `id` of the question: `{ 12: 3 }`. */
export type Choices = Record<string, number>;
/** A test in a student's list, with the sheet that holds the student's choices. */
export interface GivenTest extends Test {
  /** The fields from here on are null until the student has started the test. */
  sheetId: number | null;
  /** The id of the sheet that calls take. */
  sheet: string | null;
  started: string | null;
  /** When it was submitted. */
  submitted: string | null;
  choices: Choices | null;
}
export const givenTestFields: WireNames<GivenTest> = {
  ...testFields,
  sheetId: 'ansId',
  sheet: 'xan',
  started: 'usdt',
  submitted: 'uedt',
  choices: 'ans',
};
/** A row of the answer key, the list of a test's right answers. */
export interface AnswerKeyRow {
  id: number;
  key: string;
  /** The number of the right option, from 1. Null if staff have not marked one, or a student may not see it yet. */
  answer: number | null;
}
const keyRowFields: WireNames<AnswerKeyRow> = { id: 'quesId', key: 'xq' };
export interface TestQuestion extends AnswerKeyRow {
  text: string;
  option1: string;
  option2: string;
  option3: string;
  option4: string;
  option5: string;
}
const testQuestionFields: WireNames<TestQuestion> = {
  ...keyRowFields,
  text: 'ques',
  option1: 'opt1',
  option2: 'opt2',
  option3: 'opt3',
  option4: 'opt4',
  option5: 'opt5',
};
/** A student in the results of a test. `choices` is null for students who did not take it. */
export interface Taker {
  name: string;
  choices: Choices | null;
  account: number;
  /**
   * Choices that were made in time can arrive after the end, from a phone without a connection. This is when the last
   * of them arrived. Only staff get it.
   */
  late: string | null;
}
/** A student's name really travels as "ques", like the text of a question. */
const takerFields: WireNames<Taker> = { name: 'ques', choices: 'usrMap', account: 'ovid' };

/** The letters by which calls say whether a test belongs to a subject or a chapter. The server doesn't need them. */
export const testBelongsTo = { subject: 'B', chapter: 'A' } as const;

const idAndKey = { id: as<number>('lastInsertId'), key: as<string>('xl') };
const savedChoices = { choices: as<Choices>('res'), time: as<string>('dt') };
const optionParams = 'option1 option2 option3 option4 option5';
const typeParam = 'type:quiz-A|sheet-O' as const;
/** The parameters of every call that adds or changes a test. */
export const testParams = `${typeParam} title:words${limits.title} text:words${limits.text}` as const;

export const testService = service(
  'dwrElearningService',
  {
    /** Only the copies for batches have times, so the server ignores `day`, `start` and `end` here and in `changeTest`. */
    addTest: adds(
      'addAsse',
      'staff',
      `$oid subject:learningSubject $otype ${testParams} options:2|3|4|5 rows# reveal:I|M? day? start? end?`,
      idAndKey,
    ),
    /**
     * Here and below, `changed` names the fields that the person has changed, and `seen` has the values that stood
     * there before. With these the server notices when two people change the same field.
     */
    changeTest: sets(
      'updateAsse',
      'staff',
      `${testParams} options:2|3|4|5 reveal:I|M? day? start? end? test:writtenTest changed? seen[]`,
    ),
    deleteTest: takesBack('deleteAsgn', 'staff', 'test:writtenTest'),

    questions: reads('getAsQues', 'staff', 'test:test', {
      questions: as<TestQuestion[]>('qstnList', testQuestionFields),
    }),
    addQuestion: adds('addAsQues', 'staff', `test:writtenTest text ${optionParams} correct`, idAndKey),
    /** In a scheduled test only the right option can be changed. */
    changeQuestion: sets('updAsQues', 'staff', `text ${optionParams} correct question:testQuestion changed? seen[]`),
    deleteQuestion: takesBack('deleteAsQues', 'staff', 'question:testQuestion'),
    /**
     * Loads the rows with their right options. For a student, `choices` has what the student chose on all phones, and
     * `over` says that nothing can be changed any more. `time` is the server's time.
     */
    answerKey: reads('getOMRQues', ['staff', 'student'], 'test:test', {
      rows: as<AnswerKeyRow[]>('qstnList', keyRowFields),
      time: as<string>('dt1'),
      choices: as<Choices>('res'),
      over: valued('B/A', 'chkFlg'),
    }),
    /**
     * Adds one row to an answer sheet; the server ignores `count`. `seen` is how many rows the page shows. Without this
     * number, a second tap on "Add New" would look like the first call sent again, and add nothing.
     */
    addRow: adds('addOMRAns', 'staff', 'test:writtenTest count seen?', idAndKey),
    /** `correct` has the right option of each row, or an empty text. */
    saveKey: sets('updateOMRAns', 'staff', 'rows:testQuestion[] correct[]'),
    deleteRow: takesBack('deleteOMRAns', 'staff', 'row:testQuestion'),

    /**
     * `start` and `end` are times as "HH:mm:ss", empty for a chapter's test. `belongsTo` is a letter of
     * `testBelongsTo`.
     */
    schedule: adds(
      'addNAsse',
      'staff',
      `test:writtenTest batch:section day start end ${typeParam}? belongsTo`,
      idAndKey,
    ),
    unschedule: takesBack('deleteAssmt', 'staff', `test:scheduledTest ${typeParam}?`),
    /** For `published`, the value is `yes` or `no`. For `reveal`, it is a letter of `answersShown`. */
    publishAnswers: ensures(
      'updateAsFlg',
      'staff',
      `value:yes-P|no-U|${answersShown.atOnce}|${answersShown.byHand} test:scheduledTest what:published-P|reveal-A`,
    ),
    /**
     * The choices of all students with the right answers, from which `ranked` (`contract/ranking.ts`) makes the table
     * of results. Students can call this after they have submitted. They get made-up choices that lead to the same
     * marks, and so can't work out the right answers: option 1 is right in every question, and a student with 3 marks
     * chose it in the first 3.
     */
    takers: reads('getAsPrt', ['staff', 'student'], `test:scheduledTest section? ${typeParam}? $otype`, {
      takers: as<Taker[]>('ansList', takerFields),
      answerKey: as<Pick<AnswerKeyRow, 'id' | 'answer'>[]>('qstnList', keyRowFields),
    }),

    /** `begun` is 1 from the start of the test on, and 0 before. */
    hasBegun: reads('chkAsFlg', 'student', 'test:scheduledTest', { begun: as<number>('result') }),
    /**
     * Starts a test or continues it; the server doesn't need `first` for that. The `state` is "over" after the end, and
     * also once the student has submitted: then the test can only be read. `belongsTo` is a letter of `testBelongsTo`.
     */
    start: does('addAsgnAns', 'student', '$eovid test:scheduledTest first:yes belongsTo section?', {
      state: valued('early-|running-A|over-B', 'chkFlg'),
      /** `started` is when this student started, and `time` the server's time now. */
      started: as<string | null>('dt'),
      time: as<string>('dt1'),
      /**
       * `id` and `key` are those of the student's sheet. They are null before the test begins, and for students who open
       * it only after its end.
       */
      id: as<number | null>('lastInsertId'),
      key: as<string | null>('xl'),
      /** An answer sheet's questions have no texts. */
      questions: as<TestQuestion[]>('qstnList', testQuestionFields),
      /** What the student has chosen so far. */
      choices: as<Choices>('res'),
    }),
    /**
     * Saves a choice, and with `submits` also submits the test. `givenAt` is when the choice was made, by the server's
     * clock in milliseconds. A choice that was made in time may arrive after the end. Of several choices for one
     * question, the one that was made last counts.
     */
    saveChoice: sets('updAsgnAns', 'student', 'sheet:testSheet question option submits:yes givenAt?', savedChoices, {
      late: true,
    }),
    saveChoices: sets(
      'updOMRAns',
      'student',
      'sheet:testSheet questions[] options[] submits:yes times[]',
      savedChoices,
      { late: true },
    ),
  },
  { onlyFor: orgTypes.coaching },
);
