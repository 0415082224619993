/** The posts of one person that the caller can see, and the files in them. */
import { type Attachment, readStoredList } from '../../contract/attachments.ts';
import { type FileKind, fileKind } from '../../contract/files.ts';
import type { PostedFile } from '../../contract/services/timelines.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { idAboveAll, isPostVisibleSql, sqlValues } from './community.ts';
import { postId, postRow, postsSql, type StoredPost } from './community-posts.ts';
import { idOfKey, signedKey } from './secrets.ts';

/**
 * Whether a call asks for a post `p` on a community page `page`: it is by this author, and older than those that the
 * phone has. After a page was deactivated, only managers see its posts.
 */
const isRequestedSql = 'p.author = :author and p.id < :before and (page.active = 1 or :manager)';
/**
 * The values for the queries below. `anchor` is the key of the oldest post that the phone shows, and only older posts
 * are found. Without a valid key, the search begins with the newest post.
 */
const valuesFor = (caller: Caller, personKey: string, anchor: string, most: number) => ({
  ...sqlValues(caller),
  author: idOfKey('member', personKey) ?? null,
  before: postId(anchor) || idAboveAll,
  most,
});

export const postsBy = (caller: Caller, personKey: string, anchor: string, most: number) =>
  store
    .all<StoredPost>(
      `${postsSql} and ${isRequestedSql} order by p.id desc limit :most`,
      valuesFor(caller, personKey, anchor, most),
    )
    .map(postRow);

/** The three strips of files above a person's posts, and the kinds of files in each. */
const stripKinds = { pictures: ['image'], media: ['audio', 'video'], documents: ['file'] } as const;
export type FileStrip = keyof typeof stripKinds;
const belongsTo = (strip: FileStrip, { name }: Attachment) =>
  (stripKinds[strip] as readonly FileKind[]).includes(fileKind(name));
/** How many posts are searched for files at most. */
const mostSearched = 1000;
/**
 * The files that a person has posted, newest first, for one of the strips. `least` is the number of files to find. If
 * the last post has more files than are needed, all of them are returned, because the next call continues after that
 * post.
 */
export function filesBy(caller: Caller, personKey: string, strip: FileStrip, anchor: string, least: number) {
  const posts = store.all<{ id: number; files: string }>(
    `select p.id, p.files from post p join community_page page on page.id = p.page
     where ${isPostVisibleSql} and ${isRequestedSql} and p.files is not null order by p.id desc limit :most`,
    valuesFor(caller, personKey, anchor, mostSearched),
  );
  const postedFiles: PostedFile[] = [];
  for (const { id, files } of posts) {
    if (postedFiles.length >= least) break;
    const postKey = signedKey('post', id);
    const fitting = readStoredList(files).filter(file => belongsTo(strip, file));
    postedFiles.push(...fitting.map(file => ({ ...file, key: postKey })));
  }
  return postedFiles;
}
