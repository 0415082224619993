/** The files of a composer: adds, uploads and removes them, and tells which of them its draft can have. */
import type { ComposerSettings } from './composer.ts';
import { groups } from './composer-view.ts';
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
  storedFile,
  toDraft,
} from './files/outgoing.ts';
import { say, texts } from './messages.ts';

interface Composing extends Pick<ComposerSettings, 'module' | 'saved' | 'onEmptied'> {
  state: { items: readonly Outgoing[]; hasUnsentChanges: boolean };
  /** Has to be called after every change: stores the draft. */
  remember(): void;
}
export function createFileList({ state, module, saved, onEmptied, remember }: Composing) {
  const inOrder = () => groups.flatMap(group => state.items.filter(item => item.group === group));
  /**
   * Files that another window is recording or storing. They stay in the draft: without them, that window would take its
   * file for removed.
   */
  let comingElsewhere: readonly DraftFile[] = [];
  /** With the setting `saved`, the record is saved after every change. So it has every file that was sent. */
  const isInSavedRecord = (item: Outgoing) => !!saved && item.state === 'sent';

  function addItem(item: Outgoing) {
    state.items = [...state.items, item];
    state.hasUnsentChanges = true;
    return item;
  }
  function add(group: Group, name: string) {
    const item = addItem(newOutgoing(group, name));
    // The draft has the row before its file is ready. If the page ends now, the person is told that the file is missing.
    remember();
    return item;
  }
  function remove(item: Outgoing) {
    state.items = state.items.filter(one => one !== item);
    // The server must keep a file that a stored record has.
    if (!item.stored && !isInSavedRecord(item)) forget(item);
    remember();
    if (!state.items.length) onEmptied?.();
  }
  function refuse(item: Outgoing, problem: string) {
    remove(item);
    say(problem);
  }
  /** Called when a file has come further. The person may have removed it meanwhile. */
  const rememberFile = (item: Outgoing) => {
    if (!item.removed) remember();
  };
  async function restore(file: DraftFile) {
    const item = addItem(newOutgoing(file.group, file.name));
    const isRestored = await restoreFile(item, file, module);
    if (item.removed) return;
    if (isRestored) remember();
    else refuse(item, texts.fileLost);
  }

  /** Removes files from this window alone: another one has sent or removed them. */
  function leave(items: readonly Outgoing[]) {
    for (const item of items) {
      item.removed = true;
      item.uploadController?.abort();
    }
    state.items = state.items.filter(item => !item.removed);
  }
  function addAll(files: readonly DraftFile[]) {
    for (const file of files) {
      if (file.stored) addItem(storedFile(file));
      else void restore(file);
    }
  }

  return {
    items: () => state.items,
    inOrder,
    add,
    remove,
    refuse,
    leave,
    setFile(item: Outgoing, data: Blob) {
      const problem = problemOf(data, item.name);
      return problem ? refuse(item, problem) : addFile(item, data, module, () => rememberFile(item));
    },
    retry: (item: Outgoing) => send(item, module).then(() => rememberFile(item)),
    /** The text that a draft stores for the files. */
    toDraftText() {
      const ownFiles = inOrder().filter(item => !isInSavedRecord(item));
      const files = [...ownFiles.map(toDraft), ...comingElsewhere];
      return files.length ? JSON.stringify(files) : '';
    },
    /**
     * Takes over the files of a draft that was written in another window. The draft can't have a file yet that this window
     * alone is recording or storing.
     */
    follow(draftText: string) {
      const files: DraftFile[] = JSON.parse(draftText || '[]');
      const isComing = ({ id, path }: DraftFile) => !id && !path;
      const hasSameData = (item: Outgoing, { id, path }: DraftFile) =>
        (!!id && item.id === id) || (!!path && item.path === path);
      const isSame = (item: Outgoing, file: DraftFile) =>
        hasSameData(item, file) ||
        // The other window has not heard yet that this one has stored its file. If the draft also has the stored file, this
        // is another one of the same name.
        (isComing(file) && item.name === file.name && !files.some(one => hasSameData(item, one)));
      const isGone = (item: Outgoing) => !!(item.id || item.path) && !files.some(file => isSame(item, file));
      leave(state.items.filter(isGone));
      const newFiles = files.filter(file => !state.items.some(item => isSame(item, file)));
      comingElsewhere = newFiles.filter(isComing);
      addAll(newFiles.filter(file => !isComing(file)));
    },
    /** Adds the files of a draft, and goes on with their uploads. */
    addFromDraft(draftText: string) {
      addAll(JSON.parse(draftText || '[]'));
    },
  };
}
