/** What students suggest to their institute. */
import { pageParams } from '../pages.ts';
import { adds, as, reads, service } from '../service.ts';

export const suggestionService = service('dwrCoachingOVService', {
  count: reads('getSuggCount', 'suggestions', '$bid $otype $session', { count: as<number>('result') }),
  suggestions: reads('getSuggList', 'suggestions', `$bid ${pageParams} $otype $session`, {
    rows: 'schRes: id title text sender date class',
  }),
});
/** Whom pages name as the sender: "Meera Das@7-B". The server knows the student from the session. */
export const senderText = (name: string, place: string) => `${name}@${place}`;
/** The student's own. */
export const suggestionBox = service('dwrFCMService', {
  suggestions: reads('getSuggList', 'student', '$eovid $otype', {
    suggestions: 'fcmBeanList: title=title text=fmsg time=notDt',
  }),
  addSuggestion: adds('addSuggestion', 'student', 'title text $bid $eovid sender $otype'),
});
/** Coaching students write to another service. */
export const coachingBox = service(
  'dwrCoachingOVService',
  { addSuggestion: adds('addSuggestion', 'student', 'title text $bid $eovid $name $sid $otype') },
  'Orvell',
  'C',
);
