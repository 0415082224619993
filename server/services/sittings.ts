/** The service of exams as students sit them and teachers check them. */
import { learningCodes } from '../../contract/codes.ts';
import { isDay } from '../../contract/dates.ts';
import { limits, readOptions } from '../../contract/paper.ts';
import { type SatQuestion, seenOf, sittingService } from '../../contract/services/exams.ts';
import { now, wireTime } from '../domain/clock.ts';
import { changeExam, type Exam, examsWhere, monthFrom } from '../domain/exams.ts';
import { fileOf, ownFiles } from '../domain/files.ts';
import { nameOfAccount } from '../domain/names.ts';
import { paperFields, questionsOf, readMarks, sectionsOf } from '../domain/papers.ts';
import { invalid, notAllowed, outdated, refuse } from '../domain/refusals.ts';
import {
  answersKey,
  answersOf,
  askForRecheck,
  examOf,
  freeDevice,
  givenExam,
  mark,
  originalOf,
  type Result,
  replacePhoto,
  resultOf,
  type Sheet,
  saveAnswer,
  sheetOf,
  shuffled,
  sit,
  sitters,
  sittingKey,
  versionsOf,
} from '../domain/sittings.ts';
import { serve } from '../remoting.ts';

const clock = () => wireTime(now());
const text = (value: string | number | null | undefined) => (value == null ? '' : String(value));
/** A question that can be answered, by its plain id. */
const questionIn = (exam: Pick<Exam, 'id'>, id: string) =>
  questionsOf(exam).find(question => question.id === Number(id) && question.marks > 0);
const isOver = ({ ends }: Exam) => now() >= ends;
const attemptOf = (sheet: Sheet | undefined, { answered, questions }: Result) => ({
  started: sheet ? wireTime(sheet.started) : null,
  attempted: `${answered}/${questions}`,
});

/** A paper with its answers. The right options and the marks are for those who may see the result. */
function paperFor(exam: Exam, sheet: Sheet | undefined, student: number | undefined, withResult: boolean) {
  const key = answersKey(sheet);
  const questions = answersOf(exam, sheet);
  return (exam.shuffle && student ? shuffled(questions, student) : questions).map((row): SatQuestion => {
    const isMarked = withResult && !exam.marks_hidden && row.marks > 0 && row.score != null;
    return {
      ...paperFields(row),
      row: text(sheet && `${sheet.id}-${row.id}`),
      answer: text(row.answer),
      answerFiles: text(row.answer_files),
      review: !!row.review,
      score: isMarked ? text(row.score) : '',
      marked: isMarked,
      recheck: !!row.recheck,
      remark: withResult ? text(row.remark) : '',
      correct: withResult ? String(row.correct) : '',
      key,
    };
  });
}

/** What can be written now, by its end, then what comes, by its start. */
function nextFirst(exams: readonly Exam[]) {
  const isOpen = ({ starts }: Exam) => starts <= now();
  const open = exams.filter(isOpen).sort((one, other) => one.ends - other.ends);
  return [...open, ...exams.filter(exam => !isOpen(exam))];
}

serve(sittingService, {
  givenExams(caller, { over, month }) {
    if (over && month !== '-1' && !isDay(month)) return invalid;
    const { from, until } = isDay(month) ? monthFrom(month) : { from: 0, until: Number.MAX_SAFE_INTEGER };
    const found = over
      ? examsWhere(caller, 'e.ends <= :now and e.starts >= :from and e.starts < :until', { now: now(), from, until })
      : nextFirst(examsWhere(caller, 'e.ends > :now', { now: now() }));
    return { exams: found.map(exam => givenExam(caller, exam)), time: clock() };
  },
  openPaper(caller, { exam, mode, device, model }) {
    const reply = { sections: sectionsOf(exam), time: clock(), name: caller.name };
    if (!caller.student) return { ...reply, questions: paperFor(exam, undefined, undefined, false) };
    if (mode === 'read') {
      if (!exam.results) return notAllowed;
      if (!exam.revealed) changeExam(exam, { revealed: 1 });
      return { ...reply, questions: paperFor(exam, sheetOf(exam, caller.account), caller.account, true) };
    }
    if (!device || device.length > 100) return invalid;
    const sheet = sit(caller, exam, { device, model: model.slice(0, 100) });
    if (typeof sheet === 'number') return { errorCode: sheet };
    return { ...reply, questions: paperFor(exam, sheet, caller.account, false) };
  },
  saveAnswer(caller, { answer, files: list, review, sheet, question: id, given, changed }) {
    const question = questionIn({ id: sheet.exam }, id);
    const files = ownFiles(caller, list, limits.files);
    if (!question || files === undefined || !/^\d*$/.test(given)) return invalid;
    const isGood =
      question.type === 'O'
        ? !files && /^\d*$/.test(answer) && Number(answer) < readOptions(question.options).length
        : answer.length <= limits.answer;
    if (!isGood) return invalid;
    const entered = { answer, files, review: Number(review), changed };
    const errorCode = saveAnswer(caller, sheet, question, entered, Number(given));
    return errorCode ? { errorCode } : { time: clock() };
  },
  askForRecheck(_, { sheet, question }) {
    const exam = examOf(sheet);
    if (!exam.results || !exam.rechecks) return notAllowed;
    return askForRecheck(sheet, question) ? {} : invalid;
  },

  sheets(_, { exam, section }) {
    return {
      students: sitters(exam, section)
        .filter(student => section === '-1' || student.section === section)
        .map(({ id, name, admission, place }) => {
          const sheet = sheetOf(exam, id);
          const result = resultOf(exam, sheet);
          const key = sittingKey(exam, id);
          return {
            student: String(id),
            admission: text(admission),
            name,
            checked: `${sheet ? result.checked : 0}/${result.questions}`,
            score: `${result.score}/${result.total}`,
            appeared: !!sheet,
            answered: result.answered,
            holds: !!sheet?.held,
            ...attemptOf(sheet, result),
            place,
            ended: sheet?.saved ? wireTime(sheet.saved) : null,
            late: result.late || null,
            key,
            studentKey: key,
          };
        }),
    };
  },
  sheet(_, { exam, student }) {
    if (!isOver(exam)) return { errorCode: learningCodes.checkedAfter };
    if (!sitters(exam).some(({ id }) => id === student.id)) return invalid;
    const sheet = sheetOf(exam, student.id);
    return {
      sections: sectionsOf(exam),
      // There is nothing to mark of those who did not appear.
      mayMark: !!sheet,
      answers: answersOf(exam, sheet).map(row => ({
        ...paperFields(row),
        answer: text(row.answer),
        answerFiles: text(row.answer_files),
        correct: String(row.correct),
        score: (sheet && row.score) ?? null,
        checked: !!(sheet && row.checked),
        recheck: !!row.recheck,
        remark: text(row.remark),
        answered: row.time ? wireTime(row.time) : null,
        late: row.arrived ? wireTime(row.arrived) : null,
        key: sittingKey(exam, student.id),
      })),
    };
  },
  saveMarks(_, { sheet: { exam, sheet }, question: id, marks: typed, remark }) {
    const question = questionIn(exam, id);
    const marks = readMarks(typed);
    if (!question || marks === undefined || marks > question.marks) return invalid;
    if (!isOver(exam)) return { errorCode: learningCodes.checkedAfter };
    if (!sheet) return notAllowed;
    mark(sheet, question, marks, remark);
    return {};
  },
  versions: (_, { sheet: { sheet }, question }) => ({
    versions: versionsOf(sheet, question).map(({ time, ...version }) => ({ ...version, time: wireTime(time) })),
  }),
  device: (_, { sheet: { student, sheet } }) => ({
    devices: sheet?.held ? [{ device: sheet.model, login: wireTime(sheet.login), name: nameOfAccount(student) }] : [],
  }),
  freeDevice(_, { sheet: { exam, sheet }, answers, seen }) {
    if (answers === 'reset' && isOver(exam)) return refuse('This exam is over: what was answered stays.');
    if (answers === 'reset' && seen && seen !== seenOf(attemptOf(sheet, resultOf(exam, sheet)))) return outdated;
    if (sheet) freeDevice(sheet, answers === 'keep');
    return {};
  },
  restorePhoto(_, { file, sheet: { sheet }, question }) {
    const original = fileOf(originalOf(file));
    if (!sheet || !original) return invalid;
    const { id, size } = original;
    if (!replacePhoto(sheet, Number(question), file, { id, size })) return invalid;
    return { file: id };
  },
});
