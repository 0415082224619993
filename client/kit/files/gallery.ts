/** Shows pictures in the shell's gallery, and shares them with other apps. */
import type { Attachment } from '../../../contract/attachments.ts';
import { extensionOf, fileKind } from '../../../contract/files.ts';
import { shareFiles } from '../../device/share.ts';
import { tell } from '../../frame/shell.ts';
import { say } from '../messages.ts';
import { fileAddress, previewAddress } from './addresses.ts';
import { type Received, receivedFile } from './received.ts';
import { noteOpened } from './register.ts';

/**
 * Returns the picture as a file for other apps; undefined when it can't be loaded. For a video, and for a picture that
 * is not on this device, this is the small preview.
 */
async function pictureToShare({ file, local }: Received) {
  if (fileKind(file.name) === 'image' && local) {
    const extension = extensionOf(file.name);
    return new File([local], file.name, { type: `image/${extension === 'jpg' ? 'jpeg' : extension}` });
  }
  const answer = await fetch(previewAddress(file.id), { credentials: 'include' });
  return answer.ok ? new File([await answer.blob()], `${file.name}.jpg`, { type: 'image/jpeg' }) : undefined;
}
/** Opens the device's share sheet with the pictures and videos of a post. */
export async function sharePictures(files: readonly Attachment[]) {
  const shown = files.filter(({ name }) => ['image', 'video'].includes(fileKind(name))).map(receivedFile);
  // A preview that can't be loaded on a bad connection doesn't keep the other pictures from being shared.
  const loaded = await Promise.all(shown.map(file => pictureToShare(file).catch(() => undefined)));
  const pictures = loaded.filter(picture => picture !== undefined);
  if (pictures.length) await shareFiles(pictures);
  else say(shown.length ? 'The photos could not be loaded' : 'No photos to share');
}

/** Opens the gallery with these pictures, and shows `first` at once. */
export function openPictures(pictures: readonly Received[], first: Received) {
  void noteOpened(first.file.id);
  const shown = pictures.filter(({ state }) => state !== 'missing');
  const addresses = shown.map(({ address, file }) => ({ src: address || fileAddress(file.id), name: file.name }));
  tell('launchGal', addresses, shown.indexOf(first));
}
