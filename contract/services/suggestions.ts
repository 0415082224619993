/** What students suggest to their institute. */
import { as, method, service } from '../service.ts';

export const suggestionService = service('dwrCoachingOVService', {
  getSuggCount: method('mnMnu_24', '$bid $otype $session', { result: as<number>() }),
  getSuggList: method('mnMnu_24', '$bid direction anchor $otype $session', {
    schRes: 'id title text sender date class',
  }),
});
