/**
 * Text and attachments before they are sent: chat, notices, posts, homework and all others. What differs between them
 * is a setting.
 */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { type Attachment, toStoredList } from '../../contract/attachments.ts';
import { forgetEntry } from '../remote/unanswered.ts';
import { createSources, type Source } from './composer-sources.ts';
import { allSources, attachedLists, groups, sourceButtons } from './composer-view.ts';
import { entryOf, readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';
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
import { say, texts } from './messages.ts';
import { typed } from './typed.ts';

export type { Source } from './composer-sources.ts';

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
  nothingToSend?: string;
  tooLong?: string;
}

export interface Composer {
  /** What was typed; a page can set it. */
  text: string;
  /** The text box, the three groups of attachments and the bar that adds some. */
  view(): TemplateResult;
  /** Something has not arrived yet. */
  readonly hasPendingFiles: boolean;
  /** Something uploads that nothing has stopped so far. */
  readonly isUploading: boolean;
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
  filesText(): string;
  /** What it holds is one entry, until it is sent or given up. */
  readonly entry: string;
  /** Shows what was sent before, unless something was begun; its files stay on the server until the change is saved. */
  begin(text: string, files: readonly Attachment[]): void;
  /** Remembers what is sent now. Answers a function that empties the composer, unless something else is written there by then. */
  rememberSent(): () => void;
  /** Empties it after it was sent. The files now belong to what was sent. */
  reset(): void;
  /** Takes everything back that was not sent, from the server too. */
  discard(): void;
}

export function createComposer(settings: ComposerSettings): Composer {
  const { module, placeholder, draft, saved, sources: offered = allSources } = settings;
  const state = store({ text: draft ? readDraft(draft) : '', items: (saved?.files ?? []).map(storedItem) });
  /** The person has changed something that was not sent yet. */
  let begun = !!state.text;
  function write(text: string) {
    state.text = text;
    remember();
  }
  const longProblem = (mostLetters: number | undefined) =>
    mostLetters && state.text.trim().length > mostLetters ? (settings.tooLong ?? texts.tooLong + mostLetters) : '';
  const inOrder = () => groups.flatMap(group => state.items.filter(item => item.group === group));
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
    const files = inOrder().filter(item => (item.path || item.stored) && !(saved && item.state === 'sent'));
    writeDraft(draft, state.text);
    writeDraft(filesDraft, files.length ? JSON.stringify(files.map(toDraft)) : '');
  }
  const entry = entryOf(draft || crypto.randomUUID());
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
  function refuse(item: Outgoing, problem: string) {
    remove(item);
    say(problem);
  }
  async function restore(file: DraftFile) {
    const item = add(file.group, file.name);
    const isHere = await restoreFile(item, file, module);
    if (isHere || item.removed) remember();
    else remove(item);
  }
  const filesLeft: DraftFile[] = draft ? JSON.parse(readDraft(filesDraft) || '[]') : [];
  for (const file of filesLeft) {
    if (file.stored) {
      state.items = [...state.items, storedItem(file)];
      begun = true;
    } else void restore(file);
  }

  const attach = createSources({ items: () => state.items, add, take, refuse });

  const textBox = () => html`<textarea class="compose" rows="5" aria-label=${placeholder} placeholder=${placeholder}
      .value=${live(state.text)} @input=${(event: Event) => write(typed(event))}></textarea>
    <p class="problem" role="status">${longProblem(settings.longText ?? settings.maxText)}</p>`;

  return {
    get text() {
      return state.text;
    },
    set text(text) {
      write(text);
    },
    get hasPendingFiles() {
      return state.items.some(item => item.state !== 'sent');
    },
    get isUploading() {
      return state.items.some(item => item.state === 'uploading' && !item.hasFailed);
    },
    get files() {
      return inOrder().filter(item => item.state === 'sent');
    },
    view: () => html`<div class="composer">${placeholder ? textBox() : ''}
      ${attachedLists({ items: state.items, hasHeadings: offered.includes('document'), remove, retry })}
      ${offered.length ? sourceButtons(offered, attach) : ''}</div>`,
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
      const { nothingToSend: nothing = texts.empty, tooMany = `Maximum ${maxFiles} files allowed` } = settings;
      const isEmpty = () => !state.text.trim() && (settings.needsText || !state.items.length);
      let problem = '';
      if (isEmpty()) problem = nothing;
      else if (state.items.length > maxFiles) problem = tooMany;
      else problem = longProblem(settings.maxText);
      if (problem) say(problem);
      return !problem && others() && (await haveArrived(() => state.items)) && !isEmpty();
    },
    entry,
    filesText() {
      return toStoredList(this.files);
    },
    begin(text, files) {
      if (!begun) Object.assign(state, { text, items: files.map(storedItem) });
    },
    rememberSent() {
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
