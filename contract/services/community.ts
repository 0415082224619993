/** The community: an institute's pages and their posts, loves, comments and notifications. */
import { as, method, type Row, service } from '../service.ts';

/** How many posts come at a time; fewer end a list. */
export const batch = 15;
export const isMail = (text: string, longest = 50) =>
  text.length <= longest && /^[\w.%+-]+@[\w-]+(\.[\w-]+)*\.[a-z]{2,}$/i.test(text);
/** Text, link and picture of a post that shares a video stand in its text, joined by this. */
export const videoJoiner = '@kq0431ov@';

const posts =
  'id=postId key=xp authorId=byID authorKey=xb author=byName role=role pageId=groupId pageKey=xg page=groupName text=desc time=pstDt files=att? shared=shrFlg personal=isInd comments=cmtCnt loves=lvCnt website=wstat loved=lvd';
/** `kind`: "A" of a branch, "O" of all branches; `audience` and `owner` are ids of them. */
const pages =
  'id=groupId key=xg name=name authorId=byID author=byName text=desc time=groupDt kind=appType audience=appID state=isAct owner=orgId ownerType=orgType';
/** `kind`: "N" a new post, "L" a love, "C" a comment after one's own, "P" a comment on one's own post. */
const news = 'id=commentId key=xc postId=postId postKey=xp who=byName kind=comment time=cDt';
const comments = 'key=xc authorId=byID authorKey=xb author=byName text=comment time=cDt';
/** `branch` runs it; `reach` is the id of whom it is for: that branch, or the whole institute. */
const promotions = 'id branch reach colour heading subheading summary published';

export type PostRow = Row<typeof posts>;
export type PageRow = Row<typeof pages>;
export type PromotionRow = Row<typeof promotions>;
export type NewsRow = Row<typeof news>;
export type CommentRow = Row<typeof comments>;

const made = { xl: as<string>(), dt: as<string>() };
/** Changes of loves and comments answer how many there are now. */
const count = { count: as<number>() };

export const dwrCommunityGroupService = service('dwrCommunityGroupService', {
  getFriends: method('anyone', '$eovid $role[] $otype[] $oid[] $bid[] $sid[] $eovid[]', {
    dta: '_ name contact alternate? email? address? confirm key=xd1',
    access: as<string | null>(),
  }),
  updUserData: method('anyone', 'email alternate person $otype'),

  pollPost: method('anyone', '$eaccountid newest $hbid $bid $otype $role $oid', {
    xl: as<string>(),
    grpList: pages,
    prmtnList: promotions,
    postList: posts,
  }),
  getPost: method('anyone', 'key flag', { postList: posts, orgId: as<string>() }),
  /** Posts of the listed pages, or of all; with the flag "N" notifications before the one in `pages`. */
  loadMorePost: method('anyone', 'anchor pages[] flag flags[] $bid', { postList: posts, cmntList: news }),
  addPost: method(
    'staff',
    'pages:page[] names[] text files[] kinds[] shared $otype[] $eovid $name scope everyPage $bid $hbid owner',
    { lastInsertId: as<string>(), ...made, byName: as<string>() },
  ),
  deletePost: method('anyone', 'post:post'),
  updWstat: method('mShare', 'post:post shown'),

  updLvCnt: method('anyone', 'post:post action author $eovid $name $bid $otype', count),
  addCmnt: method('anyone', 'post:post text action author counted $eovid $name $bid $otype', { ...made, ...count }),
  getComment: method('anyone', 'post:post', { cmntList: comments }),
  delCmnt: method('mShare', 'comment:comment $eovid', count),
  getNotFirst: method('anyone', 'newest $eovid $bid', { cmntList: news }),

  addGroup: method('mShare', 'name text kind audience[] replies owner $eovid $otype $name', {
    lastInsertId: as<string>(),
    ...made,
  }),
  editGroup: method('mShare', 'name text kind audience[] replies page:page state $otype owner $eovid $name'),
  stopGroup: method('mShare', 'page:page action type'),
});
