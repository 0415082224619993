/** What students suggest to their institute. */
import { as, method, service } from '../service.ts';

export const suggestionService = service('dwrCoachingOVService', {
  getSuggCount: method('mnMnu_24', '$bid $otype $session', { result: as<number>() }),
  getSuggList: method('mnMnu_24', '$bid direction anchor $otype $session', {
    schRes: 'id title text sender date class',
  }),
});
/** The student's own. */
export const suggestionBox = service('dwrFCMService', {
  getSuggList: method('student', '$eovid $otype', { fcmBeanList: 'title=title text=fmsg time=notDt' }),
  addSuggestion: method('student', 'title text $bid $eovid sender $otype'),
});
/** Coaching students write to another service. */
export const coachingBox = service(
  'dwrCoachingOVService',
  { addSuggestion: method('student', 'title text $bid $eovid $name $sid $otype') },
  'Orvell',
  'C',
);
