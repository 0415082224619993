/** The service with which students take exams and teachers check the answers. */
import { learningCodes } from '../../contract/codes.ts';
import { isDay } from '../../contract/dates.ts';
import { isStem, limits, readOptions } from '../../contract/paper.ts';
import {
  allMonths,
  allSections,
  arrivalText,
  marksText,
  progressText,
  type SittingQuestion,
  sittingService,
} from '../../contract/services/exams.ts';
import type { Caller } from '../domain/accounts.ts';
import { monthSpan, now, wireTime } from '../domain/clock.ts';
import { originalOf, replacePhoto, saveAnswer, versionsOf } from '../domain/exam-answers.ts';
import { askForRecheck, questionsWithAnswers, type Result, resultOf, saveMarks } from '../domain/exam-marks.ts';
import { type Exam, examById, examsWhere, isInMonthSql, isOver, isPublished, noteRevealed } from '../domain/exams.ts';
import { fileOf, ownFiles } from '../domain/files.ts';
import { nameOfAccount } from '../domain/names.ts';
import {
  type ExamQuestion,
  hasOptions,
  noteGiven,
  paperFields,
  questionsOf,
  readMarks,
  sectionsOf,
  versionOf,
} from '../domain/papers.ts';
import { invalid, notAllowed, outdated, refuse } from '../domain/refusals.ts';
import {
  answersKey,
  examOf,
  freeDevice,
  givenExam,
  type Sheet,
  sheetOf,
  shuffled,
  sit,
  sitters,
  sittersIn,
  sittingKey,
} from '../domain/sittings.ts';
import { serve } from '../remoting.ts';

const wireNow = () => wireTime(now());
const lateTime = ({ arrived }: { arrived?: number | null }) => (arrived ? wireTime(arrived) : null);
const textOf = (value: string | number | null | undefined) => (value == null ? '' : String(value));
/** Finds a question that can be answered. A stem can't: it is only a text, which the questions below it share. */
const findQuestion = (questions: readonly ExamQuestion[], id: string) =>
  questions.find(question => question.id === Number(id) && !isStem(question));
/** Whether an answer is the number of one of the question's options, or empty. */
const isOptionNumber = ({ options }: ExamQuestion, answer: string) =>
  /^\d*$/.test(answer) && Number(answer) < readOptions(options).length;
/** Whether a question can have this answer: the number of an option, or else a text and photos. */
function fitsQuestion(question: ExamQuestion, answer: string, files: string) {
  if (hasOptions(question)) return !files && isOptionNumber(question, answer);
  return answer.length <= limits.answer;
}
const attemptOf = (sheet: Sheet | undefined, { answered, questions }: Result) => ({
  started: sheet ? wireTime(sheet.started) : null,
  attempted: `${answered}/${questions}`,
});

interface PaperOptions {
  /** The account of the student who opens the paper. Undefined for staff, who see it without answers. */
  student?: number;
  sheet?: Sheet | undefined;
  /** Whether the paper shows the right options, the marks and the teacher's remarks. */
  withResult?: boolean;
}
function paperFor(exam: Exam, { student, sheet, withResult = false }: PaperOptions = {}) {
  const sheetKey = answersKey(sheet);
  const questions = questionsWithAnswers(exam, sheet);
  const inOrder = exam.shuffle && student ? shuffled(questions, student) : questions;
  return inOrder.map((row): SittingQuestion => {
    const showsMarks = withResult && !exam.marks_hidden;
    const isMarked = showsMarks && !isStem(row) && row.score != null;
    return {
      ...paperFields(row),
      // Only separately installed pages read these two ids.
      row: textOf(sheet && `${sheet.id}-${row.id}`),
      answer: textOf(row.answer),
      answerFiles: textOf(row.answer_files),
      review: !!row.review,
      score: isMarked ? textOf(row.score) : '',
      marked: isMarked,
      recheck: !!row.recheck,
      remark: withResult ? textOf(row.remark) : '',
      correct: withResult ? String(row.correct) : '',
      // Questions are named by their ids. Each one carries the key of the sheet, with which the page saves the answer.
      key: sheetKey,
    };
  });
}

/**
 * Whether a student who has begun an exam may get its newest paper. While the author changes it, students go on with the
 * one that they have. They may not read new questions of an exam that was moved to a later time, or that they no longer
 * sit.
 */
const mayGetChanges = (caller: Caller, { id, starts }: Exam) => now() >= starts && !!examById(caller, id);
/** The paper for a student who answers it. From now on the student's phone has all questions that it has today. */
function paperToAnswer(exam: Exam, { account }: Caller, sheet: Sheet) {
  noteGiven(exam);
  return {
    questions: paperFor(exam, { student: account, sheet }),
    version: versionOf(exam, questionsOf(exam)),
    ends: wireTime(exam.ends),
  };
}

/** Exams that have begun come first, by the time of their end. Later exams follow by the time of their start. */
function inOrderOfUrgency(examsByStart: readonly Exam[]) {
  const hasBegun = ({ starts }: Exam) => starts <= now();
  const running = examsByStart.filter(hasBegun).sort((one, other) => one.ends - other.ends);
  const upcoming = examsByStart.filter(exam => !hasBegun(exam));
  return [...running, ...upcoming];
}
/** `month` is any day of the month, "2027-04-01", or `allMonths`. */
function pastExams(caller: Caller, month: string) {
  if (month === allMonths) return examsWhere(caller, 'e.ends <= :now', { now: now() });
  return examsWhere(caller, `e.ends <= :now and ${isInMonthSql}`, { now: now(), ...monthSpan(month) });
}

/** A student's row in the list from which a teacher opens the answers. */
function checkingRow(exam: Exam, { id, name, admission, place }: ReturnType<typeof sitters>[number]) {
  const sheet = sheetOf(exam, id);
  const result = resultOf(exam, sheet);
  const key = sittingKey(exam, id);
  return {
    student: id,
    admission: textOf(admission),
    name,
    // Without a sheet, `result` counts the questions with options as checked.
    checked: `${sheet ? result.checked : 0}/${result.questions}`,
    score: `${result.score}/${result.total}`,
    appeared: !!sheet,
    answered: result.answered,
    hasDevice: !!sheet?.held,
    ...attemptOf(sheet, result),
    place,
    ended: sheet?.saved ? wireTime(sheet.saved) : null,
    late: result.late || null,
    // The key is sent in two columns. This app reads only the first one.
    key,
    studentKey: key,
  };
}

serve(sittingService, {
  givenExams(caller, { over, month }) {
    if (over && month !== allMonths && !isDay(month)) return invalid;
    const exams = over
      ? pastExams(caller, month)
      : inOrderOfUrgency(examsWhere(caller, 'e.ends > :now', { now: now() }));
    return { exams: exams.map(exam => givenExam(caller, exam)), time: wireNow() };
  },
  openPaper(caller, { exam, mode, device, model }) {
    const reply = { sections: sectionsOf(exam), time: wireNow(), name: caller.name };
    if (!caller.student) return { ...reply, questions: paperFor(exam) };
    if (mode === 'read') {
      if (!exam.results) return notAllowed;
      // An exam takes no more answers once a student has read the right ones, and could tell them to others.
      if (!exam.revealed) noteRevealed(exam);
      const sheet = sheetOf(exam, caller.account);
      return { ...reply, questions: paperFor(exam, { student: caller.account, sheet, withResult: true }) };
    }
    if (!device || device.length > 100) return invalid;
    const { sheet, errorCode } = sit(caller, exam, { device, model: model.slice(0, 100) });
    if (!sheet) return { errorCode };
    return { ...reply, ...paperToAnswer(exam, caller, sheet) };
  },
  changedPaper(caller, { sheet }) {
    const exam = examOf(sheet);
    if (isPublished(exam) && isOver(exam)) return { errorCode: learningCodes.examOver };
    if (isPublished(exam) && now() < exam.starts) return { errorCode: learningCodes.examNotYet };
    if (!mayGetChanges(caller, exam)) return notAllowed;
    return { sections: sectionsOf(exam), time: wireNow(), name: caller.name, ...paperToAnswer(exam, caller, sheet) };
  },
  saveAnswer(caller, { sheet, answer, review, givenAt, changed, ...sent }) {
    const exam = examOf(sheet);
    const questions = questionsOf(exam);
    const question = findQuestion(questions, sent.question);
    const files = ownFiles(caller, sent.files, limits.files);
    if (!question || files === undefined || !/^\d*$/.test(givenAt)) return invalid;
    if (!fitsQuestion(question, answer, files)) return invalid;
    const entered = { answer, files, review: Number(review), changed };
    // `givenAt` is empty when the page names no time. It then becomes 0.
    const errorCode = saveAnswer(caller, sheet, question, entered, Number(givenAt));
    if (errorCode) return { errorCode };
    return { time: wireNow(), version: mayGetChanges(caller, exam) ? versionOf(exam, questions) : undefined };
  },
  askForRecheck(_, { sheet, question }) {
    const exam = examOf(sheet);
    if (!exam.results || !exam.rechecks) return notAllowed;
    return askForRecheck(sheet, question) ? {} : invalid;
  },

  sheets(_, { exam, section }) {
    const students = section === allSections ? sitters(exam) : sittersIn(exam, section);
    return { students: students.map(student => checkingRow(exam, student)) };
  },
  sheet(_, { exam, student }) {
    if (!isOver(exam)) return { errorCode: learningCodes.checkedAfter };
    if (!sitters(exam).some(({ id }) => id === student.id)) return invalid;
    const sheet = sheetOf(exam, student.id);
    return {
      sections: sectionsOf(exam),
      // Students who did not appear have no sheet that could be marked.
      mayMark: !!sheet,
      answers: questionsWithAnswers(exam, sheet).map(row => ({
        ...paperFields(row),
        answer: textOf(row.answer),
        answerFiles: textOf(row.answer_files),
        correct: String(row.correct),
        score: row.score ?? null,
        checked: !!row.checked,
        recheck: !!row.recheck,
        remark: textOf(row.remark),
        answered: row.time ? wireTime(row.time) : null,
        late: lateTime(row),
        // The teacher's marks are saved with this key.
        sitting: sittingKey(exam, student.id),
      })),
    };
  },
  saveMarks(_, { sitting: { exam, sheet }, question: id, marks: typed, remark, seenMarks, seenArrival }) {
    const question = findQuestion(questionsOf(exam), id);
    const marks = readMarks(typed);
    if (!question || marks === undefined || marks > question.marks) return invalid;
    if (!isOver(exam)) return { errorCode: learningCodes.checkedAfter };
    if (!sheet) return notAllowed;
    const stored = questionsWithAnswers(exam, sheet).find(one => one.id === question.id)!;
    const storedMarks = marksText({ score: stored.score ?? null, remark: textOf(stored.remark) });
    const newMarks = marksText({ score: marks, remark });
    // A colleague has marked the answer since the teacher opened it. The teacher has to see that before replacing it.
    const isFromColleague = storedMarks !== seenMarks && storedMarks !== newMarks;
    if (seenMarks && isFromColleague) return outdated;
    // A photo that arrives while the teacher marks must not count as marked.
    if (seenArrival && seenArrival !== arrivalText({ late: lateTime(stored) })) return outdated;
    saveMarks(sheet, question, marks, remark);
    return {};
  },
  versions: (_, { sitting: { sheet }, question }) => ({
    versions: versionsOf(sheet, Number(question)).map(({ time, ...version }) => ({ ...version, time: wireTime(time) })),
  }),
  device: (_, { sitting: { student, sheet } }) => ({
    devices: sheet?.held
      ? [{ model: sheet.model, opened: wireTime(sheet.login), studentName: nameOfAccount(student) }]
      : [],
  }),
  freeDevice(_, { sitting: { exam, sheet }, answers, seenProgress }) {
    const keepsAnswers = answers !== 'reset';
    if (!keepsAnswers && isOver(exam)) return refuse('This exam is over: what was answered stays.');
    // The student may have answered more since the teacher's list was loaded. The teacher has to see that before a
    // reset.
    if (!keepsAnswers && seenProgress && seenProgress !== progressText(attemptOf(sheet, resultOf(exam, sheet))))
      return outdated;
    if (sheet) freeDevice(sheet, keepsAnswers);
    return {};
  },
  /** Replaces a photo on which a teacher has drawn with the one that the student sent. */
  restorePhoto(_, { file, sitting: { sheet }, question }) {
    const original = fileOf(originalOf(file));
    if (!sheet || !original) return invalid;
    const { id, size } = original;
    if (!replacePhoto(sheet, Number(question), file, { id, size })) return invalid;
    return { file: id };
  },
});
