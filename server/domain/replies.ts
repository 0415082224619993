/**
 * Whatever is saved is saved once. A writing call has a key of its own; when its reply is lost, the call comes again with
 * the same key and is answered with the reply of the first time, also by a server that was started anew meanwhile. What a
 * form adds has a key of two parts, "entry.words": whoever changed the words after a lost reply is told that it was saved.
 */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { refuse } from './refusals.ts';

const minute = 60_000;
/** A form may hold its entry until the evening. */
const memory = 12 * 60 * minute;
const underWay = new Map<string, Promise<unknown>>();
let cleaned = 0;

const savedBefore = refuse(
  'This was saved already, as you wrote it first. Please look there. If this is something else, save it once more.',
);
/** Whether an entry was saved with other words: what was refused then was not. */
function isSaved(account: number, key = '') {
  const [entry] = /^[\da-f-]{36}\./.exec(key) ?? [];
  if (!entry) return false;
  const before = store.all<{ reply: string }>(
    'select reply from reply where account = ? and key like ?',
    account,
    `${entry}%`,
  );
  return before.some(({ reply }) => !(JSON.parse(reply)?.errorCode > 0));
}

export function answerOnce({ account, organisation }: Caller, key: string | undefined, run: () => unknown): unknown {
  const name = `${account} ${key}`;
  const running = key && underWay.get(name);
  if (running) return running;

  if (Math.abs(now() - cleaned) > minute) {
    cleaned = now();
    store.run('delete from reply where time < ?', cleaned - memory);
  }
  /** What is saved and the reply that tells of it are stored together, or neither is. */
  const save = (work: () => unknown) =>
    store.transaction(() => {
      const before =
        key && store.one<{ reply: string }>('select reply from reply where account = ? and key = ?', account, key);
      if (before) return JSON.parse(before.reply);
      if (isSaved(account, key)) return savedBefore;
      const reply = work();
      if (key && !(reply instanceof Promise))
        store.put('reply', { account, key, reply: JSON.stringify(reply ?? null), time: now() });
      return reply;
    }, organisation);
  const reply = save(run);
  if (!(reply instanceof Promise)) return reply;
  const kept = reply
    .then(late => save(() => (typeof late === 'function' ? late() : late)))
    .finally(() => underWay.delete(name));
  if (key) underWay.set(name, kept);
  return kept;
}
