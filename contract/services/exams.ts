/**
 * Timed exams: staff write them, choose who sits them, publish them and check the answers; students sit them, each on
 * one device. A paper's questions have the fields of `contract/paper.ts` in every reply.
 */
import { as, method, type Row, service } from '../service.ts';

/**
 * For staff. `classIds` and `places` ("7 - B"), `subjectIds` and `subjects` match in their order; all are joined by ",".
 * `sections` are entries of id "@@" name. `locked`: it was published once. `kind`: "P" practice, "E" exam.
 */
const exams =
  'id title classIds places subjectIds subject startDay startTime endDay endTime shuffle instructions _ author students appeared checked results rechecks sections locked subjects marksHidden kind key=xd';
/** For the student who sits it. What was attempted and scored comes with the results. */
const givenExams =
  'id title subjectId subject startDay startTime endDay endTime _ instructions remark _ _ results rechecks attempted score _ _ _ _ _ marksHidden kind key=xd';
const sections = 'id name remark total key=xd';
const questions = 'id section parent marks type text correct options files key=xd';
/**
 * A question with the student's own answer. `key` names the sheet in calls that save or ask for a re-check; `marking`
 * begins with "Y" when there is a score. The correct option comes with the results alone.
 */
const satQuestions =
  'row id answer answerFiles review section parent marks type text options files _ score marking recheck remark correct key=xd';
/**
 * `device` is above 0 while the student holds the exam on one; `score` is "scored/total". `late`: how many answers came
 * only after the end.
 */
const checkingRows =
  'student admission name _ checked score appeared answered device attempted place _ _ started? ended? late? key=xd studentKey=xd4';
/** `late`: when the answer came, if that was after the end, or after another device had taken over. */
const checkedAnswers =
  '_ id answer answerFiles type correct score? marks checked section text files _ parent options recheck remark answered? late? key=xd';
const choice = 'id name key=xd';

export type ExamRow = Row<typeof exams>;
export type GivenExam = Row<typeof givenExams>;
export type SectionRow = Row<typeof sections>;
export type QuestionRow = Row<typeof questions>;
export type SatQuestion = Row<typeof satQuestions>;
export type CheckingRow = Row<typeof checkingRows>;
export type CheckedAnswer = Row<typeof checkedAnswers>;

/** Codes that an exam answers. */
export const examCodes = {
  notYet: 99,
  otherDevice: 98,
  blocked: 97,
  over: 96,
  /** Many open their papers at this moment: ask again in a second. */
  queue: 1003,
  notOver: 29,
} as const;

const form = 'title startDay startTime endDay endTime shuffle instructions kind $bid $eovid $otype';
const made = { lastInsertId: as<number>(), xl: as<string>() };

/** An `examDraft` is one that the caller wrote and that is not published. */
export const examService = service('dwrElearningService', {
  /** `state`: "D" drafts, "P" published; those that start in a month. */
  getAsst: method('staff', '$bid state $eovid month $role $otype $oid', {
    /** "Y": the caller writes exams. */
    xl: as<string>(),
    /** "Y": the caller publishes exams; everybody publishes practices. */
    reg: as<string>(),
    /** The server's. */
    time: as<string>(),
    schRes: exams,
  }),
  addAsstNew: method('staff', form, { xl: as<string>() }),
  updAsstNew: method('staff', `exam:examDraft ${form}`),
  copyAsmt: method('staff', 'exam:exam $eovid $otype'),
  delAsst: method('staff', 'exam:examDraft'),
  /** `state`: "P" publishes it, "D" takes it back. */
  updAsstStat: method('staff', 'state exam:exam'),
  /** `state`: "P" publishes it too. */
  asstNotify: method('staff', 'state text exam:exam $otype'),
  updAsstRes: method('staff', 'flag exam:exam'),
  updAsstRchk: method('staff', 'flag exam:exam'),
  updAsmtMrksFlg: method('staff', 'flag exam:examDraft $otype'),
  asmtInfo: method('staff', 'exam:exam $otype', { schRes: 'author created registration' }),

  /** The classes that the caller may add, and the pairs of class and subject that sit the exam. */
  getClsByUser: method('staff', 'exam:exam $bid $hbid $eovid $role $otype', {
    schRes: 'id name sections key=xd',
    subLst: 'className class subject subjectName sections places students key=xd',
  }),
  getSubByCls: method('staff', 'class:class $eovid $role $otype', { schRes: choice }),
  addAsstPart: method('staff', 'exam:examDraft class:class $bid subject:learningSubject $eovid $otype'),
  /** Here and below `subject` is the plain id that the pair has. */
  delAsstPart: method('staff', 'exam:examDraft subject class:class $eovid $otype'),
  getAsstStu: method('staff', 'exam:exam sections subject class:class $eovid $otype', {
    schRes: 'id name admission section chosen key=xd',
  }),
  updAsstPart: method('staff', 'exam:examDraft subject class:class sections[] students:student[] $eovid $bid $otype'),

  getAsstQues: method('staff', 'exam:exam $otype', { schRes: sections, subLst: questions }),
  addQuesSec: method('staff', 'exam:examDraft name remark total $eovid $otype', made),
  updAsstQuesSec: method('staff', 'name remark total section:examSection'),
  deAsstQuesSec: method('staff', 'section:examSection'),
  addAsstQues: method(
    'staff',
    'exam:examDraft section:examSection parent:examQuestion? marks type text correct options files $eovid $otype',
    { xl: as<string>() },
  ),
  updAsstQues: method('staff', 'section:examSection marks text correct options question:examQuestion $otype'),
  deAsstQues: method('staff', 'question:examQuestion $otype'),
});

/** Sitting an exam, and checking what was answered. `xl` is the server's time, where nothing else is said. */
export const sittingService = service('dwrElearningService', {
  /** `kind`: "A" those that are not over, "I" those of a month ("-1" all) that are. */
  getAsstS: method('student', '$cid $bid $eovid kind month $otype', { schRes: givenExams }),
  /** `mode`: "S" sits it, "V" reads the result; for staff a preview. */
  getAsstQuesS: method(
    ['student', 'staff'],
    'exam:exam $eovid classes? $bid $role $otype mode device? model?',
    {
      schRes: 'id name remark',
      subLst: satQuestions,
      xl: as<string>(),
      /** Who asks. */
      snm: as<string>(),
    },
    { saves: true },
  ),
  /**
   * `given`: the server's time in milliseconds when the answer was given, as the device counted it. An answer that was
   * given in time may arrive after the end.
   */
  saveAsstAns: method(
    'student',
    'answer files review sheet:examAnswers question $otype $eovid given?',
    { xl: as<string>() },
    { late: true },
  ),
  rchkQues: method('student', 'sheet:examAnswers question $eovid $otype'),

  /** `section`: "-1" for all. */
  getAsstCheck: method('staff', 'exam:exam section $eovid $otype', { schRes: checkingRows }),
  getStuExamAns: method('staff', 'exam:exam student:student $otype first? second? $eovid $bid', {
    schRes: 'id name remark',
    subLst: checkedAnswers,
    /** "0": the caller may not save marks. */
    xl: as<string>(),
  }),
  updQuesMrks: method('staff', 'sheet:examSheet question marks remark $eovid $otype'),
  /** Every version of an answer, the first one first. */
  getAnsRev: method('staff', 'sheet:examSheet question $otype', { schRes: '_ answer files time' }),
  getExamDevice: method('staff', 'sheet:examSheet $otype', { schRes: '_ device login name' }),
  /** `flag`: "P" frees the device and keeps the answers, "D" lets the student start anew. */
  delAsstDevice: method('staff', 'sheet:examSheet flag $otype'),
  /** Puts the photo back that the student sent; `xl` is its file id. */
  resetAnsAttch: method('staff', 'file sheet:examSheet question', { xl: as<string>() }),
});
