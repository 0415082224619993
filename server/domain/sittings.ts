/**
 * The rules for students who take an exam, and for its marks. Each student has one sheet, which one device holds at a
 * time. Answers that were given in time count even if they arrive later, and their earlier versions are kept. Questions
 * with options are marked automatically, all others by a teacher.
 *
 * A "seat" is a phone on which a student answers an exam. `seats.ts` stores the seats, and decides which late answers
 * count.
 */
import { type Attachment, readStoredList, toStoredList } from '../../contract/attachments.ts';
import { learningCodes } from '../../contract/codes.ts';
import { limits } from '../../contract/paper.ts';
import { answerParts, type GivenExam } from '../../contract/services/exams.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { dayOf, minute, now, timeOf } from './clock.ts';
import { type Exam, examById, partsOf } from './exams.ts';
import { owesTooMuch } from './fees.ts';
import { fullNameSql } from './names.ts';
import { type ExamQuestion, hasOptions, questionsOf, typeLetters } from './papers.ts';
import { isKnownTurn, leaveSeats, type Sitting, type Times, takeSeat, timesOfAnswer } from './seats.ts';
import { fingerprint, opaque, reveal } from './secrets.ts';

export interface Sheet {
  id: number;
  exam: number;
  account: number;
  /** The id that the device sends when it opens the exam. A caller's `device` is something else, the session's hash. */
  device: string;
  model: string;
  /** Goes up by 1 each time another device takes the exam over. */
  turn: number;
  /** 1 while the device holds the exam, 0 once a teacher has freed it. */
  held: number;
  /** When the device opened the exam. */
  login: number;
  /** When the student first opened the exam. */
  started: number;
  /** When the student gave the last answer, even if that arrived later. */
  saved: number | null;
}
/** The student's sheet. One that a teacher has reset no longer counts. */
export const sheetOf = (exam: Pick<Exam, 'id'>, account: number) =>
  store.one<Sheet>('select * from exam_sheet where exam = ? and account = ? and reset = 0', exam.id, account);
export const examOf = ({ exam }: Sheet) => store.one<Exam>('select * from exam where id = ?', exam)!;

/**
 * The key with which a device saves answers. It holds the sheet and the device's turn, so that a device's late answers
 * still count if they were given before another device took the exam over. Without a sheet, as in the preview for
 * teachers, the key saves nothing.
 */
export const answersKey = (sheet: Sheet | undefined) =>
  opaque('exam answers', sheet ? `${sheet.id}.${sheet.turn}` : '0');
/** Finds the sheet for an `answersKey`, with the turn of the device that has this key. */
export function answersByKey({ account }: Caller, key: string) {
  const [id, turn] = (reveal('exam answers', key) ?? '').split('.');
  const sheet = store.one<Sheet & { reset: number }>('select * from exam_sheet where id = ?', id);
  if (sheet?.account !== account) return undefined;
  const turnOfDevice = Number(turn);
  // The answers of an earlier turn count only if it is known until when the device held the exam.
  const countsTurn = turnOfDevice === sheet.turn || isKnownTurn(sheet.id, turnOfDevice);
  return sheet.reset || !countsTurn ? { errorCode: learningCodes.otherDevice } : { ...sheet, turn: turnOfDevice };
}
/** Finds a student's part in an exam, for staff. `sheet` is undefined if the student has not opened the exam. */
export function sittingByKey(caller: Caller, key: string) {
  const [id, student] = (reveal('exam sheet', key) ?? '').split('.').map(Number);
  const exam = caller.student ? undefined : examById(caller, id);
  return exam && { exam, student: student!, sheet: sheetOf(exam, student!) };
}
export const sittingKey = (exam: Pick<Exam, 'id'>, student: number) => opaque('exam sheet', `${exam.id}.${student}`);

/**
 * The students who have opened a paper in the current second. When many start at the same minute, only some are let in
 * each second, so that the server stays fast for those who save answers.
 */
const openings = { second: 0, accounts: new Set<number>() };
function isCrowded(account: number) {
  const second = Math.floor(now() / 1000);
  if (second !== openings.second) Object.assign(openings, { second, accounts: new Set() });
  // A student who asks several times within a second counts once, because `accounts` is a set.
  return openings.accounts.add(account).size > settings.examOpenings;
}

/**
 * Whether students may have seen the right answers. Then an exam takes no more answers from anybody, while a practice
 * still does.
 */
const areAnswersKnown = ({ results, revealed, practice }: Exam) => (results === 1 || revealed === 1) && practice === 0;

/**
 * Opens an exam on a student's device. Returns the student's sheet, or the error code that says why it can't be opened.
 */
export function sit(
  { account, device: signInDevice }: Caller,
  exam: Exam,
  { device, model }: { device: string; model: string },
) {
  const time = now();
  if (time < exam.starts) return { errorCode: learningCodes.examNotYet };
  if (time >= exam.ends || areAnswersKnown(exam)) return { errorCode: learningCodes.examOver };
  if (owesTooMuch(account)) return { errorCode: learningCodes.examBlocked };
  const sheet = sheetOf(exam, account);
  if (sheet?.held && sheet.device !== device) return { errorCode: learningCodes.otherDevice };
  if (isCrowded(account)) return { errorCode: learningCodes.crowded };
  if (!sheet) {
    store.addWithoutId('exam_sheet', { exam: exam.id, account, device, model, login: time, started: time });
  } else if (!sheet.held) {
    // A device that opens the exam again keeps its turn, because it may have answers that were not sent yet.
    const isOtherDevice = sheet.device !== device;
    if (isOtherDevice) leaveSeats(sheet.id);
    const turn = sheet.turn + Number(isOtherDevice);
    store.change('exam_sheet', sheet.id, { device, model, login: time, held: 1, turn });
  }
  const heldSheet = sheetOf(exam, account)!;
  takeSeat(toSitting(exam, heldSheet), signInDevice);
  // The device now gets all photos with the paper, also those that another device has sent late. So none is unseen.
  store.run("update exam_answer set unseen = '' where sheet = ? and unseen <> ''", heldSheet.id);
  return { sheet: heldSheet };
}
/** Lets the student open the exam on another device: with the answers so far, or from the beginning. */
export const freeDevice = ({ id }: Sheet, keepsAnswers: boolean) =>
  store.change('exam_sheet', id, keepsAnswers ? { held: 0 } : { reset: 1 });
/** The sheet in the form that `seats.ts` needs to decide whether late answers count. */
const toSitting = ({ ends }: Exam, { id, turn, started }: Sheet): Sitting => ({
  kind: 'exam_sheet',
  id,
  turn,
  started,
  ends,
});

/** The three parts of an answer. */
export interface AnswerParts {
  /** The typed text, or the number of the chosen option. */
  answer: string;
  /** The photos, as a stored list. */
  files: string;
  /** 1 if the student has marked the question to look at it again. */
  review: number;
}
interface SentAnswer extends AnswerParts {
  /**
   * The names of the changed parts, "answer,files". Empty from older versions of the app, which always send all parts.
   */
  changed?: string;
}
/** A text that changes again within this time replaces its newest version instead of adding one. */
const longestPause = minute;
/** Keeps what the student has answered as a version of its own, which teachers can read later. */
function keepVersion(
  { id }: Sheet,
  question: ExamQuestion,
  { answer, files }: Omit<AnswerParts, 'review'>,
  time: number,
) {
  const isReplaced =
    !hasOptions(question) &&
    store.run(
      `update exam_version set answer = ?, time = ? where time > ? and files = ?
         and id = (select max(id) from exam_version where sheet = ? and question = ?)`,
      answer,
      time,
      time - longestPause,
      files,
      id,
      question.id,
    );
  if (!isReplaced) store.addWithoutId('exam_version', { sheet: id, question: question.id, answer, files, time });
}
/** The ids of all photos that the student has ever added to an answer. */
function photosOfVersions(sheet: Sheet, question: ExamQuestion) {
  const versions = store.all<{ files: string }>(
    'select files from exam_version where sheet = ? and question = ?',
    sheet.id,
    question.id,
  );
  return new Set(versions.flatMap(({ files }) => readStoredList(files)).map(({ id }) => id));
}
/** Adds the photos that an answer doesn't have yet, as far as there is room. */
const joinPhotos = (photos: Attachment[], added: Attachment[]) =>
  [...photos, ...added.filter(({ id }) => !photos.some(photo => photo.id === id))].slice(0, limits.files);
/**
 * Works out the photos of an answer when a phone sends its list of them. `isNewer` says whether that list is newer than
 * the stored one. Returns undefined if the list changes nothing.
 *
 * A phone that held the exam earlier may send photos late. The phone that holds the exam now doesn't know these photos
 * until it opens the paper again, so its lists lack them. Until then they are stored as `unseen` too, and are kept.
 */
function photosAfter(
  sheet: Sheet,
  question: ExamQuestion,
  stored: StoredAnswer | undefined,
  sent: string,
  isNewer: boolean,
) {
  const storedPhotos = readStoredList(stored?.files);
  // A teacher may have drawn on a photo before a list from a phone without a network arrives. The drawing then stays.
  const storedByOriginal = new Map(storedPhotos.map(photo => [originalOf(photo.id), photo]));
  const sentPhotos = readStoredList(sent).map(photo => storedByOriginal.get(photo.id) ?? photo);
  const unseen = readStoredList(stored?.unseen);
  // `sheet.turn` is that of the phone that sends the list.
  const { currentTurn } = store.one<{ currentTurn: number }>(
    'select turn currentTurn from exam_sheet where id = ?',
    sheet.id,
  )!;
  if (sheet.turn === currentTurn) return isNewer ? { files: joinPhotos(sentPhotos, unseen), unseen } : undefined;

  // The list comes from a phone that held the exam earlier. Photos that were never stored before arrive late.
  const knownIds = photosOfVersions(sheet, question);
  const latePhotos = sentPhotos.filter(({ id }) => !knownIds.has(id));
  if (!isNewer && !latePhotos.length) return undefined;
  const files = isNewer ? sentPhotos : joinPhotos(storedPhotos, latePhotos);
  return { files, unseen: joinPhotos(unseen, latePhotos) };
}
/** Saves the parts of an answer that are newer than the stored ones. */
export function keepAnswer(
  sheet: Sheet,
  question: ExamQuestion,
  { changed, ...sent }: SentAnswer,
  { given, arrived }: Times,
) {
  const stored = answerIn(sheet, question);
  const before = { answer: '', files: '', review: 0, ...stored };
  const timesBefore = { answer: stored?.time ?? 0, files: stored?.files_time ?? 0, review: stored?.review_time ?? 0 };
  const sentParts = changed ? changed.split(',') : answerParts;
  // Calls may arrive in another order than the answers were given, so the times decide. An empty part is saved only if
  // there was something in its place before.
  const isNewer = (part: keyof AnswerParts) => given >= timesBefore[part] && !!(sent[part] || timesBefore[part]);
  const savesText = sentParts.includes('answer') && isNewer('answer');
  const savesReview = sentParts.includes('review') && isNewer('review');
  const photos = sentParts.includes('files')
    ? photosAfter(sheet, question, stored, sent.files, isNewer('files'))
    : undefined;
  if (!savesText && !savesReview && !photos) return;

  const answer = savesText ? sent.answer : before.answer;
  const files = photos ? toStoredList(photos.files) : before.files;
  const time = savesText ? given : timesBefore.answer;
  // Photos that arrive late can be saved although there is a newer list of photos, whose time then stays.
  const filesTime = photos ? Math.max(given, timesBefore.files) : timesBefore.files;
  // Marking a question to look at it again doesn't change the answer itself.
  const hasNewAnswer = answer !== before.answer || files !== before.files;
  store.upsert(
    'exam_answer',
    { sheet: sheet.id, question: question.id },
    {
      answer,
      files,
      review: savesReview ? sent.review : before.review,
      time,
      files_time: filesTime,
      review_time: savesReview ? given : timesBefore.review,
      arrived: hasNewAnswer ? arrived : stored?.arrived,
      unseen: photos ? toStoredList(photos.unseen) : (stored?.unseen ?? ''),
    },
  );
  if (hasNewAnswer) keepVersion(sheet, question, { answer, files }, Math.max(time, filesTime));
  store.change('exam_sheet', sheet.id, { saved: Math.max(sheet.saved ?? 0, given) });
}
interface StoredAnswer extends AnswerParts {
  /** When the student gave the `answer`. */
  time: number | null;
  /** When the student last changed the `files`. */
  files_time: number | null;
  /** When the student last changed `review`. */
  review_time: number | null;
  /** When a late answer reached the server; null for answers in time. */
  arrived: number | null;
  /** 1 once a teacher has marked the answer, 0 while the student waits for a re-check, and null before. */
  checked: number | null;
  /** Photos that the phone which holds the exam doesn't know yet (`photosAfter`). */
  unseen: string;
}
const answerIn = ({ id }: Sheet, question: ExamQuestion) =>
  store.one<StoredAnswer>(
    `select answer, files, review, checked, time, files_time, review_time, arrived, unseen from exam_answer
     where sheet = ? and question = ?`,
    id,
    question.id,
  );
/**
 * Saves an answer. Returns an error code if it doesn't count any more, otherwise undefined. The device reports when the
 * answer was given (`givenAt`).
 */
export function saveAnswer(
  { device }: Caller,
  sheet: Sheet,
  question: ExamQuestion,
  entered: SentAnswer,
  givenAt: number,
) {
  const exam = examOf(sheet);
  const times = timesOfAnswer(toSitting(exam, sheet), device, givenAt);
  if (times === 'left') return learningCodes.otherDevice;
  if (times === 'over' || areAnswersKnown(exam)) return learningCodes.examOver;
  // An answer that was given in time but arrives after the end counts only as long as the results are not published and
  // no teacher has marked the question.
  const isClosed = exam.results === 1 || answerIn(sheet, question)?.checked != null;
  if (times.arrived && now() >= exam.ends && isClosed) return learningCodes.examOver;
  keepAnswer(sheet, question, entered, times);
  return undefined;
}

/* Marks and results */

/** The marks of an answer: those that a teacher gave, or else the question's marks if the right option was chosen. */
const scoreSql = `coalesce(a.marks, case when q.type = '${typeLetters.options}' then
  case when a.answer = cast(q.correct as text) then q.marks else 0 end end)`;
/**
 * Whether an answer is checked. Its `checked` is null until a teacher marks it. Until then only questions with options
 * count as checked, because they are marked automatically. While the student waits for a re-check, `checked` is 0.
 */
const isCheckedSql = `(a.checked = 1 or a.checked is null and q.type = '${typeLetters.options}')`;
const isAnsweredSql = "(coalesce(a.answer, '') <> '' or coalesce(a.files, '') <> '')";

export interface AnsweredQuestion extends ExamQuestion {
  answer: string | null;
  answer_files: string | null;
  review: number | null;
  /** When the student last changed the text or the photos. */
  time: number | null;
  score: number | null;
  checked: number;
  remark: string | null;
  /** 1 while the student waits for a teacher to check the answer again. */
  recheck: number | null;
  /** When a late answer reached the server; null for answers in time. */
  arrived: number | null;
}
/** A paper with one student's answers, in the order of the paper. */
export function answersOf(
  exam: Pick<Exam, 'id'>,
  sheet: Sheet | undefined,
): (ExamQuestion & Partial<AnsweredQuestion>)[] {
  const answers = new Map(
    store
      .all<AnsweredQuestion>(
        `select q.id, a.answer, a.files answer_files, a.review, ${scoreSql} score, ${isCheckedSql} checked,
           a.remark, a.recheck, a.arrived,
           (select max(time) from exam_version where sheet = a.sheet and question = q.id) time
         from exam_question q left join exam_answer a on a.question = q.id and a.sheet = ? where q.exam = ?`,
        sheet?.id,
        exam.id,
      )
      .map(row => [row.id, row]),
  );
  return questionsOf(exam).map(question => ({ ...answers.get(question.id), ...question }));
}
/**
 * Each student gets the questions in an order of their own within each section of the paper. Questions that share a text
 * stay together below it.
 */
export function shuffled<Question extends ExamQuestion>(questions: Question[], student: number) {
  const sortKey = ({ id, parent }: Question) => fingerprint(`${student} ${parent ?? id}`);
  const inOrder = (one: Question, other: Question) =>
    one.section - other.section || sortKey(one).localeCompare(sortKey(other));
  return [...questions].sort(inOrder);
}

export interface Result {
  questions: number;
  answered: number;
  checked: number;
  score: number;
  /** The marks that the whole paper can give. */
  total: number;
  /** The number of answers that arrived late. */
  late: number;
}
/** Texts that several questions share are stored as questions with 0 marks, and don't count here. */
export const resultOf = (exam: Pick<Exam, 'id'>, sheet: Sheet | undefined) =>
  store.one<Result>(
    `select count(*) questions, count(*) filter (where ${isAnsweredSql}) answered,
       count(*) filter (where ${isCheckedSql}) checked, count(*) filter (where a.arrived is not null) late,
       coalesce(sum(${scoreSql}), 0) score, coalesce(sum(q.marks), 0) total
     from exam_question q left join exam_answer a on a.question = q.id and a.sheet = ?
     where q.exam = ? and q.marks > 0`,
    sheet?.id,
    exam.id,
  )!;

/** An exam as a student sees it in the list, with the subject in which the student's class sits it. */
export function givenExam({ account }: Caller, exam: Exam): GivenExam {
  const part = partsOf(exam).find(({ id }) =>
    store.one('select 1 from exam_sitter where part = ? and account = ?', id, account),
  );
  const showsMarks = exam.results && !exam.marks_hidden;
  const result = exam.results ? resultOf(exam, sheetOf(exam, account)) : undefined;
  return {
    id: String(exam.id),
    title: exam.title,
    subjectId: String(part?.subject ?? ''),
    subject: part?.subjectName ?? '',
    startDay: dayOf(exam.starts),
    startTime: timeOf(exam.starts),
    endDay: dayOf(exam.ends),
    endTime: timeOf(exam.ends),
    instructions: exam.instructions,
    // Teachers write remarks about answers, not about a whole exam.
    remark: '',
    results: !!exam.results,
    rechecks: !!exam.rechecks,
    attempted: showsMarks ? String(result?.answered) : '',
    score: showsMarks ? String(result?.score) : '',
    marksHidden: !!exam.marks_hidden,
    kind: exam.practice ? 'practice' : 'exam',
    key: opaque('exam', exam.id),
  };
}

/**
 * The students of an exam, each listed once, in the order of their classes and names. A student's `place` is "7 - B",
 * and `section` is the id of this section, or "c12" for the class with the id 12, which has no sections. Students who
 * attend several batches of a course are listed in the batch with the id `section`, if it is given.
 */
export const sitters = ({ id }: Exam, section = '') =>
  store.all<{ id: number; name: string; admission: string | null; section: string; place: string }>(
    `select a.id, ${fullNameSql} name, d.admission_id admission,
       coalesce(cast(s.id as text), 'c' || c.id) section, c.name || coalesce(' - ' || s.name, '') place
     from exam_part part join exam_sitter sitter on sitter.part = part.id join account a on a.id = sitter.account
       join person p on p.id = a.person join class c on c.id = part.class left join details d on d.account = a.id
       left join section s on s.id = (select section from enrolment where account = a.id and class = c.id and ended = 0
         order by coalesce(cast(section as text), '') = ? desc, id desc limit 1)
     where part.exam = ? and part.id = (
       select min(other.id) from exam_part other join exam_sitter again on again.part = other.id
       where other.exam = part.exam and again.account = a.id)
     order by c.position, c.id, s.name, lower(${fullNameSql}), a.id`,
    section,
    id,
  );

/** Asks a teacher to check an answer again. Returns 0 if there is no such answer, or the student has asked already. */
export const askForRecheck = ({ id }: Sheet, question: string) =>
  store.run(
    'update exam_answer set recheck = 1, checked = 0 where sheet = ? and question = ? and recheck = 0',
    id,
    question,
  );
export const saveMarks = ({ id }: Sheet, question: ExamQuestion, marks: number, remark: string) =>
  store.upsert('exam_answer', { sheet: id, question: question.id }, { marks, remark, checked: 1, recheck: 0 });
export const versionsOf = (sheet: Sheet | undefined, question: string) =>
  store.all<{ answer: string; files: string; time: number }>(
    'select answer, files, time from exam_version where sheet = ? and question = ? order by id',
    sheet?.id,
    question,
  );

/* Photos that a teacher drew on */

/** Replaces a photo in an answer by another one. Returns false if the answer doesn't have that photo. */
export function replacePhoto(
  { id: sheet }: Sheet,
  question: number,
  before: string,
  after: { id: string; size: number },
) {
  const stored = store.one<{ files: string }>(
    'select files from exam_answer where sheet = ? and question = ?',
    sheet,
    question,
  );
  const files = readStoredList(stored?.files);
  if (!files.some(({ id }) => id === before)) return false;
  store.transaction(() => {
    store.addIfMissing('exam_photo', { file: after.id, original: originalOf(before) });
    const replaced = files.map(file => (file.id === before ? { ...file, ...after } : file));
    store.change('exam_answer', { sheet, question }, { files: toStoredList(replaced) });
  });
  return true;
}
/** The id of the photo as the student sent it, before a teacher drew on it. */
export const originalOf = (file: string) =>
  store.one<{ original: string }>('select original from exam_photo where file = ?', file)?.original ?? file;
