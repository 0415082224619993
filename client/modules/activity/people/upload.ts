/** A photo or a photographed document: taken or picked, looked at, then saved. */
import { html } from 'lit-html';
import type { Attachment } from '../../../../contract/attachments.ts';
import { documentTypes } from '../../../../contract/services/people.ts';
import { createComposer, type Source } from '../../../kit/composer.ts';
import { createForm } from '../../../kit/form.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { showOverlay } from '../../../kit/screens.ts';

interface Upload {
  /** The upload's module code. */
  module: string;
  /** A document is saved under one of the types. */
  typed?: boolean;
  save(file: Attachment, type: string): Promise<unknown>;
}
const type = createForm([{ name: 'type', label: 'Type', kind: 'select', options: documentTypes }]);

async function start(source: Source, { module, typed, save }: Upload) {
  let close = () => {};
  const composer = createComposer({ module, sources: [], emptied: () => close() });
  if (!(await composer.attach(source))) return;
  type.reset();
  async function keep() {
    // Of several pictures the last one counts.
    const file = composer.files.at(-1);
    if (!file) return say('Please upload image to save');
    if (typed && !type.values.type) return say('Please select valid file type');
    if (!(await save(file, type.values.type))) return undefined;
    composer.reset();
    return close();
  }
  close = showOverlay(
    'Upload',
    () => html`<div class="upload"><h2>Upload</h2>${composer.view()}${typed ? type.fields() : ''}
      <div class="answers"><button class="main soft" @click=${() => {
        composer.discard();
        close();
      }}>Cancel</button><button class="main" @click=${keep}>Save</button></div></div>`,
    { firm: true, closed: composer.discard },
  );
}

/** The two ways to a picture, as buttons; `what` is what it will be. */
export const uploadButtons = (what: string, upload: Upload) => html`
  <span class="upload-buttons">
    <button type="button" class="tool" aria-label="Take ${what}" @click=${() => start('camera', upload)}>${icon('camera')}</button>
    <button type="button" class="tool" aria-label="Choose ${what}" @click=${() => start('gallery', upload)}>${icon('picture')}</button>
  </span>`;
