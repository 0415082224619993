/** Sends SMS from a branch, and lists those that it has sent. */
import { pageParams } from '../pages.ts';
import { adds, as, reads, service } from '../service.ts';

export const messageService = service('dwrCoachingOVService', {
  count: reads('getSmsTrackCount', 'sentSms', '$bid $otype', { count: as<number>('result') }),
  messages: reads('getSmsTrack', 'sentSms', `$bid ${pageParams} $otype`, {
    rows: 'schRes: date text used balance? id',
  }),
  /** `to`: the id of the class or place, or the numbers, joined by ",". */
  send: adds(
    'sendSms',
    ['enquiries', 'addSms'],
    'audience:everybody-A|students-S|staff-T|class-C|place-E|numbers-X text:words1000 to class $bid $hbid $otype $eovid $session',
  ),
});
