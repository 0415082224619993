/** Coloured pictures that are not handed in yet. The worksheet's page saves them here, and the chat hands them in. */
import { colourings } from '../../../contract/tables.ts';
import { storage } from '../../device/storage.ts';
import { sql } from '../../kit/cache.ts';

const { name: table, columns, selectList } = colourings;
const createTable = { sql: colourings.create };
/**
 * The key of a picture in `storage`. `work` has the ids of the homework and the student, "17-301". Log Out finds these
 * keys by their first letters.
 */
export const storageKey = (work: string) => `clrout${work}`;

/**
 * Saves a picture in `storage` at once, and then in the database. The database answers later, and in a browser it may
 * not outlive the window: so the copy in `storage` is removed only when the database has stored the picture for good.
 * Throws if neither has room.
 */
export async function keepColouring(work: string, picture: string) {
  const key = storageKey(work);
  let isInStorage = true;
  try {
    storage.writeText(key, picture);
  } catch {
    isInStorage = false;
    // An older picture that stayed there would be taken for the newest one.
    storage.remove(key);
  }
  const { unstored } = await sql([
    createTable,
    { sql: `INSERT OR REPLACE INTO ${table}(${Object.values(columns)}) VALUES(?, ?)`, values: [work, picture] },
  ]);
  if (unstored && !isInStorage) throw new Error('There is no room on this device.');
  // By now `storage` may have a newer picture, which the database doesn't have yet.
  if (!unstored && storage.readText(key) === picture) storage.remove(key);
}
/** Returns the picture as a data URL, or undefined if the child has coloured nothing yet. */
export async function readColouring(work: string) {
  const newest = storage.readText(storageKey(work));
  if (newest) return newest;
  const [, stored] = await sql([
    createTable,
    { sql: `SELECT ${selectList} FROM ${table} WHERE ${columns.work}=?`, values: [work] },
  ]);
  return stored?.rows[0] && String(stored.rows[0].picture);
}
export async function removeColouring(work: string) {
  storage.remove(storageKey(work));
  await sql([createTable, { sql: `DELETE FROM ${table} WHERE ${columns.work}=?`, values: [work] }]);
}
