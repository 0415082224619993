/** A data folder whose database is a file belongs to one server. The lock goes with its process, however that ends. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';

/** The folder is locked as long as this database is open. */
let lock: Sqlite.Database | undefined;

/** Answers whether the folder was free; it is taken from now on. */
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
