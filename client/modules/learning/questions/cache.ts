/**
 * Questions that were opened are cached on the device, with answers and first comments, for reading without a
 * connection.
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
/** The rows are stored in the learning page's cache, under its codes for questions, answers and comments. */
export const cacheThread = ({ question, answers, comments }: Thread) =>
  keepLists(`q${question.id}`, {
    QUES: [rows.question.pack(question)],
    ANS: answers.map(rows.answer.pack),
    CMNT: comments.map(rows.comment.pack),
  });
export async function readCachedThread({ id }: QuestionRow): Promise<Thread | undefined> {
  const { QUES = [], ANS = [], CMNT = [] } = (await readLists(`q${id}`, ['QUES', 'ANS', 'CMNT'])) ?? {};
  const [question] = QUES.map(({ id, key, parts }) => rows.question.read(id, key, parts));
  if (!question) return undefined;
  return {
    question,
    answers: ANS.map(({ id, key, parts }) => rows.answer.read(id, key, parts)),
    comments: CMNT.map(({ id, key, parts }) => rows.comment.read(id, key, parts)),
  };
}
