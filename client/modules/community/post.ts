/** A post as every list shows it. */
import { html, nothing } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { live } from 'lit-html/directives/live.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Attachment } from '../../../contract/attachments.ts';
import { fileKind } from '../../../contract/files.ts';
import { longestComment } from '../../../contract/services/community.ts';
import { serverNow } from '../../device/clock.ts';
import { tell } from '../../frame/shell.ts';
import { showAttachments } from '../../kit/attachments.ts';
import { avatar, hideBrokenPicture } from '../../kit/avatar.ts';
import { entryOf, readDraft, writeDraft } from '../../kit/drafts.ts';
import { sharePictures } from '../../kit/files/gallery.ts';
import { icon } from '../../kit/icons.ts';
import { richText } from '../../kit/richtext.ts';
import { typed } from '../../kit/typed.ts';
import { forgetEntry } from '../../remote/unanswered.ts';
import {
  addComment,
  hasOptions,
  loadComments,
  love,
  mayDeleteComment,
  showCommentOptions,
  showPostOptions,
} from './actions.ts';
import { measured } from './read-more.ts';
import { type Comment, isLoved, type Page, type Post, state } from './records.ts';
import { rights } from './rights.ts';
import { countText, timeSince } from './words.ts';

const textOf = (post: Post) => html`
  <div class="words ${post.isUnfolded ? '' : 'short'}" ${measured(post)}>${richText(post.text, { markup: true })}</div>
  ${
    post.isLong
      ? html`<button class="more" @click=${() => {
          post.isUnfolded = !post.isUnfolded;
        }}>${post.isUnfolded ? 'Read Less' : 'Read more'}</button>`
      : ''
  }`;

const videoOf = ({ video }: Post) =>
  video &&
  html`<button class="film" aria-label="Play video" @click=${() => tell('openBrowser', video.link)}>
    ${video.picture ? html`<img src=${video.picture} alt="" loading="lazy" @error=${hideBrokenPicture}>` : ''}
    <span class="play">${icon('play')}</span></button>`;

export interface PostSettings {
  /** Called when somebody taps the page's name. Without this function the name is plain text. */
  openPage?: (page: Page) => void;
  /** Whether the post is shown on its page's own screen, where those who manage the page can delete it. */
  onPage?: boolean;
  /** Whether the post comes from the device's cache. It is then shown without any buttons. */
  cached?: boolean;
}

function pageNameOf(post: Post, openPage: PostSettings['openPage']) {
  const page = state.pages.find(({ id }) => id === post.pageId);
  // The page may have been renamed since the post was loaded.
  const name = page?.name ?? post.page;
  if (!openPage || !page) return html`<b>${name}</b>`;
  return html`<button class="page" @click=${() => openPage(page)}>${name}</button>`;
}
/**
 * Every post has the same field and buttons. Screen readers add this to their names, so that nobody writes a comment on
 * the wrong post.
 */
const spokenPost = ({ author, page, writtenAt }: Post) => `${author} in ${page}, ${timeSince(writtenAt)}`;
const headerOf = (post: Post, withOptions: boolean, openPage: PostSettings['openPage']) => html`
  <header>
    ${avatar(post.author)}
    <div class="by">
      <p><b>${post.author}</b> posted in ${pageNameOf(post, openPage)}</p>
      <time datetime=${post.writtenAt.toISOString()}>${timeSince(post.writtenAt)}</time>
    </div>
    ${
      withOptions
        ? html`<button class="dots" aria-label="Post options"
      aria-description=${spokenPost(post)} @click=${() => showPostOptions(post)}>${icon('more')}</button>`
        : ''
    }
  </header>`;

const commentOf = (post: Post, comment: Comment) => {
  const mayDelete = mayDeleteComment(post);
  const showOptions = () => showCommentOptions(post, comment);
  const openByLongPress = (event: Event) => {
    if (!mayDelete) return;
    event.preventDefault();
    showOptions();
  };
  return html`<li @contextmenu=${openByLongPress}>
    ${avatar(comment.author)}
    <div class="said"><b>${comment.author}</b><p>${comment.text}</p><time aria-live="off">${timeSince(comment.writtenAt)}</time></div>
    ${mayDelete ? html`<button class="dots" aria-label="Comment options, ${comment.author}" @click=${showOptions}>${icon('more')}</button>` : ''}
  </li>`;
};

/** The name under which an unsent comment is kept on the device. */
const draftName = ({ id }: Post) => `comment on post ${id}`;
/** Returns the handler that stores each change of the comment field. */
const keepDraft = (post: Post) => (event: Event) => {
  const draft = draftName(post);
  writeDraft(draft, typed(event));
  // After the field was emptied, the next text is a new comment and not a retry of the last one.
  if (!readDraft(draft)) forgetEntry(entryOf(draft));
};
/** Returns the handler that sends the comment. */
const send = (post: Post) => async (event: SubmitEvent) => {
  event.preventDefault();
  const input = (event.target as HTMLFormElement).elements[0] as HTMLInputElement;
  const text = input.value.trim();
  if (!text) return input.focus();
  // A text that is typed while the comment is being sent is the next comment: it stays in the field.
  const sent = input.value;
  const draft = draftName(post);
  const clearSent = () => {
    if (input.value !== sent) return;
    writeDraft(draft, '');
    input.value = '';
  };
  // `addComment` returns false if the person leaves the screen during the call. After the save, the app then calls
  // `clearSent` itself, which it gets from `rememberSent`.
  if (await addComment(post, text, { entry: entryOf(draft), rememberSent: () => clearSent })) clearSent();
};

const isPictureOrVideo = ({ name }: Attachment) => ['image', 'video'].includes(fileKind(name));
/** What lies below a post: the counts, the comments if they are open, the field for a new one, and the buttons. */
const actionsOf = (post: Post) => {
  // A love is counted while it is still being sent.
  const loves = post.loving ? post.loves + 1 : post.loves;
  const about = spokenPost(post);
  return html`
    <div class="counts">
      <span>${icon('heart')} ${countText(loves, 'love')}</span>
      <button aria-description=${about} @click=${() => loadComments(post)}>${countText(post.comments, 'comment')}</button>
    </div>
    <div aria-live="polite">${
      post.thread?.length
        ? html`<ul class="thread" aria-label="Comments">
            ${repeat(
              post.thread,
              comment => comment.key,
              comment => commentOf(post, comment),
            )}</ul>`
        : ''
    }</div>
    <form class="act" @submit=${send(post)}>
      <input placeholder="Your comments here..." aria-label="Your comments here..." aria-description=${about} autocomplete="off" enterkeyhint="send"
        maxlength=${longestComment} .value=${live(readDraft(draftName(post)))} @input=${keepDraft(post)}>
      <button class="tool send" aria-label="Send comment" aria-description=${about}>${icon('send')}</button>
      ${
        post.files.some(isPictureOrVideo)
          ? html`<button type="button" class="tool" aria-label="Share photos" aria-description=${about} @click=${() => sharePictures(post.files)}>${icon('upload')}</button>`
          : ''
      }
      <button type="button" class="tool love" aria-label="Love" aria-description=${about} aria-pressed=${isLoved(post)} @click=${() => love(post)}>${icon('heart')}</button>
    </form>`;
};

const minute = 60_000;
/**
 * `guard` draws a post again only when its data has changed. Otherwise a long feed would slow down every tap. The files
 * are drawn each time, because they also show how far their download is.
 */
function postView(post: Post, { openPage, onPage = false, cached = false }: PostSettings = {}) {
  const drawnFrom = [
    ...Object.values(post),
    isLoved(post),
    state.pages,
    rights.manages,
    // Texts such as "5 minutes ago" change each minute.
    Math.floor(serverNow() / minute),
  ];
  // Tests recognise a post that has come from the server by `data-post`.
  return html`
    <li class="post" data-post=${cached ? nothing : post.id}>
      ${guard(drawnFrom, () => [headerOf(post, !cached && hasOptions(post, onPage), openPage), post.text ? textOf(post) : ''])}
      ${post.files.length ? showAttachments(post.files, { inPlace: true }) : ''}
      ${guard(drawnFrom, () => [videoOf(post), cached ? '' : actionsOf(post)])}
    </li>`;
}

export const postList = (posts: readonly Post[], settings?: PostSettings) =>
  html`<ul class="posts">${repeat(
    posts,
    post => post.id,
    post => postView(post, settings),
  )}</ul>`;

/** Grey shapes in the place of posts that are still loading. */
export const skeleton = (count = 3) =>
  html`<div class="posts" role="status" aria-label="Loading posts">${Array.from(
    { length: count },
    () => html`<div class="post blank"><i></i><i></i><i></i><i></i></div>`,
  )}</div>`;
