/** The screen of a page with its posts, and the screen of a single post, which notifications open. */
import { html } from 'lit-html';
import { postsAtOnce } from '../../../contract/services/community.ts';
import { ask } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { say } from '../../kit/messages.ts';
import { noRows } from '../../kit/no-rows.ts';
import { go, isOnTop, type Screen } from '../../kit/screens.ts';
import { loadComments } from './actions.ts';
import { postList, skeleton } from './post.ts';
import {
  addToFeed,
  community,
  createFeed,
  keepPosts,
  nextSequenceNumber,
  onScroll,
  type Page,
  pageFeeds,
  postsOf,
  state,
} from './records.ts';
import { mayWriteOn } from './rights.ts';
import { moduleTexts } from './texts.ts';

const writePost = async (page: Page) => (await import('./compose.ts')).compose(page);

/** The open screens of pages, by the page's id. */
const screens = new Map<string, Screen>();

/** Creates the screen of a page, and begins to load its posts. */
function createPageScreen(page: Page): Screen {
  const feed = createFeed(page.key);
  pageFeeds.add(feed);
  const view = store({ loaded: false, failed: false });
  async function load() {
    view.failed = false;
    // With this number `keepPosts` notices what the person has changed since the call, and doesn't undo it.
    const callNumber = nextSequenceNumber();
    const reply = await ask(community.posts({ key: page.key, keyType: 'page' }));
    view.failed = !reply;
    if (!reply) return;
    feed.ended = reply.posts.length < postsAtOnce;
    addToFeed(feed, keepPosts(reply.posts, callNumber));
    view.loaded = true;
  }
  void load();
  /** The page as the list of pages has it. Undefined once a colleague has deleted it, or has withdrawn it from readers. */
  const listedPage = () => state.pages.find(({ id }) => id === page.id);
  /** The posts, or why there are none. */
  const postsView = () => {
    const posts = postsOf(feed);
    if (posts.length) return postList(posts, { onPage: true });
    if (view.failed) {
      return html`<div class="nothing">${icon('refresh')}<b>The posts could not be loaded</b>
      <button class="quiet" @click=${load}>Try again</button></div>`;
    }
    if (!view.loaded) return skeleton();
    return html`<div class="nothing">${icon('share')}<b>No posts yet</b>
      <p>${mayWriteOn(page) ? 'Write the first one.' : 'What is posted here appears on this page.'}</p></div>`;
  };
  return {
    title: () => listedPage()?.name ?? page.name,
    cssClass: 'one-page',
    view() {
      if (!listedPage()) return noRows('share', { text: moduleTexts.pageGone });
      return html`<div class="scroll" @scroll=${onScroll(feed)}>
      ${
        mayWriteOn(page)
          ? html`<button class="write" @click=${() => writePost(page)}>${icon('pen')} Write Something</button>`
          : ''
      }
      ${postsView()}
      ${feed.loading ? skeleton(1) : ''}</div>`;
    },
    afterLeaving() {
      screens.delete(page.id);
      pageFeeds.delete(feed);
    },
  };
}

/** Opens a page, unless its screen is on top already. */
export function openPage(page: Page) {
  const openScreen = screens.get(page.id);
  if (openScreen && isOnTop(openScreen)) return;
  const screen = createPageScreen(page);
  screens.set(page.id, screen);
  go(screen);
}

/**
 * Opens a single post from its notification, or says that the post was deleted meanwhile. `showsComments` is for the news
 * that somebody has commented.
 */
export async function openPost(postKey: string, { showsComments }: { showsComments: boolean }) {
  const callNumber = nextSequenceNumber();
  const reply = await ask(community.posts({ key: postKey, keyType: 'post' }), { coversPage: true });
  if (!reply) return;
  const feed = createFeed();
  addToFeed(feed, keepPosts(reply.posts, callNumber));
  const [post] = postsOf(feed);
  if (!post) return say(moduleTexts.postGone);
  if (showsComments) void loadComments(post);
  go({
    title: 'Post',
    view: () =>
      postsOf(feed).length
        ? html`<div class="scroll">${postList(postsOf(feed), { onPage: true, openPage })}</div>`
        : html`<div class="nothing">${icon('share')}<b>Post no longer available</b></div>`,
  });
}
