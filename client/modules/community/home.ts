/** The feed of all pages: live, or from the device while the server can't be reached. */
import { html } from 'lit-html';
import { postsAtOnce } from '../../../contract/services/community.ts';
import { connection } from '../../frame/server.ts';
import { isAdmin } from '../../frame/session.ts';
import { tell } from '../../frame/shell.ts';
import { quietly } from '../../kit/ask.ts';
import { drawn, store } from '../../kit/draw.ts';
import { withoutMarks } from '../../kit/emoji.ts';
import { icon } from '../../kit/icons.ts';
import { refresher } from '../../kit/refresh.ts';
import type { Screen } from '../../kit/screens.ts';
import { settings } from '../../kit/settings.ts';
import { loadComments } from './actions.ts';
import { savedPages, savedPosts, savedPromotions, savePages, savePosts, savePromotions } from './cache.ts';
import { news, openNews } from './news.ts';
import { openPage } from './page.ts';
import { postList, skeleton } from './post.ts';
import { banners, openPromotion, published } from './promotions/banners.ts';
import {
  community,
  fillShortFeeds,
  homeFeed,
  keepPosts,
  nextNumber,
  onScroll,
  type Post,
  posts,
  postsOf,
  showInFeeds,
  state,
  toPost,
} from './records.ts';
import { isListed, rights } from './rights.ts';

const view = store({
  /** The server has answered: what the device kept is no longer needed. */
  live: false,
  failed: false,
  cached: [] as Post[],
});

/**
 * Forgets posts that somebody has deleted: those that were on view when the server was asked and did not come again,
 * though the reply reaches back as far as they do.
 */
function dropGone(before: readonly string[], came: readonly string[]) {
  const oldest = came.length < postsAtOnce ? 0 : Number(came.at(-1));
  const gone = before.filter(id => !came.includes(id) && Number(id) >= oldest);
  homeFeed.ids = homeFeed.ids.filter(id => !gone.includes(id));
  // Posts of a withdrawn page are still on it, for those who run it.
  const withdrawn = state.pages.filter(page => !page.active).map(({ id }) => id);
  for (const id of gone) {
    if (!withdrawn.includes(posts.get(id)?.pageId ?? '')) posts.delete(id);
  }
}

export const refreshFeed = refresher(async () => {
  const before = homeFeed.ids;
  const asked = nextNumber();
  const newest = postsOf(homeFeed)[0]?.key ?? '0';
  const reply = await quietly(community.newPosts, { newest });
  view.failed = !reply;
  if (WEB) void drawn().then(() => tell('pageFilled', settings.frame));
  if (!reply) return undefined;
  state.pages = reply.pages;
  state.promotions = reply.promotions;
  void savePromotions(reply.promotions);
  const ids = keepPosts(reply.posts, asked);
  dropGone(
    before,
    reply.posts.map(({ id }) => id),
  );
  showInFeeds(ids);
  fillShortFeeds();
  view.live = true;
  view.cached = [];
  void savePages(reply.pages);
  void savePosts(reply.posts);
  // Comments that are on view grow with their count.
  for (const id of ids) {
    const post = posts.get(id);
    if (post?.thread && post.thread.length !== post.comments) void loadComments(post);
  }
  return false;
});

// The promotions that the device knows are there from the first drawing on: else they would push the posts down later.
state.promotions = savedPromotions();

/** What the device kept shows until the server answers. */
export async function showCached() {
  const [pages, rows] = await Promise.all([savedPages(), savedPosts()]);
  if (view.live) return;
  state.pages = pages;
  view.cached = rows.map(row => toPost({ ...row, text: withoutMarks(row.text) }));
}

const retry = () =>
  html`<p class="hint" role="status">The newest posts could not be loaded.
    <button class="quiet" @click=${refreshFeed}>Try again</button></p>`;
const unconnected = () =>
  html`<div class="nothing">${icon('refresh')}<b>No internet connection</b>
    <p>Posts appear as soon as you are connected again.</p></div>`;

/** Until the server has answered: what the device kept, and why there is no more. */
function kept() {
  const { cached, failed } = view;
  const list = cached.length ? postList(cached, { cached: true }) : '';
  if (!connection.online) return list || unconnected();
  if (failed) return html`${retry()}${list}`;
  return list || skeleton();
}
function feed() {
  const list = postsOf(homeFeed);
  if (list.length) return postList(list, { open: openPage });
  if (!view.live) return kept();
  return html`<div class="nothing">${icon('share')}<b>Nothing here yet</b>
    <p>What your institute posts on its pages appears here.${
      isAdmin ? ' Classes, staff and students are set up in Erp.' : ''
    }</p></div>`;
}

/** Stands beside the promotions, for those who run the community. */
const addPromotion = () =>
  rights.manages
    ? html`<div class="quick-add"><button @click=${writePromotion}>${icon('plus')}Promotion</button></div>`
    : '';

const openPages = async () => (await import('./pages.ts')).openPages();
const openSearch = async () => (await import('./search.ts')).openSearch();
const writePromotion = async () => (await import('./promotions/form.ts')).addPromotion(openPromotion);
const openVideos = async () => (await import('./videos/library.ts')).openLibrary();

export const homeScreen: Screen = {
  title: 'Share',
  look: 'home',
  corner: () => ({ label: 'Pages', icon: 'people', run: openPages }),
  actions: () => [
    { label: 'Videos', icon: 'film', run: openVideos },
    { label: 'Search', icon: 'search', run: openSearch },
    { label: 'Notifications', icon: 'bell', marked: news.fresh, run: openNews },
  ],
  view: () =>
    html`<div class="scroll" @scroll=${onScroll(homeFeed)}>${banners()}${addPromotion()}${WEB ? html`<h2 class="section">Recent post</h2>` : ''}${feed()}${homeFeed.loading ? skeleton(1) : ''}</div>`,
};

const openOnly = (tab: 'Pages' | 'Promotion') => async () => (await import('./pages.ts')).openOnly(tab);
export const menu = () => [
  { name: 'home', label: 'Home', open() {}, isShown: () => true },
  { name: 'videos', label: 'Videos', open: openVideos },
  { name: 'news', label: 'Notification', open: openNews, renews: true },
  {
    name: 'pages',
    label: 'Pages',
    open: openOnly('Pages'),
    entries: [
      { name: 'all', label: 'All', open: openOnly('Pages') },
      ...state.pages
        .filter(page => page.active && isListed(page))
        .map(page => ({ name: page.id, label: page.name, open: () => openPage(page) })),
    ],
  },
  {
    name: 'promotions',
    label: 'Promotions',
    open: openOnly('Promotion'),
    entries: [
      { name: 'all', label: 'All', open: openOnly('Promotion') },
      ...published().map(promotion => ({
        name: promotion.id,
        label: promotion.heading,
        open: () => openPromotion(promotion),
      })),
    ],
  },
  ...(isAdmin
    ? [{ name: 'website', label: 'Website', open: async () => (await import('../website/website.ts')).showWebsite() }]
    : []),
];
