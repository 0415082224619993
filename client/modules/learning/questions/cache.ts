/**
 * Caches each question that was opened, so that people can read it without a connection. Its answers and first comments,
 * which the server sends with it, are cached too.
 */
import { type AnswerRow, type CommentRow, columns, type QuestionRow } from '../../../../contract/services/questions.ts';
import { converterFor, keepLists, readLists } from '../cache.ts';

export interface Thread {
  question: QuestionRow;
  answers: AnswerRow[];
  comments: CommentRow[];
}
const rows = {
  question: converterFor(columns.question),
  answer: converterFor(columns.answer),
  comment: converterFor(columns.comment),
};
export const cacheThread = ({ question, answers, comments }: Thread) =>
  keepLists(`q${question.id}`, {
    questions: [rows.question.pack(question)],
    answers: answers.map(rows.answer.pack),
    comments: comments.map(rows.comment.pack),
  });
export async function readCachedThread({ id }: QuestionRow): Promise<Thread | undefined> {
  const lists = await readLists(`q${id}`, ['questions', 'answers', 'comments']);
  const { questions = [], answers = [], comments = [] } = lists ?? {};
  const [question] = questions.map(({ id, key, parts }) => rows.question.unpack(id, key, parts));
  if (!question) return undefined;
  return {
    question,
    answers: answers.map(({ id, key, parts }) => rows.answer.unpack(id, key, parts)),
    comments: comments.map(({ id, key, parts }) => rows.comment.unpack(id, key, parts)),
  };
}
