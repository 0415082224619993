/** The posts of one person that the caller can see, and the files in them. */
import { type Attachment, readStoredList } from '../../contract/attachments.ts';
import { type FileKind, fileKind } from '../../contract/files.ts';
import type { PostedFile } from '../../contract/services/timelines.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { afterAll, isSeenSql, postId, postRow, postsSql, type StoredPost, sqlValues } from './community.ts';
import { opaque, reveal } from './secrets.ts';

const isByPersonSql = 'p.author = :author and p.id < :before and (page.active = 1 or :manager)';
/**
 * `anchor` is the key of the last post that the page shows. The reply continues after it, or begins with the newest.
 */
const valuesFor = (caller: Caller, person: string, anchor: string, most: number) => ({
  ...sqlValues(caller),
  author: reveal('member', person) ?? null,
  before: postId(anchor) || afterAll,
  most,
});

export const postsBy = (caller: Caller, person: string, anchor: string, most: number) =>
  store
    .all<StoredPost>(
      `${postsSql} and ${isByPersonSql} order by p.id desc limit :most`,
      valuesFor(caller, person, anchor, most),
    )
    .map(postRow);

const stripKinds = { pictures: ['image'], media: ['audio', 'video'], documents: ['file'] } as const;
export type FileStrip = keyof typeof stripKinds;
const isOfKind = ({ name }: Attachment, kind: FileStrip) =>
  (stripKinds[kind] as readonly FileKind[]).includes(fileKind(name));
/** How many posts are searched for files at most. */
const mostSearched = 1000;
/**
 * The files of one kind that a person posted, newest first. The last post's files are all returned, also when they are
 * more than asked for, because the next call continues behind that post.
 */
export function filesBy(caller: Caller, person: string, kind: FileStrip, anchor: string, least: number) {
  const posts = store.all<{ id: number; files: string }>(
    `select p.id, p.files from post p join community_page page on page.id = p.page
     where ${isSeenSql} and ${isByPersonSql} and p.files is not null order by p.id desc limit :most`,
    valuesFor(caller, person, anchor, mostSearched),
  );
  const found: PostedFile[] = [];
  for (const { id, files } of posts) {
    if (found.length >= least) break;
    const postKey = opaque('post', id);
    found.push(...readStoredList(files).flatMap(file => (isOfKind(file, kind) ? { ...file, key: postKey } : [])));
  }
  return found;
}
