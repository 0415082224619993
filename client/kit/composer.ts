/** The box in which people write a text and attach files, for messages, notices, posts, homework and so on. */
import { html, type TemplateResult } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import { type Attachment, toStoredList } from '../../contract/attachments.ts';
import type { Written } from '../remote/client.ts';
import { forgetEntry } from '../remote/unanswered.ts';
import { createFileList } from './composer-files.ts';
import { createSources, type Source } from './composer-sources.ts';
import { allSources, attachedLists, sourceButtons } from './composer-view.ts';
import { entryOf, followDraft, readDraft, writeDraft } from './drafts.ts';
import { store } from './draw.ts';
import { haveArrived } from './files/arrival.ts';
import { forget, storedFile } from './files/outgoing.ts';
import { say, texts } from './messages.ts';
import { typed } from './typed.ts';

export type { Source } from './composer-sources.ts';

export interface ComposerSettings {
  /** The upload's module code, as "CHAT", "NOTICE", "POST". */
  module: string;
  /** The placeholder of the text box. Without it the composer takes files alone. */
  placeholder?: string;
  /** The name of the draft in which the device keeps unsent text and files. */
  draft?: string;
  /** From where files can be attached: from everywhere when this is left out, from nowhere when the list is empty. */
  sources?: readonly Source[];
  /** Files can't be sent without a text. */
  needsText?: boolean;
  maxFiles?: number;
  maxText?: number;
  /** The length from which on a warning shows while the person writes. It is `maxText` when this is left out. */
  warningLength?: number;
  /**
   * For a record that is saved after every change, as an answer with photos: its stored files, and a function that is
   * called after every change. Files that the person removes stay on the server, where older versions have them.
   */
  saved?: { files: readonly Attachment[]; onChange(): void };
  /** Called when the person has removed the last file. */
  onEmptied?(): void;
  /** Called after every change of the text or the files, for a draft of what is chosen beside them. */
  onChange?(): void;
  /** The messages about too many files, nothing to send and too long a text. */
  tooMany?: string;
  nothingToSend?: string;
  tooLong?: string;
}

export interface Composer {
  /** The text in the box, which a page can also set. */
  text: string;
  /** Draws the text box, the attachments and the buttons that add some. */
  view(): TemplateResult;
  /** Whether a file is not on the server yet. */
  readonly hasPendingFiles: boolean;
  /** Whether a file is uploading for the first time. Another try after a failure doesn't count. */
  readonly isUploading: boolean;
  /** The uploaded files. */
  readonly files: readonly Attachment[];
  /** Does what the button of this source does. Returns the last file in the composer, if it has any. */
  attach(source: Source): Promise<Attachment | undefined>;
  /** Starts failed uploads again. */
  retry(): void;
  /**
   * Waits until all files are uploaded, and returns whether text and files can be sent. If not, the person has been
   * told why. `areFieldsValid` checks the other fields of the screen, before the waiting begins.
   */
  isReady(areFieldsValid?: () => boolean): Promise<boolean>;
  /** The uploaded files in one text, as the server stores them. */
  filesText(): string;
  /** Identifies what is being written, so that a call that is sent twice adds it once. */
  readonly entry: string;
  /**
   * Shows a stored text and its files, so that the person can change them. The server keeps removed files until the change
   * is saved. Unsent changes stay on view. If they were begun before this text was stored, as on another phone, the
   * composer also offers the stored one.
   */
  edit(text: string, files: readonly Attachment[]): void;
  /** Takes over the files of the saved record, which has changed in another window. Files that still upload here stay. */
  followRecord(files: readonly Attachment[]): void;
  /**
   * Called when text and files are sent. Returns the function that empties the composer once they are saved, unless the
   * person has changed them since.
   */
  rememberSent(): () => void;
  /** Empties the composer after it was sent. The server keeps the files, which belong to the new record. */
  reset(): void;
  /** Empties the composer and deletes the unsent files, also from the server. */
  discard(): void;
}

/** The name of the draft with the files that belong to the text of `draft`. */
const filesDraftOf = (draft: string) => `${draft} files`;
/** The name of the draft with the stored record that the person has begun to change. */
const recordDraftOf = (draft: string) => `${draft} record`;
interface StoredRecord {
  text: string;
  files: readonly Attachment[];
}
/** A record as one text, to compare it. Empty for an empty record. */
const recordText = ({ text, files }: StoredRecord) => (text || files.length ? `${text}\n${toStoredList(files)}` : '');

export function createComposer(settings: ComposerSettings): Composer {
  const { placeholder, draft, saved, sources: offered = allSources, maxFiles = 15 } = settings;
  const textOfDraft = draft ? readDraft(draft) : '';
  const state = store({
    text: textOfDraft,
    items: (saved?.files ?? []).map(storedFile),
    hasUnsentChanges: !!textOfDraft,
    /** A record that was stored after the person had begun the unsent changes. */
    newer: undefined as StoredRecord | undefined,
  });
  /** The `recordText` of the record that was shown by `edit`. */
  let shownRecord = draft ? readDraft(recordDraftOf(draft)) : '';
  const entry = entryOf(draft || crypto.randomUUID());
  const fileList = createFileList({ ...settings, state, remember });
  if (draft) fileList.addFromDraft(readDraft(filesDraftOf(draft)));
  // With the setting `saved`, the record has the files, and the draft only those that are still uploading.
  if (draft && !saved) {
    const noteFollowed = () => {
      state.hasUnsentChanges = !!state.text || state.items.length > 0;
      if (!state.hasUnsentChanges) state.newer = undefined;
    };
    followDraft(draft, text => {
      state.text = text;
      noteFollowed();
    });
    followDraft(filesDraftOf(draft), files => {
      fileList.follow(files);
      noteFollowed();
    });
    followDraft(recordDraftOf(draft), record => {
      shownRecord = record;
    });
  }

  /** Called after every change. Stores text and files on the device, where this page finds them when it opens again. */
  function remember() {
    state.hasUnsentChanges = true;
    saved?.onChange();
    settings.onChange?.();
    if (!draft) return;
    writeDraft(draft, state.text);
    writeDraft(filesDraftOf(draft), fileList.toDraftText());
    writeDraft(recordDraftOf(draft), shownRecord);
  }
  function write(text: string) {
    state.text = text;
    remember();
  }
  function empty() {
    // What is written next is a new record, even if it has the same text.
    forgetEntry(entry);
    shownRecord = '';
    Object.assign(state, { items: [], newer: undefined });
    write('');
    // `write` takes this for a change by the person.
    state.hasUnsentChanges = false;
  }

  /** Whether there is nothing to send. Where a text is needed, files alone don't count. */
  const isEmpty = () => !state.text.trim() && (settings.needsText || !state.items.length);
  function lengthProblem(mostLetters = Infinity) {
    const isTooLong = state.text.trim().length > mostLetters;
    return isTooLong ? (settings.tooLong ?? texts.tooLong + mostLetters) : '';
  }
  /** Why text and files can't be sent; "" when they can. */
  function findProblem() {
    const { nothingToSend = texts.empty, tooMany = `Maximum ${maxFiles} files allowed` } = settings;
    if (isEmpty()) return nothingToSend;
    return state.items.length > maxFiles ? tooMany : lengthProblem(settings.maxText);
  }

  const attachFrom = createSources(fileList, { multiple: maxFiles > 1 });
  /** A composer that takes only photos has a single list, which needs no heading. */
  const hasHeadings = offered.includes('document');
  const textBox = () => html`<textarea class="compose" rows="5" aria-label=${placeholder} placeholder=${placeholder}
      .value=${live(state.text)} @input=${(event: Event) => write(typed(event))}></textarea>
    <p class="problem" role="status">${lengthProblem(settings.warningLength ?? settings.maxText)}</p>`;
  function newerRecord() {
    if (!state.newer) return '';
    const { text, files } = state.newer;
    const fileNames = files.map(({ name }) => name).join(', ');
    return html`<div class="newer" role="status"><small>The text above was not sent. Sent since then:</small>
      <span class="words">${[text, fileNames].filter(Boolean).join(' - ')}</span>
      <button type="button" class="quiet" @click=${takeNewer}>Take this</button></div>`;
  }
  function takeNewer() {
    const { text, files } = state.newer!;
    composer.discard();
    composer.edit(text, files);
  }

  const composer: Composer = {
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
      return fileList.inOrder().filter(item => item.state === 'sent');
    },
    view: () => html`<div class="composer">${placeholder ? textBox() : ''}${newerRecord()}
      ${attachedLists({ items: state.items, hasHeadings, remove: fileList.remove, retry: fileList.retry })}
      ${offered.length ? sourceButtons(offered, attachFrom) : ''}</div>`,
    async attach(source) {
      await attachFrom[source]();
      return state.items.at(-1);
    },
    retry() {
      for (const item of state.items) {
        if (item.state === 'stopped') void fileList.retry(item);
      }
    },
    async isReady(areFieldsValid = () => true) {
      const problem = findProblem();
      if (problem) {
        say(problem);
        return false;
      }
      // While the files are uploading, the person can remove them and the text.
      return areFieldsValid() && (await haveArrived(() => state.items)) && !isEmpty();
    },
    entry,
    filesText() {
      return toStoredList(this.files);
    },
    edit(text, files) {
      const record = recordText({ text, files });
      const ownRecord = recordText({ text: state.text.trim(), files: fileList.inOrder() });
      // The person may have emptied the record that was shown, but not one that is newer.
      if (state.hasUnsentChanges && (ownRecord || record === shownRecord)) {
        const isKnown = !record || record === shownRecord || record === ownRecord;
        state.newer = isKnown ? undefined : { text, files };
        return;
      }
      shownRecord = record;
      Object.assign(state, { text, items: files.map(storedFile), hasUnsentChanges: false, newer: undefined });
    },
    followRecord(files) {
      // Both windows upload a file that was still on its way when the second one was opened. Its name is unique.
      const isSaved = ({ name }: Attachment) => files.some(file => file.name === name);
      fileList.leave(state.items.filter(item => item.state !== 'sent' && isSaved(item)));
      const savedItems = files.map(file => state.items.find(({ id }) => id === file.id) ?? storedFile(file));
      state.items = [...savedItems, ...state.items.filter(item => item.state !== 'sent')];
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
  return composer;
}

/**
 * For a call that saves a form together with files: if the person leaves before it has ended well, both are emptied. With
 * the form alone, the files would be sent again with the next record.
 */
export const writtenWithFiles = (form: Written, composer: Composer): Written => ({
  entry: form.entry,
  rememberSent() {
    const emptyForm = form.rememberSent?.();
    const emptyComposer = composer.rememberSent();
    return () => {
      emptyForm?.();
      emptyComposer();
    };
  },
});

const composers = new Map<string, Composer>();
/** The composer of one chat group, question or other purpose: each keeps a text of its own. */
export function composerFor(draft: string, settings: ComposerSettings) {
  const composer = composers.get(draft) ?? createComposer({ ...settings, draft });
  composers.set(draft, composer);
  return composer;
}
