/** A branch pays for its SMS when it sends them, and gets back what did not arrive. */
import { store } from '../store/store.ts';
import { now } from './clock.ts';

/**
 * Gives a branch one SMS back that could not be delivered. `sms` is the id of the row in the SMS track with which the
 * SMS was paid. All SMS that come back for this row are counted in one new row: its `returned` is the id of the first
 * row, and its `used` is negative.
 */
export function giveBack(sms: number) {
  const { branch, text } = store.one<{ branch: number; text: string }>(
    'select branch, text from sms where id = ?',
    sms,
  )!;
  store.run('update branch set sms_left = sms_left + 1 where id = ?', branch);
  const { left } = store.one<{ left: number }>('select sms_left "left" from branch where id = ?', branch)!;
  if (!store.run('update sms set used = used - 1, balance = ?, time = ? where returned = ?', left, now(), sms)) {
    store.run(
      'insert into sms(branch, time, text, used, balance, returned) values (?, ?, ?, -1, ?, ?)',
      branch,
      now(),
      `Could not be delivered: ${text}`,
      left,
      sms,
    );
  }
}
