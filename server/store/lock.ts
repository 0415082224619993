/**
 * Keeps a second server out of a data folder whose database is a file. The lock ends with the server's process, also
 * when the process crashes.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';

/** An empty database in the folder. This process keeps a transaction open in it, and no other process can begin one. */
let lock: Sqlite.Database | undefined;

/** Locks the folder for this process. Returns false when another server has locked it. */
export function lockFolder(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  lock = new Sqlite(join(folder, 'server.lock'), { timeout: 0 });
  try {
    lock.exec('begin exclusive');
    return true;
  } catch (error) {
    if ((error as { code?: string }).code !== 'SQLITE_BUSY') throw error;
    lock.close();
    return false;
  }
}
