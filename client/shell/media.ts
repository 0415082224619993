/** Creates the folders for people's photos, recordings and documents. Files of an earlier installation are deleted. */
import { entryNames, makeFolder, remove } from '../device/files.ts';
import * as keys from '../device/keys.ts';
import { mediaParts, mediaRoot } from '../device/media.ts';
import { storage } from '../device/storage.ts';
import { removeOldParts } from '../device/transfer.ts';
import { wait } from '../kit/draw.ts';

const folders = ['Orvellium Audio', 'Orvellium Video', 'Orvellium Images', 'Orvellium Documents'];

/** Deletes the files of an earlier installation. A file can be in use for a moment, so this is tried several times. */
async function clearMediaFolder() {
  for (let tries = 0; tries < 5 && (await entryNames(mediaRoot)).length; tries++) {
    if (tries) await wait(200);
    await remove(mediaRoot).catch(() => {});
  }
}

export async function prepareMediaFolders() {
  const isFirstStart = !storage.readText(keys.mediaIsCleared);
  if (isFirstStart) {
    // This is stored before the folder is cleared, which may fail: a later start would delete people's new files.
    storage.writeText(keys.mediaIsCleared, '1');
    await clearMediaFolder();
  }
  for (const name of folders) await makeFolder(`${mediaRoot}/${name}`);
  // Parts of interrupted downloads are deleted after a week.
  await removeOldParts(mediaParts);
}
