/**
 * Tests of coaching institutes: a quiz has questions with options, an answer sheet only numbered rows and their key. A
 * test belongs to a subject; to give it to a batch schedules a copy of it, which students answer between two moments.
 */
import { adds, as, does, ensures, reads, service, sets, takesBack, valued, type Wired } from '../service.ts';

export const limits = { title: 100, text: 500, question: 500, option: 50, rows: 999, options: [2, 3, 4, 5] } as const;
/** The text of an option that the test doesn't have. */
export const noOption = '@@';
/** Sent for a question whose choice was taken back, or that has none. */
export const noChoice = 9;

/**
 * When students see the right answers: once they have submitted, or once those are published. Both sides have its
 * letter, because a save names what was `seen` as it is stored.
 */
export const answersShown = { atOnce: 'I', byHand: 'M' } as const;
/** Takes the place of `reveal` in a test that a student was given, as long as the answers wait to be published. */
export const withheld = 'U';

/** `key`, here and below: the id that calls take. Times are the server's. */
export interface Test {
  id: number;
  key: string;
  /** An answer sheet has numbered rows alone. */
  type: 'quiz' | 'sheet';
  title: string;
  text: string;
  /** Options of each question. */
  options: number;
  /** A letter of `answersShown`, or `withheld`. */
  reveal: string;
  /** Whether the right answers are published. */
  published: boolean;
  starts: string | null;
  ends: string | null;
}
export const testFields: Wired<Test> = {
  id: 'asgnId',
  key: 'xa',
  type: 'type:quiz-A|sheet-O',
  text: 'desc',
  options: 'optn',
  reveal: 'rans',
  published: 'stat:P/U',
  starts: 'sdt',
  ends: 'edt',
};
/** As a batch has it: a master can be scheduled, any other test is the copy of the one in `master`. */
export interface BatchTest extends Test {
  isMaster: boolean;
  master: number | null;
}
export const batchTestFields: Wired<BatchTest> = { ...testFields, isMaster: 'isMaster:yes', master: 'chapId' };
/** Chosen options, from 1, by the plain id of the question. */
export type Choices = Record<string, number>;
/** As a student has it, with the student's own sheet. */
export interface GivenTest extends Test {
  /** None until the student has started the test. */
  sheetId: number | null;
  sheet: string | null;
  started: string | null;
  /** When it was submitted. */
  submitted: string | null;
  choices: Choices | null;
}
export const givenTestFields: Wired<GivenTest> = {
  ...testFields,
  sheetId: 'ansId',
  sheet: 'xan',
  started: 'usdt',
  submitted: 'uedt',
  choices: 'ans',
};
/** A question with its right option, from 1: students get that once the right answers are shown to them. */
export interface KeyRow {
  id: number;
  key: string;
  answer: number | null;
}
const keyRowFields: Wired<KeyRow> = { id: 'quesId', key: 'xq' };
export interface TestQuestion extends KeyRow {
  text: string;
  option1: string;
  option2: string;
  option3: string;
  option4: string;
  option5: string;
}
const testQuestionFields: Wired<TestQuestion> = {
  ...keyRowFields,
  text: 'ques',
  option1: 'opt1',
  option2: 'opt2',
  option3: 'opt3',
  option4: 'opt4',
  option5: 'opt5',
};
/** A student of the batch. Whoever did not take the test has no choices. */
export interface Taker {
  name: string;
  choices: Choices | null;
  account: number;
  /** For staff: when choices came that were on their way after the end. */
  late: string | null;
}
const takerFields: Wired<Taker> = { name: 'ques', choices: 'usrMap', account: 'ovid' };

/** Whether a test belongs to a subject or to a chapter. Calls say it, though the server knows. */
export const testOf = { subject: 'B', chapter: 'A' } as const;

const made = { id: as<number>('lastInsertId'), key: as<string>('xl') };
const saved = { choices: as<Choices>('res'), time: as<string>('dt') };
const options = 'option1 option2 option3 option4 option5';
const type = 'type:quiz-A|sheet-O' as const;
/** What is said of every test when it is written. */
export const written = `${type} title:words${limits.title} text:words${limits.text}` as const;

export const testService = service(
  'dwrElearningService',
  {
    addTest: adds(
      'addAsse',
      'staff',
      `$oid subject:learningSubject $otype ${written} options:2|3|4|5 rows# reveal:I|M? day? start? end?`,
      made,
    ),
    /** `changed`, here and below: the fields that were changed, so that two who write a test lose nothing. */
    changeTest: sets(
      'updateAsse',
      'staff',
      `${written} options:2|3|4|5 reveal:I|M? day? start? end? test:writtenTest changed? seen[]`,
    ),
    deleteTest: takesBack('deleteAsgn', 'staff', 'test:writtenTest'),

    questions: reads('getAsQues', 'staff', 'test:test', {
      questions: as<TestQuestion[]>('qstnList', testQuestionFields),
    }),
    addQuestion: adds('addAsQues', 'staff', `test:writtenTest text ${options} correct`, made),
    /** In a scheduled test only the right option can be changed. */
    changeQuestion: sets('updAsQues', 'staff', `text ${options} correct question:testQuestion changed? seen[]`),
    deleteQuestion: takesBack('deleteAsQues', 'staff', 'question:testQuestion'),
    /**
     * `time`: the server's time. Students also get what they have chosen, on whichever phone. Once the test is `over`
     * for them, they can change nothing any more.
     */
    key: reads('getOMRQues', ['staff', 'student'], 'test:test', {
      rows: as<KeyRow[]>('qstnList', keyRowFields),
      time: as<string>('dt1'),
      choices: as<Choices>('res'),
      over: valued('B/A', 'chkFlg'),
    }),
    /** `seen`: how many rows the page has. With one more in sight, the same tap means the next one. */
    addRows: adds('addOMRAns', 'staff', 'test:writtenTest count seen?', made),
    /** The right option of each row; an empty text where there is none. */
    saveKey: sets('updateOMRAns', 'staff', 'rows:testQuestion[] correct[]'),
    deleteRow: takesBack('deleteOMRAns', 'staff', 'row:testQuestion'),

    /** Times as "HH:mm:ss"; a chapter's test has none. `kind`: a letter of `testOf`. */
    schedule: adds('addNAsse', 'staff', `test:writtenTest batch:section day start end ${type}? kind`, made),
    unschedule: takesBack('deleteAssmt', 'staff', `test:scheduledTest ${type}?`),
    /** Sets whether the right answers are published, by "yes" or "no", or their `reveal`, by its letter. */
    publishAnswers: ensures(
      'updateAsFlg',
      'staff',
      'value:yes-P|no-U|I|M test:scheduledTest what:published-P|reveal-A',
    ),
    /**
     * What the table of results is made of, by `ranked` in `contract/ranking.ts`. Students get it when their own part
     * is over. They get the right marks with made-up choices, so that nobody reads the answers from them: option 1 is
     * right everywhere, and whoever has 3 marks chose it in the first 3 questions.
     */
    takers: reads('getAsPrt', ['staff', 'student'], `test:scheduledTest section? ${type}? $otype`, {
      takers: as<Taker[]>('ansList', takerFields),
      key: as<Pick<KeyRow, 'id' | 'answer'>[]>('qstnList', keyRowFields),
    }),

    /** `begun`: 1, or 0 before the test's time. */
    hasBegun: reads('chkAsFlg', 'student', 'test:scheduledTest', { begun: as<number>('result') }),
    /**
     * Starts a test, or goes on with it, whatever `first` says. A test that is "over", or that the student has
     * submitted, can only be read. `kind`: a letter of `testOf`.
     */
    start: does('addAsgnAns', 'student', '$eovid test:scheduledTest first:yes kind section?', {
      state: valued('early-|running-A|over-B', 'chkFlg'),
      /** The student's own start, and the server's time. */
      started: as<string | null>('dt'),
      time: as<string>('dt1'),
      id: as<number | null>('lastInsertId'),
      key: as<string | null>('xl'),
      /** An answer sheet's questions have no texts. */
      questions: as<TestQuestion[]>('qstnList', testQuestionFields),
      /** What the student has chosen so far. */
      choices: as<Choices>('res'),
    }),
    /**
     * Saves what was chosen; `last` also submits the test. The reply's `time` is the server's. `given`: when it was
     * chosen, by the server's clock in milliseconds. What was chosen in time may arrive after the end, and the latest
     * choice stays.
     */
    saveChoice: sets('updAsgnAns', 'student', 'sheet:testSheet question option last:yes given?', saved, {
      late: true,
    }),
    saveChoices: sets('updOMRAns', 'student', 'sheet:testSheet rows[] options[] last:yes given[]', saved, {
      late: true,
    }),
  },
  'Orvell',
  'C',
);
