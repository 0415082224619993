/**
 * Whatever is saved is saved once. A writing call has a key of its own; when its reply is lost, the call comes again with
 * the same key and is answered with the reply of the first time, also by a server that was started anew meanwhile. What a
 * form adds has a key of two parts, "entry.words": whoever changed the words after a lost reply is told that it was saved.
 *
 * A reply is one only as long as it is true. Somebody else may have taken back meanwhile what the call had added, or said
 * otherwise what it had set: then it comes as a new wish.
 */
import type { Effect, Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { hour, minute, now } from './clock.ts';
import { isStillPublished } from './exams.ts';
import { refuse } from './refusals.ts';

/** How long a reply is remembered: a form that was filled in at noon may be sent again in the evening. */
const keptFor = 12 * hour;
const underWay = new Map<string, Promise<unknown>>();
let cleanedAt = 0;

const savedBefore = refuse(
  'This was saved already, as you wrote it first. Please look there. If this is something else, save it once more.',
);

interface Asked {
  key: string | undefined;
  effect: Effect;
  /** The methods that change the same things, as "noticeService.showOnWebsite". */
  related: readonly string[];
}
interface Stored {
  /** The call's key, and behind it the method, as "noticeService.addNotice". */
  key: string;
  reply: string;
  /** The records that were added, as "receipt 12,receipt 13". */
  made: string | null;
  time: number;
}
const isRefusal = (reply: unknown) => Number((reply as Refusal | null)?.errorCode) > 0;

/**
 * What these tables hold can be gone without anybody having taken the call back: messages once they are sent, news once there
 * are newer ones. Of a chat message that was deleted a phone may still send a copy, and people stay when their accounts end.
 */
const tablesNotCounted = ['outbox', 'feed_item', 'mailing', 'chat_message', 'person'];
/** What the running call has added: the first record and others of its kind. Records of other kinds belong to those. */
function addedByCall() {
  const added = store.addedRecords.filter(record => !tablesNotCounted.includes(record.split(' ')[0]!));
  const [kind] = added[0]?.split(' ') ?? [];
  return added.filter(record => record.startsWith(`${kind} `)).join() || null;
}
/** Columns that mark a record as taken back, in tables that keep such records. */
const takenBackColumns = ['cancelled', 'removed', 'deleted', 'ended'];
function isThere(record: string) {
  const [table, ...key] = record.split(' ');
  if (table === 'published_exam') return isStillPublished(key[0]!);
  const named = table === 'website_part' ? 'branch = ? and section = ? and number = ?' : 'id = ?';
  const row = store.one<Record<string, unknown>>(`select * from ${table} where ${named}`, ...key);
  return !!row && row.active !== 0 && row.texts !== '{}' && !takenBackColumns.some(mark => row[mark]);
}
/** Whether everything that a call has added was taken back since. */
const isGone = ({ made }: Stored) => !!made && !made.split(',').some(isThere);

/** Whether somebody in the institute has said otherwise since, or may have. */
const isOvertaken = ({ organisation }: Caller, { key, time }: Stored, related: Asked['related']) =>
  store
    .all<{ key: string }>(
      `select r.key from reply r join account a on a.id = r.account join branch b on b.id = a.branch
       where b.organisation = ? and r.time >= ? and r.key <> ?`,
      organisation,
      time,
      key,
    )
    .some(newer => related.includes(newer.key.split(' ').at(-1)!));

const entryOf = (key = '') => /^[\da-f-]{36}\./.exec(key)?.[0];
/** Whether an entry was saved with other words: what was refused then was not. */
function isSaved(account: number, key: string | undefined) {
  const entry = entryOf(key);
  if (!entry) return false;
  const before = store.all<Stored>('select * from reply where account = ? and key like ?', account, `${entry}%`);
  return before.some(stored => !isRefusal(JSON.parse(stored.reply)) && !isGone(stored));
}

export function answerOnce(caller: Caller, { key, effect, related }: Asked, run: () => unknown): unknown {
  const { account, organisation } = caller;
  const name = `${account} ${key}`;
  const running = key && underWay.get(name);
  if (running) return running;

  if (Math.abs(now() - cleanedAt) > minute) {
    cleanedAt = now();
    store.run('delete from reply where time < ?', cleanedAt - keptFor);
  }
  const find = () =>
    key ? store.one<Stored>('select * from reply where account = ? and key = ?', account, key) : undefined;
  const setsValue = ['sets', 'takesBack'].includes(effect) && !entryOf(key);
  /** Whether things are still as the stored reply says. */
  const isTrue = (stored: Stored) => (setsValue ? !isOvertaken(caller, stored, related) : !isGone(stored));
  function remember(reply: unknown) {
    const made = addedByCall();
    // The database gives the id of a deleted record to a new one: a reply that names it would speak of that one.
    store.run('delete from reply where (account = ? and key = ?) or made = ?', account, key!, made);
    store.addWithoutId('reply', { account, key: key!, reply: JSON.stringify(reply ?? null), made, time: now() });
  }
  /** What is saved and the reply that tells of it are stored together, or neither is. */
  const save = (work: () => unknown) =>
    store.transaction(() => {
      const before = find();
      const first = before && JSON.parse(before.reply);
      if (before && isTrue(before)) return first;
      if (isSaved(account, key)) return savedBefore;
      const reply = work();
      // What the first call has deleted can't be found by the second: the person hears that it is done.
      if (before && effect === 'takesBack' && isRefusal(reply) && !isRefusal(first)) return first;
      if (key && !(reply instanceof Promise)) remember(reply);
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
