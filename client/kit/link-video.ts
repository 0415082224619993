/**
 * The form that links a video of the public video site, or changes a linked one.
 *
 *   linkVideo({ extraFields: [topicField], save: ({ video, title, topic }, written) => ... });
 *   linkVideo({ edited: video, age: '3 days ago', save: ... });
 */
import { html } from 'lit-html';
import { text } from '../../contract/rules.ts';
import { videoService } from '../../contract/services/videos.ts';
import { readSiteData, videoOf } from '../../contract/video-links.ts';
import { serviceOf } from '../frame/server.ts';
import type { Written } from '../remote/client.ts';
import { ask } from './ask.ts';
import { dateText, schoolDay } from './dates.ts';
import { store } from './draw.ts';
import { createForm, type Field } from './form.ts';
import { formScreen } from './form-screen.ts';
import { say } from './messages.ts';
import { go } from './screens.ts';
import { addressOf, videoPicture, watchOutside } from './videos.ts';

const server = serviceOf(videoService);
const invalidLink = 'Please enter valid youtube link';
interface LinkedVideo {
  id: string;
  /** The video's id at the public video site. */
  video: string;
  title: string;
  picture: string;
}
const linkField = {
  name: 'link',
  label: 'Video Link',
  rule: text(1, 500),
  check: link => (videoOf(link) ? undefined : invalidLink),
} as const satisfies Field;
const titleField = { name: 'title', label: 'Video Title', rule: text(1, 200) } as const satisfies Field;

interface LinkForm<Name extends string> {
  /** The video to change. Without it the form adds a video. */
  edited?: LinkedVideo | undefined;
  /** The line below the title in the preview, "3 days ago". Without it today's date stands there. */
  age?: string | undefined;
  /** Fields below link and title, such as the topic of a lesson's video. */
  extraFields?: readonly (Field & { name: Name })[];
  /** The values that the extra fields start with. */
  extraValues?: Partial<Record<Name, string>> | undefined;
  /**
   * `written` has the names of the changed fields and the values that they had before. When a colleague has saved the
   * video meanwhile, `takeNewer` puts the colleague's values into the form.
   */
  save(
    values: Record<Name, string> & Omit<LinkedVideo, 'id'>,
    written: Written & { changed: string; seen: string[] },
    takeNewer: (newer: LinkedVideo, extraValues?: Partial<Record<Name, string>>) => void,
  ): Promise<unknown>;
}
interface Preview {
  picture: string;
  video: string;
  title: string;
}
/** The line `age` stands below the title. */
const previewCard = ({ picture, video, title }: Preview, age: string) =>
  html`<button type="button" class="card preview" ?disabled=${!video} @click=${() => watchOutside(video)}>
    ${videoPicture(picture)}<b>${title || 'Video Title'}</b>
    <small>${age}</small></button>`;

export function linkVideo<Name extends string = never>({
  edited,
  age,
  extraFields = [],
  extraValues,
  save,
}: LinkForm<Name>) {
  const form = createForm<readonly (Field & { name: 'link' | 'title' | Name })[]>([
    linkField,
    { ...titleField, onChange: showTitle },
    ...extraFields,
  ]);
  /** The form's values for a video. */
  const fieldsOf = ({ video, title }: LinkedVideo, otherValues?: Partial<Record<Name, string>>) =>
    ({ link: addressOf(video), title, ...otherValues }) as typeof form.values;
  if (edited) form.fill(fieldsOf(edited, extraValues));

  const preview = store({ picture: edited?.picture ?? '', video: edited?.video ?? '', title: edited?.title ?? '' });

  /** While somebody types the title, the preview shows it in lower case. The title is saved as it was typed. */
  function showTitle(title: string) {
    preview.title = title.trim().toLowerCase();
  }
  async function loadPreview() {
    const video = videoOf(form.values.link);
    if (!video) return form.showProblem('link', invalidLink);
    const before = { ...form.values };
    const reply = await ask(server.siteData({ video }), { coversPage: true });
    // If the person has typed another link meanwhile, this reply is about the wrong video.
    if (!reply || form.values.link !== before.link) return;
    const siteVideo = readSiteData(reply.siteData);
    // A title that the person has typed meanwhile stays.
    const title = form.values.title === before.title ? (siteVideo?.title ?? '') : form.values.title;
    Object.assign(form.values, { link: addressOf(video), title });
    Object.assign(preview, { video, picture: siteVideo?.picture ?? '', title });
    if (!siteVideo?.title) say('Error Fetching Details');
  }
  /** The names of the changed fields, and the values that they had before. */
  function changesOfForm() {
    const changed = form.changed();
    const changedNames = changed.split(',');
    // The server knows videos by their ids, so the former link is sent as an id too.
    const seen = form.seen().map((text, index) => (changedNames[index] === 'link' ? (videoOf(text) ?? '') : text));
    return { changed, seen };
  }
  go(
    formScreen({
      // This is also the title when a linked video is changed.
      title: 'Add Video',
      cssClass: 'linking',
      form,
      closesAfterSave: true,
      belowFields: () => html`<button type="button" class="main soft" @click=${loadPreview}>Load Preview</button>
      ${preview.video || preview.title ? previewCard(preview, age ?? dateText(schoolDay())) : ''}`,
      async save(entered) {
        const video = videoOf(entered.link)!;
        // If the link was changed after "Load Preview", the preview has the picture of another video.
        const picture = video === preview.video ? preview.picture : '';
        const written = { ...changesOfForm(), entry: form.entry };
        const takeNewer = (newer: LinkedVideo, newerValues?: typeof extraValues) =>
          form.takeNewer(fieldsOf(newer, newerValues));
        return save({ ...entered, video, picture }, written, takeNewer);
      },
    }),
  );
}
