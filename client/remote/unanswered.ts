/**
 * Keys of writing calls that had no answer yet. The same call gets the same key until the server has answered, also after
 * the page was closed: so the server saves once what a person sends twice because the first reply was lost. What a form
 * adds has one key for as long as the form holds it, whatever its words: so a corrected second try adds nothing either.
 */
import { storage } from '../device/storage.ts';

const place = 'unanswered';
const minute = 60_000;
/** The same words later are meant anew. An entry is the same as long as the server remembers its replies. */
const memoryOf = (entry?: string) => (entry ? 12 * 60 : 30) * minute;
type Keys = Record<string, [key: string, time: number, entry?: string | undefined]>;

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
  const keys = Object.entries(storage.read<Keys>(place) ?? {}).filter(
    ([, [, time, entry]]) => time > Date.now() - memoryOf(entry),
  );
  const left = Object.fromEntries(keys);
  work(left);
  try {
    if (Object.keys(left).length) storage.write(place, left);
    else storage.remove(place);
  } catch {
    // A full device: the call goes out all the same.
  }
}

/** A call on its way: its address is the service and the method, as "noticeService.addNotice". */
interface Asked {
  words: string;
  address: string;
  /** What a form calls what it adds. */
  entry?: string | undefined;
}
const slotOf = ({ address, entry }: Asked) => (entry ? nameOf(`${address} ${entry}`) : undefined);

export function keyFor(asked: Asked): string {
  const { words, entry } = asked;
  const byWords = nameOf(words);
  const slot = slotOf(asked);
  let key = '';
  change(keys => {
    const found = (name: string) => {
      keys[name] ??= [crypto.randomUUID(), Date.now()];
      return keys[name];
    };
    if (slot && !keys[byWords]) {
      const held = found(slot);
      held[2] = entry;
      keys[byWords] = [`${held[0]}.${byWords}`, Date.now()];
    }
    [key] = found(byWords);
  });
  return key;
}
/** The person gave up what a form held: what is written there next is something else. */
export const forgetEntry = (entry: string) =>
  change(keys => {
    for (const [name, [, , other]] of Object.entries(keys)) {
      if (other === entry) delete keys[name];
    }
  });

/** The server has answered. */
export const answered = (asked: Asked) =>
  change(keys => {
    delete keys[nameOf(asked.words)];
    delete keys[slotOf(asked) ?? ''];
  });
