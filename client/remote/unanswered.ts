/**
 * Stores the keys of calls that the server has not answered. When a reply was lost and the person sends the same call
 * again, even after closing the page, the call gets the same key: so the server knows that it has saved this already.
 *
 * A record that a form adds has a key of its own, the entry's key. It stays the same when the person corrects the text
 * before sending it again.
 */
import { storage } from '../device/storage.ts';

const storageKey = 'unanswered';
const minute = 60_000;

interface StoredKey {
  key: string;
  /** When the key was made. */
  time: number;
  /** The name that a form has given to its new record. Only the key of an entry has one. */
  entry?: string | undefined;
}
/** The stored keys, by the hash of the call or of the entry. */
type Keys = Record<string, StoredKey>;
/** Versions up to 1.9 stored a key as a list. Some had the address of the call in it, before the name of the entry. */
type StoredByOldVersion = [key: string, time: number, ...addressAndEntry: string[]];
function toStoredKey(stored: StoredKey | StoredByOldVersion): StoredKey {
  if (!Array.isArray(stored)) return stored;
  const [key, time, ...addressAndEntry] = stored;
  // An entry's name has a space, as in "1 notice". An address has none.
  return { key, time, entry: addressAndEntry.find(text => text.includes(' ')) };
}

/**
 * An entry's key lasts for 12 hours, as long as the server stores its replies. Other keys last for half an hour,
 * because the same call later is meant to save something new.
 */
const lifetimeOf = ({ entry }: StoredKey) => (entry ? 12 * 60 : 30) * minute;

/** The device stores this hash of a call, and not what people have written. Two sums make equal hashes unlikely. */
function hashOf(text: string) {
  let first = 0xdeadbeef;
  let second = 0x41c6ce57;
  for (let index = 0; index < text.length; index++) {
    const letter = text.charCodeAt(index);
    // Large odd factors give similar texts very different sums.
    first = Math.imul(first ^ letter, 2654435761);
    second = Math.imul(second ^ letter, 1597334677);
  }
  return `${(first >>> 0).toString(36)}${(second >>> 0).toString(36)}`;
}

/** Reads the keys that are still valid, lets `change` alter them, and stores them again. */
function changeKeys(change: (keys: Keys) => void) {
  const keys: Keys = {};
  const storedKeys = storage.read<Record<string, StoredKey | StoredByOldVersion>>(storageKey) ?? {};
  for (const [hash, value] of Object.entries(storedKeys)) {
    const stored = toStoredKey(value);
    if (stored.time > Date.now() - lifetimeOf(stored)) keys[hash] = stored;
  }
  change(keys);
  try {
    if (Object.keys(keys).length) storage.write(storageKey, keys);
    else storage.remove(storageKey);
  } catch {
    // A device without space can't store the keys, but the call is sent all the same.
  }
}

/** A call that the server has not answered yet. */
export interface Pending {
  /** The page's account, and the called methods with their arguments, as one text. */
  callText: string;
  /** "noticeService.addNotice" */
  address: string;
  /** The name that a form has given to its new record. */
  entry?: string | undefined;
}
const hashOfEntry = ({ address, entry }: Pending) => (entry ? hashOf(`${address} ${entry}`) : undefined);
const newKey = (): StoredKey => ({ key: crypto.randomUUID(), time: Date.now() });

/**
 * Makes the key of a call that is sent for the first time. For a record that a form adds, it has two parts, as in
 * "3f1c...9ab2.k2x9": the entry's key and the hash of the call. If the person corrects the text before sending it again,
 * only the second part changes. So the server recognises the entry.
 */
function createKey(keys: Keys, call: Pending, callHash: string): StoredKey {
  const entryHash = hashOfEntry(call);
  if (!entryHash) return newKey();
  const entryKey = { ...(keys[entryHash] ?? newKey()), entry: call.entry };
  keys[entryHash] = entryKey;
  return { key: `${entryKey.key}.${callHash}`, time: Date.now() };
}
/** The key to send with a call: the stored one if the same call had no answer, else a new one. */
export function keyFor(call: Pending): string {
  const callHash = hashOf(call.callText);
  let key = '';
  changeKeys(keys => {
    keys[callHash] ??= createKey(keys, call, callHash);
    key = keys[callHash].key;
  });
  return key;
}
/** Has to be called when the person discards a form's input: the form's next entry then counts as a new one. */
export const forgetEntry = (entry: string) =>
  changeKeys(keys => {
    for (const [hash, stored] of Object.entries(keys)) {
      if (stored.entry === entry) delete keys[hash];
    }
  });

/** Has to be called when the server has answered a call: the same call then counts as a new one. */
export const forgetCall = (call: Pending) =>
  changeKeys(keys => {
    delete keys[hashOf(call.callText)];
    const entryHash = hashOfEntry(call);
    if (entryHash) delete keys[entryHash];
  });
