/** Polls: who is asked to answer them, and the answers. */
import { answerText, optionLetters } from '../../contract/services/polls.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';

export interface Poll {
  id: number;
  text: string;
}
/** SQL for the polls of an account: those for its whole branch, and those for one of its classes. */
const pollsSql = `select p.id, p.text from poll p where p.branch = :branch
  and (p.class is null or p.class in (select class from belongs where account = :account))`;
const sqlValues = ({ branch, account }: Caller) => ({ branch, account });
/** Finds a poll of the caller, also one that was closed while the caller answers it: the answers can still be saved. */
export const pollOf = (caller: Caller, id: string) =>
  store.one<Poll>(`${pollsSql} and p.id = :id`, { ...sqlValues(caller), id });
/** Whether the poll `p` has a question that the account has not answered. */
const isUnansweredSql = `exists (select 1 from poll_question q where q.poll = p.id and not exists (
  select 1 from poll_answer where question = q.id and account = :account))`;
/** The first open poll that the caller has not answered completely. */
export const unansweredPollOf = (caller: Caller) =>
  store.one<Poll>(`${pollsSql} and p.open = 1 and ${isUnansweredSql} order by p.id`, sqlValues(caller));
export const hasAnswered = ({ account }: Caller, { id }: Poll) =>
  !store.one(`select 1 from poll p where p.id = :id and ${isUnansweredSql}`, { id, account });

/** A question with its options `a` to `e`. Every question has at least the options `a` and `b`. */
type Question = { id: number; text: string } & Record<'a' | 'b', string> & Record<'c' | 'd' | 'e', string | null>;
export const questionsOf = ({ id }: Poll) =>
  store.all<Question>('select id, text, a, b, c, d, e from poll_question where poll = ? order by id', id);

/**
 * The index of the option that an answer chooses. The answer has a "1" in the place of this option, so "01000" is option
 * B and gives 1. Returns undefined if the question has no such option.
 */
function chosenOption(question: Question, answer: string | undefined) {
  const option = optionLetters.findIndex((_, index) => answerText(index) === answer);
  if (option < 0) return undefined;
  const letter = optionLetters[option]!.toLowerCase() as 'a' | 'b' | 'c' | 'd' | 'e';
  return question[letter] ? option : undefined;
}
/** Saves the answers to a poll. If any question has no valid answer, it saves nothing and returns false. */
export function saveAnswers(
  { account }: Caller,
  poll: Poll,
  questionIds: readonly string[],
  answers: readonly string[],
) {
  const chosenOptions = questionsOf(poll).map(question => {
    const answer = answers[questionIds.indexOf(String(question.id))];
    return { question: question.id, option: chosenOption(question, answer) };
  });
  if (!chosenOptions.length || chosenOptions.some(({ option }) => option === undefined)) return false;
  for (const { question, option } of chosenOptions) store.upsert('poll_answer', { question, account }, { option });
  return true;
}
