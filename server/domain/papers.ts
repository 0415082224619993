/** An exam's paper: its sections and questions in their order. */
import { isStem, limits, marksScale, noStem, readOptions, toOptions } from '../../contract/paper.ts';
import type { QuestionRow, SectionRow } from '../../contract/services/exams.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { type Exam, examById, isDraftOf } from './exams.ts';
import { opaque, reveal } from './secrets.ts';

export interface ExamSection {
  id: number;
  exam: number;
  name: string;
  remark: string;
  total: number;
}
export interface ExamQuestion {
  id: number;
  exam: number;
  section: number;
  parent: number | null;
  marks: number;
  /** A letter of `typeLetters`. */
  type: 'O' | 'S';
  text: string;
  /** The place of the right option, from 0; -1 where there is none. */
  correct: number;
  options: string;
  files: string;
}
/** One of its options is chosen, or it is answered in words. */
export const typeLetters = { options: 'O', words: 'S' } as const;
export const hasOptions = ({ type }: Pick<ExamQuestion, 'type'>) => type === typeLetters.options;

/** A section or question of a draft that the caller writes. */
const inDraft =
  <Row extends { exam: number }>(kind: string, table: string) =>
  (caller: Caller, key: string) => {
    const found = store.one<Row>(`select * from ${table} where id = ?`, reveal(kind, key));
    const exam = found && examById(caller, found.exam);
    return exam && isDraftOf(caller, exam) ? found : undefined;
  };
export const sectionByKey = inDraft<ExamSection>('exam section', 'exam_section');
export const questionByKey = inDraft<ExamQuestion>('exam question', 'exam_question');

export const sectionsOf = ({ id }: Pick<Exam, 'id'>) =>
  store.all<ExamSection>('select * from exam_section where exam = ? order by id', id).map(
    (row): SectionRow => ({
      id: String(row.id),
      name: row.name,
      remark: row.remark,
      total: String(row.total),
      key: opaque('exam section', row.id),
    }),
  );
/** What stands under a stem follows it at once, whenever it was added. */
export const questionsOf = ({ id }: Pick<Exam, 'id'>) =>
  store.all<ExamQuestion>(
    'select * from exam_question where exam = ? order by section, coalesce(parent, id), parent is not null, id',
    id,
  );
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
  key: opaque('exam question', row.id),
});

/** Marks that were typed, or nothing where nobody can give them. */
export const readMarks = (typed: string) => marksScale.find(marks => String(marks) === typed);

type Typed = Record<'marks' | 'text' | 'correct' | 'options', string> & Pick<ExamQuestion, 'type'>;
/** What a question is kept as, or nothing when it makes no sense. */
export function checkedQuestion({ marks: typed, type, text, correct, options: list }: Typed, isBelowStem: boolean) {
  const marks = readMarks(typed);
  if (marks === undefined || (isBelowStem && isStem({ marks }))) return undefined;
  if (!text.trim() || text.length > limits.question) return undefined;
  const fields = { type, marks, text: text.trim() };
  if (!hasOptions({ type }) || isStem({ marks })) return { ...fields, correct: -1, options: '[]' };
  const options = readOptions(list).map(option => option.trim());
  const areGood = options.length > 0 && options.every(option => option && option.length <= limits.option);
  const isOneRight = /^\d+$/.test(correct) && Number(correct) < options.length;
  return areGood && isOneRight ? { ...fields, correct: Number(correct), options: toOptions(options) } : undefined;
}

export const hasQuestionsBelow = ({ id }: ExamQuestion) =>
  Boolean(store.one('select 1 from exam_question where parent = ?', id));
/** Somebody sits the question's exam: phones that are open answer with the places that its options have now. */
export const hasBegun = ({ exam }: Pick<ExamQuestion, 'exam'>) =>
  Boolean(store.one('select 1 from exam_sheet where exam = ?', exam));
/** Words can be mended and options added, but no option takes the place of another one: answers name places. */
export function keepsPlaces(listBefore: string, listAfter: string) {
  const before = readOptions(listBefore);
  const after = readOptions(listAfter);
  return after.length >= before.length && after.every((text, at) => text === before[at] || !before.includes(text));
}
export const isAnswered = ({ id }: ExamQuestion) =>
  Boolean(store.one('select 1 from exam_answer where question = ?', id));

export const removeQuestion = ({ id }: ExamQuestion) => store.run('delete from exam_question where id = ?', id);
export const removeExam = ({ id }: Exam) => store.run('delete from exam where id = ?', id);

/** Gives an exam the paper of another one. */
export function copyPaper(from: Pick<Exam, 'id'>, to: number) {
  /** The copy of each section and question, by the id of the one it was made from. */
  const sections = new Map<number, number>();
  const questions = new Map<number | null, number>();
  for (const section of store.all<ExamSection>('select * from exam_section where exam = ? order by id', from.id))
    sections.set(section.id, addSection(to, section));
  for (const question of questionsOf(from)) {
    const section = sections.get(question.section)!;
    const parent = questions.get(question.parent) ?? null;
    questions.set(question.id, addQuestion({ ...question, exam: to, section, parent }));
  }
}
type SectionFields = Pick<ExamSection, 'name' | 'remark' | 'total'>;
export const addSection = (exam: number, { name, remark, total }: SectionFields) =>
  store.add('exam_section', { exam, name, remark, total });
export const addQuestion = (question: Omit<ExamQuestion, 'id'>) =>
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

export const changeSection = ({ id }: ExamSection, { name, remark, total }: SectionFields) =>
  store.change('exam_section', id, { name, remark, total });
export const hasQuestions = ({ id }: ExamSection) => !!store.one('select 1 from exam_question where section = ?', id);
export const removeSection = ({ id }: ExamSection) => store.run('delete from exam_section where id = ?', id);
/** The questions below a stem go with it to another section. */
export const changeQuestion = (
  { id }: ExamQuestion,
  section: ExamSection,
  { marks, text, correct, options }: Pick<ExamQuestion, 'marks' | 'text' | 'correct' | 'options'>,
) =>
  store.transaction(() => {
    store.change('exam_question', id, { section: section.id, marks, text, correct, options });
    store.change('exam_question', { parent: id }, { section: section.id });
  });
