/** Polls. A poll has a few questions for people of the institute, each with two to five options. */
import { type RowOf, reads, service, sets } from '../service.ts';

export const optionLetters = ['A', 'B', 'C', 'D', 'E'] as const;
/** The text that is sent for a chosen option: "01000" for option 1, which is B. */
export const answerText = (option: number) => optionLetters.map((_, index) => (index === option ? '1' : '0')).join('');

export const pollService = service('dwrFCMService', {
  /** Returns all questions of a poll. The call has to send `answered`, but the server doesn't read it. */
  questions: reads('getQuestionsForUser', 'anyone', 'poll:poll answered:1/0 $cid $eovid $role $otype', {
    questions: 'schRes: id _ text _ a b c? d? e?',
  }),
  answer: sets('saveResult', 'anyone', 'poll:poll questions[] answers[] $otype $eovid'),
});
export type PollQuestion = RowOf<typeof pollService, 'questions', 'questions'>;
