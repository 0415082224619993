/** The folders in which people's captured, picked and fetched files lie. An earlier installation's files go once. */
import { makeFolder, names, remove } from '../device/files.ts';
import * as keys from '../device/keys.ts';
import { mediaParts, mediaRoot } from '../device/media.ts';
import { storage } from '../device/storage.ts';
import { removeOldParts } from '../device/transfer.ts';

const folders = ['Orvellium Audio', 'Orvellium Video', 'Orvellium Images', 'Orvellium Documents'];

export async function prepareMediaFolders() {
  if (storage.get(keys.mediaIsCleared) !== '1') {
    storage.set(keys.mediaIsCleared, '1');
    const hasOldFiles = (await names(mediaRoot)).length > 0;
    // What could not be removed now is removed at the next start.
    if (hasOldFiles) await remove(mediaRoot).catch(() => storage.set(keys.mediaIsCleared, '0'));
  }
  for (const name of folders) await makeFolder(`${mediaRoot}/${name}`);
  await removeOldParts(mediaParts);
}
