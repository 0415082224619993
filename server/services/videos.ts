/** The library of videos, and what the public video site says about any. */
import { videoService } from '../../contract/services/videos.ts';
import { isVideo, toSiteData } from '../../contract/video-links.ts';
import type { Caller } from '../domain/accounts.ts';
import { withSeenChanges } from '../domain/changes.ts';
import { wireTime } from '../domain/clock.ts';
import { invalid, outdated } from '../domain/refusals.ts';
import { siteVideo } from '../domain/video-site.ts';
import {
  addCategory,
  addVideo,
  type Category,
  categoriesOf,
  changeCategory,
  changeVideo,
  publishVideo,
  removeCategory,
  removeVideo,
  videosIn,
  watched,
} from '../domain/videos.ts';
import { serve } from '../remoting.ts';

async function siteData(video: string) {
  const found = await siteVideo(video);
  return found ? toSiteData(found) : '{}';
}

/** As its form has it. */
const toEntered = ({ name, language, audience, branch }: Category) => ({
  name,
  language,
  audience,
  reach: branch === null ? 'O' : 'B',
});
const placed = ({ branch }: Caller, { reach, ...details }: ReturnType<typeof toEntered>) => ({
  ...details,
  branch: reach === 'O' ? null : branch,
});

serve(videoService, {
  siteData: async (_, { video }) => ({ found: await siteData(video) }),

  categories: caller => ({
    categories: categoriesOf(caller).map(({ watched, videos, ...category }) => ({
      ...toEntered(category),
      id: category.id,
      key: category.id,
      videos,
      watched: watched === null ? null : 'Y',
      video: watched,
    })),
  }),
  addCategory(caller, entered) {
    const id = addCategory(caller, placed(caller, entered));
    return { id, found: String(id) };
  },
  changeCategory(caller, { id: before, changed, seen, place: _, ...entered }) {
    const category = withSeenChanges<ReturnType<typeof toEntered>>(toEntered(before), entered, changed, seen);
    if (!category) return outdated;
    changeCategory(before, placed(caller, category));
    return {};
  },
  deleteCategory(_, { id: category }) {
    removeCategory(category);
    return {};
  },

  videos: (caller, { category }) => ({
    videos: videosIn(caller, category).map(({ time, picture, ...video }) => ({
      ...video,
      time: wireTime(time),
      picture: picture ?? '',
      category: category.id,
    })),
  }),
  async watch(caller, { id: video }) {
    watched(caller, video);
    return { found: await siteData(video.video) };
  },
  addVideo(_, { category, video, title }) {
    if (!isVideo(video)) return invalid;
    return { id: addVideo(category, video, title) };
  },
  changeVideo(_, { id: before, video, title, changed, seen }) {
    if (!isVideo(video)) return invalid;
    const stored = { link: before.video, title: before.title };
    const found = withSeenChanges(stored, { link: video, title }, changed, seen);
    if (!found) return outdated;
    changeVideo(before, found.link, found.title);
    return {};
  },
  publishVideo(_, { id: video, place, published }) {
    publishVideo(video, place === 'WB' ? 'website' : 'published', published);
    return {};
  },
  deleteVideo(_, { id: video }) {
    removeVideo(video);
    return {};
  },
});
