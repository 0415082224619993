/**
 * Sets the data of a demo aside when another version of the app has made it, so that the demo can start anew. The data
 * of real institutes is never moved.
 */
import { mkdirSync, readdirSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import Sqlite from 'better-sqlite3';
import { today } from '../domain/clock.ts';
import { demoNames } from './classes.ts';

/** Whether a data folder has an institute that is not one of the demo's. */
function hasRealInstitute(folder: string) {
  const file = new Sqlite(join(folder, 'orvellium.sqlite'), { readonly: true });
  try {
    const institutes = file.prepare('select name from organisation').pluck().all() as string[];
    return institutes.some(name => !demoNames().includes(name));
  } finally {
    file.close();
  }
}

/**
 * The folders with old demos are called "before-2026-06-15", and further ones of the same day "before-2026-06-15-2".
 */
const prefix = 'before-';
/**
 * Moves a demo into a new folder inside its data folder, and returns the path of the new folder. Returns undefined when
 * the data has a real institute. The data folder can't be renamed instead, because it may be a disk of its own.
 */
export function setDemoAside(folder: string) {
  if (hasRealInstitute(folder)) return undefined;
  const names = readdirSync(folder);
  // The running server has locked the folder with the file "server.lock".
  const moved = names.filter(name => !name.startsWith(prefix) && !name.startsWith('server.lock'));
  const earlierToday = names.filter(name => name.startsWith(`${prefix}${today()}`)).length;
  const ending = earlierToday ? `-${earlierToday + 1}` : '';
  const newFolder = join(folder, `${prefix}${today()}${ending}`);
  mkdirSync(newFolder, { mode: 0o700 });
  for (const name of moved) renameSync(join(folder, name), join(newFolder, name));
  return newFolder;
}
