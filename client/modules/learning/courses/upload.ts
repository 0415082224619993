/** The screen that uploads files to a chapter. Each file has a name; the tag and the topic are the same for all. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { extensionOf, joinName, sizeText, splitFileName } from '../../../../contract/files.ts';
import { text } from '../../../../contract/rules.ts';
import { offeredTags } from '../../../../contract/services/courses.ts';
import { pickFiles, takePhoto } from '../../../device/capture.ts';
import { newName } from '../../../device/media.ts';
import { fitPicture } from '../../../device/pictures.ts';
import { ask } from '../../../kit/ask.ts';
import { pickDocuments } from '../../../kit/composer-sources.ts';
import { entryOf, readDraft, writeDraft } from '../../../kit/drafts.ts';
import { store } from '../../../kit/draw.ts';
import { haveArrived } from '../../../kit/files/arrival.ts';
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
  toDraft,
} from '../../../kit/files/outgoing.ts';
import { ring } from '../../../kit/files/ring.ts';
import { createForm, type Field } from '../../../kit/form.ts';
import { icon } from '../../../kit/icons.ts';
import { say, texts } from '../../../kit/messages.ts';
import { checkRule } from '../../../kit/rules.ts';
import { closeScreen, go, isLeavingDuringSave, isOnTop, type Screen } from '../../../kit/screens.ts';
import { scrollToRowAddedBy } from '../../../kit/sight.ts';
import { typed } from '../../../kit/typed.ts';
import { keyOfOpenLesson, lessonContent } from './open-lesson.ts';
import { courses } from './server.ts';
import { chosenTopicKeys, topicField } from './topic-field.ts';

/** The code that tells the file server where an upload belongs: here, to the files of a chapter. */
const module = 'LMSNTS';

export const tagField = {
  name: 'tag',
  label: 'Tag',
  kind: 'choice',
  options: offeredTags.map(value => ({ value, label: value })),
  check: tag => (tag ? undefined : 'Please select a Tag'),
} as const satisfies Field;

interface Upload {
  file: Outgoing;
  /** The name that the person can change. It has no extension, because the extension stays as it is. */
  name: string;
  /** Why the name can't be saved. Shown below the name. */
  problem?: string | undefined;
}
const state = store({
  uploads: [] as readonly Upload[],
  /** The key of the chapter for which the files were picked. */
  chapter: '',
});
const form = createForm([{ ...tagField, initialValue: 'Notes' }, topicField]);

/** A picked file in the draft. It survives a reload of the page, until it is saved or removed. */
interface UnsavedFile extends DraftFile {
  /** The name in the field, as in `Upload`. The `name` of a `DraftFile` is the file's original one. */
  typed: string;
}
const draftName = (chapter: string) => `upload of ${chapter}`;
const readUnsaved = (chapter: string): UnsavedFile[] => JSON.parse(readDraft(draftName(chapter)) || '[]');
const writeUnsaved = (chapter: string, files: readonly UnsavedFile[]) =>
  writeDraft(draftName(chapter), files.length ? JSON.stringify(files) : '');
function keepUnsaved() {
  const unsaved = state.uploads.map(({ file, name }): UnsavedFile => ({ ...toDraft(file), typed: name }));
  writeUnsaved(state.chapter, unsaved);
}
/** Opens the screen with the files that were picked for this chapter, also those from before the page was closed. */
function openUploads() {
  // If the person left the screen during a save, its files are still here. They are shown again, but only in the
  // chapter for which they were picked.
  if (state.chapter !== keyOfOpenLesson()) state.uploads = [];
  if (hasUploads()) {
    go(screen);
    return;
  }
  state.chapter = keyOfOpenLesson();
  form.openDraft(`${draftName(state.chapter)}, tagged`);
  const unsaved = readUnsaved(state.chapter);
  go(screen);
  for (const upload of unsaved) void restoreUpload(upload);
}
async function restoreUpload({ typed: name, ...draftFile }: UnsavedFile) {
  const file = newOutgoing(draftFile.group, draftFile.name);
  state.uploads = [...state.uploads, { file, name }];
  const isRestored = await restoreFile(file, draftFile, module);
  if (file.removed) return;
  if (isRestored) return keepUnsaved();
  removeUpload(file);
  say(texts.fileLost);
}
/** A button that opens the files that were picked before the page was closed and are not saved yet. */
export const unsavedUploadsButton = () => {
  const count = isOnTop(screen) ? 0 : readUnsaved(keyOfOpenLesson()).length;
  if (!count) return '';
  const text = count === 1 ? '1 file waits to be saved' : `${count} files wait to be saved`;
  return html`<button class="main soft" @click=${openUploads}>${text}</button>`;
};

/** Pictures are scaled down to fit into a square of this many pixels. */
const maxSide = 1200;
const jpegQuality = 0.8;
/** Aborted when the screen is left: pictures that are still being scaled down are dropped then. */
let screenClosed = new AbortController();
async function addPicked(group: Group, files: readonly File[]) {
  if (!files.length) return;
  const { signal } = screenClosed;
  openUploads();
  for (const picked of files) {
    const isPicture = group === 'pictures';
    const data = isPicture ? await fitPicture(picked, maxSide, jpegQuality) : picked;
    if (signal.aborted) return;
    if (!data) {
      say('This file is not a picture that can be shown.');
      continue;
    }
    const name = isPicture ? joinName(splitFileName(picked.name).name, 'jpg') : picked.name;
    const problem = problemOf(data, name);
    if (problem) {
      say(problem);
      continue;
    }
    const file = newOutgoing(group, name);
    state.uploads = [...state.uploads, { file, name: splitFileName(name).name }];
    // If the page ends before the phone has stored the file, the person is told that it is missing.
    keepUnsaved();
    void addFile(file, data, module, () => {
      if (!file.removed) keepUnsaved();
    });
  }
}
/** The labels of the buttons that add files, each with what the button does. */
export const waysToAdd = {
  async Camera() {
    const photo = await takePhoto();
    if (photo) await addPicked('pictures', [new File([photo], newName('jpg'))]);
  },
  'Add Image': async () => addPicked('pictures', await pickFiles({ accept: 'image/*', multiple: true })),
  'Add Files': async () => addPicked('documents', await pickDocuments()),
};

function removeUpload(file: Outgoing) {
  state.uploads = state.uploads.filter(upload => upload.file !== file);
  keepUnsaved();
}
/** Removes a saved file from the screen, and from the draft of its chapter. */
function removeSaved(file: Outgoing, chapter: string) {
  if (chapter === state.chapter) return removeUpload(file);
  // The person has left the screen during the save, and picked files for another chapter since.
  const others = readUnsaved(chapter).filter(({ id }) => id !== file.id);
  return writeUnsaved(chapter, others);
}
async function save() {
  if (!state.uploads.length) return say('Please add a file');
  if (!form.isValid()) return;
  state.uploads = state.uploads.map(({ file, name }) => ({ file, name, problem: checkRule(name.trim(), text(1, 60)) }));
  if (state.uploads.some(({ problem }) => problem)) return;
  if (!(await haveArrived(() => state.uploads.map(({ file }) => file)))) return;
  const { tag, topic } = form.read();
  const { chapter } = state;
  for (const { file, name } of state.uploads) {
    const removeAfterSave = () => removeSaved(file, chapter);
    const call = courses.addFile(
      {
        chapter,
        name: joinName(name.trim(), splitFileName(file.name).extension),
        size: file.size,
        file: file.id,
        duration: file.duration,
        tag,
        topics: chosenTopicKeys(topic),
      },
      // If the person leaves the screen during the call, this loop ends. After the save, the app then calls the
      // function that `rememberSent` has returned.
      { entry: entryOf(`file ${file.id}`), rememberSent: () => removeAfterSave },
    );
    // After a failure the files that are not saved yet stay on the screen, where "Save" can be tapped again.
    if (!(await ask(call))) break;
    removeAfterSave();
  }
  // The chapter's list is loaded again, and scrolls to the new files.
  void scrollToRowAddedBy(lessonContent.renew);
  if (!state.uploads.length) await closeScreen(screen);
}

function buttons(file: Outgoing) {
  const remove = () => {
    removeUpload(file);
    forget(file);
  };
  /**
   * Stops the upload, so that it can be retried. A new file is "uploading" even before its upload begins: then it is
   * removed instead.
   */
  function cancel() {
    if (file.uploadController) file.uploadController.abort();
    else remove();
  }
  if (file.state === 'uploading') {
    return html`<button class="file-button" aria-label="Cancel ${file.name}"
      @click=${cancel}>${ring(file.progress)}</button>`;
  }
  const toolButton = (label: string, image: 'refresh' | 'close', run: () => unknown) =>
    html`<button class="file-button" aria-label="${label} ${file.name}" @click=${run}>${icon(image)}</button>`;
  const retryButton =
    file.state === 'stopped' ? toolButton('Retry', 'refresh', () => send(file, module).then(keepUnsaved)) : '';
  return html`${retryButton}${toolButton('Remove', 'close', remove)}`;
}
function row({ file, name, problem }: Upload) {
  const write = (event: Event) => {
    const name = typed(event);
    state.uploads = state.uploads.map(upload => (upload.file === file ? { file, name } : upload));
    keepUnsaved();
  };
  return html`<li class="card upload">
    <span class="kind tone">${extensionOf(file.name).slice(0, 4)}</span>
    <span class="field"><input aria-label="Enter File Name" placeholder="Enter File Name"
      aria-invalid=${problem ? 'true' : 'false'} .value=${name} @input=${write}>
      ${problem ? html`<p class="problem" role="alert">${problem}</p>` : ''}
      <small>${file.state === 'stopped' ? 'Not uploaded' : sizeText(file.size)}</small></span>
    ${buttons(file)}</li>`;
}
const hasUploads = () => state.uploads.length > 0;
const screen: Screen = {
  title: 'Upload',
  cssClass: 'uploading',
  hidesMenu: true,
  actions: () => [{ label: 'Save', run: save }],
  view: () => html`<ul class="cards" aria-label="Files">${repeat(state.uploads, ({ file }) => file.key, row)}</ul>
    <div class="form">${form.fields()}</div>`,
  hasUnsaved: hasUploads,
  afterLeaving() {
    screenClosed.abort();
    screenClosed = new AbortController();
    // A save that still waits for its reply may fail. The person needs the files then to try again.
    if (isLeavingDuringSave()) return;
    for (const { file } of state.uploads) forget(file);
    state.uploads = [];
    keepUnsaved();
    form.reset();
  },
};
