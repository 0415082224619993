/**
 * Tests of coaching institutes: a quiz has questions with options, an answer sheet only numbered rows and their key. A
 * test belongs to a subject; to give it to a batch schedules a copy of it, which students answer between two moments.
 */
import { as, reads, service, writes } from '../service.ts';

export const limits = { title: 100, text: 500, question: 500, option: 50, rows: 999, options: [2, 3, 4, 5] } as const;
/** What an option says that the test doesn't have. */
export const noOption = '@@';
/** Sent for a question whose choice was taken back, or that has none. */
export const noChoice = 9;

/** Fields that begin with x are the ids that calls take. Times are the server's. */
export interface Test {
  asgnId: number;
  xa: string;
  /** "A" a quiz, "O" an answer sheet. */
  type: 'A' | 'O';
  title: string;
  desc: string;
  /** Options of each question. */
  optn: number;
  /** "I": students see the right answers once they have submitted, "M": when they are published. */
  rans: string;
  /** "P": the right answers are published. */
  stat: string;
  sdt: string | null;
  edt: string | null;
}
/** As a batch has it: `isMaster` "Y" can be scheduled, "N" is the copy of the one in `chapId`. */
export interface BatchTest extends Test {
  isMaster: 'Y' | 'N';
  chapId: number | null;
}
/** Chosen options, from 1, by the plain id of the question. */
export type Choices = Record<string, number>;
/** As a student has it. `rans` "U" withholds the right answers, also after the end. */
export interface GivenTest extends Test {
  /** The student's own part: none until it was started. */
  ansId: number | null;
  xan: string | null;
  usdt: string | null;
  /** When it was submitted. */
  uedt: string | null;
  ans: Choices | null;
}
/** `answer`: the right option, from 1. Students get it once the right answers are shown to them. */
export interface KeyRow {
  quesId: number;
  xq: string;
  answer: number | null;
}
export interface TestQuestion extends KeyRow {
  ques: string;
  opt1: string;
  opt2: string;
  opt3: string;
  opt4: string;
  opt5: string;
}
/** A student of the batch, with the choices; null for who did not take part. */
export interface Taker {
  ques: string;
  usrMap: Choices | null;
  /** The account. */
  ovid: number;
  /** For staff: when choices came that were on their way after the end. */
  late: string | null;
}

/** Codes that a test answers: what came after the end, and what was submitted before. */
export const testCodes = { over: 96, submitted: 94 } as const;

const made = { id: as<number>('lastInsertId'), key: as<string>('xl') };
const saved = { choices: as<Choices>('res'), time: as<string>('dt') };
const options = 'option1 option2 option3 option4 option5';

export const testService = service(
  'dwrElearningService',
  {
    addTest: writes(
      'addAsse',
      'staff',
      '$oid subject:learningSubject $otype type title text options rows# reveal day? start? end?',
      made,
    ),
    /** `changed`, here and below: the fields that were changed, so that two who write a test lose nothing. */
    changeTest: writes(
      'updateAsse',
      'staff',
      'type title text options reveal day? start? end? test:writtenTest changed? seen[]',
    ),
    deleteTest: writes('deleteAsgn', 'staff', 'test:writtenTest'),

    questions: reads('getAsQues', 'staff', 'test:test', { questions: as<TestQuestion[]>('qstnList') }),
    addQuestion: writes('addAsQues', 'staff', `test:writtenTest text ${options} correct`, made),
    /** Of a scheduled test only the right option can be changed. */
    changeQuestion: writes('updAsQues', 'staff', `text ${options} correct question:testQuestion changed? seen[]`),
    deleteQuestion: writes('deleteAsQues', 'staff', 'question:testQuestion'),
    /**
     * `time`: the server's time. Students also get what they have chosen, on whichever phone, and `state` "B" once nothing
     * can be changed any more.
     */
    key: reads('getOMRQues', ['staff', 'student'], 'test:test', {
      rows: as<KeyRow[]>('qstnList'),
      time: as<string>('dt1'),
      choices: as<Choices>('res'),
      state: as<'A' | 'B'>('chkFlg'),
    }),
    addRows: writes('addOMRAns', 'staff', 'test:writtenTest count', made),
    /** A row without a right option sends none. */
    saveKey: writes('updateOMRAns', 'staff', 'rows:testQuestion[] correct[]'),
    deleteRow: writes('deleteOMRAns', 'staff', 'row:testQuestion'),

    /** Times as "HH:mm:ss". `kind` "B"; a chapter's test, "A", has none. */
    schedule: writes('addNAsse', 'staff', 'test:writtenTest batch:section day start end type kind', made),
    unschedule: writes('deleteAssmt', 'staff', 'test:scheduledTest type'),
    /** `kind` "P" sets `stat`, "A" sets `rans`. */
    publishAnswers: writes('updateAsFlg', 'staff', 'value test:scheduledTest kind'),
    /**
     * Students get it when their own part is over, and then no choices: the key says 1 everywhere, and whoever has n
     * marks chose 1 in the first n. `ranked` in `contract/ranking.ts` makes the table of it.
     */
    takers: reads('getAsPrt', ['staff', 'student'], 'test:scheduledTest section? type $otype', {
      takers: as<Taker[]>('ansList'),
      key: as<{ quesId: number; answer: number | null }[]>('qstnList'),
    }),

    /** `begun` 0: it has not begun. */
    hasBegun: reads('chkAsFlg', 'student', 'test:scheduledTest', { begun: as<number>('result') }),
    /**
     * Starts a test, or goes on with it: `flag` "Y" or "N", `kind` "B". Whoever started before goes on, whatever is said.
     * `state` "": it has not begun, "A": it runs, "B": it is over, or was submitted: it can only be read.
     */
    start: writes('addAsgnAns', 'student', '$eovid test:scheduledTest flag kind section?', {
      state: as<'' | 'A' | 'B'>('chkFlg'),
      /** The student's own start, and the server's time. */
      started: as<string | null>('dt'),
      time: as<string>('dt1'),
      id: as<number | null>('lastInsertId'),
      key: as<string | null>('xl'),
      /** Those of an answer sheet have no texts. */
      questions: as<TestQuestion[]>('qstnList'),
      /** What the student has chosen so far. */
      choices: as<Choices>('res'),
    }),
    /**
     * `last` "Y" submits the test, "N" saves. `time` is the server's time. `given`: when it was chosen, by the server's
     * clock in milliseconds; what was chosen in time may arrive after the end, and the latest choice stays.
     */
    saveChoice: writes('updAsgnAns', 'student', 'sheet:testSheet question option last given?', saved, { late: true }),
    saveChoices: writes('updOMRAns', 'student', 'sheet:testSheet rows[] options[] last given[]', saved, { late: true }),
  },
  'Orvell',
  'C',
);
