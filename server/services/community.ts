/**
 * The handlers of the community and of the timelines, which share one method table. What callers may do depends on
 * their own rights and on the page or post that the call names.
 *
 * `tellBranch` and `tellAccounts` make open apps load what is new. `tellReaders` does the same after a love or a
 * comment, but only every few seconds. `alertPhones` shows a notification.
 */
import { isMail } from '../../contract/addresses.ts';
import { readStoredList, toFileText } from '../../contract/attachments.ts';
import { longestComment, type PageReach, postsAtOnce } from '../../contract/services/community.ts';
import { filesInStrip, timelinePostsAtOnce, timelineService } from '../../contract/services/timelines.ts';
import { isRefused } from '../../contract/uploads.ts';
import type { Caller } from '../domain/accounts.ts';
import { alertPhones } from '../domain/alerts.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { minute, now } from '../domain/clock.ts';
import {
  addPage,
  branchFor,
  changePage,
  isManager,
  mayChangePage,
  mayWriteOn,
  namesInstitute,
  pageByKey,
  pagesOf,
  reachOf,
  removePage,
  setPageActive,
  timeText,
} from '../domain/community.ts';
import { newsFor, recordNews, tellAccounts, tellBranch, tellReaders } from '../domain/community-news.ts';
import {
  addComment,
  addPost,
  commentatorsOf,
  commentsOn,
  countReply,
  love,
  managesPageOf,
  newestComment,
  newestPosts,
  olderPosts,
  postList,
  postsOn,
  removeComment,
  removePost,
  showOnWebsite,
} from '../domain/community-posts.ts';
import { fileOf } from '../domain/files.ts';
import { profileOf } from '../domain/profile.ts';
import { promotionsOf } from '../domain/promotions.ts';
import { forgetMail, hasProvedNumber, mailQuestionFor, sendLink } from '../domain/recovery.ts';
import { invalid, isRefusal, notAllowed, outdated, refuse } from '../domain/refusals.ts';
import { idOfKey, signedKey } from '../domain/secrets.ts';
import { type FileStrip, filesBy, postsBy } from '../domain/timelines.ts';
import { serve } from '../remoting.ts';

const maxFiles = 15;
/** The most notifications for a phone that has none yet, or that asks for older ones. */
const mostNews = 50;
/** The most notifications for a phone that asks for those since its newest one. */
const mostLaterNews = 1000;
const tooManyLinks = refuse('Too many mails were sent. Please try again tomorrow.');
/**
 * When the same comment comes again within this time, it is a retry after a lost reply. `answerOnce` doesn't recognise
 * the retry if the post's number of comments, which phones send too, has changed since.
 */
const retryTime = 5 * minute;

/** The anchor with which a list of posts or files begins with the newest one. */
const fromNewest = '';

/** Trims and checks the fields of the page form. Undefined when they are not valid. Calls name the reach `kind`. */
function readPage({ name, text, kind: reach }: { name: string; text: string; kind: PageReach }) {
  const trimmed = name.trim();
  if (trimmed.length < 3 || trimmed.length > 100 || text.length > 500) return undefined;
  return { name: trimmed, text, reach };
}

function isOwnFile(caller: Caller, id: string) {
  const file = fileOf(id);
  return file?.module === 'POST' && file.account === caller.account;
}

serve(timelineService, {
  ownDetails(caller) {
    const { other, address } = profileOf({ id: caller.account });
    const { mail, isAskedForMail } = mailQuestionFor(caller);
    return {
      people: [
        {
          name: caller.name,
          contact: caller.phone,
          alternate: other,
          email: mail,
          address,
          confirm: isAskedForMail,
          key: signedKey('member', caller.account),
        },
      ],
      access: caller.access || null,
    };
  },

  // Only the caller's own address changes, whomever the call names. A new one counts once the link in the mail that
  // is sent there has been opened.
  changeOwnMail(caller, { email }) {
    // Somebody who signed in with a portal password has not proved to own the phone number.
    if (!hasProvedNumber(caller)) return notAllowed;
    if (email && !isMail(email)) return invalid;
    if (!email) forgetMail(caller);
    else if (!sendLink(caller, email)) return tooManyLinks;
    return {};
  },

  newPosts(caller, { newest }) {
    const posts = newestPosts(caller, newest, postsAtOnce);
    return {
      // Without any post, the phone next asks for those after number 0.
      newest: posts[0]?.key ?? signedKey('post', 0),
      pages: pagesOf(caller),
      promotions: promotionsOf(caller),
      posts,
    };
  },

  posts(caller, { key, keyType }) {
    if (keyType === 'post') return { posts: postList(caller, key), owner: '' };
    if (keyType === 'person') {
      // A post can have several files, so there may be more than were asked for.
      const newestFiles = (kind: FileStrip) =>
        filesBy(caller, key, kind, fromNewest, filesInStrip).slice(0, filesInStrip);
      const posts = postsBy(caller, key, fromNewest, timelinePostsAtOnce);
      return {
        posts,
        owner: '',
        pictures: newestFiles('pictures'),
        media: newestFiles('media'),
        documents: newestFiles('documents'),
      };
    }
    const page = pageByKey(caller, key);
    if (!page) return notAllowed;
    // A deleted page has an error code of its own.
    if (isRefusal(page)) return page;
    return { posts: postsOn(caller, page, postsAtOnce), owner: String(page.branch ?? page.organisation) };
  },

  pages: caller => ({ pages: pagesOf(caller) }),
  // Without an anchor `olderPosts` returns the newest posts.
  postsOfPages: (caller, { pages }) => ({ posts: olderPosts(caller, undefined, pages, postsAtOnce) }),
  postedFiles: (caller, { person, kind, anchor }) => ({ files: filesBy(caller, person, kind, anchor, postsAtOnce) }),

  olderPosts(caller, { anchor, keys, keyType }) {
    if (keyType === 'pages') return { posts: olderPosts(caller, anchor, keys, postsAtOnce), news: [] };
    const [key = ''] = keys;
    if (keyType === 'person') return { posts: postsBy(caller, key, anchor, timelinePostsAtOnce), news: [] };
    // Here the key is that of the oldest notification on the phone.
    return { posts: [], news: newsFor(caller, { before: key, most: mostNews }) };
  },

  addPost(caller, { pages, text, files, owner }) {
    if (!pages.length) return invalid;
    if (!pages.every(page => mayWriteOn(caller, page))) return notAllowed;
    const attached = readStoredList(files);
    // Files are deleted with their post, so a post can only have files that its writer has uploaded.
    if (attached.some(({ id, name }) => !isOwnFile(caller, id) || isRefused(name))) return invalid;
    const isEmpty = !text.trim() && !attached.length;
    if (isEmpty || attached.length > maxFiles) return invalid;
    const isForAllBranches = namesInstitute(caller, owner) && isManager(caller);
    const branch = isForAllBranches ? null : caller.branch;
    const time = now();
    const storedFiles = attached.map(toFileText).join(',') || null;
    const post = { branch, text: text.trim(), files: storedFiles, time };
    const pageIds = new Set(pages.map(({ id }) => id));
    const postIds = [...pageIds].map(page => addPost(caller, { ...post, page }));
    const id = postIds.at(-1)!;
    tellBranch(caller, branch);
    const readers = branch === null ? { organisation: caller.organisation } : { branch };
    // Only managers see a withdrawn page, so nobody is alerted to a post there.
    if (pages.some(({ active }) => active))
      alertPhones('share', 'New post', [{ ...readers, who: 'everybody' }], { cause: caller.account });
    return {
      id: String(id),
      key: signedKey('post', id),
      time: timeText(time),
      author: signedKey('member', caller.account),
    };
  },

  deletePost(caller, { post }) {
    if (post.author !== caller.account && !managesPageOf(caller, post)) return notAllowed;
    removePost(post);
    tellBranch(caller, post.branch);
    return {};
  },

  showPostOnWebsite(caller, { post, shown }) {
    if (!managesPageOf(caller, post)) return notAllowed;
    showOnWebsite(post, shown);
    return {};
  },

  lovePost(caller, { post }) {
    const isNew = love(caller, post);
    // The author is told once, also when the call comes again after a lost reply.
    if (isNew) {
      recordNews(caller, { kind: 'love', post: post.id, recipient: post.author });
      tellAccounts(caller, [post.author]);
      tellReaders(caller, post.branch);
    }
    return countReply('post_love', post.id);
  },

  addComment(caller, { post, text }) {
    if (!text.trim() || text.length > longestComment) return invalid;
    const time = now();
    const replyAbout = (id: number, created: number) => ({
      key: signedKey('comment', id),
      time: timeText(created),
      ...countReply('post_comment', post.id),
    });
    const newest = newestComment(post);
    const isSameComment = newest?.author === caller.account && newest.text === text.trim();
    if (isSameComment && newest.created > time - retryTime) return replyAbout(newest.id, newest.created);
    // The caller may be one of them, but nobody is notified of a comment of their own.
    const otherCommentators = commentatorsOf(post).filter(account => account !== post.author);
    const id = addComment(caller, post, { text: text.trim(), time, others: otherCommentators });
    const recipients = [post.author, ...otherCommentators];
    tellAccounts(caller, recipients);
    // As with new posts, nobody is alerted to a comment on a withdrawn page.
    if (post.page_active) {
      const audience = recipients.map(account => ({ account }));
      alertPhones('share', 'New comment', audience, { cause: caller.account });
    }
    tellReaders(caller, post.branch);
    return replyAbout(id, time);
  },

  comments(_, { post }) {
    return {
      comments: commentsOn(post).map(row => ({
        key: signedKey('comment', row.id),
        authorId: row.author,
        authorKey: signedKey('member', row.author),
        author: row.name,
        text: row.text,
        time: timeText(row.created),
      })),
    };
  },

  deleteComment(caller, { comment: { id, post } }) {
    if (!managesPageOf(caller, post)) return notAllowed;
    removeComment(id);
    tellReaders(caller, post.branch);
    return countReply('post_comment', post.id);
  },

  /**
   * Phones show the first reply as it is, so it begins with the newest notification. Later replies begin with the
   * oldest, because phones put their notifications on top of the list one after the other.
   */
  news(caller, { newest }) {
    if (!idOfKey('news', newest)) return { news: newsFor(caller, { most: mostNews }) };
    return { news: newsFor(caller, { after: newest, most: mostLaterNews }).reverse() };
  },

  addPage(caller, sent) {
    const page = readPage(sent);
    if (!page) return invalid;
    const time = now();
    const id = addPage(caller, { ...page, replies: sent.replies }, time);
    tellBranch(caller, branchFor(caller, page.reach));
    return { id: String(id), key: signedKey('page', id), time: timeText(time) };
  },

  changePage(caller, { page, changed, seen, ...sent }) {
    if (!mayChangePage(caller, page)) return notAllowed;
    const entered = readPage(sent);
    if (!entered) return invalid;
    const stored = { name: page.name, text: page.text, reach: reachOf(page) };
    const merged = withSeenChanges(stored, entered, changed, seen);
    if (!merged) return outdated;
    changePage(caller, page, { ...merged, replies: sent.replies });
    const wasForAllBranches = page.branch === null;
    // If the page is only for one branch now, it has to leave the lists of the others, so they are told too.
    tellBranch(caller, wasForAllBranches ? null : branchFor(caller, merged.reach));
    return {};
  },

  setPageState(caller, { page, action }) {
    if (!mayChangePage(caller, page)) return notAllowed;
    if (action === 'delete') removePage(page);
    else setPageActive(page, action === 'publish');
    tellBranch(caller, page.branch);
    return {};
  },
});
