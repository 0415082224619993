/**
 * Makes sure that a call saves only once, also when its reply was lost. Each call that saves something has a key of its
 * own. A phone that got no reply sends the call again with the same key, and gets the stored reply of the first time,
 * even from a server that has been restarted. A form that adds something sends a key of two parts, one for the entry
 * and one for its words. If the person has changed the words before sending again, the server says that the entry is
 * already saved.
 *
 * A stored reply counts only as long as it is true. When a colleague has since deleted what the call had added, or
 * changed what it had set, the repeated call runs like a new one.
 */
import type { Effect, Refusal } from '../../contract/service.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { hour, minute, now } from './clock.ts';
import { isStillPublished } from './exams.ts';
import { refuse } from './refusals.ts';

/** How long replies are stored. A phone may send a form from noon again in the evening. */
const keptFor = 12 * hour;
/** Calls whose handlers are still waiting for something, by account and key. */
const runningCalls = new Map<string, Promise<unknown>>();
/** When old replies were last deleted. */
let cleanedAt = 0;

const alreadySaved = refuse(
  'This was saved already, as you wrote it first. Please look there. If this is something else, save it once more.',
);

interface WritingCall {
  /**
   * The call's key. It ends with a space and the method's name on the wire, as "dwrCoachingOVService.addNotice".
   * Undefined if the page sent none, as for a call that has to run again when it is repeated.
   */
  key: string | undefined;
  effect: Effect;
  /** The methods that change the same kind of records, as "dwrCoachingOVService.updNotWstat". */
  related: readonly string[];
}
/** A row of the table `reply`. */
interface StoredReply {
  key: string;
  /** The reply as JSON. */
  reply: string;
  /** The records that the call has added, as "receipt 12,receipt 13". */
  made: string | null;
  time: number;
}
const isRefusal = (reply: unknown) => Number((reply as Refusal | null)?.errorCode) > 0;

/** The table of a record that is noted as "receipt 12". */
const tableOf = (record: string) => record.split(' ')[0]!;
/**
 * Tables whose rows don't tell whether a call was taken back. Mails and SMS are deleted once they are sent, and old
 * news once there are newer ones. A deleted chat message must not appear again when a phone repeats the call that sent
 * it. People stay when their accounts end.
 */
const ignoredTables = ['outbox', 'feed_item', 'mailing', 'chat_message', 'person'];
/**
 * The records that the running call has added, as "receipt 12,receipt 13". Only those in the table of the first record
 * are named, because records in other tables belong to them.
 */
function recordsOfCall() {
  const added = store.addedRecords.filter(record => !ignoredTables.includes(tableOf(record)));
  const isInFirstTable = (record: string) => tableOf(record) === tableOf(added[0]!);
  return added.filter(isInFirstTable).join() || null;
}
/** Some tables keep a record that was taken back, and mark it in one of these columns. */
const takenBackColumns = ['cancelled', 'removed', 'deleted', 'ended'];
/** Whether a record, as "receipt 12", is there and was not taken back. */
function isRecordValid(record: string) {
  const [table, ...idParts] = record.split(' ');
  // "published_exam" is no table: publishing an exam adds no row. The call counts until the exam is a draft again.
  if (table === 'published_exam') return isStillPublished(idParts[0]!);
  // The parts of the website have no single id: a record is "website_part 1 album 3".
  const condition = table === 'website_part' ? 'branch = ? and section = ? and number = ?' : 'id = ?';
  const row = store.one<Record<string, unknown>>(`select * from ${table} where ${condition}`, ...idParts);
  if (!row || takenBackColumns.some(column => row[column])) return false;
  // An account that was ended is not active, and a part of the website that was deleted has no texts.
  return row.active !== 0 && row.texts !== '{}';
}
/** Whether all records that a call has added were taken back since. */
const isTakenBack = ({ made }: StoredReply) => !!made && !made.split(',').some(isRecordValid);

/** Whether somebody in the institute made a related call later, which may have changed what the stored call had set. */
const isOvertaken = ({ organisation }: Caller, { key, time }: StoredReply, related: WritingCall['related']) =>
  store
    .all<{ key: string }>(
      `select r.key from reply r join account a on a.id = r.account join branch b on b.id = a.branch
       where b.organisation = ? and r.time >= ? and r.key <> ?`,
      organisation,
      time,
      key,
    )
    .some(newer => related.includes(newer.key.split(' ').at(-1)!));

/**
 * The first part of a form's key, an id and a dot. It stands for the entry, whatever its words are. Other keys have no
 * such part.
 */
const entryKeyIn = (key = '') => /^[\da-f-]{36}\./.exec(key)?.[0];
/** Whether an earlier call has saved the same entry, maybe with other words. */
function isEntrySaved(account: number, key: string | undefined) {
  const entryKey = entryKeyIn(key);
  if (!entryKey) return false;
  const replies = store.all<StoredReply>(
    'select * from reply where account = ? and key like ?',
    account,
    `${entryKey}%`,
  );
  return replies.some(stored => !isRefusal(JSON.parse(stored.reply)) && !isTakenBack(stored));
}

function deleteOldReplies() {
  // Once a minute is enough. The difference is negative after a test or a demo has set the clock back.
  if (Math.abs(now() - cleanedAt) <= minute) return;
  cleanedAt = now();
  store.run('delete from reply where time < ?', cleanedAt - keptFor);
}

const findReply = (account: number, key: string | undefined) =>
  key ? store.one<StoredReply>('select * from reply where account = ? and key = ?', account, key) : undefined;
function storeReply(account: number, key: string, reply: unknown) {
  const made = recordsOfCall();
  // SQLite files of earlier versions could give the id of a deleted record to a new one. A reply that still names the
  // deleted one is not true any more.
  store.run('delete from reply where (account = ? and key = ?) or made = ?', account, key, made);
  store.addWithoutId('reply', { account, key, reply: JSON.stringify(reply ?? null), made, time: now() });
}

/** Whether a stored reply still says what is saved. */
function isStillTrue(caller: Caller, stored: StoredReply, { key, effect, related }: WritingCall) {
  // Some methods both add and change records, as `saveBatch`. Only a call that adds one has the key of an entry.
  const addsEntry = !!entryKeyIn(key);
  if (!addsEntry && (effect === 'sets' || effect === 'takesBack')) return !isOvertaken(caller, stored, related);
  return !isTakenBack(stored);
}
/** Whether a handler has to wait for something. It promises its reply, or a function that saves and returns the reply. */
const isWaiting = (reply: unknown): reply is Promise<unknown> => reply instanceof Promise;
/**
 * Does the work of a call, or returns the reply that the call got the first time. One transaction saves the work and its
 * reply, so neither is ever stored without the other.
 */
const saveOnce = (caller: Caller, call: WritingCall, work: () => unknown) =>
  store.transaction(() => {
    const { account } = caller;
    const { key, effect } = call;
    const stored = findReply(account, key);
    const firstReply = stored && JSON.parse(stored.reply);
    if (stored && isStillTrue(caller, stored, call)) return firstReply;
    // The person has changed the words of a form after the first call had saved them.
    if (isEntrySaved(account, key)) return alreadySaved;
    const reply = work();
    // A repeated deletion is refused, because the record is gone. The person should read that it is deleted.
    const hasDeletedBefore = stored && effect === 'takesBack' && !isRefusal(firstReply);
    if (hasDeletedBefore && isRefusal(reply)) return firstReply;
    if (key && !isWaiting(reply)) storeReply(account, key, reply);
    return reply;
  }, caller.organisation);

/** Runs a call that saves something, or returns the reply that it got the first time. */
export function answerOnce(caller: Caller, call: WritingCall, run: () => unknown): unknown {
  const callName = `${caller.account} ${call.key}`;
  const running = call.key && runningCalls.get(callName);
  if (running) return running;

  deleteOldReplies();
  const reply = saveOnce(caller, call, run);
  if (!isWaiting(reply)) return reply;
  // Nothing is saved yet. That happens in a second transaction, once the handler has what it waits for.
  const laterReply = reply
    .then(result => saveOnce(caller, call, () => (typeof result === 'function' ? result() : result)))
    .finally(() => runningCalls.delete(callName));
  if (call.key) runningCalls.set(callName, laterReply);
  return laterReply;
}
