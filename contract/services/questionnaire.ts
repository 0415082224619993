/**
 * The questionnaire with which a branch of a coaching institute asks for feedback. It has up to ten questions, and an
 * unused question has an empty text.
 */
import { orgTypes } from '../records.ts';
import { reads, service, sets } from '../service.ts';

export const questionNames = ['q1', 'q2', 'q3', 'q4', 'q5', 'q6', 'q7', 'q8', 'q9', 'q10'] as const;
const questions = 'q1 q2 q3 q4 q5 q6 q7 q8 q9 q10';
export const questionnaireService = service(
  'dwrCoachingOVService',
  {
    questions: reads('getFdbckQues', 'admin', '$bid $otype', { questions: `schRes: ${questions}` }),
    saveQuestions: sets('addFdbckQues', 'admin', `$bid $otype ${questions}`),
  },
  { onlyFor: orgTypes.coaching },
);
