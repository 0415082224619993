/** The videos that an institute shows to its people, in categories, and what the public video site says of them. */
import { adds, as, type Row, reads, service, sets, takesBack } from '../service.ts';

/** `reach`: "B" the branch, "O" the institute. `audience`: "A" all, "S" students, "E" staff, "X" who runs the community. */
const categories = 'id name reach watched? video? videos# audience language key=xd1';
/** `video` names it at the site. `published` in the app, `website` on the institute's. */
const videos = 'id video title time picture published:yes website:yes category';
export type VideoCategory = Row<typeof categories>;
export type LibraryVideo = Row<typeof videos>;

const made = { id: as<number>('lastInsertId') };
/** What the site says, as its own text; `contract/video-links.ts` reads it. */
const site = { found: as<string>('xl') };

const category = 'name:words100 language:text50 audience:A|S|E|X reach:B|O';

export const videoService = service('dwrCommunityGroupService', {
  siteData: reads('getYtubeDta', 'staff', 'video', site),

  categories: reads('getVdoCat', 'anyone', '$bid $oid $otype place? $role $eovid', {
    categories: `schRes: ${categories}`,
  }),
  addCategory: adds('addVdoCat', 'share', `$bid $oid $otype ${category} place?`, {
    ...made,
    ...site,
  }),
  changeCategory: sets('updVdoCat', 'share', `$bid $oid ${category} place? id:videoCategory changed? seen[]`),
  deleteCategory: takesBack('delVdoCat', 'share', 'id:videoCategory place?'),

  videos: reads('getVdoUrl', 'anyone', 'category:videoCategory place? $role audience?', {
    videos: `schRes: ${videos}`,
  }),
  watch: sets('updCurVdo', 'anyone', 'category? id:libraryVideo $eovid video?', site),
  addVideo: adds('addVdoUrl', 'share', 'category:videoCategory video title:words200 picture? place?', made),
  changeVideo: sets('updVdoUrl', 'share', 'video title:words200 picture? place? id:libraryVideo changed? seen[]'),
  /** `place`: "W" the app, "WB" the website. */
  publishVideo: sets('updVdoUrlStat', 'share', 'published:yes place id:libraryVideo'),
  deleteVideo: takesBack('delVdoUrl', 'share', 'id:libraryVideo place?'),
});
