/** The signed archives that the build made: the whole app for new devices, one for each module afterwards. */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { settings } from '../settings.ts';

/** The newest archive of a module that is newer than a stamp, or null. */
export async function newerArchive(module: string, stamp: string): Promise<string | null> {
  let newest = Number(stamp) || 0;
  let newestName: string | null = null;
  for (const name of await readdir(settings.archives).catch(() => [])) {
    const [, found, time] = /^(\w+)-(\d+)\.zip$/.exec(name) ?? [];
    if (found === module && Number(time) > newest) {
      newest = Number(time);
      newestName = name;
    }
  }
  return newestName;
}

/** The stamp of the archive that new devices install; a newer value would hide updates from them. */
export const newestStamp = () =>
  readFile(join(settings.archives, 'stamp'), 'utf8').then(
    text => text.trim(),
    () => null,
  );
