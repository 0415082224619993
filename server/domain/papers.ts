/** An exam's paper: its sections and questions in their order. */
import { isStem, limits, marksScale, readOptions, toOptions } from '../../contract/paper.ts';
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
  type: 'O' | 'S';
  text: string;
  correct: number;
  options: string;
  files: string;
}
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
const types = { O: 'options', S: 'words' } as const;
export const paperFields = (row: ExamQuestion) => ({
  id: String(row.id),
  section: String(row.section),
  parent: String(row.parent ?? -1),
  marks: row.marks,
  type: types[row.type],
  text: row.text,
  options: row.options,
  files: row.files,
});
export const questionRow = (row: ExamQuestion): QuestionRow => ({
  ...paperFields(row),
  correct: String(row.correct),
  key: opaque('exam question', row.id),
});

/** Those that can be given, as they were typed. */
export const readMarks = (typed: string) => marksScale.find(marks => String(marks) === typed);

type Typed = Record<'marks' | 'text' | 'correct' | 'options', string> & Pick<ExamQuestion, 'type'>;
/** What a question is kept as, or nothing when it makes no sense. */
export function checkedQuestion({ marks: typed, type, text, correct, options: list }: Typed, below: boolean) {
  const marks = readMarks(typed);
  if (marks === undefined || (below && isStem({ marks }))) return undefined;
  if (!text.trim() || text.length > limits.question) return undefined;
  const fields = { type, marks, text: text.trim() };
  if (type === 'S' || isStem({ marks })) return { ...fields, correct: -1, options: '[]' };
  const options = readOptions(list).map(option => option.trim());
  const isChoice = options.length > 0 && options.every(option => option && option.length <= limits.option);
  const isKnown = /^\d+$/.test(correct) && Number(correct) < options.length;
  return isChoice && isKnown ? { ...fields, correct: Number(correct), options: toOptions(options) } : undefined;
}

export const hasBelow = ({ id }: ExamQuestion) =>
  Boolean(store.one('select 1 from exam_question where parent = ?', id));
/** Somebody sits the exam: the places of the options are what was answered, and stay on phones that are open. */
export const hasBegun = ({ exam }: Pick<ExamQuestion, 'exam'>) =>
  Boolean(store.one('select 1 from exam_sheet where exam = ?', exam));
/** Words can be mended and options added; none takes the place of another one. */
export function keepsPlaces(before: string, after: string) {
  const old = readOptions(before);
  const texts = readOptions(after);
  return texts.length >= old.length && texts.every((text, at) => text === old[at] || !old.includes(text));
}
export const isAnswered = ({ id }: ExamQuestion) =>
  Boolean(store.one('select 1 from exam_answer where question = ?', id));

export const removeQuestion = ({ id }: ExamQuestion) => store.run('delete from exam_question where id = ?', id);
export const removeExam = ({ id }: Exam) => store.run('delete from exam where id = ?', id);

/** Gives an exam the paper of another one. */
export function copyPaper(from: Pick<Exam, 'id'>, to: number) {
  const sections = new Map(
    store
      .all<ExamSection>('select * from exam_section where exam = ? order by id', from.id)
      .map(({ id, name, remark, total }) => [id, addSection(to, { name, remark, total })]),
  );
  const questions = new Map<number | null, number>();
  for (const question of questionsOf(from)) {
    const parent = questions.get(question.parent) ?? null;
    questions.set(
      question.id,
      addQuestion({ ...question, exam: to, section: sections.get(question.section)!, parent }),
    );
  }
}
export const addSection = (exam: number, { name, remark, total }: Pick<ExamSection, 'name' | 'remark' | 'total'>) =>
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

type Fields = Pick<ExamSection, 'name' | 'remark' | 'total'>;
export const changeSection = ({ id }: ExamSection, { name, remark, total }: Fields) =>
  store.run('update exam_section set name = ?, remark = ?, total = ? where id = ?', name, remark, total, id);
export const hasQuestions = ({ id }: ExamSection) => !!store.one('select 1 from exam_question where section = ?', id);
export const removeSection = ({ id }: ExamSection) => store.run('delete from exam_section where id = ?', id);
/** What stands below a stem goes with it to another section. */
export const changeQuestion = (
  { id }: ExamQuestion,
  section: ExamSection,
  { marks, text, correct, options }: Pick<ExamQuestion, 'marks' | 'text' | 'correct' | 'options'>,
) =>
  store.transaction(() => {
    store.run(
      'update exam_question set section = ?, marks = ?, text = ?, correct = ?, options = ? where id = ?',
      section.id,
      marks,
      text,
      correct,
      options,
      id,
    );
    store.run('update exam_question set section = ? where parent = ?', section.id, id);
  });
