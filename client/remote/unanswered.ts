/**
 * Keys of writing calls that had no answer yet. The same call gets the same key until the server has answered, also after
 * the page was closed: so the server saves once what a person sends twice because the first reply was lost.
 */
import { kept } from '../device/kept.ts';

const place = 'unanswered';
/** As long as the server remembers its replies. */
const memory = 30 * 60_000;
type Keys = Record<string, [key: string, time: number]>;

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

export function keyFor(call: string): string {
  const name = nameOf(call);
  let key = '';
  change(keys => {
    keys[name] ??= [crypto.randomUUID(), Date.now()];
    [key] = keys[name];
  });
  return key;
}
export const answered = (call: string) => change(keys => delete keys[nameOf(call)]);
