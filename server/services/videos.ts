/** The library of videos, and what the public video site says about a video. */
import { wordOf } from '../../contract/kinds.ts';
import { videoAudience, videoReach, videoService } from '../../contract/services/videos.ts';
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
  type CategoryDetails,
  categoriesOf,
  changeCategory,
  changeVideo,
  keepWatched,
  publishVideo,
  removeCategory,
  removeVideo,
  showOnWebsite,
  videosIn,
} from '../domain/videos.ts';
import { serve } from '../remoting.ts';

/** What the video site says about a video, for `readSiteData`. "{}" if it says nothing. */
async function siteDataOf(video: string) {
  const found = await siteVideo(video);
  return found ? toSiteData(found) : '{}';
}

/** A category as its form has it: with a `reach` in place of the branch's id. */
interface Entered extends Omit<CategoryDetails, 'branch'> {
  reach: 'branch' | 'institute';
}
const toEntered = ({ name, language, audience, branch }: Category): Entered => ({
  name,
  language,
  audience,
  reach: branch === null ? 'institute' : 'branch',
});
const fromEntered = ({ branch }: Caller, { reach, ...details }: Entered): CategoryDetails => ({
  ...details,
  branch: reach === 'institute' ? null : branch,
});
/** The fields of the category form that are choices, with the letters of their options. */
const choices = new Map<string, string>([
  ['audience', videoAudience],
  ['reach', videoReach],
]);
/** Pages of the previous version send letters for choices in `seen`. These become words, and words stay as they are. */
function seenInWords(changed: string, seen: readonly string[]) {
  const names = changed.split(',');
  return seen.map((text, index) => {
    const choice = choices.get(names[index] ?? '');
    return choice ? wordOf(choice, text) : text;
  });
}

serve(videoService, {
  siteData: async (_, { video }) => ({ siteData: await siteDataOf(video) }),

  categories: caller => ({
    categories: categoriesOf(caller).map(({ lastWatched, videos, ...category }) => ({
      ...toEntered(category),
      id: category.id,
      // Categories have no signed key: calls name them by their id.
      key: category.id,
      videos,
      // Pages get null in place of false.
      watched: lastWatched === null ? null : true,
      lastWatched,
    })),
  }),
  addCategory(caller, entered) {
    const id = addCategory(caller, fromEntered(caller, entered));
    return { id, key: String(id) };
  },
  // `unused` is named here only to keep it out of `entered`, the values of the form.
  changeCategory(caller, { category, changed, seen, unused: _, ...entered }) {
    const merged = withSeenChanges<Entered>(toEntered(category), entered, changed, seenInWords(changed, seen));
    if (!merged) return outdated;
    changeCategory(category, fromEntered(caller, merged));
    return {};
  },
  deleteCategory(_, { category }) {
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
  async watch(caller, { libraryVideo }) {
    keepWatched(caller, libraryVideo);
    return { siteData: await siteDataOf(libraryVideo.video) };
  },
  addVideo(_, { category, video, title }) {
    if (!isVideo(video)) return invalid;
    return { id: addVideo(category, video, title) };
  },
  changeVideo(_, { libraryVideo, video, title, changed, seen }) {
    if (!isVideo(video)) return invalid;
    // `changed` has the names of the form's fields, where the video's field is `link`.
    const stored = { link: libraryVideo.video, title: libraryVideo.title };
    const merged = withSeenChanges(stored, { link: video, title }, changed, seen);
    if (!merged) return outdated;
    changeVideo(libraryVideo, merged.link, merged.title);
    return {};
  },
  publishVideo(_, { libraryVideo, place, published }) {
    if (place === 'website') showOnWebsite(libraryVideo, published);
    else publishVideo(libraryVideo, published);
    return {};
  },
  deleteVideo(_, { libraryVideo }) {
    removeVideo(libraryVideo);
    return {};
  },
});
