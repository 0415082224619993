/** The register of the copies that this device has of the server's files. All pages share it. */
import { fileCopies } from '../../../contract/tables.ts';
import type { Statement } from '../../device/database.ts';
import { readMedia, removeMedia } from '../../device/media.ts';
import { sql } from '../cache.ts';

const { name: register, columns } = fileCopies;
/** Does nothing if the table exists. Any function of this file can be the first that needs it. */
const createTable: Statement = { sql: fileCopies.create };
const createIndex: Statement = {
  sql: `CREATE INDEX IF NOT EXISTS FileSchemaServer ON ${register}(${columns.serverId})`,
};

/** The time in the form that this table has always had: "Fri Dec 25 2026 09:05:07 ". */
const timeNow = () => `${new Date().toString().slice(0, 24)} `;

export interface Copy {
  /** The file's id on the server; empty until the file is uploaded. */
  serverId: string;
  name: string;
  size: number;
  /** Where the copy lies on this device. */
  path: string;
  /** The length of a recording, "01:05". Empty for other files. */
  duration: string;
}
/** Registers the copy at `path`. It takes the place of an earlier copy of the same file. */
export async function addCopy({ serverId, name, size, path, duration }: Copy) {
  // No code depends on `resolution` and `level`: they are the same in every row.
  const row: Record<keyof typeof columns, string> = {
    serverId,
    name,
    size: String(size),
    path,
    resolution: '',
    duration,
    used: timeNow(),
    level: '0',
  };
  const fields = Object.keys(row) as (keyof typeof columns)[];
  const columnNames = fields.map(field => columns[field]).join();
  const placeholders = fields.map(() => '?').join();
  await sql([
    createTable,
    createIndex,
    // Files that are not uploaded yet all have the empty id, so these copies don't replace each other.
    { sql: `DELETE FROM ${register} WHERE ${columns.serverId} = ? AND ${columns.serverId} <> ''`, values: [serverId] },
    {
      sql: `INSERT INTO ${register}(${columnNames}) VALUES(${placeholders})`,
      values: Object.values(row),
    },
  ]);
}
/** Notes the id that the server gave to the file whose copy is at `path`. */
export const setServerId = (path: string, serverId: string) =>
  sql([
    createTable,
    { sql: `UPDATE ${register} SET ${columns.serverId} = ? WHERE ${columns.path} = ?`, values: [serverId, path] },
  ]);
/** Notes that a copy was opened just now. */
export const noteOpened = (serverId: string) =>
  sql([
    createTable,
    { sql: `UPDATE ${register} SET ${columns.used} = ? WHERE ${columns.serverId} = ?`, values: [timeNow(), serverId] },
  ]);

/** Returns the path of each copy by the server's id of the file. */
export async function findCopyPaths(serverIds: readonly string[]) {
  const placeholders = serverIds.map(() => '?').join(',');
  const [, copies] = await sql([
    createTable,
    {
      sql: `SELECT ${fileCopies.selectList} FROM ${register} WHERE ${columns.serverId} IN (${placeholders}) ORDER BY id`,
      values: serverIds,
    },
  ]);
  // If a file has several copies, the map keeps the last one, which is the newest.
  return new Map(copies?.rows.map(({ serverId, path }) => [String(serverId), String(path)]));
}

/** Deletes a copy from this device, and then its row. A copy that can't be deleted stays registered. */
export async function removeCopy(path: string) {
  await removeMedia(path);
  if (await readMedia(path)) return;
  await sql([createTable, { sql: `DELETE FROM ${register} WHERE ${columns.path} = ?`, values: [path] }]);
}
/** Deletes the copy of a file that the server no longer has. */
export async function forgetCopy(serverId: string) {
  const path = (await findCopyPaths([serverId])).get(serverId);
  if (path) await removeCopy(path);
}
