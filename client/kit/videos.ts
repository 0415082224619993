/**
 * Videos of the public video site: their pictures, and the form that links one.
 *
 *   linkVideo({ fields: [topicField], save: ({ video, title, topic }, written) => ... });   // or with the `edited` one
 */
import './videos.css';
import { html } from 'lit-html';
import { text } from '../../contract/rules.ts';
import { videoService } from '../../contract/services/videos.ts';
import { readSiteData, videoOf } from '../../contract/video-links.ts';
import { serviceOf } from '../frame/server.ts';
import { tell } from '../frame/shell.ts';
import type { Written } from '../remote/client.ts';
import { ask } from './ask.ts';
import { hide } from './avatar.ts';
import { dateText, schoolDay } from './dates.ts';
import { store } from './draw.ts';
import { createForm, type Field } from './form.ts';
import { formScreen } from './form-screen.ts';
import { icon } from './icons.ts';
import { say } from './messages.ts';
import { go } from './screens.ts';

const site = serviceOf(videoService);
export const addressOf = (video: string) => window.OVConfig.videoWatch + video;
export const watchOutside = (video: string) => tell('openBrowser', addressOf(video));

export const videoPicture = (picture: string) =>
  html`<span class="still">${icon('play')}${
    picture ? html`<img src=${picture} alt="" loading="lazy" @error=${hide}>` : ''
  }</span>`;

const noVideo = 'Please enter valid youtube link';
interface Linked {
  id: string;
  /** The id that the video site gave it. */
  video: string;
  title: string;
  picture: string;
}
const link = {
  name: 'link',
  label: 'Video Link',
  rule: text(1, 500),
  check: text => (videoOf(text) ? undefined : noVideo),
} as const satisfies Field;
const title = { name: 'title', label: 'Video Title', rule: text(1, 200) } as const satisfies Field;

interface Linking<Name extends string> {
  /** The one that is changed, and how old it is; else one is added. */
  edited?: Linked | undefined;
  age?: string | undefined;
  /** What else is asked for, and what is there of it. */
  fields?: readonly (Field & { name: Name })[];
  others?: Partial<Record<Name, string>> | undefined;
  /** `written` says which fields were changed, and what stood there; `takeNewer` takes what somebody else has saved meanwhile. */
  save(
    values: Record<Name, string> & Omit<Linked, 'id'>,
    written: Written & { changed: string; seen: string[] },
    takeNewer: (newer: Linked, others?: Partial<Record<Name, string>>) => void,
  ): Promise<unknown>;
}
export function linkVideo<Name extends string = never>({ edited, age, fields = [], others, save }: Linking<Name>) {
  const form = createForm<readonly (Field & { name: 'link' | 'title' | Name })[]>([
    link,
    { ...title, changed: typed },
    ...fields,
  ]);
  const fieldsOf = ({ video, title }: Linked, others?: Partial<Record<Name, string>>) =>
    ({ link: addressOf(video), title, ...others }) as typeof form.values;
  if (edited) form.fill(fieldsOf(edited, others));
  const preview = store({ picture: edited?.picture ?? '', video: edited?.video ?? '', title: edited?.title ?? '' });

  function typed(title: string) {
    preview.title = title.trim().toLowerCase();
  }
  async function load() {
    const video = videoOf(form.values.link);
    if (!video) return form.showProblem('link', noVideo);
    const before = { ...form.values };
    const reply = await ask(site.siteData({ video }), { cover: true });
    // Whoever types on meanwhile is right: this is another video's, or has a title already.
    if (!reply || form.values.link !== before.link) return;
    const found = readSiteData(reply.found);
    const title = form.values.title === before.title ? (found?.title ?? '') : form.values.title;
    Object.assign(form.values, { link: addressOf(video), title });
    Object.assign(preview, { video, picture: found?.picture ?? '', title });
    if (!found?.title) say('Error Fetching Details');
  }
  go(
    formScreen({
      title: 'Add Video',
      look: 'linking',
      form,
      closesAfterSave: true,
      belowFields: () => html`<button type="button" class="main soft" @click=${load}>Load Preview</button>
      ${
        preview.video || preview.title
          ? html`<button type="button" class="card preview" ?disabled=${!preview.video} @click=${() => watchOutside(preview.video)}>
            ${videoPicture(preview.picture)}<b>${preview.title || 'Video Title'}</b>
            <small>${age ?? dateText(schoolDay())}</small></button>`
          : ''
      }`,
      async save(entered) {
        const video = videoOf(entered.link)!;
        // A picture belongs to the video that it was loaded for.
        const changed = form.changed();
        const seen = form.seen().map((text, at) => (changed.split(',')[at] === 'link' ? (videoOf(text) ?? '') : text));
        const picture = video === preview.video ? preview.picture : '';
        return save({ ...entered, video, picture }, { changed, seen, entry: form.entry }, (newer, others) =>
          form.takeNewer(fieldsOf(newer, others)),
        );
      },
    }),
  );
}
