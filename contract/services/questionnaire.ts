/**
 * The questionnaire with which a branch of a coaching institute asks for feedback. It has up to ten questions, and an
 * unused question has an empty text.
 */
import { orgTypes } from '../records.ts';
import { reads, service, sets } from '../service.ts';

export const questionIds = ['q1', 'q2', 'q3', 'q4', 'q5', 'q6', 'q7', 'q8', 'q9', 'q10'] as const;
/** The same ids in one text. It is written out, because the types of the calls are made from it. */
const questionColumns = 'q1 q2 q3 q4 q5 q6 q7 q8 q9 q10';
export const questionnaireService = service(
  'dwrCoachingOVService',
  {
    questions: reads('getFdbckQues', 'admin', '$bid $otype', { questions: `schRes: ${questionColumns}` }),
    saveQuestions: sets('addFdbckQues', 'admin', `$bid $otype ${questionColumns}`),
  },
  { onlyFor: orgTypes.coaching },
);
