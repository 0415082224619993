/**
 * Copies what a running server keeps into a folder that is laid out like its own. Files never change under their ids, so
 * those from before and from after the copy of the database are all that it names.
 */
import { execFile } from 'node:child_process';
import { constants, existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import Sqlite from 'better-sqlite3';

export interface Kept {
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
/** Answers all that are there; what a former backup has already is left as it is. */
async function copyFiles(from: string, to: string) {
  const paths = await pathsIn(from);
  for (const path of paths) {
    const target = join(to, path);
    if (existsSync(target)) continue;
    await mkdir(dirname(target), { recursive: true });
    // Whole or not at all, also when this is interrupted.
    await copyFile(join(from, path), `${target}.part`, constants.COPYFILE_FICLONE)
      .then(() => rename(`${target}.part`, target))
      .catch(error => {
        // It was removed just now.
        if (error.code !== 'ENOENT') throw error;
      });
  }
  return paths;
}

async function copyDatabase({ data, database }: Kept, to: string) {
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

export async function backUp(kept: Kept, to: string) {
  const from = join(kept.data, 'files');
  const target = join(to, 'files');
  // A disk that is away must not empty the backup as well.
  if (!existsSync(kept.data) || (existsSync(target) && !existsSync(from)))
    throw new Error(`There are no files in ${kept.data}. Does ORVELLIUM_DATA name the right folder?`);
  await mkdir(to, { recursive: true, mode: 0o700 });
  const before = await copyFiles(from, target);
  await copyDatabase(kept, to);
  const all = new Set([...before, ...(await copyFiles(from, target))]);
  for (const path of await pathsIn(target)) {
    if (!all.has(path)) await rm(join(target, path));
  }
  return all.size;
}
