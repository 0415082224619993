/** A branch has a balance of SMS. Each SMS that it sends is taken from the balance, and given back if not delivered. */
import { store } from '../store/store.ts';
import { now } from './clock.ts';

/**
 * Gives a branch back one SMS. The table `sms` has a row for each text that a branch has sent, with the number of SMS
 * paid for it. `paidRow` is the id of that row. All SMS that come back for it are counted in one more row, where
 * `returned` is `paidRow` and `used` is negative.
 */
export function giveBackSms(paidRow: number) {
  const { branch, text } = store.one<{ branch: number; text: string }>(
    'select branch, text from sms where id = ?',
    paidRow,
  )!;
  store.run('update branch set sms_left = sms_left + 1 where id = ?', branch);
  const { left } = store.one<{ left: number }>('select sms_left "left" from branch where id = ?', branch)!;
  const updatedRows = store.run(
    'update sms set used = used - 1, balance = ?, time = ? where returned = ?',
    left,
    now(),
    paidRow,
  );
  if (!updatedRows) {
    store.run(
      'insert into sms(branch, time, text, used, balance, returned) values (?, ?, ?, -1, ?, ?)',
      branch,
      now(),
      `Could not be delivered: ${text}`,
      left,
      paidRow,
    );
  }
}
