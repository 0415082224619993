/** A post as every list shows it. */
import { html, nothing } from 'lit-html';
import { guard } from 'lit-html/directives/guard.js';
import { live } from 'lit-html/directives/live.js';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { fileKind } from '../../../contract/files.ts';
import { longestComment } from '../../../contract/services/community.ts';
import { serverNow } from '../../device/clock.ts';
import { tell } from '../../frame/shell.ts';
import { showAttachments } from '../../kit/attachments.ts';
import { avatar, hide } from '../../kit/avatar.ts';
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
import { type Comment, isLoved, type Page, type Post, state } from './records.ts';
import { rights } from './rights.ts';
import { countText, timeSince } from './words.ts';

/** The post of each text on view. */
const owners = new WeakMap<Element, Post>();
/** Finds out which texts don't fit, all of a drawing at once: a watcher for each would slow down scrolling. */
function measure(texts: Iterable<Element>) {
  for (const text of texts) {
    const post = owners.get(text)!;
    // A text that was unfolded on another screen can be folded here too.
    const isLong = post.isUnfolded || text.scrollHeight > text.clientHeight + 2;
    if (post.isLong !== isLong) post.isLong = isLong;
  }
}
const unmeasured = new Set<Element>();
function measureAll() {
  measure(unmeasured);
  unmeasured.clear();
}
// Beside another module the page is a narrow column.
window.addEventListener('resize', () => measure(document.querySelectorAll('.words.short')));
const watches = new WeakMap<Post, (text?: Element) => void>();
/** The same callback each time: a new one would be called at every drawing of the post. */
function measured(post: Post) {
  let found = watches.get(post);
  if (!found) {
    found = text => {
      if (!text) return;
      if (!unmeasured.size) queueMicrotask(measureAll);
      unmeasured.add(text);
      owners.set(text, post);
    };
    watches.set(post, found);
  }
  return ref(found);
}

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
    ${video.picture ? html`<img src=${video.picture} alt="" loading="lazy" @error=${hide}>` : ''}
    <span class="play">${icon('play')}</span></button>`;

function pageOf(post: Post, open: PostPlace['open']) {
  const page = state.pages.find(({ id }) => id === post.pageId);
  // A page can get another name after the post came.
  const name = page?.name ?? post.page;
  return open && page ? html`<button class="page" @click=${() => open(page)}>${name}</button>` : html`<b>${name}</b>`;
}
const headerOf = (post: Post, options: boolean, open: PostPlace['open']) => html`
  <header>
    ${avatar(post.author)}
    <div class="by">
      <p><b>${post.author}</b> posted in ${pageOf(post, open)}</p>
      <time datetime=${post.at.toISOString()}>${timeSince(post.at)}</time>
    </div>
    ${options ? html`<button class="dots" aria-label="Post options" @click=${() => showPostOptions(post)}>${icon('more')}</button>` : ''}
  </header>`;

const commentOf = (post: Post, comment: Comment) => {
  const options = mayDeleteComment(post) && (() => showCommentOptions(post, comment));
  const openByLongPress = (event: Event) => {
    if (!options) return;
    event.preventDefault();
    options();
  };
  return html`<li @contextmenu=${openByLongPress}>
    ${avatar(comment.author)}
    <div class="said"><b>${comment.author}</b><p>${comment.text}</p><time>${timeSince(comment.at)}</time></div>
    ${options ? html`<button class="dots" aria-label="Comment options" @click=${options}>${icon('more')}</button>` : ''}
  </li>`;
};

/** A comment that was begun is still there when the person comes back. */
const draftOf = ({ id }: Post) => `comment on post ${id}`;
const write = (post: Post) => (event: Event) => {
  const draft = draftOf(post);
  writeDraft(draft, typed(event));
  // Who empties the field writes another comment next.
  if (!readDraft(draft)) forgetEntry(entryOf(draft));
};
const send = (post: Post) => async (event: SubmitEvent) => {
  event.preventDefault();
  const input = (event.target as HTMLFormElement).elements[0] as HTMLInputElement;
  const text = input.value.trim();
  if (!text) return input.focus();
  // Whoever types on while the comment is on its way writes the next one, which stays.
  const sent = input.value;
  const draft = draftOf(post);
  const empty = () => {
    if (input.value !== sent) return;
    writeDraft(draft, '');
    input.value = '';
  };
  if (await addComment(post, text, { entry: entryOf(draft), rememberSent: () => empty })) empty();
};

const actionsOf = (post: Post) => html`
    <div class="counts">
      <span>${icon('heart')} ${countText(post.loves + (post.loving ? 1 : 0), 'love')}</span>
      <button @click=${() => loadComments(post)}>${countText(post.comments, 'comment')}</button>
    </div>
    ${
      post.thread?.length
        ? html`<ul class="thread" aria-label="Comments">
            ${repeat(
              post.thread,
              comment => comment.key,
              comment => commentOf(post, comment),
            )}</ul>`
        : ''
    }
    <form class="act" @submit=${send(post)}>
      <input placeholder="Your comments here..." aria-label="Your comments here..." autocomplete="off" enterkeyhint="send"
        maxlength=${longestComment} .value=${live(readDraft(draftOf(post)))} @input=${write(post)}>
      <button class="tool send" aria-label="Send comment">${icon('send')}</button>
      ${
        post.files.some(({ name }) => ['image', 'video'].includes(fileKind(name)))
          ? html`<button type="button" class="tool" aria-label="Share photos" @click=${() => sharePictures(post.files)}>${icon('handOn')}</button>`
          : ''
      }
      <button type="button" class="tool love" aria-label="Love" aria-pressed=${isLoved(post)} @click=${() => love(post)}>${icon('heart')}</button>
    </form>`;

export interface PostPlace {
  /** What a tap on the page's name does; without it the name is plain text. */
  open?: (page: Page) => void;
  /** On its page, those who run the page have options. */
  onPage?: boolean;
  /** From the device, without a network: nothing can be done with it. */
  cached?: boolean;
}
const minute = 60_000;
/** Drawn anew only when something in it changed: a long feed must not cost a frame at every tap. */
export function postView(post: Post, { open, onPage = false, cached = false }: PostPlace = {}) {
  const drawnFrom = [
    ...Object.values(post),
    isLoved(post),
    state.pages,
    rights.manages,
    Math.floor(serverNow() / minute),
  ];
  return html`
    <li class="post" data-post=${cached ? nothing : post.id}>
      ${guard(drawnFrom, () => [headerOf(post, !cached && hasOptions(post, onPage), open), post.text ? textOf(post) : ''])}
      ${post.files.length ? showAttachments(post.files, { inPlace: true }) : ''}
      ${guard(drawnFrom, () => [videoOf(post), cached ? '' : actionsOf(post)])}
    </li>`;
}

export const postList = (posts: readonly Post[], place?: PostPlace) =>
  html`<ul class="posts">${repeat(
    posts,
    post => post.id,
    post => postView(post, place),
  )}</ul>`;

/** Where posts will be. */
export const skeleton = (count = 3) =>
  html`<div class="posts" role="status" aria-label="Loading posts">${Array.from(
    { length: count },
    () => html`<div class="post blank"><i></i><i></i><i></i><i></i></div>`,
  )}</div>`;
