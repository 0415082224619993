/**
 * Keys of writing calls that had no answer yet. The same call gets the same key until the server has answered, also after
 * the page was closed: so the server saves once what a person sends twice because the first reply was lost. What a form
 * adds has one key for as long as the form holds it, whatever its words: so a corrected second try adds nothing either.
 */
import { storage } from '../device/storage.ts';

const place = 'unanswered';
const minute = 60_000;

/** The key of a call without an answer, and since when it has been used. */
interface Held {
  key: string;
  time: number;
  /** The form's name for the record that it adds, where the key belongs to that and not to the words. */
  entry?: string | undefined;
}
type Keys = Record<string, Held>;
/** What versions until 1.9 left on the device. */
type Former = [key: string, time: number, entry?: string];
const fromBefore = (held: Held | Former): Held =>
  Array.isArray(held) ? { key: held[0], time: held[1], entry: held[2] } : held;

/** The same words later are meant anew. An entry is the same as long as the server remembers its replies. */
const memoryOf = ({ entry }: Held) => (entry ? 12 * 60 : 30) * minute;

/** Names a call without keeping what was written. */
function nameOf(call: string) {
  let a = 0xdeadbeef;
  let b = 0x41c6ce57;
  for (let at = 0; at < call.length; at++) {
    const sign = call.charCodeAt(at);
    a = Math.imul(a ^ sign, 2654435761);
    b = Math.imul(b ^ sign, 1597334677);
  }
  return `${(a >>> 0).toString(36)}${(b >>> 0).toString(36)}`;
}

function change(work: (keys: Keys) => void) {
  const keys: Keys = {};
  for (const [name, stored] of Object.entries(storage.read<Record<string, Held | Former>>(place) ?? {})) {
    const held = fromBefore(stored);
    if (held.time > Date.now() - memoryOf(held)) keys[name] = held;
  }
  work(keys);
  try {
    if (Object.keys(keys).length) storage.write(place, keys);
    else storage.remove(place);
  } catch {
    // A full device: the call goes out all the same.
  }
}

/** A call on its way: its address is the service and the method, as "noticeService.addNotice". */
export interface Pending {
  words: string;
  address: string;
  /** The form's name for the record that it adds. */
  entry?: string | undefined;
}
const entryNameOf = ({ address, entry }: Pending) => (entry ? nameOf(`${address} ${entry}`) : undefined);
const newKey = (): Held => ({ key: crypto.randomUUID(), time: Date.now() });

export function keyFor(call: Pending): string {
  const byWords = nameOf(call.words);
  const byEntry = entryNameOf(call);
  let key = '';
  change(keys => {
    if (byEntry && !keys[byWords]) {
      const ofEntry = { ...(keys[byEntry] ?? newKey()), entry: call.entry };
      keys[byEntry] = ofEntry;
      // The server sees by its beginning that other words are the same entry.
      keys[byWords] = { ...newKey(), key: `${ofEntry.key}.${byWords}` };
    }
    keys[byWords] ??= newKey();
    key = keys[byWords].key;
  });
  return key;
}
/** The person gave up what a form held: what is written there next is something else. */
export const forgetEntry = (entry: string) =>
  change(keys => {
    for (const [name, held] of Object.entries(keys)) {
      if (held.entry === entry) delete keys[name];
    }
  });

/** The server has answered. */
export const answered = (call: Pending) =>
  change(keys => {
    delete keys[nameOf(call.words)];
    delete keys[entryNameOf(call) ?? ''];
  });
