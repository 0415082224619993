/** Coloured pictures that are not handed in yet. The worksheet's page saves them here, and the chat hands them in. */
import { colourings } from '../../../contract/tables.ts';
import { storage } from '../../device/storage.ts';
import { sql } from '../../kit/cache.ts';

const { name, columns, selectList } = colourings;
const table = { sql: colourings.create };
/**
 * The key of a picture in `storage`. `work` is the `workKey` of the worksheet's page. Log Out finds these keys by their
 * first letters.
 */
export const placeOf = (work: string) => `clrout${work}`;

/**
 * Saves a picture in `storage` at once, and then in the database. The database answers later, and in a browser it may
 * not outlive the window: so the copy in `storage` is removed only when the database has stored the picture for good.
 * Throws if neither has room.
 */
export async function keepColouring(work: string, picture: string) {
  const place = placeOf(work);
  let isInStorage = true;
  try {
    storage.set(place, picture);
  } catch {
    isInStorage = false;
    storage.remove(place);
  }
  const { unstored } = await sql([
    table,
    { sql: `INSERT OR REPLACE INTO ${name}(${Object.values(columns)}) VALUES(?, ?)`, values: [work, picture] },
  ]);
  if (unstored && !isInStorage) throw new Error('There is no room on this device.');
  // By now `storage` may have a newer picture, which the database doesn't have yet.
  if (!unstored && storage.get(place) === picture) storage.remove(place);
}
export async function readColouring(work: string) {
  const newest = storage.get(placeOf(work));
  if (newest) return newest;
  const [, found] = await sql([
    table,
    { sql: `SELECT ${selectList} FROM ${name} WHERE ${columns.work}=?`, values: [work] },
  ]);
  return found?.rows[0] && String(found.rows[0].picture);
}
export async function removeColouring(work: string) {
  storage.remove(placeOf(work));
  await sql([table, { sql: `DELETE FROM ${name} WHERE ${columns.work}=?`, values: [work] }]);
}
