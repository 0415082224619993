/**
 * The tables of pages, posts, comments and notifications. A page or post without a branch is for all branches. The
 * letters in the columns `kind` are listed in `contract/services/community.ts`: `pageKind` has those of pages, and
 * `postNewsKind` those of notifications.
 */
import { watchFiles } from './files.ts';

export const community = `
-- "main" is 1 for the page that a branch or institute has from the beginning. "replies" is 1 if members may reply, as
-- on all pages that the app makes today. "active" is 0 for a withdrawn page, which only managers see.
create table community_page(
  id integer primary key, organisation integer not null references organisation on delete cascade,
  branch integer references branch on delete cascade,
  kind text not null, main integer not null default 0, name text not null, text text not null default '',
  replies integer not null default 1, active integer not null default 1,
  author integer references account on delete set null, created integer not null);
create index community_page_in on community_page(organisation);
create index community_page_by_author on community_page(author) where author is not null;
create index community_page_by_branch on community_page(branch) where branch is not null;

-- "website" is 1 if the institute's website shows the post.
create table post(
  id integer primary key autoincrement, page integer not null references community_page on delete cascade,
  organisation integer not null references organisation on delete cascade,
  branch integer references branch on delete cascade,
  author integer not null references account on delete cascade, text text not null, files text,
  website integer not null default 0, created integer not null);
create index post_in on post(organisation, id);
create index post_on on post(page, id);
create index post_by_author on post(author);
create index post_by_branch on post(branch) where branch is not null;
${watchFiles({ table: 'post', filesIn: "coalesce(new.files, '')" })}

create table post_love(
  post integer not null references post on delete cascade, account integer not null references account on delete cascade,
  primary key (post, account)) without rowid;
create index post_love_by_account on post_love(account);
create table post_comment(
  id integer primary key autoincrement, post integer not null references post on delete cascade,
  author integer not null references account on delete cascade, text text not null, created integer not null);
create index post_comment_on on post_comment(post, id);
create index post_comment_by_author on post_comment(author);

-- Notifications. Those about a new post have an organisation and are for everybody who sees the post.
-- All others have a recipient.
create table post_news(
  id integer primary key autoincrement, kind text not null, post integer not null references post on delete cascade,
  comment integer references post_comment on delete cascade, actor integer not null references account on delete cascade,
  recipient integer references account on delete cascade,
  organisation integer references organisation on delete cascade, created integer not null);
create index post_news_for on post_news(recipient, id) where recipient is not null;
create index post_news_in on post_news(organisation, id) where organisation is not null;
create index post_news_on on post_news(post);
create index post_news_of on post_news(comment);
create index post_news_by_actor on post_news(actor);
`;
