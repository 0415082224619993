/** Who sees, writes and manages what in the community, and who is told. */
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

/** Readers of these times expect a fraction of a second. */
export const timeText = (time: number) => `${wireTime(time)}.0`;

/** Without a branch it is for the whole institute. */
export interface Page {
  id: number;
  organisation: number;
  branch: number | null;
  kind: string;
  /** 1 for the page that its branch or institute had from the beginning. */
  main: number;
  name: string;
  text: string;
  active: number;
  author: number | null;
  created: number;
}

/** Runs the community: an administrator, or staff with the right to. */
export const isManager = (caller: Caller) => holds(caller, 'share');
/** Whether something is for the whole institute. A branch can have the same id: then the branch is meant. */
export const namesInstitute = ({ organisation, branch }: Caller, id: string) =>
  id === String(organisation) && id !== String(branch);
const runsPagesOf = (caller: Caller, branch: number | null) =>
  isManager(caller) && (branch === null || branch === caller.branch);
/** The main page of the institute is there for good. */
export const mayChangePage = (caller: Caller, { branch, main }: Page) =>
  runsPagesOf(caller, branch) && !(branch === null && main);
/** On pages of the head branch and of the whole institute nobody writes but those who run the community. */
export function mayWriteOn(caller: Caller, page: Page) {
  if (isManager(caller)) return true;
  const hasAccess = caller.access !== '' && caller.access !== 'NA';
  return !caller.student && hasAccess && page.branch !== null && page.branch !== caller.head;
}

/** Who asks, for the statements below. Withdrawn pages are only for those who run the community. */
export const sqlValues = (caller: Caller) => ({
  account: caller.account,
  organisation: caller.organisation,
  branch: caller.branch,
  manager: Number(isManager(caller)),
});
const authorNameSql = nameOfSql('n');

const pagesSql = `
  select g.*, ${authorNameSql} author_name from community_page g left join account a on a.id = g.author
    left join person n on n.id = a.person
  where g.organisation = :organisation and (g.branch is null or g.branch = :branch) and (g.active = 1 or :manager)`;

export function pagesOf(caller: Caller): PageRow[] {
  const rows = store.all<Page & { author_name: string }>(`${pagesSql} order by g.main desc, g.id`, sqlValues(caller));
  return rows.map(row => ({
    id: String(row.id),
    key: opaque('page', row.id),
    name: row.name,
    authorId: String(row.author ?? ''),
    author: row.author_name,
    text: row.text,
    time: timeText(row.created),
    kind: wordOf(pageKind, row.kind),
    audience: String(row.branch === null ? row.organisation : 0),
    active: !!row.active,
    owner: String(row.branch ?? row.organisation),
    ownerType: toOwnerType(caller.type, !!row.main),
  }));
}
const findPage = (caller: Caller, key: string) =>
  store.one<Page>(`${pagesSql} and g.id = :id`, { ...sqlValues(caller), id: reveal('page', key) ?? null });

/** The refusal that says so when a post or page was deleted. What is there, but not for the caller, gets no reason. */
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
  website: number;
  created: number;
  comments: number;
  loves: number;
  loved: number;
}
/** Whether a post `p` is for the caller's branch or for all of them. */
export const isSeenSql = `p.organisation = :organisation and (p.branch is null or p.branch = :branch)`;
export const postsSql = `
  select p.*, g.name page_name, g.branch page_branch, a.role, ${authorNameSql} author_name,
    (select count(*) from post_comment c where c.post = p.id) comments,
    (select count(*) from post_love l where l.post = p.id) loves,
    exists (select 1 from post_love l where l.post = p.id and l.account = :account) loved
  from post p cross join community_page g on g.id = p.page join account a on a.id = p.author
    join person n on n.id = a.person
  where ${isSeenSql}`;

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
  shared: false,
  personal: false,
  comments: row.comments,
  loves: row.loves,
  website: !!row.website,
  loved: !!row.loved,
});

/** In the place of an id before which posts or news are asked for. */
export const afterAll = Number.MAX_SAFE_INTEGER;
export const postId = (key: string) => Number(reveal('post', key) ?? 0);

/** Newest first: everything after a known post, and never fewer than fill a screen. */
export const newestPosts = (caller: Caller, known: string, least: number) =>
  store
    .all<StoredPost>(
      `${postsSql} and g.active = 1 order by p.id desc
       limit (select case when count(*) > :least then count(*) else :least end from post p
         where ${isSeenSql} and p.id > :known)`,
      { ...sqlValues(caller), known: postId(known) || afterAll, least },
    )
    .map(postRow);

/** Posts before a known one, or the newest, of all pages on view or of the named ones. */
export function olderPosts(caller: Caller, anchor: string | undefined, pages: readonly string[], most: number) {
  const ids = pages.map(key => Number(reveal('page', key) ?? 0));
  const before = anchor === undefined ? afterAll : postId(anchor);
  return store
    .all<StoredPost>(
      `${postsSql} and p.id < :anchor and (g.active = 1 or (:manager and :chosen))
       and (not :chosen or p.page in (select cast(value as integer) from json_each(:pages))) order by p.id desc limit :most`,
      { ...sqlValues(caller), anchor: before, pages: JSON.stringify(ids), chosen: Number(ids.length > 0), most },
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

/** A post that the caller may see. */
const findPost = (caller: Caller, key: string) =>
  store.one<StoredPost>(`${postsSql} and p.id = :id and (g.active = 1 or :manager)`, {
    ...sqlValues(caller),
    id: postId(key),
  });
export const postByKey = (caller: Caller, key: string) => findPost(caller, key) ?? refusalIfDeleted('post', key);
/** A comment with its post. */
export function commentByKey(caller: Caller, key: string) {
  const id = Number(reveal('comment', key) ?? 0);
  const comment = store.one<{ post: number }>('select post from post_comment where id = ?', id);
  const post = comment && findPost(caller, opaque('post', comment.post));
  return post && { id, post };
}
/** The post as a list, which is empty when it isn't there for the caller. */
export function postList(caller: Caller, key: string) {
  const post = findPost(caller, key);
  return post ? [postRow(post)] : [];
}
export const runsPageOf = (caller: Caller, post: StoredPost) => runsPagesOf(caller, post.page_branch);

interface News {
  kind: PostNewsKind;
  post: number;
  comment?: number;
  /** Left out: everybody who sees the post. */
  recipient?: number;
}
export function recordNews(caller: Caller, { kind, post, comment, recipient }: News) {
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
/** Newest first; `after` and `before` are keys of news that a page has. */
export function newsFor(
  caller: Caller,
  { after = '', before = '', most }: { after?: string; before?: string; most: number },
): NewsRow[] {
  const id = (key: string) => Number(reveal('news', key) ?? 0);
  const newestSql = (isForCallerSql: string) => `
    select * from (
      select e.id, e.kind, e.post, e.created, ${authorNameSql} who from post_news e cross join post p on p.id = e.post
        join community_page g on g.id = p.page join account a on a.id = e.actor join person n on n.id = a.person
      where ${isForCallerSql} and e.actor <> :account and e.id > :after and e.id < :before and ${isSeenSql}
        and (g.active = 1 or :manager)
      order by e.id desc limit :most) e`;
  const rows = store.all<{ id: number; kind: string; post: number; created: number; who: string }>(
    `${newestSql('e.recipient = :account')} union all ${newestSql('e.organisation = :organisation')} order by id desc limit :most`,
    { ...sqlValues(caller), after: id(after), before: id(before) || afterAll, most },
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

/** Has the devices of a branch, or of all branches, look for news. */
export function tellBranch({ type, organisation }: Caller, branch: number | null) {
  const place = branch === null ? { organisation } : { branch };
  notify([topicOf(type, { ...place, who: 'everybody' })], 'share');
}

const pauseMs = 5000;
/** Branches that heard of new counts just now, and whether there are newer ones. */
const resting = new Map<string, boolean>();
/** New counts are for everybody who sees the post: told at once, but a popular post must not keep all devices busy. */
export function tellReaders(caller: Caller, branch: number | null) {
  const readers = `${caller.organisation} ${branch}`;
  if (resting.has(readers)) {
    resting.set(readers, true);
    return;
  }
  resting.set(readers, false);
  tellBranch(caller, branch);
  setTimeout(() => {
    const more = resting.get(readers);
    resting.delete(readers);
    if (more) tellReaders(caller, branch);
  }, pauseMs).unref();
}
/** Has the devices of some accounts look for news. */
export const tellAccounts = ({ type }: Caller, accounts: Iterable<number>) =>
  notify(
    [...accounts].map(account => topicOf(type, { account })),
    'share',
  );

/* What is written */

export const countOf = (table: 'post_love' | 'post_comment', post: number) =>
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
/** Keeps one love of each person, however often it is sent, and answers whether it is new. */
export const love = ({ account }: Caller, { id }: StoredPost) =>
  !!store.addIfMissing('post_love', { post: id, account });

export const newestComment = ({ id }: StoredPost) =>
  store.one<{ id: number; author: number; text: string; created: number }>(
    'select id, author, text, created from post_comment where post = ? order by id desc',
    id,
  );
export const commentatorsOf = ({ id }: StoredPost) =>
  store.all<{ author: number }>('select distinct author from post_comment where post = ?', id).map(row => row.author);
/** `others`: who commented before, and hears of it as the post's author does. */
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
     from post_comment c join account a on a.id = c.author join person n on n.id = a.person
     where c.post = ? order by c.id`,
    id,
  );
export const removeComment = (id: number) => store.run('delete from post_comment where id = ?', id);

interface PageFields {
  reach: PageReach;
  name: string;
  text: string;
  replies: boolean;
}
export const reachOf = ({ branch }: Pick<Page, 'branch'>): PageReach => (branch === null ? 'institute' : 'branch');
/** The branch of a page that reaches so far. */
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
/** The page of the whole institute: there from the beginning, and called as the institute is. */
export function keepInstitutePage(organisation: number, name: string) {
  const page = { organisation, kind: letterOf(pageKind, 'institute'), main: 1 };
  if (store.change('community_page', page, { name })) return;
  store.addWithoutId('community_page', { ...page, name, created: now() });
}
/** Each branch has a page of its own too. Where it is called as its institute is, the page says what it is. */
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
export const switchPage = ({ id }: Page, isActive: boolean) =>
  store.change('community_page', id, { active: Number(isActive) });
