/**
 * Copies what a running server keeps into a folder that is laid out like its own. Files come and go meanwhile: they are copied
 * before and after the database, so every file that the database names is there.
 */
import { execFile } from 'node:child_process';
import { constants, existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import Sqlite from 'better-sqlite3';

/** Where a server keeps its data: the folder, and the address of its PostgreSQL server if it has one. */
export interface Place {
  data: string;
  database: string | undefined;
}

async function pathsIn(folder: string) {
  const found = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => []);
  return found
    .filter(entry => entry.isFile())
    .map(entry => join(entry.parentPath, entry.name).slice(folder.length + 1))
    .filter(path => !path.startsWith('arriving'));
}
/** Copies the files that a former backup doesn't have yet, and answers the paths of all. */
async function copyFiles(from: string, to: string) {
  const paths = await pathsIn(from);
  for (const path of paths) {
    const target = join(to, path);
    if (existsSync(target)) continue;
    await mkdir(dirname(target), { recursive: true });
    // Under another name first: an interrupted backup must not leave half a file that looks whole.
    await copyFile(join(from, path), `${target}.part`, constants.COPYFILE_FICLONE)
      .then(() => rename(`${target}.part`, target))
      .catch(error => {
        // The file was removed just now.
        if (error.code !== 'ENOENT') throw error;
      });
  }
  return paths;
}

async function copyDatabase({ data, database }: Place, to: string) {
  const target = join(to, database ? 'orvellium.dump' : 'orvellium.sqlite');
  const fresh = `${target}.part`;
  await rm(fresh, { force: true });
  if (database) {
    const address = new URL(database);
    const password = decodeURIComponent(address.password) || address.searchParams.get('password');
    address.password = '';
    if (address.searchParams.has('password')) address.searchParams.delete('password');
    // A password among the arguments could be read by everybody on this machine.
    const env = { ...process.env, ...(password && { PGPASSWORD: password }) };
    const options = ['--format=custom', '--no-owner', `--file=${fresh}`, `--dbname=${address}`];
    await promisify(execFile)('pg_dump', options, { env });
  } else {
    const source = new Sqlite(join(data, 'orvellium.sqlite'), { fileMustExist: true });
    try {
      source.prepare('vacuum into ?').run(fresh);
    } finally {
      source.close();
    }
  }
  await rename(fresh, target);
}

export async function backUp(place: Place, to: string) {
  const from = join(place.data, 'files');
  const target = join(to, 'files');
  // A disk that is away must not empty the backup as well.
  if (!existsSync(place.data) || (existsSync(target) && !existsSync(from)))
    throw new Error(`There are no files in ${place.data}. Does ORVELLIUM_DATA name the right folder?`);
  await mkdir(to, { recursive: true, mode: 0o700 });
  const pathsBefore = await copyFiles(from, target);
  await copyDatabase(place, to);
  const pathsAfter = await copyFiles(from, target);
  const copied = new Set([...pathsBefore, ...pathsAfter]);
  for (const path of await pathsIn(target)) {
    if (!copied.has(path)) await rm(join(target, path));
  }
  return copied.size;
}
