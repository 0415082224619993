/** The community: an institute's pages and their posts, loves, comments and notifications. */
import type { WordOf } from '../kinds.ts';
import type { OrgType } from '../records.ts';
import { adds, as, columnList, type Row, reads, service, sets, takesBack } from '../service.ts';

/** The number of posts in a reply. Fewer mean that there are no older ones. */
export const postsAtOnce = 15;
/** What a phone sends as `newest` while it has no posts, or no notifications. */
export const noneOnPhone = '0';
/** The most characters of a comment. There is a limit because all comments of a post are loaded at once. */
export const longestComment = 5000;
/** Joins the title, the link and the picture within the `text` of a post that shares a video. */
export const videoJoiner = '@kq0431ov@';

const posts = columnList(
  'id=postId',
  'key=xp',
  'authorId=byID',
  'authorKey=xb',
  'author=byName',
  'role=role',
  /** The page on which the post was written. */
  'pageId=groupId',
  'pageKey=xg',
  'page=groupName',
  'text=desc',
  'time=pstDt',
  'files=att?',
  /** `shared` and `personal` are always false. */
  'shared:yes=shrFlg',
  'personal:I/G=isInd',
  'comments#=cmtCnt',
  'loves#=lvCnt',
  /** Whether the institute's website shows the post. */
  'website:yes=wstat',
  /** Whether the caller loves the post. */
  'loved:yes=lvd',
);

/** Whom a page is for. */
const reach = 'branch-A|institute-O' as const;
export type PageReach = WordOf<typeof reach>;
/** Some servers send the kind "main" for an institute's main page. Ours sends "institute". */
export const pageKind = `${reach}|main-X` as const;
/** Some servers also send pages of these kinds. They belong to other modules and are left out of all lists. */
export const hiddenKinds: readonly string[] = ['S', 'B', 'E', 'D'];
const pages = columnList(
  'id=groupId',
  'key=xg',
  'name=name',
  'authorId=byID',
  'author=byName',
  'text=desc',
  'time=groupDt',
  `kind:${pageKind}=appType`,
  /** The institute's id, or 0 for a page of one branch. */
  'audience=appID',
  'active:A/B=isAct',
  /** The id of the branch or institute that the page belongs to. */
  'owner=orgId',
  /** The institute's type, and whether this is a main page (`ownerTypeText`). */
  'ownerType=orgType',
);
/**
 * The institute's type, and whether the page is a main page, which each branch and the institute have from the
 * beginning. In a school, main pages have "S@Y" and other pages "S@N".
 */
export const ownerTypeText = (type: OrgType, isMain: boolean) => `${type}@${isMain ? 'Y' : 'N'}`;
export const isMainPage = ({ ownerType }: Pick<PageRow, 'ownerType'>) => ownerType.endsWith('@Y');
/** The institute's type, "S" of "S@Y". */
export const instituteTypeOf = ({ ownerType }: Pick<PageRow, 'ownerType'>) => ownerType.split('@')[0];

/** `love` and `comment` are about the reader's own post, `laterComment` about one that the reader has commented on. */
export const postNewsKind = 'post-N|love-L|comment-P|laterComment-C';
export type PostNewsKind = WordOf<typeof postNewsKind>;
const news = `id=commentId key=xc postId=postId postKey=xp who=byName kind:${postNewsKind}=comment time=cDt` as const;
const comments = 'key=xc authorId=byID authorKey=xb author=byName text=comment time=cDt';
/**
 * `branch` is the branch that has made the promotion. `reach` is the id of that branch if only its people see the
 * promotion, and the id of the institute if everybody does.
 */
const promotions = 'id branch reach colour heading subheading summary published:yes';

export type PostRow = Row<typeof posts>;
export type PageRow = Row<typeof pages>;
export type PromotionRow = Row<typeof promotions>;
export type NewsRow = Row<typeof news>;
export type CommentRow = Row<typeof comments>;

/** The `action` of every call that loves or comments. People can't take a love back. */
export const adding = 'A';

const pagesOfPost = 'pages:page[] names[]';
const contentOfPost = 'text files[] kinds:picture-P|media-V|document-F[]';
/** The key and the time of a new post, comment or page. */
const keyAndTime = { key: as<string>('xl'), time: as<string>('dt') };
/** The number of loves or comments that the post has after the call. */
const count = { count: as<number>() };

export const communityService = service('dwrCommunityGroupService', {
  /**
   * The caller's own details. Both the call and the reply have lists of one. `confirm` is true while the app asks the
   * person for a mail address. `access` has the rights of a member of staff.
   */
  ownDetails: reads('getFriends', 'anyone', '$eovid $role[] $otype[] $oid[] $bid[] $sid[] $eovid[]', {
    people: 'dta: _ name contact alternate? email? address? confirm:1/0 key=xd1',
    access: as<string | null>(),
  }),
  /** Changes the caller's own mail address. The app also sends `alternate` and `person`, which the server ignores. */
  changeOwnMail: sets('updUserData', 'anyone', 'email alternate person $otype'),

  /** `newest` is the key of the newest post that the phone has, or `noneOnPhone`. */
  newPosts: reads('pollPost', 'anyone', '$eaccountid newest $hbid $bid $otype $role $oid', {
    newest: as<string>('xl'),
    pages: `grpList: ${pages}`,
    promotions: `prmtnList: ${promotions}`,
    posts: `postList: ${posts}`,
  }),
  /**
   * The newest posts of a page or a person, or a single post: `keyType` says whose key is sent. For a page, `owner` is
   * the id of its branch or institute.
   */
  posts: reads('getPost', 'anyone', 'key keyType:page-P|post-N|person-I', {
    posts: `postList: ${posts}`,
    owner: as<string>('orgId'),
  }),
  /**
   * Older records than the phone has. `keyType` says of what, and whose keys are in `keys`:
   * - `pages`: posts on these pages, before the post `anchor`.
   * - `person`: posts by this person, before the post `anchor`.
   * - `news`: notifications before this one. `anchor` is not needed.
   *
   * The server ignores `each`.
   */
  olderPosts: reads(
    'loadMorePost',
    'anyone',
    'anchor keys[] keyType:pages-G|person-I|news-N each:pages-G|person-I[] $bid',
    {
      posts: `postList: ${posts}`,
      news: `cmntList: ${news}`,
    },
  ),
  /**
   * Adds the post to each of the pages. `owner` is the id of the branch or institute that it is for. The server doesn't
   * need `names`, `kinds`, `shared`, `severalPages` and `everyPage`.
   */
  addPost: adds(
    'addPost',
    'staff',
    `${pagesOfPost} ${contentOfPost} shared:yes $otype[] $eovid $name severalPages:I/G everyPage:yes $bid $hbid owner`,
    { id: as<string>('lastInsertId'), ...keyAndTime, author: as<string>('byName') },
  ),
  /** Authors delete their own posts. Whoever manages a page deletes any post on it. */
  deletePost: takesBack('deletePost', 'anyone', 'post:post'),
  showPostOnWebsite: sets('updWstat', 'share', 'post:post shown:yes'),

  /** `author` is the author of the post, whom the server finds by itself. */
  lovePost: sets('updLvCnt', 'anyone', 'post:post action author $eovid $name $bid $otype', count),
  /** `counted` is the number of comments that the phone expects afterwards. The server counts by itself. */
  addComment: adds('addCmnt', 'anyone', 'post:post text action author counted $eovid $name $bid $otype', {
    ...keyAndTime,
    ...count,
  }),
  comments: reads('getComment', 'anyone', 'post:post', { comments: `cmntList: ${comments}` }),
  deleteComment: takesBack('delCmnt', 'share', 'comment:postComment $eovid', count),
  /** `newest` is the key of the newest notification that the phone has, or `noneOnPhone`. */
  news: reads('getNotFirst', 'anyone', 'newest $eovid $bid', { news: `cmntList: ${news}` }),

  /**
   * `kind` says whom the page is for, as in `changePage`. The server ignores `audience` and `owner`, and the app always
   * sends true as `replies`.
   */
  addPage: adds('addGroup', 'share', `name text kind:${reach} audience[] replies:yes owner $eovid $otype $name`, {
    id: as<string>('lastInsertId'),
    ...keyAndTime,
  }),
  changePage: sets(
    'editGroup',
    'share',
    `name text kind:${reach} audience[] replies:yes page:page active:A/B $otype owner $eovid $name changed? seen[]`,
  ),
  /** Withdraws, publishes or deletes a page. The server ignores `instituteType`. */
  setPageState: takesBack('stopGroup', 'share', 'page:page action:withdraw-S|publish-R|delete-D instituteType'),
});
