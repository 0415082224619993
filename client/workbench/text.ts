/** A composer for a text with emoji and files. Below it, each sent text appears as other people would see it. */
import { html } from 'lit-html';
import type { Attachment } from '../../contract/attachments.ts';
import { showAttachments } from '../kit/attachments.ts';
import { createComposer } from '../kit/composer.ts';
import { store } from '../kit/draw.ts';
import { go } from '../kit/screens.ts';
import { labelledSwitch } from '../kit/tabs.ts';
import { asReceived } from './as-received.ts';
import { createEmojiPanel } from './emoji-panel.ts';

interface SentText {
  text: string;
  files: readonly Attachment[];
}
const state = store({
  sent: [] as SentText[],
  /** Whether pictures and files load by themselves when they come into view. */
  inPlace: false,
});

const composer = createComposer({ module: 'WORKBENCH', placeholder: 'Text with pictures', maxFiles: 5 });
const emojiPanel = createEmojiPanel(() => document.querySelector('textarea')!);

async function send() {
  if (!(await composer.isReady())) return;
  state.sent = [{ text: composer.text, files: composer.files.map(asReceived) }, ...state.sent];
  composer.reset();
}

export const showText = () =>
  go({
    title: 'Text with pictures',
    cssClass: 'workbench',
    // The back key closes the emoji panel first.
    mayLeave: () => !emojiPanel.close(),
    view: () => html`
      <div class="scroll">
        <div class="form">${composer.view()}
          <div class="line">${emojiPanel.button()}<button class="main" @click=${send}>Send</button></div></div>
        <div class="line">${labelledSwitch('Fetch what is in view', state.inPlace, () => {
          state.inPlace = !state.inPlace;
        })}</div>
        ${state.sent.map(
          ({ text, files }) =>
            html`<section class="card"><p>${text}</p>${showAttachments(files, { inPlace: state.inPlace })}</section>`,
        )}
      </div>
      ${emojiPanel.view()}`,
  });
