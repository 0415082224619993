/** The library of videos, and what the public video site says about any. */
import { videoService } from '../../contract/services/videos.ts';
import { isVideo, toSiteData } from '../../contract/video-links.ts';
import type { Caller } from '../domain/accounts.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { now, wireTime } from '../domain/clock.ts';
import { invalid, outdated } from '../domain/refusals.ts';
import { siteVideo } from '../domain/video-site.ts';
import { type Category, categoriesOf, videosIn } from '../domain/videos.ts';
import { flag, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

async function siteData(video: string) {
  const found = await siteVideo(video);
  return found ? toSiteData(found) : '{}';
}

/** As its form has it. */
const toEntered = ({ name, language, audience, branch }: Category) => ({
  ...{ name, language, audience },
  reach: branch === null ? 'O' : 'B',
});
const placed = ({ branch }: Caller, { name, language, audience, reach }: ReturnType<typeof toEntered>) => [
  ...[reach === 'O' ? null : branch, name, language, audience],
];

serve(videoService, {
  siteData: async (_, { video }) => ({ found: await siteData(video) }),

  categories: caller => ({
    categories: categoriesOf(caller).map(({ watched, videos, ...category }) => ({
      ...toEntered(category),
      id: String(category.id),
      key: String(category.id),
      videos: String(videos),
      watched: watched === null ? null : 'Y',
      video: watched === null ? null : String(watched),
    })),
  }),
  addCategory(caller, entered) {
    const id = store.insert(
      'insert into video_category(organisation, branch, name, language, audience) values (?, ?, ?, ?, ?)',
      ...[caller.organisation, ...placed(caller, entered)],
    );
    return { id, found: String(id) };
  },
  changeCategory(caller, { id: before, changed, seen, place: _, ...entered }) {
    const category = withSeenChanges<ReturnType<typeof toEntered>>(toEntered(before), entered, changed, seen);
    if (!category) return outdated;
    const change = 'update video_category set branch = ?, name = ?, language = ?, audience = ? where id = ?';
    store.run(change, ...placed(caller, category), before.id);
    return {};
  },
  deleteCategory(_, { id: category }) {
    store.run('delete from video_category where id = ?', category.id);
    return {};
  },

  videos: (caller, { category }) => ({
    videos: videosIn(caller, category).map(({ id, video, title, time, picture, published, website }) => ({
      ...{ id: String(id), video, title, time: wireTime(time), picture: picture ?? '' },
      ...{ published: flag(published), website: flag(website), category: String(category.id) },
    })),
  }),
  async watch({ account }, { id: { id, category, video } }) {
    store.run(
      `insert into watched_video(account, category, video) values (?, ?, ?)
       on conflict(account, category) do update set video = excluded.video`,
      ...[account, category, id],
    );
    return { found: await siteData(video) };
  },
  addVideo(_, { category, video, title }) {
    if (!isVideo(video)) return invalid;
    const add = 'insert into library_video(category, video, title, time) values (?, ?, ?, ?)';
    return { id: store.insert(add, category.id, video, title, now()) };
  },
  changeVideo(_, { id: before, video, title, changed, seen }) {
    if (!isVideo(video)) return invalid;
    const stored = { link: before.video, title: before.title };
    const found = withSeenChanges(stored, { link: video, title }, changed, seen);
    if (!found) return outdated;
    store.run('update library_video set video = ?, title = ? where id = ?', found.link, found.title, before.id);
    return {};
  },
  publishVideo(_, { id: { id }, place, published }) {
    const column = place === 'WB' ? 'website' : 'published';
    store.run(`update library_video set ${column} = ? where id = ?`, Number(published === 'Y'), id);
    return {};
  },
  deleteVideo(_, { id: video }) {
    store.run('delete from library_video where id = ?', video.id);
    return {};
  },
});
