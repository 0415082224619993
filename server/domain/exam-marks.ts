/** The marks of exams. Questions with options are marked automatically, all others by a teacher. */
import { store } from '../store/store.ts';
import type { Exam } from './exams.ts';
import { type ExamQuestion, questionsOf, typeLetters } from './papers.ts';
import type { Sheet } from './sittings.ts';

/** The marks of an answer: those that a teacher gave, or else the question's marks if the right option was chosen. */
const scoreSql = `coalesce(a.marks, case when q.type = '${typeLetters.options}' then
  case when a.answer = cast(q.correct as text) then q.marks else 0 end end)`;
/**
 * Whether an answer is checked. Its `checked` is null until a teacher marks it. Until then only questions with options
 * count as checked, because they are marked automatically. While an answer has to be marked again, `checked` is 0.
 */
const isCheckedSql = `(a.checked = 1 or a.checked is null and q.type = '${typeLetters.options}')`;
const isAnsweredSql = "(coalesce(a.answer, '') <> '' or coalesce(a.files, '') <> '')";

export interface AnsweredQuestion extends ExamQuestion {
  answer: string | null;
  answer_files: string | null;
  /** 1 if the student has marked the question to look at it again. */
  review: number | null;
  /** When the student last changed the text or the photos. */
  time: number | null;
  score: number | null;
  checked: number;
  remark: string | null;
  /** 1 while the student waits for a teacher to check the answer again. */
  recheck: number | null;
  /** When a late answer reached the server; null for answers in time. */
  arrived: number | null;
}
/** A paper with one student's answers and marks, in the order of the paper. Without a sheet it has none of these. */
export function questionsWithAnswers(
  exam: Pick<Exam, 'id'>,
  sheet: Sheet | undefined,
): (ExamQuestion & Partial<AnsweredQuestion>)[] {
  if (!sheet) return questionsOf(exam);
  const answers = new Map(
    store
      .all<AnsweredQuestion>(
        `select q.id, a.answer, a.files answer_files, a.review, ${scoreSql} score, ${isCheckedSql} checked,
           a.remark, a.recheck, a.arrived,
           (select max(time) from exam_version where sheet = a.sheet and question = q.id) time
         from exam_question q left join exam_answer a on a.question = q.id and a.sheet = ? where q.exam = ?`,
        sheet.id,
        exam.id,
      )
      .map(row => [row.id, row]),
  );
  return questionsOf(exam).map(question => ({ ...answers.get(question.id), ...question }));
}

export interface Result {
  questions: number;
  answered: number;
  checked: number;
  score: number;
  /** The marks that the whole paper can give. */
  total: number;
  /** The number of answers that arrived late. */
  late: number;
}
/** Texts that several questions share are stored as questions with 0 marks, and don't count here. */
export const resultOf = (exam: Pick<Exam, 'id'>, sheet: Sheet | undefined) =>
  store.one<Result>(
    `select count(*) questions, count(*) filter (where ${isAnsweredSql}) answered,
       count(*) filter (where ${isCheckedSql}) checked, count(*) filter (where a.arrived is not null) late,
       coalesce(sum(${scoreSql}), 0) score, coalesce(sum(q.marks), 0) total
     from exam_question q left join exam_answer a on a.question = q.id and a.sheet = ?
     where q.exam = ? and q.marks > 0`,
    sheet?.id,
    exam.id,
  )!;

/** Asks a teacher to check an answer again. Returns 0 if there is no such answer, or the student has asked already. */
export const askForRecheck = ({ id }: Sheet, question: string) =>
  store.run(
    'update exam_answer set recheck = 1, checked = 0 where sheet = ? and question = ? and recheck = 0',
    id,
    question,
  );
export const saveMarks = ({ id }: Sheet, question: ExamQuestion, marks: number, remark: string) =>
  store.upsert('exam_answer', { sheet: id, question: question.id }, { marks, remark, checked: 1, recheck: 0 });
