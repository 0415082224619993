/**
 * The posts and pages that were loaded. All screens draw the same record of a post, so a change shows on each of them.
 * A feed is a list of post ids.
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

let lastSequenceNumber = 0;
/**
 * Numbers calls and changes of posts together, in their order. When a post was changed after a call had begun, the
 * change has the higher number, and the call's reply is too old for this post.
 */
export const nextSequenceNumber = () => ++lastSequenceNumber;

export interface Comment extends CommentRow {
  writtenAt: Date;
}
/** The ids tell posts, authors and pages apart on this device. Calls send the signed keys instead. */
export interface Post
  extends Pick<PostRow, 'id' | 'key' | 'authorId' | 'authorKey' | 'author' | 'pageId' | 'pageKey' | 'page' | 'text'> {
  writtenAt: Date;
  files: readonly Attachment[];
  video: { link: string; picture: string } | undefined;
  loves: number;
  comments: number;
  /** Whether the person loves the post, as the server has stored it. */
  loved: boolean;
  /** True while a love is being sent. The heart is filled already, and empties again if the server refuses. */
  loving: boolean;
  /** Whether the institute's website shows the post. */
  website: boolean;
  /** The comments that are open below the post. */
  thread: Comment[] | undefined;
  /**
   * The call for a new comment also sends the number of comments that the post will have. This number is kept until a
   * reply comes, so that a retry repeats the same call.
   */
  countSent: number | undefined;
  /** Whether the text is too long to be shown whole at first. `read-more.ts` measures that once the text is on the page. */
  isLong: boolean;
  isUnfolded: boolean;
  /** The `nextSequenceNumber` of this device's last change to the post. */
  changeNumber: number;
}
export type Page = PageRow;

export const state = store({
  pages: [] as Page[],
  promotions: [] as PromotionRow[],
  /** The ids of the posts that were loved on this device. Its stored copies of posts can be older than the love. */
  lovedIds: new Set<string>(),
});
export const posts = new Map<string, Post>();
const deletedIds = new Set<string>();

const isWebAddress = (address = '') => /^https?:\/\//i.test(address);

export const isLoved = (post: Post) => post.loved || post.loving || state.lovedIds.has(post.id);

/** Makes a post from a row that the server has sent or the device has stored. */
export function toPost(row: PostRow): Post {
  // When a post shares a video, its text is followed by the addresses of the video and of its picture.
  const [text = '', link = '', picture = ''] = row.text.split(videoJoiner);
  return store({
    ...row,
    text,
    writtenAt: serverTime(row.time),
    files: readStoredList(row.files),
    video: isWebAddress(link) ? { link, picture: isWebAddress(picture) ? picture : '' } : undefined,
    loving: false,
    thread: undefined,
    countSent: undefined,
    isLong: false,
    isUnfolded: false,
    changeNumber: 0,
  });
}
/** The fields that can change after a post was written. */
const changingFieldsOf = ({ loves, comments, loved, website }: PostRow) => ({ loves, comments, loved, website });

/** Stores the posts of a reply and returns their ids in the same order. `callNumber` is the call's sequence number. */
export function keepPosts(rows: readonly PostRow[], callNumber: number) {
  const kept = rows.filter(row => !deletedIds.has(row.id));
  for (const row of kept) {
    const loadedPost = posts.get(row.id);
    if (!loadedPost) posts.set(row.id, toPost(row));
    else if (loadedPost.changeNumber < callNumber) Object.assign(loadedPost, changingFieldsOf(row));
  }
  return kept.map(row => row.id);
}
/** Removes a deleted post from all feeds. Replies that still have the post don't bring it back. */
export function forgetPost(post: Post) {
  deletedIds.add(post.id);
  posts.delete(post.id);
  redraw();
  fillShortFeeds();
}
/** Loads older posts for feeds that have become too short to be scrolled. Other feeds load them while scrolling. */
export function fillShortFeeds() {
  for (const feed of [homeFeed, ...pageFeeds]) {
    if (postsOf(feed).length < postsAtOnce) void loadOlder(feed);
  }
}

export interface Feed {
  /** The ids of the posts, newest first. */
  ids: string[];
  /** The keys of the pages whose posts the feed shows, or the key of one person. An empty list means all pages. */
  keys: string[];
  /** True if the key in `keys` is a person's. */
  isOfOnePerson?: boolean;
  loading: boolean;
  /** True when the server has no older posts. */
  ended: boolean;
  /** The key of the oldest post, with which older posts are requested. It stays even if all posts were deleted. */
  oldest: string;
}
export const createFeed = (...keys: string[]): Feed =>
  store({ ids: [], keys, loading: false, ended: false, oldest: '' });
/** The feed of all pages. */
export const homeFeed = createFeed();
/** The feeds of the pages that are open. */
export const pageFeeds = new Set<Feed>();
export const postsOf = (feed: Feed) => feed.ids.flatMap(id => posts.get(id) ?? []);

const oldestKeyOf = (feed: Feed) => postsOf(feed).at(-1)?.key ?? feed.oldest;

/** Adds posts to a feed, each only once. Later posts have higher ids, so the newest come first. */
export function addToFeed(feed: Feed, ids: readonly string[]) {
  feed.ids = [...new Set([...feed.ids, ...ids])].sort((a, b) => Number(b) - Number(a));
  feed.oldest = oldestKeyOf(feed);
}

/** Adds new posts to the home feed, and to the feeds of their pages if those are open. */
export function showInFeeds(ids: readonly string[]) {
  addToFeed(homeFeed, ids);
  for (const feed of pageFeeds) {
    const idsOfFeed = ids.filter(id => feed.keys.includes(posts.get(id)?.pageKey ?? ''));
    addToFeed(feed, idsOfFeed);
  }
}

export async function loadOlder(feed: Feed) {
  const anchor = oldestKeyOf(feed);
  if (!anchor || feed.loading || feed.ended) return;
  feed.loading = true;
  const callNumber = nextSequenceNumber();
  const { keys } = feed;
  const keyType = WEB && feed.isOfOnePerson ? 'person' : 'pages';
  // `each` repeats the type for every key. Our server ignores it.
  const call = { anchor, keys, keyType, each: keys.map(() => keyType) } as const;
  const reply = await quietly(community.olderPosts, call);
  feed.loading = false;
  if (!reply) return;
  feed.ended = !reply.posts.length;
  addToFeed(feed, keepPosts(reply.posts, callNumber));
}

/** A scroll handler that calls `load` when fewer than `minPixels` are left below the visible part. */
export const loadNearEnd = (load: () => unknown, minPixels: number) => (event: Event) => {
  const { scrollTop, clientHeight, scrollHeight } = event.currentTarget as HTMLElement;
  if (scrollTop + clientHeight > scrollHeight - minPixels) void load();
};
export const onScroll = (feed: Feed) => loadNearEnd(() => loadOlder(feed), 1000);
