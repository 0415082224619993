/** The SMS that a branch sends, and those that it has sent. */
import { as, method, service } from '../service.ts';

export const messageService = service('dwrCoachingOVService', {
  getSmsTrackCount: method('mnMnu_8', '$bid $otype', { result: as<number>() }),
  getSmsTrack: method('mnMnu_8', '$bid direction anchor $otype', { schRes: 'date text used balance? id' }),
  /** `audience`: "A" all, "S" students, "T" staff, "E" the batch `to`, "X" the numbers `to`, joined by ",". */
  sendSms: method(['mnMnu_5', 'mnMnu_15'], 'audience text to class $bid $hbid $otype $eovid $session'),
});
