/**
 * What can't be mended needs a one-time password: deleting bookings, or another number to sign in with. It is good for
 * the person who asked for it, and for that one thing, which the message names.
 */
import { randomInt } from 'node:crypto';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { mayAskElsewhere, noteAskedElsewhere } from './attempts.ts';
import { minute, now } from './clock.ts';
import { sendAtOnce } from './outbox.ts';
import { hashCode, matchesCode } from './secrets.ts';
import { isTrialBranch } from './signin.ts';

const codeLife = 10 * minute;
const mostTries = 5;
/** A new code doesn't come sooner, so that codes can't be asked for until one is guessed. */
const pauseMs = 30_000;
/** As many things can wait for their code: numbers of strangers are not to be flooded. */
const mostWaiting = 10;

/** Answers "sent" when the person has a code that can be tried, "unsent" when no gateway has taken it. */
export async function sendConfirmation(caller: Caller, what: string, to: string): Promise<'sent' | 'soon' | 'unsent'> {
  if (isTrialBranch(caller.branch)) return 'unsent';
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const hash = await hashCode(caller.phone, code);
  const outcome = store.transaction(() => saveCode(caller, what, hash, to), caller.organisation);
  if (outcome !== 'new') return outcome;
  if (await sendAtOnce(to, 'sms', `${code} is the password to ${what}. It is valid for 10 minutes.`)) {
    if (to !== caller.phone) noteAskedElsewhere(to, caller.account);
    return 'sent';
  }
  useConfirmation(caller, what, hash);
  return 'unsent';
}
function saveCode({ account, phone }: Caller, what: string, hash: string, to: string) {
  store.run('delete from confirmation where sent < ?', now() - codeLife);
  const left = store.all<{ what: string; tries: number }>(
    'select what, tries from confirmation where account = ?',
    account,
  );
  const known = left.find(one => one.what === what);
  if (!known && left.length >= mostWaiting) return 'soon';
  if (to !== phone && !mayAskElsewhere(account)) return 'soon';
  const isNew = store.run(
    `insert into confirmation(account, what, hash, sent) values (?, ?, ?, ?)
     on conflict(account, what) do update set hash = excluded.hash, sent = excluded.sent, tries = 0
       where confirmation.sent < ?`,
    account,
    what,
    hash,
    now(),
    now() - pauseMs,
  );
  if (isNew) return 'new';
  return known!.tries < mostTries ? 'sent' : 'soon';
}
/** Answers the hash of the code that was sent, when it is this one. The try counts before the slow comparison. */
export async function tryConfirmation({ account, phone }: Caller, what: string, code: string) {
  const sent = store.one<{ hash: string }>(
    `update confirmation set tries = tries + 1 where account = ? and what = ? and tries < ? and sent > ?
     returning hash`,
    account,
    what,
    mostTries,
    now() - codeLife,
  );
  return sent && (await matchesCode(phone, code.trim(), sent.hash)) ? sent.hash : undefined;
}
/** A code is good once. */
export const useConfirmation = ({ account }: Caller, what: string, hash: string) =>
  store.run('delete from confirmation where account = ? and what = ? and hash = ?', account, what, hash) > 0;
