/** The posts of the community with their comments and loves, and who may read them. */
import type { PostRow } from '../../contract/services/community.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import {
  authorNameSql,
  idAboveAll,
  isPostVisibleSql,
  managesPagesIn,
  type Page,
  refusalIfDeleted,
  sqlValues,
  timeText,
} from './community.ts';
import { recordNews } from './community-news.ts';
import { idOfKey, signedKey } from './secrets.ts';

export interface StoredPost {
  id: number;
  page: number;
  page_name: string;
  /** The branch of the page, not of the post. */
  page_branch: number | null;
  /** 0 when the page was withdrawn: then only managers see the post. */
  page_active: number;
  branch: number | null;
  author: number;
  role: string;
  author_name: string;
  text: string;
  files: string | null;
  /** 1 if the institute's website shows the post. */
  website: number;
  created: number;
  /** How many comments the post has. */
  comments: number;
  /** How many people love the post. */
  loves: number;
  /** 1 if the caller loves the post. */
  loved: number;
}
/** The posts that the caller can read. `cross join` makes SQLite read the posts first, in the order of their ids. */
export const postsSql = `
  select p.*, page.name page_name, page.branch page_branch, page.active page_active, a.role, ${authorNameSql} author_name,
    (select count(*) from post_comment c where c.post = p.id) comments,
    (select count(*) from post_love l where l.post = p.id) loves,
    exists (select 1 from post_love l where l.post = p.id and l.account = :account) loved
  from post p cross join community_page page on page.id = p.page join account a on a.id = p.author
    join person author on author.id = a.person
  where ${isPostVisibleSql}`;

export const postRow = (row: StoredPost): PostRow => ({
  id: String(row.id),
  key: signedKey('post', row.id),
  authorId: String(row.author),
  authorKey: signedKey('member', row.author),
  author: row.author_name,
  role: row.role,
  pageId: String(row.page),
  pageKey: signedKey('page', row.page),
  page: row.page_name,
  text: row.text,
  time: timeText(row.created),
  files: row.files,
  // Phones expect these two fields, but no post of this server is shared or personal.
  shared: false,
  personal: false,
  comments: row.comments,
  loves: row.loves,
  website: !!row.website,
  loved: !!row.loved,
});

/** The id of the post with this key. A phone without posts sends "0" as the key, which gives the id 0. */
export const postId = (key: string) => Number(idOfKey('post', key) ?? 0);

/**
 * All posts that are newer than the phone's newest one, whose key is `newestOnPhone`. If these are fewer than `least`,
 * older posts follow them.
 */
export function newestPosts(caller: Caller, newestOnPhone: string, least: number) {
  // For a phone without posts, this is an id above all others. No post then counts as newer, so it gets `least` posts.
  const newestId = postId(newestOnPhone) || idAboveAll;
  const { newer } = store.one<{ newer: number }>(
    `select count(*) newer from post p where ${isPostVisibleSql} and p.id > :newestId`,
    { ...sqlValues(caller), newestId },
  )!;
  return store
    .all<StoredPost>(`${postsSql} and page.active = 1 order by p.id desc limit :most`, {
      ...sqlValues(caller),
      most: Math.max(newer, least),
    })
    .map(postRow);
}

/**
 * Up to `most` posts that are older than the one with the key `anchor`, or the newest ones without an anchor. They are
 * from the pages with the keys `pages`, or from all pages when that list is empty. Managers get posts of a withdrawn
 * page only when they name it.
 */
export function olderPosts(caller: Caller, anchor: string | undefined, pages: readonly string[], most: number) {
  const ids = pages.map(key => Number(idOfKey('page', key) ?? 0));
  const before = anchor === undefined ? idAboveAll : postId(anchor);
  const isOnPagesSql = ids.length
    ? '(page.active = 1 or :manager) and p.page in (select cast(value as integer) from json_each(:pages))'
    : 'page.active = 1';
  return store
    .all<StoredPost>(`${postsSql} and p.id < :before and ${isOnPagesSql} order by p.id desc limit :most`, {
      ...sqlValues(caller),
      before,
      pages: JSON.stringify(ids),
      most,
    })
    .map(postRow);
}
/** The newest posts on a page. Only managers can find a withdrawn page, and they may read its posts. */
export const postsOn = (caller: Caller, page: Page, most: number) =>
  store
    .all<StoredPost>(`${postsSql} and p.page = :page order by p.id desc limit :most`, {
      ...sqlValues(caller),
      page: page.id,
      most,
    })
    .map(postRow);

/** Undefined when the caller may not see the post. */
const findPost = (caller: Caller, key: string) =>
  store.one<StoredPost>(`${postsSql} and p.id = :id and (page.active = 1 or :manager)`, {
    ...sqlValues(caller),
    id: postId(key),
  });
/** Returns a refusal when the post was deleted, and undefined when the caller may not see it. */
export const postByKey = (caller: Caller, key: string) => findPost(caller, key) ?? refusalIfDeleted('post', key);
/** A comment's id with its post. Undefined when the caller may not see the post. */
export function commentByKey(caller: Caller, key: string) {
  const id = Number(idOfKey('comment', key) ?? 0);
  const comment = store.one<{ post: number }>('select post from post_comment where id = ?', id);
  const post = comment && findPost(caller, signedKey('post', comment.post));
  return post && { id, post };
}
/** The post as a list of one. The list is empty when the caller may not see the post. */
export function postList(caller: Caller, key: string) {
  const post = findPost(caller, key);
  return post ? [postRow(post)] : [];
}
/** Whether the caller manages the page on which a post was written. */
export const managesPageOf = (caller: Caller, post: StoredPost) => managesPagesIn(caller, post.page_branch);

/** The reply after a change of loves or comments: how many of them the post has now. */
export const countReply = (table: 'post_love' | 'post_comment', post: number) =>
  store.one<{ count: number }>(`select count(*) count from ${table} where post = ?`, post)!;

interface NewPost {
  page: number;
  branch: number | null;
  text: string;
  files: string | null;
  time: number;
}
export const addPost = (caller: Caller, { page, branch, text, files, time }: NewPost) =>
  store.transaction(() => {
    const post = store.add('post', {
      page,
      organisation: caller.organisation,
      branch,
      author: caller.account,
      text,
      files,
      created: time,
    });
    recordNews(caller, { kind: 'post', post });
    return post;
  });
export const removePost = ({ id }: StoredPost) => store.run('delete from post where id = ?', id);
export const showOnWebsite = ({ id }: StoredPost, isShown: boolean) =>
  store.change('post', id, { website: Number(isShown) });
/** Saves that the caller loves a post. Returns false if this was saved before. */
export const love = ({ account }: Caller, { id }: StoredPost) =>
  !!store.addIfMissing('post_love', { post: id, account });

export const newestComment = ({ id }: StoredPost) =>
  store.one<{ id: number; author: number; text: string; created: number }>(
    'select id, author, text, created from post_comment where post = ? order by id desc',
    id,
  );
export const commentatorsOf = ({ id }: StoredPost) =>
  store.all<{ author: number }>('select distinct author from post_comment where post = ?', id).map(row => row.author);
/**
 * Adds a comment, and notifies the post's author and `others`, the accounts that have commented on the post before.
 * `recordNews` leaves out the caller.
 */
export const addComment = (
  caller: Caller,
  { id: post, author }: StoredPost,
  { text, time, others }: { text: string; time: number; others: readonly number[] },
) =>
  store.transaction(() => {
    const comment = store.add('post_comment', { post, author: caller.account, text, created: time });
    recordNews(caller, { kind: 'comment', post, comment, recipient: author });
    for (const recipient of others) recordNews(caller, { kind: 'laterComment', post, comment, recipient });
    return comment;
  });
export const commentsOn = ({ id }: StoredPost) =>
  store.all<{ id: number; author: number; name: string; text: string; created: number }>(
    `select c.id, c.author, ${authorNameSql} name, c.text, c.created
     from post_comment c join account a on a.id = c.author join person author on author.id = a.person
     where c.post = ? order by c.id`,
    id,
  );
export const removeComment = (id: number) => store.run('delete from post_comment where id = ?', id);
