/**
 * What one person posted in the community, with the files of it, and the posts of several pages at once. The app's
 * pages ask for none of it: they have the table of `community.ts`.
 */
import type { Attachment } from '../attachments.ts';
import { as, reads, service } from '../service.ts';
import { communityService } from './community.ts';

/** How many posts of a person come at a time. */
export const timelinePostsAtOnce = 25;
/** How many files of each kind stand over them; as many lead on to all. */
export const filesInStrip = 4;

/** `key`: what the next files are asked for with. */
export interface PostedFile extends Attachment {
  key: string;
}
const files = { id: 'surl', duration: 'dur', key: 'xi' };
const strip = (wire: string) => as<PostedFile[] | undefined>(wire, files);

const { methods } = communityService;
export const timelineService = service('dwrCommunityGroupService', {
  ...methods,
  post: reads('getPost', 'anyone', methods.post.params, {
    ...methods.post.reply,
    pictures: strip('imgList'),
    media: strip('vdoList'),
    documents: strip('fileList'),
  }),
  pages: reads('getGroup', 'anyone', '$eaccountid $role $eovid $otype $bid', { pages: methods.newPosts.reply.pages }),
  postsOfPages: reads('getPostI', 'anyone', 'pages[] flags[]', { posts: methods.post.reply.posts }),
  /** `media`: audio and video. */
  postedFiles: reads('getUsrFilesS', 'anyone', 'person kind:pictures-P|media-V|documents-F anchor', {
    files: as<PostedFile[]>('fileList', files),
  }),
});
