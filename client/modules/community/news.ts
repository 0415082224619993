/** Notifications: who loved or commented what, and new posts. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { type NewsRow, noneOnPhone, type PostNewsKind } from '../../../contract/services/community.ts';
import { serverNow } from '../../device/clock.ts';
import { connection } from '../../frame/server.ts';
import { quietly } from '../../kit/ask.ts';
import { avatar } from '../../kit/avatar.ts';
import { serverTime } from '../../kit/dates.ts';
import { store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { createRefresher } from '../../kit/refresh.ts';
import { go, isOnTop, type Screen } from '../../kit/screens.ts';
import { loadComments } from './actions.ts';
import { newsSeenKey, savedNewsSeenAt, saveNewsSeenAt } from './cache.ts';
import { openPost } from './page.ts';
import { community, loadNearEnd, posts } from './records.ts';
import { timeSince } from './words.ts';

interface News extends NewsRow {
  happenedAt: Date;
  /** Whether the notification came after the list was last opened, and has not been tapped yet. */
  isNew: boolean;
}
export const news = store({
  /** Newest first. */
  list: [] as News[],
  /** Whether the bell is marked because there is something new. */
  isBellMarked: false,
  isLoadingOlder: false,
  /** Whether the list has everything down to the oldest notification. */
  isComplete: false,
});

const whatHappened: Record<PostNewsKind, string> = {
  post: 'added a new post',
  love: 'likes your post',
  comment: 'commented on your post',
  laterComment: 'commented on a post you commented',
};

/** Prepares rows for the list, and marks rows as new that came after the list was last opened. */
const toNews = (rows: readonly NewsRow[], lastOpened: Date) =>
  rows.map(row => {
    const happenedAt = serverTime(row.time);
    return store({ ...row, happenedAt, isNew: happenedAt > lastOpened });
  });

/**
 * Adds the latest notifications. The function given to `createRefresher` returns undefined if its call has failed.
 * Otherwise it returns false, which ends the refresh: one reply has all that is new.
 */
export const refreshNews = createRefresher(async () => {
  const newest = news.list[0]?.key;
  const reply = await quietly(community.news, { newest: newest ?? noneOnPhone });
  if (!reply) return undefined;
  if (!reply.news.length) return false;
  const added = toNews(reply.news, await savedNewsSeenAt());
  if (added.some(({ isNew }) => isNew)) news.isBellMarked = true;
  // The first reply begins with the newest notification, but later replies begin with the oldest.
  if (!newest) {
    news.list = added;
    // A reload opens the list again before its notifications have come.
    if (isOnTop(newsScreen)) noteSeen();
    return false;
  }
  news.list = [...added.reverse(), ...news.list];
  // Comments that are on view below a post are loaded again when there are new ones.
  for (const { postId, kind } of added) {
    const post = posts.get(postId);
    if (kind !== 'love' && post?.thread) void loadComments(post);
  }
  return false;
});

if (WEB) {
  // The person has opened the notifications in another window.
  window.addEventListener('storage', ({ key }) => {
    if (key === newsSeenKey) news.isBellMarked = false;
  });
}

async function loadOlder() {
  const oldest = news.list.at(-1);
  if (!oldest || news.isLoadingOlder || news.isComplete) return;
  news.isLoadingOlder = true;
  // With the key of a notification, `olderPosts` returns older notifications.
  const reply = await quietly(community.olderPosts, { anchor: '', keys: [oldest.key], keyType: 'news', each: [] });
  news.isLoadingOlder = false;
  if (!reply) return;
  news.isComplete = !reply.news.length;
  // The list is open now, so the older notifications that are added to it don't count as new.
  const lastOpened = new Date(serverNow());
  news.list = [...news.list, ...toNews(reply.news, lastOpened)];
}
/** Older notifications are loaded when fewer pixels than this are left below the visible ones. */
const minPixelsBelow = 500;
const onScroll = loadNearEnd(loadOlder, minPixelsBelow);

function open(item: News) {
  item.isNew = false;
  const isComment = item.kind !== 'post' && item.kind !== 'love';
  return openPost(item.postKey, { showsComments: isComment });
}
/** What has happened, in words. A kind that this version of the app doesn't know reads as a comment. */
const textOf = ({ kind }: News) => whatHappened[kind] ?? whatHappened.comment;
// The space belongs to the text behind it: screen readers leave out a space that stands alone, and say "Nairadded".
const row = (item: News) => html`<li><button class="row" @click=${() => open(item)}>
  ${avatar(item.who)}
  <span class="text"><span><b>${item.who}</b>${` ${textOf(item)}`}</span><small>${timeSince(item.happenedAt)}</small></span>
  ${item.isNew ? html`<span class="dot" role="img" aria-label="New"></span>` : ''}${icon('next')}</button></li>`;

function emptyList() {
  const hint = connection.online
    ? 'Loves, comments and new posts appear here.'
    : 'You are offline. They come when you are connected again.';
  return html`<div class="nothing">${icon('bell')}<b>No notifications yet</b><p>${hint}</p></div>`;
}

const newsScreen: Screen = {
  title: 'Notifications',
  cssClass: 'news',
  view: () =>
    news.list.length
      ? html`<div class="scroll" @scroll=${onScroll}><ul class="list">${repeat(news.list, ({ key }) => key, row)}</ul></div>`
      : emptyList(),
};
function noteSeen() {
  void saveNewsSeenAt(new Date(serverNow()));
  news.isBellMarked = false;
}
export function openNews() {
  if (news.list.length) noteSeen();
  go(newsScreen);
}
