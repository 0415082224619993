/** Who sees, writes and manages what in the community, and who is told. */
import { communityCodes } from '../../contract/codes.ts';
import { holds } from '../../contract/rights.ts';
import type { NewsRow, PageRow, PostRow } from '../../contract/services/community.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now, wireTime } from './clock.ts';
import { nameOf } from './names.ts';
import { notify } from './push.ts';
import { opaque, reveal } from './secrets.ts';

/** Readers of these times expect a fraction of a second. */
export const timeText = (time: number) => `${wireTime(time)}.0`;

export interface Page {
  id: number;
  organisation: number;
  branch: number | null;
  kind: string;
  main: number;
  name: string;
  text: string;
  active: number;
  author: number | null;
  created: number;
}

/** Runs the community: an administrator, or staff with the right to. */
export const isManager = (caller: Caller) => holds(caller, 'share');
/** Whom something is for, by its id. Those of branches and institutes may meet: then it is the branch that is meant. */
export const isWholeInstitute = ({ organisation, branch }: Caller, id: string) =>
  id === String(organisation) && id !== String(branch);
const runs = (caller: Caller, place: { branch: number | null }) =>
  isManager(caller) && (place.branch === null || place.branch === caller.branch);
/** The organisation's own page is there for good. */
export const mayChangePage = (caller: Caller, page: Page) =>
  runs(caller, page) && page.kind !== 'X' && !(page.kind === 'O' && page.main);
/** Pages of the head branch and of all branches belong to those who run the community. */
export function mayWriteOn(caller: Caller, page: Page) {
  if (isManager(caller)) return true;
  const hasAccess = caller.access !== '' && caller.access !== 'NA';
  return !caller.student && hasAccess && page.branch !== null && page.branch !== caller.head;
}

/** What a caller's queries are bound to. Withdrawn pages are only for those who run the community. */
export const scope = (caller: Caller) => ({
  account: caller.account,
  organisation: caller.organisation,
  branch: caller.branch,
  manager: Number(isManager(caller)),
});
const author = nameOf('n');

const pageQuery = `
  select g.*, ${author} author_name from community_page g left join account a on a.id = g.author
    left join person n on n.id = a.person
  where g.organisation = @organisation and (g.branch is null or g.branch = @branch) and (g.active = 1 or @manager)`;

export function pagesOf(caller: Caller): PageRow[] {
  const rows = store.all<Page & { author_name: string }>(`${pageQuery} order by g.main desc, g.id`, scope(caller));
  return rows.map(row => ({
    id: String(row.id),
    key: opaque('page', row.id),
    name: row.name,
    authorId: String(row.author ?? ''),
    author: row.author_name,
    text: row.text,
    time: timeText(row.created),
    kind: row.kind,
    audience: String(row.branch === null ? row.organisation : 0),
    active: !!row.active,
    owner: String(row.branch ?? row.organisation),
    ownerType: `${caller.type}@${row.main ? 'Y' : 'N'}`,
  }));
}
const findPage = (caller: Caller, key: string) =>
  store.one<Page>(`${pageQuery} and g.id = @id`, { ...scope(caller), id: reveal('page', key) ?? null });

/** Why somebody does not get a post or page: it was deleted, or it is not for them. */
function absent(kind: 'post' | 'page', key: string) {
  const id = reveal(kind, key);
  const table = kind === 'post' ? 'post' : 'community_page';
  if (!id || store.one(`select 1 from ${table} where id = ?`, id)) return undefined;
  return { errorCode: kind === 'post' ? communityCodes.postGone : communityCodes.pageGone };
}
export const pageByKey = (caller: Caller, key: string) => findPage(caller, key) ?? absent('page', key);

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
export const seenPosts = `p.organisation = @organisation and (p.branch is null or p.branch = @branch)`;
export const postQuery = `
  select p.*, g.name page_name, g.branch page_branch, a.role, ${author} author_name,
    (select count(*) from post_comment c where c.post = p.id) comments,
    (select count(*) from post_love l where l.post = p.id) loves,
    exists (select 1 from post_love l where l.post = p.id and l.account = @account) loved
  from post p cross join community_page g on g.id = p.page join account a on a.id = p.author
    join person n on n.id = a.person
  where ${seenPosts}`;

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
  shared: 'N',
  personal: 'G',
  comments: row.comments,
  loves: row.loves,
  website: !!row.website,
  loved: !!row.loved,
});

export const last = Number.MAX_SAFE_INTEGER;
export const postId = (key: string) => Number(reveal('post', key) ?? 0);

/** Newest first: everything after a known post, and never fewer than fill a screen. */
export const newestPosts = (caller: Caller, known: string, least: number) =>
  store
    .all<StoredPost>(
      `${postQuery} and g.active = 1 order by p.id desc
       limit (select case when count(*) > @least then count(*) else @least end from post p
         where ${seenPosts} and p.id > @known)`,
      { ...scope(caller), known: postId(known) || last, least },
    )
    .map(postRow);

/** Posts before a known one, or the newest, of all pages on view or of the named ones. */
export function olderPosts(caller: Caller, anchor: string | undefined, pages: readonly string[], most: number) {
  const ids = pages.map(key => Number(reveal('page', key) ?? 0));
  const before = anchor === undefined ? last : postId(anchor);
  return store
    .all<StoredPost>(
      `${postQuery} and p.id < @anchor and (g.active = 1 or (@manager and @chosen))
       and (not @chosen or p.page in (select cast(value as integer) from json_each(@pages))) order by p.id desc limit @most`,
      { ...scope(caller), anchor: before, pages: JSON.stringify(ids), chosen: Number(ids.length > 0), most },
    )
    .map(postRow);
}
export const postsOn = (caller: Caller, page: Page, most: number) =>
  store
    .all<StoredPost>(`${postQuery} and p.page = @page order by p.id desc limit @most`, {
      ...scope(caller),
      page: page.id,
      most,
    })
    .map(postRow);

/** A post that the caller may see. */
const findPost = (caller: Caller, key: string) =>
  store.one<StoredPost>(`${postQuery} and p.id = @id and (g.active = 1 or @manager)`, {
    ...scope(caller),
    id: postId(key),
  });
export const postByKey = (caller: Caller, key: string) => findPost(caller, key) ?? absent('post', key);
/** A comment with its post. */
export function commentByKey(caller: Caller, key: string) {
  const id = Number(reveal('comment', key) ?? 0);
  const comment = store.one<{ post: number }>('select post from post_comment where id = ?', id);
  const post = comment && findPost(caller, opaque('post', comment.post));
  return post && { id, post };
}
export const onePost = (caller: Caller, key: string) =>
  [findPost(caller, key)].flatMap(row => (row ? postRow(row) : []));
export const runsPost = (caller: Caller, post: StoredPost) => runs(caller, { branch: post.page_branch });

interface News {
  kind: 'N' | 'L' | 'C' | 'P';
  post: number;
  comment?: number;
  /** Left out: everybody who sees the post. */
  recipient?: number;
}
export function recordNews(caller: Caller, { kind, post, comment, recipient }: News) {
  if (recipient === caller.account) return;
  store.addWithoutId('post_news', {
    kind,
    post,
    comment,
    actor: caller.account,
    recipient,
    organisation: recipient === undefined ? caller.organisation : null,
    created: now(),
  });
}
/** Newest first, between two of them. */
export function newsOf(caller: Caller, after: string, before: string, most: number): NewsRow[] {
  const id = (key: string) => Number(reveal('news', key) ?? 0);
  const part = (mine: string) => `
    select * from (
      select e.id, e.kind, e.post, e.created, ${author} who from post_news e cross join post p on p.id = e.post
        join community_page g on g.id = p.page join account a on a.id = e.actor join person n on n.id = a.person
      where ${mine} and e.actor <> @account and e.id > @after and e.id < @before and ${seenPosts}
        and (g.active = 1 or @manager)
      order by e.id desc limit @most) e`;
  const rows = store.all<{ id: number; kind: string; post: number; created: number; who: string }>(
    `${part('e.recipient = @account')} union all ${part('e.organisation = @organisation')} order by id desc limit @most`,
    { ...scope(caller), after: id(after), before: id(before) || last, most },
  );
  return rows.map(row => ({
    id: String(row.id),
    key: opaque('news', row.id),
    postId: String(row.post),
    postKey: opaque('post', row.post),
    who: row.who,
    kind: row.kind,
    time: timeText(row.created),
  }));
}

/** Has the devices of a branch, or of all branches, look for news. */
export const tellBranch = ({ type, organisation }: Caller, branch: number | null) =>
  notify([branch === null ? `${type}O${organisation}A` : `${type}B${branch}A`], 'share');

const pause = 5000;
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
  }, pause).unref();
}
/** Has the devices of some accounts look for news. */
export const tellAccounts = ({ type }: Caller, accounts: Iterable<number>) =>
  notify(
    [...accounts].map(account => `${type}D${account}`),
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
    recordNews(caller, { kind: 'N', post });
    return post;
  });
export const removePost = ({ id }: StoredPost) => store.run('delete from post where id = ?', id);
export const showOnWebsite = ({ id }: StoredPost, isShown: boolean) =>
  store.run('update post set website = ? where id = ?', Number(isShown), id);
/** One love of each person, however often it is sent: whether it is new. */
export const love = ({ account }: Caller, { id }: StoredPost) =>
  !!store.run('insert into post_love(post, account) values (?, ?) on conflict do nothing', id, account);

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
    recordNews(caller, { kind: 'P', post, comment, recipient: author });
    for (const recipient of others) recordNews(caller, { kind: 'C', post, comment, recipient });
    return comment;
  });
export const commentsOn = ({ id }: StoredPost) =>
  store.all<{ id: number; author: number; name: string; text: string; created: number }>(
    `select c.id, c.author, ${author} name, c.text, c.created
     from post_comment c join account a on a.id = c.author join person n on n.id = a.person
     where c.post = ? order by c.id`,
    id,
  );
export const removeComment = (id: number) => store.run('delete from post_comment where id = ?', id);

interface PageFields {
  branch: number | null;
  kind: string;
  name: string;
  text: string;
  replies: boolean;
}
export const addPage = (caller: Caller, { branch, kind, name, text, replies }: PageFields, time: number) =>
  store.add('community_page', {
    organisation: caller.organisation,
    branch,
    kind,
    name,
    text,
    replies: Number(replies),
    author: caller.account,
    created: time,
  });
/** The page of the whole institute: there from the beginning, and called as the institute is. */
export function keepInstitutePage(organisation: number, name: string) {
  const mainPage = "organisation = ? and kind = 'O' and main = 1";
  if (store.run(`update community_page set name = ? where ${mainPage}`, name, organisation)) return;
  store.run(
    "insert into community_page(organisation, kind, main, name, created) values (?, 'O', 1, ?, ?)",
    organisation,
    name,
    now(),
  );
}
/** Each branch has a page of its own too. Where it is called as its institute is, the page says what it is. */
export const addBranchPage = (branch: number) =>
  store.run(
    `insert into community_page(organisation, branch, kind, main, name, created)
     select o.id, b.id, 'A', 1, case b.name when o.name then 'Main Branch' else b.name end, ?
     from branch b join organisation o on o.id = b.organisation where b.id = ?`,
    now(),
    branch,
  );
export const changePage = ({ id }: Page, { branch, kind, name, text, replies }: PageFields) =>
  store.run(
    'update community_page set branch = ?, kind = ?, name = ?, text = ?, replies = ? where id = ?',
    branch,
    kind,
    name,
    text,
    Number(replies),
    id,
  );
export const removePage = ({ id }: Page) => store.run('delete from community_page where id = ?', id);
export const switchPage = ({ id }: Page, isActive: boolean) =>
  store.run('update community_page set active = ? where id = ?', Number(isActive), id);
