/** Draws received attachments: pictures in a grid, recordings with a player, documents as rows that open them. */
import { html, type TemplateResult } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Attachment } from '../../contract/attachments.ts';
import { extensionOf, fileKind, sizeText } from '../../contract/files.ts';
import { shell } from '../frame/shell.ts';
import { hideBrokenPicture } from './avatar.ts';
import { store, wait } from './draw.ts';
import { previewAddress } from './files/addresses.ts';
import { openPictures } from './files/gallery.ts';
import { groupSizes } from './files/grid.ts';
import { downloadWhenNear } from './files/near.ts';
import { player } from './files/player.ts';
import { cancelFetch, fetchFile, openLocal, type Received, receivedFile } from './files/received.ts';
import { ring } from './files/ring.ts';
import { icon } from './icons.ts';

export interface ShowOptions {
  /**
   * For messages and posts: pictures, videos and recordings are shown within the message, and files that come into view
   * are downloaded without a tap. Without this option every file is a row, and a tap downloads and opens it.
   */
  inPlace?: boolean;
  /** Further buttons at the end of a file's row. */
  tools?(file: Attachment): unknown;
}

/** Draws the files of one message, post or notice as one group. */
export function showAttachments(
  files: readonly Attachment[],
  { inPlace = false, tools }: ShowOptions = {},
): TemplateResult {
  const receivedFiles = files.map(receivedFile);
  if (!inPlace)
    return html`<ul class="files">${repeat(receivedFiles, idOf, received => fileRow(received, { tools }))}</ul>`;
  const ofKind = (kind: string) => receivedFiles.filter(({ file }) => fileKind(file.name) === kind);
  const pictures = ofKind('image');
  const media = [...ofKind('video'), ...ofKind('audio')];
  const documents = ofKind('file');
  const mediaRow = (received: Received) =>
    fileKind(received.file.name) === 'video' ? videoTile(received) : audioRow(received);
  const rows = (shown: readonly Received[], row: (received: Received) => TemplateResult) =>
    shown.length ? html`<ul class="files">${repeat(shown, idOf, row)}</ul>` : '';
  return html`${pictures.length ? grid(pictures) : ''}
    ${rows(media, mediaRow)}
    ${rows(documents, received => fileRow(received, { inPlace }))}`;
}
const idOf = ({ file }: Received) => file.id;

/** A button that starts a download, or shows its progress and cancels it. */
function transferButton(received: Received) {
  const { state, progress, file } = received;
  if (state === 'fetching') {
    return html`<button class="file-button" aria-label="Cancel ${file.name}"
      @click=${() => cancelFetch(received)}>${ring(progress)}</button>`;
  }
  if (state === 'notFetched') {
    return html`<button class="file-button" aria-label="Download ${file.name}"
      @click=${() => fetchFile(received, { wanted: true })}>${icon('download')}</button>`;
  }
  return '';
}

/** The grids that show all their pictures, each by the id of its first picture. */
const unfolded = store({ grids: new Set<string>() });
/** Of more than four pictures, only the first four are shown until somebody taps "+3 more" on the fourth. */
function grid(pictures: readonly Received[]) {
  const gridId = pictures[0]!.file.id;
  const isFolded = pictures.length > 4 && !unfolded.grids.has(gridId);
  const unfold = () => {
    unfolded.grids = new Set([...unfolded.grids, gridId]);
  };
  const tile = (received: Received) =>
    html`<li ${downloadWhenNear(received)}>${picture(received, pictures)}${transferButton(received)}</li>`;
  const tileWithMore = (received: Received) => html`<li ${downloadWhenNear(received)}>${picture(received, pictures)}
    <button class="rest" @click=${unfold}>+${pictures.length - 4} more</button></li>`;
  const group = (shown: readonly Received[]) =>
    html`<ul class="pictures of${shown.length}">${repeat(shown, idOf, (received, index) =>
      isFolded && index === 3 ? tileWithMore(received) : tile(received),
    )}</ul>`;
  if (isFolded) return [group(pictures.slice(0, 4))];
  let start = 0;
  // The sizes look random, but are always the same for the same id.
  return groupSizes(pictures.length, gridId).map(size => {
    const shown = pictures.slice(start, start + size);
    start += size;
    return group(shown);
  });
}
const notFound = html`<span class="lost">File Not Found</span>`;
/** Without a preview, the element was hidden until the picture itself has been loaded. */
const showPicture = (event: Event) => {
  (event.target as HTMLElement).hidden = false;
};
/**
 * Shows the server's preview until the picture itself has been downloaded. Both have the same element, because browsers
 * then keep the preview on view until they can draw the picture.
 */
const image = ({ address, file }: Received) =>
  html`<img loading=${address ? 'eager' : 'lazy'} src=${address || previewAddress(file.id)} alt=""
    @load=${showPicture} @error=${hideBrokenPicture}>`;
/** "No picture" stands behind the picture. It shows when the browser can't draw the file. */
function picture(received: Received, allPictures: readonly Received[]) {
  const { state, address, file } = received;
  if (state === 'missing') return notFound;
  // The page is still looking for a copy of the file on this device.
  if (state === 'searching') return '';
  return html`<button aria-label=${file.name} @click=${() => openPictures(allPictures, received)}>
    ${image(received)}${address ? html`<span class="lost">No picture</span>` : ''}</button>`;
}

function videoTile(received: Received) {
  const { state, file } = received;
  const preview = html`<img src=${previewAddress(file.id)} alt="" loading="lazy" @error=${hideBrokenPicture}>`;
  return html`
  <li class="video" ${downloadWhenNear(received)}>
    <button aria-label=${file.name} @click=${() => openFile(received, { inPlace: true })}>
      ${state === 'searching' ? '' : preview}
      ${state === 'missing' ? notFound : html`<span class="start">${icon('play')}</span>`}
      <time>${file.duration}</time></button>${transferButton(received)}</li>`;
}

/** A recording has its player once it is on this device. Until then, the row shows a microphone and an empty bar. */
function audioRow(received: Received, tools?: ShowOptions['tools']) {
  const { state, address, file } = received;
  const placeholder = () => html`<span class="round">${icon('microphone')}</span><span class="track"></span>
    <time>${state === 'missing' ? 'File Not Found' : file.duration}</time>${transferButton(received)}`;
  return html`
  <li class="audio" aria-label=${file.name} ${downloadWhenNear(received)}>${
    state === 'ready' ? player(file.id, address, file.duration) : placeholder()
  }${tools?.(file) ?? ''}</li>`;
}

const openDownloaded = (received: Received) =>
  fileKind(received.file.name) === 'image' ? openPictures([received], received) : openLocal(received);
/** On a computer, every file opens as soon as it is downloaded. */
async function openOnComputer(received: Received) {
  // A file that is in view may be downloading already.
  if (received.state === 'fetching') {
    while (received.state === 'fetching') await wait(50);
    if (received.state === 'ready') openDownloaded(received);
    return;
  }
  await fetchFile(received, { wanted: true });
  if (received.local) openDownloaded(received);
}
/** On a phone, a file within a message is only downloaded, because the person may be reading on. */
async function openOnPhone(received: Received, { inPlace }: ShowOptions) {
  if (received.state === 'fetching') return shell.showError?.('This file is already in queue', 'note');
  await fetchFile(received, { wanted: true });
  if (received.local && !inPlace) openDownloaded(received);
}
async function openFile(received: Received, options: ShowOptions) {
  // "searching" lasts until the page knows whether this device has a copy of the file.
  while (received.state === 'searching') await wait(50);
  if (received.state === 'ready') return openDownloaded(received);
  return WEB ? openOnComputer(received) : openOnPhone(received, options);
}
/** The start of a file's row: its extension. People know pictures by sight, so a picture covers its extension. */
const kindMark = (received: Received) => html`<span class="kind" aria-hidden="true">
  ${extensionOf(received.file.name).slice(0, 4)}${
    fileKind(received.file.name) === 'image' && received.state !== 'searching' ? image(received) : ''
  }</span>`;
const fileRow = (received: Received, { inPlace, tools }: ShowOptions) => html`
  <li class="file" ${inPlace ? downloadWhenNear(received) : ''}>
    <button @click=${() => openFile(received, { inPlace })}>
      ${kindMark(received)}
      <span class="text"><b>${received.file.name}</b>
        <small>${received.state === 'missing' ? 'File Not Found' : sizeText(received.file.size)}</small></span></button>
    ${transferButton(received)}${tools?.(received.file) ?? ''}</li>`;

/** For composers: the row of an attached file that has to be downloaded before it can be played or opened. */
export function attachedRow({ id, name, size, duration }: Attachment, tools: () => unknown) {
  const received = receivedFile({ id, name, size, duration });
  return fileKind(name) === 'audio' ? audioRow(received, tools) : fileRow(received, { tools });
}
