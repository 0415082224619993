/**
 * Answers on the device. Each is in the journal the moment it is given, because a page that is closed may end before
 * the database has answered. From there it goes to the database, and stays until the server has it.
 */
import { recordFromWire, recordToWire } from '../../../../contract/replies.ts';
import type { Wired } from '../../../../contract/service.ts';
import { answers } from '../../../../contract/tables.ts';
import { readAccounts } from '../../../device/accounts.ts';
import { storage } from '../../../device/storage.ts';
import { account } from '../../../frame/session.ts';
import { rows, sql } from '../../../kit/cache.ts';
import { draftsNamed } from '../../../kit/drafts.ts';
import {
  answerName,
  keepInStorage,
  keepStatement,
  namesInStorage,
  paperName,
  readAllKept,
  readKept,
  refusedName,
  removeFromStorage,
  tablesReady,
} from './kept.ts';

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
const testMark = 'test ';
export const inTest = (key: string) => testMark + key;
export const isInTest = (question: string) => question.startsWith(testMark);
export const testKey = (question: string) => question.slice(testMark.length);

/** As the device keeps it, whichever version of the app wrote it. */
export interface KeptEntry extends Omit<Entry, 'review'> {
  review?: string;
}
const entryFields: Wired<Entry> = { review: 'review:yes' };
/** An answer with what was changed since. A phone that comes back after another one begins anew. */
export const joined = <E extends Omit<Entry, 'review'> & { review?: unknown }>(before: E | undefined, entry: E): E =>
  before?.sheet === entry.sheet
    ? {
        ...entry,
        answer: entry.answer ?? before.answer,
        files: entry.files ?? before.files,
        review: entry.review ?? before.review,
      }
    : entry;

/* The journal */

const journalKey = (accountId: string) => `exmout${accountId}`;
type Journal = Record<string, KeptEntry>;
const readJournal = (accountId = account.id) => storage.read<Journal>(journalKey(accountId)) ?? {};
function writeJournal(entries: Journal, accountId = account.id) {
  try {
    if (Object.keys(entries).length) storage.write(journalKey(accountId), entries);
    else storage.remove(journalKey(accountId));
  } catch {
    // There is no room here: the database alone keeps them.
  }
}
export function writeDown(entry: Entry) {
  const kept = recordToWire(entry, entryFields) as unknown as KeptEntry;
  const journal = readJournal();
  writeJournal({ ...journal, [entry.question]: joined(journal[entry.question], kept) });
}
/** Takes an answer out of the journal unless a newer one stands there. */
function strike({ question, given }: Pick<Entry, 'question' | 'given'>, accountId = account.id) {
  const journal = readJournal(accountId);
  if (journal[question]?.given !== given) return;
  delete journal[question];
  writeJournal(journal, accountId);
}

/* The database */

const { columns } = answers;
/**
 * When the answers were given that the database has, but only for as long as the window lasts: they stay in the
 * journal.
 */
const storedInMemory = new Map<string, number>();
async function storeEntry(entry: KeptEntry) {
  const { question, sheet, given } = entry;
  await tablesReady;
  const name = answerName + question;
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
    keepStatement(name, text),
  ]);
  keepInStorage(name, text, unstored);
  if (unstored) storedInMemory.set(question, given);
  else strike(entry);
}
async function storeJournal() {
  const due = () =>
    Object.values(readJournal()).filter(({ question, given }) => storedInMemory.get(question) !== given);
  for (let entries = due(); entries.length; entries = due()) {
    for (const entry of entries) await storeEntry(entry);
  }
}
let storing: Promise<void> | undefined;
/** Brings the journal to the database. Whoever types fast makes one entry of many letters. */
export function storeAll() {
  storing ??= storeJournal()
    .catch(console.error)
    .finally(() => {
      storing = undefined;
    });
  return storing;
}

/** An answer as it was given last on this phone, whether or not the server has it. */
export async function readAnswer(question: string, accountId = account.id) {
  const kept = await readKept<KeptEntry>(answerName + question, accountId);
  const entry = readJournal(accountId)[question];
  const found = entry ? joined(kept, entry) : kept;
  return found && recordFromWire<Entry>(found, entryFields);
}
/** When each question was answered last, also by an earlier run of the page. */
export const readTimes = async () =>
  (await readAllKept<KeptEntry>(answerName)).map(({ question, given }) => ({ question, given }));
/**
 * The page's storage has room for one paper with its answers: those before it go. They stay as long as refused answers
 * can be read in them, and answers whose photos are still on their way.
 */
export function makeRoom() {
  if (namesInStorage(refusedName).length) return;
  const withPhotos = draftsNamed(photoDraft).map(name => answerName + name.replace(/ files$/, ''));
  for (const name of [...namesInStorage(paperName), ...namesInStorage(answerName)]) {
    if (!withPhotos.includes(name)) removeFromStorage(name);
  }
}

/* What waits for the server */

export type Waiting = Entry & { account: string };
/** Everything that waits, also of the same person's other accounts; the oldest first. */
export async function readWaiting(): Promise<Waiting[]> {
  await tablesReady;
  const others = readAccounts().filter(({ phone }) => phone === account.phone);
  const accountIds = [account.id, ...others.map(({ id }) => id)];
  const stored = await rows<KeptEntry & { account: string }>(
    `SELECT ${answers.all} FROM ${answers.name}
     WHERE ${columns.account} IN (${accountIds.map(() => '?')}) ORDER BY given`,
    ...accountIds,
  );
  const waiting = new Map(stored.map(entry => [`${entry.account} ${entry.question}`, entry]));
  for (const accountId of accountIds) {
    for (const entry of Object.values(readJournal(accountId))) {
      const name = `${accountId} ${entry.question}`;
      waiting.set(name, joined(waiting.get(name), { ...entry, account: accountId }));
    }
  }
  return [...waiting.values()].map(entry => recordFromWire<Waiting>(entry, entryFields));
}
/** What the server does not have yet of the open account, by question. */
export const unsent = async () =>
  new Map((await readWaiting()).filter(row => row.account === account.id).map(row => [row.question, row]));

/** The server has an answer, or won't take it. A newer one to the same question stays. */
export function removeWaiting(entry: Waiting) {
  const { account: accountId, question, given } = entry;
  strike(entry, accountId);
  const removal = `DELETE FROM ${answers.name} WHERE ${columns.account}=? AND question=? AND given<=?`;
  return sql([{ sql: removal, values: [accountId, question, given] }]).catch(console.error);
}
