/**
 * An institute's library of videos, which are sorted into categories. The videos themselves are at a public video site.
 */
import type { WordOf } from '../kinds.ts';
import { adds, as, type Row, reads, service, sets, takesBack } from '../service.ts';

/** Whom a category's videos are for. Managers are the people who run the community. */
export const videoAudience = 'everybody-A|students-S|staff-E|managers-X';
export type VideoAudience = WordOf<typeof videoAudience>;
/** Whether only the people of one branch see a category, or those of the whole institute. */
export const videoReach = 'branch-B|institute-O';

/**
 * `watched` is true if the caller has watched a video of the category, and otherwise null. `lastWatched` is the id of
 * the video that the caller watched last. `key` is the category's id once more.
 */
const categories =
  `id name reach:${videoReach} watched:yes? lastWatched? videos# audience:${videoAudience} language key=xd1` as const;
/**
 * `id` is the video's id in the library, `video` its id at the public video site. `published` tells whether the app
 * shows the video, `website` whether the institute's website does.
 */
const videos = 'id video title time picture published:yes website:yes category';
export type VideoCategory = Row<typeof categories>;
export type LibraryVideo = Row<typeof videos>;

const addedId = { id: as<number>('lastInsertId') };
/** What the video site says about a video, as JSON for `readSiteData`. */
const siteReply = { siteData: as<string>('xl') };

/** The fields of the form for a category. */
const categoryParams = `name:words100 language:text50 audience:${videoAudience} reach:${videoReach}` as const;

export const videoService = service('dwrCommunityGroupService', {
  siteData: reads('getYtubeDta', 'staff', 'video', siteReply),

  categories: reads('getVdoCat', 'anyone', '$bid $oid $otype unused? $role $eovid', {
    categories: `schRes: ${categories}`,
  }),
  addCategory: adds('addVdoCat', 'share', `$bid $oid $otype ${categoryParams} unused?`, {
    ...addedId,
    key: as<string>('xl'),
  }),
  changeCategory: sets(
    'updVdoCat',
    'share',
    `$bid $oid ${categoryParams} unused? category:videoCategory changed? seen[]`,
  ),
  deleteCategory: takesBack('delVdoCat', 'share', 'category:videoCategory unused?'),

  videos: reads('getVdoUrl', 'anyone', 'category:videoCategory unused? $role audience?', {
    videos: `schRes: ${videos}`,
  }),
  /**
   * Notes that the caller has watched this video last in its category. The reply tells whether the app may play the
   * video, or only the video site itself.
   */
  watch: sets('updCurVdo', 'anyone', 'category? libraryVideo:libraryVideo $eovid video?', siteReply),
  addVideo: adds('addVdoUrl', 'share', 'category:videoCategory video title:words200 picture? unused?', addedId),
  changeVideo: sets(
    'updVdoUrl',
    'share',
    'video title:words200 picture? unused? libraryVideo:libraryVideo changed? seen[]',
  ),
  /** Shows or hides a video in the app or on the institute's website. */
  publishVideo: sets('updVdoUrlStat', 'share', 'published:yes place:app-W|website-WB libraryVideo:libraryVideo'),
  deleteVideo: takesBack('delVdoUrl', 'share', 'libraryVideo:libraryVideo unused?'),
});
