/**
 * Timed exams: staff write them, choose who sits them, publish them and check the answers; students sit them, each on
 * one device. A paper's questions have the fields of `contract/paper.ts` in every reply.
 */
import { escapeName, readName } from '../attachments.ts';
import { recordFromWire, recordToWire } from '../replies.ts';
import { adds, as, does, ensures, type Row, reads, service, sets, takesBack, valued, type Wired } from '../service.ts';

/**
 * An exam as staff have it. `classIds` and `places` ("7 - B"), `subjectIds` and `subjects` match in their order; all
 * are joined by ",". `sections` is read by `readSections`. `locked`: the exam was published once.
 */
const exams =
  'id title classIds places subjectIds subject startDay startTime endDay endTime shuffle:yes instructions _ author students# appeared# checked# results:yes rechecks:yes sections locked:yes subjects marksHidden:yes kind:exam-E|practice-P key=xd';
/** An exam as a student who sits it has it. What was attempted and scored comes with the results. */
const givenExams =
  'id title subjectId subject startDay startTime endDay endTime _ instructions remark _ _ results:yes rechecks:yes attempted score _ _ _ _ _ marksHidden:yes kind:exam-E|practice-P key=xd';
const sections = 'id name remark total key=xd';
const questions = 'id section parent marks# type:options-O|words-S text correct options files key=xd';
/**
 * A question with the student's own answer. `key` names the sheet in calls that save or ask for a re-check; `marked`:
 * there is a score. The correct option comes with the results alone.
 */
const satQuestions =
  'row id answer answerFiles review:yes section parent marks# type:options-O|words-S text options files _ score marked:yes recheck:yes remark correct key=xd';
/**
 * A student's part, as those who check it see it. `holds`: the student has the exam on a device. `score` is
 * "scored/total". `late`: how many answers came only after the end.
 */
const checkingRows =
  'student admission name _ checked score appeared:1/0 answered# holds:1/0 attempted place _ _ started? ended? late#? key=xd studentKey=xd4';
/** `late`: when the answer came, if that was after the end, or after another device had taken over. */
const checkedAnswers =
  '_ id answer answerFiles type:options-O|words-S correct score#? marks# checked:yes section text files _ parent options recheck:yes remark answered? late? key=xd';
/** How the sections that sit an exam are named in one text, each with its id. */
export const toSections = (sections: readonly { id: string; name: string }[]) =>
  sections.map(({ id, name }) => `${id}@@${escapeName(name)}`).join(',');
export const readSections = (text: string) =>
  text
    .split(',')
    .filter(Boolean)
    .map(entry => {
      const [id = '', name = ''] = entry.split('@@');
      return { id, name: readName(name) };
    });

export type ExamRow = Row<typeof exams>;
export type GivenExam = Row<typeof givenExams>;
export type SectionRow = Row<typeof sections>;
export type QuestionRow = Row<typeof questions>;
export type SatQuestion = Row<typeof satQuestions>;
export type CheckingRow = Row<typeof checkingRows>;
export type CheckedAnswer = Row<typeof checkedAnswers>;
/** What a teacher saw of a student's part before it is started anew: no more than that may be lost. */
export const seenOf = ({ started, attempted }: Pick<CheckingRow, 'started' | 'attempted'>) =>
  `${started ?? ''} ${attempted}`;

const times = 'startDay:day startTime:time endDay:day endTime:time';
const examFields =
  `title:words100 ${times} shuffle:yes instructions:text1000 kind:exam-E|practice-P $bid $eovid $otype` as const;
const made = { id: as<number>('lastInsertId'), key: as<string>('xl') };

/** An `examDraft` is one that the caller wrote and that is not published. */
export const examService = service('dwrElearningService', {
  /** The exams that start in a month. */
  exams: reads('getAsst', 'staff', '$bid published:P/D $eovid month:day $role $otype $oid', {
    /** Whether the caller writes exams, and publishes them; everybody publishes practices. */
    writes: valued('yes', 'xl'),
    publishes: valued('yes', 'reg'),
    /** The server's time. */
    time: as<string>(),
    exams: `schRes: ${exams}`,
  }),
  addExam: adds('addAsstNew', 'staff', examFields, { key: as<string>('xl') }),
  changeExam: sets('updAsstNew', 'staff', `exam:examDraft ${examFields}`),
  copyExam: adds('copyAsmt', 'staff', 'exam:exam $eovid $otype'),
  deleteExam: takesBack('delAsst', 'staff', 'exam:examDraft'),
  publishExam: ensures('updAsstStat', 'staff', 'published:P/D exam:exam'),
  /** Tells the students, and publishes the exam where `publishes` says so. */
  announceExam: adds('asstNotify', 'staff', 'publishes:P/D text:words1000 exam:exam $otype'),
  publishResults: ensures('updAsstRes', 'staff', 'published:yes exam:exam'),
  allowRechecks: ensures('updAsstRchk', 'staff', 'allowed:yes exam:exam'),
  hideMarks: ensures('updAsmtMrksFlg', 'staff', 'hidden:yes exam:examDraft $otype'),
  about: reads('asmtInfo', 'staff', 'exam:exam $otype', { exams: 'schRes: author created registration' }),

  /** The classes that the caller may add, and the parts of the exam: classes that sit it, each in a subject. */
  classes: reads('getClsByUser', 'staff', 'exam:exam $bid $hbid $eovid $role $otype', {
    classes: 'schRes: id name sections key=xd',
    parts: 'subLst: className class subject subjectName sections places students# key=xd',
  }),
  subjects: reads('getSubByCls', 'staff', 'schoolClass:class $eovid $role $otype', {
    subjects: 'schRes: id name key=xd',
  }),
  addPart: adds('addAsstPart', 'staff', 'exam:examDraft schoolClass:class $bid subject:learningSubject $eovid $otype'),
  /** Here and below `subject` is the plain id that the part names. */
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
    sections: `schRes: ${sections}`,
    questions: `subLst: ${questions}`,
  }),
  addSection: adds('addQuesSec', 'staff', 'exam:examDraft name:words100 remark:text100 total $eovid $otype', made),
  changeSection: sets('updAsstQuesSec', 'staff', 'name:words100 remark:text100 total section:examSection'),
  deleteSection: takesBack('deAsstQuesSec', 'staff', 'section:examSection'),
  addQuestion: adds(
    'addAsstQues',
    'staff',
    'exam:examDraft section:examSection parent:examQuestion? marks type:options-O|words-S text correct options files $eovid $otype',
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
 * What a teacher has drawn on the photo of an answer travels as a form: the new picture takes the photo's place on the
 * student's sheet.
 */
export interface Drawing {
  /** A data address. */
  picture: string;
  photo: string;
  sheet: string;
  question: string;
  module: string;
}
const drawingFields: Wired<Drawing> = {
  picture: 'dturl',
  photo: 'oldId',
  sheet: 'pid',
  question: 'qid',
  module: 'flg',
};
/** Photos of answers are uploaded under this name. */
export const photoModule = 'LMSASMTA';
export const drawingForm = (drawing: Omit<Drawing, 'module'>) =>
  new URLSearchParams(recordToWire({ ...drawing, module: photoModule }, drawingFields) as Record<string, string>);
export const readDrawing = (form: object) => recordFromWire<Partial<Drawing>>(form, drawingFields);
/** The id of the picture that stands there now. */
export const drawingReply = (id: string) => ({ dta: { themeCd: 'N', tmpDta: id } });
export const readDrawingReply = (reply: unknown) => (reply as ReturnType<typeof drawingReply>).dta.tmpDta;

/** The parts of an answer in an exam. Each is saved on its own, so that two phones of a student lose nothing. */
export const answerParts = ['answer', 'files', 'review'] as const;

/** In the place of a month and of a section. */
export const allMonths = '-1';
export const allSections = '-1';

/**
 * Sitting an exam, and checking what was answered. A `sitting` is one student's part in an exam. `time` is the
 * server's, where nothing else is said.
 */
export const sittingService = service('dwrElearningService', {
  /** The exams that are not over, or those of a month, or of `allMonths`, that are. */
  givenExams: reads('getAsstS', 'student', '$cid $bid $eovid over:I/A month $otype', {
    exams: `schRes: ${givenExams}`,
    time: as<string>('xl'),
  }),
  /** A student sits the exam, or reads the result; staff get a preview. */
  openPaper: does(
    'getAsstQuesS',
    ['student', 'staff'],
    'exam:exam $eovid classes? $bid $role $otype mode:sit-S|read-V device? model?',
    {
      sections: 'schRes: id name remark',
      questions: `subLst: ${satQuestions}`,
      time: as<string>('xl'),
      /** Who asks. */
      name: as<string>('snm'),
    },
    { again: true },
  ),
  /**
   * `given`: the server's time in milliseconds when the answer was given, as the device counted it. An answer that was
   * given in time may arrive after the end. `changed`: the parts that were changed; what another phone has sent of the
   * others stays.
   */
  saveAnswer: does(
    'saveAsstAns',
    'student',
    'answer files review:yes sheet:examAnswers question $otype $eovid given? changed?',
    { time: as<string>('xl') },
    { late: true },
  ),
  askForRecheck: does('rchkQues', 'student', 'sheet:examAnswers question $eovid $otype'),

  /** Those of a section, or of `allSections`. */
  sheets: reads('getAsstCheck', 'staff', 'exam:exam section $eovid $otype', { students: `schRes: ${checkingRows}` }),
  sheet: reads('getStuExamAns', 'staff', 'exam:exam student:student $otype first? second? $eovid $bid', {
    sections: 'schRes: id name remark',
    answers: `subLst: ${checkedAnswers}`,
    mayMark: valued('1/0', 'xl'),
  }),
  saveMarks: sets('updQuesMrks', 'staff', 'sitting:examSheet question marks remark:text500 $eovid $otype'),
  /** Every version of an answer, the first one first. */
  versions: reads('getAnsRev', 'staff', 'sitting:examSheet question $otype', {
    versions: 'schRes: _ answer files time',
  }),
  device: reads('getExamDevice', 'staff', 'sitting:examSheet $otype', { devices: 'schRes: _ device login name' }),
  /** Another device can go on with the answers, or the student starts anew. `seen`: `seenOf` the row on view. */
  freeDevice: takesBack('delAsstDevice', 'staff', 'sitting:examSheet answers:keep-P|reset-D $otype seen?'),
  /** Puts the photo that the student sent in the place of `file`, on which a teacher has drawn. */
  restorePhoto: does('resetAnsAttch', 'staff', 'file sitting:examSheet question', { file: as<string>('xl') }),
});
