/** Shows pictures in the shell's gallery, and shares them with other apps. */
import type { Attachment } from '../../../contract/attachments.ts';
import { fileKind } from '../../../contract/files.ts';
import { shareFiles } from '../../device/share.ts';
import { tell } from '../../frame/shell.ts';
import { say } from '../messages.ts';
import { fileAddress, previewAddress } from './addresses.ts';
import { type Received, receivedFile } from './received.ts';
import { noteUse } from './register.ts';

/** Opens the device's share sheet with the pictures of a post. A video is shared as its preview picture. */
export async function sharePictures(files: readonly Attachment[]) {
  const shown = files.filter(({ name }) => ['image', 'video'].includes(fileKind(name))).map(receivedFile);
  const loaded = await Promise.all(
    shown.map(async one => {
      if (fileKind(one.file.name) === 'image' && one.local)
        return new File([one.local], one.file.name, { type: 'image/jpeg' });
      const answer = await fetch(previewAddress(one.file.id), { credentials: 'include' }).catch(() => undefined);
      return answer?.ok ? new File([await answer.blob()], `${one.file.name}.jpg`, { type: 'image/jpeg' }) : [];
    }),
  );
  // Pictures that could not be loaded are left out.
  const pictures = loaded.flat();
  if (pictures.length) await shareFiles(pictures);
  else say('No photos to share');
}

/** Opens the gallery with these pictures, and shows `first` at once. */
export function openPictures(pictures: readonly Received[], first: Received) {
  void noteUse(first.file.id);
  const shown = pictures.filter(({ state }) => state !== 'missing');
  const addresses = shown.map(({ address, file }) => ({ src: address || fileAddress(file.id), name: file.name }));
  tell('launchGal', addresses, shown.indexOf(first));
}
