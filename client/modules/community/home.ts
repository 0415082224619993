/** The first screen: promotions and the feed of all pages. Until the server answers, it shows the posts last seen. */
import { html } from 'lit-html';
import { noneOnPhone, postsAtOnce } from '../../../contract/services/community.ts';
import { connection } from '../../frame/server.ts';
import { accountIfSeveral, isAdmin } from '../../frame/session.ts';
import { quietly } from '../../kit/ask.ts';
import { store } from '../../kit/draw.ts';
import { withoutMarks } from '../../kit/emoji.ts';
import { icon } from '../../kit/icons.ts';
import { openViaMenu } from '../../kit/menu.ts';
import { noRows } from '../../kit/no-rows.ts';
import { tellFilled } from '../../kit/page.ts';
import { createRefresher } from '../../kit/refresh.ts';
import type { Screen } from '../../kit/screens.ts';
import { loadComments } from './actions.ts';
import { savedPages, savedPosts, savedPromotions, savePages, savePosts, savePromotions } from './cache.ts';
import { news, openNews } from './news.ts';
import { openPage } from './page.ts';
import { postList, skeleton } from './post.ts';
import { banners, openPromotion, publishedPromotions } from './promotions/banners.ts';
import {
  community,
  fillShortFeeds,
  homeFeed,
  keepPosts,
  nextSequenceNumber,
  onScroll,
  type Page,
  type Post,
  posts,
  postsOf,
  showInFeeds,
  state,
  toPost,
} from './records.ts';
import { isListed, mayWriteOn, rights } from './rights.ts';

const view = store({
  serverHasAnswered: false,
  /** Whether the last request for new posts failed. */
  failed: false,
  /** The posts kept on the device, which are shown until the server has answered. */
  cached: [] as Post[],
});

const idsOfPages = (pages: readonly Page[], isActive: boolean) =>
  pages.filter(page => page.active === isActive).map(({ id }) => id);
/**
 * Removes posts that somebody has deleted: they were in the feed before the request and are missing in the reply,
 * although the reply has older posts too. The posts of a page that was deleted or withdrawn since go too, however old
 * they are.
 */
function dropDeleted(idsBefore: readonly string[], receivedIds: readonly string[], pagesBefore: readonly Page[]) {
  // A reply with fewer posts than asked for has all posts of the feed.
  const oldestId = receivedIds.length < postsAtOnce ? 0 : Number(receivedIds.at(-1));
  const activePages = idsOfPages(state.pages, true);
  const closedPages = idsOfPages(pagesBefore, true).filter(id => !activePages.includes(id));
  const isGone = (id: string) =>
    (!receivedIds.includes(id) && Number(id) >= oldestId) || closedPages.includes(posts.get(id)?.pageId ?? '');
  const gone = idsBefore.filter(isGone);
  homeFeed.ids = homeFeed.ids.filter(id => !gone.includes(id));
  // Posts of a withdrawn page leave the feed but stay in `posts`: people who manage the page can still read them on it.
  const withdrawn = idsOfPages(state.pages, false);
  for (const id of gone) {
    if (!withdrawn.includes(posts.get(id)?.pageId ?? '')) posts.delete(id);
  }
}

/** Loads the newest posts. After undefined `createRefresher` tries again later, and after false it has finished. */
export const refreshFeed = createRefresher(async () => {
  const idsBefore = homeFeed.ids;
  const pagesBefore = state.pages;
  // By this number `keepPosts` knows which posts the person has changed since the call began.
  const callNumber = nextSequenceNumber();
  const newest = postsOf(homeFeed)[0]?.key ?? noneOnPhone;
  const reply = await quietly(community.newPosts, { newest });
  view.failed = !reply;
  void tellFilled();
  if (!reply) return undefined;
  state.pages = reply.pages;
  state.promotions = reply.promotions;
  void savePromotions(reply.promotions);
  const ids = keepPosts(reply.posts, callNumber);
  dropDeleted(
    idsBefore,
    reply.posts.map(({ id }) => id),
    pagesBefore,
  );
  showInFeeds(ids);
  fillShortFeeds();
  view.serverHasAnswered = true;
  view.cached = [];
  void savePages(reply.pages);
  void savePosts(reply.posts);
  // Comments on view are loaded again when the post has more or fewer comments now.
  for (const id of ids) {
    const post = posts.get(id);
    if (post?.thread && post.thread.length !== post.comments) void loadComments(post);
  }
  return false;
});

// The first drawing already shows the stored promotions. If they appeared later, they would push the posts down.
state.promotions = savedPromotions();

/** Shows the pages and posts kept on the device, unless the server has answered already. */
export async function showCached() {
  const [pages, rows] = await Promise.all([savedPages(), savedPosts()]);
  if (view.serverHasAnswered) return;
  state.pages = pages;
  // Old posts can still have marks for emoji pictures that the app no longer has.
  view.cached = rows.map(row => toPost({ ...row, text: withoutMarks(row.text) }));
}

const failureNotice = () =>
  html`<p class="hint" role="status">The newest posts could not be loaded.
    <button class="quiet" @click=${refreshFeed}>Try again</button></p>`;
const offlineNotice = () =>
  html`<div class="nothing">${icon('refresh')}<b>No internet connection</b>
    <p>Posts appear as soon as you are connected again.</p></div>`;

/** The feed until the server has answered: cached posts, and the reason why there are no newer ones. */
function cachedFeed() {
  const { cached, failed } = view;
  const list = cached.length ? postList(cached, { cached: true }) : '';
  if (!connection.online) return list || offlineNotice();
  if (failed) return html`${failureNotice()}${list}`;
  return list || skeleton();
}
const openPageViaMenu = (page: Page) => openViaMenu(() => openPage(page), `/pages/${page.id}`)();
function feed() {
  const list = postsOf(homeFeed);
  if (list.length) return postList(list, { openPage: openPageViaMenu });
  if (!view.serverHasAnswered) return cachedFeed();
  const page = state.pages.find(page => page.active && isListed(page) && mayWriteOn(page));
  return noRows('share', {
    text: 'Nothing here yet',
    hint: `What your institute posts on its pages appears here.${
      isAdmin ? ' Classes, staff and students are set up in Erp.' : ''
    }`,
    ...(page && { action: { label: 'Write the first post', run: () => openPage(page) } }),
  });
}

/** The button above the feed that adds a promotion, for those who manage the community. */
const addPromotionButton = () =>
  rights.manages
    ? html`<div class="quick-add"><button @click=${writePromotion}>${icon('plus')}Promotion</button></div>`
    : '';

const openPages = async () => (await import('./pages.ts')).openPages();
const openSearch = async () => (await import('./search.ts')).openSearch();
const writePromotion = async () => (await import('./promotions/form.ts')).addPromotion(openPromotion);
const openVideos = async () => (await import('./videos/library.ts')).openLibrary();

export const homeScreen: Screen = {
  title: 'Share',
  cssClass: 'home',
  subtitle: accountIfSeveral,
  corner: () => ({ label: 'Pages', icon: 'people', run: openPages }),
  actions: () => [
    { label: 'Videos', icon: 'film', run: openViaMenu(openVideos) },
    { label: 'Search', icon: 'search', run: openSearch },
    { label: 'Notifications', icon: 'bell', hasNews: news.isBellMarked, run: openViaMenu(openNews) },
  ],
  view: () =>
    html`<div class="scroll" @scroll=${onScroll(homeFeed)}>
      ${banners()}${addPromotionButton()}
      ${WEB ? html`<h2 class="section">Recent post</h2>` : ''}
      ${feed()}
      ${homeFeed.loading ? skeleton(1) : ''}</div>`,
};

const openAllPages = async () => (await import('./pages.ts')).openWithoutTabs('Pages');
const openAllPromotions = async () => (await import('./pages.ts')).openWithoutTabs('Promotion');
/** The entries of the side menu in wide windows. */
export const menu = () => [
  // "Home" is marked whenever the first screen is on view. It opens nothing, because the menu returns to the first
  // screen before it opens any entry.
  { name: 'home', label: 'Home', open() {}, isShown: () => true },
  { name: 'videos', label: 'Videos', open: openVideos },
  { name: 'news', label: 'Notification', open: openNews },
  {
    name: 'pages',
    label: 'Pages',
    open: openAllPages,
    entries: [
      { name: 'all', label: 'All', open: openAllPages },
      ...state.pages
        .filter(page => page.active && isListed(page))
        .map(page => ({ name: page.id, label: page.name, open: () => openPage(page) })),
    ],
  },
  {
    name: 'promotions',
    label: 'Promotions',
    open: openAllPromotions,
    entries: [
      { name: 'all', label: 'All', open: openAllPromotions },
      ...publishedPromotions().map(promotion => ({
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
