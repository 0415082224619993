/**
 * Messages that are not sent yet. Each is shown and stored on the device before it is sent, and stays in the outbox
 * until the server has it. By its local id the server recognises a message that is sent a second time.
 */
import { roles } from '../../../contract/records.ts';
import type { ChatMessage } from '../../../contract/services/chat.ts';
import { type OutgoingMessage, outgoingMessages, readOutgoing } from '../../../contract/tables.ts';
import { readAccounts } from '../../device/accounts.ts';
import { serverNow } from '../../device/clock.ts';
import { storage } from '../../device/storage.ts';
import { connection } from '../../frame/server.ts';
import { account, ownName } from '../../frame/session.ts';
import { refusalInWords } from '../../kit/ask.ts';
import { rows, sql } from '../../kit/cache.ts';
import { serverText } from '../../kit/dates.ts';
import { wait } from '../../kit/draw.ts';
import { restoreDeleted } from '../../kit/files/outgoing.ts';
import { say } from '../../kit/messages.ts';
import { CallError, inWords } from '../../remote/call-error.ts';
import { Refused, unwritten } from '../../remote/client.ts';
import type { CallOptions } from '../../remote/remote.ts';
import { source } from './school-or-coaching.ts';
import { playSent } from './sounds.ts';
import { chat, deviceId, groupOf, mergeMessages, state, thread } from './state.ts';

const { columns } = outgoingMessages;
/** The most messages, and the most characters of their texts, that one call sends. */
const mostInCall = { messages: 50, characters: 100_000 };
/** A message counts as refused after this many calls in a row that ended in a server error or an unreadable reply. */
const mostServerFailures = 5;
let serverFailuresInRow = 0;

/**
 * The journal in `localStorage` has each message until the database has stored it. Without the journal, a message would
 * be lost when the page is closed before that.
 */
const readJournal = (owner = account.id) => (storage.read<object[]>(`chtout${owner}`) ?? []).map(readOutgoing);
function writeJournal(entries: readonly OutgoingMessage[], owner = account.id) {
  try {
    if (entries.length) storage.write(`chtout${owner}`, entries);
    else storage.remove(`chtout${owner}`);
  } catch {
    // When `localStorage` is full, only the database has the messages.
  }
}
/** The values of the column `state`. */
const states = { waiting: 'P', refused: 'R' };
type Row = Omit<OutgoingMessage, 'refused'> & { account: string; state: string };
const toRow = ({ refused, ...entry }: OutgoingMessage, owner: string): Row => ({
  ...entry,
  account: owner,
  state: refused ? states.refused : states.waiting,
});
async function storeEntries(entries: readonly OutgoingMessage[], owner = account.id) {
  const fields = Object.keys(columns) as (keyof typeof columns)[];
  const marks = fields.map(() => '?');
  const { unstored } = await sql([
    {
      sql: `INSERT OR REPLACE INTO ${outgoingMessages.name}(${Object.values(columns)}) VALUES(${marks})`,
      each: entries.map(entry => {
        const row = toRow(entry, owner);
        return fields.map(field => row[field]);
      }),
    },
  ]);
  if (!unstored) return removeFromJournal(entries, owner);
  // This browser deletes its database with the window. So the messages stay in the journal, with their new state.
  const changed = new Map(entries.map(entry => [entry.localId, entry]));
  const updatedJournal = readJournal(owner).map(entry => changed.get(entry.localId) ?? entry);
  writeJournal(updatedJournal, owner);
}
function removeFromJournal(entries: readonly Pick<OutgoingMessage, 'localId'>[], owner = account.id) {
  const removedIds = new Set(entries.map(({ localId }) => localId));
  const before = readJournal(owner);
  const remaining = before.filter(({ localId }) => !removedIds.has(localId));
  if (remaining.length < before.length) writeJournal(remaining, owner);
}

/** Reads the unsent messages that earlier runs of the page have left for an account. */
async function readOutbox(owner = account.id) {
  const journal = readJournal(owner);
  if (journal.length) await storeEntries(journal, owner);
  const query = `SELECT ${outgoingMessages.selectList} FROM ${outgoingMessages.name} WHERE ${columns.account}=? ORDER BY rowid`;
  const stored = await rows<Row>(query, owner);
  return stored.map(
    ({ account: _, state, ...entry }): OutgoingMessage => ({ ...entry, refused: state === states.refused }),
  );
}
export async function loadOutbox() {
  const stored = await readOutbox();
  const storedIds = new Set(stored.map(({ localId }) => localId));
  // The person may have written more messages while the stored ones were read.
  state.outgoing = [...stored, ...state.outgoing.filter(({ localId }) => !storedIds.has(localId))];
  void flush();
  void sendForOtherAccounts();
}

/** Sends the messages that the same person wrote in other accounts, without waiting until these are opened again. */
async function sendForOtherAccounts() {
  for (const { id: owner, phone } of readAccounts()) {
    if (owner === account.id || phone !== account.phone) continue;
    for (const entry of await readOutbox(owner)) {
      // A message that the server can't take waits until its account is opened, like all that were written after it.
      if (!entry.refused && !(await sendForAccount(owner, entry))) break;
    }
  }
}
/**
 * Sends a message, and tries again as long as only the connection is bad. Returns false after any other error, such as
 * one of the server: the message then waits until its account is opened, and `sendBatch` sends it.
 */
async function sendForAccount(owner: string, entry: OutgoingMessage) {
  let unreadableReplies = 0;
  for (let failures = 0; ; failures++) {
    const outcome = await tryForAccount(owner, entry);
    if (outcome === 'done') return true;
    // "broken" stands for an unreadable reply. If such replies go on, the connection is not the reason.
    if (outcome === 'broken') unreadableReplies++;
    const isConnectionBad = ['offline', 'timeout', 'broken'].includes(outcome);
    if (!isConnectionBad || unreadableReplies === mostServerFailures) return false;
    await pause(failures);
  }
}
/** Returns "done" when the message is sent or refused, and otherwise why the call has failed. */
async function tryForAccount(owner: string, entry: OutgoingMessage) {
  try {
    await deliver([entry], { silent: true, account: owner });
  } catch (error) {
    if (error instanceof Refused) {
      await storeEntries([{ ...entry, refused: true }], owner);
      return 'done';
    }
    return error instanceof CallError ? error.reason : 'unknown';
  }
  removeFromJournal([entry], owner);
  await sql([removeStatement([entry.localId])]);
  return 'done';
}

export type Draft = Pick<OutgoingMessage, 'group' | 'groupName' | 'text' | 'files' | 'toId' | 'toName'>;
export function send(draft: Draft) {
  const entry: OutgoingMessage = { ...draft, localId: crypto.randomUUID(), time: serverNow(), refused: false };
  writeJournal([...readJournal(), entry]);
  state.outgoing = [...state.outgoing, entry];
  void storeEntries([entry]);
  void flush();
}

/** Sends a refused message again, as the newest one. */
export async function sendAgain(entry: OutgoingMessage) {
  const files = entry.files && (await restoreDeleted(entry.files, 'CHAT'));
  // Another tap has sent or removed the message meanwhile.
  if (!state.outgoing.includes(entry)) return;
  const again = { ...entry, files, time: serverNow(), refused: false };
  state.outgoing = [...state.outgoing.filter(other => other !== entry), again];
  void storeEntries([again]);
  void flush();
}

let isSending = false;
/** After a refusal messages are sent one by one, so that the refused one doesn't hold up the others. */
let sendsOneByOne = false;

/**
 * When the school year ended, or the office moved the student, the phone was offline, and the server has then refused
 * what was written to the old class. Its thread is gone, so the messages are shown in that of the new class, where the
 * person can send them again or remove them. Only students have a class that takes the place of another.
 */
export function showInNewClass() {
  const [group, ...others] = state.groups;
  if (account.role !== roles.student || !group || others.length) return;
  const moved = state.outgoing
    .filter(entry => entry.refused && !groupOf(entry.group))
    .map(entry => ({ ...entry, group: group.id, groupName: group.name }));
  if (!moved.length) return;
  state.outgoing = state.outgoing.map(entry => moved.find(({ localId }) => localId === entry.localId) ?? entry);
  void storeEntries(moved);
}

/** Sends all waiting messages, the oldest first. Each call sends messages of one group only. */
async function flush() {
  if (isSending) return;
  isSending = true;
  let failures = 0;
  for (let batch = nextBatch(); batch.length; batch = nextBatch()) {
    if (await sendBatch(batch)) failures = 0;
    else await pause(failures++);
  }
  sendsOneByOne = false;
  isSending = false;
  showInNewClass();
}
/** Waits 1, 2, 4, 8 and then always 10 seconds before the next try, and longer while there is no connection. */
async function pause(failures: number) {
  await wait(Math.min(1000 * 2 ** failures, 10_000));
  while (!connection.online) await wait(500);
}
function nextBatch() {
  const [first, ...others] = state.outgoing.filter(({ refused }) => !refused);
  if (!first) return [];
  const batch = [first];
  let characters = first.text.length;
  for (const entry of others) {
    characters += entry.text.length;
    const isFull = batch.length === mostInCall.messages || characters > mostInCall.characters;
    if (sendsOneByOne || isFull || entry.group !== first.group) break;
    batch.push(entry);
  }
  return batch;
}

/**
 * Makes the call that sends messages. The server ignores the sender's id, name and role in the call, which are wrong
 * when a message of another account is sent. It takes them from the session.
 */
function deliver(batch: readonly OutgoingMessage[], options: CallOptions) {
  return chat.sendMessages(
    {
      senders: batch.map(() => account.member),
      senderNames: batch.map(() => ownName),
      texts: batch.map(({ text }) => text),
      groups: batch.map(({ group }) => group),
      roles: batch.map(() => account.role),
      files: batch.map(({ files }) => files),
      devices: batch.map(() => deviceId),
      localIds: batch.map(({ localId }) => localId),
      groupName: batch[0]!.groupName,
      addressees: batch.map(({ toId }) => toId),
      addresseeNames: batch.map(({ toName }) => toName),
      // After "Send again" the first message need not be the oldest.
      writtenAt: Math.min(...batch.map(({ time }) => time)),
    },
    // The server recognises a repeated message by its local id, so the call needs no form.
    { ...unwritten, ...options, isRetried: true },
  );
}
/**
 * Says in words why the messages of a failed call count as refused. Returns undefined if they have to be sent again, as
 * after a lost connection.
 */
function whyRefused(error: unknown) {
  const isServerFailure = error instanceof CallError && (error.reason === 'server' || error.reason === 'broken');
  serverFailuresInRow = isServerFailure ? serverFailuresInRow + 1 : 0;
  if (error instanceof Refused) return refusalInWords(error);
  if (!isServerFailure || serverFailuresInRow < mostServerFailures) return undefined;
  serverFailuresInRow = 0;
  return inWords(error);
}
/** Returns false when the next call has to wait, as after a lost connection. */
async function sendBatch(batch: readonly OutgoingMessage[]) {
  try {
    const { ids } = await deliver(batch, { silent: true, keepalive: true });
    serverFailuresInRow = 0;
    await showSent(batch, ids);
  } catch (error) {
    const reason = whyRefused(error);
    if (reason === undefined) return false;
    // After a refused batch, the next calls show which of its messages is refused.
    if (batch.length > 1) sendsOneByOne = true;
    else await showRefused(batch[0]!, reason);
  }
  return true;
}

async function showSent(batch: readonly OutgoingMessage[], ids: readonly number[]) {
  const stored = batch.map(
    (entry, index): ChatMessage => ({
      group: entry.group,
      text: entry.text,
      toId: entry.toId,
      toName: entry.toName,
      localId: entry.localId,
      id: ids[index]!,
      key: '',
      groupKey: '',
      senderId: account.member,
      sender: ownName,
      time: serverText(entry.time),
      role: account.role,
      files: entry.files || null,
      deviceId,
    }),
  );
  // If a poll has already brought the server's copy, that copy stays: the copy made here has no keys.
  const inThread = stored.filter(({ group }) => group === thread.group?.id);
  if (inThread.length) {
    thread.messages = mergeMessages(inThread, thread.messages);
    playSent();
  }
  await Promise.all([source.storeMessages(stored), removeFromOutbox(batch)]);
}

/** Removes messages that the server has now, or that the person doesn't want to send any more. */
export async function removeFromOutbox(messages: readonly { localId: string | null }[]) {
  const ids = new Set(messages.map(({ localId }) => localId));
  const removed = state.outgoing.filter(({ localId }) => ids.has(localId));
  if (!removed.length) return;
  state.outgoing = state.outgoing.filter(entry => !removed.includes(entry));
  removeFromJournal(removed);
  await sql([removeStatement(removed.map(({ localId }) => localId))]);
}
const removeStatement = (ids: readonly string[]) => ({
  sql: `DELETE FROM ${outgoingMessages.name} WHERE ${columns.localId}=?`,
  each: ids.map(id => [id]),
});

async function showRefused(entry: OutgoingMessage, why: string) {
  const refused = { ...entry, refused: true };
  state.outgoing = state.outgoing.map(other => (other === entry ? refused : other));
  say(why);
  await storeEntries([refused]);
}
