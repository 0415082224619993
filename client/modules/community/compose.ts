/** The form that writes a post. Its text and files are kept as a draft for the page until the server has the post. */
import { html } from 'lit-html';
import { type Attachment, toFileText } from '../../../contract/attachments.ts';
import { type FileKind, fileKind } from '../../../contract/files.ts';
import { videoJoiner } from '../../../contract/services/community.ts';
import { account, ownName } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { avatar } from '../../kit/avatar.ts';
import { composerFor } from '../../kit/composer.ts';
import { store } from '../../kit/draw.ts';
import { closeScreen, go, type Screen } from '../../kit/screens.ts';
import type { Written } from '../../remote/client.ts';
import { community, keepPosts, nextSequenceNumber, type Page, showInFeeds } from './records.ts';
import { rights } from './rights.ts';
import { moduleTexts } from './texts.ts';

const settings = {
  module: 'POST',
  placeholder: 'Type a message',
  maxFiles: 15,
  warningLength: 5000,
  tooMany: moduleTexts.tooManyFiles,
  nothingToSend: moduleTexts.nothingToPost,
};

/** The words that the server's call has for the kinds of files. */
const kinds = { image: 'picture', audio: 'media', video: 'media', file: 'document' } as const satisfies Record<
  FileKind,
  string
>;

interface NewPost {
  pages: readonly Page[];
  text: string;
  files?: readonly Attachment[];
  /** Whether the post is for all branches, not only for the writer's. */
  everywhere: boolean;
}
/**
 * Answers true once the server has saved the post, which then appears in the feeds. On several pages it is saved as
 * several posts. The reply has only the last one, so the feeds get the others with their next refresh.
 */
export async function sendPost({ pages, text, files = [], everywhere }: NewPost, written: Written) {
  // The server needs only `pages`, `text`, `files` and `owner`. Phones send `severalPages` as false in any case.
  const call = community.addPost(
    {
      pages: pages.map(({ key }) => key),
      names: pages.map(({ name }) => name),
      text,
      files: files.map(toFileText),
      kinds: files.map(file => kinds[fileKind(file.name)]),
      shared: false,
      severalPages: WEB && pages.length > 1,
      everyPage: false,
      owner: everywhere ? account.organisation : account.branch,
    },
    written,
  );
  // A refresh may show the post before this reply arrives, and the person may love it at once. That has a higher number
  // than the call, so `keepPosts` doesn't undo it.
  const callNumber = nextSequenceNumber();
  const reply = await ask(call);
  if (!reply) return false;
  const lastPage = pages.at(-1)!;
  // The post as the server would send it, so that it is on view without another call.
  const row = {
    id: reply.id,
    key: reply.key,
    authorId: account.member,
    authorKey: reply.author,
    author: ownName,
    role: account.role,
    pageId: lastPage.id,
    pageKey: lastPage.key,
    page: lastPage.name,
    text,
    time: reply.time,
    files: files.map(toFileText).join(','),
    shared: false,
    personal: false,
    comments: 0,
    loves: 0,
    website: false,
    loved: false,
  };
  showInFeeds(keepPosts([row], callNumber));
  return true;
}

/** Opens the form for a post on these pages, with the draft that was begun for them before. */
export function compose(...pages: Page[]) {
  const composer = composerFor(`post ${pages.map(({ id }) => id).join()}`, settings);
  const state = store({ everywhere: false });
  async function post() {
    const { everywhere } = state;
    if (!(await composer.isReady())) return;
    // Whatever followed a `videoJoiner` in the text would be taken for the address of a shared video.
    const text = composer.text.replaceAll(videoJoiner, ' ').trim();
    if (!(await sendPost({ pages, text, files: composer.files, everywhere }, composer))) return;
    composer.reset();
    await closeScreen(screen);
  }

  /** One of the two buttons that choose for whom the post is. */
  const reachButton = (everywhere: boolean, label: string) =>
    html`<button role="radio" aria-checked=${state.everywhere === everywhere} @click=${() => {
      state.everywhere = everywhere;
    }}>${label}</button>`;
  const reachView = () => html`
    <div class="reach"><span id="reach">Applicable for</span>
      <span class="choices" role="radiogroup" aria-labelledby="reach">
        ${reachButton(false, 'This Branch')}${reachButton(true, 'All Branches')}</span></div>`;
  const pageNames = pages.map(({ name }) => name).join(', ');
  const screen: Screen = {
    title: 'Add Post',
    cssClass: 'composing',
    hidesMenu: true,
    actions: () => [{ label: 'Post', run: post }],
    view: () => html`
      <div class="form">
        <div class="writer">${avatar(ownName)}<div><b>${ownName}</b><small>${pageNames}</small></div></div>
        ${rights.manages ? reachView() : ''}
        ${composer.view()}
      </div>`,
  };
  go(screen);
}
