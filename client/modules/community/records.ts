/**
 * Posts and pages: one record of each, drawn wherever it appears, so that all its copies agree. Feeds are lists of ids.
 */
import { type Attachment, readStoredList } from '../../../contract/attachments.ts';
import {
  batch,
  type CommentRow,
  communityService,
  type PageRow,
  type PostRow,
  type PromotionRow,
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
  /** A love is on its way: it shows already, and goes again when the server says no. */
  loving: boolean;
  website: boolean;
  /** The comments on view. */
  thread: Comment[] | undefined;
  /** How many there are with the one that was sent and had no answer yet. */
  counted: number | undefined;
  /** The text is longer than what shows of it at first. */
  long: boolean;
  whole: boolean;
  /** When this device changed its counts last; replies to questions asked before don't know of it. */
  changed: number;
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

let turns = 0;
/** Orders questions and changes: a reply counts from when its question was asked. */
export const turn = () => ++turns;

const isWeb = (address = '') => /^https?:\/\//i.test(address);

export const isLoved = (post: Post) => post.loved || post.loving || state.loves.has(post.id);

/** A record of a row that the server sent or the device kept. */
export function toPost(row: PostRow): Post {
  const [text = '', link = '', picture = ''] = row.text.split(videoJoiner);
  return store({
    ...row,
    text,
    at: serverTime(row.time),
    files: readStoredList(row.files),
    video: isWeb(link) ? { link, picture: isWeb(picture) ? picture : '' } : undefined,
    loving: false,
    thread: undefined,
    counted: undefined,
    long: false,
    whole: false,
    changed: 0,
  });
}
const countsOf = ({ loves, comments, loved, website }: PostRow) => ({ loves, comments, loved, website });

/** Takes over what a reply holds and answers the ids, in its order. */
export function keepPosts(rows: readonly PostRow[], asked: number) {
  const kept = rows.filter(row => !deleted.has(row.id));
  for (const row of kept) {
    const known = posts.get(row.id);
    if (!known) posts.set(row.id, toPost(row));
    else if (known.changed < asked) Object.assign(known, countsOf(row));
  }
  return kept.map(row => row.id);
}
export function forgetPost(post: Post) {
  deleted.add(post.id);
  posts.delete(post.id);
  redraw();
  fillUp();
}
/** A feed that became short can't be scrolled: what is older comes by itself. */
export function fillUp() {
  for (const feed of [home, ...pageFeeds]) {
    if (postsOf(feed).length < batch) void loadOlder(feed);
  }
}

export interface Feed {
  /** Newest first. */
  ids: string[];
  /** Keys of the pages that it shows; none means all. */
  pages: string[];
  /** It shows what one person posted, whose key stands there in their place. */
  personal?: boolean;
  loading: boolean;
  /** There is nothing older. */
  ended: boolean;
  /** The key of the oldest post that it had, also once all are deleted. */
  oldest: string;
}
export const createFeed = (...pages: string[]): Feed =>
  store({ ids: [], pages, loading: false, ended: false, oldest: '' });
/** The feed of all pages. */
export const home = createFeed();
/** The feeds of the pages that are open. */
export const pageFeeds = new Set<Feed>();
export const postsOf = (feed: Feed) => feed.ids.flatMap(id => posts.get(id) ?? []);

/** Each post once, wherever it came from; later posts have higher ids. */
export function addTo(feed: Feed, ids: readonly string[]) {
  feed.ids = [...new Set([...feed.ids, ...ids])].sort((a, b) => Number(b) - Number(a));
  feed.oldest = postsOf(feed).at(-1)?.key ?? feed.oldest;
}

/** Puts new posts into the home feed and, where it is open, on their page. */
export function deliver(ids: readonly string[]) {
  addTo(home, ids);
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
  const asked = turn();
  const { pages } = feed;
  const of = WEB && feed.personal ? 'person' : 'pages';
  const reply = await quietly(community.olderPosts, { anchor, pages, of, each: pages.map(() => of) });
  feed.loading = false;
  if (!reply) return;
  feed.ended = !reply.posts.length;
  addTo(feed, keepPosts(reply.posts, asked));
}

/** Asks for more before the reader has come to the end. */
export const nearEnd = (load: () => unknown, ahead: number) => (event: Event) => {
  const { scrollTop, clientHeight, scrollHeight } = event.currentTarget as HTMLElement;
  if (scrollTop + clientHeight > scrollHeight - ahead) void load();
};
export const onScroll = (feed: Feed) => nearEnd(() => loadOlder(feed), 1000);
