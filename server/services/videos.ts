/** The library of videos, and what the public video site says about any. */
import { videoService } from '../../contract/services/videos.ts';
import { isVideo, toSiteData } from '../../contract/video-links.ts';
import type { Caller } from '../domain/accounts.ts';
import { withChanges } from '../domain/changes.ts';
import { now, wireTime } from '../domain/clock.ts';
import { readName } from '../domain/names.ts';
import { siteVideo } from '../domain/video-site.ts';
import { type Category, categoriesOf, videosIn } from '../domain/videos.ts';
import { flag, invalid, serve } from '../remoting.ts';
import { store } from '../store/store.ts';

async function siteData(video: string) {
  const found = await siteVideo(video);
  return found ? toSiteData(found) : '{}';
}

interface Entered {
  name: string;
  language: string;
  audience: string;
  reach: string;
}
const toEntered = ({ name, language, audience, branch }: Category): Entered => ({
  name,
  language,
  audience,
  reach: branch === null ? 'O' : 'B',
});
function readCategory({ branch }: Caller, { name, language, audience, reach }: Entered) {
  const named = readName(name, 100);
  if (!named || language.length > 50 || !/^[ASEX]$/.test(audience) || !/^[BO]$/.test(reach)) return undefined;
  return [reach === 'O' ? null : branch, named, language.trim(), audience];
}
const isFit = ({ video, title }: { video: string; title: string }) => isVideo(video) && !!readName(title, 200);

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
  addCategory(caller, args) {
    const category = readCategory(caller, args);
    if (!category) return invalid;
    const id = store.insert(
      'insert into video_category(organisation, branch, name, language, audience) values (?, ?, ?, ?, ?)',
      ...[caller.organisation, ...category],
    );
    return { id, found: String(id) };
  },
  changeCategory(caller, { id: before, changed, place: _, ...args }) {
    const category = readCategory(caller, withChanges(toEntered(before), args, changed));
    if (!category) return invalid;
    const change = 'update video_category set branch = ?, name = ?, language = ?, audience = ? where id = ?';
    store.run(change, ...category, before.id);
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
    if (!isFit({ video, title })) return invalid;
    const add = 'insert into library_video(category, video, title, time) values (?, ?, ?, ?)';
    return { id: store.insert(add, category.id, video, title.trim(), now()) };
  },
  changeVideo(_, { id: { id }, video, title }) {
    if (!isFit({ video, title })) return invalid;
    store.run('update library_video set video = ?, title = ? where id = ?', video, title.trim(), id);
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
