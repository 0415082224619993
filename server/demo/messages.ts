/** Fills the SMS tracks of the demo's branches. */
import { dayLength, now } from '../domain/clock.ts';
import { store } from '../store/store.ts';

export function addSms(branch: number, text: string, used: number, left: number, daysAgo: number) {
  store.addWithoutId('sms', { branch, time: now() - daysAgo * dayLength, text, used, balance: left });
  store.run('update branch set sms_left = ? where id = ?', left, branch);
}
