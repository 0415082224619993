/** Notifications: who loved or commented what, and new posts. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { NewsRow, PostNewsKind } from '../../../contract/services/community.ts';
import { serverNow } from '../../device/clock.ts';
import { connection } from '../../frame/server.ts';
import { quietly } from '../../kit/ask.ts';
import { avatar } from '../../kit/avatar.ts';
import { serverTime } from '../../kit/dates.ts';
import { store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { createRefresher } from '../../kit/refresh.ts';
import { go } from '../../kit/screens.ts';
import { loadComments } from './actions.ts';
import { savedNewsSeenAt, saveNewsSeenAt } from './cache.ts';
import { openPost } from './page.ts';
import { community, loadNearEnd, posts } from './records.ts';
import { timeSince } from './words.ts';

interface News extends NewsRow {
  at: Date;
  /** Whether it came after the list was opened last, and was not opened itself. */
  unseen: boolean;
}
export const news = store({
  /** Newest first. */
  list: [] as News[],
  /** Whether the bell is marked because there is something new. */
  fresh: false,
  loading: false,
  ended: false,
});

const whatHappened: Record<PostNewsKind, string> = {
  post: 'added a new post',
  love: 'likes your post',
  comment: 'commented on your post',
  laterComment: 'commented on a post you commented',
};

/** Marks what came after `seen` as new. That is when the list was opened last. */
const toNews = (rows: readonly NewsRow[], seen: Date) =>
  rows.map(row => {
    const at = serverTime(row.time);
    return store({ ...row, at, unseen: at > seen });
  });

export const refreshNews = createRefresher(async () => {
  const newest = news.list[0]?.key;
  const reply = await quietly(community.news, { newest: newest ?? '0' });
  if (!reply) return undefined;
  if (!reply.news.length) return false;
  const came = toNews(reply.news, await savedNewsSeenAt());
  // The first answer has the newest first; all later ones have the oldest first.
  news.list = newest ? [...came.reverse(), ...news.list] : came;
  if (came.some(one => one.unseen)) news.fresh = true;
  for (const { postId, kind } of newest ? came : []) {
    const post = posts.get(postId);
    if (kind !== 'love' && post?.thread) void loadComments(post);
  }
  return false;
});

async function loadOlder() {
  const oldest = news.list.at(-1);
  if (!oldest || news.loading || news.ended) return;
  news.loading = true;
  const reply = await quietly(community.olderPosts, { anchor: '', pages: [oldest.key], of: 'news', each: [] });
  news.loading = false;
  if (!reply) return;
  news.ended = !reply.news.length;
  news.list = [...news.list, ...toNews(reply.news, new Date(serverNow()))];
}
const onScroll = loadNearEnd(loadOlder, 500);

const open = (one: News) => () => {
  one.unseen = false;
  return openPost(one.postKey);
};
const row = (one: News) => html`<li><button class="row" @click=${open(one)}>
  ${avatar(one.who)}
  <span class="text"><span><b>${one.who}</b> ${whatHappened[one.kind] ?? whatHappened.comment}</span><small>${timeSince(one.at)}</small></span>
  ${one.unseen ? html`<span class="dot" role="img" aria-label="New"></span>` : ''}${icon('next')}</button></li>`;

export function openNews() {
  void saveNewsSeenAt(new Date(serverNow()));
  news.fresh = false;
  go({
    title: 'Notifications',
    cssClass: 'news',
    view: () =>
      news.list.length
        ? html`<div class="scroll" @scroll=${onScroll}><ul class="list">${repeat(news.list, one => one.key, row)}</ul></div>`
        : html`<div class="nothing">${icon('bell')}<b>No notifications yet</b>
            <p>${connection.online ? 'Loves, comments and new posts appear here.' : 'You are offline. They come when you are connected again.'}</p></div>`,
  });
}
