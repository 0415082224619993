/** Tells people of new posts, comments and loves in the community. */
import { letterOf, wordOf } from '../../contract/kinds.ts';
import { type NewsRow, type PostNewsKind, postNewsKind } from '../../contract/services/community.ts';
import { topicOf } from '../../contract/topics.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { authorNameSql, idAboveAll, isPostVisibleSql, sqlValues, timeText } from './community.ts';
import { notify } from './push.ts';
import { idOfKey, signedKey } from './secrets.ts';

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
  const idOf = (key: string) => Number(idOfKey('news', key) ?? 0);
  // `cross join` makes SQLite read the news first.
  const newestWhere = (isForCallerSql: string) =>
    store.all<{ id: number; kind: string; post: number; created: number; who: string }>(
      `select n.id, n.kind, n.post, n.created, ${authorNameSql} who
       from post_news n cross join post p on p.id = n.post join community_page page on page.id = p.page
         join account a on a.id = n.actor join person author on author.id = a.person
       where ${isForCallerSql} and n.actor <> :account and n.id > :after and n.id < :before
         and ${isPostVisibleSql} and (page.active = 1 or :manager)
       order by n.id desc limit :most`,
      { ...sqlValues(caller), after: idOf(after), before: idOf(before) || idAboveAll, most },
    );
  // Two searches, so that each can use its index.
  const forCallerAlone = newestWhere('n.recipient = :account');
  const forEverybody = newestWhere('n.organisation = :organisation');
  const newestFirst = [...forCallerAlone, ...forEverybody].sort((one, other) => other.id - one.id);
  return newestFirst.slice(0, most).map(row => ({
    id: String(row.id),
    key: signedKey('news', row.id),
    postId: String(row.post),
    postKey: signedKey('post', row.post),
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
