/** What students suggest to their institute. */
import { pageParams } from '../pages.ts';
import { orgTypes } from '../records.ts';
import { adds, as, reads, service } from '../service.ts';

/** The list of all suggestions, for staff. */
export const suggestionService = service('dwrCoachingOVService', {
  count: reads('getSuggCount', 'suggestions', '$bid $otype $session', { count: as<number>('result') }),
  suggestions: reads('getSuggList', 'suggestions', `$bid ${pageParams} $otype $session`, {
    rows: 'schRes: id title text sender date class',
  }),
});
/** The sender's name and class, "Meera Das@7-B". Calls have to send it, but the server goes by the session alone. */
export const senderText = (name: string, place: string) => `${name}@${place}`;
/** The suggestion box of a student, who also sees the suggestions that he or she has sent before. */
export const suggestionBox = service('dwrFCMService', {
  suggestions: reads('getSuggList', 'student', '$eovid $otype', {
    suggestions: 'fcmBeanList: title=title text=fmsg time=notDt',
  }),
  addSuggestion: adds('addSuggestion', 'student', 'title text $bid $eovid sender $otype'),
});
/** Students of coaching institutes send their suggestions to another service. */
export const coachingSuggestionBox = service(
  'dwrCoachingOVService',
  { addSuggestion: adds('addSuggestion', 'student', 'title text $bid $eovid $name $sid $otype') },
  { onlyFor: orgTypes.coaching },
);
