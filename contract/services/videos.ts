/** The videos that an institute shows to its people, in categories, and what the public video site says of them. */
import { as, method, type Row, service } from '../service.ts';

/** `reach`: "B" the branch, "O" the institute. `audience`: "A" all, "S" students, "E" staff, "X" who runs the community. */
const categories = 'id name reach watched? video? videos audience language key=xd1';
/** `video` names it at the site. `published` in the app, `website` on the institute's. */
const videos = 'id video title time picture published website category';
export type VideoCategory = Row<typeof categories>;
export type LibraryVideo = Row<typeof videos>;

const made = { lastInsertId: as<number>() };
/** What the site says, as its own text; `contract/video-links.ts` reads it. */
const site = { xl: as<string>() };

export const videoService = service('dwrCommunityGroupService', {
  getYtubeDta: method('anyone', 'video', site),

  getVdoCat: method('anyone', '$bid $oid $otype place? $role $eovid', { schRes: categories }),
  addVdoCat: method('mShare', '$bid $oid $otype name language audience reach place?', { ...made, ...site }),
  updVdoCat: method('mShare', '$bid $oid name language audience reach place? id:videoCategory changed?'),
  delVdoCat: method('mShare', 'id:videoCategory place?'),

  getVdoUrl: method('anyone', 'category:videoCategory place? $role audience?', { schRes: videos }),
  updCurVdo: method('anyone', 'category? id:libraryVideo $eovid video?', site),
  addVdoUrl: method('mShare', 'category:videoCategory video title picture? place?', made),
  updVdoUrl: method('mShare', 'video title picture? place? id:libraryVideo'),
  /** `place`: "W" the app, "WB" the website. */
  updVdoUrlStat: method('mShare', 'published place id:libraryVideo'),
  delVdoUrl: method('mShare', 'id:libraryVideo place?'),
});
