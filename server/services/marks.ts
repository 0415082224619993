/**
 * The services with which teachers type the marks of a class, and students read their results. In the calls, `group` is
 * the chat group of the class.
 */
import {
  markService,
  memberResultService,
  noMark,
  resultService,
  toExamText,
  toSubjectTexts,
} from '../../contract/services/marks.ts';
import type { Caller } from '../domain/accounts.ts';
import { placeIdOf } from '../domain/chat.ts';
import { studentsOf, teaches } from '../domain/chat-members.ts';
import {
  activeExam,
  bestSums,
  gradesOf,
  gradesWithShownParts,
  markedSubjects,
  markId,
  marksIn,
  marksOfPupil,
  ownMaximum,
  publishedExams,
  refuseWrongMarks,
  saveMarks,
} from '../domain/marks.ts';
import { tellApart } from '../domain/namesakes.ts';
import { ownPupils, type Pupil, pupilWithResults } from '../domain/pupils.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

/** Refuses marks for an exam that is not active any more. A page that was opened earlier may still send them. */
const refusedAsInactive = refuse('No Active Exam exists');
/**
 * Joins the three lists of a call into a record for each student. The page sends `noMark` where nothing was typed. An
 * empty text becomes NaN, which is refused, because as a number it would be 0 marks.
 */
const enteredMarks = (students: readonly number[], marks: readonly string[], absent: readonly boolean[]) =>
  students.map((student, index) => ({
    student,
    marks: Number(marks[index] || Number.NaN),
    absent: !!absent[index],
  }));

serve(markService, {
  markedSubjects(caller, { group }) {
    const exam = activeExam(group);
    return {
      exam: exam ? toExamText(exam) : null,
      subjects: markedSubjects(group).map(({ id, name, graded }) => ({
        id: String(id),
        name,
        graded: !!graded,
      })),
      students: tellApart(studentsOf(group)).map(({ id, name }) => ({ id, name, place: placeIdOf(group) })),
      grades: gradesOf(caller).map(({ name, point }) => ({ grade: name, point })),
    };
  },

  marks(_, { subject, group, exam }) {
    if (exam.class !== group.class || subject.class !== group.class) return notAllowed;
    const maximum = ownMaximum(exam, subject);
    return {
      // A list with one row, or with none if the exam's maximum applies.
      maxima: maximum === undefined ? [] : [{ maximum }],
      marks: marksIn(exam, subject, studentsOf(group)).map(({ account, marks, absent }) => ({
        record: markId(exam, subject, account),
        id: account,
        marks: marks ?? noMark,
        absent,
      })),
    };
  },

  addMarks(caller, { group, exam, subject, ids, marks, absent }) {
    if (exam.class !== group.class || subject.class !== group.class) return notAllowed;
    if (!exam.active) return refusedAsInactive;
    const students = new Set(studentsOf(group).map(({ id }) => id));
    // A student may have left the class since the page was opened.
    const rows = enteredMarks(ids.map(Number), marks, absent).filter(({ student }) => students.has(student));
    if (!rows.length) return invalid;
    const refusal = refuseWrongMarks(caller, exam, subject, rows);
    if (refusal) return refusal;
    saveMarks(exam, subject, rows);
    return {};
  },

  changeMarks(caller, { records, marks, absent }) {
    const [firstMark] = records;
    if (!firstMark) return invalid;
    const { exam, subject } = firstMark;
    const areOfSameSubject = records.every(other => other.exam.id === exam.id && other.subject.id === subject.id);
    if (!areOfSameSubject) return invalid;
    if (!exam.active) return refusedAsInactive;
    const students = records.map(({ student }) => student);
    // A student may have left the class since the page was opened.
    const rows = enteredMarks(students, marks, absent).filter(({ student }) => teaches(caller, student, exam.class));
    if (!rows.length) return notAllowed;
    const refusal = refuseWrongMarks(caller, exam, subject, rows);
    if (refusal) return refusal;
    saveMarks(exam, subject, rows);
    return {};
  },
});

const markText = (marks: number | null) => String(marks ?? noMark);
/**
 * The results of one student. `pupils` has a record for each course that the student attends, or in a school one for
 * the class.
 */
function resultsOf(caller: Caller, pupils: readonly Pupil[]) {
  const exams = pupils.flatMap(pupil =>
    publishedExams(pupil).map(exam => ({ exam, pupil, subjects: marksOfPupil(exam, pupil) })),
  );
  // A student who attends several courses finds all their exams in one list, the newest first.
  const examsWithMarks = exams
    .filter(({ subjects }) => subjects.length)
    .sort((one, other) => other.exam.id - one.exam.id);
  return {
    exams: examsWithMarks.map(({ exam, subjects }) => ({
      ...toSubjectTexts(
        subjects.map(({ id, name, graded, marks, absent }) => ({
          id: String(id),
          name,
          mark: markText(marks),
          graded: !!graded,
          absent: !!absent,
        })),
      ),
      theory: exam.theory,
      practical: exam.practical,
      // The courses of a coaching institute have exams of the same names.
      name: pupils.length > 1 ? `${exam.name} - ${exam.className}` : exam.name,
      id: exam.id,
    })),
    maxima: examsWithMarks.flatMap(({ exam, subjects }) =>
      subjects.map(({ id, maximum }) => ({ exam: exam.id, subject: id, maximum: maximum ?? noMark })),
    ),
    highest: examsWithMarks.flatMap(({ exam, subjects }) =>
      subjects.map(({ id, highest }) => ({ subject: id, highest: markText(highest), exam: exam.id })),
    ),
    totals: examsWithMarks.map(({ exam, pupil }) => {
      const { marks, points } = bestSums(exam, pupil);
      return { marks: marks ?? 0, points: points ?? 0, exam: exam.id };
    }),
    grades: gradesWithShownParts(caller).map(({ name, lowest, highest, point, remark, shownParts }) => ({
      grade: name,
      from: lowest,
      to: highest,
      point,
      remark,
      shownParts,
    })),
  };
}

/** Whether there are results of this pupil. Until the new class has some, promoted students see those of last year. */
const hasMarks = (pupil: Pupil) => publishedExams(pupil).some(exam => marksOfPupil(exam, pupil).length);
serve(resultService, { results: caller => resultsOf(caller, ownPupils(caller, hasMarks)) });
serve(memberResultService, {
  results(caller, { student, classId }) {
    const pupil = pupilWithResults(caller, student.id, classId, hasMarks);
    return resultsOf(caller, pupil ? [pupil] : []);
  },
});
