/** The videos of a category. The one that was watched last is marked and in sight. */
import type { LibraryVideo, VideoCategory } from '../../../../contract/services/videos.ts';
import { readSiteData } from '../../../../contract/video-links.ts';
import { ask } from '../../../kit/ask.ts';
import { serverTime } from '../../../kit/dates.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { linkVideo } from '../../../kit/link-video.ts';
import { texts } from '../../../kit/messages.ts';
import { scrollBehavior } from '../../../kit/motion.ts';
import { sureFor } from '../../../kit/reach.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go, optionsButton, type Screen, showMenu } from '../../../kit/screens.ts';
import { videoPicture, watchOutside } from '../../../kit/videos.ts';
import { rights } from '../rights.ts';
import { timeSince } from '../words.ts';
import { play } from './player.ts';
import { server } from './server.ts';
import { share } from './share.ts';

const ageOf = ({ time }: LibraryVideo) => `${timeSince(serverTime(time))} ago`;

function createCategoryScreen({ id: category, name, audience, reach, lastWatched }: VideoCategory) {
  const videos = createRecords<LibraryVideo>();
  const state = store({ lastWatched: lastWatched ?? '' });
  /** Videos for staff or managers alone are visible at once, without being published. */
  const needsPublishing = audience === 'everybody' || audience === 'students';

  const openForm = (edited?: LibraryVideo) =>
    linkVideo({
      edited,
      age: edited && ageOf(edited),
      async save({ video, title }, written, takeNewer) {
        if (!edited) {
          const added = await ask(server.addVideo({ video, title, category }, written), { successText: texts.added });
          await videos.refresh();
          return added;
        }
        const call = server.changeVideo({
          video,
          title,
          libraryVideo: edited.id,
          changed: written.changed,
          seen: written.seen,
        });
        const saved = await ask(call, { successText: texts.updated });
        await videos.refresh();
        if (saved) return saved;
        // A colleague may have changed the video meanwhile: the form shows those texts too.
        const newer = videos.rows.find(({ id }) => id === edited.id);
        if (newer) takeNewer(newer);
        return undefined;
      },
    });

  /** `id` is the video's id in this library, `video` its id on the public video site. */
  async function watch({ id, video, title }: LibraryVideo) {
    // If a colleague has deleted the video, the call fails and the list is loaded again.
    const reply = await ask(server.watch({ libraryVideo: id }), { onFailure: videos.refresh });
    if (!reply) return;
    state.lastWatched = id;
    // Some videos may only be played on the video site itself. The browser opens these; all other videos play here.
    const siteVideo = readSiteData(reply.siteData);
    if (siteVideo?.embeddable === false) watchOutside(video);
    else play(video, title);
  }

  const publishInApp = (video: LibraryVideo, published: boolean) =>
    videos.save(video, { published }, server.publishVideo({ published, place: 'app', libraryVideo: video.id }));
  const publishOnWebsite = (video: LibraryVideo, published: boolean) =>
    videos.save(
      video,
      { website: published },
      server.publishVideo({ published, place: 'website', libraryVideo: video.id }),
    );
  async function remove(video: LibraryVideo) {
    if (await ask(server.deleteVideo({ libraryVideo: video.id }), { onFailure: videos.refresh })) videos.remove(video);
  }
  const showOptions = (video: LibraryVideo) => {
    const confirm = sureFor(reach);
    showMenu(
      [
        { label: 'Edit', run: () => openForm(video) },
        needsPublishing && {
          label: video.published ? 'Withdraw' : 'Publish',
          confirm,
          run: () => publishInApp(video, !video.published),
        },
        { label: 'Post in Share', confirm: 'Are you sure ?', run: () => share(video) },
        {
          label: video.website ? 'Unpublish in Website' : 'Publish in Website',
          confirm,
          run: () => publishOnWebsite(video, !video.website),
        },
        { label: 'Delete', confirm, danger: true, run: () => remove(video) },
      ],
      video.title,
    );
  };

  const row = (video: LibraryVideo) =>
    recordRow({
      title: video.title,
      note: needsPublishing && !video.published ? 'Not published' : ageOf(video),
      isMarked: video.id === state.lastWatched,
      beforeTitle: videoPicture(video.picture),
      open: () => watch(video),
      afterTitle: rights.manages ? optionsButton(video.title, () => showOptions(video)) : '',
    });
  const screen: Screen = {
    title: name,
    cssClass: 'videos',
    actions: () => (rights.manages ? [{ label: 'Add', run: () => openForm() }] : []),
    view: () => videos.view(row, { label: 'Videos', icon: 'film', whenEmpty: { text: 'No videos yet' } }),
  };
  return { videos, screen };
}

/** Opens a category's screen. Returns false if the videos could not be loaded. */
export async function openCategory(category: VideoCategory) {
  const { videos, screen } = createCategoryScreen(category);
  async function readVideos() {
    const call = server.videos({ category: category.id, audience: category.audience });
    const reply = await ask(call, { coversPage: true });
    return reply?.videos;
  }
  const isLoaded = await videos.load(readVideos);
  if (!isLoaded) return false;
  go(screen);
  await drawn();
  // The video that was watched last comes third from the top, so that the two before it are in sight too.
  const lastIndex = videos.rows.findIndex(({ id }) => id === category.lastWatched);
  const rows = document.querySelectorAll('.videos:not(.covered) .record');
  rows[lastIndex - 2]?.scrollIntoView({ behavior: scrollBehavior() });
  return true;
}
