/** The pictures on a promotion's page. */
import { html } from 'lit-html';
import { addPictures } from '../../../kit/add-pictures.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure } from '../../../kit/screens.ts';
import { moduleTexts } from '../texts.ts';
import { content, openId, save } from './open-promotion.ts';
import { server } from './records.ts';

export function addImages() {
  const promotion = openId();
  addPictures(
    `promotion images ${promotion}`,
    { module: 'PRMTN', nothing: moduleTexts.nothingToPost },
    (files, composer) => save(server.addPictures({ promotion, files }, composer), 'Posted Successfully'),
  );
}
async function remove(file: string) {
  if (await askSure('Delete: 1 picture', true)) await save(server.deletePicture({ file, promotion: openId() }));
}

export const galleryView = (isOwn: boolean) =>
  content.view(({ pictures: shown }) => {
    if (!shown.length) return noRows('picture', true, { text: 'No pictures yet' });
    const pictures = shown.map(({ file, name, size }) => ({ id: file, name, size, duration: '' }));
    if (!isOwn) return html`<div class="cards">${showAttachments(pictures, { auto: true })}</div>`;
    return html`<ul class="cards">${pictures.map(
      one => html`<li class="shown">${showAttachments([one], { auto: true })}
        <button class="tool" aria-label="Delete ${one.name}" @click=${() => remove(one.id)}>${icon('close')}</button></li>`,
    )}</ul>`;
  });
