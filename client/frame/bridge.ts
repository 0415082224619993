/**
 * What other windows ask of this page: records on `callQueue`, each the name of a function and its list. The page
 * offers functions by name; the back key, push messages and answers of database jobs come this way.
 */
import type { CallRecord } from '../shell/database.ts';

type Callback = (list: unknown[]) => unknown;
const offered = new Map<string, Callback>();
const waiting: CallRecord[] = [];
let due = false;

const turn = new MessageChannel();
turn.port1.onmessage = () => {
  due = false;
  for (let record = waiting.shift(); record; record = waiting.shift()) call(record);
};
function call({ success, param }: CallRecord) {
  const callback = offered.get(String(success));
  if (!callback) return window.alert(`Not match found-${success}`);
  try {
    void Promise.resolve(callback(copyLists(param ?? []))).catch(console.error);
  } catch (error) {
    // One failed callback must not keep the others, or the back key, from coming through.
    console.error(error);
  }
}
/** Lists are copied, also lists in lists. The rows of a database job are one with an `item` function, which a copy would lack. */
const copyLists = (list: readonly unknown[]): unknown[] =>
  list.map(item => (Array.isArray(item) && !('item' in item) ? copyLists(item) : item));

export const callQueue: CallRecord[] = [];
callQueue.push = (...records) => {
  const length = waiting.push(...records);
  if (!due) turn.port2.postMessage(0);
  due = true;
  return length;
};

/** Functions that other windows may call by these names. */
export function offer(callbacks: Record<string, Callback>) {
  for (const [name, callback] of Object.entries(callbacks)) offered.set(name, callback);
}
