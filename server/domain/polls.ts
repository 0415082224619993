/** Polls are open to those whom they ask, until they have answered. */
import { answerOf, optionLetters } from '../../contract/services/polls.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';

export interface Poll {
  id: number;
  text: string;
}
/** A coaching student is in several classes at once. */
const asked = `select p.id, p.text from poll p where p.branch = @branch
  and (p.class is null or p.class in (select class from belongs where account = @account))`;
const values = ({ branch, account }: Caller) => ({ branch, account });
/** One that ends while somebody answers it still takes those answers: its screen has no other way out. */
export const pollOf = (caller: Caller, id: string) =>
  store.one<Poll>(`${asked} and p.id = @id`, { ...values(caller), id });
/** The first that the caller has not answered. */
export const openPoll = (caller: Caller) =>
  store.one<Poll>(
    `${asked} and p.open = 1 and exists (select 1 from poll_question q where q.poll = p.id and not exists (
       select 1 from poll_answer where question = q.id and account = @account)) order by p.id`,
    values(caller),
  );

export type Question = { id: number; text: string } & Record<'a' | 'b', string> &
  Record<'c' | 'd' | 'e', string | null>;
export const questionsOf = ({ id }: Poll) =>
  store.all<Question>('select id, text, a, b, c, d, e from poll_question where poll = ? order by id', id);

/** Whether every question has one of its options; then they are saved. */
export function answer({ account }: Caller, poll: Poll, questions: readonly string[], answers: readonly string[]) {
  const chosen = questionsOf(poll).map(question => {
    const sent = answers[questions.indexOf(String(question.id))];
    const option = optionLetters.findIndex((_, at) => answerOf(at) === sent);
    const letter = optionLetters[option]?.toLowerCase() as keyof Question | undefined;
    return { question: question.id, option: letter && question[letter] ? option : -1 };
  });
  if (!chosen.length || chosen.some(({ option }) => option < 0)) return false;
  for (const { question, option } of chosen) {
    store.run(
      `insert into poll_answer(question, account, option) values (?, ?, ?)
       on conflict(question, account) do update set option = excluded.option`,
      question,
      account,
      option,
    );
  }
  return true;
}
