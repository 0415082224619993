/** The SMS that a branch has sent. */
import { as, method, service } from '../service.ts';

export const messageService = service('dwrCoachingOVService', {
  getSmsTrackCount: method('mnMnu_8', '$bid $otype', { result: as<number>() }),
  getSmsTrack: method('mnMnu_8', '$bid direction anchor $otype', { schRes: 'date text used balance? id' }),
});
