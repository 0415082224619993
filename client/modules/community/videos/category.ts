/** The videos of a category. The one that was watched last is marked and in sight. */
import type { LibraryVideo, VideoCategory } from '../../../../contract/services/videos.ts';
import { readSiteData } from '../../../../contract/video-links.ts';
import { ask } from '../../../kit/ask.ts';
import { serverTime } from '../../../kit/dates.ts';
import { drawn, store } from '../../../kit/draw.ts';
import { texts } from '../../../kit/messages.ts';
import { gliding } from '../../../kit/motion.ts';
import { createRecords, recordRow } from '../../../kit/records.ts';
import { go, optionsButton, type Screen, showMenu } from '../../../kit/screens.ts';
import { linkVideo, still, watchOutside } from '../../../kit/videos.ts';
import { rights } from '../rights.ts';
import { timeSince } from '../words.ts';
import { play } from './player.ts';
import { server } from './server.ts';
import { share } from './share.ts';

const ageOf = ({ time }: LibraryVideo) => `${timeSince(serverTime(time))} ago`;
const places = { published: 'W', website: 'WB' } as const;

function createCategory({ id: category, name, audience, video: last }: VideoCategory) {
  const videos = createRecords<LibraryVideo>();
  const state = store({ watched: last ?? '' });
  /** Colleagues see theirs at once. */
  const isPublic = !['E', 'X'].includes(audience);

  const link = (edited?: LibraryVideo) =>
    linkVideo({
      edited,
      age: edited && ageOf(edited),
      async save({ video, title }, written, meet) {
        const saved = edited
          ? await ask(server.changeVideo({ video, title, id: edited.id, ...written }), { done: texts.updated })
          : await ask(server.addVideo({ video, title, category }, written), { done: texts.added });
        await videos.refresh();
        const newer = !saved && videos.rows.find(({ id }) => id === edited?.id);
        if (newer) meet(newer);
        return saved;
      },
    });

  async function watch({ id, video, title }: LibraryVideo) {
    // A colleague may have taken it away.
    const reply = await ask(server.watch({ id }), { failed: videos.refresh });
    if (!reply) return;
    state.watched = id;
    // What the site says nothing of may well play here.
    if (readSiteData(reply.found)?.embeddable === false) watchOutside(video);
    else play(video, title);
  }

  const turn = (video: LibraryVideo, field: keyof typeof places) => () => {
    const published = !video[field];
    return videos.save(
      video,
      { [field]: published },
      server.publishVideo({ published, place: places[field], id: video.id }),
    );
  };
  async function remove(video: LibraryVideo) {
    if (await ask(server.deleteVideo({ id: video.id }), { failed: videos.refresh })) videos.remove(video);
  }
  const showOptions = (video: LibraryVideo) => {
    const confirm = 'Are you sure ?';
    showMenu(
      [
        { label: 'Edit', run: () => link(video) },
        isPublic && { label: video.published ? 'Withdraw' : 'Publish', confirm, run: turn(video, 'published') },
        { label: 'Post in Share', confirm, run: () => share(video) },
        {
          label: video.website ? 'Unpublish in Website' : 'Publish in Website',
          confirm,
          run: turn(video, 'website'),
        },
        { label: 'Delete', confirm, danger: true, run: () => remove(video) },
      ],
      video.title,
    );
  };

  const row = (video: LibraryVideo) =>
    recordRow({
      title: video.title,
      note: isPublic && !video.published ? 'Not published' : ageOf(video),
      current: video.id === state.watched,
      start: still(video.picture),
      open: () => watch(video),
      end: rights.manages ? optionsButton(video.title, () => showOptions(video)) : '',
    });
  const screen: Screen = {
    title: name,
    look: 'videos',
    actions: () => (rights.manages ? [{ label: 'Add', run: () => link() }] : []),
    view: () => videos.view(row, { label: 'Videos', icon: 'film', none: { text: 'No videos yet' } }),
  };
  return { videos, screen };
}

/** Answers whether it could be opened. */
export async function openCategory(category: VideoCategory) {
  const { videos, screen } = createCategory(category);
  const call = () => ask(server.videos({ category: category.id, audience: category.audience }), { cover: true });
  if (!(await videos.load(async () => (await call())?.videos))) return false;
  go(screen);
  await drawn();
  // Third from the top: so it is seen what came before.
  const at = videos.rows.findIndex(({ id }) => id === category.video);
  const rows = document.querySelectorAll('.videos:not(.covered) .record');
  rows[at - 2]?.scrollIntoView({ behavior: gliding() });
  return true;
}
