/**
 * Stores answers on the device until the server has them. An answer is first written to a journal in `localStorage`,
 * which is done at once: the page may be closed before the database is ready. From the journal it moves to the
 * database.
 */
import { recordFromWire, recordToWire } from '../../../../contract/replies.ts';
import type { WireNames } from '../../../../contract/service.ts';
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

/** The first words of the draft key under which the photos of an answer wait for their upload: "exam answer 12". */
export const photoDraft = 'exam answer ';

/** The parts of an answer. */
export interface AnswerParts {
  answer: string;
  files: string;
  /** Whether the student has marked the question for review. */
  review: boolean;
}
/** An answer to be sent. It has only the changed parts, so that it doesn't overwrite the others from another phone. */
export interface Entry extends Partial<AnswerParts> {
  /** The question's id in an exam, or `inTest(key)` in a test. */
  question: string;
  /** The key of the student's sheet. In an exam it changes when another phone takes over. */
  sheet: string;
  /** When the answer was given, by the server's clock in milliseconds. */
  given: number;
}
const testMark = 'test ';
export const testQuestionId = (key: string) => testMark + key;
export const isTestQuestion = (question: string) => question.startsWith(testMark);
export const testQuestionKey = (question: string) => question.slice(testMark.length);

/** An answer as it is stored on the device, with "Y" or "N" for `review`, as in all versions of the app. */
export interface KeptEntry extends Omit<Entry, 'review'> {
  review?: string;
}
const entryFields: WireNames<Entry> = { review: 'review:yes' };
/**
 * Fills in the parts that an entry doesn't have from the entry `before` it. If their sheets differ, another phone was
 * used in between, and the earlier entry no longer counts.
 */
export const withUnchangedParts = <E extends Omit<Entry, 'review'> & { review?: unknown }>(
  before: E | undefined,
  entry: E,
): E =>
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
    // `localStorage` is full: then only the database has the answers.
  }
}
export function writeToJournal(entry: Entry) {
  const kept = recordToWire(entry, entryFields) as unknown as KeptEntry;
  const journal = readJournal();
  writeJournal({ ...journal, [entry.question]: withUnchangedParts(journal[entry.question], kept) });
}
/** Removes an answer from the journal, unless the journal has a newer one to the same question. */
function removeFromJournal({ question, given }: Pick<Entry, 'question' | 'given'>, accountId = account.id) {
  const journal = readJournal(accountId);
  if (journal[question]?.given !== given) return;
  delete journal[question];
  writeJournal(journal, accountId);
}

/* The database */

const { columns } = answers;
/**
 * The answers that the database keeps only until the window is closed: for each question when it was answered. They
 * also stay in the journal.
 */
const storedInMemory = new Map<string, number>();
async function storeEntry(entry: KeptEntry) {
  const { question, sheet, given } = entry;
  await tablesReady;
  const name = answerName + question;
  const [[unsent], known] = await Promise.all([
    rows<KeptEntry>(
      `SELECT ${answers.selectList} FROM ${answers.name} WHERE ${columns.account}=? AND question=?`,
      account.id,
      question,
    ),
    readKept<KeptEntry>(name),
  ]);
  const { answer = null, files = null, review = null } = withUnchangedParts(unsent, entry);
  const text = JSON.stringify(withUnchangedParts(known, entry));
  const { unstored } = await sql([
    {
      sql: `INSERT OR REPLACE INTO ${answers.name}(${Object.values(columns)}) VALUES(?, ?, ?, ?, ?, ?, ?)`,
      values: [account.id, question, sheet, answer, files, review, given],
    },
    keepStatement(name, text),
  ]);
  keepInStorage(name, text, unstored);
  if (unstored) storedInMemory.set(question, given);
  else removeFromJournal(entry);
}
async function storeJournal() {
  const entriesToStore = () =>
    Object.values(readJournal()).filter(({ question, given }) => storedInMemory.get(question) !== given);
  for (let entries = entriesToStore(); entries.length; entries = entriesToStore()) {
    for (const entry of entries) await storeEntry(entry);
  }
}
let storing: Promise<void> | undefined;
/** Moves the answers from the journal to the database. Letters typed during one run are stored together in the next. */
export function storeAll() {
  storing ??= storeJournal()
    .catch(console.error)
    .finally(() => {
      storing = undefined;
    });
  return storing;
}

/** Reads the latest answer that was given on this phone, whether or not the server has it. */
export async function readAnswer(question: string, accountId = account.id) {
  const kept = await readKept<KeptEntry>(answerName + question, accountId);
  const entry = readJournal(accountId)[question];
  const found = entry ? withUnchangedParts(kept, entry) : kept;
  return found && recordFromWire<Entry>(found, entryFields);
}
/** Reads when each question was last answered on this phone, also before the page was reloaded. */
export const readTimes = async () =>
  (await readAllKept<KeptEntry>(answerName)).map(({ question, given }) => ({ question, given }));
/**
 * Removes earlier papers and answers from `localStorage`, which has room for one paper. If there are refused answers,
 * everything stays, because their screen shows the questions. Answers whose photos are still uploading stay too.
 */
export function makeRoom() {
  if (namesInStorage(refusedName).length) return;
  const withPhotos = draftsNamed(photoDraft).map(name => answerName + name.replace(/ files$/, ''));
  for (const name of [...namesInStorage(paperName), ...namesInStorage(answerName)]) {
    if (!withPhotos.includes(name)) removeFromStorage(name);
  }
}

/* Answers that the server doesn't have yet */

export type Waiting = Entry & { account: string };
/** Reads all unsent answers, the oldest first, also those of the person's other accounts on this phone. */
export async function readWaiting(): Promise<Waiting[]> {
  await tablesReady;
  const others = readAccounts().filter(({ phone }) => phone === account.phone);
  const accountIds = [account.id, ...others.map(({ id }) => id)];
  const stored = await rows<KeptEntry & { account: string }>(
    `SELECT ${answers.selectList} FROM ${answers.name}
     WHERE ${columns.account} IN (${accountIds.map(() => '?')}) ORDER BY given`,
    ...accountIds,
  );
  const waiting = new Map(stored.map(entry => [`${entry.account} ${entry.question}`, entry]));
  for (const accountId of accountIds) {
    for (const entry of Object.values(readJournal(accountId))) {
      const name = `${accountId} ${entry.question}`;
      waiting.set(name, withUnchangedParts(waiting.get(name), { ...entry, account: accountId }));
    }
  }
  return [...waiting.values()].map(entry => recordFromWire<Waiting>(entry, entryFields));
}
/** Reads the unsent answers of the open account, by question. */
export async function readUnsent() {
  const ownAnswers = (await readWaiting()).filter(entry => entry.account === account.id);
  return new Map(ownAnswers.map(entry => [entry.question, entry]));
}

/** Removes an answer that the server has saved or refused. A newer answer to the same question stays. */
export function removeWaiting(entry: Waiting) {
  const { account: accountId, question, given } = entry;
  removeFromJournal(entry, accountId);
  const removal = `DELETE FROM ${answers.name} WHERE ${columns.account}=? AND question=? AND given<=?`;
  return sql([{ sql: removal, values: [accountId, question, given] }]).catch(console.error);
}
