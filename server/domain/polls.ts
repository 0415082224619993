/** Polls are open to those whom they ask, until they have answered. */
import { answerOf, optionLetters } from '../../contract/services/polls.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';

export interface Poll {
  id: number;
  text: string;
}
/** The polls that ask somebody. A coaching student is in several classes at once. */
const pollsSql = `select p.id, p.text from poll p where p.branch = :branch
  and (p.class is null or p.class in (select class from belongs where account = :account))`;
const sqlValues = ({ branch, account }: Caller) => ({ branch, account });
/** Also one that has ended: whoever is answering it has no other way out of its screen. */
export const pollOf = (caller: Caller, id: string) =>
  store.one<Poll>(`${pollsSql} and p.id = :id`, { ...sqlValues(caller), id });
/** The first that the caller has not answered. */
export const openPoll = (caller: Caller) =>
  store.one<Poll>(
    `${pollsSql} and p.open = 1 and exists (select 1 from poll_question q where q.poll = p.id and not exists (
       select 1 from poll_answer where question = q.id and account = :account)) order by p.id`,
    sqlValues(caller),
  );

/** The options stand under their letters; every question has the first two. */
type Question = { id: number; text: string } & Record<'a' | 'b', string> & Record<'c' | 'd' | 'e', string | null>;
export const questionsOf = ({ id }: Poll) =>
  store.all<Question>('select id, text, a, b, c, d, e from poll_question where poll = ? order by id', id);

/** The place of the option that was chosen among the letters; nothing when the question has no such option. */
function chosenOption(question: Question, answer: string | undefined) {
  const option = optionLetters.findIndex((_, at) => answerOf(at) === answer);
  const letter = optionLetters[option]?.toLowerCase() as 'a' | 'b' | 'c' | 'd' | 'e' | undefined;
  return letter && question[letter] ? option : undefined;
}
/** Saves the answers if every question has one of its options, and answers whether that is so. */
export function saveAnswers({ account }: Caller, poll: Poll, ids: readonly string[], answers: readonly string[]) {
  const chosen = questionsOf(poll).map(question => {
    const answer = answers[ids.indexOf(String(question.id))];
    return { question: question.id, option: chosenOption(question, answer) };
  });
  if (!chosen.length || chosen.some(({ option }) => option === undefined)) return false;
  for (const { question, option } of chosen) store.upsert('poll_answer', { question, account }, { option });
  return true;
}
