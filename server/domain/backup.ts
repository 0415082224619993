/**
 * Copies the data of a running server into a folder with the same structure as its data folder. People add and delete
 * files meanwhile. So the files are copied before the database and once more after it: every file that the copied
 * database names is then in the backup.
 */
import { execFile } from 'node:child_process';
import { constants, existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rename, rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import Sqlite from 'better-sqlite3';
import { backupMark } from '../store/store.ts';

/** The database in a backup: a copy of the SQLite file, or a dump of the PostgreSQL database. */
const sqliteName = 'orvellium.sqlite';
export const dumpName = 'orvellium.dump';

/** Where a server has its data. */
interface DataLocation {
  /** The data folder. */
  data: string;
  /** The address of the PostgreSQL server, if there is one. */
  database: string | undefined;
}

/**
 * The paths of all files in a folder, without the unfinished uploads in its folder "arriving". A folder that doesn't
 * exist has none.
 */
async function pathsIn(folder: string) {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return entries
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .filter(path => !path.startsWith('arriving'));
}
/** Copies the files that the last backup into this folder doesn't have yet, and returns the paths of all files. */
async function copyFiles(from: string, to: string) {
  const paths = await pathsIn(from);
  for (const path of paths) {
    const target = join(to, path);
    if (existsSync(target)) continue;
    await mkdir(dirname(target), { recursive: true });
    // The copy gets its name only when it is complete, so an interrupted backup leaves no half file that looks whole.
    await copyFile(join(from, path), `${target}.part`, constants.COPYFILE_FICLONE)
      .then(() => rename(`${target}.part`, target))
      .catch(error => {
        // Somebody has deleted the file since its folder was read.
        if (error.code !== 'ENOENT') throw error;
      });
  }
  return paths;
}

async function dumpPostgres(database: string, file: string) {
  const address = new URL(database);
  // PostgreSQL takes a plus sign in an address for itself, but `searchParams` takes it for a space.
  address.search = address.search.replaceAll('+', '%2B');
  const password = decodeURIComponent(address.password) || address.searchParams.get('password');
  address.password = '';
  address.searchParams.delete('password');
  // Deleting a parameter also writes the spaces in other parameters as "+", which pg_dump doesn't understand.
  address.search = address.search.replaceAll('+', '%20');
  // All users of this machine can see a command's arguments, so the password goes into its environment instead.
  const env = { ...process.env, ...(password && { PGPASSWORD: password }) };
  const options = ['--format=custom', '--no-owner', `--file=${file}`, `--dbname=${address}`];
  await promisify(execFile)('pg_dump', options, { env });
}
function copySqlite(database: string, file: string) {
  const source = new Sqlite(database, { fileMustExist: true });
  try {
    source.prepare('vacuum into ?').run(file);
  } finally {
    source.close();
  }
}
async function copyDatabase({ data, database }: DataLocation, to: string) {
  const target = join(to, database ? dumpName : sqliteName);
  const unfinished = `${target}.part`;
  await rm(unfinished, { force: true });
  if (database) await dumpPostgres(database, unfinished);
  else copySqlite(join(data, sqliteName), unfinished);
  await rename(unfinished, target);
  // After a move to PostgreSQL, a server that is restored from here must not start with the old SQLite file. A dump is
  // never deleted: the command may only have been started without the setting that names the database.
  if (database) await rm(join(to, sqliteName), { force: true });
}

/** Makes a backup in the folder `to`, or updates the backup in that folder. Returns the number of its files. */
export async function backUp(location: DataLocation, to: string) {
  const from = join(location.data, 'files');
  const target = join(to, 'files');
  // Without this check, a data disk that isn't mounted would make the backup delete all its files.
  const areFilesGone = existsSync(target) && !existsSync(from);
  if (!existsSync(location.data) || areFilesGone)
    throw new Error(`There are no files in ${location.data}. Does ORVELLIUM_DATA name the right folder?`);
  await mkdir(to, { recursive: true, mode: 0o700 });
  await writeFile(join(to, backupMark), '');
  const pathsBefore = await copyFiles(from, target);
  await copyDatabase(location, to);
  const pathsAfter = await copyFiles(from, target);
  const copied = new Set([...pathsBefore, ...pathsAfter]);
  for (const path of await pathsIn(target)) {
    if (!copied.has(path)) await rm(join(target, path));
  }
  return copied.size;
}
