/** An institute's library of videos: who sees which, and who runs it. */
import { store } from '../store/store.ts';
import type { Caller } from './accounts.ts';
import { now } from './clock.ts';
import { isManager } from './community.ts';

export interface Category {
  id: number;
  branch: number | null;
  name: string;
  language: string;
  audience: string;
}
interface Video {
  id: number;
  category: number;
  video: string;
  title: string;
  published: number;
  website: number;
  time: number;
}

/** Whoever runs the community sees all that is for the branch. */
const seen = `c.organisation = ? and (c.branch is null or c.branch = ?) and (c.audience in ('A', ?) or ? = 1)`;
const readerOf = (caller: Caller) => [
  caller.organisation,
  caller.branch,
  caller.student ? 'S' : 'E',
  Number(isManager(caller)),
];
/** Videos for colleagues need no publishing. */
const shown = `(v.published = 1 or c.audience in ('E', 'X') or ? = 1)`;

export const categoriesOf = (caller: Caller) =>
  store.all<Category & { videos: number; watched: number | null }>(
    `select c.*, w.video watched,
       (select count(*) from library_video v where v.category = c.id and ${shown}) videos
     from video_category c left join watched_video w on w.category = c.id and w.account = ?
     where ${seen} order by c.id`,
    Number(isManager(caller)),
    caller.account,
    ...readerOf(caller),
  );
export const categoryOf = (caller: Caller, id: string) =>
  store.one<Category>(`select c.* from video_category c where ${seen} and c.id = ?`, ...readerOf(caller), id);

const videos = `select v.*, s.picture from library_video v join video_category c on c.id = v.category
  left join site_video s on s.id = v.video where ${seen} and ${shown}`;
const viewerOf = (caller: Caller) => [...readerOf(caller), Number(isManager(caller))];
/** The newest first. */
export const videosIn = (caller: Caller, { id }: Category) =>
  store.all<Video & { picture: string | null }>(
    `${videos} and v.category = ? order by v.id desc`,
    ...viewerOf(caller),
    id,
  );
export const libraryVideoOf = (caller: Caller, id: string) =>
  store.one<Video>(`${videos} and v.id = ?`, ...viewerOf(caller), id);

/** What a branch shows on its website, by category: whoever runs the community publishes each there by itself. */
export const websiteVideosOf = ({ branch, organisation }: { branch: number; organisation: number }) =>
  store.all<{ video: string; title: string; category: string; picture: string }>(
    `select v.video, v.title, c.name category, coalesce(s.picture, '') picture
     from library_video v join video_category c on c.id = v.category left join site_video s on s.id = v.video
     where c.organisation = ? and (c.branch is null or c.branch = ?) and v.website = 1 order by c.id, v.id desc`,
    organisation,
    branch,
  );

/** `branch`: none for a category of the whole institute. */
interface Details {
  branch: number | null;
  name: string;
  language: string;
  audience: string;
}
export const addCategory = ({ organisation }: Caller, details: Details) =>
  store.insert(
    `insert into video_category(organisation, branch, name, language, audience)
     values (@organisation, @branch, @name, @language, @audience)`,
    { organisation, ...details },
  );
export const changeCategory = ({ id }: Category, details: Details) =>
  store.run(
    'update video_category set branch = @branch, name = @name, language = @language, audience = @audience where id = @id',
    { id, ...details },
  );
export const removeCategory = ({ id }: Category) => store.run('delete from video_category where id = ?', id);

export const addVideo = ({ id }: Category, video: string, title: string) =>
  store.add('library_video', { category: id, video, title, time: now() });
export const changeVideo = ({ id }: Video, video: string, title: string) =>
  store.run('update library_video set video = ?, title = ? where id = ?', video, title, id);
export const publishVideo = ({ id }: Video, where: 'website' | 'published', isShown: boolean) =>
  store.run(`update library_video set ${where} = ? where id = ?`, Number(isShown), id);
export const removeVideo = ({ id }: Video) => store.run('delete from library_video where id = ?', id);
/** The one that somebody watched last leads a category. */
export const watched = ({ account }: Caller, { category, id }: Video) =>
  store.save('watched_video', { account, category }, { video: id });
