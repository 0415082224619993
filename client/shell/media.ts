/** Creates the folders for people's photos, recordings and documents. Files of an earlier installation are deleted. */
import { entryNames, makeFolder, remove } from '../device/files.ts';
import * as keys from '../device/keys.ts';
import { mediaParts, mediaRoot } from '../device/media.ts';
import { storage } from '../device/storage.ts';
import { removeOldParts } from '../device/transfer.ts';

const folders = ['Orvellium Audio', 'Orvellium Video', 'Orvellium Images', 'Orvellium Documents'];

export async function prepareMediaFolders() {
  if (storage.get(keys.mediaIsCleared) !== '1') {
    // The mark is stored first: a device that can't store it would otherwise delete people's new files at each start.
    storage.set(keys.mediaIsCleared, '1');
    const hasOldFiles = (await entryNames(mediaRoot)).length > 0;
    // After a failure the next start tries again.
    if (hasOldFiles) await remove(mediaRoot).catch(() => storage.set(keys.mediaIsCleared, '0'));
  }
  for (const name of folders) await makeFolder(`${mediaRoot}/${name}`);
  // Parts of interrupted downloads are deleted after a week.
  await removeOldParts(mediaParts);
}
