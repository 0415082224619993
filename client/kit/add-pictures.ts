/** The screen on which pictures are picked for a gallery and saved together. */
import { html } from 'lit-html';
import { toEntry } from '../../contract/attachments.ts';
import type { Written } from '../remote/client.ts';
import { type ComposerSettings, composerFor } from './composer.ts';
import { closeScreen, go, type Screen } from './screens.ts';

/** The device keeps the picked pictures in the draft `draft` until `save` has answered that they are saved. */
export function addPictures(
  draft: string,
  settings: Pick<ComposerSettings, 'module' | 'nothingToSend'>,
  save: (files: string[], composer: Written) => Promise<unknown>,
) {
  const composer = composerFor(draft, { ...settings, sources: ['camera', 'gallery'] });
  const screen: Screen = {
    title: 'Add Images',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: add }],
    view: () => html`<div class="form">${composer.view()}</div>`,
  };
  async function add() {
    if (!(await composer.isReady())) return;
    const files = composer.files.map(toEntry);
    if (!(await save(files, composer))) return;
    composer.reset();
    await closeScreen(screen);
  }
  go(screen);
}
