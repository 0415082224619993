/**
 * Limits how much of the server one person can use, so that it stays fast for all others. The limits for a single
 * request are in `contract/wire.ts`. In this file `who` is a person's phone number, or the network address of somebody
 * who has not signed in. Work that the server does by itself has a name instead, such as "mail".
 */
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { hour, now } from './clock.ts';

const megabyte = 1_000_000;

/** A request can have several calls. When their replies together are longer than this, the other calls are refused. */
export const longestReply = 8 * megabyte;

/** What one person can have open at a time: bytes of replies that are being sent, uploads, and streams for news. */
const mostHeld = { replies: 4 * longestReply, uploads: 8, streams: 20 };
type Held = keyof typeof mostHeld;
const heldNow = new Map<string, number>();

export const mayHold = (what: Held, who: string) => (heldNow.get(`${what} ${who}`) ?? 0) < mostHeld[what];
/** Counts something as held by a person, until the returned function is called. Calling it twice does no harm. */
export function hold(what: Held, who: string, amount = 1) {
  const name = `${what} ${who}`;
  const change = (by: number) => {
    const sum = (heldNow.get(name) ?? 0) + by;
    if (sum > 0) heldNow.set(name, sum);
    else heldNow.delete(name);
  };
  change(amount);
  let isHeld = true;
  return () => {
    if (isHeld) change(-amount);
    isHeld = false;
  };
}

/** A queue in which people take turns: after one task a person goes to the end, and the person's other tasks wait. */
class Rotation {
  readonly #waiting = new Map<string, (() => void)[]>();
  get isEmpty() {
    return !this.#waiting.size;
  }
  add(who: string, begin: () => void) {
    const queue = this.#waiting.get(who);
    if (queue) queue.push(begin);
    else this.#waiting.set(who, [begin]);
  }
  /** Removes and returns the next task of the first person who is not in `busy`. */
  take(busy?: ReadonlySet<string>) {
    for (const [who, [begin, ...others]] of this.#waiting) {
      if (busy?.has(who)) continue;
      this.#waiting.delete(who);
      // A map lists its keys in the order in which they were set, so this puts the person at the end.
      if (others.length) this.#waiting.set(who, others);
      return { who, begin: begin! };
    }
    return undefined;
  }
}
const calls = new Rotation();
/**
 * Resolves when it is this person's turn to have a call answered. Calls keep the process busy, so without turns
 * everybody would wait for a person who sends hundreds of them.
 */
export const waitForTurn = (who: string) =>
  new Promise<void>(begin => {
    if (calls.isEmpty) setImmediate(giveTurn);
    calls.add(who, begin);
  });
function giveTurn() {
  const next = calls.take();
  // `setImmediate` lets the process receive new requests between two calls.
  if (!calls.isEmpty) setImmediate(giveTurn);
  next?.begin();
}

/**
 * Hashes of PINs and passwords are slow on purpose, and use the same threads as reading files. So only two run at once,
 * and only one for each phone number or stranger.
 */
const mostHashes = 2;
const hashes = new Rotation();
const hashingNow = new Set<string>();
/** Runs `work`, which hashes a PIN or password, when it is this person's turn. */
export async function hashInTurn<T>(who: string, work: () => Promise<T>): Promise<T> {
  await new Promise<void>(begin => {
    hashes.add(who, begin);
    beginHashes();
  });
  try {
    return await work();
  } finally {
    hashingNow.delete(who);
    beginHashes();
  }
}
function beginHashes() {
  while (hashingNow.size < mostHashes) {
    const next = hashes.take(hashingNow);
    if (!next) return;
    hashingNow.add(next.who);
    next.begin();
  }
}

/**
 * The limits for an hour: the bytes that a person sends with calls, the PINs and passwords that a person sets, and the
 * mails of a branch to one address. Somebody who writes all the time sends about a thousandth of those bytes.
 */
const mostInAnHour = { sent: 40 * megabyte, secrets: 10, mails: 20 };
let countsOfHour = new Map<string, number>();
let countedSince = 0;
/** Adds an amount to what somebody has used in this hour, and returns whether the sum is within the limit. */
function countUse(what: keyof typeof mostInAnHour, who: string, amount: number) {
  // The difference is negative when the clock was set back: then the counts start again, too.
  if (Math.abs(now() - countedSince) > hour) {
    countsOfHour = new Map();
    countedSince = now();
  }
  const name = `${what} ${who}`;
  const sum = (countsOfHour.get(name) ?? 0) + amount;
  countsOfHour.set(name, sum);
  return sum <= mostInAnHour[what];
}
// Each call of these functions counts as a use, even when it returns false.
export const maySend = (who: string, bytes: number) => countUse('sent', who, bytes);
export const mayChangeSecret = (number: string) => countUse('secrets', number, 1);
export const mayMail = (branch: number, address: string) => countUse('mails', `${branch} ${address}`, 1);

/** The room that a file's preview and its record take beside its own bytes. */
const roomBesideBytes = 50_000;
/** Staff have 50 times the room of a student, because they store files for whole classes. */
const staffFactor = 50;
/** Whether a person has room for another file of this size. */
export function hasRoom({ person, student }: Caller, bytes: number) {
  const { size, files } = store.one<{ size: number; files: number }>(
    `select coalesce(sum(size), 0) size, count(*) files from file
     where account in (select id from account where person = ?)`,
    person,
  )!;
  const gigabytes = settings.storage * (student ? 1 : staffFactor);
  return size + files * roomBesideBytes + bytes <= gigabytes * 1000 * megabyte;
}
