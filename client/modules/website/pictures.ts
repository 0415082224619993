/** A button that shows a picture. A tap on it adds, replaces or deletes the picture. */
import { html } from 'lit-html';
import { type Attachment, readStoredList, toFileText } from '../../../contract/attachments.ts';
import { hideBrokenPicture } from '../../kit/avatar.ts';
import { previewAddress } from '../../kit/files/addresses.ts';
import { icon } from '../../kit/icons.ts';
import { showMenu } from '../../kit/screens.ts';
import { upload } from '../../kit/upload.ts';
import type { Call } from '../../remote/client.ts';
import { type Saved, save } from './server.ts';

/** The module code of the website's uploads. */
export const module = 'WEBSITE';
/** The message for people who tap "Save" before the upload has ended. */
export const unreadyText = 'Please wait. Upload in progress';

interface PictureButton {
  label: string;
  /** The picture, as a stored list of one file. */
  picture: string | null | undefined;
  /** Saves the picture. An empty text deletes it. */
  savePicture(picture: string): Call<Saved>;
  /** Called after a save, with the new picture. */
  onSaved(picture: string): void;
  /** Saves the texts beside the picture. People who tap "Save" under a new picture expect this. */
  saveTexts?: () => Promise<void>;
}
export function pictureButton({ label, picture, savePicture, onSaved, saveTexts }: PictureButton) {
  const [file] = readStoredList(picture);
  async function saveAll(newPicture: string) {
    const saved = await save(savePicture(newPicture));
    if (saved) {
      onSaved(newPicture);
      await saveTexts?.();
    }
    return saved;
  }
  const settings = { module, unreadyText, save: (newFile: Attachment) => saveAll(toFileText(newFile)) };
  const choose = () =>
    showMenu(
      [
        { label: 'Camera', run: () => upload('camera', settings) },
        { label: 'Photos', run: () => upload('gallery', settings) },
        !!file && { label: 'Delete', danger: true, confirm: 'Are you sure ?', run: () => saveAll('') },
      ],
      label,
    );
  return html`<button type="button" class="picture-place" aria-label=${file ? `Change ${label}` : `Add ${label}`} @click=${choose}>
    ${file ? html`<img src=${previewAddress(file.id)} alt="" @error=${hideBrokenPicture}>` : icon('picture')}<b>${label}</b></button>`;
}
