/** The register of local copies, shared by all pages: which file of the server lies where on this device. */
import type { Statement } from '../../device/database.ts';
import { readMedia, removeMedia } from '../../device/media.ts';
import { rows, sql } from '../cache.ts';

const table: Statement = {
  sql: `CREATE TABLE IF NOT EXISTS FileSchema(id integer primary key autoincrement, serverid char(30),
    filename char(50), filesize char(15), fileurl text, resolution char(10), duration char(10), accessdate char(50),
    temp char(1))`,
};
const index: Statement = { sql: 'CREATE INDEX IF NOT EXISTS FileSchemaServer ON FileSchema(serverid)' };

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
    { sql: "DELETE FROM FileSchema WHERE serverid = ? AND serverid <> ''", values: [serverId] },
    {
      sql: `INSERT INTO FileSchema(serverid, filename, filesize, fileurl, resolution, duration, accessdate, temp)
        VALUES(?, ?, ?, ?, '', ?, ?, '0')`,
      values: [serverId, name, String(size), path, duration, time()],
    },
  ]);
  return outcomes.at(-1)?.insertId ?? 0;
}
export const setServerId = (copy: number, serverId: string) =>
  sql([table, { sql: 'UPDATE FileSchema SET serverid = ? WHERE id = ?', values: [serverId, copy] }]);
export const touch = (serverId: string) =>
  sql([table, { sql: 'UPDATE FileSchema SET accessdate = ? WHERE serverid = ?', values: [time(), serverId] }]);

/** Where the copies of these files lie. */
export async function findCopies(serverIds: readonly string[]) {
  const marks = serverIds.map(() => '?').join(',');
  const [, found] = await sql([
    table,
    { sql: `SELECT serverid, fileurl FROM FileSchema WHERE serverid IN (${marks}) ORDER BY id`, values: serverIds },
  ]);
  return new Map(found?.rows.map(({ serverid, fileurl }) => [String(serverid), String(fileurl)]));
}

/** Removes a local copy and then its row: a copy that can't be removed stays registered. */
export async function removeCopy(id: number) {
  const [copy] = await rows<{ fileurl: string }>('SELECT fileurl FROM FileSchema WHERE id = ?', id);
  if (!copy) return;
  await removeMedia(copy.fileurl);
  if (!(await readMedia(copy.fileurl))) await sql([{ sql: 'DELETE FROM FileSchema WHERE id = ?', values: [id] }]);
}
/** The same for a file of the server that is gone there. */
export async function forgetCopies(serverId: string) {
  const copies = await rows<{ id: number }>('SELECT id FROM FileSchema WHERE serverid = ?', serverId);
  for (const { id } of copies) await removeCopy(id);
}
