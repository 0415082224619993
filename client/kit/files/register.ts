/** The register of local copies, shared by all pages: which file of the server lies where on this device. */
import { copies } from '../../../contract/tables.ts';
import type { Statement } from '../../device/database.ts';
import { readMedia, removeMedia } from '../../device/media.ts';
import { sql } from '../cache.ts';

const { name: register, columns } = copies;
const table: Statement = { sql: copies.create };
const index: Statement = { sql: `CREATE INDEX IF NOT EXISTS FileSchemaServer ON ${register}(${columns.serverId})` };

/** As "Fri Dec 25 2026 09:05:07 ". */
const time = () => `${new Date().toString().slice(0, 24)} `;

export interface Copy {
  serverId: string;
  name: string;
  size: number;
  path: string;
  duration: string;
}
/** Registers a file that is in its place. It takes the place of what was registered for the same file before. */
export async function addCopy({ serverId, name, size, path, duration }: Copy) {
  await sql([
    table,
    index,
    { sql: `DELETE FROM ${register} WHERE ${columns.serverId} = ? AND ${columns.serverId} <> ''`, values: [serverId] },
    {
      sql: `INSERT INTO ${register}(${Object.values(columns)}) VALUES(?, ?, ?, ?, '', ?, ?, '0')`,
      values: [serverId, name, String(size), path, duration, time()],
    },
  ]);
}
/** A copy is named by its path: numbers of rows begin anew where the register ends with the window. */
export const setServerId = (path: string, serverId: string) =>
  sql([
    table,
    { sql: `UPDATE ${register} SET ${columns.serverId} = ? WHERE ${columns.path} = ?`, values: [serverId, path] },
  ]);
export const noteUse = (serverId: string) =>
  sql([
    table,
    { sql: `UPDATE ${register} SET ${columns.used} = ? WHERE ${columns.serverId} = ?`, values: [time(), serverId] },
  ]);

/** Where the copies of these files lie. */
export async function findCopies(serverIds: readonly string[]) {
  const marks = serverIds.map(() => '?').join(',');
  const [, found] = await sql([
    table,
    {
      sql: `SELECT ${copies.all} FROM ${register} WHERE ${columns.serverId} IN (${marks}) ORDER BY id`,
      values: serverIds,
    },
  ]);
  return new Map(found?.rows.map(({ serverId, path }) => [String(serverId), String(path)]));
}

/** Removes a local copy and then its row: a copy that can't be removed stays registered. */
export async function removeCopy(path: string) {
  await removeMedia(path);
  if (await readMedia(path)) return;
  await sql([table, { sql: `DELETE FROM ${register} WHERE ${columns.path} = ?`, values: [path] }]);
}
/** The same for a file of the server that is gone there. */
export async function forgetCopy(serverId: string) {
  const path = (await findCopies([serverId])).get(serverId);
  if (path) await removeCopy(path);
}
