/** The pictures on a promotion's page. */
import { html } from 'lit-html';
import { toEntry } from '../../../../contract/attachments.ts';
import { showAttachments } from '../../../kit/attachments.ts';
import { type Composer, composerFor } from '../../../kit/composer.ts';
import { icon } from '../../../kit/icons.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { askSure, closeScreen, go, type Screen } from '../../../kit/screens.ts';
import { own } from '../texts.ts';
import { content, openId, save } from './open.ts';
import { server } from './records.ts';

let composer: Composer;
async function add() {
  if (!(await composer.isReady())) return;
  const files = composer.files.map(toEntry);
  if (!(await save(server.addPictures({ promotion: openId(), files }), 'Posted Successfully'))) return;
  composer.reset();
  await closeScreen(adding);
}
const adding: Screen = {
  title: 'Add Images',
  full: true,
  actions: () => [{ label: 'Save', run: add }],
  view: () => html`<div class="form">${composer.view()}</div>`,
};
export function addImages() {
  composer = composerFor(`promotion images ${openId()}`, {
    module: 'PRMTN',
    sources: ['camera', 'gallery'],
    nothing: own.nothingToPost,
  });
  go(adding);
}
async function remove(file: string) {
  if (await askSure('Delete: 1 picture', true)) await save(server.deletePicture({ file, promotion: openId() }));
}

export const galleryView = (isOwn: boolean) =>
  content.view(({ pictures: shown }) => {
    if (!shown.length) return noRows('picture', true, { text: 'No pictures yet' });
    const pictures = shown.map(({ file, name, size }) => ({ id: file, name, size: Number(size), duration: '' }));
    if (!isOwn) return html`<div class="cards">${showAttachments(pictures, { auto: true })}</div>`;
    return html`<ul class="cards">${pictures.map(
      one => html`<li class="shown">${showAttachments([one], { auto: true })}
        <button class="tool" aria-label="Delete ${one.name}" @click=${() => remove(one.id)}>${icon('close')}</button></li>`,
    )}</ul>`;
  });
