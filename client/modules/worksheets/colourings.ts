/** Colourings that were not handed in, as the player keeps them and the chat hands them in. */
import { colourings } from '../../../contract/tables.ts';
import { storage } from '../../device/storage.ts';
import { sql } from '../../kit/cache.ts';

const { name, columns, all } = colourings;
const table = { sql: colourings.create };
/** `work` is the name under which a student's work at a homework is kept. Log Out knows these, too. */
export const placeOf = (work: string) => `clrout${work}`;

/**
 * The database answers later, and in a browser it ends with the window: until it has stored a picture for good, that lies
 * beside it. Fails when there is room in neither place.
 */
export async function keepColouring(work: string, picture: string) {
  const place = placeOf(work);
  let lasts = true;
  try {
    storage.set(place, picture);
  } catch {
    lasts = false;
    storage.remove(place);
  }
  const { unstored } = await sql([
    table,
    { sql: `INSERT OR REPLACE INTO ${name}(${Object.values(columns)}) VALUES(?, ?)`, values: [work, picture] },
  ]);
  if (unstored && !lasts) throw new Error('There is no room on this device.');
  // A newer one may lie there by now.
  if (!unstored && storage.get(place) === picture) storage.remove(place);
}
export async function readColouring(work: string) {
  const newest = storage.get(placeOf(work));
  if (newest) return newest;
  const [, found] = await sql([table, { sql: `SELECT ${all} FROM ${name} WHERE ${columns.work}=?`, values: [work] }]);
  return found?.rows[0] && String(found.rows[0].picture);
}
export async function removeColouring(work: string) {
  storage.remove(placeOf(work));
  await sql([table, { sql: `DELETE FROM ${name} WHERE ${columns.work}=?`, values: [work] }]);
}
