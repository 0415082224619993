/**
 * Codes of six digits, sent by SMS, that confirm an action which can't be undone, such as deleting bookings or changing
 * the number for the sign-in. Each works only for the account that asked for it, and for the action that the SMS names.
 */
import { randomInt } from 'node:crypto';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { maySendToUnproved, noteSentToUnproved } from './attempts.ts';
import { minute, now } from './clock.ts';
import { sendAtOnce } from './outbox.ts';
import { hashCode, matchesCode } from './secrets.ts';
import { isTrialBranch } from './signin.ts';

const codeLife = 10 * minute;
const mostTries = 5;
/**
 * The time between two codes for the same action. Without it, somebody could ask for new codes until a guess is right.
 */
const pauseMs = 30_000;
/** For how many actions an account can have codes at the same time. More would let it flood somebody else's phone. */
const mostWaiting = 10;

/**
 * Sends a code for an action, which the message names, such as "sign in with the number 9000000002". `to` is the
 * caller's own number, or one that the caller has to prove. Returns "ready" when the person has a code that can be
 * tried, "later" when a new one can only be sent later, and "unsent" when the message could not be sent.
 */
export async function sendConfirmation(
  caller: Caller,
  action: string,
  to: string,
): Promise<'ready' | 'later' | 'unsent'> {
  // Strangers can sign in to the trial branch. They must not be able to send messages to any number.
  if (isTrialBranch(caller.branch)) return 'unsent';
  const code = String(randomInt(1_000_000)).padStart(6, '0');
  const hash = await hashCode(code, { queue: caller.phone });
  const outcome = store.transaction(() => saveCode(caller, action, hash, to), caller.organisation);
  if (outcome !== 'new') return outcome;
  if (await sendAtOnce(to, 'sms', `${code} is the password to ${action}. It is valid for 10 minutes.`)) {
    if (to !== caller.phone) noteSentToUnproved(to, caller.account);
    return 'ready';
  }
  // The person never got this code. It is deleted, so that they can ask for another one at once.
  useConfirmation(caller, action, hash);
  return 'unsent';
}
function saveCode({ account, phone }: Caller, action: string, hash: string, to: string) {
  store.run('delete from confirmation where sent < ?', now() - codeLife);
  const waiting = store.all<{ what: string; tries: number; sent: number }>(
    'select what, tries, sent from confirmation where account = ?',
    account,
  );
  const earlier = waiting.find(({ what }) => what === action);
  if (!earlier && waiting.length >= mostWaiting) return 'later';
  if (to !== phone && !maySendToUnproved(account)) return 'later';
  const wasJustSent = earlier && earlier.sent >= now() - pauseMs;
  if (wasJustSent) return earlier.tries < mostTries ? 'ready' : 'later';
  store.run(
    `insert into confirmation(account, what, hash, sent) values (?, ?, ?, ?)
     on conflict(account, what) do update set hash = excluded.hash, sent = excluded.sent, tries = 0`,
    account,
    action,
    hash,
    now(),
  );
  return 'new';
}
/**
 * Returns the hash of the code that was sent if the typed one is right, else undefined. The try is counted before the
 * slow comparison, so that tries at the same time can't exceed the limit.
 */
export async function tryConfirmation({ account, phone }: Caller, action: string, code: string) {
  const sent = store.one<{ hash: string }>(
    `update confirmation set tries = tries + 1 where account = ? and what = ? and tries < ? and sent > ?
     returning hash`,
    account,
    action,
    mostTries,
    now() - codeLife,
  );
  return sent && (await matchesCode(code.trim(), sent.hash, { queue: phone })) ? sent.hash : undefined;
}
/** Deletes a code, which works only once. Returns false when another call has used it already. */
export const useConfirmation = ({ account }: Caller, action: string, hash: string) =>
  store.run('delete from confirmation where account = ? and what = ? and hash = ?', account, action, hash) > 0;
