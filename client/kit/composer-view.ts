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

interface Attached {
  items: readonly Outgoing[];
  /** Whether the groups have headings. A composer that takes photos alone has none. */
  hasHeadings: boolean;
  remove(item: Outgoing): void;
  retry(item: Outgoing): unknown;
}

const transferButton = (label: string, drawing: unknown, run: () => unknown) =>
  html`<button class="travel" aria-label=${label} @click=${run}>${drawing}</button>`;
function controls(item: Outgoing, { remove, retry }: Attached) {
  const { state, name, progress, control, stop } = item;
  const removeItem = () => remove(item);
  if (state === 'uploading')
    return transferButton(`Cancel ${name}`, ring(progress), control ? () => control.abort() : removeItem);
  if (state === 'recording') return transferButton('Stop recording', icon('stop'), stop ?? removeItem);
  return html`${state === 'stopped' ? transferButton(`Retry ${name}`, icon('refresh'), () => retry(item)) : ''}
    ${transferButton(`Remove ${name}`, icon('close'), removeItem)}`;
}

function openPicture(item: Outgoing, { items }: Attached) {
  const all = items.filter(({ group, address }) => group === 'pictures' && address);
  const pictures = all.map(({ stored, id, address, name }) => ({ src: stored ? fileAddress(id) : address, name }));
  tell('launchGal', pictures, all.indexOf(item));
}

/** Differs from the ids of received files, which the same player plays. */
const idOfPlayer = ({ key }: Outgoing) => `own${key}`;

const rows: Record<Group, (item: Outgoing, all: Attached) => unknown> = {
  pictures: (item, all) => html`<li class="shot" aria-label=${item.name}>
      ${item.address ? html`<button class="look" aria-label="Open ${item.name}" @click=${() => openPicture(item, all)}><img src=${item.address} alt=""></button>` : ''}<span class="over">${controls(item, all)}</span></li>`,
  media: (item, all) =>
    html`<li class="audio" aria-label=${item.name} ${ref(item.state === 'recording' ? item.onRow : undefined)}>${
      item.address
        ? player(idOfPlayer(item), item.address, item.duration)
        : html`<span class="round live">${icon('microphone')}</span><span class="track"></span><time>${item.duration || '00:00'}</time>`
    }${controls(item, all)}</li>`,
  documents: (item, all) => html`<li class="file">
      <button ?disabled=${!item.data} @click=${() => item.data && tell('openFile', item.data, item.name)}>
        <span class="kind" aria-hidden="true">${extensionOf(item.name).slice(0, 4)}</span>
        <span class="text"><b>${item.name}</b><small>${item.state === 'stopped' ? 'Not uploaded' : sizeText(item.size)}</small></span>
      </button>${controls(item, all)}</li>`,
};

export const attachedLists = (all: Attached) =>
  groups.map(group => {
    const items = all.items.filter(item => item.group === group);
    if (!items.length) return '';
    const rowOf = (item: Outgoing) =>
      item.stored && group !== 'pictures' ? attachedRow(item, () => controls(item, all)) : rows[group](item, all);
    return html`${all.hasHeadings ? html`<h2>${headings[group]}</h2>` : ''}
        <ul class=${group === 'pictures' ? 'shots' : 'files'}>${repeat(items, item => item.key, rowOf)}</ul>`;
  });

export const sourceButtons = (offered: readonly Source[], attach: Record<Source, () => unknown>) =>
  html`<h2>Add item</h2><div class="sources">${offered.map(
    source => html`<button type="button" aria-label=${sources[source].label} @click=${attach[source]}>
        ${icon(sources[source].icon)}<small>${sources[source].label}</small></button>`,
  )}</div>`;
