/** The tab "Gallery" of a promotion's page. */
import { html } from 'lit-html';
import { addPictures } from '../../../kit/add-pictures.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { forgetCopy } from '../../../kit/files/register.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure } from '../../../kit/screens.ts';
import { moduleTexts } from '../texts.ts';
import type { PromotionPage } from './open-promotion.ts';
import { server } from './records.ts';

export function addImages({ id: promotion, save }: PromotionPage) {
  addPictures(
    `promotion images ${promotion}`,
    { module: 'PRMTN', nothingToSend: moduleTexts.nothingToPost },
    (files, composer) => save(server.addPictures({ promotion, files }, composer), 'Posted Successfully'),
  );
}
async function deletePicture({ id: promotion, save }: PromotionPage, file: string) {
  if (!(await askSure('Delete: 1 picture', { danger: true }))) return;
  if (await save(server.deletePicture({ file, promotion }))) await forgetCopy(file);
}

export const galleryView = (page: PromotionPage, mayChange: boolean) =>
  page.content.view(({ pictures }) => {
    if (!pictures.length) return noRows('picture', { text: 'No pictures yet' });
    const files = pictures.map(({ file, name, size }) => ({ id: file, name, size, duration: '' }));
    if (!mayChange) return html`<div class="cards">${showAttachments(files, { inPlace: true })}</div>`;
    return html`<ul class="cards">${files.map(
      file => html`<li class="shown">${showAttachments([file], { inPlace: true })}
        <button class="tool" aria-label="Delete ${file.name}" @click=${() => deletePicture(page, file.id)}>${icon('close')}</button></li>`,
    )}</ul>`;
  });
