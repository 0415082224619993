/** The community: an institute's pages and their posts, loves, comments and notifications. */
import type { Choice } from '../kinds.ts';
import type { OrgType } from '../records.ts';
import { adds, as, type Row, reads, service, sets, takesBack } from '../service.ts';

/** How many posts come at a time; fewer end a list. */
export const postsAtOnce = 15;
/** Letters of a comment: all those of a post are read at once. */
export const longestComment = 5000;
/** Text, link and picture of a post that shares a video stand in its text, joined by this. */
export const videoJoiner = '@kq0431ov@';

const posts =
  'id=postId key=xp authorId=byID authorKey=xb author=byName role=role pageId=groupId pageKey=xg page=groupName text=desc time=pstDt files=att? shared:yes=shrFlg personal:I/G=isInd comments#=cmtCnt loves#=lvCnt website:yes=wstat loved:yes=lvd';

/** Whom a page is for. */
const reach = 'branch-A|institute-O' as const;
export type PageReach = Choice<typeof reach>;
/** Some servers name the main page of an institute by a letter of its own, which ours never sends. */
export const pageKind = `${reach}|main-X` as const;
/** Such servers also send these letters: for pages that serve other parts of the system, and stand in no list. */
export const hiddenKinds: readonly string[] = ['S', 'B', 'E', 'D'];
/** `audience` and `owner` are ids of the branch or the institute; `toOwnerType` writes the last column. */
const pages =
  `id=groupId key=xg name=name authorId=byID author=byName text=desc time=groupDt kind:${pageKind}=appType audience=appID active:A/B=isAct owner=orgId ownerType=orgType` as const;
/** The type of the institute, and whether this is the page that it or its branch had from the beginning: "S@Y". */
export const toOwnerType = (type: OrgType, isMain: boolean) => `${type}@${isMain ? 'Y' : 'N'}`;
export const isMainPage = ({ ownerType }: Pick<PageRow, 'ownerType'>) => ownerType.endsWith('@Y');
export const typeOfOwner = ({ ownerType }: Pick<PageRow, 'ownerType'>) => ownerType.split('@')[0];

/** A new post; a love or a comment on one's own post; a comment on a post that one has commented too. */
export const postNewsKind = 'post-N|love-L|comment-P|laterComment-C';
export type PostNewsKind = Choice<typeof postNewsKind>;
const news = `id=commentId key=xc postId=postId postKey=xp who=byName kind:${postNewsKind}=comment time=cDt` as const;
const comments = 'key=xc authorId=byID authorKey=xb author=byName text=comment time=cDt';
/** `branch` runs it; `reach` is the id of whom it is for: that branch, or the whole institute. */
const promotions = 'id branch reach colour heading subheading summary published:yes';

export type PostRow = Row<typeof posts>;
export type PageRow = Row<typeof pages>;
export type PromotionRow = Row<typeof promotions>;
export type NewsRow = Row<typeof news>;
export type CommentRow = Row<typeof comments>;

/** What a call says of a love or a comment: a page takes none back. */
export const adding = 'A';

const made = { key: as<string>('xl'), time: as<string>('dt') };
/** Changes of loves and comments answer how many there are now. */
const count = { count: as<number>() };

export const communityService = service('dwrCommunityGroupService', {
  contacts: reads('getFriends', 'anyone', '$eovid $role[] $otype[] $oid[] $bid[] $sid[] $eovid[]', {
    people: 'dta: _ name contact alternate? email? address? confirm:1/0 key=xd1',
    access: as<string | null>(),
  }),
  /** Changes the caller's own mail address. Pages send the other two as well, and the server leaves them alone. */
  changeOwnMail: sets('updUserData', 'anyone', 'email alternate person $otype'),

  newPosts: reads('pollPost', 'anyone', '$eaccountid newest $hbid $bid $otype $role $oid', {
    newest: as<string>('xl'),
    pages: `grpList: ${pages}`,
    promotions: `prmtnList: ${promotions}`,
    posts: `postList: ${posts}`,
  }),
  post: reads('getPost', 'anyone', 'key of:page-P|post-N|person-I', {
    posts: `postList: ${posts}`,
    owner: as<string>('orgId'),
  }),
  /** Posts of the listed pages, or of the person there; or the notifications before the one there. */
  olderPosts: reads(
    'loadMorePost',
    'anyone',
    'anchor pages[] of:pages-G|person-I|news-N each:pages-G|person-I[] $bid',
    {
      posts: `postList: ${posts}`,
      news: `cmntList: ${news}`,
    },
  ),
  addPost: adds(
    'addPost',
    'staff',
    'pages:page[] names[] text files[] kinds:picture-P|media-V|document-F[] shared:yes $otype[] $eovid $name severalPages:I/G everyPage:yes $bid $hbid owner',
    { id: as<string>('lastInsertId'), ...made, author: as<string>('byName') },
  ),
  deletePost: takesBack('deletePost', 'anyone', 'post:post'),
  showPostOnWebsite: sets('updWstat', 'share', 'post:post shown:yes'),

  /** Loves and comments are always `adding`; the server knows the author. */
  lovePost: sets('updLvCnt', 'anyone', 'post:post action author $eovid $name $bid $otype', count),
  addComment: adds('addCmnt', 'anyone', 'post:post text action author counted $eovid $name $bid $otype', {
    ...made,
    ...count,
  }),
  comments: reads('getComment', 'anyone', 'post:post', { comments: `cmntList: ${comments}` }),
  deleteComment: takesBack('delCmnt', 'share', 'comment:comment $eovid', count),
  news: reads('getNotFirst', 'anyone', 'newest $eovid $bid', { news: `cmntList: ${news}` }),

  addPage: adds('addGroup', 'share', `name text kind:${reach} audience[] replies:yes owner $eovid $otype $name`, {
    id: as<string>('lastInsertId'),
    ...made,
  }),
  changePage: sets(
    'editGroup',
    'share',
    `name text kind:${reach} audience[] replies:yes page:page active:A/B $otype owner $eovid $name changed?`,
  ),
  closePage: takesBack('stopGroup', 'share', 'page:page action:withdraw-S|publish-R|delete-D type'),
});
