/**
 * Files in rows of words, as two earlier editions of the app had them. An edition is a record of options over what the app has
 * today for taking, sending and fetching files.
 */
import { html } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { durationOf, extensionOf, fileKind, joinName, nameParts, sizeText } from '../../contract/files.ts';
import { pickFiles, takePhoto } from '../device/capture.ts';
import { newName } from '../device/media.ts';
import { fitPicture } from '../device/pictures.ts';
import { takeVideo } from '../device/video.ts';
import { tell } from '../frame/shell.ts';
import { store } from '../kit/draw.ts';
import { addFile, forget, type Group, newOutgoing, type Outgoing, problemOf, send } from '../kit/files/outgoing.ts';
import { isPlaying, play, stop } from '../kit/files/player.ts';
import { cancelFetch, fetchFile, openLocal, receivedFile } from '../kit/files/received.ts';
import { recordInto } from '../kit/files/recording.ts';
import { say } from '../kit/messages.ts';
import { askSure, go, showMenu } from '../kit/screens.ts';
import { tabBar } from '../kit/tabs.ts';
import { typed } from '../kit/typed.ts';
import { asReceived } from './arrived.ts';

interface Edition {
  /** Size and kind are checked before a file is sent, and pictures come from the gallery alone. */
  checks: boolean;
  /** A file can be renamed in its row, with so many letters before the last dot; else the row shows the whole name. */
  nameLength?: number;
  /** Pixels of a picture's longer side, and its quality. */
  picture: [most: number, quality: number];
  /** Asks before a file travels. */
  asks: boolean;
}
const editions: Record<'Earlier' | 'First', Edition> = {
  Earlier: { checks: true, nameLength: 40, picture: [1200, 0.8], asks: false },
  First: { checks: false, picture: [600, 0.9], asks: true },
};

const state = store({
  edition: 'Earlier' as keyof typeof editions,
  items: [] as readonly Outgoing[],
  /** The picture that has grown, and how far it was turned. */
  large: 0,
  turn: 0,
});
const edition = () => editions[state.edition];
const mayTravel = async (name: string) => !edition().asks || askSure(`Transfer: ${name}`);

function add(group: Group, full: string) {
  const { name, extension } = nameParts(full);
  const item = newOutgoing(group, joinName(name.slice(0, edition().nameLength), extension));
  state.items = [...state.items, item];
  return item;
}
function remove(item: Outgoing, why = '') {
  forget(item);
  state.items = state.items.filter(one => one !== item);
  if (why) say(why);
}
async function take(item: Outgoing, file: Blob) {
  const problem = edition().checks && problemOf(file, item.name);
  if (problem || !(await mayTravel(item.name))) return remove(item, problem || '');
  await addFile(item, file, 'WORKBENCH');
}
async function takePicture(file: Blob, name: string) {
  const fitted = await fitPicture(file, ...edition().picture);
  if (fitted) await take(add('pictures', name), fitted);
}

const sources = {
  async Photo() {
    const photo = await takePhoto();
    if (photo) await takePicture(photo, newName('jpg'));
  },
  async Audio() {
    const item = add('media', '');
    const sound = await recordInto(item).catch(() => remove(item, 'The microphone can not be used.'));
    if (sound) await take(item, sound);
  },
  async Video() {
    const clip = await takeVideo();
    if (clip) await take(add('media', clip.name), clip);
  },
  async Gallery() {
    for (const file of await pickFiles({ accept: 'image/*', multiple: true })) await takePicture(file, file.name);
  },
  async Others() {
    for (const file of await pickFiles({ multiple: true })) {
      if (edition().checks && fileKind(file.name) === 'image') say('Please upload image using gallery.');
      else await take(add('documents', file.name), file);
    }
  },
};
const attach = () =>
  showMenu(
    Object.entries(sources).map(([label, run]) => ({ label, run })),
    'Attach',
  );

const word = (label: string, { name }: { name: string }, run: () => unknown) =>
  html`<button class="chip" aria-label=${`${label}: ${name}`} @click=${run}>${label}</button>`;
const percent = (part: number) => `${Math.ceil(part * 100)}%`;

function pictureOf(item: Outgoing) {
  if (!item.address || fileKind(item.name) !== 'image') return '';
  const isLarge = state.large === item.key;
  const grow = () => Object.assign(state, { large: isLarge ? 0 : item.key, turn: 0 });
  return html`<button class="grows" aria-label="Enlarge: ${item.name}" aria-pressed=${isLarge} @click=${grow}>
      <img src=${item.address} alt="" style="rotate:${isLarge ? state.turn : 0}deg"></button>
    ${isLarge ? word('Turn', item, () => (state.turn += 90)) : ''}`;
}
function nameOf(item: Outgoing) {
  const { nameLength } = edition();
  const { name, extension } = nameParts(item.name);
  const rename = (event: Event) => {
    item.name = joinName(typed(event), extension);
  };
  return nameLength
    ? html`<input aria-label="Name" maxlength=${nameLength} .value=${name} @change=${rename}>`
    : html`<span>${extension} - ${item.name}</span>`;
}
function wordsOf(item: Outgoing) {
  const { state: at, duration, data, name } = item;
  if (at === 'recording')
    return html`${durationOf(duration) ?? 0} sec ${word('Stop', item, () => (item.stop ? item.stop() : remove(item)))}`;
  if (at === 'uploading') return html`${percent(item.progress)} ${word('Cancel', item, () => item.control?.abort())}`;
  const open =
    at === 'sent'
      ? word('Open', item, () => data && tell('openFile', data, name))
      : word('Retry', item, () => send(item, 'WORKBENCH'));
  return html`${playerWord(item)}${open}${word('Delete', item, () => remove(item))}`;
}
function playerWord(item: Outgoing) {
  const { key, address, duration, name } = item;
  if (fileKind(name) !== 'audio') return '';
  const id = `own${key}`;
  return isPlaying(id) ? word('Pause', item, stop) : word('Play', item, () => play(id, address, duration));
}
const measuresOf = ({ size, duration }: Outgoing) =>
  html`<span>- ${[sizeText(size), duration].filter(Boolean).join(' - ')}</span>`;
const outgoing = (item: Outgoing) => html`
  <li class="words-row" ${ref(item.state === 'recording' ? item.onRow : undefined)}>
    ${pictureOf(item)}${item.state === 'recording' ? '' : html`${nameOf(item)} ${measuresOf(item)}`} ${wordsOf(item)}</li>`;

function incoming(item: Outgoing) {
  const { name, size } = item;
  const one = receivedFile(asReceived(item));
  const words = {
    looking: () => '',
    away: () => word('Download', one.file, async () => (await mayTravel(name)) && fetchFile(one, { wanted: true })),
    moving: () => html`${percent(one.progress)} ${word('Cancel', one.file, () => cancelFetch(one))}`,
    here: () => word('Open', one.file, () => openLocal(one)),
    missing: () => 'File Not Found',
  };
  return html`<li class="words-row"><span>${extensionOf(name)} - ${name} - ${sizeText(size)}</span> ${words[one.state]()}</li>`;
}

export const showAttachments = () =>
  go({
    title: 'Attachments',
    look: 'workbench',
    view: () => html`
      ${tabBar(Object.keys(editions) as (keyof typeof editions)[], state.edition, name => {
        state.edition = name;
      })}
      <div class="card"><button class="main soft" @click=${attach}>Attach</button>
        <ul aria-label="Attachments">${repeat(state.items, item => item.key, outgoing)}</ul></div>
      <div class="card"><h2>Download Attachments</h2>
        <ul aria-label="Download Attachments">${state.items.filter(item => item.state === 'sent').map(incoming)}</ul></div>`,
  });
