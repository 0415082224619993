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
/** A call takes as many messages, and as many characters unless one message has more. */
const most = { messages: 50, characters: 100_000 };
/** A server that stumbles over a message, or answers what can't be read, as often as this in a row, refuses it. */
const enough = 5;
let stumbles = 0;

/** The database answers later; a page that is closed meanwhile finds the message here. */
const journal = (owner = account.id) => (storage.read<object[]>(`chtout${owner}`) ?? []).map(outgoingFromBefore);
function writeJournal(entries: readonly Outgoing[], owner = account.id) {
  try {
    if (entries.length) storage.write(`chtout${owner}`, entries);
    else storage.remove(`chtout${owner}`);
  } catch {
    // No room here: the database alone keeps them.
  }
}
async function store(entries: readonly Outgoing[], owner = account.id) {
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
        entry.refused ? 'R' : 'P',
      ]),
    },
  ]);
  if (!unstored) return strike(entries, owner);
  // There they stay, as they are now.
  const now = new Map(entries.map(entry => [entry.localId, entry]));
  writeJournal(
    journal(owner).map(entry => now.get(entry.localId) ?? entry),
    owner,
  );
}
function strike(entries: readonly Pick<Outgoing, 'localId'>[], owner = account.id) {
  const gone = new Set(entries.map(({ localId }) => localId));
  const before = journal(owner);
  const left = before.filter(({ localId }) => !gone.has(localId));
  if (left.length < before.length) writeJournal(left, owner);
}

type Row = Omit<Outgoing, 'refused'> & { state: string };
/** What earlier runs of the page left, of this account or of another. */
async function leftBy(owner = account.id) {
  const left = journal(owner);
  if (left.length) await store(left, owner);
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
      refused: state === 'R',
    }),
  );
}
export async function loadOutbox() {
  const before = await leftBy();
  const known = new Set(before.map(({ localId }) => localId));
  state.outgoing = [...before, ...state.outgoing.filter(({ localId }) => !known.has(localId))];
  void flush();
  void sendForOthers();
}

/** What the same person wrote in other accounts goes out from here: nobody waits until that very account is open. */
async function sendForOthers() {
  for (const { id: owner, phone } of readAccounts()) {
    if (owner === account.id || phone !== account.phone) continue;
    for (const entry of await leftBy(owner)) {
      let failures = 0;
      while (!entry.refused && (await sendFor(owner, entry)) === false) await pause(failures++);
    }
  }
}
async function sendFor(owner: string, entry: Outgoing) {
  try {
    await deliver([entry], { silent: true, account: owner });
  } catch (error) {
    // What the server can't take from here is left to that account's own page.
    if (!(error instanceof Refused))
      return !(error instanceof CallError && ['offline', 'timeout', 'broken'].includes(error.reason));
    await store([{ ...entry, refused: true }], owner);
    return true;
  }
  strike([entry], owner);
  await sql([erase([entry.localId])]);
  return true;
}

export type Draft = Pick<Outgoing, 'group' | 'groupName' | 'text' | 'files' | 'toId' | 'toName'>;
export function send(draft: Draft) {
  const entry: Outgoing = { ...draft, localId: crypto.randomUUID(), time: serverNow(), refused: false };
  writeJournal([...journal(), entry]);
  state.outgoing = [...state.outgoing, entry];
  void store([entry]);
  void flush();
}

/** A refused message goes again, as the newest. */
export function sendAgain(entry: Outgoing) {
  const again = { ...entry, time: serverNow(), refused: false };
  state.outgoing = [...state.outgoing.filter(other => other !== entry), again];
  void store([again]);
  void flush();
}

let sending = false;
/** After a refusal the messages go one by one: one that the server does not want must not keep the others. */
let single = false;

/** Sends what waits, oldest first and one group at a time, until nothing does. */
async function flush() {
  if (sending) return;
  sending = true;
  let failures = 0;
  for (let batch = nextBatch(); batch.length; batch = nextBatch()) {
    if (await sendBatch(batch)) failures = 0;
    else await pause(failures++);
  }
  single = false;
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
    if (single || entry.group !== first.group || batch.length === most.messages || characters > most.characters) break;
    batch.push(entry);
  }
  return batch;
}

function deliver(batch: readonly Outgoing[], options: CallOptions) {
  const list = <T>(of: (entry: Outgoing) => T) => batch.map(of);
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
    await sent(batch, ids);
    return true;
  } catch (error) {
    const reason = error instanceof CallError ? error.reason : undefined;
    // Without a connection nobody has answered, however often it was tried.
    stumbles = reason === 'server' || reason === 'broken' ? stumbles + 1 : 0;
    if (!(error instanceof Refused) && stumbles < enough) return false;
    stumbles = 0;
    if (batch.length > 1) single = true;
    else await refuse(batch[0]!, error instanceof Refused ? refusalInWords(error) : inWords(error as CallError));
    return true;
  }
}

async function sent(batch: readonly Outgoing[], ids: readonly number[]) {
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
  const here = stored.filter(({ group }) => group === thread.group?.id);
  if (here.length) {
    thread.messages = merge(here, thread.messages);
    playSent();
  }
  await Promise.all([source.keep(stored), forget(batch)]);
}

/** The server has these, told by its reply or by a poll; or the person wants one no more. */
export async function forget(messages: readonly { localId: string | null }[]) {
  const ids = new Set(messages.map(({ localId }) => localId));
  const gone = state.outgoing.filter(({ localId }) => ids.has(localId));
  if (!gone.length) return;
  state.outgoing = state.outgoing.filter(entry => !gone.includes(entry));
  strike(gone);
  await sql([erase(gone.map(({ localId }) => localId))]);
}
const erase = (ids: readonly string[]) => ({
  sql: `DELETE FROM ${outgoing.name} WHERE ${columns.localId}=?`,
  each: ids.map(id => [id]),
});

async function refuse(entry: Outgoing, why: string) {
  const refused = { ...entry, refused: true };
  state.outgoing = state.outgoing.map(other => (other === entry ? refused : other));
  say(why);
  await store([refused]);
}
