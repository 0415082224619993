/** Shows pictures in the shell's gallery, and shares them with other apps. */
import type { Attachment } from '../../../contract/attachments.ts';
import { extensionOf, fileKind } from '../../../contract/files.ts';
import { needsAnotherTap, shareFiles } from '../../device/share.ts';
import { tell } from '../../frame/shell.ts';
import { say } from '../messages.ts';
import { fileAddress, previewAddress } from './addresses.ts';
import { localCopyOf, type Received, receivedFile } from './received.ts';
import { noteOpened } from './register.ts';

/**
 * Returns the picture as a file for other apps; undefined when it can't be loaded. For a video, and for a picture that
 * can't be downloaded, this is the small preview.
 */
async function pictureToShare(received: Received) {
  const { file } = received;
  // The photos behind "+8 more" are not on this device yet.
  const local = fileKind(file.name) === 'image' && (await localCopyOf(received));
  if (local) {
    const extension = extensionOf(file.name);
    return new File([local], file.name, { type: `image/${extension === 'jpg' ? 'jpeg' : extension}` });
  }
  // Until every picture has come or failed, nothing else can be shared. On a bad line some answers never come.
  const signal = AbortSignal.timeout(15_000);
  const answer = await fetch(previewAddress(file.id), { credentials: 'include', signal });
  return answer.ok ? new File([await answer.blob()], `${file.name}.jpg`, { type: 'image/jpeg' }) : undefined;
}
let isLoadingPictures = false;
/** Opens the device's share sheet with the pictures and videos of a post. */
export async function sharePictures(files: readonly Attachment[]) {
  // The pictures of the first tap are still loading. A second one would share them twice.
  if (isLoadingPictures) return say('The photos are still loading', 'note');
  isLoadingPictures = true;
  tell('startOperation');
  const shown = files.filter(({ name }) => ['image', 'video'].includes(fileKind(name))).map(receivedFile);
  // A preview that can't be loaded on a bad connection doesn't keep the other pictures from being shared.
  const loaded = await Promise.all(shown.map(file => pictureToShare(file).catch(() => undefined)));
  tell('endOperation');
  isLoadingPictures = false;
  const pictures = loaded.filter(picture => picture !== undefined);
  if (!pictures.length) return say(shown.length ? 'The photos could not be loaded' : 'No photos to share');
  if (needsAnotherTap(pictures)) return say('The photos are ready. Please tap again', 'note');
  if (pictures.length < shown.length) say('Some photos could not be loaded');
  return shareFiles(pictures);
}

/** Opens the gallery with these pictures, and shows `first` at once. */
export function openPictures(pictures: readonly Received[], first: Received) {
  void noteOpened(first.file.id);
  const shown = pictures.filter(({ state }) => state !== 'missing');
  const addresses = shown.map(({ address, file }) => ({ src: address || fileAddress(file.id), name: file.name }));
  tell('launchGal', addresses, shown.indexOf(first));
}
