/** Reading the questions of a poll and answering them. */
import { pollService } from '../../contract/services/polls.ts';
import { questionsOf, saveAnswers } from '../domain/polls.ts';
import { invalid } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

serve(pollService, {
  questions: (_, { poll }) => ({ questions: questionsOf(poll) }),
  answer: (caller, { poll, questions, answers }) => (saveAnswers(caller, poll, questions, answers) ? {} : invalid),
});
