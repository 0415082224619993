/** The SMS that the demo's branches have sent. */
import { dayLength, now } from '../domain/clock.ts';
import { store } from '../store/store.ts';

interface PastSms {
  text: string;
  daysAgo: number;
  /** The number of people to whom the SMS went. */
  recipients: number;
  /** How many SMS the branch could still send after that. */
  smsLeft: number;
}
/** The SMS are added from the oldest to the newest, because each sets how many the branch has left today. */
export function addSms(branch: number, { text, daysAgo, recipients, smsLeft }: PastSms) {
  const time = now() - daysAgo * dayLength;
  store.addWithoutId('sms', { branch, time, text, used: recipients, balance: smsLeft });
  store.run('update branch set sms_left = ? where id = ?', smsLeft, branch);
}
