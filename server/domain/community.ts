/**
 * The community's pages, posts and comments: who sees and changes them, and who is notified. The app's menu calls the
 * community "Share", and so do its right and its push messages.
 */
import { communityCodes } from '../../contract/codes.ts';
import { letterOf, wordOf } from '../../contract/kinds.ts';
import { holds } from '../../contract/rights.ts';
import {
  type NewsRow,
  type PageReach,
  type PageRow,
  type PostNewsKind,
  type PostRow,
  pageKind,
  postNewsKind,
  toOwnerType,
} from '../../contract/services/community.ts';
import { topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { nameOfSql } from './names.ts';
import { notify } from './push.ts';
import { opaque, reveal } from './secrets.ts';

/** A time as the community's calls have it, "2027-04-01 07:30:00.0". Phones expect the fraction of a second. */
export const timeText = (time: number) => `${wireTime(time)}.0`;

export interface Page {
  id: number;
  organisation: number;
  /** Null when the page is for the whole institute. */
  branch: number | null;
  /** The letter of a `pageKind`. */
  kind: string;
  /** 1 for the page that its branch or institute had from the beginning. */
  main: number;
  name: string;
  text: string;
  /** 0 when the page was withdrawn: then only managers see it. */
  active: number;
  author: number | null;
  created: number;
}

/** Whether the caller manages the community: administrators do, and staff with the right "share". */
export const isManager = (caller: Caller) => holds(caller, 'share');
/** Whether an id means the whole institute. When the caller's branch has the same id, the branch is meant. */
export const namesInstitute = ({ organisation, branch }: Caller, id: string) =>
  id === String(organisation) && id !== String(branch);
/** Whether the caller manages the pages of a branch, or with null those of the whole institute. */
const managesPagesIn = (caller: Caller, branch: number | null) =>
  isManager(caller) && (branch === null || branch === caller.branch);
/** The main page of the whole institute can't be changed or deleted. */
export const mayChangePage = (caller: Caller, { branch, main }: Page) =>
  managesPagesIn(caller, branch) && !(branch === null && main);
/** Staff write on pages of their branch. Only managers write on those of the head branch and of the whole institute. */
export function mayWriteOn(caller: Caller, page: Page) {
  if (isManager(caller)) return true;
  // The access of colleagues without any rights is "" or "NA".
  const hasAccess = caller.access !== '' && caller.access !== 'NA';
  return !caller.student && hasAccess && page.branch !== null && page.branch !== caller.head;
}

/** The caller's values for the queries below. Withdrawn pages are only shown to managers. */
export const sqlValues = (caller: Caller) => ({
  account: caller.account,
  organisation: caller.organisation,
  branch: caller.branch,
  manager: Number(isManager(caller)),
});
const authorNameSql = nameOfSql('author');

const pagesSql = `
  select page.*, ${authorNameSql} author_name from community_page page left join account a on a.id = page.author
    left join person author on author.id = a.person
  where page.organisation = :organisation and (page.branch is null or page.branch = :branch)
    and (page.active = 1 or :manager)`;

export function pagesOf(caller: Caller): PageRow[] {
  const rows = store.all<Page & { author_name: string }>(
    `${pagesSql} order by page.main desc, page.id`,
    sqlValues(caller),
  );
  return rows.map(row => ({
    id: String(row.id),
    key: opaque('page', row.id),
    name: row.name,
    authorId: String(row.author ?? ''),
    author: row.author_name,
    text: row.text,
    time: timeText(row.created),
    kind: wordOf(pageKind, row.kind),
    // "0" for a page of a single branch.
    audience: String(row.branch === null ? row.organisation : 0),
    active: !!row.active,
    owner: String(row.branch ?? row.organisation),
    ownerType: toOwnerType(caller.type, !!row.main),
  }));
}
const findPage = (caller: Caller, key: string) =>
  store.one<Page>(`${pagesSql} and page.id = :id`, { ...sqlValues(caller), id: reveal('page', key) ?? null });

/**
 * The refusal for a post or page that was deleted. Undefined when the record exists but the caller may not see it: the
 * caller then learns nothing about it.
 */
function refusalIfDeleted(kind: 'post' | 'page', key: string) {
  const id = reveal(kind, key);
  const table = kind === 'post' ? 'post' : 'community_page';
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return { errorCode: kind === 'post' ? communityCodes.postGone : communityCodes.pageGone };
}
export const pageByKey = (caller: Caller, key: string) => findPage(caller, key) ?? refusalIfDeleted('page', key);

export interface StoredPost {
  id: number;
  page: number;
  page_name: string;
  /** The branch of the page, not of the post. */
  page_branch: number | null;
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
/** Whether a post `p` is for the caller's branch, or for all branches of the institute. */
export const isPostVisibleSql = `p.organisation = :organisation and (p.branch is null or p.branch = :branch)`;
/** The posts that the caller can read. `cross join` makes SQLite read the posts first, in the order of their ids. */
export const postsSql = `
  select p.*, page.name page_name, page.branch page_branch, a.role, ${authorNameSql} author_name,
    (select count(*) from post_comment c where c.post = p.id) comments,
    (select count(*) from post_love l where l.post = p.id) loves,
    exists (select 1 from post_love l where l.post = p.id and l.account = :account) loved
  from post p cross join community_page page on page.id = p.page join account a on a.id = p.author
    join person author on author.id = a.person
  where ${isPostVisibleSql}`;

export const postRow = (row: StoredPost): PostRow => ({
  id: String(row.id),
  key: opaque('post', row.id),
  authorId: String(row.author),
  authorKey: opaque('member', row.author),
  author: row.author_name,
  role: row.role,
  pageId: String(row.page),
  pageKey: opaque('page', row.page),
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

/** Stands for an id after all others. A search for the records before it finds the newest ones. */
export const afterAll = Number.MAX_SAFE_INTEGER;
/** The id of the post with this key. A phone without posts sends "0" as the key, which gives the id 0. */
export const postId = (key: string) => Number(reveal('post', key) ?? 0);

/**
 * All posts that are newer than the phone's newest one, whose key is `newestOnPhone`. If these are fewer than `least`,
 * older posts follow them.
 */
export function newestPosts(caller: Caller, newestOnPhone: string, least: number) {
  // No post is newer than `afterAll`, so a phone without posts gets the newest ones, `least` in number.
  const newestId = postId(newestOnPhone) || afterAll;
  return store
    .all<StoredPost>(
      `${postsSql} and page.active = 1 order by p.id desc
       limit (select case when count(*) > :least then count(*) else :least end from post p
         where ${isPostVisibleSql} and p.id > :newestId)`,
      { ...sqlValues(caller), newestId, least },
    )
    .map(postRow);
}

/**
 * Up to `most` posts that are older than the one with the key `anchor`, or the newest ones without an anchor. They are
 * from the pages with the keys `pages`, or from all pages when that list is empty. Managers get posts of a withdrawn
 * page only when they name it.
 */
export function olderPosts(caller: Caller, anchor: string | undefined, pages: readonly string[], most: number) {
  const ids = pages.map(key => Number(reveal('page', key) ?? 0));
  const before = anchor === undefined ? afterAll : postId(anchor);
  const namesPages = Number(ids.length > 0);
  return store
    .all<StoredPost>(
      `${postsSql} and p.id < :before and (page.active = 1 or (:manager and :namesPages))
       and (not :namesPages or p.page in (select cast(value as integer) from json_each(:pages)))
       order by p.id desc limit :most`,
      { ...sqlValues(caller), before, pages: JSON.stringify(ids), namesPages, most },
    )
    .map(postRow);
}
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
export const postByKey = (caller: Caller, key: string) => findPost(caller, key) ?? refusalIfDeleted('post', key);
/** A comment's id with its post. Undefined when the caller may not see the post. */
export function commentByKey(caller: Caller, key: string) {
  const id = Number(reveal('comment', key) ?? 0);
  const comment = store.one<{ post: number }>('select post from post_comment where id = ?', id);
  const post = comment && findPost(caller, opaque('post', comment.post));
  return post && { id, post };
}
/** The post as a list of one. The list is empty when the caller may not see the post. */
export function postList(caller: Caller, key: string) {
  const post = findPost(caller, key);
  return post ? [postRow(post)] : [];
}
/** Whether the caller manages the page on which a post was written. */
export const managesPageOf = (caller: Caller, post: StoredPost) => managesPagesIn(caller, post.page_branch);

interface News {
  kind: PostNewsKind;
  post: number;
  comment?: number;
  /** The account that is notified. If there is none, everybody who sees the post is notified. */
  recipient?: number;
}
export function recordNews(caller: Caller, { kind, post, comment, recipient }: News) {
  // Nobody is notified of a love or comment of their own.
  if (recipient === caller.account) return;
  store.addWithoutId('post_news', {
    kind: letterOf(postNewsKind, kind),
    post,
    comment,
    actor: caller.account,
    recipient,
    organisation: recipient === undefined ? caller.organisation : null,
    created: now(),
  });
}
/**
 * The caller's notifications, newest first: those after the one with the key `after`, or before the one with the key
 * `before`.
 */
export function newsFor(
  caller: Caller,
  { after = '', before = '', most }: { after?: string; before?: string; most: number },
): NewsRow[] {
  const idOf = (key: string) => Number(reveal('news', key) ?? 0);
  const newestSql = (isForCallerSql: string) => `
    select * from (
      select n.id, n.kind, n.post, n.created, ${authorNameSql} who from post_news n cross join post p on p.id = n.post
        join community_page page on page.id = p.page join account a on a.id = n.actor
        join person author on author.id = a.person
      where ${isForCallerSql} and n.actor <> :account and n.id > :after and n.id < :before and ${isPostVisibleSql}
        and (page.active = 1 or :manager)
      order by n.id desc limit :most) n`;
  // News for the caller alone and news for everybody are read separately, so that each search can use its index.
  const rows = store.all<{ id: number; kind: string; post: number; created: number; who: string }>(
    `${newestSql('n.recipient = :account')} union all ${newestSql('n.organisation = :organisation')}
     order by id desc limit :most`,
    { ...sqlValues(caller), after: idOf(after), before: idOf(before) || afterAll, most },
  );
  return rows.map(row => ({
    id: String(row.id),
    key: opaque('news', row.id),
    postId: String(row.post),
    postKey: opaque('post', row.post),
    who: row.who,
    kind: wordOf(postNewsKind, row.kind),
    time: timeText(row.created),
  }));
}

/** Makes the devices of a branch ask for news. Null means all branches. */
export function tellBranch({ type, organisation }: Caller, branch: number | null) {
  const scope = branch === null ? { organisation } : { branch };
  notify([topicOf(type, { ...scope, who: 'everybody' })], 'share');
}

const pauseMs = 5000;
/** Branches that were told less than `pauseMs` ago. The value is true when counts have changed again since then. */
const pausing = new Map<string, boolean>();
/**
 * Makes the devices of everybody who sees a post ask for its new counts. A branch is told at once, then at most every 5
 * seconds: otherwise a popular post would keep all devices busy.
 */
export function tellReaders(caller: Caller, branch: number | null) {
  const readers = `${caller.organisation} ${branch}`;
  if (pausing.has(readers)) {
    pausing.set(readers, true);
    return;
  }
  pausing.set(readers, false);
  tellBranch(caller, branch);
  setTimeout(() => {
    const hasChangedAgain = pausing.get(readers);
    pausing.delete(readers);
    if (hasChangedAgain) tellReaders(caller, branch);
  }, pauseMs).unref();
}
/** Makes the devices of some accounts ask for news. */
export const tellAccounts = ({ type }: Caller, accounts: Iterable<number>) =>
  notify(
    [...accounts].map(account => topicOf(type, { account })),
    'share',
  );

/* Saving and deleting */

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
/** Adds a comment, and notifies the post's author and `others`, the accounts that have commented on the post before. */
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

interface PageFields {
  reach: PageReach;
  name: string;
  text: string;
  /** Whether members may reply. The app always sends true. The server stores it, but nothing depends on it. */
  replies: boolean;
}
export const reachOf = ({ branch }: Pick<Page, 'branch'>): PageReach => (branch === null ? 'institute' : 'branch');
/** The `branch` of a page with this reach: null for the whole institute. */
export const branchFor = ({ branch }: Caller, reach: PageReach) => (reach === 'institute' ? null : branch);
export const addPage = (caller: Caller, { reach, name, text, replies }: PageFields, time: number) =>
  store.add('community_page', {
    organisation: caller.organisation,
    branch: branchFor(caller, reach),
    kind: letterOf(pageKind, reach),
    name,
    text,
    replies: Number(replies),
    author: caller.account,
    created: time,
  });
/** Adds the main page of the whole institute, or renames it: it always has the institute's name. */
export function keepInstitutePage(organisation: number, name: string) {
  const page = { organisation, kind: letterOf(pageKind, 'institute'), main: 1 };
  if (store.change('community_page', page, { name })) return;
  store.addWithoutId('community_page', { ...page, name, created: now() });
}
/** Adds the main page of a new branch. Where branch and institute have one name, the branch's page is "Main Branch". */
export function addBranchPage(branch: number) {
  const { organisation, name, institute } = store.one<{ organisation: number; name: string; institute: string }>(
    `select o.id organisation, b.name, o.name institute
     from branch b join organisation o on o.id = b.organisation where b.id = ?`,
    branch,
  )!;
  store.addWithoutId('community_page', {
    organisation,
    branch,
    kind: letterOf(pageKind, 'branch'),
    main: 1,
    name: name === institute ? 'Main Branch' : name,
    created: now(),
  });
}
export const changePage = (caller: Caller, { id }: Page, { reach, name, text, replies }: PageFields) =>
  store.change('community_page', id, {
    branch: branchFor(caller, reach),
    kind: letterOf(pageKind, reach),
    name,
    text,
    replies: Number(replies),
  });
export const removePage = ({ id }: Page) => store.run('delete from community_page where id = ?', id);
export const setPageActive = ({ id }: Page, isActive: boolean) =>
  store.change('community_page', id, { active: Number(isActive) });
