/** The register of local copies, shared by all pages: which file of the server lies where on this device. */
import { copies } from '../../../contract/tables.ts';
import type { Statement } from '../../device/database.ts';
import { readMedia, removeMedia } from '../../device/media.ts';
import { rows, sql } from '../cache.ts';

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
  const outcomes = await sql([
    table,
    index,
    { sql: `DELETE FROM ${register} WHERE ${columns.serverId} = ? AND ${columns.serverId} <> ''`, values: [serverId] },
    {
      sql: `INSERT INTO ${register}(${Object.values(columns)}) VALUES(?, ?, ?, ?, '', ?, ?, '0')`,
      values: [serverId, name, String(size), path, duration, time()],
    },
  ]);
  return outcomes.at(-1)?.insertId ?? 0;
}
export const setServerId = (copy: number, serverId: string) =>
  sql([table, { sql: `UPDATE ${register} SET ${columns.serverId} = ? WHERE id = ?`, values: [serverId, copy] }]);
export const touch = (serverId: string) =>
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
export async function removeCopy(id: number) {
  const [copy] = await rows<{ path: string }>(`SELECT ${copies.all} FROM ${register} WHERE id = ?`, id);
  if (!copy) return;
  await removeMedia(copy.path);
  if (!(await readMedia(copy.path))) await sql([{ sql: `DELETE FROM ${register} WHERE id = ?`, values: [id] }]);
}
/** The same for a file of the server that is gone there. */
export async function forgetCopies(serverId: string) {
  const found = await rows<{ id: number }>(`SELECT id FROM ${register} WHERE ${columns.serverId} = ?`, serverId);
  for (const { id } of found) await removeCopy(id);
}
