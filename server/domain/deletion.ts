/** Deleting bookings needs a one-time password, sent to whoever wants to delete. It is good for that person alone. */
import { randomInt } from 'node:crypto';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { sendOut } from './outbox.ts';
import { hashCode, matchesCode } from './secrets.ts';

const life = 10 * 60_000;
const most = 5;
/** A new code doesn't come sooner, so that codes can't be asked for until one is guessed. */
const pause = 30_000;

/** Answers whether the person now has a code that can be tried. */
export async function sendDeletionCode({ account, phone }: Caller) {
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const hash = await hashCode(code);
  const isNew = store.run(
    `insert into deletion_code(account, hash, sent) values (?, ?, ?)
     on conflict(account) do update set hash = excluded.hash, sent = excluded.sent, tries = 0
       where deletion_code.sent < ?`,
    ...[account, hash, now(), now() - pause],
  );
  if (isNew)
    sendOut(phone, 'sms', `${code} is the password to delete transaction records. It is valid for 10 minutes.`);
  return isNew || !!store.one('select 1 from deletion_code where account = ? and tries < ?', account, most);
}
export async function matchesDeletionCode({ account }: Caller, code: string) {
  // The try counts before the slow comparison.
  const sent = store.one<{ hash: string }>(
    'update deletion_code set tries = tries + 1 where account = ? and tries < ? and sent > ? returning hash',
    ...[account, most, now() - life],
  );
  if (!sent || !(await matchesCode(code.trim(), sent.hash))) return false;
  return store.run('delete from deletion_code where account = ? and hash = ?', account, sent.hash) > 0;
}
