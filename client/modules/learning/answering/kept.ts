/**
 * What exams and tests keep on the device, by name: lists, papers and answers. A database without a lasting place ends
 * with the window; what it has not stored for good lies in the page's own storage too.
 */
import { answers, keptReplies } from '../../../../contract/tables.ts';
import { storage } from '../../../device/storage.ts';
import { account } from '../../../frame/session.ts';
import { prepareTables, rows, sql } from '../../../kit/cache.ts';

/** Nothing is read or written before the tables are as they should be. */
export const tablesReady = prepareTables([answers, keptReplies]).catch(console.error);

/* How the names begin; a question or a paper follows. */

/** A paper that was opened on this phone. */
export const paperName = 'paper ';
/** An answer as it was given last, whether or not the server has it. */
export const answerName = 'answer ';
/** An answer that the server did not take: it stays on the phone, to be read. */
export const refusedName = 'refused ';

/* The database */

const { account: accountColumn, name: nameColumn } = keptReplies.columns;
/** The statement that keeps a text, for those who store more with it at once. */
export const keepStatement = (name: string, text: string, accountId = account.id) => ({
  sql: `INSERT OR REPLACE INTO ${keptReplies.name}(${Object.values(keptReplies.columns)}) VALUES(?, ?, ?)`,
  values: [accountId, name, text],
});

/* In the page's own storage */

const storageKey = (name: string, accountId = account.id) => `exmkept${accountId} ${name}`;
/** Keeps a text there as long as the database has not stored it for good. */
export function keepInStorage(name: string, text: string, unstored = false, accountId = account.id) {
  try {
    if (unstored) storage.set(storageKey(name, accountId), text);
    else storage.remove(storageKey(name, accountId));
  } catch {
    // There is no room here either: the text lasts as long as the window.
  }
}
/** The names there that begin so. */
export const namesInStorage = (start: string) =>
  storage.keys().flatMap(key => (key.startsWith(storageKey(start)) ? [key.slice(storageKey('').length)] : []));
export const removeFromStorage = (name: string) => storage.remove(storageKey(name));

/* In both */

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
  const text = row?.value ?? storage.get(storageKey(name, accountId));
  return text && JSON.parse(text);
}
/** Everything whose name begins so, in the order of the names. */
export async function readAllKept<Value>(start: string): Promise<Value[]> {
  await tablesReady;
  const stored = await rows<{ name: string; value: string }>(
    `SELECT ${keptReplies.all} FROM ${keptReplies.name} WHERE ${accountColumn}=? AND substr(${nameColumn}, 1, ?)=?`,
    account.id,
    start.length,
    start,
  );
  const texts = new Map(namesInStorage(start).map(name => [name, storage.get(storageKey(name))!]));
  for (const { name, value } of stored) texts.set(name, value);
  const names = [...texts.keys()].sort();
  return names.map(name => JSON.parse(texts.get(name)!));
}
