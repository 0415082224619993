/**
 * Keys of writing calls that had no answer yet. The same call gets the same key until the server has answered, also after
 * the page was closed: so the server saves once what a person sends twice because the first reply was lost.
 */
import { kept } from '../device/kept.ts';

const place = 'unanswered';
/** As long as the server remembers its replies. */
const memory = 30 * 60_000;
type Keys = Record<string, [key: string, time: number, address: string]>;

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
  const keys = Object.entries(kept.read<Keys>(place) ?? {}).filter(([, [, time]]) => time > Date.now() - memory);
  const left = Object.fromEntries(keys);
  work(left);
  try {
    if (Object.keys(left).length) kept.write(place, left);
    else kept.remove(place);
  } catch {
    // A full device: the call goes out all the same.
  }
}

/** The address is the service and the method, as "noticeService.addNotice". */
export function keyFor(call: string, address: string): string {
  const name = nameOf(call);
  let key = '';
  change(keys => {
    keys[name] ??= [crypto.randomUUID(), Date.now(), address];
    [key] = keys[name];
  });
  return key;
}

const sets = /^(upd|set|edit)/i;
const takesBack = /^(del|remove|revert|cancel|cncl|terminate|stop)/i;
const serviceOf = (address = '') => address.split('.')[0];
/**
 * The server has answered. Who has set something otherwise since, or taken it back, and then asks for the first thing
 * again, has a new wish: an old reply would only say that it was done.
 */
export const answered = (call: string, address: string) =>
  change(keys => {
    delete keys[nameOf(call)];
    const method = address.split('.')[1] ?? '';
    for (const [name, [, , other]] of Object.entries(keys))
      if (takesBack.test(method) ? serviceOf(other) === serviceOf(address) : sets.test(method) && other === address)
        delete keys[name];
  });
