/** Files on their way into a chapter: each gets its name, all of them one tag and one topic. */
import { html } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { extensionOf, joinName, nameParts, sizeText } from '../../../../contract/files.ts';
import { text } from '../../../../contract/rules.ts';
import { offeredTags } from '../../../../contract/services/courses.ts';
import { pickFiles, takePhoto } from '../../../device/capture.ts';
import { newName } from '../../../device/media.ts';
import { fitPicture } from '../../../device/pictures.ts';
import { ask } from '../../../kit/ask.ts';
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
import { say } from '../../../kit/messages.ts';
import { checkRule } from '../../../kit/rules.ts';
import { closeScreen, go, isOnTop, leavesSaving, leaveUnsaved, type Screen } from '../../../kit/screens.ts';
import { showAdded } from '../../../kit/sight.ts';
import { typed } from '../../../kit/typed.ts';
import { content, openKey } from './open-lesson.ts';
import { courses } from './server.ts';
import { keysOf, topicField } from './tags.ts';

/** The upload's module code. */
const module = 'LMSNTS';
export const tagField = {
  name: 'tag',
  label: 'Tag',
  kind: 'choice',
  options: offeredTags.map(value => ({ value, label: value })),
  check: tag => (tag ? undefined : 'Please select a Tag'),
} as const satisfies Field;

interface Item {
  file: Outgoing;
  /** As it is typed: what follows the last dot stays as it was picked. */
  name: string;
  /** What is wrong with the name, told beside it. */
  problem?: string | undefined;
}
const state = store({
  items: [] as readonly Item[],
  /** The one that they were picked for. */
  chapter: '',
});
const form = createForm([{ ...tagField, start: 'Notes' }, topicField]);

/** What was picked outlives the page until it is saved or given up. */
const draftOf = (chapter: string) => `upload of ${chapter}`;
const readLeft = (): (DraftFile & { typed: string })[] => JSON.parse(readDraft(draftOf(openKey())) || '[]');
function remember() {
  const left = state.items.flatMap(({ file, name }) => (file.path ? [{ ...toDraft(file), typed: name }] : []));
  writeDraft(draftOf(state.chapter), left.length ? JSON.stringify(left) : '');
}
function begin() {
  if (state.chapter !== openKey()) state.items = [];
  const left = state.items.length ? [] : readLeft();
  if (!state.items.length) {
    state.chapter = openKey();
    form.begin(`${draftOf(state.chapter)}, tagged`);
  }
  go(screen);
  for (const { typed: name, ...known } of left) {
    const file = newOutgoing(known.group, known.name);
    state.items = [...state.items, { file, name }];
    void restoreFile(file, known, module).then(found => {
      if (!found && !file.removed) drop({ file, name });
      else if (!file.removed) remember();
    });
  }
}
/** The way back to them, after the page was closed. */
export const uploadsLeft = () => {
  const { length } = isOnTop(screen) ? [] : readLeft();
  const text = length === 1 ? '1 file waits to be saved' : `${length} files wait to be saved`;
  return length ? html`<button class="main soft" @click=${begin}>${text}</button>` : '';
};

/** Ends with the screen: pictures that are still being made smaller then are for nobody. */
let visit = new AbortController();
async function take(group: Group, files: readonly File[], fits = false) {
  if (!files.length) return;
  const { signal } = visit;
  begin();
  for (const picked of files) {
    const data = fits ? await fitPicture(picked, 1200, 0.8) : picked;
    if (signal.aborted) return;
    const name = fits && data ? joinName(nameParts(picked.name).name, 'jpg') : picked.name;
    const problem = data ? problemOf(data, name) : 'This file is not a picture that can be shown.';
    if (problem) {
      say(problem);
      continue;
    }
    const file = newOutgoing(group, name);
    state.items = [...state.items, { file, name: nameParts(name).name }];
    void addFile(file, data!, module, () => file.removed || remember());
  }
}
export const attach = {
  async Camera() {
    const photo = await takePhoto();
    if (photo) await take('pictures', [new File([photo], newName('jpg'))], true);
  },
  'Add Image': async () => take('pictures', await pickFiles({ accept: 'image/*', multiple: true }), true),
  'Add Files': async () => take('documents', await pickFiles({ multiple: true })),
};

const drop = (item: Item) => {
  state.items = state.items.filter(one => one.file !== item.file);
  remember();
};
async function save() {
  if (!state.items.length) return say('Please add a file');
  if (!form.isValid()) return;
  state.items = state.items.map(item => ({ ...item, problem: checkRule(item.name.trim(), text(1, 60)) }));
  if (state.items.some(item => item.problem) || !(await haveArrived(() => state.items.map(({ file }) => file)))) return;
  const { tag, topic } = form.read();
  const { chapter } = state;
  for (const item of state.items) {
    const { id, size, duration, name } = item.file;
    const values = { name: joinName(item.name.trim(), nameParts(name).extension), size, file: id, duration };
    const written = { entry: entryOf(`file ${id}`), goesOut: () => () => drop(item) };
    const saved = await ask(courses.addFile({ ...values, chapter, tag, topics: keysOf(topic) }, written));
    // Those that are left can be sent again.
    if (!saved) break;
    drop(item);
  }
  void showAdded(content.renew);
  if (!state.items.length) await closeScreen(screen);
}

function row(item: Item) {
  const { file, name, problem } = item;
  const { state: at, part, control, size } = file;
  const remove = () => {
    drop(item);
    forget(file);
  };
  const write = (event: Event) => {
    const name = typed(event);
    state.items = state.items.map(one => (one.file === file ? { file, name } : one));
    remember();
  };
  return html`<li class="card upload">
    <span class="kind tone">${extensionOf(file.name).slice(0, 4)}</span>
    <span class="field"><input aria-label="Enter File Name" placeholder="Enter File Name"
      aria-invalid=${problem ? 'true' : 'false'} .value=${name} @input=${write}>
      ${problem ? html`<p class="problem" role="alert">${problem}</p>` : ''}
      <small>${at === 'stopped' ? 'Not uploaded' : sizeText(size)}</small></span>
    ${
      at === 'uploading'
        ? html`<button class="travel" aria-label="Cancel ${file.name}" @click=${() => (control ? control.abort() : remove())}>${ring(part)}</button>`
        : html`${
            at === 'stopped'
              ? html`<button class="travel" aria-label="Retry ${file.name}" @click=${() => send(file, module)}>${icon('refresh')}</button>`
              : ''
          }<button class="travel" aria-label="Remove ${file.name}" @click=${remove}>${icon('close')}</button>`
    }</li>`;
}
const isBegun = () => state.items.length > 0;
const screen: Screen = {
  title: 'Upload',
  look: 'uploading',
  full: true,
  actions: () => [{ label: 'Save', run: save }],
  view: () => html`<ul class="cards" aria-label="Files">${repeat(state.items, ({ file }) => file.key, row)}</ul>
    <div class="form">${form.fields()}</div>`,
  unsaved: isBegun,
  mayLeave: () => leaveUnsaved(isBegun),
  afterLeaving() {
    visit.abort();
    visit = new AbortController();
    // What hangs may have to be saved again.
    if (leavesSaving()) return;
    for (const { file } of state.items) forget(file);
    state.items = [];
    remember();
    form.reset();
  },
};
