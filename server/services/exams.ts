/** The service of exams as staff write them: what is typed, and who may publish, is checked here. */
import { escapeName } from '../../contract/attachments.ts';
import { learningCodes } from '../../contract/codes.ts';
import { limits } from '../../contract/paper.ts';
import { examService } from '../../contract/services/exams.ts';
import type { Caller } from '../domain/accounts.ts';
import { now, wireTime } from '../domain/clock.ts';
import { studyingClasses, subjectsOfClass } from '../domain/courses.ts';
import {
  addExam,
  addPart,
  candidatesFor,
  changeExam,
  choose,
  type Exam,
  examRow,
  examsWhere,
  monthFrom,
  partOf,
  partsOf,
  placesIn,
  publish,
  publishes,
  publishResults,
  removePart,
  sectionsOfClasses,
  studentsOf,
  tellStudents,
  writesExams,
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
  hasBegun,
  hasBelow,
  hasQuestions,
  isAnswered,
  keepsPlaces,
  questionRow,
  questionsOf,
  removeExam,
  removeQuestion,
  removeSection,
  sectionsOf,
} from '../domain/papers.ts';
import { registrationOf } from '../domain/people.ts';
import { invalid, notAllowed, refuse } from '../domain/refusals.ts';
import { reopenSeats } from '../domain/seats.ts';
import { opaque } from '../domain/secrets.ts';
import { serve } from '../remoting.ts';
import { store } from '../store/store.ts';

const fixedText = 'Students have begun this exam: its options keep their places. Wrong words can still be mended.';
/** Something else stands on what was to be deleted. */
const inUse = { errorCode: learningCodes.inUse };
const momentOf = (day: string, time: string) => Date.parse(`${day}T${time}:00+05:30`);

interface Form extends Record<'title' | 'startDay' | 'startTime' | 'endDay' | 'endTime' | 'instructions', string> {
  shuffle: boolean;
  kind: 'exam' | 'practice';
}
function fieldsOf({ title, startDay, startTime, endDay, endTime, shuffle, instructions, kind }: Form) {
  const starts = momentOf(startDay, startTime);
  const ends = momentOf(endDay, endTime);
  if (starts >= ends) return undefined;
  return { title, instructions, starts, ends, shuffle: Number(shuffle), practice: Number(kind === 'practice') };
}
const sectionFields = ({ name, remark, total }: Record<'name' | 'remark' | 'total', string>) =>
  /^\d{0,5}$/.test(total) ? { name, remark, total: Number(total) } : undefined;

/** Why nobody could sit an exam that is published now. */
function lackOf(exam: Exam) {
  if (!questionsOf(exam).length) return refuse('It has no questions yet.');
  return partsOf(exam).some(studentsOf) ? undefined : refuse('It has no students yet.');
}

/** What only those may switch who publish the exam. */
function set(caller: Caller, exam: Exam, change: () => void) {
  if (!publishes(caller, exam) || exam.state !== 'P') return notAllowed;
  change();
  return {};
}

serve(examService, {
  exams(caller, { published, month }) {
    const found = examsWhere(caller, 'e.state = :state and e.starts >= :from and e.starts < :until', {
      state: published ? 'P' : 'D',
      ...monthFrom(month),
    });
    return {
      writes: writesExams(caller),
      publishes: publishes(caller, { practice: 0 }),
      time: wireTime(now()),
      exams: found.map(examRow),
    };
  },
  addExam(caller, typed) {
    const fields = fieldsOf(typed);
    if (!fields) return invalid;
    return writesExams(caller) ? { key: opaque('exam', addExam(caller, fields)) } : notAllowed;
  },
  changeExam(_, { exam, ...typed }) {
    const fields = fieldsOf(typed);
    if (!fields) return invalid;
    changeExam(exam, fields);
    if (fields.ends !== exam.ends) reopenSeats(exam.id);
    return {};
  },
  copyExam(caller, { exam }) {
    if (!writesExams(caller)) return notAllowed;
    store.transaction(() => copyPaper(exam, addExam(caller, exam)));
    return {};
  },
  deleteExam(_, { exam }) {
    if (exam.locked) return notAllowed;
    removeExam(exam);
    return {};
  },
  publishExam(caller, { published, exam }) {
    if (!publishes(caller, exam)) return notAllowed;
    const lack = published && lackOf(exam);
    if (lack) return lack;
    if (published) publish(exam);
    else changeExam(exam, { state: 'D' });
    return {};
  },
  announceExam(caller, { publishes: isFirst, text, exam }) {
    if (isFirst ? !publishes(caller, exam) : exam.state !== 'P') return notAllowed;
    const lack = isFirst && lackOf(exam);
    if (lack) return lack;
    if (isFirst) publish(exam);
    tellStudents(exam, text);
    return {};
  },
  publishResults: (caller, { flag: value, exam }) => set(caller, exam, () => publishResults(exam, value)),
  allowRechecks: (caller, { flag: value, exam }) =>
    set(caller, exam, () => changeExam(exam, { rechecks: Number(value) })),
  hideMarks(_, { flag: value, exam }) {
    changeExam(exam, { marks_hidden: Number(value) });
    return {};
  },
  about(_, { exam }) {
    const created = wireTime(exam.created).slice(0, 10);
    return {
      exams: [{ author: nameOfAccount(exam.author), created, registration: registrationOf(exam.author) ?? '' }],
    };
  },

  classes(caller, { exam }) {
    const sections = sectionsOfClasses(caller);
    return {
      classes: studyingClasses(caller).map(({ id, name }) => ({
        id: String(id),
        name,
        sections: (sections.get(id) ?? []).join(','),
        key: String(id),
      })),
      parts: partsOf(exam).map(part => {
        const places = placesIn(exam, part.id);
        return {
          className: part.className,
          class: String(part.class),
          subject: String(part.subject),
          subjectName: part.subjectName,
          sections: places.map(({ id }) => id).join(','),
          places: places.map(({ name }) => escapeName(name ?? '')).join(','),
          students: studentsOf(part),
          key: opaque('exam', exam.id),
        };
      }),
    };
  },
  subjects: (caller, { class: { id: classId } }) => ({
    subjects: subjectsOfClass(caller, classId).map(({ id, name, key }) => ({ id: String(id), name, key })),
  }),
  addPart(caller, { exam, class: { id: classId }, subject }) {
    if (!subjectsOfClass(caller, classId).some(({ id }) => id === subject.id)) return invalid;
    store.transaction(() => addPart(caller, exam, classId, subject.id));
    return {};
  },
  deletePart(_, { exam, subject, class: { id: classId } }) {
    const part = partOf(exam, classId, subject);
    if (!part) return invalid;
    removePart(part);
    return {};
  },
  students(caller, { exam, subject, class: { id: classId } }) {
    const part = partOf(exam, classId, subject);
    if (!part) return invalid;
    return {
      students: candidatesFor(caller, classId, part.id).map(({ id, name, admission, section, chosen }) => ({
        id: String(id),
        name,
        admission: admission ?? '',
        section,
        chosen,
        key: opaque('member', id),
      })),
    };
  },
  changePart(caller, { exam, subject, class: { id: classId }, students: chosen }) {
    const part = partOf(exam, classId, subject);
    const students = chosen.map(({ id }) => id);
    const there = new Set(part && candidatesFor(caller, classId, part.id).map(({ id }) => id));
    if (!part || !students.length || !students.every(id => there.has(id))) return invalid;
    choose(part.id, students, [...there]);
    return {};
  },

  questions: (_, { exam }) => ({ sections: sectionsOf(exam), questions: questionsOf(exam).map(questionRow) }),
  addSection(_, { exam, ...typed }) {
    const fields = sectionFields(typed);
    if (!fields) return invalid;
    const id = addSection(exam.id, fields);
    return { id: id, key: opaque('exam section', id) };
  },
  changeSection(_, { section, ...typed }) {
    const fields = sectionFields(typed);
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
    const fields = checkedQuestion({ ...typed, type: type === 'options' ? 'O' : 'S' }, !!parent);
    const files = ownFiles(caller, list, limits.files);
    if (!fields || files === undefined || section.exam !== exam.id) return invalid;
    // A question stands under a stem of its own section.
    if (parent && (parent.marks > 0 || parent.section !== section.id)) return invalid;
    const id = addQuestion({ ...fields, files, exam: exam.id, section: section.id, parent: parent?.id ?? null });
    return { key: opaque('exam question', id) };
  },
  changeQuestion(_, { section, question, ...typed }) {
    const fields = checkedQuestion({ ...typed, type: question.type }, question.parent !== null);
    if (!fields || section.exam !== question.exam) return invalid;
    if (question.parent !== null && section.id !== question.section) return invalid;
    if (fields.marks && hasBelow(question)) return inUse;
    const keepsAnswers = !fields.marks === !question.marks && keepsPlaces(question.options, fields.options);
    if (!keepsAnswers && hasBegun(question)) return refuse(fixedText);
    changeQuestion(question, section, fields);
    return {};
  },
  deleteQuestion(_, { question }) {
    if (hasBelow(question) || isAnswered(question)) return inUse;
    removeQuestion(question);
    return {};
  },
});
