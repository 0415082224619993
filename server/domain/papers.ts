/** An exam's paper: its sections and questions in their order. */
import { isStem, limits, marksScale, noStem, readOptions, toOptions } from '../../contract/paper.ts';
import type { QuestionRow, SectionRow } from '../../contract/services/exams.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type Exam, examById, isDraftOf } from './exams.ts';
import { fingerprint, idOfKey, signedKey } from './secrets.ts';

export interface ExamSection {
  id: number;
  exam: number;
  name: string;
  remark: string;
  /** The number of questions as the author typed it; 0 if the field was left empty. */
  total: number;
}
export interface ExamQuestion {
  id: number;
  exam: number;
  section: number;
  /** The id of the stem, a text that several questions share. Null for a question without one. */
  parent: number | null;
  /** 0 for a stem. */
  marks: number;
  /** A letter of `typeLetters`. */
  type: 'O' | 'S';
  text: string;
  /** The index of the right option, or -1 for a question without options. */
  correct: number;
  /** A JSON list, which `readOptions` reads. */
  options: string;
  /** The attached files, as `toStoredList` writes them. */
  files: string;
  /**
   * 1 once a student has got the question on a phone. From then on its options have to keep their order, because phones
   * send answers as indexes of the options.
   */
  given: number;
}
/** The letters of a question's `type` in the database: students choose one of the options, or answer in words. */
export const typeLetters = { options: 'O', words: 'S' } as const;
export const hasOptions = ({ type }: Pick<ExamQuestion, 'type'>) => type === typeLetters.options;

/**
 * Makes a function that finds a section or question by its key, if it belongs to a draft that the caller wrote.
 * `kind` is the kind of record for which the key was made (`signedKey`).
 */
const finderInDrafts =
  <Row extends { exam: number }>(kind: string, table: string) =>
  (caller: Caller, key: string) => {
    const row = store.one<Row>(`select * from ${table} where id = ?`, idOfKey(kind, key));
    const exam = row && examById(caller, row.exam);
    return exam && isDraftOf(caller, exam) ? row : undefined;
  };
export const sectionByKey = finderInDrafts<ExamSection>('exam section', 'exam_section');
export const questionByKey = finderInDrafts<ExamQuestion>('exam question', 'exam_question');

export const sectionsOf = ({ id }: Pick<Exam, 'id'>) =>
  store.all<ExamSection>('select * from exam_section where exam = ? order by id', id).map(
    (row): SectionRow => ({
      id: String(row.id),
      name: row.name,
      remark: row.remark,
      total: String(row.total),
      key: signedKey('exam section', row.id),
    }),
  );
/**
 * All questions of an exam in the order of its paper. The questions of a stem follow it, even if they were added later:
 * for all of them `coalesce(parent, id)` is the id of the stem.
 */
export const questionsOf = ({ id }: Pick<Exam, 'id'>) =>
  store.all<ExamQuestion>(
    'select * from exam_question where exam = ? order by section, coalesce(parent, id), parent is not null, id',
    id,
  );
/** The fields that a question has in every reply, as `PaperQuestion` describes them. */
export const paperFields = (row: ExamQuestion) => ({
  id: String(row.id),
  section: String(row.section),
  parent: String(row.parent ?? noStem),
  marks: row.marks,
  type: hasOptions(row) ? ('options' as const) : ('words' as const),
  text: row.text,
  options: row.options,
  files: row.files,
});
export const questionRow = (row: ExamQuestion): QuestionRow => ({
  ...paperFields(row),
  correct: String(row.correct),
  key: signedKey('exam question', row.id),
});

/** The number for a text such as "2.5". Undefined if it is not on the scale of marks. */
export const readMarks = (typed: string) => marksScale.find(marks => String(marks) === typed);

type TypedQuestion = Record<'marks' | 'text' | 'correct' | 'options', string> & Pick<ExamQuestion, 'type'>;
/**
 * Turns the typed values into a question's columns. Undefined if one of the values is not valid. A question that
 * belongs to a stem can't be a stem itself.
 */
export function checkedQuestion(
  { marks: typedMarks, type, text, correct, options: typedOptions }: TypedQuestion,
  isBelowStem: boolean,
) {
  const marks = readMarks(typedMarks);
  if (marks === undefined || (isBelowStem && isStem({ marks }))) return undefined;
  if (!text.trim() || text.length > limits.question) return undefined;
  const fields = { type, marks, text: text.trim() };
  if (!hasOptions({ type }) || isStem({ marks })) return { ...fields, correct: -1, options: '[]' };
  const options = readOptions(typedOptions).map(option => option.trim());
  const areOptionsValid = options.length > 0 && options.every(option => option && option.length <= limits.option);
  const isCorrectValid = /^\d+$/.test(correct) && Number(correct) < options.length;
  if (!areOptionsValid || !isCorrectValid) return undefined;
  return { ...fields, correct: Number(correct), options: toOptions(options) };
}

export const hasQuestionsBelow = ({ id }: ExamQuestion) =>
  Boolean(store.one('select 1 from exam_question where parent = ?', id));
/** Records that a student gets the paper as it is now. */
export const noteGiven = ({ id }: Pick<Exam, 'id'>) =>
  store.run('update exam_question set given = 1 where exam = ? and given = 0', id);
/**
 * Stands for the end of an exam and for everything that a student reads in its paper. A phone that has the paper open
 * sees by it that the author has changed something since.
 */
export function versionOf(exam: Pick<Exam, 'id' | 'ends'>, questions: readonly ExamQuestion[]) {
  const sections = sectionsOf(exam).map(({ id, name, remark }) => [id, name, remark]);
  return fingerprint(JSON.stringify([exam.ends, sections, questions.map(paperFields)])).slice(0, 12);
}
/**
 * Whether every option keeps its index after an edit. Answers are stored as indexes, so an answer would stand for the
 * wrong option if its option had moved. Options may be reworded, and new ones added at the end.
 */
export function keepsOptionIndexes(listBefore: string, listAfter: string) {
  const before = readOptions(listBefore);
  const after = readOptions(listAfter);
  const isInPlace = (text: string, index: number) => text === before[index] || !before.includes(text);
  return after.length >= before.length && after.every(isInPlace);
}
export const isAnswered = ({ id }: ExamQuestion) =>
  Boolean(store.one('select 1 from exam_answer where question = ?', id));

export const removeQuestion = ({ id }: ExamQuestion) => store.run('delete from exam_question where id = ?', id);
export const removeExam = ({ id }: Exam) => store.run('delete from exam where id = ?', id);

/** Copies the sections and questions of one exam to another, whose id is `copy`. */
export function copyPaper(original: Pick<Exam, 'id'>, copy: number) {
  /** The id of each new section, by the id of the section from which it was copied. */
  const newSections = new Map<number, number>();
  /** The id of each new question, by the id of the question from which it was copied. */
  const newQuestions = new Map<number, number>();
  for (const section of store.all<ExamSection>('select * from exam_section where exam = ? order by id', original.id))
    newSections.set(section.id, addSection(copy, section));
  // A stem comes before its questions, so its copy exists already when they are copied.
  for (const question of questionsOf(original)) {
    const section = newSections.get(question.section)!;
    const parent = question.parent === null ? null : newQuestions.get(question.parent)!;
    newQuestions.set(question.id, addQuestion({ ...question, exam: copy, section, parent }));
  }
}
type SectionFields = Pick<ExamSection, 'name' | 'remark' | 'total'>;
export const addSection = (exam: number, { name, remark, total }: SectionFields) =>
  store.add('exam_section', { exam, name, remark, total });
export const addQuestion = (question: Omit<ExamQuestion, 'id' | 'given'>) =>
  store.add('exam_question', {
    exam: question.exam,
    section: question.section,
    parent: question.parent,
    marks: question.marks,
    type: question.type,
    text: question.text,
    correct: question.correct,
    options: question.options,
    files: question.files,
  });

/**
 * Lets a teacher mark those answers again that got more marks than their question can give since its marks were lowered.
 */
const forgetTooManyMarks = (question: number, marks: number) =>
  store.run('update exam_answer set marks = null, checked = 0 where question = ? and marks > ?', question, marks);
export const changeSection = ({ id }: ExamSection, { name, remark, total }: SectionFields) =>
  store.change('exam_section', id, { name, remark, total });
export const hasQuestions = ({ id }: ExamSection) => !!store.one('select 1 from exam_question where section = ?', id);
export const removeSection = ({ id }: ExamSection) => store.run('delete from exam_section where id = ?', id);
/**
 * Forgets the marks with which teachers have only confirmed what a question's right option gives, as after a student had
 * asked for a re-check. If the right option was wrong, these students then get the same marks as everybody else.
 */
const forgetConfirmedMarks = (question: number) =>
  store.run(
    `update exam_answer set marks = null where question = :question and marks = (
       select case when exam_answer.answer = cast(q.correct as text) then q.marks else 0 end
       from exam_question q where q.id = :question and q.type = '${typeLetters.options}')`,
    { question },
  );
/** Changes a question and moves it to `section`. If it is a stem, its questions move with it. */
export const changeQuestion = (
  { id }: ExamQuestion,
  section: ExamSection,
  { marks, text, correct, options }: Pick<ExamQuestion, 'marks' | 'text' | 'correct' | 'options'>,
) =>
  store.transaction(() => {
    forgetConfirmedMarks(id);
    store.change('exam_question', id, { section: section.id, marks, text, correct, options });
    store.change('exam_question', { parent: id }, { section: section.id });
    forgetTooManyMarks(id, marks);
  });
