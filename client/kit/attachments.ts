/** Draws received attachments: pictures in a grid, recordings with a player, documents as rows that open them. */
import { html, type TemplateResult } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import type { Attachment } from '../../contract/attachments.ts';
import { extensionOf, fileKind, sizeText } from '../../contract/files.ts';
import { shell } from '../frame/shell.ts';
import { hideBrokenPicture } from './avatar.ts';
import { store, wait } from './draw.ts';
import { previewAddress } from './files/addresses.ts';
import { openPictures } from './files/gallery.ts';
import { groupSizes } from './files/grid.ts';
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
  const received = files.map(receivedFile);
  if (!inPlace) return html`<ul class="files">${repeat(received, idOf, one => fileRow(one, { tools }))}</ul>`;
  const ofKind = (kind: string) => received.filter(({ file }) => fileKind(file.name) === kind);
  const pictures = ofKind('image');
  const media = [...ofKind('video'), ...ofKind('audio')];
  const documents = ofKind('file');
  const mediaRow = (one: Received) => (fileKind(one.file.name) === 'video' ? videoTile(one) : audioRow(one));
  return html`${pictures.length ? grid(pictures) : ''}
    ${media.length ? html`<ul class="files">${repeat(media, idOf, mediaRow)}</ul>` : ''}
    ${documents.length ? html`<ul class="files">${repeat(documents, idOf, one => fileRow(one, { inPlace }))}</ul>` : ''}`;
}
const idOf = ({ file }: Received) => file.id;

/** The files that `viewObserver` downloads when their element comes near the visible part of the page. */
const watchedFiles = new Map<Element, Received>();
const viewObserver = new IntersectionObserver(
  entries => {
    for (const { target, isIntersecting } of entries) {
      const one = watchedFiles.get(target);
      if (!one) continue;
      one.isNear = isIntersecting;
      if (isIntersecting) void fetchFile(one);
    }
  },
  { rootMargin: '400px' },
);
/** One callback for each file. With a new callback, every drawing would stop observing the element and start again. */
const observerCallbacks = new WeakMap<Received, (element?: Element) => void>();
/** Written into the tag of a file's element: the file is downloaded when this element comes near. */
function watch(one: Received) {
  let callback = observerCallbacks.get(one);
  if (!callback) {
    let observed: Element | undefined;
    callback = element => {
      if (observed) {
        watchedFiles.delete(observed);
        viewObserver.unobserve(observed);
      }
      observed = element;
      if (!element) return;
      watchedFiles.set(element, one);
      viewObserver.observe(element);
    };
    observerCallbacks.set(one, callback);
  }
  return ref(callback);
}

/** A button that starts a download, or shows its progress and cancels it. */
function transferButton(one: Received) {
  const { state, progress, file } = one;
  if (state === 'fetching')
    return html`<button class="travel" aria-label="Cancel ${file.name}" @click=${() => cancelFetch(one)}>${ring(progress)}</button>`;
  if (state === 'notFetched')
    return html`<button class="travel" aria-label="Download ${file.name}" @click=${() => fetchFile(one, { wanted: true })}>${icon('download')}</button>`;
  return '';
}

/** The grids that show all their pictures, each by the id of its first picture. */
const unfolded = store({ grids: new Set<string>() });
function grid(pictures: readonly Received[]) {
  const gridId = pictures[0]!.file.id;
  const isFolded = pictures.length > 4 && !unfolded.grids.has(gridId);
  const unfold = () => {
    unfolded.grids = new Set([...unfolded.grids, gridId]);
  };
  let start = 0;
  // Of more than four pictures, only the first four are shown at first. A button such as "+3 more" covers the fourth.
  return groupSizes(pictures.length, gridId)
    .slice(0, isFolded ? 1 : undefined)
    .map(size => {
      const shown = pictures.slice(start, start + size);
      start += size;
      return html`<ul class="pictures of${size}">${repeat(shown, idOf, (one, index) =>
        isFolded && index === shown.length - 1
          ? html`<li ${watch(one)}>${picture(one, pictures)}
              <button class="rest" @click=${unfold}>+${pictures.length - 4} more</button></li>`
          : html`<li ${watch(one)}>${picture(one, pictures)}${transferButton(one)}</li>`,
      )}</ul>`;
    });
}
/**
 * Shows the server's preview until the picture itself has been downloaded. Each has its own element, because an element
 * whose picture failed to load stays hidden.
 */
const image = ({ address, file }: Received) =>
  address
    ? html`<img src=${address} alt="" decoding="async" @error=${hideBrokenPicture}>`
    : html`<img src=${previewAddress(file.id)} alt="" loading="lazy" decoding="async" @error=${hideBrokenPicture}>`;
/** "No picture" stands behind the picture. It shows when the browser can't draw the file. */
function picture(one: Received, all: readonly Received[]) {
  const { state, address, file } = one;
  if (state === 'missing') return html`<span class="lost">File Not Found</span>`;
  if (state === 'searching') return '';
  return html`<button aria-label=${file.name} @click=${() => openPictures(all, one)}>
    ${image(one)}${address ? html`<span class="lost">No picture</span>` : ''}</button>`;
}

const videoTile = (one: Received) => html`
  <li class="video" ${watch(one)}>
    <button aria-label=${one.file.name} @click=${() => openFile(one, { inPlace: true })}>
      ${one.state === 'searching' ? '' : html`<img src=${previewAddress(one.file.id)} alt="" loading="lazy" @error=${hideBrokenPicture}>`}
      ${one.state === 'missing' ? html`<span class="lost">File Not Found</span>` : html`<span class="start">${icon('play')}</span>`}
      <time>${one.file.duration}</time></button>${transferButton(one)}</li>`;

const audioRow = (one: Received, tools?: ShowOptions['tools']) => html`
  <li class="audio" aria-label=${one.file.name} ${watch(one)}>${
    one.state === 'ready'
      ? player(one.file.id, one.address, one.file.duration)
      : html`<span class="round">${icon('microphone')}</span><span class="track"></span>
        <time>${one.state === 'missing' ? 'File Not Found' : one.file.duration}</time>${transferButton(one)}`
  }${tools?.(one.file) ?? ''}</li>`;

const openHere = (one: Received) => (fileKind(one.file.name) === 'image' ? openPictures([one], one) : openLocal(one));
async function openFile(one: Received, { inPlace }: ShowOptions) {
  // "searching" lasts until the page knows whether this device has a copy of the file.
  while (WEB && one.state === 'searching') await wait(50);
  // The file may be downloading because it is in view. It opens when the download ends, unless somebody cancels that.
  if (WEB && one.state === 'fetching') {
    while (one.state === 'fetching') await wait(50);
    return one.state === 'ready' && openHere(one);
  }
  if (one.state === 'ready') return openHere(one);
  if (one.state === 'fetching') return shell.showError?.('This file is already in queue', 'note');
  await fetchFile(one, { wanted: true });
  const isDownloaded = !!one.local;
  // On a phone a file within a message doesn't open by itself after its download: the person may be reading on.
  const opensByItself = !inPlace || WEB;
  if (isDownloaded && opensByItself) openHere(one);
}
/** The start of a file's row: its extension or, as people know pictures by sight, the picture itself. */
const kindMark = (one: Received) => html`<span class="kind" aria-hidden="true">
  ${extensionOf(one.file.name).slice(0, 4)}${
    fileKind(one.file.name) === 'image' && one.state !== 'searching' ? image(one) : ''
  }</span>`;
const fileRow = (one: Received, { inPlace, tools }: ShowOptions) => html`
  <li class="file" ${inPlace ? watch(one) : ''}>
    <button @click=${() => openFile(one, { inPlace })}>
      ${kindMark(one)}
      <span class="text"><b>${one.file.name}</b>
        <small>${one.state === 'missing' ? 'File Not Found' : sizeText(one.file.size)}</small></span></button>
    ${transferButton(one)}${tools?.(one.file) ?? ''}</li>`;

/** The row of a stored file in a composer: a recording plays, any other file opens. */
export function attachedRow({ id, name, size, duration }: Attachment, tools: () => unknown) {
  const one = receivedFile({ id, name, size, duration });
  return fileKind(name) === 'audio' ? audioRow(one, tools) : fileRow(one, { tools });
}
