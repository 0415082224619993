/**
 * Shows attachments as two earlier editions of the app did, in rows with words as buttons. Both use today's functions
 * for picking, uploading and downloading files; each edition has options for what it did differently.
 */
import { html } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { extensionOf, fileKind, joinName, secondsOf, sizeText, splitFileName } from '../../contract/files.ts';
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
import { asReceived } from './as-received.ts';

/** The module code of the workbench's uploads. */
const module = 'WORKBENCH';

interface Edition {
  /** The size and kind of a file are checked before the upload, and "Others" accepts no pictures. */
  checksFiles: boolean;
  /** The most letters of a name before its extension. Editions without this option can't rename a file. */
  nameLength?: number;
  /** The pixels of a picture's longer side, and its quality from 0 to 1. */
  picture: [pixels: number, quality: number];
  /** Asks people before each upload and download. */
  asksBefore: boolean;
}
const editions: Record<'Earlier' | 'First', Edition> = {
  Earlier: { checksFiles: true, nameLength: 40, picture: [1200, 0.8], asksBefore: false },
  First: { checksFiles: false, picture: [600, 0.9], asksBefore: true },
};

const state = store({
  edition: 'Earlier' as keyof typeof editions,
  items: [] as readonly Outgoing[],
  /** The key of the picture that is shown large, or 0. */
  enlargedKey: 0,
  /** By how many degrees the large picture is turned. */
  degrees: 0,
});
const edition = () => editions[state.edition];
const mayTransfer = async (name: string) => !edition().asksBefore || askSure(`Transfer: ${name}`);

/** Lists a file. An edition with a `nameLength` shortens its name. */
function addItem(group: Group, fileName: string) {
  const { name, extension } = splitFileName(fileName);
  const item = newOutgoing(group, joinName(name.slice(0, edition().nameLength), extension));
  state.items = [...state.items, item];
  return item;
}
function removeItem(item: Outgoing, why = '') {
  forget(item);
  state.items = state.items.filter(one => one !== item);
  if (why) say(why);
}
async function upload(item: Outgoing, file: Blob) {
  const problem = edition().checksFiles && problemOf(file, item.name);
  if (problem || !(await mayTransfer(item.name))) return removeItem(item, problem || '');
  await addFile(item, file, module);
}
/** Makes a picture as small as the edition wants it, and uploads it. */
async function uploadPicture(file: Blob, name: string) {
  const fitted = await fitPicture(file, ...edition().picture);
  if (fitted) await upload(addItem('pictures', name), fitted);
}

/** The entries of the menu "Attach", each with what a tap on it does. */
const sources = {
  async Photo() {
    const photo = await takePhoto();
    if (photo) await uploadPicture(photo, newName('jpg'));
  },
  async Audio() {
    // `recordInto` names the recording, once it knows in which format this device records.
    const item = addItem('media', '');
    const sound = await recordInto(item).catch(() => removeItem(item, 'The microphone can not be used.'));
    if (sound) await upload(item, sound);
  },
  async Video() {
    const clip = await takeVideo();
    if (clip) await upload(addItem('media', clip.name), clip);
  },
  async Gallery() {
    for (const file of await pickFiles({ accept: 'image/*', multiple: true })) await uploadPicture(file, file.name);
  },
  async Others() {
    for (const file of await pickFiles({ multiple: true })) {
      if (edition().checksFiles && fileKind(file.name) === 'image') say('Please upload image using gallery.');
      else await upload(addItem('documents', file.name), file);
    }
  },
};
const attach = () =>
  showMenu(
    Object.entries(sources).map(([label, run]) => ({ label, run })),
    'Attach',
  );

/** A button for the item `name`. Screen readers also hear that name, because each row has the same buttons. */
const wordButton = (label: string, { name }: { name: string }, run: () => unknown) =>
  html`<button class="chip" aria-label=${`${label}: ${name}`} @click=${run}>${label}</button>`;
const percent = (part: number) => `${Math.ceil(part * 100)}%`;

/** The picture of a row. A tap shows it large, with a button that turns it. */
function pictureButton(item: Outgoing) {
  if (!item.address || fileKind(item.name) !== 'image') return '';
  const isLarge = state.enlargedKey === item.key;
  const resize = () => Object.assign(state, { enlargedKey: isLarge ? 0 : item.key, degrees: 0 });
  return html`<button class="grows" aria-label="Enlarge: ${item.name}" aria-pressed=${isLarge} @click=${resize}>
      <img src=${item.address} alt="" style="rotate:${isLarge ? state.degrees : 0}deg"></button>
    ${isLarge ? wordButton('Turn', item, () => (state.degrees += 90)) : ''}`;
}
/** The file's name: as a field in an edition that can rename files, else as a text. */
function nameView(item: Outgoing) {
  const { nameLength } = edition();
  const { name, extension } = splitFileName(item.name);
  const rename = (event: Event) => {
    item.name = joinName(typed(event), extension);
  };
  return nameLength
    ? html`<input aria-label="Name" maxlength=${nameLength} .value=${name} @change=${rename}>`
    : html`<span>${extension} - ${item.name}</span>`;
}
function stateButtons(item: Outgoing) {
  const { duration, data, name } = item;
  if (item.state === 'recording') {
    // While the device still asks whether the app may use the microphone, there is no recording to stop.
    const stopRecording = () => (item.stop ? item.stop() : removeItem(item));
    return html`${secondsOf(duration) ?? 0} sec ${wordButton('Stop', item, stopRecording)}`;
  }
  if (item.state === 'uploading')
    return html`${percent(item.progress)} ${wordButton('Cancel', item, () => item.uploadController?.abort())}`;
  const open =
    item.state === 'sent'
      ? wordButton('Open', item, () => data && tell('openFile', data, name))
      : wordButton('Retry', item, () => send(item, module));
  return html`${playButton(item)}${open}${wordButton('Delete', item, () => removeItem(item))}`;
}
function playButton(item: Outgoing) {
  const { key, address, duration, name } = item;
  if (fileKind(name) !== 'audio') return '';
  // The player also plays received files, by their ids, and none of those begins with "own".
  const soundId = `own${key}`;
  if (isPlaying(soundId)) return html`<span class="stops-sound">${wordButton('Pause', item, stop)}</span>`;
  return wordButton('Play', item, () => play(soundId, address, duration));
}
const sizeAndDuration = ({ size, duration }: Outgoing) =>
  html`<span>- ${[sizeText(size), duration].filter(Boolean).join(' - ')}</span>`;
function outgoingRow(item: Outgoing) {
  // A running recording shows only its seconds, and ends when its row leaves the page.
  const isRecording = item.state === 'recording';
  const description = isRecording ? '' : html`${nameView(item)} ${sizeAndDuration(item)}`;
  return html`
  <li class="words-row" ${ref(isRecording ? item.endWithoutRow : undefined)}>
    ${pictureButton(item)}${description} ${stateButtons(item)}</li>`;
}

/** The row of a sent file as other people get it, who have to download it first. */
function incomingRow(item: Outgoing) {
  const { name, size } = item;
  const received = receivedFile(asReceived(item));
  const download = async () => (await mayTransfer(name)) && fetchFile(received, { wanted: true });
  const contentByState = {
    searching: () => '',
    notFetched: () => wordButton('Download', received.file, download),
    fetching: () =>
      html`${percent(received.progress)} ${wordButton('Cancel', received.file, () => cancelFetch(received))}`,
    ready: () => wordButton('Open', received.file, () => openLocal(received)),
    missing: () => 'File Not Found',
  };
  return html`<li class="words-row"><span>${extensionOf(name)} - ${name} - ${sizeText(size)}</span> ${contentByState[received.state]()}</li>`;
}

export const showAttachments = () =>
  go({
    title: 'Attachments',
    cssClass: 'workbench',
    view: () => html`
      ${tabBar(Object.keys(editions) as (keyof typeof editions)[], state.edition, name => {
        state.edition = name;
      })}
      <div class="card"><button class="main soft" @click=${attach}>Attach</button>
        <ul aria-label="Attachments">${repeat(state.items, item => item.key, outgoingRow)}</ul></div>
      <div class="card"><h2>Download Attachments</h2>
        <ul aria-label="Download Attachments">${state.items.filter(item => item.state === 'sent').map(incomingRow)}</ul></div>`,
  });
