/**
 * The students of an exam, and how they open it. Each student has one sheet, which one device holds at a time.
 *
 * A "seat" is a phone on which a student answers an exam. `seats.ts` stores the seats, and decides which late answers
 * count.
 */
import { learningCodes } from '../../contract/codes.ts';
import type { GivenExam } from '../../contract/services/exams.ts';
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { dayOf, now, timeOf } from './clock.ts';
import { resultOf } from './exam-marks.ts';
import { type Exam, examById, partsOf } from './exams.ts';
import { owesTooMuch } from './fees.ts';
import { fullNameSql } from './names.ts';
import type { ExamQuestion } from './papers.ts';
import { isKnownTurn, leaveSeats, type Sitting, takeSeat } from './seats.ts';
import { fingerprint, idOfKey, signedKey } from './secrets.ts';

export interface Sheet {
  id: number;
  exam: number;
  account: number;
  /** The id that the device sends when it opens the exam. */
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
  signedKey('exam answers', sheet ? `${sheet.id}.${sheet.turn}` : '0');
/** Finds the sheet for an `answersKey`, with the turn of the device that has this key. */
export function answersByKey({ account }: Caller, key: string) {
  const [id, turn] = (idOfKey('exam answers', key) ?? '').split('.');
  const sheet = store.one<Sheet & { reset: number }>('select * from exam_sheet where id = ?', id);
  if (sheet?.account !== account) return undefined;
  const turnOfDevice = Number(turn);
  // The answers of an earlier turn count only if it is known until when the device held the exam.
  const countsTurn = turnOfDevice === sheet.turn || isKnownTurn(sheet.id, turnOfDevice);
  return sheet.reset || !countsTurn ? { errorCode: learningCodes.otherDevice } : { ...sheet, turn: turnOfDevice };
}
/** Finds a student's part in an exam, for staff. `sheet` is undefined if the student has not opened the exam. */
export function sittingByKey(caller: Caller, key: string) {
  const [id, student] = (idOfKey('exam sheet', key) ?? '').split('.').map(Number);
  const exam = caller.student ? undefined : examById(caller, id);
  return exam && { exam, student: student!, sheet: sheetOf(exam, student!) };
}
export const sittingKey = (exam: Pick<Exam, 'id'>, student: number) => signedKey('exam sheet', `${exam.id}.${student}`);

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
 * Whether an exam takes no more answers because students may have seen the right ones. A practice still takes them.
 */
export const areAnswersKnown = ({ results, revealed, practice }: Exam) =>
  (results === 1 || revealed === 1) && practice === 0;

/**
 * Opens an exam on a student's device. Returns the student's sheet, or the error code that says why it can't be opened.
 */
export function sit(
  { account, sessionHash }: Caller,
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
  takeSeat(toSitting(exam, heldSheet), sessionHash);
  // `unseen` lists the photos that an earlier device has sent late. The device now gets them with the paper.
  store.run("update exam_answer set unseen = '' where sheet = ? and unseen <> ''", heldSheet.id);
  return { sheet: heldSheet };
}
/** Lets the student open the exam on another device: with the answers so far, or from the beginning. */
export const freeDevice = ({ id }: Sheet, keepsAnswers: boolean) =>
  store.change('exam_sheet', id, keepsAnswers ? { held: 0 } : { reset: 1 });
/** The sheet in the form that `seats.ts` needs to decide whether late answers count. */
export const toSitting = ({ ends }: Exam, { id, turn, started }: Sheet): Sitting => ({
  kind: 'exam_sheet',
  id,
  turn,
  started,
  ends,
});

/**
 * Each student gets the questions in an order of their own within each section of the paper. A stem and its questions
 * stay together: they have the same sort key, and sorting leaves equal keys in the order of the paper.
 */
export function shuffled<Question extends ExamQuestion>(questions: Question[], student: number) {
  const sortKey = ({ id, parent }: Question) => fingerprint(`${student} ${parent ?? id}`);
  // With "en", all servers sort alike, whatever the language of the computer is.
  const inOrder = (one: Question, other: Question) =>
    one.section - other.section || sortKey(one).localeCompare(sortKey(other), 'en');
  return [...questions].sort(inOrder);
}

/** An exam as a student sees it in the list, with the subject in which the student's class sits it. */
export function givenExam({ account }: Caller, exam: Exam): GivenExam {
  const part = partsOf(exam).find(({ id }) =>
    store.one('select 1 from exam_sitter where part = ? and account = ?', id, account),
  );
  const showsMarks = exam.results && !exam.marks_hidden;
  const result = showsMarks ? resultOf(exam, sheetOf(exam, account)) : undefined;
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
    attempted: result ? String(result.answered) : '',
    score: result ? String(result.score) : '',
    marksHidden: !!exam.marks_hidden,
    kind: exam.practice ? 'practice' : 'exam',
    key: signedKey('exam', exam.id),
  };
}

/**
 * The students of an exam, each listed once, in the order of their classes and names. A student's `place` is "7 - B",
 * and `section` is the id of this section, or "c12" for the class with the id 12, which has no sections. Students of
 * several batches are listed in one of them: in the batch `section`, if it is given and they attend it.
 */
export const sitters = ({ id }: Exam, section = '') =>
  store.all<{ id: number; name: string; admission: string | null; section: string; place: string }>(
    `with possible_place as (
       select sitter.account, part.class, e.section, coalesce(cast(e.section as text), 'c' || part.class) id,
         part.id part, e.id enrolment
       from exam_part part join exam_sitter sitter on sitter.part = part.id
         left join enrolment e on e.account = sitter.account and e.class = part.class and e.ended = 0
       where part.exam = :exam),
     numbered_place as (
       select *, row_number() over (partition by account order by id = :section desc, part, enrolment desc) number
       from possible_place)
     select a.id, ${fullNameSql} name, d.admission_id admission, place.id section,
       c.name || coalesce(' - ' || s.name, '') place
     from numbered_place place join account a on a.id = place.account join person p on p.id = a.person
       join class c on c.id = place.class left join section s on s.id = place.section
       left join details d on d.account = a.id
     where place.number = 1
     order by c.position, c.id, s.name, lower(${fullNameSql}), a.id`,
    { exam: id, section },
  );
/**
 * The students of an exam who attend this section or batch. A student of two batches is in the list of each.
 */
export const sittersIn = (exam: Exam, section: string) =>
  sitters(exam, section).filter(student => student.section === section);
