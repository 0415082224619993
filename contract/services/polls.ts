/** Polls: a few questions that an institute asks its people, each with two to five options. */
import { method, service } from '../service.ts';

export const optionLetters = ['A', 'B', 'C', 'D', 'E'] as const;
/** An answer as it travels: "01000" is B. */
export const answerOf = (option: number) => optionLetters.map((_, at) => (at === option ? '1' : '0')).join('');

export const pollService = service('dwrFCMService', {
  /** `answered`: "0" while the person has not. */
  getQuestionsForUser: method('anyone', 'poll:poll answered $cid $eovid $role $otype', {
    schRes: 'id _ text _ a b c? d? e?',
  }),
  saveResult: method('anyone', 'poll:poll questions[] answers[] $otype $eovid'),
});
