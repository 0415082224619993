/**
 * Timed exams: staff write them, choose who sits them, publish them and check the answers; students sit them, each on
 * one device. `contract/paper.ts` explains the fields of a question, such as `parent`, `options` and `correct`.
 */
import { escapeName, unescapeName } from '../attachments.ts';
import { recordFromWire, recordToWire } from '../replies.ts';
import {
  adds,
  as,
  columnList,
  does,
  ensures,
  type Row,
  reads,
  service,
  sets,
  takesBack,
  valued,
  type WireNames,
} from '../service.ts';

/** A row of the staff's list of exams. Texts with several ids or names are joined by ",". */
const exams = columnList(
  'id',
  'title',
  /** The classes whose sections sit the exam. `places` has the names of the same sections, as in "7 - B". */
  'classIds',
  'places',
  'subjectIds',
  /** All subjects as people read them, "Maths, Science". */
  'subject',
  'startDay',
  'startTime',
  'endDay',
  'endTime',
  'shuffle:yes',
  'instructions',
  '_',
  'author',
  'students#',
  'appeared#',
  'checked#',
  /** Whether the results are published. */
  'results:yes',
  /** Whether students may ask the teacher to check an answer again. */
  'rechecks:yes',
  /** The ids and names of the sections. `readSections` reads them. */
  'sections',
  /** Whether the exam has ever been published. It stays locked when it becomes a draft again. */
  'locked:yes',
  /** The names of the subjects, in the order of `subjectIds`. */
  'subjects',
  'marksHidden:yes',
  'kind:exam-E|practice-P',
  'key=xd',
);
/** A row of a student's own list of exams. */
const givenExams = columnList(
  'id',
  'title',
  'subjectId',
  'subject',
  'startDay',
  'startTime',
  'endDay',
  'endTime',
  '_',
  'instructions',
  /** Always empty: teachers write remarks about answers, not about a whole exam. */
  'remark',
  '_',
  '_',
  /** Whether the results are published. */
  'results:yes',
  'rechecks:yes',
  /** The number of answers, and the marks, "7.5". Both are empty until the results are published. */
  'attempted',
  'score',
  '_',
  '_',
  '_',
  '_',
  '_',
  'marksHidden:yes',
  'kind:exam-E|practice-P',
  'key=xd',
);
/** A section of the paper. `total` is the number of questions that the teacher entered for it, 0 for none. */
const paperSections = 'id name remark total key=xd';
const questionTexts = 'type:options-O|words-S text correct options files';
const questions = `id section parent marks# ${questionTexts} key=xd` as const;
/** A question with the student's own answer. */
const sittingQuestions = columnList(
  /** The ids of the sheet and the question, "7-12". */
  'row',
  'id',
  'answer',
  'answerFiles',
  /** Whether the student has marked the question, to look at it again. */
  'review:yes',
  'section',
  'parent',
  'marks#',
  'type:options-O|words-S',
  'text',
  'options',
  'files',
  '_',
  'score',
  /** Whether the answer has a `score`. */
  'marked:yes',
  'recheck:yes',
  /** The teacher's remark. */
  'remark',
  /** Empty until the results are published. */
  'correct',
  /** The key of the student's sheet. Calls that save an answer or ask for a re-check send it as `sheet`. */
  'key=xd',
);
/** A row of the list of students whose answers a teacher checks. */
const checkingRows = columnList(
  'student',
  'admission',
  'name',
  '_',
  /** How many questions are checked, "2/5". */
  'checked',
  /** The marks, "7.5/10". */
  'score',
  'appeared:1/0',
  /** How many questions were answered. */
  'answered#',
  /** Whether the exam is open on a device of the student. */
  'hasDevice:1/0',
  /** `answered` with the number of all questions, "2/5". */
  'attempted',
  'place',
  '_',
  '_',
  'started?',
  /** The time of the latest answer. */
  'ended?',
  /** The number of answers that arrived only after the end. */
  'late#?',
  /** This column and the next both have the key of the student's sitting. */
  'key=xd',
  'studentKey=xd4',
);
/** A question with the answer that a teacher checks. */
const checkedAnswers = columnList(
  '_',
  /** The id of the question. */
  'id',
  'answer',
  'answerFiles',
  'type:options-O|words-S',
  'correct',
  'score#?',
  'marks#',
  'checked:yes',
  'section',
  'text',
  'files',
  '_',
  'parent',
  'options',
  'recheck:yes',
  'remark',
  /** When the student gave the answer. */
  'answered?',
  /**
   * When the answer arrived, if that was after the end of the exam, or after another device of the student had taken the
   * exam over. Null for all other answers.
   */
  'late?',
  /** The key of the student's sitting. */
  'sitting=xd',
);
/** Joins the ids and names of sections into the text of a `sections` column: "12@@A,13@@B" for the sections A and B. */
export const toSections = (sections: readonly { id: string; name: string }[]) =>
  sections.map(({ id, name }) => `${id}@@${escapeName(name)}`).join(',');
export const readSections = (text: string) =>
  text
    .split(',')
    .filter(Boolean)
    .map(entry => {
      const [id = '', name = ''] = entry.split('@@');
      return { id, name: unescapeName(name) };
    });

export type ExamRow = Row<typeof exams>;
export type GivenExam = Row<typeof givenExams>;
export type SectionRow = Row<typeof paperSections>;
export type QuestionRow = Row<typeof questions>;
export type SittingQuestion = Row<typeof sittingQuestions>;
export type CheckingRow = Row<typeof checkingRows>;
export type CheckedAnswer = Row<typeof checkedAnswers>;
/**
 * How far a student had come when the teacher loaded the list. The call that resets the student's exam sends this text,
 * and the server refuses if the student has answered more since.
 */
export const progressText = ({ started, attempted }: Pick<CheckingRow, 'started' | 'attempted'>) =>
  `${started ?? ''} ${attempted}`;
/** The marks and the remark that an answer has: "1.5 Well done". An answer without marks has "- ". */
export const marksText = ({ score, remark }: Pick<CheckedAnswer, 'score' | 'remark'>) =>
  `${score ?? '-'} ${remark.trim()}`;
/** When the last late part of an answer has arrived. */
export const arrivalText = ({ late }: Pick<CheckedAnswer, 'late'>) => late || 'in time';

const times = 'startDay:day startTime:time endDay:day endTime:time';
const examFields =
  `title:words100 ${times} shuffle:yes instructions:text1000 kind:exam-E|practice-P $bid $eovid $otype` as const;
const idAndKey = { id: as<number>('lastInsertId'), key: as<string>('xl') };

/** Parameters of the kind `examDraft` accept only an unpublished exam that the caller wrote. */
export const examService = service('dwrElearningService', {
  /** The exams of a month, with those that began before it or end after it. `month` is any day of the month. */
  exams: reads('getAsst', 'staff', '$bid published:P/D $eovid month:day $role $otype $oid', {
    /** Whether the caller may write exams. */
    mayWrite: valued('yes', 'xl'),
    /** Whether the caller may publish exams. Anybody may publish a practice. */
    mayPublish: valued('yes', 'reg'),
    /** The server's time. */
    time: as<string>(),
    exams: `schRes: ${exams}`,
  }),
  addExam: adds('addAsstNew', 'staff', examFields, { key: as<string>('xl') }),
  changeExam: sets('updAsstNew', 'staff', `exam:examDraft ${examFields}`),
  copyExam: adds('copyAsmt', 'staff', 'exam:exam $eovid $otype'),
  deleteExam: takesBack('delAsst', 'staff', 'exam:examDraft'),
  publishExam: ensures('updAsstStat', 'staff', 'published:P/D exam:exam'),
  /** Sends the exam's students a message. With `publishes` it also publishes the exam. */
  announceExam: adds('asstNotify', 'staff', 'publishes:P/D text:words1000 exam:exam $otype'),
  publishResults: ensures('updAsstRes', 'staff', 'published:yes exam:exam'),
  allowRechecks: ensures('updAsstRchk', 'staff', 'allowed:yes exam:exam'),
  hideMarks: ensures('updAsmtMrksFlg', 'staff', 'hidden:yes exam:examDraft $otype'),
  /** `registration` is the registration number of the exam's author. */
  about: reads('asmtInfo', 'staff', 'exam:exam $otype', { exams: 'schRes: author created registration' }),

  /**
   * `classes` are the classes that the caller may add to the exam. Each of the `parts` is a class that was added, with
   * the subject in which it sits the exam. `sectionIds` and `sectionNames` have the same order, joined by ",". For a
   * class without sections they are an id such as "c7" and an empty name. `exam` is the exam's key.
   */
  classes: reads('getClsByUser', 'staff', 'exam:exam $bid $hbid $eovid $role $otype', {
    classes: 'schRes: id name sections key=xd',
    parts: 'subLst: className class subject subjectName sectionIds sectionNames students# exam=xd',
  }),
  subjects: reads('getSubByCls', 'staff', 'schoolClass:class $eovid $role $otype', {
    subjects: 'schRes: id name key=xd',
  }),
  addPart: adds('addAsstPart', 'staff', 'exam:examDraft schoolClass:class $bid subject:learningSubject $eovid $otype'),
  /**
   * `deletePart`, `students` and `changePart` take the `subject` of a row of `parts`, a plain id. The server ignores
   * `sections`.
   */
  deletePart: takesBack('delAsstPart', 'staff', 'exam:examDraft subject schoolClass:class $eovid $otype'),
  students: reads('getAsstStu', 'staff', 'exam:exam sections subject schoolClass:class $eovid $otype', {
    students: 'schRes: id name admission section chosen:yes key=xd',
  }),
  changePart: ensures(
    'updAsstPart',
    'staff',
    'exam:examDraft subject schoolClass:class sections[] students:student[] $eovid $bid $otype',
  ),

  questions: reads('getAsstQues', 'staff', 'exam:exam $otype', {
    sections: `schRes: ${paperSections}`,
    questions: `subLst: ${questions}`,
  }),
  addSection: adds('addQuesSec', 'staff', 'exam:examDraft name:words100 remark:text100 total $eovid $otype', idAndKey),
  changeSection: sets('updAsstQuesSec', 'staff', 'name:words100 remark:text100 total section:examSection'),
  deleteSection: takesBack('deAsstQuesSec', 'staff', 'section:examSection'),
  addQuestion: adds(
    'addAsstQues',
    'staff',
    `exam:examDraft section:examSection parent:examQuestion? marks ${questionTexts} $eovid $otype`,
    { key: as<string>('xl') },
  ),
  changeQuestion: sets(
    'updAsstQues',
    'staff',
    'section:examSection marks text correct options question:examQuestion $otype',
  ),
  deleteQuestion: takesBack('deAsstQues', 'staff', 'question:examQuestion $otype'),
});

/**
 * The form with which a teacher's drawing on the photo of an answer is uploaded. The server puts the new picture in the
 * place of the photo.
 */
export interface Drawing {
  /** The photo with the drawing on it, as a "data:" URL. */
  picture: string;
  /** The file id of the photo that is replaced. */
  photo: string;
  /** The key of the student's sitting. */
  sitting: string;
  /** The id of the question. */
  question: string;
  /** Always `photoModule`. */
  module: string;
}
const drawingFields: WireNames<Drawing> = {
  picture: 'dturl',
  photo: 'oldId',
  sitting: 'pid',
  question: 'qid',
  module: 'flg',
};
/** The name that the upload of an answer's photo sends as its module. */
export const photoModule = 'LMSASMTA';
export const drawingForm = (drawing: Omit<Drawing, 'module'>) =>
  new URLSearchParams(recordToWire({ ...drawing, module: photoModule }, drawingFields) as Record<string, string>);
export const readDrawing = (form: object) => recordFromWire<Partial<Drawing>>(form, drawingFields);
/**
 * The reply to an uploaded drawing. `tmpDta` is the file id of the new picture. `themeCd` tells separately installed
 * pages that they needn't delete the replaced photo.
 */
export const drawingReply = (id: string) => ({ dta: { themeCd: 'N', tmpDta: id } });
export const readDrawingReply = (reply: unknown) => (reply as ReturnType<typeof drawingReply>).dta.tmpDta;

/** The parts of an answer. Each is saved by itself, so a student's two phones don't overwrite each other's changes. */
export const answerParts = ['answer', 'files', 'review'] as const;

/** Sent as `month` to get the exams of all months. */
export const allMonths = '-1';
/** Sent as `section` to get the students of all sections. */
export const allSections = '-1';

/** The reply with an exam's paper. */
const sittingPaper = {
  sections: 'schRes: id name remark',
  questions: `subLst: ${sittingQuestions}`,
  time: as<string>('xl'),
  /** The caller's name. */
  name: as<string>('snm'),
  /** Another text once the author has changed the paper or the exam's end. Only the paper of a student who answers it has one. */
  version: as<string | undefined>('ver'),
  /** When the exam ends now, also only for a student who answers it: the phone's list of exams may be older. */
  ends: as<string | undefined>('end'),
} as const;

/**
 * Students sit an exam, and teachers check the answers. A `sitting` is one student's part in an exam. Its `sheet` has
 * the answers, and exists once the student has opened the exam. `time` in a reply is the server's present time, except
 * in `versions`.
 */
export const sittingService = service('dwrElearningService', {
  /**
   * With `over`, the reply has the past exams of a month or of `allMonths`. Otherwise it has all exams that run now or
   * are still to come.
   */
  givenExams: reads('getAsstS', 'student', '$cid $bid $eovid over:I/A month $otype', {
    exams: `schRes: ${givenExams}`,
    time: as<string>('xl'),
  }),
  /**
   * Students get the paper to answer ("sit") or with their results ("read"). Staff get a preview without answers. Only
   * a student who sits the exam has to send the id of the phone as `device`, and its `model`.
   */
  openPaper: does(
    'getAsstQuesS',
    ['student', 'staff'],
    'exam:exam $eovid classes? $bid $role $otype mode:sit-S|read-V device? model?',
    sittingPaper,
    { repeatable: true },
  ),
  /** The paper as it is now, for a phone that has it open. The answers and the phone's hold on the exam stay as they are. */
  changedPaper: does('getAsstQuesN', 'student', 'sheet:examAnswers $eovid $otype', sittingPaper, { repeatable: true }),
  /**
   * `givenAt` is when the student gave the answer, in milliseconds of the server's clock as the phone knows it: an
   * answer that was given in time may arrive after the end. `changed` names the `answerParts` that this phone has
   * changed; the server keeps the stored values of the other parts. `version` is that of the paper as it is now. It is
   * missing while the student can't get the `changedPaper`.
   */
  saveAnswer: does(
    'saveAsstAns',
    'student',
    'answer files review:yes sheet:examAnswers question $otype $eovid givenAt? changed?',
    { time: as<string>('xl'), version: as<string | undefined>('ver') },
    { late: true },
  ),
  askForRecheck: does('rchkQues', 'student', 'sheet:examAnswers question $eovid $otype'),

  /** The students of a class's section, or of `allSections`, with the state of their answers. */
  sheets: reads('getAsstCheck', 'staff', 'exam:exam section $eovid $otype', { students: `schRes: ${checkingRows}` }),
  /** The paper with one student's answers. `mayMark` is false if the student has never opened the exam. */
  sheet: reads('getStuExamAns', 'staff', 'exam:exam student:student $otype unused1? unused2? $eovid $bid', {
    sections: 'schRes: id name remark',
    answers: `subLst: ${checkedAnswers}`,
    mayMark: valued('1/0', 'xl'),
  }),
  /**
   * `seenMarks` and `seenArrival` are the `marksText` and the `arrivalText` of the answer that the teacher saw. If one of
   * them has changed since, the call is refused.
   */
  saveMarks: sets(
    'updQuesMrks',
    'staff',
    'sitting:examSheet question marks remark:text500 $eovid $otype seenMarks? seenArrival?',
  ),
  /** Every saved version of an answer, the oldest first. */
  versions: reads('getAnsRev', 'staff', 'sitting:examSheet question $otype', {
    versions: 'schRes: _ answer files time',
  }),
  /** `devices` has one row, for the device on which the student has the exam open, or none. */
  device: reads('getExamDevice', 'staff', 'sitting:examSheet $otype', {
    devices: 'schRes: _ model opened studentName',
  }),
  /**
   * Lets the student open the exam on another device: with "keep" the answers stay, with "reset" the student starts
   * anew. `seenProgress` is the `progressText` of the row that the teacher saw.
   */
  freeDevice: takesBack('delAsstDevice', 'staff', 'sitting:examSheet answers:keep-P|reset-D $otype seenProgress?'),
  /** Replaces `file`, a photo on which a teacher has drawn, with the student's original photo. */
  restorePhoto: does('resetAnsAttch', 'staff', 'file sitting:examSheet question', { file: as<string>('xl') }),
});
