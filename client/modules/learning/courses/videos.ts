/** The videos of a lesson. Staff add links to a video site, where the videos play. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { videoModule } from '../../../../contract/services/courses.ts';
import { serverNow } from '../../../device/clock.ts';
import { isStudent } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { serverTime } from '../../../kit/dates.ts';
import { linkVideo } from '../../../kit/link-video.ts';
import { texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { optionsButton, showMenu } from '../../../kit/screens.ts';
import { addressOf, videoPicture } from '../../../kit/videos.ts';
import { todayOrAgo } from '../questions/words.ts';
import { addButton } from './add-button.ts';
import { keyOfOpenLesson, lessonContent, type Video } from './open-lesson.ts';
import { courses } from './server.ts';
import { chosenTopicKeys, firstTopicId, topicField, topicLabels } from './topic-field.ts';

/** Plays a video in the phone's browser. If the app followed the link itself, the video site would replace the app. */
function openInBrowser(event: Event) {
  event.preventDefault();
  tell('openBrowser', (event.currentTarget as HTMLAnchorElement).href);
}
/** Opens the form for a new video of the open chapter, or to change the given one. */
function openForm(edited?: Video) {
  const chapter = keyOfOpenLesson();
  linkVideo({
    edited,
    age: edited && ageText(edited),
    extraFields: [topicField],
    extraValues: edited && { topic: firstTopicId(edited.topics) },
    save({ video, title, picture, topic }, written, takeNewer) {
      const values = { video, title, picture, module: videoModule, topics: chosenTopicKeys(topic) };
      if (!edited)
        return lessonContent.save(courses.addVideo({ ...values, chapter }, written), { successText: texts.added });
      const { changed, seen } = written;
      return lessonContent.save(courses.changeVideo({ ...values, chapterVideo: edited.id, changed, seen }), {
        successText: texts.updated,
        onFailure() {
          // A colleague may have changed the video meanwhile. The form then takes over the newer values.
          const newer = lessonContent.value?.videos.find(({ id }) => id === edited.id);
          if (newer) takeNewer(newer, { topic: firstTopicId(newer.topics) });
        },
      });
    },
  });
}
const openOptions = (video: Video) =>
  showMenu(
    [
      { label: 'Edit', run: () => openForm(video) },
      {
        label: 'Delete',
        confirm: 'Are you sure ?',
        danger: true,
        run: () => lessonContent.save(courses.deleteVideo({ chapterVideo: video.id, module: videoModule })),
      },
    ],
    video.title,
  );

/** When a video was added: "today" or "3 days ago". Staff read "now" for the first minute. */
const ageText = ({ time }: Video) =>
  !isStudent && serverNow() - serverTime(time).getTime() < 60_000 ? 'now' : todayOrAgo(time);
const tile = (video: Video) => {
  const { title, picture, topics } = video;
  const address = addressOf(video.video);
  const menuButton = isStudent ? '' : optionsButton(title, () => openOptions(video));
  return html`<li class="card clip">
  <a aria-hidden="true" tabindex="-1" href=${address} @click=${openInBrowser}>${videoPicture(picture)}</a>
  <div class="titled"><h2><a href=${address} @click=${openInBrowser}>${title}</a></h2>${menuButton}</div>
  <small>${ageText(video)}</small>${topicLabels(topics)}</li>`;
};

export const videosView = () =>
  lessonContent.view(
    ({ videos }) =>
      html`${addButton('Add Video', () => openForm())}${
        videos.length
          ? html`<ul class="cards" aria-label="Videos">${repeat(videos, ({ id }) => id, tile)}</ul>`
          : noRows('play', { text: 'No videos yet' })
      }`,
  );
