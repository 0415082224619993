/**
 * Finds the signed archives of the build. New devices load one with the whole app, and later one for each new module.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { settings } from '../settings.ts';

/** The file name of a module's newest archive, or null when the phone's archive with this stamp is the newest. */
export async function newerArchive(module: string, stamp: string): Promise<string | null> {
  let newest = Number(stamp) || 0;
  let newestName: string | null = null;
  for (const name of await readdir(settings.archives).catch(() => [])) {
    const [, moduleOfArchive, time] = /^(\w+)-(\d+)\.zip$/.exec(name) ?? [];
    if (moduleOfArchive === module && Number(time) > newest) {
      newest = Number(time);
      newestName = name;
    }
  }
  return newestName;
}

/**
 * The newest stamp in the archive with the whole app. A device that installed it asks for archives with a later stamp.
 */
export const newestStamp = () =>
  readFile(join(settings.archives, 'stamp'), 'utf8').then(
    text => text.trim(),
    () => null,
  );
