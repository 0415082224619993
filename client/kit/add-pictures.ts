/** The screen on which pictures are picked for a gallery and saved together. */
import { html } from 'lit-html';
import { toFileText } from '../../contract/attachments.ts';
import type { Written } from '../remote/client.ts';
import { type ComposerSettings, composerFor } from './composer.ts';
import { closeScreen, go, type Screen } from './screens.ts';

/** Opens the screen. The device keeps the picked pictures as a draft of this name until `save` has succeeded. */
export function addPictures(
  draftName: string,
  settings: Pick<ComposerSettings, 'module' | 'nothingToSend'>,
  save: (files: string[], composer: Written) => Promise<unknown>,
) {
  const composer = composerFor(draftName, { ...settings, sources: ['camera', 'gallery'] });
  const screen: Screen = {
    title: 'Add Images',
    hidesMenu: true,
    actions: () => [{ label: 'Save', run: add }],
    view: () => html`<div class="form">${composer.view()}</div>`,
  };
  async function add() {
    if (!(await composer.isReady())) return;
    const files = composer.files.map(toFileText);
    if (!(await save(files, composer))) return;
    composer.reset();
    await closeScreen(screen);
  }
  go(screen);
}
