/** The videos of a lesson: staff link them, and they play at the video site. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { videoService } from '../../../../contract/services/videos.ts';
import { readSiteData, videoOf } from '../../../../contract/video-links.ts';
import { serviceOf } from '../../../frame/server.ts';
import { isStudent } from '../../../frame/session.ts';
import { tell } from '../../../frame/shell.ts';
import { ask } from '../../../kit/ask.ts';
import { hide } from '../../../kit/avatar.ts';
import { dateText, serverTime, today } from '../../../kit/dates.ts';
import { store } from '../../../kit/draw.ts';
import { createForm } from '../../../kit/form.ts';
import { formScreen } from '../../../kit/form-screen.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { noRows } from '../../../kit/no-rows.ts';
import { go, optionsButton, showMenu } from '../../../kit/screens.ts';
import { age } from '../questions/words.ts';
import { server } from '../server.ts';
import { content, openKey, type Video } from './open-lesson.ts';
import { addButton } from './summaries.ts';
import { keysOf, topicField, topicLabels, topicOf } from './tags.ts';

const site = serviceOf(videoService);
const addressOf = (video: string) => window.OVConfig.videoWatch + video;
const watch = (video: string) => tell('openBrowser', addressOf(video));
/** Links leave the app. */
function follow(event: Event) {
  event.preventDefault();
  tell('openBrowser', (event.currentTarget as HTMLAnchorElement).href);
}
const picture = (address: string) =>
  html`<span class="still">${icon('play')}${
    address ? html`<img src=${address} alt="" loading="lazy" @error=${hide}>` : ''
  }</span>`;

const form = createForm([
  { name: 'link', label: 'Video Link', rule: 'O_X_X_1_500' },
  { name: 'title', label: 'Video Title', rule: 'O_X_X_1_200' },
  topicField,
]);
const preview = store({ picture: '', video: '' });
let edited: Video | undefined;

/** The link's video; the person is told when it has none. */
function linked() {
  const video = videoOf(form.values.link);
  if (!video) say('Please enter valid youtube link');
  return video;
}
async function load() {
  const video = linked();
  if (!video) return;
  const reply = await ask(site.getYtubeDta({ video }), { cover: true });
  if (!reply) return;
  const found = readSiteData(reply.xl);
  Object.assign(form.values, { link: addressOf(video), title: found?.title ?? '' });
  Object.assign(preview, { video, picture: found?.picture ?? '' });
  if (!found) say('Error Fetching Details');
}
const screen = formScreen({
  title: 'Add Video',
  look: 'linking',
  form,
  closes: true,
  more: () => html`<button type="button" class="main soft" @click=${load}>Load Preview</button>
    ${
      preview.video || form.values.title
        ? html`<button type="button" class="card preview" ?disabled=${!preview.video} @click=${() => watch(preview.video)}>
          ${picture(preview.picture)}<b>${form.values.title || 'Video Title'}</b>
          <small>${edited ? added(edited) : dateText(today())}</small></button>`
        : ''
    }`,
  async save({ title, topic }) {
    const video = linked();
    if (!video) return false;
    // A picture belongs to the video that it was loaded for.
    const values = { video, title, picture: video === preview.video ? preview.picture : '', place: 'W' };
    const topics = keysOf(topic);
    return edited
      ? content.save(server.updVdoUrl({ ...values, topics, id: edited.id }), texts.updated)
      : content.save(server.addVdoUrl({ ...values, topics, chapter: openKey() }), texts.added);
  },
});
function write(video?: Video) {
  edited = video;
  form.reset();
  if (video) form.fill({ link: addressOf(video.video), title: video.title, topic: topicOf(video.topics) });
  Object.assign(preview, { video: video?.video ?? '', picture: video?.picture ?? '' });
  go(screen);
}
const options = (video: Video) =>
  showMenu([
    { label: 'Edit', run: () => write(video) },
    {
      label: 'Delete',
      confirm: 'Are you sure ?',
      danger: true,
      run: () => content.save(server.delVdoUrl({ id: video.id, place: 'W' })),
    },
  ]);

/** What was added just now is "now" for the staff, who see it appear. */
const added = ({ time }: Video) => (!isStudent && Date.now() - serverTime(time).getTime() < 60_000 ? 'now' : age(time));
const tile = (video: Video) => html`<li class="card clip">
  <a aria-hidden="true" tabindex="-1" href=${addressOf(video.video)} @click=${follow}>${picture(video.picture)}</a>
  <div class="titled"><h2><a href=${addressOf(video.video)} @click=${follow}>${video.title}</a></h2>${isStudent ? '' : optionsButton(video.title, () => options(video))}</div>
  <small>${added(video)}</small>${topicLabels(video.topics)}</li>`;

export const videosView = () =>
  content.view(
    ({ vdoList }) =>
      html`${addButton('Add Video', () => write())}${
        vdoList.length
          ? html`<ul class="cards" aria-label="Videos">${repeat(vdoList, ({ id }) => id, tile)}</ul>`
          : noRows('play', true, { text: 'No videos yet' })
      }`,
  );
