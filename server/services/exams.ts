/**
 * The service with which staff write and publish exams. It checks what they typed and whether they may publish. An exam
 * has a "part" for each class that sits it, which names the subject and the students. Where the method table says
 * `examDraft`, a call accepts only an unpublished exam that the caller wrote.
 */
import { escapeName } from '../../contract/attachments.ts';
import { learningCodes } from '../../contract/codes.ts';
import { isStem, limits } from '../../contract/paper.ts';
import { examService, toSections } from '../../contract/services/exams.ts';
import type { Caller } from '../domain/accounts.ts';
import { dayOf, momentOf, now, wireTime } from '../domain/clock.ts';
import { studyingClasses, subjectsOfClass } from '../domain/courses.ts';
import {
  addExam,
  addPart,
  allowRechecks,
  candidatesFor,
  changeExam,
  chooseStudents,
  countSitters,
  type Exam,
  examById,
  examRow,
  examsOfMonth,
  findPart,
  hideMarks,
  isOver,
  isPublished,
  makeDraft,
  mayPublish,
  mayWriteExams,
  partsOf,
  placesIn,
  publish,
  publishResults,
  removePart,
  sectionsOfClasses,
  tellSitters,
} from '../domain/exams.ts';
import { ownFiles } from '../domain/files.ts';
import { nameOfAccount } from '../domain/names.ts';
import {
  addQuestion,
  addSection,
  changeQuestion,
  changeSection,
  checkedQuestion,
  copyPaper,
  hasQuestions,
  hasQuestionsBelow,
  isAnswered,
  keepsOptionIndexes,
  questionRow,
  questionsOf,
  removeExam,
  removeQuestion,
  removeSection,
  sectionsOf,
  typeLetters,
} from '../domain/papers.ts';
import { registrationOf } from '../domain/people.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { reopenSeats } from '../domain/seats.ts';
import { signedKey } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';

/** Refuses an edit after which stored answers would name other options. */
const optionsAreFixed = refuse(
  'Students have this question already: its options keep their places. Wrong words can still be corrected.',
);
/** Refuses to delete a question that students may be answering, on phones that have sent nothing yet. */
const questionIsFixed = refuse(
  'Students have this question already: it stays until the exam is over. Wrong words can still be corrected.',
);
/** Refuses to delete a section that has questions, or a question that has sub questions or answers. */
const inUse = { errorCode: learningCodes.inUse };

interface TypedExam extends Record<'title' | 'startDay' | 'startTime' | 'endDay' | 'endTime' | 'instructions', string> {
  shuffle: boolean;
  kind: 'exam' | 'practice';
}
/** Turns the typed values into an exam's columns. Undefined if the exam would end before it begins. */
function readExam({ title, startDay, startTime, endDay, endTime, shuffle, instructions, kind }: TypedExam) {
  const starts = momentOf(startDay, startTime);
  const ends = momentOf(endDay, endTime);
  if (starts >= ends) return undefined;
  return { title, instructions, starts, ends, shuffle: Number(shuffle), practice: Number(kind === 'practice') };
}
/** Turns the typed values into a section's columns. Undefined if `total`, its number of questions, is no number. */
const readSection = ({ name, remark, total }: Record<'name' | 'remark' | 'total', string>) =>
  /^\d{0,5}$/.test(total) ? { name, remark, total: Number(total) } : undefined;

/**
 * Refuses to publish an exam that nobody could sit. One that was published before may be over: its author has corrected
 * the paper.
 */
function refuseIncomplete(exam: Exam) {
  if (!exam.locked && isOver(exam)) return refuse('It would be over already.');
  if (!questionsOf(exam).length) return refuse('It has no questions yet.');
  const hasStudents = partsOf(exam).some(part => countSitters(part) > 0);
  return hasStudents ? undefined : refuse('It has no students yet.');
}

/** Makes a change that only colleagues who may publish the exam can make, and only once it is published. */
function changePublished(caller: Caller, exam: Exam, change: () => void) {
  if (!mayPublish(caller, exam) || !isPublished(exam)) return notAllowed;
  change();
  return {};
}

serve(examService, {
  exams(caller, { published, month }) {
    const exams = examsOfMonth(caller, month, published ? 'published' : 'draft');
    return {
      mayWrite: mayWriteExams(caller),
      // Anybody may publish a practice, so the page only needs to know about real exams.
      mayPublish: mayPublish(caller, { practice: 0 }),
      time: wireTime(now()),
      exams: exams.map(exam => examRow(caller, exam)),
    };
  },
  addExam(caller, typed) {
    const fields = readExam(typed);
    if (!fields) return invalid;
    return mayWriteExams(caller) ? { key: signedKey('exam', addExam(caller, fields)) } : notAllowed;
  },
  changeExam(_, { exam, ...typed }) {
    const fields = readExam(typed);
    if (!fields) return invalid;
    changeExam(exam, fields);
    // After the new end, phones on which the exam is open get time once more to send the answers that they have kept.
    if (fields.ends !== exam.ends) reopenSeats(exam.id);
    return {};
  },
  copyExam(caller, { exam }) {
    if (!mayWriteExams(caller)) return notAllowed;
    const copy = addExam(caller, exam);
    hideMarks({ id: copy }, exam.marks_hidden === 1);
    copyPaper(exam, copy);
    return {};
  },
  deleteExam(_, { exam }) {
    // An exam that was ever published stays, even if it is a draft again.
    if (exam.locked) return notAllowed;
    removeExam(exam);
    return {};
  },
  publishExam(caller, { published, exam }) {
    if (!mayPublish(caller, exam)) return notAllowed;
    const refusal = published && refuseIncomplete(exam);
    if (refusal) return refusal;
    if (published) publish(exam);
    else makeDraft(exam);
    return {};
  },
  announceExam(caller, { publishes, text, exam }) {
    const isAllowed = publishes ? mayPublish(caller, exam) : isPublished(exam);
    if (!isAllowed) return notAllowed;
    const refusal = publishes && refuseIncomplete(exam);
    if (refusal) return refusal;
    if (publishes) publish(exam);
    tellSitters(exam, text);
    return {};
  },
  publishResults: (caller, { published, exam }) => changePublished(caller, exam, () => publishResults(exam, published)),
  allowRechecks: (caller, { allowed, exam }) => changePublished(caller, exam, () => allowRechecks(exam, allowed)),
  hideMarks(_, { hidden, exam }) {
    hideMarks(exam, hidden);
    return {};
  },
  about(_, { exam }) {
    const { author } = exam;
    const facts = {
      author: nameOfAccount(author),
      created: dayOf(exam.created),
      registration: registrationOf(author) ?? '',
    };
    return { exams: [facts] };
  },

  classes(caller, { exam }) {
    const sections = sectionsOfClasses(caller);
    const classes = studyingClasses(caller);
    return {
      classes: classes.map(({ id, name }) => ({
        id,
        name,
        sections: toSections(sections.get(id) ?? []),
        // Calls name a class by its plain id.
        key: id,
      })),
      parts: partsOf(exam).map(part => {
        const places = placesIn(exam, part.id);
        return {
          // After a new year has begun, there are two classes "7". The list of classes names last year's "7 (2026-27)".
          className: classes.find(({ id }) => id === part.class)?.name ?? part.className,
          class: part.class,
          subject: part.subject,
          subjectName: part.subjectName,
          sectionIds: places.map(({ id }) => id).join(','),
          sectionNames: places.map(({ name }) => escapeName(name ?? '')).join(','),
          students: countSitters(part),
          exam: signedKey('exam', exam.id),
        };
      }),
    };
  },
  subjects: (caller, { schoolClass }) => ({ subjects: subjectsOfClass(caller, schoolClass.id) }),
  addPart(caller, { exam, schoolClass, subject }) {
    if (!subjectsOfClass(caller, schoolClass.id).some(({ id }) => id === subject.id)) return invalid;
    addPart(caller, exam, schoolClass.id, subject.id);
    return {};
  },
  deletePart(_, { exam, subject, schoolClass }) {
    const part = findPart(exam, schoolClass.id, subject);
    if (!part) return invalid;
    removePart(part);
    return {};
  },
  students(caller, { exam, subject, schoolClass }) {
    const part = findPart(exam, schoolClass.id, subject);
    if (!part) return invalid;
    return {
      students: candidatesFor(caller, schoolClass.id, part.id).map(({ id, name, admission, section, chosen }) => ({
        id,
        name,
        admission: admission ?? '',
        section,
        chosen,
        key: signedKey('member', id),
      })),
    };
  },
  changePart(caller, { exam, subject, schoolClass, students }) {
    const part = findPart(exam, schoolClass.id, subject);
    if (!part) return invalid;
    const candidates = new Set(candidatesFor(caller, schoolClass.id, part.id).map(({ id }) => id));
    // A student may have left the class since the page was opened.
    const chosen = students.map(({ id }) => id).filter(id => candidates.has(id));
    if (!chosen.length) return invalid;
    chooseStudents(part.id, chosen, [...candidates]);
    return {};
  },

  questions: (_, { exam }) => ({ sections: sectionsOf(exam), questions: questionsOf(exam).map(questionRow) }),
  addSection(_, { exam, ...typed }) {
    const fields = readSection(typed);
    if (!fields) return invalid;
    const id = addSection(exam.id, fields);
    return { id, key: signedKey('exam section', id) };
  },
  changeSection(_, { section, ...typed }) {
    const fields = readSection(typed);
    if (!fields) return invalid;
    changeSection(section, fields);
    return {};
  },
  deleteSection(_, { section }) {
    if (hasQuestions(section)) return inUse;
    removeSection(section);
    return {};
  },
  addQuestion(caller, { exam, section, parent, files: list, type, ...typed }) {
    const fields = checkedQuestion({ ...typed, type: typeLetters[type] }, !!parent);
    const files = ownFiles(caller, list, limits.files);
    if (!fields || files === undefined || section.exam !== exam.id) return invalid;
    // A sub question belongs to a stem of the same section: a question of 0 marks, which only has a text to read.
    if (parent && (parent.marks > 0 || parent.section !== section.id)) return invalid;
    const id = addQuestion({ ...fields, files, exam: exam.id, section: section.id, parent: parent?.id ?? null });
    return { key: signedKey('exam question', id) };
  },
  changeQuestion(_, { section, question, ...typed }) {
    const fields = checkedQuestion({ ...typed, type: question.type }, question.parent !== null);
    if (!fields || section.exam !== question.exam) return invalid;
    if (question.parent !== null && section.id !== question.section) return invalid;
    // A question with sub questions is their stem, so it has to keep its 0 marks.
    if (!isStem(fields) && hasQuestionsBelow(question)) return inUse;
    const isStemAsBefore = isStem(fields) === isStem(question);
    const doAnswersStayTrue = isStemAsBefore && keepsOptionIndexes(question.options, fields.options);
    if (!doAnswersStayTrue && question.given) return optionsAreFixed;
    changeQuestion(question, section, fields);
    return {};
  },
  deleteQuestion(caller, { question }) {
    if (hasQuestionsBelow(question) || isAnswered(question)) return inUse;
    if (question.given && !isOver(examById(caller, question.exam)!)) return questionIsFixed;
    removeQuestion(question);
    return {};
  },
});
