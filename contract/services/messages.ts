/** Sends SMS from a branch, and lists the SMS that it has sent. */
import { pageParams } from '../pages.ts';
import { adds, as, reads, service } from '../service.ts';

const audience = 'audience:everybody-A|students-S|staff-T|class-C|place-E|numbers-X';

export const messageService = service('dwrCoachingOVService', {
  count: reads('getSmsTrackCount', 'sentSms', '$bid $otype', { count: as<number>('result') }),
  /**
   * `used` is the number of phones that the text was sent to, `balance` how many SMS the branch had left afterwards.
   */
  messages: reads('getSmsTrack', 'sentSms', `$bid ${pageParams} $otype`, {
    rows: 'schRes: date text used balance? id',
  }),
  /**
   * `to` is the id of the class or place, or a list of phone numbers: "9000000001,9000000002". For the other
   * audiences pages send "0". The server ignores `class`.
   */
  send: adds(
    'sendSms',
    ['enquiries', 'addSms'],
    `${audience} text:words1000 to class $bid $hbid $otype $eovid $session`,
  ),
});
