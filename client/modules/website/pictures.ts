/** A button that shows a picture. A tap on it adds, replaces or deletes the picture. */
import { html } from 'lit-html';
import { readStoredList, toEntry } from '../../../contract/attachments.ts';
import { hideBrokenPicture } from '../../kit/avatar.ts';
import { previewAddress } from '../../kit/files/addresses.ts';
import { icon } from '../../kit/icons.ts';
import { showMenu } from '../../kit/screens.ts';
import { upload } from '../../kit/upload.ts';
import { type Saved, save } from './server.ts';

/** The module code of the website's uploads. */
export const module = 'WEBSITE';
/** What people read who tap "Save" before the upload has ended. */
export const unready = 'Please wait. Upload in progress';

interface PicturePlace {
  label: string;
  files: string | null | undefined;
  /** Saves the picture. An empty text deletes it. */
  put(picture: string): Promise<Saved>;
  /** Called after a save, with the new picture. */
  changed(files: string): void;
  /** Saves the texts beside the picture: people expect that of the picture's "Save" too. */
  saveWritten?: () => Promise<void>;
}
export function picturePlace({ label, files, put, changed, saveWritten }: PicturePlace) {
  const [shown] = readStoredList(files);
  async function keep(picture: string) {
    const saved = await save(put(picture));
    if (!saved) return saved;
    changed(picture);
    await saveWritten?.();
    return saved;
  }
  const settings = { module, unready, save: (file: Parameters<typeof toEntry>[0]) => keep(toEntry(file)) };
  const choose = () =>
    showMenu(
      [
        { label: 'Camera', run: () => upload('camera', settings) },
        { label: 'Photos', run: () => upload('gallery', settings) },
        !!shown && { label: 'Delete', danger: true, confirm: 'Are you sure ?', run: () => keep('') },
      ],
      label,
    );
  return html`<button type="button" class="picture-place" aria-label=${shown ? `Change ${label}` : `Add ${label}`} @click=${choose}>
    ${shown ? html`<img src=${previewAddress(shown.id)} alt="" @error=${hideBrokenPicture}>` : icon('picture')}<b>${label}</b></button>`;
}
