/** Reading the questions of a poll and answering them. */
import { pollService } from '../../contract/services/polls.ts';
import { hasAnswered, questionsOf, saveAnswers } from '../domain/polls.ts';
import { invalid, notAllowed } from '../domain/refusals.ts';
import { serve } from '../remoting.ts';

serve(pollService, {
  // The poll may still cover a phone although it was answered on another one. This refusal closes it there.
  questions: (caller, { poll }) => (hasAnswered(caller, poll) ? notAllowed : { questions: questionsOf(poll) }),
  answer: (caller, { poll, questions, answers }) => (saveAnswers(caller, poll, questions, answers) ? {} : invalid),
});
