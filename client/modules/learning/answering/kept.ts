/**
 * Stores lists, papers and answers of exams and tests on the device, each under a name. Some browsers keep the database
 * only until the window is closed (`unstored`). In these browsers the texts are also kept in `localStorage`.
 */
import { answers, keptReplies } from '../../../../contract/tables.ts';
import { storage } from '../../../device/storage.ts';
import { account } from '../../../frame/session.ts';
import { prepareTables, rows, sql } from '../../../kit/cache.ts';

/** Resolves when the tables have all columns of this version. All functions that read or write them wait for this. */
export const tablesReady = prepareTables([answers, keptReplies]).catch(console.error);

/* The first words of the names. The id of a question or a paper follows: "answer 12". */

/** A paper that was opened on this phone. */
export const paperPrefix = 'paper ';
/** The latest answer to a question, whether or not the server has it. */
export const answerPrefix = 'answer ';
/** An answer that the server refused. The student can still read it on this phone. */
export const refusedPrefix = 'refused ';

/* The database */

const { account: accountColumn, name: nameColumn } = keptReplies.columns;
/** The SQL statement that stores a text, for callers that run it together with others. */
export const keepStatement = (name: string, text: string, accountId = account.id) => ({
  sql: `INSERT OR REPLACE INTO ${keptReplies.name}(${Object.values(keptReplies.columns)}) VALUES(?, ?, ?)`,
  values: [accountId, name, text],
});

/* localStorage */

const storageKey = (name: string, accountId = account.id) => `exmkept${accountId} ${name}`;
/** Stores a text in `localStorage` if the database loses it with the window, and removes it there if not. */
export function keepInStorage(name: string, text: string, unstored = false, accountId = account.id) {
  try {
    if (unstored) storage.writeText(storageKey(name, accountId), text);
    else storage.remove(storageKey(name, accountId));
  } catch {
    // `localStorage` is full: the text is lost when the window is closed.
  }
}
/** The names in `localStorage` that begin with `start`. */
export function namesInStorage(start: string) {
  const keys = storage.keys().filter(key => key.startsWith(storageKey(start)));
  return keys.map(key => key.slice(storageKey('').length));
}
export const removeFromStorage = (name: string) => storage.remove(storageKey(name));

/* Both places together */

export async function keep(name: string, value: unknown, accountId = account.id) {
  await tablesReady;
  const text = JSON.stringify(value);
  try {
    const { unstored } = await sql([keepStatement(name, text, accountId)]);
    keepInStorage(name, text, unstored, accountId);
  } catch (error) {
    console.error(error);
  }
}
export async function readKept<Value>(name: string, accountId = account.id): Promise<Value | undefined> {
  await tablesReady;
  const [row] = await rows<{ value: string }>(
    `SELECT value FROM ${keptReplies.name} WHERE ${accountColumn}=? AND ${nameColumn}=?`,
    accountId,
    name,
  );
  const text = row?.value ?? storage.readText(storageKey(name, accountId));
  return text && JSON.parse(text);
}
/** Removes values of the open account. */
export async function removeKept(names: readonly string[]) {
  await tablesReady;
  const removal = `DELETE FROM ${keptReplies.name} WHERE ${accountColumn}=? AND ${nameColumn}=?`;
  await sql(names.map(name => ({ sql: removal, values: [account.id, name] })));
  for (const name of names) removeFromStorage(name);
}
/** Reads all values whose names begin with `start`, in the order of the names. */
export async function readAllKept<Value>(start: string): Promise<Value[]> {
  await tablesReady;
  const stored = await rows<{ name: string; value: string }>(
    `SELECT ${keptReplies.selectList} FROM ${keptReplies.name}
     WHERE ${accountColumn}=? AND substr(${nameColumn}, 1, ?)=?`,
    account.id,
    start.length,
    start,
  );
  const texts = new Map(namesInStorage(start).map(name => [name, storage.readText(storageKey(name))!]));
  for (const { name, value } of stored) texts.set(name, value);
  const names = [...texts.keys()].sort();
  return names.map(name => JSON.parse(texts.get(name)!));
}
