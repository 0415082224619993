/**
 * Posts and pages: one record of each, drawn wherever it appears, so that all its copies agree. Feeds are lists of ids.
 */
import { type Attachment, readStoredList } from '../../../contract/attachments.ts';
import {
  type CommentRow,
  communityService,
  type PageRow,
  type PostRow,
  type PromotionRow,
  postsAtOnce,
  videoJoiner,
} from '../../../contract/services/community.ts';
import { serviceOf } from '../../frame/server.ts';
import { quietly } from '../../kit/ask.ts';
import { serverTime } from '../../kit/dates.ts';
import { redraw, store } from '../../kit/draw.ts';

export const community = serviceOf(communityService);

export interface Comment extends CommentRow {
  at: Date;
}
export interface Post
  extends Pick<PostRow, 'id' | 'key' | 'authorId' | 'authorKey' | 'author' | 'pageId' | 'pageKey' | 'page' | 'text'> {
  at: Date;
  files: readonly Attachment[];
  video: { link: string; picture: string } | undefined;
  loves: number;
  comments: number;
  /** The server knows that this person loves it. */
  loved: boolean;
  /** A love is on its way: the heart is filled already, and empties again when the server says no. */
  loving: boolean;
  website: boolean;
  /** The comments on view. */
  thread: Comment[] | undefined;
  /** How many comments there are with the one that was sent and had no answer yet. */
  countSent: number | undefined;
  /** The text is longer than what shows of it at first. */
  isLong: boolean;
  isUnfolded: boolean;
  /** The number of the last change that this device made to the counts: older replies don't know of it. */
  changedAt: number;
}
export type Page = PageRow;

export const state = store({
  pages: [] as Page[],
  promotions: [] as PromotionRow[],
  /** Ids of posts that this device remembers as loved. */
  loves: new Set<string>(),
});
export const posts = new Map<string, Post>();
const deleted = new Set<string>();

let lastNumber = 0;
/** Numbers questions and changes in their order: a reply knows nothing of what was changed after its question. */
export const nextNumber = () => ++lastNumber;

const isWebAddress = (address = '') => /^https?:\/\//i.test(address);

export const isLoved = (post: Post) => post.loved || post.loving || state.loves.has(post.id);

/** A record of a row that the server sent or the device kept. */
export function toPost(row: PostRow): Post {
  const [text = '', link = '', picture = ''] = row.text.split(videoJoiner);
  return store({
    ...row,
    text,
    at: serverTime(row.time),
    files: readStoredList(row.files),
    video: isWebAddress(link) ? { link, picture: isWebAddress(picture) ? picture : '' } : undefined,
    loving: false,
    thread: undefined,
    countSent: undefined,
    isLong: false,
    isUnfolded: false,
    changedAt: 0,
  });
}
const countsOf = ({ loves, comments, loved, website }: PostRow) => ({ loves, comments, loved, website });

/** Keeps the posts of a reply to question number `asked`, and answers their ids in the same order. */
export function keepPosts(rows: readonly PostRow[], asked: number) {
  const kept = rows.filter(row => !deleted.has(row.id));
  for (const row of kept) {
    const known = posts.get(row.id);
    if (!known) posts.set(row.id, toPost(row));
    else if (known.changedAt < asked) Object.assign(known, countsOf(row));
  }
  return kept.map(row => row.id);
}
export function forgetPost(post: Post) {
  deleted.add(post.id);
  posts.delete(post.id);
  redraw();
  fillShortFeeds();
}
/** Older posts come while somebody scrolls. A feed that became too short for that gets them here. */
export function fillShortFeeds() {
  for (const feed of [homeFeed, ...pageFeeds]) {
    if (postsOf(feed).length < postsAtOnce) void loadOlder(feed);
  }
}

export interface Feed {
  /** Newest first. */
  ids: string[];
  /** Keys of the pages that it shows; none means all. */
  pages: string[];
  /** The feed of one person: `pages` has the key of that person. */
  personal?: boolean;
  loading: boolean;
  /** The server has nothing older. */
  ended: boolean;
  /** The key of the oldest post that it had, also once all are deleted. */
  oldest: string;
}
export const createFeed = (...pages: string[]): Feed =>
  store({ ids: [], pages, loading: false, ended: false, oldest: '' });
/** The feed of all pages. */
export const homeFeed = createFeed();
/** The feeds of the pages that are open. */
export const pageFeeds = new Set<Feed>();
export const postsOf = (feed: Feed) => feed.ids.flatMap(id => posts.get(id) ?? []);

/** Each post once, wherever it came from; later posts have higher ids. */
export function addTo(feed: Feed, ids: readonly string[]) {
  feed.ids = [...new Set([...feed.ids, ...ids])].sort((a, b) => Number(b) - Number(a));
  feed.oldest = postsOf(feed).at(-1)?.key ?? feed.oldest;
}

/** Puts new posts into the home feed and, where it is open, on their page. */
export function showInFeeds(ids: readonly string[]) {
  addTo(homeFeed, ids);
  for (const feed of pageFeeds) {
    addTo(
      feed,
      ids.filter(id => feed.pages.includes(posts.get(id)?.pageKey ?? '')),
    );
  }
}

export async function loadOlder(feed: Feed) {
  const anchor = postsOf(feed).at(-1)?.key ?? feed.oldest;
  if (!anchor || feed.loading || feed.ended) return;
  feed.loading = true;
  const asked = nextNumber();
  const { pages } = feed;
  const of = WEB && feed.personal ? 'person' : 'pages';
  const reply = await quietly(community.olderPosts, { anchor, pages, of, each: pages.map(() => of) });
  feed.loading = false;
  if (!reply) return;
  feed.ended = !reply.posts.length;
  addTo(feed, keepPosts(reply.posts, asked));
}

/** Loads more before the reader has come to the end; `ahead` in pixels. */
export const nearEnd = (load: () => unknown, ahead: number) => (event: Event) => {
  const { scrollTop, clientHeight, scrollHeight } = event.currentTarget as HTMLElement;
  if (scrollTop + clientHeight > scrollHeight - ahead) void load();
};
export const onScroll = (feed: Feed) => nearEnd(() => loadOlder(feed), 1000);
