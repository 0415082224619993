/**
 * Lets other windows call functions of this page: they push a function's name and its arguments onto `callQueue`. The
 * shell passes the back key, push messages and the answers of database jobs on in this way.
 */
import type { CallRecord } from '../shell/database.ts';

type Callback = (args: unknown[]) => unknown;
const offered = new Map<string, Callback>();
const waiting: CallRecord[] = [];
let isScheduled = false;

/** A message to this channel runs the waiting calls in a task of their own, without the delay of a timer. */
const scheduler = new MessageChannel();
scheduler.port1.onmessage = () => {
  isScheduled = false;
  for (let record = waiting.shift(); record; record = waiting.shift()) call(record);
};
/** Calls the function whose name the record has in `success`, with the arguments in `param`. */
function call({ success: name, param: args }: CallRecord) {
  const callback = offered.get(String(name));
  if (!callback) return window.alert(`Not match found-${name}`);
  try {
    void Promise.resolve(callback(copyLists(args ?? []))).catch(console.error);
  } catch (error) {
    // One failed callback must not keep the others, or the back key, from coming through.
    console.error(error);
  }
}
/**
 * Copies the sender's lists, so that a callback can change its arguments. Lists within them are copied too, but not the
 * rows of a database job: a copy would lack their function `item`.
 */
const copyLists = (list: readonly unknown[]): unknown[] =>
  list.map(item => (Array.isArray(item) && !('item' in item) ? copyLists(item) : item));

/** Other windows push records onto this list. It stays empty: `push` makes this page call their functions instead. */
export const callQueue: CallRecord[] = [];
callQueue.push = (...records) => {
  const length = waiting.push(...records);
  if (!isScheduled) scheduler.port2.postMessage(0);
  isScheduled = true;
  return length;
};

/** Lets other windows call these functions by their names. */
export function offer(callbacks: Record<string, Callback>) {
  for (const [name, callback] of Object.entries(callbacks)) offered.set(name, callback);
}
