/**
 * Keys of writing calls that had no answer yet. The same call gets the same key until the server has answered, also after
 * the page was closed: so the server saves once what a person sends twice because the first reply was lost. What a form
 * adds has one key for as long as the form holds it, whatever its words: so a corrected second try adds nothing either.
 */
import type { Effect } from '../../contract/service.ts';
import { storage } from '../device/storage.ts';

const place = 'unanswered';
const minute = 60_000;
/** The same words later are meant anew. An entry is the same as long as the server remembers its replies. */
const memoryOf = (entry?: string) => (entry ? 12 * 60 : 30) * minute;
type Keys = Record<string, [key: string, time: number, address: string, entry?: string | undefined]>;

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
    ([, [, time, , entry]]) => time > Date.now() - memoryOf(entry),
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

function forget(keys: Keys, isMeant: (key: Keys[string], name: string) => boolean) {
  for (const [name, key] of Object.entries(keys)) {
    if (isMeant(key, name)) delete keys[name];
  }
}

/** A call on its way: its address is the service and the method, as "noticeService.addNotice". */
interface Asked {
  words: string;
  address: string;
  effect: Effect;
  /** What a form calls what it adds. */
  entry?: string | undefined;
}
const serviceOf = (address: string) => address.split('.')[0];
const slotOf = ({ address, effect, entry }: Asked) =>
  effect === 'adds' && entry ? nameOf(`${address} ${entry}`) : undefined;

export function keyFor(asked: Asked): string | undefined {
  const { words, address, effect, entry } = asked;
  if (effect === 'ensures') return undefined;
  const byWords = nameOf(words);
  const slot = slotOf(asked);
  let key = '';
  change(keys => {
    // What is set otherwise now can be set back, and what is taken back can be asked for again, also when nobody hears how
    // this ended: an old reply would only say that it was done.
    if (effect === 'sets') forget(keys, ([, , other, adds], name) => name !== byWords && other === address && !adds);
    if (effect === 'takesBack')
      forget(keys, ([, , other], name) => name !== byWords && serviceOf(other) === serviceOf(address));
    const found = (name: string) => {
      keys[name] ??= [crypto.randomUUID(), Date.now(), address];
      return keys[name];
    };
    if (slot && !keys[byWords]) {
      const held = found(slot);
      held[3] = entry;
      keys[byWords] = [`${held[0]}.${byWords}`, Date.now(), address];
    }
    [key] = found(byWords);
  });
  return key;
}
/** The person gave up what a form held: what is written there next is something else. */
export const forgetEntry = (entry: string) => change(keys => forget(keys, ([, , , other]) => other === entry));

/** The server has answered. */
export const answered = (asked: Asked) =>
  change(keys => {
    delete keys[nameOf(asked.words)];
    delete keys[slotOf(asked) ?? ''];
  });
