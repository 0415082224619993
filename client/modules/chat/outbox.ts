/**
 * Messages on their way. Each is drawn and kept on the device before it is sent, and stays there until the server has
 * it; the server recognises one that comes again by its local id.
 */
import type { ChatMessage } from '../../../contract/services/chat.ts';
import { type Outgoing, outgoing, outgoingFromBefore } from '../../../contract/tables.ts';
import { readAccounts } from '../../device/accounts.ts';
import { serverNow } from '../../device/clock.ts';
import { storage } from '../../device/storage.ts';
import { connection } from '../../frame/server.ts';
import { account, name } from '../../frame/session.ts';
import { refusalInWords } from '../../kit/ask.ts';
import { rows, sql } from '../../kit/cache.ts';
import { wait } from '../../kit/draw.ts';
import { say } from '../../kit/messages.ts';
import { Refused, unwritten } from '../../remote/client.ts';
import { CallError, type CallOptions, inWords } from '../../remote/remote.ts';
import { source } from './kind.ts';
import { playSent } from './sounds.ts';
import { chat, deviceId, merge, state, thread } from './state.ts';

const { columns } = outgoing;
/** One call takes no more than this, unless a single message is longer. */
const mostInCall = { messages: 50, characters: 100_000 };
/** A message counts as refused once the server has failed over it, or answered what can't be read, so often in a row. */
const mostStumbles = 5;
let stumbles = 0;

/** Until the database has answered, messages lie here too: a page that is closed meanwhile would lose them. */
const readJournal = (owner = account.id) => (storage.read<object[]>(`chtout${owner}`) ?? []).map(outgoingFromBefore);
function writeJournal(entries: readonly Outgoing[], owner = account.id) {
  try {
    if (entries.length) storage.write(`chtout${owner}`, entries);
    else storage.remove(`chtout${owner}`);
  } catch {
    // There is no room: the database alone keeps the messages.
  }
}
/** How the database keeps whether the server has refused a message. */
const states = { waiting: 'P', refused: 'R' };
async function storeEntries(entries: readonly Outgoing[], owner = account.id) {
  const { unstored } = await sql([
    {
      sql: `INSERT OR REPLACE INTO ${outgoing.name}(${Object.values(columns)}) VALUES(?,?,?,?,?,?,?,?,?,?)`,
      each: entries.map(entry => [
        entry.localId,
        owner,
        entry.group,
        entry.groupName,
        entry.text,
        entry.files,
        entry.toId,
        entry.toName,
        entry.time,
        entry.refused ? states.refused : states.waiting,
      ]),
    },
  ]);
  if (!unstored) return removeFromJournal(entries, owner);
  // The database keeps nothing here: the journal does, with the entries as they are now.
  const changed = new Map(entries.map(entry => [entry.localId, entry]));
  const all = readJournal(owner).map(entry => changed.get(entry.localId) ?? entry);
  writeJournal(all, owner);
}
function removeFromJournal(entries: readonly Pick<Outgoing, 'localId'>[], owner = account.id) {
  const gone = new Set(entries.map(({ localId }) => localId));
  const before = readJournal(owner);
  const left = before.filter(({ localId }) => !gone.has(localId));
  if (left.length < before.length) writeJournal(left, owner);
}

type Row = Omit<Outgoing, 'refused'> & { state: string };
/** What earlier runs of the page left, of this account or of another. */
async function readOutbox(owner = account.id) {
  const left = readJournal(owner);
  if (left.length) await storeEntries(left, owner);
  const query = `SELECT ${outgoing.all} FROM ${outgoing.name} WHERE ${columns.account}=? ORDER BY rowid`;
  return (await rows<Row>(query, owner)).map(
    ({ localId, group, groupName, text, files, toId, toName, time, state }) => ({
      localId,
      group,
      groupName,
      text,
      files,
      toId,
      toName,
      time,
      refused: state === states.refused,
    }),
  );
}
export async function loadOutbox() {
  const before = await readOutbox();
  const known = new Set(before.map(({ localId }) => localId));
  state.outgoing = [...before, ...state.outgoing.filter(({ localId }) => !known.has(localId))];
  void flush();
  void sendForOthers();
}

/** What the same person wrote in other accounts goes out from here: nobody waits until that very account is open. */
async function sendForOthers() {
  for (const { id: owner, phone } of readAccounts()) {
    if (owner === account.id || phone !== account.phone) continue;
    for (const entry of await readOutbox(owner)) {
      let failures = 0;
      while (!entry.refused && (await sendForOther(owner, entry)) === false) await pause(failures++);
    }
  }
}
/** The next try can go well, as after a lost connection. */
const mayPass = (error: unknown) =>
  error instanceof CallError && ['offline', 'timeout', 'broken'].includes(error.reason);
/** Answers false when it has to be tried again. */
async function sendForOther(owner: string, entry: Outgoing) {
  try {
    await deliver([entry], { silent: true, account: owner });
  } catch (error) {
    // What the server can't take from here is left to that account's own page.
    if (!(error instanceof Refused)) return !mayPass(error);
    await storeEntries([{ ...entry, refused: true }], owner);
    return true;
  }
  removeFromJournal([entry], owner);
  await sql([removeStatement([entry.localId])]);
  return true;
}

export type Draft = Pick<Outgoing, 'group' | 'groupName' | 'text' | 'files' | 'toId' | 'toName'>;
export function send(draft: Draft) {
  const entry: Outgoing = { ...draft, localId: crypto.randomUUID(), time: serverNow(), refused: false };
  writeJournal([...readJournal(), entry]);
  state.outgoing = [...state.outgoing, entry];
  void storeEntries([entry]);
  void flush();
}

/** A refused message goes again, as the newest. */
export function sendAgain(entry: Outgoing) {
  const again = { ...entry, time: serverNow(), refused: false };
  state.outgoing = [...state.outgoing.filter(other => other !== entry), again];
  void storeEntries([again]);
  void flush();
}

let sending = false;
/** After a refusal the messages go one by one: one that the server does not want must not keep the others. */
let oneByOne = false;

/** Sends what waits, oldest first and one group at a time, until nothing does. */
async function flush() {
  if (sending) return;
  sending = true;
  let failures = 0;
  for (let batch = nextBatch(); batch.length; batch = nextBatch()) {
    if (await sendBatch(batch)) failures = 0;
    else await pause(failures++);
  }
  oneByOne = false;
  sending = false;
}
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
    if (
      oneByOne ||
      entry.group !== first.group ||
      batch.length === mostInCall.messages ||
      characters > mostInCall.characters
    )
      break;
    batch.push(entry);
  }
  return batch;
}

function deliver(batch: readonly Outgoing[], options: CallOptions) {
  const list = <T>(read: (entry: Outgoing) => T) => batch.map(read);
  return chat.sendMessages(
    {
      senders: list(() => account.member),
      senderNames: list(() => name),
      texts: list(({ text }) => text),
      groups: list(({ group }) => group),
      roles: list(() => account.role),
      files: list(({ files }) => files),
      devices: list(() => deviceId),
      localIds: list(({ localId }) => localId),
      groupName: batch[0]!.groupName,
      addressees: list(({ toId }) => toId),
      addresseeNames: list(({ toName }) => toName),
    },
    { ...unwritten, ...options },
  );
}
/** Answers false when it has to be tried again. */
async function sendBatch(batch: readonly Outgoing[]) {
  try {
    const { ids } = await deliver(batch, { silent: true, keepalive: true });
    stumbles = 0;
    await showSent(batch, ids);
    return true;
  } catch (error) {
    const reason = error instanceof CallError ? error.reason : undefined;
    // Without a connection nobody has answered, however often it was tried.
    stumbles = reason === 'server' || reason === 'broken' ? stumbles + 1 : 0;
    if (!(error instanceof Refused) && stumbles < mostStumbles) return false;
    stumbles = 0;
    if (batch.length > 1) oneByOne = true;
    else await showRefused(batch[0]!, error instanceof Refused ? refusalInWords(error) : inWords(error as CallError));
    return true;
  }
}

async function showSent(batch: readonly Outgoing[], ids: readonly number[]) {
  const stored = batch.map(
    (entry, at): ChatMessage => ({
      group: entry.group,
      text: entry.text,
      toId: entry.toId,
      toName: entry.toName,
      localId: entry.localId,
      id: ids[at]!,
      key: '',
      groupKey: '',
      senderId: account.member,
      sender: name,
      time: source.textOf(entry.time),
      role: account.role,
      files: entry.files || null,
      deviceId,
    }),
  );
  // The server's own copy may have come first: it knows more.
  const inThread = stored.filter(({ group }) => group === thread.group?.id);
  if (inThread.length) {
    thread.messages = merge(inThread, thread.messages);
    playSent();
  }
  await Promise.all([source.keep(stored), removeFromOutbox(batch)]);
}

/** The server has these messages, as its reply or a poll says, or the person doesn't want one any more. */
export async function removeFromOutbox(messages: readonly { localId: string | null }[]) {
  const ids = new Set(messages.map(({ localId }) => localId));
  const gone = state.outgoing.filter(({ localId }) => ids.has(localId));
  if (!gone.length) return;
  state.outgoing = state.outgoing.filter(entry => !gone.includes(entry));
  removeFromJournal(gone);
  await sql([removeStatement(gone.map(({ localId }) => localId))]);
}
const removeStatement = (ids: readonly string[]) => ({
  sql: `DELETE FROM ${outgoing.name} WHERE ${columns.localId}=?`,
  each: ids.map(id => [id]),
});

async function showRefused(entry: Outgoing, why: string) {
  const refused = { ...entry, refused: true };
  state.outgoing = state.outgoing.map(other => (other === entry ? refused : other));
  say(why);
  await storeEntries([refused]);
}
