/** Draws the attachments of a composer in three groups, and the buttons that add more. */
import { html } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { extensionOf, sizeText } from '../../contract/files.ts';
import { tell } from '../frame/shell.ts';
import { attachedRow } from './attachments.ts';
import type { Source } from './composer-sources.ts';
import { fileAddress } from './files/addresses.ts';
import type { Group, Outgoing } from './files/outgoing.ts';
import { player } from './files/player.ts';
import { ring } from './files/ring.ts';
import { type IconName, icon } from './icons.ts';

export const groups: readonly Group[] = ['pictures', 'media', 'documents'];
const headings: Record<Group, string> = { pictures: 'Photos', media: 'Audio / Video', documents: 'File' };
const sources: Record<Source, { label: string; icon: IconName }> = {
  camera: { label: 'Camera', icon: 'camera' },
  gallery: { label: 'Photos', icon: 'picture' },
  document: { label: 'Document', icon: 'file' },
  recorder: { label: 'Record audio', icon: 'microphone' },
};
export const allSources = Object.keys(sources) as Source[];

/** The attachments of one composer, and what can be done with each. */
interface Attachments {
  items: readonly Outgoing[];
  /** Whether the groups have headings. A composer that takes photos alone has none. */
  hasHeadings: boolean;
  remove(item: Outgoing): void;
  retry(item: Outgoing): unknown;
}

const itemButton = (label: string, drawing: unknown, run: () => unknown) =>
  html`<button class="file-button" aria-label=${label} @click=${run}>${drawing}</button>`;
/** The buttons of an attachment: what they do depends on how far it has come. */
function controls(item: Outgoing, { remove, retry }: Attachments) {
  const { state, name, progress, uploadController, stop } = item;
  const removeItem = () => remove(item);
  // Before the upload has begun there is nothing to abort, so the file is removed.
  if (state === 'uploading')
    return itemButton(`Cancel ${name}`, ring(progress), uploadController ? () => uploadController.abort() : removeItem);
  // There is no `stop` while the person is still being asked to allow the microphone.
  if (state === 'recording') return itemButton('Stop recording', icon('stop'), stop ?? removeItem);
  return html`${state === 'stopped' ? itemButton(`Retry ${name}`, icon('refresh'), () => retry(item)) : ''}
    ${itemButton(`Remove ${name}`, icon('close'), removeItem)}`;
}

/** Opens the gallery of all attached pictures at this one. */
function openPicture(item: Outgoing, { items }: Attachments) {
  const pictures = items.filter(({ group, address }) => group === 'pictures' && address);
  // For a picture that is only on the server, `address` is that of its preview.
  const slides = pictures.map(({ data, id, address, name }) => ({ src: data ? address : fileAddress(id), name }));
  tell('launchGal', slides, pictures.indexOf(item));
}

/** The id under which the player knows an attachment. No id of a received file begins with "own". */
const idOfPlayer = ({ key }: Outgoing) => `own${key}`;

function pictureRow(item: Outgoing, attachments: Attachments) {
  const { name, address } = item;
  const open = () => openPicture(item, attachments);
  const image = html`<img src=${address} alt="">`;
  const picture = html`<button class="look" aria-label="Open ${name}" @click=${open}>${image}</button>`;
  return html`<li class="shot" aria-label=${name}>
      ${address ? picture : ''}<span class="over">${controls(item, attachments)}</span></li>`;
}
/**
 * A recording has an address once it has ended. Until then its row shows how long it is, and the recording ends when the
 * row leaves the page.
 */
function mediaRow(item: Outgoing, attachments: Attachments) {
  const { name, address, duration, state, endWithoutRow } = item;
  const runningTime = () => html`<span class="round live">${icon('microphone')}</span>
      <span class="track"></span><time>${duration || '00:00'}</time>`;
  return html`<li class="audio" aria-label=${name} ${ref(state === 'recording' ? endWithoutRow : undefined)}>
      ${address ? player(idOfPlayer(item), address, duration) : runningTime()}${controls(item, attachments)}</li>`;
}
function documentRow(item: Outgoing, attachments: Attachments) {
  const { name, data, size, state } = item;
  const open = () => data && tell('openFile', data, name);
  return html`<li class="file">
      <button ?disabled=${!data} @click=${open}>
        <span class="kind" aria-hidden="true">${extensionOf(name).slice(0, 4)}</span>
        <span class="text"><b>${name}</b><small>${state === 'stopped' ? 'Not uploaded' : sizeText(size)}</small></span>
      </button>${controls(item, attachments)}</li>`;
}
const rows = { pictures: pictureRow, media: mediaRow, documents: documentRow } satisfies Record<Group, unknown>;

export const attachedLists = (attachments: Attachments) =>
  groups.map(group => {
    const items = attachments.items.filter(item => item.group === group);
    if (!items.length) return '';
    const rowOf = (item: Outgoing) => {
      // The page doesn't have the data of a file that is only on the server. `attachedRow` can download it.
      const needsDownload = item.state === 'sent' && !item.data && group !== 'pictures';
      return needsDownload ? attachedRow(item, () => controls(item, attachments)) : rows[group](item, attachments);
    };
    return html`${attachments.hasHeadings ? html`<h2>${headings[group]}</h2>` : ''}
        <ul class=${group === 'pictures' ? 'shots' : 'files'}>${repeat(items, item => item.key, rowOf)}</ul>`;
  });

export const sourceButtons = (offered: readonly Source[], attach: Record<Source, () => unknown>) =>
  html`<h2>Add item</h2><div class="sources">${offered.map(
    source => html`<button type="button" aria-label=${sources[source].label} @click=${attach[source]}>
        ${icon(sources[source].icon)}<small>${sources[source].label}</small></button>`,
  )}</div>`;
