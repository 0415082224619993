/** Polls, as those who are asked read and answer them. */
import { pollService } from '../../contract/services/polls.ts';
import { answer, questionsOf } from '../domain/polls.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

serve(pollService, {
  questions: (_, { poll }) => ({
    questions: questionsOf(poll).map(({ id, ...question }) => ({ id: String(id), ...question })),
  }),
  answer: (caller, { poll, questions, answers }) => (answer(caller, poll, questions, answers) ? {} : invalid),
});
