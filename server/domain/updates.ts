/**
 * Finds the signed archives from which devices install and update the app. A new device loads one archive with the
 * whole app. Later it loads the archive of a single module whenever that module has changed. The file name of an
 * archive ends in its stamp, the time when it was built: "chat-1780000000000.zip".
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { settings } from '../settings.ts';

/**
 * The file name of a module's newest archive. Null when the phone has the newest one already. `stamp` is that of the
 * archive on the phone.
 */
export async function newerArchive(module: string, stamp: string): Promise<string | null> {
  let newest = Number(stamp) || 0;
  let newestName: string | null = null;
  for (const name of await readdir(settings.archives).catch(() => [])) {
    const [, moduleOfArchive, archiveStamp] = /^(\w+)-(\d+)\.zip$/.exec(name) ?? [];
    if (moduleOfArchive === module && Number(archiveStamp) > newest) {
      newest = Number(archiveStamp);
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
