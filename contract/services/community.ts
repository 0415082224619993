/** The community: an institute's pages and their posts, loves, comments and notifications. */
import { adds, as, type Row, reads, service, sets, takesBack } from '../service.ts';

/** How many posts come at a time; fewer end a list. */
export const batch = 15;
/** Letters of a comment: all those of a post are read at once. */
export const longestComment = 5000;
/** Text, link and picture of a post that shares a video stand in its text, joined by this. */
export const videoJoiner = '@kq0431ov@';

const posts =
  'id=postId key=xp authorId=byID authorKey=xb author=byName role=role pageId=groupId pageKey=xg page=groupName text=desc time=pstDt files=att? shared=shrFlg personal=isInd comments#=cmtCnt loves#=lvCnt website:yes=wstat loved:yes=lvd';
/** `kind`: "A" of a branch, "O" of all branches; `audience` and `owner` are ids of them. */
const pages =
  'id=groupId key=xg name=name authorId=byID author=byName text=desc time=groupDt kind=appType audience=appID active:A/B=isAct owner=orgId ownerType=orgType';
/** `kind`: "N" a new post, "L" a love, "C" a comment after one's own, "P" a comment on one's own post. */
const news = 'id=commentId key=xc postId=postId postKey=xp who=byName kind=comment time=cDt';
const comments = 'key=xc authorId=byID authorKey=xb author=byName text=comment time=cDt';
/** `branch` runs it; `reach` is the id of whom it is for: that branch, or the whole institute. */
const promotions = 'id branch reach colour heading subheading summary published:yes';

export type PostRow = Row<typeof posts>;
export type PageRow = Row<typeof pages>;
export type PromotionRow = Row<typeof promotions>;
export type NewsRow = Row<typeof news>;
export type CommentRow = Row<typeof comments>;

const made = { key: as<string>('xl'), time: as<string>('dt') };
/** Changes of loves and comments answer how many there are now. */
const count = { count: as<number>() };

export const communityService = service('dwrCommunityGroupService', {
  contacts: reads('getFriends', 'anyone', '$eovid $role[] $otype[] $oid[] $bid[] $sid[] $eovid[]', {
    people: 'dta: _ name contact alternate? email? address? confirm:1/0 key=xd1',
    access: as<string | null>(),
  }),
  changeContact: sets('updUserData', 'anyone', 'email alternate person $otype'),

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
    'pages:page[] names[] text files[] kinds[] shared $otype[] $eovid $name scope everyPage $bid $hbid owner',
    { id: as<string>('lastInsertId'), ...made, author: as<string>('byName') },
  ),
  deletePost: takesBack('deletePost', 'anyone', 'post:post'),
  showPostOnWebsite: sets('updWstat', 'share', 'post:post shown:yes'),

  lovePost: sets('updLvCnt', 'anyone', 'post:post action author $eovid $name $bid $otype', count),
  addComment: adds('addCmnt', 'anyone', 'post:post text action author counted $eovid $name $bid $otype', {
    ...made,
    ...count,
  }),
  comments: reads('getComment', 'anyone', 'post:post', { comments: `cmntList: ${comments}` }),
  deleteComment: takesBack('delCmnt', 'share', 'comment:comment $eovid', count),
  news: reads('getNotFirst', 'anyone', 'newest $eovid $bid', { news: `cmntList: ${news}` }),

  addPage: adds('addGroup', 'share', 'name text kind audience[] replies:yes owner $eovid $otype $name', {
    id: as<string>('lastInsertId'),
    ...made,
  }),
  changePage: sets(
    'editGroup',
    'share',
    'name text kind audience[] replies:yes page:page active:A/B $otype owner $eovid $name changed?',
  ),
  closePage: takesBack('stopGroup', 'share', 'page:page action:withdraw-S|publish-R|delete-D type'),
});
