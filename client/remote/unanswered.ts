/**
 * Keys of writing calls that had no answer yet. The same call gets the same key until the server has answered, also after
 * the page was closed: so the server saves once what a person sends twice because the first reply was lost. What a form
 * adds has one key for as long as the form holds it, whatever its words: so a corrected second try adds nothing either.
 */
import { kept } from '../device/kept.ts';

const place = 'unanswered';
const minute = 60_000;
/** The same words later are meant anew. An entry is the same as long as the server remembers its replies. */
const memoryOf = (entry?: string) => (entry ? 12 * 60 : 30) * minute;
type Keys = Record<string, [key: string, time: number, address: string, entry?: string | undefined]>;

/** Names a call without keeping what was written. */
function nameOf(call: string) {
  let [a, b] = [0xdeadbeef, 0x41c6ce57];
  for (let at = 0; at < call.length; at++) {
    const sign = call.charCodeAt(at);
    a = Math.imul(a ^ sign, 2654435761);
    b = Math.imul(b ^ sign, 1597334677);
  }
  return `${(a >>> 0).toString(36)}${(b >>> 0).toString(36)}`;
}

function change(work: (keys: Keys) => void) {
  const keys = Object.entries(kept.read<Keys>(place) ?? {}).filter(
    ([, [, time, , entry]]) => time > Date.now() - memoryOf(entry),
  );
  const left = Object.fromEntries(keys);
  work(left);
  try {
    if (Object.keys(left).length) kept.write(place, left);
    else kept.remove(place);
  } catch {
    // A full device: the call goes out all the same.
  }
}

const slotOf = (entry: string, address: string) => nameOf(`${address} ${entry}`);
/** The address is the service and the method, as "noticeService.addNotice"; `entry` is what the form calls its entry. */
export function keyFor(call: string, address: string, entry?: string): string {
  const words = nameOf(call);
  let key = '';
  change(keys => {
    const found = (name: string) => {
      keys[name] ??= [crypto.randomUUID(), Date.now(), address];
      return keys[name];
    };
    if (entry && !keys[words]) {
      const slot = found(slotOf(entry, address));
      slot[3] = entry;
      keys[words] = [`${slot[0]}.${words}`, Date.now(), address];
    }
    [key] = found(words);
  });
  return key;
}
/** The person gave up what a form held: what is written there next is something else. */
export const forgetEntry = (entry: string) =>
  change(keys => {
    for (const [name, [, , , other]] of Object.entries(keys)) if (other === entry) delete keys[name];
  });

/** By their names on the wire, some of which speak of adding. */
const sets = /^(upd|set|edit|addRouteMap$|addSmrtAttSett$|addFdbckQues$)/i;
const takesBack = /^(del|dlt|deAsst|remove|revert|cancel|cncl|terminate|stop)/i;
const serviceOf = (address = '') => address.split('.')[0];
/**
 * The server has answered. Who has set something otherwise since, or taken it back, and then asks for the first thing
 * again, has a new wish: an old reply would only say that it was done.
 */
export const answered = (call: string, address: string, entry?: string) =>
  change(keys => {
    delete keys[nameOf(call)];
    if (entry) delete keys[slotOf(entry, address)];
    const method = address.split('.')[1] ?? '';
    for (const [name, [, , other, adds]] of Object.entries(keys))
      if (
        takesBack.test(method)
          ? serviceOf(other) === serviceOf(address)
          : sets.test(method) && other === address && !adds
      )
        delete keys[name];
  });
