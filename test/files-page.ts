/**
 * A page for tests of attached files, which replaces the page of the module "Share". It has a box to write a message
 * with files, and shows the files of each message that was sent. `files.test.ts` runs this script in the browser.
 */
import { html } from 'lit-html';
import { showAttachments } from '../client/kit/attachments.ts';
import { createComposer } from '../client/kit/composer.ts';
import { store } from '../client/kit/draw.ts';
import { startScreens } from '../client/kit/screens.ts';
import { settings } from '../client/kit/settings.ts';
import { readStoredList } from '../contract/attachments.ts';

// The module's own page goes on drawing in its old element, which is no longer on the page.
document.getElementById('app')!.replaceWith(Object.assign(document.createElement('div'), { id: 'app' }));
/**
 * The files of each message, as the server stores them. "f12@plan.pdf@2048@," is one file with its id, name and size.
 * Only recordings have a duration behind the last "@".
 */
const state = store({ lists: [] as string[] });
const composer = createComposer({
  module: 'CHAT',
  placeholder: 'Type your message',
});
async function send() {
  if (!(await composer.isReady())) return;
  state.lists = [...state.lists, composer.filesText()];
  composer.reset();
}
// Functions that tests call.
Object.assign(window, {
  /** The files of the message that was sent last. */
  sent: () => state.lists.at(-1),
  /** Shows these lists of files, as if each belonged to a message. */
  show: (...lists: string[]) => {
    state.lists = lists;
  },
});
// In the shell, the frame of "Share" is called "wall", and its menu item "Community".
Object.assign(settings, { frame: 'wall', menuItem: 'Community' } satisfies Partial<typeof settings>);
startScreens({
  title: 'Files',
  hidesMenu: true,
  actions: () => [{ label: 'Send', run: send }],
  view: () =>
    html`<div class="scroll" style="padding: 0.75rem">${state.lists.map(
      list =>
        html`<article style="margin-bottom: 1rem; max-width: 85%">${showAttachments(readStoredList(list), { inPlace: true })}</article>`,
    )}</div>${composer.view()}`,
});
