/**
 * Caches each question that was opened, with its answers and first comments, so that people can read it without a
 * connection.
 */
import { type AnswerRow, type CommentRow, columns, type QuestionRow } from '../../../../contract/services/questions.ts';
import { converterFor, keepLists, readLists } from '../cache.ts';

export interface Thread {
  question: QuestionRow;
  answers: AnswerRow[];
  comments: CommentRow[];
}
const converters = {
  question: converterFor(columns.question),
  answer: converterFor(columns.answer),
  comment: converterFor(columns.comment),
};
/** The cache also has the lists of lessons. A lesson can have the same number as a question, so questions get a "q". */
const cacheIdOf = ({ id }: QuestionRow) => `q${id}`;
export const cacheThread = ({ question, answers, comments }: Thread) =>
  keepLists(cacheIdOf(question), {
    questions: [converters.question.pack(question)],
    answers: answers.map(converters.answer.pack),
    comments: comments.map(converters.comment.pack),
  });
export async function readCachedThread(opened: QuestionRow): Promise<Thread | undefined> {
  const lists = await readLists(cacheIdOf(opened), ['questions', 'answers', 'comments']);
  const { questions = [], answers = [], comments = [] } = lists ?? {};
  const [question] = questions.map(({ parts }) => converters.question.unpack(parts));
  if (!question) return undefined;
  return {
    question,
    answers: answers.map(({ parts }) => converters.answer.unpack(parts)),
    comments: comments.map(({ parts }) => converters.comment.unpack(parts)),
  };
}
