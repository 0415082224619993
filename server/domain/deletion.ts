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

/** A new code; `hash` takes a while, so it is made before anything is saved. */
export async function makeDeletionCode() {
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  return { code, hash: await hashCode(code) };
}
/** Answers whether the person now has a code that can be tried. */
export function sendDeletionCode({ account, phone }: Caller, { code, hash }: { code: string; hash: string }) {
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
/** Answers the hash of the code that was sent, when it is this one. The try counts before the slow comparison. */
export async function tryDeletionCode({ account }: Caller, code: string) {
  const sent = store.one<{ hash: string }>(
    'update deletion_code set tries = tries + 1 where account = ? and tries < ? and sent > ? returning hash',
    ...[account, most, now() - life],
  );
  return sent && (await matchesCode(code.trim(), sent.hash)) ? sent.hash : undefined;
}
/** A code is good for one deletion. */
export const useDeletionCode = ({ account }: Caller, hash: string) =>
  store.run('delete from deletion_code where account = ? and hash = ?', account, hash) > 0;
