/**
 * What one person may take of the server, so that nobody can close it for the others. What a request may hold is in
 * `contract/wire.ts`; everything else that could grow without end has its measure here.
 */
import { settings } from '../settings.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';

const megabyte = 1_000_000;
const hour = 3_600_000;

/** What the answers to one request may weigh; the last of them may pass it by its own length. */
export const longestReply = 8 * megabyte;

/** What somebody holds at one moment: bytes of replies that are on their way, uploads, and streams for news. */
const held = { replies: 4 * longestReply, uploads: 8, streams: 20 };
type Held = keyof typeof held;
const holding = new Map<string, number>();

export const mayHold = (what: Held, who: string) => (holding.get(`${what} ${who}`) ?? 0) < held[what];
/** Counts until the answer is called. */
export function hold(what: Held, who: string, amount = 1) {
  const name = `${what} ${who}`;
  const change = (by: number) => {
    const sum = (holding.get(name) ?? 0) + by;
    if (sum > 0) holding.set(name, sum);
    else holding.delete(name);
  };
  change(amount);
  let isHeld = true;
  return () => {
    if (isHeld) change(-amount);
    isHeld = false;
  };
}

/** Who waits for a turn, with what each of them has asked for. Who had one goes to the end. */
const waiting = new Map<string, (() => void)[]>();
/**
 * Calls keep the process busy while they run. Everybody who has one waiting gets a turn in rotation, so that somebody who
 * asks without end waits for the others, and not they for all of that.
 */
export const turn = (who: string) =>
  new Promise<void>(begin => {
    if (!waiting.size) setImmediate(giveTurn);
    const own = waiting.get(who);
    if (own) own.push(begin);
    else waiting.set(who, [begin]);
  });
function giveTurn() {
  const [[who, [begin, ...others]]] = waiting as unknown as [[string, [() => void]]];
  waiting.delete(who);
  if (others.length) waiting.set(who, others);
  // What has come in meanwhile is heard first.
  if (waiting.size) setImmediate(giveTurn);
  begin();
}

/** Bytes that somebody sends with calls in an hour. What people type is a thousandth of it. */
const mostSent = 40 * megabyte;
let sent = new Map<string, number>();
let since = 0;
export function maySend(who: string, bytes: number) {
  if (Math.abs(now() - since) > hour) [sent, since] = [new Map(), now()];
  const sum = (sent.get(who) ?? 0) + bytes;
  sent.set(who, sum);
  return sum <= mostSent;
}

/** Each file takes some room beside its bytes: its preview and its record. */
const beside = 50_000;
/** Whether somebody may keep another file. Staff keep what they give to many. */
export function hasRoom({ person, student }: Caller, bytes: number) {
  const { size, files } = store.one<{ size: number; files: number }>(
    `select coalesce(sum(size), 0) size, count(*) files from file
     where account in (select id from account where person = ?)`,
    person,
  )!;
  return size + files * beside + bytes <= settings.storage * (student ? 1 : 50) * 1000 * megabyte;
}
