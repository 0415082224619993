/**
 * The workbench of the demo: pieces that no screen of the app uses as they stand here, on real servers. Files go to the
 * account that is open in this browser.
 */
import './workbench.css';
import { html } from 'lit-html';
import type { Attachment } from '../../contract/attachments.ts';
import { account } from '../frame/session.ts';
import { shell } from '../frame/shell.ts';
import { showAttachments } from '../kit/attachments.ts';
import { createComposer } from '../kit/composer.ts';
import { store } from '../kit/draw.ts';
import { startPage } from '../kit/page.ts';
import { toggle } from '../kit/tabs.ts';
import { messages } from '../modules/learning/texts.ts';
import { showChrome } from '../shell/alone.ts';
import { attachments } from './attachments.ts';
import { createEmojiPanel } from './emoji-panel.ts';

interface Sent {
  text: string;
  files: readonly Attachment[];
}
const state = store({ sent: [] as Sent[], auto: false });

const composer = createComposer({ module: 'WORKBENCH', placeholder: 'Text with pictures', maxFiles: 5 });
const pictures = createEmojiPanel(() => document.querySelector('textarea')!);

async function send() {
  if (!(await composer.isReady())) return;
  state.sent = [{ text: composer.text, files: composer.files.map(file => ({ ...file })) }, ...state.sent];
  composer.reset();
}

const openTests = async () => (await import('./chapter-tests.ts')).showSubjects();

showChrome();
// There is no database here: answers wait in the page's journal until the server has them.
Object.assign(shell, {
  runSql: async (statements: readonly unknown[]) =>
    Object.assign(
      statements.map(() => ({ rows: [], count: 0 })),
      { unstored: true },
    ),
});
startPage({
  frame: 'workbench',
  item: '',
  messages,
  leave() {},
  home: {
    title: 'Workbench',
    look: 'workbench',
    view: () => html`
      <div class="scroll">
        ${window.getCookie('ovUserLoginKey') ? '' : html`<p class="none">Files need an account: <a href="/login">open one</a> in this browser.</p>`}
        <div class="form">${composer.view()}
          <div class="line">${pictures.button()}<button class="main" @click=${send}>Send</button></div></div>
        <div class="line">${toggle('Fetch what is in view', state.auto, () => (state.auto = !state.auto))}</div>
        ${state.sent.map(
          ({ text, files }) => html`<section class="card"><p>${text}</p>${showAttachments(files, state)}</section>`,
        )}
        ${attachments()}
        ${
          account.type === 'C'
            ? html`<div class="line"><button class="main soft" @click=${openTests}>Tests of chapters</button></div>`
            : ''
        }
      </div>
      ${pictures.view()}`,
  },
});
