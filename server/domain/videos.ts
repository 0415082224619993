/** An institute's library of videos, and who sees which of them. */
import { letterOf, wordOf } from '../../contract/kinds.ts';
import { type VideoAudience, videoAudience } from '../../contract/services/videos.ts';
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { isManager } from './community.ts';

export interface Category {
  id: number;
  /** Null when the category is for the whole institute. */
  branch: number | null;
  name: string;
  language: string;
  audience: VideoAudience;
}
interface Video {
  id: number;
  category: number;
  /** The video's id at the public video site. */
  video: string;
  title: string;
  /** 1 if it was published in the app. */
  published: number;
  /** 1 if the institute's website shows the video. */
  website: number;
  /** When the video was added. */
  time: number;
}

/** A category as the database has it: with the letter of its audience. */
interface CategoryRow extends Omit<Category, 'audience'> {
  audience: string;
}
const audienceLetter = (audience: VideoAudience) => letterOf(videoAudience, audience);
const withAudience = <Row extends CategoryRow>(row: Row) => ({
  ...row,
  audience: wordOf(videoAudience, row.audience),
});
/** The caller's values for the queries below. */
const sqlValues = (caller: Caller) => ({
  organisation: caller.organisation,
  branch: caller.branch,
  account: caller.account,
  manager: Number(isManager(caller)),
  everybody: audienceLetter('everybody'),
  ownAudience: audienceLetter(caller.student ? 'students' : 'staff'),
});
/** Whether the caller sees a category `c`. People who manage the community see all of their branch's categories. */
const isCategorySeenSql = `c.organisation = :organisation and (c.branch is null or c.branch = :branch)
  and (c.audience in (:everybody, :ownAudience) or :manager = 1)`;
/** Whether the caller sees a video `v` of category `c`. Videos for staff or managers alone needn't be published. */
const isVideoSeenSql = `(v.published = 1 or :manager = 1
  or c.audience in ('${audienceLetter('staff')}', '${audienceLetter('managers')}'))`;

/**
 * The categories that the caller sees, each with the number of its videos. `lastWatched` is the id of the video that
 * the caller watched last in it: the id in this library, not at the video site.
 */
export function categoriesOf(caller: Caller) {
  const rows = store.all<CategoryRow & { videos: number; lastWatched: number | null }>(
    `select c.*, w.video lastWatched,
       (select count(*) from library_video v where v.category = c.id and ${isVideoSeenSql}) videos
     from video_category c left join watched_video w on w.category = c.id and w.account = :account
     where ${isCategorySeenSql} order by c.id`,
    sqlValues(caller),
  );
  return rows.map(withAudience);
}
export function categoryOf(caller: Caller, id: string): Category | undefined {
  const row = store.one<CategoryRow>(`select c.* from video_category c where ${isCategorySeenSql} and c.id = :id`, {
    ...sqlValues(caller),
    id,
  });
  return row && withAudience(row);
}

const videosSql = `select v.*, s.picture from library_video v join video_category c on c.id = v.category
  left join site_video s on s.id = v.video where ${isCategorySeenSql} and ${isVideoSeenSql}`;
/** The videos of a category that the caller may see, newest first. */
export const videosIn = (caller: Caller, { id }: Category) =>
  store.all<Video & { picture: string | null }>(`${videosSql} and v.category = :category order by v.id desc`, {
    ...sqlValues(caller),
    category: id,
  });
export const libraryVideoOf = (caller: Caller, id: string) =>
  store.one<Video>(`${videosSql} and v.id = :id`, { ...sqlValues(caller), id });

/** The videos on a branch's website, by category. A video is published there separately from the app. */
export const websiteVideosOf = ({ branch, organisation }: { branch: number; organisation: number }) =>
  store.all<{ video: string; title: string; category: string; picture: string }>(
    `select v.video, v.title, c.name category, coalesce(s.picture, '') picture
     from library_video v join video_category c on c.id = v.category left join site_video s on s.id = v.video
     where c.organisation = ? and (c.branch is null or c.branch = ?) and v.website = 1 order by c.id, v.id desc`,
    organisation,
    branch,
  );

export interface CategoryDetails {
  branch: number | null;
  name: string;
  language: string;
  audience: VideoAudience;
}
export const addCategory = ({ organisation }: Caller, { branch, name, language, audience }: CategoryDetails) =>
  store.add('video_category', { organisation, branch, name, language, audience: audienceLetter(audience) });
export const changeCategory = ({ id }: Category, { branch, name, language, audience }: CategoryDetails) =>
  store.change('video_category', id, { branch, name, language, audience: audienceLetter(audience) });
export const removeCategory = ({ id }: Category) => store.run('delete from video_category where id = ?', id);

export const addVideo = ({ id }: Category, video: string, title: string) =>
  store.add('library_video', { category: id, video, title, time: now() });
export const changeVideo = ({ id }: Video, video: string, title: string) =>
  store.change('library_video', id, { video, title });
export const publishVideo = ({ id }: Video, isPublished: boolean) =>
  store.change('library_video', id, { published: Number(isPublished) });
export const showOnWebsite = ({ id }: Video, isShown: boolean) =>
  store.change('library_video', id, { website: Number(isShown) });
export const removeVideo = ({ id }: Video) => store.run('delete from library_video where id = ?', id);
/** Notes that the caller has watched this video last of all in its category. */
export const keepWatched = ({ account }: Caller, { category, id }: Video) =>
  store.upsert('watched_video', { account, category }, { video: id });
