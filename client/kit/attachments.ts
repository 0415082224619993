/** Received attachments: pictures in a grid, recordings that play, documents that open. */
import { html, type TemplateResult } from 'lit-html';
import { type Ref, ref } from 'lit-html/directives/ref.js';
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
   * Pictures, videos and recordings are shown in place, and what comes into view is fetched without a tap: for messages
   * and posts. Else every file is a row that a tap fetches and opens.
   */
  inPlace?: boolean;
  /** What can be done with a file, in its row. */
  tools?(file: Attachment): unknown;
}

/** Draws the files of one message, post or notice as one group. */
export function showAttachments(
  files: readonly Attachment[],
  { inPlace = false, tools }: ShowOptions = {},
): TemplateResult {
  const all = files.map(receivedFile);
  if (!inPlace) return html`<ul class="files">${repeat(all, keyOf, one => fileRow(one, true, tools))}</ul>`;
  const ofKind = (kind: string) => all.filter(({ file }) => fileKind(file.name) === kind);
  const pictures = ofKind('image');
  const media = [...ofKind('video'), ...ofKind('audio')];
  const documents = ofKind('file');
  return html`${pictures.length ? grid(pictures) : ''}
    ${
      media.length
        ? html`<ul class="files">${repeat(media, keyOf, one => (fileKind(one.file.name) === 'video' ? videoTile(one) : audioRow(one)))}</ul>`
        : ''
    }
    ${documents.length ? html`<ul class="files">${repeat(documents, keyOf, one => fileRow(one, false))}</ul>` : ''}`;
}
const keyOf = ({ file }: Received) => file.id;

/** Fetches what comes near the view. */
const near = new Map<Element, Received>();
const watcher = new IntersectionObserver(
  entries => {
    for (const { target, isIntersecting } of entries) {
      const one = near.get(target);
      if (!one) continue;
      one.near = isIntersecting;
      if (isIntersecting) void fetchFile(one);
    }
  },
  { rootMargin: '400px' },
);
/** One callback for each file: a new one would watch the element anew with every drawing. */
const watchers = new WeakMap<Received, (element?: Element) => void>();
function watch(one: Received) {
  let found = watchers.get(one);
  if (!found) {
    let before: Element | undefined;
    found = element => {
      if (before) {
        near.delete(before);
        watcher.unobserve(before);
      }
      before = element;
      if (!element) return;
      near.set(element, one);
      watcher.observe(element);
    };
    watchers.set(one, found);
  }
  return ref(found as unknown as Ref);
}

/** Starts, shows or cancels the transfer. */
function control(one: Received) {
  const { state, progress, file } = one;
  if (state === 'moving')
    return html`<button class="travel" aria-label="Cancel ${file.name}" @click=${() => cancelFetch(one)}>${ring(progress)}</button>`;
  if (state === 'away')
    return html`<button class="travel" aria-label="Download ${file.name}" @click=${() => fetchFile(one, { wanted: true })}>${icon('download')}</button>`;
  return '';
}

const unfolded = store({ groups: new Set<string>() });
function grid(pictures: readonly Received[]) {
  const group = pictures[0]!.file.id;
  const more = pictures.length > 4 && !unfolded.groups.has(group);
  const open = () => {
    unfolded.groups = new Set([...unfolded.groups, group]);
  };
  let at = 0;
  return groupSizes(pictures.length, group)
    .slice(0, more ? 1 : undefined)
    .map(size => {
      const shown = pictures.slice(at, at + size);
      at += size;
      return html`<ul class="pictures of${size}">${repeat(shown, keyOf, (one, index) =>
        more && index === 3
          ? html`<li ${watch(one)}>${picture(one, pictures)}
              <button class="rest" @click=${open}>+${pictures.length - 4} more</button></li>`
          : html`<li ${watch(one)}>${picture(one, pictures)}${control(one)}</li>`,
      )}</ul>`;
    });
}
/** The server's small picture until the whole one is here: an element of its own, as a failed one stays hidden. */
const image = ({ address, file }: Received) =>
  address
    ? html`<img src=${address} alt="" decoding="async" @error=${hideBrokenPicture}>`
    : html`<img src=${previewAddress(file.id)} alt="" loading="lazy" decoding="async" @error=${hideBrokenPicture}>`;
function picture(one: Received, all: readonly Received[]) {
  const { state, address, file } = one;
  if (state === 'missing') return html`<span class="lost">File Not Found</span>`;
  if (state === 'looking') return '';
  return html`<button aria-label=${file.name} @click=${() => openPictures(all, one)}>
    ${image(one)}${address ? html`<span class="lost">No picture</span>` : ''}</button>`;
}

const videoTile = (one: Received) => html`
  <li class="video" ${watch(one)}>
    <button aria-label=${one.file.name} @click=${() => openFile(one, false)}>
      ${one.state === 'looking' ? '' : html`<img src=${previewAddress(one.file.id)} alt="" loading="lazy" @error=${hideBrokenPicture}>`}
      ${one.state === 'missing' ? html`<span class="lost">File Not Found</span>` : html`<span class="start">${icon('play')}</span>`}
      <time>${one.file.duration}</time></button>${control(one)}</li>`;

const audioRow = (one: Received, tools?: ShowOptions['tools']) => html`
  <li class="audio" aria-label=${one.file.name} ${watch(one)}>${
    one.state === 'here'
      ? player(one.file.id, one.address, one.file.duration)
      : html`<span class="round">${icon('microphone')}</span><span class="track"></span>
        <time>${one.state === 'missing' ? 'File Not Found' : one.file.duration}</time>${control(one)}`
  }${tools?.(one.file) ?? ''}</li>`;

const show = (one: Received) => (fileKind(one.file.name) === 'image' ? openPictures([one], one) : openLocal(one));
async function openFile(one: Received, opens: boolean) {
  while (WEB && one.state === 'looking') await wait(50);
  // What is on its way because it is in view opens once it has come, unless that is given up.
  if (WEB && one.state === 'moving') {
    while (one.state === 'moving') await wait(50);
    return one.state === 'here' && show(one);
  }
  if (one.state === 'here') return show(one);
  if (one.state === 'moving') return shell.showError?.('This file is already in queue', 'note');
  await fetchFile(one, { wanted: true });
  // A computer has room for it at once; on a phone the person may go on reading.
  if ((opens || WEB) && one.local) show(one);
}
/** A picture's row shows it small; people know it by that, not by its name. */
const mark = (one: Received) => html`<span class="kind" aria-hidden="true">
  ${extensionOf(one.file.name).slice(0, 4)}${
    fileKind(one.file.name) === 'image' && one.state !== 'looking' ? image(one) : ''
  }</span>`;
const fileRow = (one: Received, opens: boolean, tools?: ShowOptions['tools']) => html`
  <li class="file" ${opens ? '' : watch(one)}>
    <button @click=${() => openFile(one, opens)}>
      ${mark(one)}
      <span class="text"><b>${one.file.name}</b>
        <small>${one.state === 'missing' ? 'File Not Found' : sizeText(one.file.size)}</small></span></button>
    ${control(one)}${tools?.(one.file) ?? ''}</li>`;

/** One file among others that are still to be sent: a recording plays, all else opens. */
export function attachedRow({ id, name, size, duration }: Attachment, tools: () => unknown) {
  const one = receivedFile({ id, name, size, duration });
  return fileKind(name) === 'audio' ? audioRow(one, tools) : fileRow(one, true, tools);
}
