/**
 * The answers of students in exams. Answers that were given in time count even if they arrive later, and their earlier
 * versions are kept. Teachers can draw on the photos of an answer.
 */
import { type Attachment, readStoredList, toStoredList } from '../../contract/attachments.ts';
import { learningCodes } from '../../contract/codes.ts';
import { limits } from '../../contract/paper.ts';
import { answerParts } from '../../contract/services/exams.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { minute, now } from './clock.ts';
import { type ExamQuestion, hasOptions } from './papers.ts';
import { type Times, timesOfAnswer } from './seats.ts';
import { areAnswersKnown, examOf, type Sheet, toSitting } from './sittings.ts';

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
interface StoredAnswer extends AnswerParts {
  /** When the student gave the `answer`, or 0. */
  time: number;
  /** When the student last changed the `files`, or 0. */
  files_time: number;
  /** When the student last changed `review`, or 0. */
  review_time: number;
  /** When a late answer reached the server; null for answers in time. */
  arrived: number | null;
  /** 1 once a teacher has marked the answer, 0 while it has to be marked again, and null before. */
  checked: number | null;
  /** Photos that the phone which holds the exam doesn't know yet (`photosAfter`). */
  unseen: string;
}
const answerIn = ({ id }: Sheet, question: ExamQuestion) =>
  store.one<StoredAnswer>(
    `select answer, files, review, checked, coalesce(time, 0) time, coalesce(files_time, 0) files_time,
       coalesce(review_time, 0) review_time, arrived, unseen
     from exam_answer where sheet = ? and question = ?`,
    id,
    question.id,
  );
const notAnswered: StoredAnswer = {
  answer: '',
  files: '',
  review: 0,
  time: 0,
  files_time: 0,
  review_time: 0,
  arrived: null,
  checked: null,
  unseen: '',
};

/** A text that changes again within this time replaces its newest version instead of adding one. */
const longestPause = minute;
/** Keeps what the student has answered as a version of its own, which teachers can read later. */
function keepVersion(
  { id: sheet }: Sheet,
  question: ExamQuestion,
  { answer, files }: Omit<AnswerParts, 'review'>,
  time: number,
) {
  const newest = store.one<{ id: number; files: string; time: number }>(
    'select id, files, time from exam_version where sheet = ? and question = ? order by id desc limit 1',
    sheet,
    question.id,
  );
  // Every chosen option and every list of photos is kept, however soon the student changes it.
  const hasOnlyNewText = !hasOptions(question) && newest?.files === files;
  if (newest && hasOnlyNewText && time < newest.time + longestPause)
    store.change('exam_version', newest.id, { answer, time });
  else store.addWithoutId('exam_version', { sheet, question: question.id, answer, files, time });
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
 * A phone that held the exam earlier may send photos late. The phone that holds the exam now doesn't know these until it
 * opens the paper again, so until then they are also stored as `unseen`. For example, the answer has photo B from the
 * phone that holds the exam, and the earlier phone now sends photo A. The answer then has B and A, and A is unseen. When
 * the phone that holds the exam adds C, it sends only B and C, and the answer gets B, C and A.
 */
function photosAfter(sheet: Sheet, question: ExamQuestion, stored: StoredAnswer, sent: string, isNewer: boolean) {
  const storedPhotos = readStoredList(stored.files);
  // A teacher may have drawn on a photo before a list from a phone without a network arrives. The drawing then stays.
  const storedByOriginal = new Map(storedPhotos.map(photo => [originalOf(photo.id), photo]));
  const sentPhotos = readStoredList(sent).map(photo => storedByOriginal.get(photo.id) ?? photo);
  const unseen = readStoredList(stored.unseen);
  // Each phone that takes the exam over gets the next turn. `sheet.turn` is that of the phone that sends the list.
  const { currentTurn } = store.one<{ currentTurn: number }>(
    'select turn currentTurn from exam_sheet where id = ?',
    sheet.id,
  )!;
  const holdsExam = sheet.turn === currentTurn;
  if (holdsExam) return isNewer ? { files: joinPhotos(sentPhotos, unseen), unseen } : undefined;

  // Photos that no version of the answer ever had arrive late. Others that the stored list lacks were removed on purpose.
  const knownIds = photosOfVersions(sheet, question);
  const latePhotos = sentPhotos.filter(photo => !knownIds.has(photo.id) && !storedPhotos.includes(photo));
  if (!latePhotos.length) return undefined;
  // An earlier phone's list only adds photos. It may lack some because they are from another phone, or because the
  // student has removed them there. These are on view again on the phone that holds the exam, and what it shows counts.
  return { files: joinPhotos(storedPhotos, latePhotos), unseen: joinPhotos(unseen, latePhotos) };
}
/** Saves the parts of an answer that are newer than the stored ones. */
export function keepAnswer(
  sheet: Sheet,
  question: ExamQuestion,
  { changed, ...sent }: SentAnswer,
  { given, arrived }: Times,
) {
  const stored = answerIn(sheet, question) ?? notAnswered;
  const sentParts = changed ? changed.split(',') : answerParts;
  /** `storedTime` is 0 if the student has not answered this part before. */
  const isNewer = (part: keyof AnswerParts, storedTime: number) => {
    const isStillEmpty = !sent[part] && storedTime === 0;
    // Calls may arrive in another order than the answers were given, so the times decide.
    return !isStillEmpty && given >= storedTime;
  };

  const changes: Partial<StoredAnswer> = {};
  if (sentParts.includes('answer') && isNewer('answer', stored.time)) {
    changes.answer = sent.answer;
    changes.time = given;
  }
  if (sentParts.includes('review') && isNewer('review', stored.review_time)) {
    changes.review = sent.review;
    changes.review_time = given;
  }
  const photos =
    sentParts.includes('files') &&
    photosAfter(sheet, question, stored, sent.files, isNewer('files', stored.files_time));
  if (photos) {
    changes.files = toStoredList(photos.files);
    changes.unseen = toStoredList(photos.unseen);
    // Photos that arrive late can be saved although there is a newer list of photos, whose time then stays.
    changes.files_time = Math.max(given, stored.files_time);
  }
  if (!Object.keys(changes).length) return;

  const { answer, files, time, files_time: filesTime } = { ...stored, ...changes };
  // Marking a question to look at it again doesn't change the answer itself.
  const hasNewAnswer = answer !== stored.answer || files !== stored.files;
  if (hasNewAnswer) changes.arrived = arrived;
  // A teacher who begins soon after the end may have marked the question while photos were still on their way. It then
  // has to be marked again.
  if (hasNewAnswer && stored.checked === 1) changes.checked = 0;
  store.upsert('exam_answer', { sheet: sheet.id, question: question.id }, changes);
  if (hasNewAnswer) keepVersion(sheet, question, { answer, files }, Math.max(time, filesTime));
  store.change('exam_sheet', sheet.id, { saved: Math.max(sheet.saved ?? 0, given) });
}
/**
 * Saves an answer. Returns an error code if it doesn't count any more, otherwise undefined. The device reports when the
 * answer was given (`givenAt`).
 */
export function saveAnswer(
  { sessionHash }: Caller,
  sheet: Sheet,
  question: ExamQuestion,
  entered: SentAnswer,
  givenAt: number,
) {
  const exam = examOf(sheet);
  const times = timesOfAnswer(toSitting(exam, sheet), sessionHash, givenAt);
  if (times === 'takenOver') return learningCodes.otherDevice;
  if (times === 'over' || areAnswersKnown(exam)) return learningCodes.examOver;
  // An answer that was given in time but arrives after the end counts only as long as the results are not published.
  // Answers can also be late before the end, if another phone took the exam over.
  const arrivesAfterEnd = times.arrived !== null && now() >= exam.ends;
  if (arrivesAfterEnd && exam.results === 1) return learningCodes.examOver;
  keepAnswer(sheet, question, entered, times);
  return undefined;
}
export const versionsOf = (sheet: Sheet | undefined, question: number) =>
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
