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
  answerPrefix,
  keepInStorage,
  keepStatement,
  namesInStorage,
  paperPrefix,
  readAllKept,
  readKept,
  refusedPrefix,
  removeFromStorage,
  tablesReady,
} from './kept.ts';

/** The first words of the draft key under which the photos of an answer wait for their upload: "exam answer 12". */
export const photoDraftPrefix = 'exam answer ';

export interface AnswerParts {
  answer: string;
  files: string;
  /** Whether the student has marked the question for review. */
  review: boolean;
}
/** An answer to be sent. It has only the changed parts, so that it doesn't overwrite the others from another phone. */
export interface GivenAnswer extends Partial<AnswerParts> {
  /** The question's id in an exam, "12", or `testQuestionId(key)` in a test. */
  question: string;
  /** The key of the student's sheet. In an exam it changes when another phone takes over. */
  sheet: string;
  /** When the answer was given, by the server's clock in milliseconds. */
  given: number;
}
/** Answers of exams and of tests are stored in one table, where the questions of tests begin with this word. */
const testMark = 'test ';
export const testQuestionId = (key: string) => testMark + key;
export const isTestQuestion = (question: string) => question.startsWith(testMark);
export const testQuestionKey = (question: string) => question.slice(testMark.length);

/** An answer as it is stored on the device, with "Y" or "N" for `review`, as in all versions of the app. */
export interface StoredAnswer extends Omit<GivenAnswer, 'review'> {
  review?: string;
}
/** Translates `review` between true or false in a given answer and "Y" or "N" in a stored one. */
const answerFields: WireNames<GivenAnswer> = { review: 'review:yes' };
/** A given or a stored answer. */
type AnyAnswer = Omit<GivenAnswer, 'review'> & { review?: unknown };
/** Fills in the parts that the latest answer to a question doesn't have from the answer `before` it. */
export function withUnchangedParts<A extends AnyAnswer>(before: A | undefined, latest: A): A {
  // If the sheets differ, another phone was used in between, and the earlier answer no longer counts.
  if (before?.sheet !== latest.sheet) return latest;
  return {
    ...latest,
    answer: latest.answer ?? before.answer,
    files: latest.files ?? before.files,
    review: latest.review ?? before.review,
  };
}

/* The journal */

const journalKey = (accountId: string) => `exmout${accountId}`;
type Journal = Record<string, StoredAnswer>;
const readJournal = (accountId = account.id) => storage.read<Journal>(journalKey(accountId)) ?? {};
function writeJournal(entries: Journal, accountId = account.id) {
  try {
    if (Object.keys(entries).length) storage.write(journalKey(accountId), entries);
    else storage.remove(journalKey(accountId));
  } catch {
    // `localStorage` is full: then only the database has the answers.
  }
}
export function writeToJournal(entry: GivenAnswer) {
  const stored = recordToWire(entry, answerFields) as unknown as StoredAnswer;
  const journal = readJournal();
  writeJournal({ ...journal, [entry.question]: withUnchangedParts(journal[entry.question], stored) });
}
/** Removes an answer from the journal, unless the journal has a newer one to the same question. */
function removeFromJournal({ question, given }: Pick<GivenAnswer, 'question' | 'given'>, accountId = account.id) {
  const journal = readJournal(accountId);
  if (journal[question]?.given !== given) return;
  delete journal[question];
  writeJournal(journal, accountId);
}

/** Calls the listener with the answers that are given in another window of this device. */
export const onJournalOfOtherWindow = (listener: (entry: GivenAnswer) => void) =>
  window.addEventListener('storage', ({ key, newValue }) => {
    if (key !== journalKey(account.id) || !newValue) return;
    const journal: Journal = JSON.parse(newValue);
    for (const entry of Object.values(journal)) listener(recordFromWire<GivenAnswer>(entry, answerFields));
  });

/* The database */

const { columns } = answers;
/**
 * Some browsers keep the database only until the window is closed. Answers that were stored in such a database also stay
 * in the journal. This map has their questions and times, so that they are not stored again and again.
 */
const storedInMemory = new Map<string, number>();
/** Stores an answer twice: as an answer to be sent, and as the latest answer, which stays after sending. */
async function storeAnswer(entry: StoredAnswer) {
  const { question, sheet, given } = entry;
  await tablesReady;
  const name = answerPrefix + question;
  const [[unsentBefore], latestBefore] = await Promise.all([
    rows<StoredAnswer>(
      `SELECT ${answers.selectList} FROM ${answers.name} WHERE ${columns.account}=? AND ${columns.question}=?`,
      account.id,
      question,
    ),
    readKept<StoredAnswer>(name),
  ]);
  const { answer = null, files = null, review = null } = withUnchangedParts(unsentBefore, entry);
  const text = JSON.stringify(withUnchangedParts(latestBefore, entry));
  const { unstored } = await sql([
    {
      sql: `INSERT OR REPLACE INTO ${answers.name}(${Object.values(columns)}) VALUES(?, ?, ?, ?, ?, ?, ?)`,
      // In the order of the table's columns.
      values: [account.id, question, sheet, answer, files, review, given],
    },
    keepStatement(name, text),
  ]);
  keepInStorage(name, text, unstored);
  if (unstored) storedInMemory.set(question, given);
  else removeFromJournal(entry);
}
async function storeJournal() {
  const answersToStore = () =>
    Object.values(readJournal()).filter(({ question, given }) => storedInMemory.get(question) !== given);
  let entries = answersToStore();
  while (entries.length) {
    for (const entry of entries) await storeAnswer(entry);
    // The student may have gone on typing meanwhile.
    entries = answersToStore();
  }
}
let storing: Promise<void> | undefined;
/** Moves the answers from the journal to the database. If this is going on already, it also takes the new answers. */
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
  const kept = await readKept<StoredAnswer>(answerPrefix + question, accountId);
  const entry = readJournal(accountId)[question];
  const latest = entry ? withUnchangedParts(kept, entry) : kept;
  return latest && recordFromWire<GivenAnswer>(latest, answerFields);
}
/** Reads when each question was last answered on this phone, also before the page was reloaded. */
export const readTimes = async () =>
  (await readAllKept<StoredAnswer>(answerPrefix)).map(({ question, given }) => ({ question, given }));
/**
 * Removes earlier papers and answers from `localStorage`, which has room for one paper. If there are refused answers,
 * everything stays, because their screen shows the questions. Answers whose photos are still uploading stay too.
 */
export function removeEarlierPapers() {
  if (namesInStorage(refusedPrefix).length) return;
  // The photos of the answer "12" wait in the draft "exam answer 12 files", for which `draftsNamed` returns "12 files".
  const namesWithPhotos = draftsNamed(photoDraftPrefix).map(rest => answerPrefix + rest.replace(/ files$/, ''));
  for (const name of [...namesInStorage(paperPrefix), ...namesInStorage(answerPrefix)]) {
    if (!namesWithPhotos.includes(name)) removeFromStorage(name);
  }
}

/* Answers that the server doesn't have yet */

export type UnsentAnswer = GivenAnswer & { account: string };
/** Reads all unsent answers, the oldest first, also those of the person's other accounts on this phone. */
export async function readAllUnsent(): Promise<UnsentAnswer[]> {
  await tablesReady;
  const otherAccounts = readAccounts().filter(({ id, phone }) => phone === account.phone && id !== account.id);
  const accountIds = [account.id, ...otherAccounts.map(({ id }) => id)];
  const stored = await rows<StoredAnswer & { account: string }>(
    `SELECT ${answers.selectList} FROM ${answers.name}
     WHERE ${columns.account} IN (${accountIds.map(() => '?')}) ORDER BY ${columns.given}`,
    ...accountIds,
  );
  const unsent = new Map(stored.map(entry => [`${entry.account} ${entry.question}`, entry]));
  for (const accountId of accountIds) {
    for (const entry of Object.values(readJournal(accountId))) {
      const name = `${accountId} ${entry.question}`;
      unsent.set(name, withUnchangedParts(unsent.get(name), { ...entry, account: accountId }));
    }
  }
  return [...unsent.values()].map(entry => recordFromWire<UnsentAnswer>(entry, answerFields));
}
/** Reads the unsent answers of the open account, by question. */
export async function readUnsent() {
  const ownAnswers = (await readAllUnsent()).filter(entry => entry.account === account.id);
  return new Map(ownAnswers.map(entry => [entry.question, entry]));
}

/** Removes an answer that the server has saved or refused. A newer answer to the same question stays. */
export function removeUnsent(entry: UnsentAnswer) {
  const { account: accountId, question, given } = entry;
  removeFromJournal(entry, accountId);
  const condition = `${columns.account}=? AND ${columns.question}=? AND ${columns.given}<=?`;
  const removal = { sql: `DELETE FROM ${answers.name} WHERE ${condition}`, values: [accountId, question, given] };
  return sql([removal]).catch(console.error);
}
