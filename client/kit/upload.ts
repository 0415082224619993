/**
 * Uploads a single file, such as a portrait or a document. The person takes or picks it, looks at it and saves it.
 *
 *   uploadButtons('photo', { module: 'EMPDP', save: file => ask(server.changePhoto({ file: file.id, id })) })
 */
import './upload.css';
import { html } from 'lit-html';
import type { Attachment } from '../../contract/attachments.ts';
import type { Written } from '../remote/client.ts';
import { createComposer, type Source } from './composer.ts';
import { icon } from './icons.ts';
import { say } from './messages.ts';
import { showOverlay } from './screens.ts';

export interface Upload {
  /** Tells the server what the file is for, as "EMPDP" for the photo of a colleague. */
  module: string;
  /** Further fields under the file, for example the type of a document. */
  form?: { fields(): unknown; isValid(): boolean; reset(): void };
  /** Called with the picked file, before it is uploaded. */
  picked?(file: Attachment): unknown;
  /** The message when "Save" finds no uploaded file. */
  unreadyText?: string;
  /** Returns undefined when the file was refused: the file then stays on view. */
  save(file: Attachment, writtenIn: Written): Promise<unknown>;
}

export async function upload(source: Source, settings: Upload) {
  const { module, form, picked, unreadyText = 'Please upload image to save', save } = settings;
  /** Closes the overlay, once it is open. */
  let close = () => {};
  // The person has chosen the source already. With `sources: []` the composer shows no buttons to attach more.
  const composer = createComposer({ module, sources: [], maxFiles: 1, onEmptied: () => close() });
  const pickedFile = await composer.attach(source);
  if (!pickedFile) return;
  form?.reset();
  picked?.(pickedFile);
  async function saveFile() {
    // Waits for the upload. If it fails, `isReady` has told the person.
    if (composer.hasPendingFiles && !(await composer.isReady())) return undefined;
    const [file] = composer.files;
    if (!file) return say(unreadyText);
    if (form && !form.isValid()) return undefined;
    if (!(await save(file, composer))) return undefined;
    composer.reset();
    return close();
  }
  function cancel() {
    composer.discard();
    close();
  }
  close = showOverlay(
    'Upload',
    () => html`<div class="upload"><h2>Upload</h2>${composer.view()}${form?.fields()}
      <div class="answers"><button class="main soft" @click=${cancel}>Cancel</button>
        <button class="main" @click=${saveFile}>Save</button></div></div>`,
    { ignoresTapsBeside: true, onDismiss: composer.discard },
  );
}

/** The buttons to take a picture and to choose one. `what` is the picture's name for screen readers, as "photo". */
export const uploadButtons = (what: string, settings: Upload) => html`
  <span class="upload-buttons">
    <button type="button" class="tool" aria-label="Take ${what}" @click=${() => upload('camera', settings)}>${icon('camera')}</button>
    <button type="button" class="tool" aria-label="Choose ${what}" @click=${() => upload('gallery', settings)}>${icon('picture')}</button>
  </span>`;
