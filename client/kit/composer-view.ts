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
  html`<button class="travel" aria-label=${label} @click=${run}>${drawing}</button>`;
/** The buttons of an attachment: what they do depends on how far it has come. */
function controls(item: Outgoing, { remove, retry }: Attachments) {
  const { state, name, progress, control, stop } = item;
  const removeItem = () => remove(item);
  // Before the upload has begun there is nothing to abort, so the file is removed.
  if (state === 'uploading')
    return itemButton(`Cancel ${name}`, ring(progress), control ? () => control.abort() : removeItem);
  // There is no `stop` while the person is still being asked to allow the microphone.
  if (state === 'recording') return itemButton('Stop recording', icon('stop'), stop ?? removeItem);
  return html`${state === 'stopped' ? itemButton(`Retry ${name}`, icon('refresh'), () => retry(item)) : ''}
    ${itemButton(`Remove ${name}`, icon('close'), removeItem)}`;
}

/** Opens the gallery of all attached pictures at this one. */
function openPicture(item: Outgoing, { items }: Attachments) {
  const pictures = items.filter(({ group, address }) => group === 'pictures' && address);
  // The address of a stored picture leads only to its preview.
  const sources = pictures.map(({ stored, id, address, name }) => ({ src: stored ? fileAddress(id) : address, name }));
  tell('launchGal', sources, pictures.indexOf(item));
}

/** The player also plays received files, by their ids. This id is never one of those. */
const idOfPlayer = ({ key }: Outgoing) => `own${key}`;

const rows: Record<Group, (item: Outgoing, attachments: Attachments) => unknown> = {
  pictures: (item, attachments) => html`<li class="shot" aria-label=${item.name}>
      ${item.address ? html`<button class="look" aria-label="Open ${item.name}" @click=${() => openPicture(item, attachments)}><img src=${item.address} alt=""></button>` : ''}<span class="over">${controls(item, attachments)}</span></li>`,
  media: (item, attachments) =>
    html`<li class="audio" aria-label=${item.name} ${ref(item.state === 'recording' ? item.onRow : undefined)}>${
      item.address
        ? player(idOfPlayer(item), item.address, item.duration)
        : html`<span class="round live">${icon('microphone')}</span><span class="track"></span><time>${item.duration || '00:00'}</time>`
    }${controls(item, attachments)}</li>`,
  documents: (item, attachments) => html`<li class="file">
      <button ?disabled=${!item.data} @click=${() => item.data && tell('openFile', item.data, item.name)}>
        <span class="kind" aria-hidden="true">${extensionOf(item.name).slice(0, 4)}</span>
        <span class="text"><b>${item.name}</b><small>${item.state === 'stopped' ? 'Not uploaded' : sizeText(item.size)}</small></span>
      </button>${controls(item, attachments)}</li>`,
};

export const attachedLists = (attachments: Attachments) =>
  groups.map(group => {
    const items = attachments.items.filter(item => item.group === group);
    if (!items.length) return '';
    const rowOf = (item: Outgoing) => {
      // This page has no data of a stored file. `attachedRow` can download it.
      const needsDownload = item.stored && group !== 'pictures';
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
