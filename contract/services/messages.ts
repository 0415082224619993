/** The SMS that a branch sends, and those that it has sent. */
import { pageParams } from '../pages.ts';
import { adds, as, reads, service } from '../service.ts';

export const messageService = service('dwrCoachingOVService', {
  count: reads('getSmsTrackCount', 'sentSms', '$bid $otype', { count: as<number>('result') }),
  messages: reads('getSmsTrack', 'sentSms', `$bid ${pageParams} $otype`, {
    rows: 'schRes: date text used balance? id',
  }),
  /** `audience`: "A" all, "S" students, "T" staff, "C" the class `to`, "E" the place, "X" the numbers, joined by ",". */
  send: adds('sendSms', ['enquiries', 'addSms'], 'audience text:words1000 to class $bid $hbid $otype $eovid $session'),
});
