/** Fills the SMS tracks of the demo's branches. */
import { dayLength, now } from '../domain/clock.ts';
import { store } from '../store/store.ts';

interface PastSms {
  text: string;
  daysAgo: number;
  /** The number of people to whom it went. */
  used: number;
  /** The number of SMS that the branch had left after that. */
  balance: number;
}
export function addSms(branch: number, { text, daysAgo, used, balance }: PastSms) {
  store.addWithoutId('sms', { branch, time: now() - daysAgo * dayLength, text, used, balance });
  store.run('update branch set sms_left = ? where id = ?', balance, branch);
}
