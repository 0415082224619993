/** A place for one picture: a tap puts one there, another in its stead, or takes it away. */
import { html } from 'lit-html';
import { readStoredList, toEntry } from '../../../contract/attachments.ts';
import { hide } from '../../kit/avatar.ts';
import { previewAddress } from '../../kit/files/addresses.ts';
import { icon } from '../../kit/icons.ts';
import { showMenu } from '../../kit/screens.ts';
import { upload } from '../../kit/upload.ts';
import { type Saved, save } from './server.ts';

/** The upload's module code, and what is said to somebody who is too quick. */
export const module = 'WEBSITE';
export const unready = 'Please wait. Upload in progress';

interface PicturePlace {
  label: string;
  files: string | null | undefined;
  /** Saves the picture; an empty text takes it away. */
  put(picture: string): Promise<Saved>;
  changed(files: string): void;
  /** Saves what was written in the form around the picture: people mean that too when they save a picture. */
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
    ${shown ? html`<img src=${previewAddress(shown.id)} alt="" @error=${hide}>` : icon('picture')}<b>${label}</b></button>`;
}
