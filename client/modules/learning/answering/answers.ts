/**
 * Answers on their way. Each is on the device the moment it is given, and stays there until the server has it: through a
 * reload, an empty battery, a lost network, and until the next start of the app. What was given in time counts when it
 * arrives later.
 */

import { recordFromWire, recordToWire } from '../../../../contract/replies.ts';
import type { Wired } from '../../../../contract/service.ts';
import { answerParts, sittingService } from '../../../../contract/services/exams.ts';
import { answers, keptReplies } from '../../../../contract/tables.ts';
import { readAccounts } from '../../../device/accounts.ts';
import { storage } from '../../../device/storage.ts';
import { connection, serviceOf } from '../../../frame/server.ts';
import { account } from '../../../frame/session.ts';
import { prepareTables, rows, sql } from '../../../kit/cache.ts';
import { draftsNamed } from '../../../kit/drafts.ts';
import { store, wait } from '../../../kit/draw.ts';
import { message, say } from '../../../kit/messages.ts';
import { createServerClock } from '../../../kit/server-clock.ts';
import { Refused } from '../../../remote/client.ts';
import { CallError } from '../../../remote/remote.ts';
import { server as tests } from '../tests/server.ts';

export const service = serviceOf(sittingService);
/** Under this and the question's id lie the photos of an answer that wait to be uploaded. */
export const photoDraft = 'exam answer ';

export interface Given {
  answer: string;
  files: string;
  /** To be looked at again. */
  review: boolean;
}
/** An answer on its way: the parts of it that were changed. What another phone has sent of the others stays. */
export interface Entry extends Partial<Given> {
  /** In an exam its plain id, in a test `inTest` of the id that calls take. */
  question: string;
  /** Names the sheet and the device's turn. */
  sheet: string;
  /** The server's time, in milliseconds. */
  given: number;
}

/** As the device keeps it, whichever version of the app wrote it. */
interface KeptEntry extends Omit<Entry, 'review'> {
  review?: string;
}
const entryFields: Wired<Entry> = { review: 'review:yes' };
/** An answer with what was changed since. A phone that comes back after another one begins anew. */
const joined = <E extends Omit<Entry, 'review'> & { review?: unknown }>(before: E | undefined, entry: E): E =>
  before?.sheet === entry.sheet
    ? {
        ...entry,
        answer: entry.answer ?? before.answer,
        files: entry.files ?? before.files,
        review: entry.review ?? before.review,
      }
    : entry;

const testMark = 'test ';
export const inTest = (key: string) => testMark + key;
export const testKey = (question: string) => question.slice(testMark.length);

const { columns } = answers;
const { account: owner, name: nameColumn } = keptReplies.columns;
const ready = prepareTables([answers, keptReplies]).catch(console.error);
const keeping = `INSERT OR REPLACE INTO ${keptReplies.name}(${Object.values(keptReplies.columns)}) VALUES(?, ?, ?)`;

/** A database without a lasting place ends with the window: what it keeps lies here too. */
const beside = (name: string, of = account.id) => `exmkept${of} ${name}`;
function keepBeside(name: string, value: string, unstored = false, of = account.id) {
  try {
    if (unstored) storage.set(beside(name, of), value);
    else storage.remove(beside(name, of));
  } catch {
    // No room here either: it lasts as long as the window.
  }
}
const namesBeside = (start: string) =>
  storage.keys().flatMap(key => (key.startsWith(beside(start)) ? [key.slice(beside('').length)] : []));
/** There is room for one paper with its answers; those that were refused can still be read in theirs. */
export function makeRoomBeside() {
  if (namesBeside(refusedName).length) return;
  const withPhotos = draftsNamed(photoDraft).map(name => `answer ${name.replace(/ files$/, '')}`);
  for (const name of [...namesBeside('paper '), ...namesBeside('answer ')]) {
    if (!withPhotos.includes(name)) storage.remove(beside(name));
  }
}

export async function keep(name: string, value: unknown, of = account.id) {
  await ready;
  const text = JSON.stringify(value);
  try {
    const { unstored } = await sql([{ sql: keeping, values: [of, name, text] }]);
    keepBeside(name, text, unstored, of);
  } catch (error) {
    console.error(error);
  }
}
export async function readKept<Value>(name: string, of = account.id): Promise<Value | undefined> {
  await ready;
  const [row] = await rows<{ value: string }>(
    `SELECT value FROM ${keptReplies.name} WHERE ${owner}=? AND ${nameColumn}=?`,
    of,
    name,
  );
  const value = row?.value ?? storage.get(beside(name, of));
  return value && JSON.parse(value);
}
/** An answer as it was given last on this phone, whether or not the server has it. */
export async function readAnswer(question: string, of = account.id) {
  const kept = await readKept<KeptEntry>(`answer ${question}`, of);
  const entry = inJournal(of)[question];
  const found = entry ? joined(kept, entry) : kept;
  return found && recordFromWire<Entry>(found, entryFields);
}
/** Everything whose name begins so. */
export async function readAllKept<Value>(start: string): Promise<Value[]> {
  await ready;
  const found = await rows<{ name: string; value: string }>(
    `SELECT ${keptReplies.all} FROM ${keptReplies.name} WHERE ${owner}=? AND substr(${nameColumn}, 1, ?)=?`,
    account.id,
    start.length,
    start,
  );
  const all = new Map(namesBeside(start).map(name => [name, storage.get(beside(name))!]));
  for (const { name, value } of found) all.set(name, value);
  return [...all].sort(([one], [other]) => (one < other ? -1 : 1)).map(([, value]) => JSON.parse(value));
}

/** The database answers later; a page that is closed meanwhile finds the answer here. */
const journalOf = (account: string) => `exmout${account}`;
const inJournal = (of = account.id) => storage.read<Record<string, KeptEntry>>(journalOf(of)) ?? {};
function writeJournal(entries: Record<string, KeptEntry>, of = account.id) {
  try {
    if (Object.keys(entries).length) storage.write(journalOf(of), entries);
    else storage.remove(journalOf(of));
  } catch {
    // No room here: the database alone keeps them.
  }
}
/** Takes an answer out of the journal unless a newer one stands there. */
function strike({ question, given }: Pick<Entry, 'question' | 'given'>, of = account.id) {
  const left = inJournal(of);
  if (left[question]?.given !== given) return;
  delete left[question];
  writeJournal(left, of);
}
/** What the database has for as long as the window lasts: in the journal it waits for the server. */
const held = new Map<string, number>();
async function storeEntry(entry: KeptEntry) {
  const { question, sheet, given } = entry;
  await ready;
  const name = `answer ${question}`;
  const [[unsent], known] = await Promise.all([
    rows<KeptEntry>(
      `SELECT ${answers.all} FROM ${answers.name} WHERE ${columns.account}=? AND question=?`,
      account.id,
      question,
    ),
    readKept<KeptEntry>(name),
  ]);
  const { answer = null, files = null, review = null } = joined(unsent, entry);
  const text = JSON.stringify(joined(known, entry));
  const { unstored } = await sql([
    {
      sql: `INSERT OR REPLACE INTO ${answers.name}(${Object.values(columns)}) VALUES(?, ?, ?, ?, ?, ?, ?)`,
      values: [account.id, question, sheet, answer, files, review, given],
    },
    { sql: keeping, values: [account.id, name, text] },
  ]);
  keepBeside(name, text, unstored);
  if (unstored) held.set(question, given);
  else strike(entry);
}
let storing: Promise<void> | undefined;
/** Whoever types fast makes one entry of many letters. */
function storeAll() {
  const due = () => Object.values(inJournal()).filter(({ question, given }) => held.get(question) !== given);
  storing ??= (async () => {
    for (let left = due(); left.length; left = due()) {
      for (const entry of left) await storeEntry(entry);
    }
  })()
    .catch(console.error)
    .finally(() => {
      storing = undefined;
    });
  return storing;
}

export const outbox = store({ waiting: 0, refused: 0 });
/** The server's clock: it tells the time with every answer that it takes. */
export const clock = createServerClock();
/** What it told last, and what the phone's own did then: that one may be corrected while an exam runs. */
interface Noted {
  time: number;
  device: number;
}
const noted = `exmclock${account.id}`;
export const noteTime = () => storage.write(noted, { time: clock.now(), device: Date.now() } satisfies Noted);
const before = storage.read<Noted>(noted);
// A phone that is set back while the page is closed gives nobody more time.
if (before) clock.set(before.time + Math.max(Date.now() - before.device, 0));

/** When each question was answered last. */
const last = new Map<string, number>();
let pause: ReturnType<typeof setTimeout> | undefined;
/** Keeps an answer and sends it; one that is being typed every other second. */
export function save(entry: Entry, typing = false) {
  // The server takes the newest: two answers of one millisecond are still two.
  const given = Math.max((last.get(entry.question) ?? 0) + 1, Math.round(entry.given));
  last.set(entry.question, given);
  const kept = recordToWire({ ...entry, given }, entryFields) as unknown as KeptEntry;
  const left = inJournal();
  writeJournal({ ...left, [entry.question]: joined(left[entry.question], kept) });
  outbox.waiting ||= 1;
  void storeAll();
  if (typing) pause ??= setTimeout(flush, 2000);
  else void flush();
}
window.addEventListener('pagehide', () => {
  void flush();
});
document.addEventListener('visibilitychange', () => document.hidden && void flush());

type Waiting = Entry & { account: string };
/** Everything that waits, also of the same person's other accounts. */
async function waiting(): Promise<Waiting[]> {
  await ready;
  const ids = [
    account.id,
    ...readAccounts()
      .filter(({ phone }) => phone === account.phone)
      .map(({ id }) => id),
  ];
  const stored = await rows<KeptEntry & { account: string }>(
    `SELECT ${answers.all} FROM ${answers.name} WHERE ${columns.account} IN (${ids.map(() => '?')}) ORDER BY given`,
    ...ids,
  );
  const all = new Map(stored.map(entry => [`${entry.account} ${entry.question}`, entry]));
  for (const id of ids)
    for (const entry of Object.values(inJournal(id))) {
      const name = `${id} ${entry.question}`;
      all.set(name, joined(all.get(name), { ...entry, account: id }));
    }
  return [...all.values()].map(entry => recordFromWire<Waiting>(entry, entryFields));
}
/** What the server does not have yet of the open account, by question. */
export const unsent = async () =>
  new Map((await waiting()).filter(row => row.account === account.id).map(row => [row.question, row]));

/** Answers the server's time. */
async function deliver(entry: Entry, account: string) {
  const { question, sheet, answer, given, files, review } = entry;
  const options = { silent: true, keepalive: true, account, timeout: 20_000 };
  if (!question.startsWith(testMark)) {
    const changed = answerParts.filter(part => entry[part] != null).join();
    const call = { question, sheet, answer, given, files, review: !!review, changed };
    return (await service.saveAnswer(call, options)).time;
  }
  const choice = { sheet, question: testKey(question), option: answer, last: false, given };
  return (await tests.saveChoice(choice, options)).time;
}
/** Answers that were sent before. A reply that was lost comes as it was then, with the time of then. */
const tried = new Set<string>();
async function send({ account: whose, ...entry }: Waiting) {
  const began = performance.now();
  const name = `${entry.question} ${entry.given}`;
  const isFirst = !tried.has(name);
  tried.add(name);
  const time = await deliver(entry, whose);
  if (isFirst) clock.hear(time, performance.now() - began);
}
/** A newer answer to the same question stays. */
function done(entry: Waiting) {
  const { account: whose, question, given } = entry;
  strike(entry, whose);
  const sent = `DELETE FROM ${answers.name} WHERE ${columns.account}=? AND question=? AND given<=?`;
  return sql([{ sql: sent, values: [whose, question, given] }]).catch(console.error);
}

/** An answer that the server did not take, and the code that says why. */
export type Refusal = Omit<Entry, 'review'> & { code: number };
/** Under this they stay on the phone, to be read. */
export const refusedName = 'refused ';
export const countRefused = async () => {
  outbox.refused = (await readAllKept(refusedName)).length;
};
const listeners: ((refusals: readonly Refusal[]) => void)[] = [];
/** Who shows answers hears when the server has refused some: they don't count, whatever is on the screen. */
export const hearRefusals = (listener: (typeof listeners)[number]) => {
  listeners.push(listener);
};
let running: Promise<void> | undefined;
let again = false;
/** Sends what waits, the oldest first, until nothing does. */
export function flush(): Promise<void> {
  clearTimeout(pause);
  pause = undefined;
  again = true;
  running ??= work().finally(() => {
    running = undefined;
  });
  return running;
}
async function work() {
  let failures = 0;
  while (again) {
    again = false;
    const refusals: Refusal[] = [];
    const entries = await waiting();
    outbox.waiting = entries.length;
    for (const entry of entries) {
      try {
        await send(entry);
        await done(entry);
        failures = 0;
      } catch (error) {
        if (error instanceof Refused) {
          say(error.message || message(error.code));
          const known = await readAnswer(entry.question, entry.account);
          const refusal = { ...joined(known, entry), code: error.code };
          if (entry.answer || entry.files) await keep(refusedName + entry.question, refusal, entry.account);
          await done(entry);
          refusals.push(refusal);
          continue;
        }
        again = true;
        // What the server stumbles over must not keep the others.
        if (!(error instanceof CallError && error.reason === 'server')) break;
      }
    }
    outbox.waiting = (await waiting()).length;
    if (refusals.length) {
      void countRefused();
      for (const listener of listeners) listener(refusals);
    }
    if (again && outbox.waiting) await wait(Math.min(500 * 2 ** failures++, 8000));
    while (!connection.online) await wait(300);
  }
}
/** Sends what waits, for as long as somebody can be made to wait for it. Answers whether the server has all. */
export async function sendAll(longest = 3000) {
  await Promise.race([flush(), wait(connection.online ? longest : 0)]);
  return !outbox.waiting;
}

/** What an earlier run of the page left. Photos go a way of their own. */
export async function sendLeft(sendPhotos: () => unknown) {
  await storeAll();
  // The clock starts anew with the page, and may be a second behind the one before.
  for (const { question, given } of await readAllKept<KeptEntry>('answer '))
    last.set(question, Math.max(last.get(question) ?? 0, given));
  if (draftsNamed(photoDraft).length) void sendPhotos();
  void countRefused();
  await flush();
}
