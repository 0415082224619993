/**
 * The timeline of one person in the community, with the posted files, and the posts of several pages at once. Only the
 * workbench uses these methods: the app's own pages use `community.ts`.
 */
import type { Attachment } from '../attachments.ts';
import { as, reads, service } from '../service.ts';
import { communityService } from './community.ts';

/** The number of one person's posts that a call returns. For pages it returns fewer, `postsAtOnce`. */
export const timelinePostsAtOnce = 25;
/** The number of files of each kind that a timeline shows above its posts. A button opens the others. */
export const filesInStrip = 4;

export interface PostedFile extends Attachment {
  /** The key of the file's post. `postedFiles` takes it as its `anchor`, and returns the files of older posts. */
  key: string;
}
const fileFields = { id: 'surl', duration: 'dur', key: 'xi' };
const strip = (wireName: string) => as<PostedFile[] | undefined>(wireName, fileFields);

const { methods } = communityService;
export const timelineService = service('dwrCommunityGroupService', {
  ...methods,
  /** With the `keyType` "person", the reply also has the newest files that this person has posted. */
  posts: reads('getPost', 'anyone', methods.posts.params, {
    ...methods.posts.reply,
    pictures: strip('imgList'),
    media: strip('vdoList'),
    documents: strip('fileList'),
  }),
  pages: reads('getGroup', 'anyone', '$eaccountid $role $eovid $otype $bid', { pages: methods.newPosts.reply.pages }),
  /** `flags` needs an entry for each page, but the server ignores them. */
  postsOfPages: reads('getPostI', 'anyone', 'pages[] flags[]', { posts: methods.posts.reply.posts }),
  /** The kind `media` is audio and video. */
  postedFiles: reads('getUsrFilesS', 'anyone', 'person kind:pictures-P|media-V|documents-F anchor', {
    files: as<PostedFile[]>('fileList', fileFields),
  }),
});
