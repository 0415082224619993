/** What people do with a post: love it, comment on it, delete it, show it on the website. */
import { communityCodes } from '../../../contract/codes.ts';
import { adding } from '../../../contract/services/community.ts';
import { ownName } from '../../frame/session.ts';
import { ask } from '../../kit/ask.ts';
import { serverTime } from '../../kit/dates.ts';
import { say, texts } from '../../kit/messages.ts';
import { showMenu } from '../../kit/screens.ts';
import { lastSaveHadNoReply } from '../../kit/waiting.ts';
import type { Written } from '../../remote/client.ts';
import { saveLove } from './cache.ts';
import { type Comment, community, forgetPost, isLoved, nextSequenceNumber, type Post, state } from './records.ts';
import { isMine, managesPageOf } from './rights.ts';
import { moduleTexts } from './texts.ts';

/** Options for a call about a post: if somebody has deleted it, the post leaves the feeds and the reader is told. */
const ifPostGone = (post: Post) => ({
  onErrorCode: {
    [communityCodes.postGone]: () => {
      forgetPost(post);
      say(moduleTexts.postGone);
    },
  },
});
/** Changes a post. With its new `changeNumber`, a late reply to an earlier call can't put the old counts back. */
const changePost = (post: Post, fields: Partial<Post>) => {
  const changed: Partial<Post> = { ...fields, changeNumber: nextSequenceNumber() };
  Object.assign(post, changed);
};

export async function love(post: Post) {
  if (isLoved(post)) return;
  post.loving = true;
  const reply = await ask(community.lovePost({ post: post.key, action: adding, author: post.authorKey }), {
    coversPage: false,
    ...ifPostGone(post),
  });
  post.loving = false;
  if (!reply) return;
  changePost(post, { loved: true, loves: reply.count });
  state.lovedIds.add(post.id);
  void saveLove(post.id);
}

export async function loadComments(post: Post) {
  const reply = await ask(community.comments({ post: post.key }), ifPostGone(post));
  if (!reply) return;
  const thread = reply.comments.map(row => ({ ...row, writtenAt: serverTime(row.time) }));
  changePost(post, { thread, comments: thread.length });
}
/** Sends a comment. Returns whether the server has saved it. */
export async function addComment(post: Post, text: string, written: Written) {
  const { key, authorKey: author } = post;
  // A retry after a lost reply repeats the call with the same count. With another one the server would take it for a
  // changed comment, and refuse it.
  post.countSent ??= post.comments + 1;
  const call = community.addComment({ post: key, text, action: adding, author, counted: post.countSent }, written);
  const reply = await ask(call, { coversPage: false, ...ifPostGone(post) });
  if (!lastSaveHadNoReply()) post.countSent = undefined;
  if (!reply) return false;
  // Screens show only the name of a comment's author, so the author's id and key can stay empty.
  const comment = { key: reply.key, text, author: ownName, authorId: '', authorKey: '', time: reply.time };
  // After a retry, the comment of the first try may be in the thread already.
  const otherComments = post.thread?.filter(({ key }) => key !== reply.key) ?? [];
  const thread = [...otherComments, { ...comment, writtenAt: serverTime(reply.time) }];
  changePost(post, { thread, comments: reply.count });
  return true;
}
async function deleteComment(post: Post, comment: Comment) {
  const reply = await ask(community.deleteComment({ comment: comment.key }), { successText: texts.deleted });
  if (reply) changePost(post, { comments: reply.count, thread: post.thread?.filter(one => one !== comment) });
}
/** Only people who manage the page can delete comments on it. Authors can't delete their own. */
export const mayDeleteComment = (post: Post) => managesPageOf(post);
export const showCommentOptions = (post: Post, comment: Comment) =>
  showMenu([{ label: 'Delete', danger: true, confirm: 'Are you sure?', run: () => deleteComment(post, comment) }]);

async function deletePost(post: Post) {
  if (await ask(community.deletePost({ post: post.key }), ifPostGone(post))) forgetPost(post);
}
async function showOnWebsite(post: Post, website: boolean) {
  const call = community.showPostOnWebsite({ post: post.key, shown: website });
  if (await ask(call, { successText: texts.updated })) changePost(post, { website });
}
/** Authors have options for their posts everywhere. On a page's own screen, those who manage the page have them too. */
export const hasOptions = (post: Post, onPage: boolean) => isMine(post) || (onPage && managesPageOf(post));
export const showPostOptions = (post: Post) =>
  showMenu([
    managesPageOf(post) && {
      label: post.website ? 'Withdraw' : 'Publish',
      run: () => showOnWebsite(post, !post.website),
    },
    { label: 'Delete', danger: true, confirm: 'Are you sure ?', run: () => deletePost(post) },
  ]);
