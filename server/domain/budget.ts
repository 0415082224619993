/**
 * What one person may take of the server, so that nobody can close it for the others. What a request may hold is in
 * `contract/wire.ts`; everything else that could grow without end has its measure here.
 */
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { hour, now } from './clock.ts';

const megabyte = 1_000_000;

/** What the answers to one request may weigh; the last of them may pass it by its own length. */
export const longestReply = 8 * megabyte;

/** What somebody holds at one moment: bytes of replies that are on their way, uploads, and streams for news. */
const mostHeld = { replies: 4 * longestReply, uploads: 8, streams: 20 };
type Held = keyof typeof mostHeld;
const heldNow = new Map<string, number>();

export const mayHold = (what: Held, who: string) => (heldNow.get(`${what} ${who}`) ?? 0) < mostHeld[what];
/** Counts what somebody holds, until the function that this answers is called. */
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

/** People who wait, each with what they have asked for. Whoever had a turn goes to the end. */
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
  /** The next one who is not among the busy ones, and what begins. */
  take(busy?: ReadonlySet<string>) {
    for (const [who, [begin, ...others]] of this.#waiting) {
      if (busy?.has(who)) continue;
      this.#waiting.delete(who);
      if (others.length) this.#waiting.set(who, others);
      return { who, begin: begin! };
    }
    return undefined;
  }
}
const calls = new Rotation();
/**
 * Calls keep the process busy while they run. Everybody who has one waiting gets a turn in rotation, so that somebody
 * who asks without end waits for the others, and not they for all of that.
 */
export const waitForTurn = (who: string) =>
  new Promise<void>(begin => {
    if (calls.isEmpty) setImmediate(giveTurn);
    calls.add(who, begin);
  });
function giveTurn() {
  const next = calls.take();
  // What has come in meanwhile is heard first.
  if (!calls.isEmpty) setImmediate(giveTurn);
  next?.begin();
}

/**
 * Hashes of what people type are slow on purpose, and run where files are read. So there are never more than these at
 * once, and one for each number, or for each stranger who tries passwords.
 */
const mostHashes = 2;
const hashes = new Rotation();
const hashing = new Set<string>();
export async function hashInTurn<T>(who: string, work: () => Promise<T>): Promise<T> {
  await new Promise<void>(begin => {
    hashes.add(who, begin);
    beginHashes();
  });
  try {
    return await work();
  } finally {
    hashing.delete(who);
    beginHashes();
  }
}
function beginHashes() {
  while (hashing.size < mostHashes) {
    const next = hashes.take(hashing);
    if (!next) return;
    hashing.add(next.who);
    next.begin();
  }
}

/**
 * In an hour: bytes that somebody sends with calls, of which what people type is a thousandth; new PINs and passwords;
 * and mails of a branch to one address.
 */
const mostInAnHour = { sent: 40 * megabyte, secrets: 10, mails: 20 };
let countsOfHour = new Map<string, number>();
let countedSince = 0;
function mayCount(what: keyof typeof mostInAnHour, who: string, amount: number) {
  // Also where a clock was set back.
  if (Math.abs(now() - countedSince) > hour) {
    countsOfHour = new Map();
    countedSince = now();
  }
  const name = `${what} ${who}`;
  const sum = (countsOfHour.get(name) ?? 0) + amount;
  countsOfHour.set(name, sum);
  return sum <= mostInAnHour[what];
}
export const maySend = (who: string, bytes: number) => mayCount('sent', who, bytes);
export const mayChangeSecret = (number: string) => mayCount('secrets', number, 1);
export const mayMail = (branch: number, address: string) => mayCount('mails', `${branch} ${address}`, 1);

/** The preview and the record of a file take room too. */
const roomBesideBytes = 50_000;
/** Staff keep what they give to many. */
const staffFactor = 50;
/** Whether somebody may keep another file. */
export function hasRoom({ person, student }: Caller, bytes: number) {
  const { size, files } = store.one<{ size: number; files: number }>(
    `select coalesce(sum(size), 0) size, count(*) files from file
     where account in (select id from account where person = ?)`,
    person,
  )!;
  const gigabytes = settings.storage * (student ? 1 : staffFactor);
  return size + files * roomBesideBytes + bytes <= gigabytes * 1000 * megabyte;
}
