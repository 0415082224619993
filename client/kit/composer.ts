/**
 * Text and attachments before they are sent: chat, notices, posts, homework and all others. What differs between them
 * is a setting.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { ref } from 'lit-html/directives/ref.js';
import { repeat } from 'lit-html/directives/repeat.js';
import { type Attachment, toList } from '../../contract/attachments.ts';
import { extensionOf, sizeText } from '../../contract/files.ts';
import { pickFiles, takePhoto } from '../device/capture.ts';
import { newName } from '../device/media.ts';
import { fitPicture } from '../device/pictures.ts';
import { account } from '../frame/session.ts';
import { tell } from '../frame/shell.ts';
import { forgetEntry } from '../remote/unanswered.ts';
import { attachedRow } from './attachments.ts';
import { readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';
import { fileAddress } from './files/addresses.ts';
import { haveArrived } from './files/arrival.ts';
import {
  addFile,
  type DraftFile,
  forget,
  type Group,
  newOutgoing,
  type Outgoing,
  problemOf,
  restoreFile,
  send,
  storedItem,
  toDraft,
} from './files/outgoing.ts';
import { player } from './files/player.ts';
import { recordInto } from './files/recording.ts';
import { ring } from './files/ring.ts';
import { type IconName, icon } from './icons.ts';
import { say, texts } from './messages.ts';
import { typed } from './typed.ts';

export type Source = 'camera' | 'gallery' | 'document' | 'recorder';

export interface ComposerSettings {
  /** The upload's module code, as "CHAT", "NOTICE", "POST". */
  module: string;
  /** Of the text; without it there are only files. */
  placeholder?: string;
  /** The name under which a text that was not sent outlives the page. */
  draft?: string;
  /** What can be attached; everything when it is left out, nothing but text when it is empty. */
  sources?: readonly Source[];
  /** Files alone are nothing to send. */
  needsText?: boolean;
  maxFiles?: number;
  maxText?: number;
  /** From this length on the person reads already while writing that the text is too long; `maxText` otherwise. */
  longText?: number;
  /**
   * Of files that belong to something which is saved as it changes: what it has, and who hears of every change. Files
   * that were taken out stay on the server, where older versions have them.
   */
  saved?: { files: readonly Attachment[]; changed(): void };
  /** The person has taken out the last file. */
  emptied?(): void;
  /** What is said about too many files, nothing to send and too long a text. */
  tooMany?: string;
  nothing?: string;
  tooLong?: string;
}

export interface Composer {
  /** What was typed; a page can set it. */
  text: string;
  /** The text box, the three groups of attachments and the bar that adds some. */
  view(): TemplateResult;
  /** Something has not arrived yet. */
  readonly busy: boolean;
  /** Something uploads that nothing has stopped so far. */
  readonly arriving: boolean;
  readonly files: readonly Attachment[];
  /** As the button of this source does; answers the newest file that is there then. */
  attach(source: Source): Promise<Attachment | undefined>;
  /** Goes on with uploads that failed. */
  retry(): void;
  /**
   * Whether it can be sent, once its files have arrived; the person is told why not. `others` does the same for what
   * stands beside it, as a subject: nobody waits for a file first.
   */
  isReady(others?: () => boolean): Promise<boolean>;
  /** The uploaded files as one text. */
  list(): string;
  /** What it holds is one entry, until it is sent or given up. */
  readonly entry: string;
  /** Shows what was sent before, unless something was begun; its files stay on the server until the change is saved. */
  begin(text: string, files: readonly Attachment[]): void;
  /** Answers what empties it, unless something else is written there by then. */
  goesOut(): () => void;
  /** Empties it after it was sent. The files now belong to what was sent. */
  reset(): void;
  /** Takes everything back that was not sent, from the server too. */
  discard(): void;
}

const maxPictures = 15;
const order: Group[] = ['pictures', 'media', 'documents'];
const headings: Record<Group, string> = { pictures: 'Photos', media: 'Audio / Video', documents: 'File' };
const sources: Record<Source, { label: string; icon: IconName }> = {
  camera: { label: 'Camera', icon: 'camera' },
  gallery: { label: 'Photos', icon: 'picture' },
  document: { label: 'Document', icon: 'file' },
  recorder: { label: 'Record audio', icon: 'microphone' },
};

export function createComposer(settings: ComposerSettings): Composer {
  const { module, placeholder, draft, saved, sources: offered = Object.keys(sources) as Source[] } = settings;
  const state = store({ text: draft ? readDraft(draft) : '', items: (saved?.files ?? []).map(storedItem) });
  /** The person has changed something that was not sent yet. */
  let begun = !!state.text;
  function write(text: string) {
    state.text = text;
    remember();
  }
  /** Photos alone need no heading. */
  const takesAll = offered.includes('document');
  const longProblem = (most: number | undefined) =>
    most && state.text.trim().length > most ? (settings.tooLong ?? texts.tooLong + most) : '';
  const inOrder = () => order.flatMap(group => state.items.filter(item => item.group === group));
  const add = (group: Group, name: string) => {
    const item = newOutgoing(group, name);
    state.items = [...state.items, item];
    begun = true;
    return item;
  };
  function remove(item: Outgoing) {
    state.items = state.items.filter(one => one !== item);
    if (!item.stored && !(saved && item.state === 'sent')) forget(item);
    remember();
    if (!state.items.length) settings.emptied?.();
  }
  /** Text and files outlive the page. */
  const filesDraft = `${draft} files`;
  function remember() {
    begun = true;
    saved?.changed();
    if (!draft) return;
    const left = inOrder().filter(item => (item.path || item.stored) && !(saved && item.state === 'sent'));
    writeDraft(draft, state.text);
    writeDraft(filesDraft, left.length ? JSON.stringify(left.map(toDraft)) : '');
  }
  const entry = `${account.id} ${draft || crypto.randomUUID()}`;
  function empty() {
    forgetEntry(entry);
    state.items = [];
    write('');
    begun = false;
  }
  function take(item: Outgoing, data: Blob) {
    const problem = problemOf(data, item.name);
    return problem ? refuse(item, problem) : addFile(item, data, module, remember);
  }
  const retry = (item: Outgoing) => send(item, module).then(remember);
  for (const left of draft ? (JSON.parse(readDraft(filesDraft) || '[]') as DraftFile[]) : []) {
    if (left.stored) {
      state.items = [...state.items, storedItem(left)];
      begun = true;
      continue;
    }
    const item = add(left.group, left.name);
    void restoreFile(item, left, module).then(found => (found || item.removed ? remember() : remove(item)));
  }
  function refuse(item: Outgoing, problem: string) {
    remove(item);
    say(problem);
  }

  async function addPictures(files: readonly Blob[], most: number, quality: number) {
    const room = maxPictures - state.items.filter(({ group }) => group === 'pictures').length;
    if (files.length > room) say('You can add upto 15 Photos in one post');
    // Their places first: they stay in the order in which they were picked.
    const places = files.slice(0, room).map(file => ({ file, item: add('pictures', newName('jpg')) }));
    for (const { file, item } of places) {
      const picture = await fitPicture(file, most, quality);
      if (item.removed) continue;
      if (picture) void take(item, picture);
      else refuse(item, 'This file is not a picture that can be shown.');
    }
  }
  async function addDocuments() {
    for (const file of await pickFiles({ multiple: true })) {
      if (/^(jpe?g|png)$/.test(extensionOf(file.name))) say('Please upload image using gallery.');
      else void take(add('documents', file.name), file);
    }
  }

  async function recordSound() {
    if (state.items.some(item => item.state === 'recording')) return;
    const item = add('media', '');
    const sound = await recordInto(item).catch(() => refuse(item, 'The microphone can not be used.'));
    if (sound) await take(item, sound);
  }

  const attach: Record<Source, () => unknown> = {
    async camera() {
      const photo = await takePhoto();
      if (photo) await addPictures([photo], 1000, 1);
    },
    async gallery() {
      if (state.items.filter(({ group }) => group === 'pictures').length >= maxPictures)
        return say('You can add upto 15 Photos in one post');
      await addPictures(await pickFiles({ accept: 'image/*', multiple: true }), 1200, 0.8);
    },
    document: addDocuments,
    recorder: recordSound,
  };

  function controls(item: Outgoing) {
    const { state: at, name, part, control, stop } = item;
    if (at === 'uploading')
      return html`<button class="travel" aria-label="Cancel ${name}" @click=${() => (control ? control.abort() : remove(item))}>${ring(part)}</button>`;
    if (at === 'recording')
      return html`<button class="travel" aria-label="Stop recording" @click=${() => (stop ? stop() : remove(item))}>${icon('stop')}</button>`;
    return html`${
      at === 'stopped'
        ? html`<button class="travel" aria-label="Retry ${name}" @click=${() => retry(item)}>${icon('refresh')}</button>`
        : ''
    }
    <button class="travel" aria-label="Remove ${name}" @click=${() => remove(item)}>${icon('close')}</button>`;
  }
  function openPicture(item: Outgoing) {
    const all = state.items.filter(({ group, address }) => group === 'pictures' && address);
    const pictures = all.map(({ stored, id, address, name }) => ({ src: stored ? fileAddress(id) : address, name }));
    tell('launchGal', pictures, all.indexOf(item));
  }
  const rows = {
    pictures: (item: Outgoing) => html`<li class="shot" aria-label=${item.name}>
      ${item.address ? html`<button class="look" aria-label="Open ${item.name}" @click=${() => openPicture(item)}><img src=${item.address} alt=""></button>` : ''}<span class="over">${controls(item)}</span></li>`,
    media: (item: Outgoing) =>
      html`<li class="audio" aria-label=${item.name} ${ref(item.state === 'recording' ? item.row : undefined)}>${
        item.address
          ? player(`own${item.key}`, item.address, item.duration)
          : html`<span class="round live">${icon('microphone')}</span><span class="track"></span><time>${item.duration || '00:00'}</time>`
      }${controls(item)}</li>`,
    documents: (item: Outgoing) => html`<li class="file">
      <button ?disabled=${!item.data} @click=${() => item.data && tell('openFile', item.data, item.name)}>
        <span class="kind" aria-hidden="true">${extensionOf(item.name).slice(0, 4)}</span>
        <span class="text"><b>${item.name}</b><small>${item.state === 'stopped' ? 'Not uploaded' : sizeText(item.size)}</small></span>
      </button>${controls(item)}</li>`,
  };
  const rowOf = (item: Outgoing) =>
    item.stored && item.group !== 'pictures' ? attachedRow(item, () => controls(item)) : rows[item.group](item);
  const lists = () =>
    order.map(group => {
      const items = state.items.filter(item => item.group === group);
      if (!items.length) return '';
      return html`${takesAll ? html`<h2>${headings[group]}</h2>` : ''}
        <ul class=${group === 'pictures' ? 'shots' : 'files'}>${repeat(items, item => item.key, rowOf)}</ul>`;
    });
  const bar = () =>
    html`<h2>Add item</h2><div class="sources">${offered.map(
      source => html`<button type="button" aria-label=${sources[source].label} @click=${attach[source]}>
        ${icon(sources[source].icon)}<small>${sources[source].label}</small></button>`,
    )}</div>`;

  return {
    get text() {
      return state.text;
    },
    set text(text) {
      write(text);
    },
    get busy() {
      return state.items.some(item => item.state !== 'sent');
    },
    get arriving() {
      return state.items.some(item => item.state === 'uploading' && !item.late);
    },
    get files() {
      return inOrder().filter(item => item.state === 'sent');
    },
    view: () => html`<div class="composer">
      ${
        placeholder
          ? html`<textarea class="compose" rows="5" aria-label=${placeholder} placeholder=${placeholder} .value=${live(state.text)}
              @input=${(event: Event) => write(typed(event))}></textarea>
              <p class="problem" role="status">${longProblem(settings.longText ?? settings.maxText)}</p>`
          : ''
      }
      ${lists()}${offered.length ? bar() : ''}</div>`,
    async attach(source) {
      await attach[source]();
      return state.items.at(-1);
    },
    retry() {
      for (const item of state.items) {
        if (item.state === 'stopped') void retry(item);
      }
    },
    async isReady(others = () => true) {
      const { maxFiles = 15 } = settings;
      const { nothing = texts.empty, tooMany = `Maximum ${maxFiles} files allowed` } = settings;
      const isEmpty = () => !state.text.trim() && (settings.needsText || !state.items.length);
      let problem = '';
      if (isEmpty()) problem = nothing;
      else if (state.items.length > maxFiles) problem = tooMany;
      else problem = longProblem(settings.maxText);
      if (problem) say(problem);
      return !problem && others() && (await haveArrived(() => state.items)) && !isEmpty();
    },
    entry,
    list() {
      return toList(this.files);
    },
    begin(text, files) {
      if (!begun) Object.assign(state, { text, items: files.map(storedItem) });
    },
    goesOut() {
      const { text, items } = state;
      return () => {
        if (state.text === text && state.items === items) this.reset();
      };
    },
    reset() {
      for (const { address } of state.items) URL.revokeObjectURL(address);
      empty();
    },
    discard() {
      for (const item of state.items) {
        if (!item.stored) forget(item);
      }
      empty();
    },
  };
}

const composers = new Map<string, Composer>();
/** The composer of one purpose, as a group or a question: what is written for one never reaches another. */
export function composerFor(draft: string, settings: ComposerSettings) {
  const found = composers.get(draft) ?? createComposer({ ...settings, draft });
  composers.set(draft, found);
  return found;
}
