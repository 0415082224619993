/**
 * The photos of an answer, full screen. A teacher can rotate them, draw on them, and restore the student's original.
 */
import 'photoswipe/style.css';
import './drawing.css';
import { html } from 'lit-html';
import { ref } from 'lit-html/directives/ref.js';
import PhotoSwipe from 'photoswipe';
import { type Attachment, toStoredList } from '../../../../contract/attachments.ts';
import { commonCodes } from '../../../../contract/codes.ts';
import { drawingForm, readDrawingReply } from '../../../../contract/services/exams.ts';
import { ask } from '../../../kit/ask.ts';
import { store } from '../../../kit/draw.ts';
import { fileAddress } from '../../../kit/files/addresses.ts';
import { icon } from '../../../kit/icons.ts';
import { say } from '../../../kit/messages.ts';
import { go, leaveUnsaved, type Screen, showConfirm } from '../../../kit/screens.ts';
import { typed } from '../../../kit/typed.ts';
import { asWork } from '../../../remote/client.ts';
import { type Brush, brushes, colourTrack, inkOf, paint, pointAt, type Stroke, widthOf, withStep } from './brush.ts';
import { sittings } from './staff.ts';

interface Answer {
  /** The key of the student's sitting. */
  sitting: string;
  /** The question's id. */
  question: string;
  /** Called after a photo was replaced. `storedPhotos` is the new list, as `toStoredList` writes it. */
  onChange(storedPhotos: string): unknown;
  /** Returns the photos as the server has them now, or none without a connection. */
  readPhotos(): Promise<readonly Attachment[]>;
}
/** With "Custom", the teacher sets the size and the opacity of the brush by hand. */
type BrushKind = keyof typeof brushes | 'Custom';
const state = store({
  answer: {} as Answer,
  photos: [] as readonly Attachment[],
  /** The index of the photo on view. */
  photoIndex: 0,
  /** In degrees, clockwise. */
  rotation: 0,
  strokes: [] as readonly Stroke[],
  /** The strokes as they were before each step that can be undone. */
  history: [] as readonly (readonly Stroke[])[],
  isDrawing: false,
  isBrushOpen: false,
  brushKind: 'Highlighter' as BrushKind,
  /** The colour 100 is red, at the end of the slider. */
  brush: { colour: 100, ...brushes.Highlighter } as Brush,
});
const currentPhoto = () => state.photos[state.photoIndex]!;

/* The photo is drawn on a canvas. A gallery lets people zoom and move it, except while they draw. */
let canvas = document.createElement('canvas');
/** The current photo, once it has loaded. */
let bitmap: ImageBitmap | undefined;
let gallery: PhotoSwipe | undefined;
/** The element in which the gallery is shown. */
let stage: Element | undefined;
const setStage = (element?: Element) => {
  stage = element;
};

const repaint = () => bitmap && paint(canvas, bitmap, state.strokes, state.rotation);
function showStrokes(strokes: readonly Stroke[]) {
  state.strokes = strokes;
  repaint();
}
const rememberStrokes = () => {
  state.history = withStep(state.history, state.strokes);
};
/**
 * Draws a stroke where a finger or a pen moves. Only one of them draws at a time. A pen takes over from a finger,
 * because the palm of the hand often touches the photo before the pen does.
 */
function listenToPointers(surface: HTMLCanvasElement) {
  /** The finished strokes, without the one that is being drawn. */
  let finished: readonly Stroke[] = [];
  /** The finger or pen that draws at present. */
  let pointer: Pick<PointerEvent, 'pointerId' | 'pointerType'> | undefined;
  surface.addEventListener('pointerdown', event => {
    const { pointerId, pointerType } = event;
    const penTakesOver = pointerType === 'pen' && pointer?.pointerType !== 'pen';
    if (!state.isDrawing || (pointer && !penTakesOver)) return;
    event.stopPropagation();
    surface.setPointerCapture(pointerId);
    if (!pointer) {
      rememberStrokes();
      finished = state.strokes;
    }
    pointer = { pointerId, pointerType };
    // When a pen takes over, its stroke replaces the one that the palm has begun.
    showStrokes([
      ...finished,
      { ink: inkOf(state.brush), width: widthOf(state.brush), points: [pointAt(surface, event)] },
    ]);
  });
  surface.addEventListener('pointermove', event => {
    const stroke = state.strokes.at(-1);
    if (!stroke || event.pointerId !== pointer?.pointerId) return;
    event.stopPropagation();
    showStrokes([...finished, { ...stroke, points: [...stroke.points, pointAt(surface, event)] }]);
  });
  for (const end of ['pointerup', 'pointercancel'] as const) {
    surface.addEventListener(end, ({ pointerId }) => {
      if (pointerId === pointer?.pointerId) pointer = undefined;
    });
  }
}

/**
 * Shows the photo in a new gallery, or none while there is no photo. A gallery keeps the size with which it was opened,
 * and a rotated photo has another one.
 */
function showCanvas() {
  gallery?.destroy();
  gallery = undefined;
  if (!bitmap || !(stage instanceof HTMLElement)) return;
  canvas = document.createElement('canvas');
  listenToPointers(canvas);
  repaint();
  const frame = stage;
  const viewer = new PhotoSwipe({
    dataSource: [{ width: canvas.width, height: canvas.height }],
    appendToEl: frame,
    getViewportSizeFn: () => ({ x: frame.clientWidth, y: frame.clientHeight }),
    mainClass: 'photo-stage',
    bgOpacity: 1,
    showHideAnimationType: 'none',
    doubleTapAction: 'zoom',
    counter: false,
    zoom: false,
    close: false,
    arrowPrev: false,
    arrowNext: false,
    escKey: false,
    arrowKeys: false,
    trapFocus: false,
    returnFocus: false,
    pinchToClose: false,
    closeOnVerticalDrag: false,
    tapAction: false,
    bgClickAction: false,
    imageClickAction: false,
  });
  // The gallery gets the canvas in place of an image file.
  viewer.on('contentLoad', event => {
    event.preventDefault();
    const box = document.createElement('div');
    box.append(canvas);
    event.content.element = box;
    event.content.onLoaded();
  });
  // Without this filter, the gallery zooms only image files.
  viewer.addFilter('isContentZoomable', () => true);
  viewer.init();
  // For people with screen readers: the gallery is a part of this screen, not a dialog over it.
  viewer.element?.removeAttribute('role');
  // The gallery measures touches from the top of the page, but it begins below the title.
  viewer.setScrollOffset(0, frame.getBoundingClientRect().top);
  gallery = viewer;
}
async function fetchPhoto(id: string) {
  const response = await fetch(fileAddress(id), { credentials: 'include' });
  return response.ok ? createImageBitmap(await response.blob()) : undefined;
}
async function loadPhoto() {
  const { id } = currentPhoto();
  Object.assign(state, { rotation: 0, strokes: [], history: [], isBrushOpen: false });
  bitmap = undefined;
  // There is no photo to show yet, so this only closes the previous one. Nobody can draw on it any more.
  showCanvas();
  const loaded = await fetchPhoto(id).catch(() => undefined);
  // The teacher may have gone on to another photo in the meantime.
  if (id !== currentPhoto().id) return;
  bitmap = loaded;
  if (bitmap) showCanvas();
  else if (!(await takeColleaguesPicture())) say('This picture could not be loaded.');
}
/**
 * Shows the picture with which a colleague has replaced the photo since it was opened here. What the teacher has drawn
 * stays on top of it. Returns false if there is no such picture.
 */
async function takeColleaguesPicture() {
  const { answer, photoIndex } = state;
  const photos = await answer.readPhotos();
  const newer = photos[photoIndex];
  if (!newer || newer.id === currentPhoto().id) return false;
  const loaded = await fetchPhoto(newer.id).catch(() => undefined);
  if (!loaded) return false;
  state.photos = photos;
  answer.onChange(toStoredList(photos));
  bitmap = loaded;
  showCanvas();
  return true;
}
/** Opens the photos of an answer, first the one with the index `photoIndex`. */
export function openPhotos(photos: readonly Attachment[], photoIndex: number, answer: Answer) {
  Object.assign(state, { answer, photos, photoIndex, isDrawing: false });
  go(screen);
  void loadPhoto();
}

const isChanged = () => state.strokes.length > 0 || state.rotation > 0;
/** Asks before a changed photo is left. Returns false if the teacher stays. */
const mayLeavePhoto = () => leaveUnsaved(isChanged);
async function showNeighbour(step: 1 | -1) {
  const { length } = state.photos;
  if (length < 2 || !(await mayLeavePhoto())) return;
  state.photoIndex = (state.photoIndex + step + length) % length;
  await loadPhoto();
}
function rotate(degrees: number) {
  state.rotation = (state.rotation + degrees) % 360;
  showCanvas();
}
/** Shows the photo as it was loaded. "Undo" then brings back the strokes, but not the rotation. */
function removeChanges() {
  rememberStrokes();
  showStrokes([]);
  if (state.rotation) rotate(360 - state.rotation);
}
function undo() {
  const before = state.history.at(-1);
  if (!before) return;
  state.history = state.history.slice(0, -1);
  showStrokes(before);
}

/** Puts another file in the place of the photo on view. */
async function showReplacement(fileId: string) {
  const { answer, photoIndex } = state;
  state.photos = state.photos.map((photo, index) => (index === photoIndex ? { ...photo, id: fileId } : photo));
  state.isDrawing = false;
  answer.onChange(toStoredList(state.photos));
  await loadPhoto();
}
/** Uploads the photo with its drawing. Returns the id of the new file, or undefined if that failed. */
async function uploadDrawing() {
  const { sitting, question } = state.answer;
  const picture = canvas.toDataURL('image/jpeg', 0.5);
  const body = drawingForm({ picture, photo: currentPhoto().id, sitting, question });
  const address = `${window.OVConfig.bx_orvell}uploadCanvas`;
  const reply = await fetch(address, { method: 'POST', credentials: 'include', body }).catch(() => undefined);
  return reply?.ok ? readDrawingReply(await reply.json()) : undefined;
}
async function save() {
  if (!bitmap) return;
  const id = await ask(asWork(uploadDrawing()), { coversPage: true });
  if (id) await showReplacement(id);
  else if (await takeColleaguesPicture()) {
    say('A colleague has drawn on this photo meanwhile. Save again to add your drawing.', 'note');
  } else say('Upload Failed. Please retry');
}
const revertWarning = `Revert to Original
This operation will revert this image to the student's original copy.
All the updations will be lost.
Do you wish to proceed?`;
async function revert() {
  if (!(await showConfirm(revertWarning, { danger: true }))) return;
  const { sitting, question } = state.answer;
  const showNewer = async () => {
    if (await takeColleaguesPicture())
      say('A colleague has drawn on this photo meanwhile. Please look at it first.', 'note');
  };
  const reply = await ask(sittings.restorePhoto({ file: currentPhoto().id, sitting, question }), {
    onErrorCode: { [commonCodes.notValid]: showNewer },
  });
  if (reply) await showReplacement(reply.file);
}

const slider = (label: string, name: keyof Brush, { minimum = 0, background = 'var(--well)' } = {}) =>
  html`<label><span>${label}</span><input type="range" min=${minimum} max="100" style="--track: ${background}"
    .value=${String(state.brush[name])} @input=${(event: Event) => {
      state.brush = { ...state.brush, [name]: Number(typed(event)) };
    }}></label>`;
const brushKinds = ['Pen', 'Highlighter', 'Custom'] as const;
function chooseBrush(kind: BrushKind) {
  state.brushKind = kind;
  if (kind !== 'Custom') state.brush = { ...state.brush, ...brushes[kind] };
}
const sizeAndOpacity = () => [slider('Size', 'size', { minimum: 15 }), slider('Opacity', 'opacity', { minimum: 20 })];
const brushPanel = () => html`<div class="brush">${slider('Color', 'colour', { background: colourTrack })}
  <div class="choices" role="radiogroup" aria-label="Type">${brushKinds.map(
    kind =>
      html`<button role="radio" aria-checked=${kind === state.brushKind} @click=${() => chooseBrush(kind)}>${kind}</button>`,
  )}</div>
  ${state.brushKind === 'Custom' ? sizeAndOpacity() : ''}</div>`;

const tool = (label: string, iconName: Parameters<typeof icon>[0], run: () => unknown, cssClass = '') =>
  html`<button class="tool ${cssClass}" aria-label=${label} @click=${run}>${icon(iconName)}</button>`;
const viewingTools = () => html`
  ${tool('Rotate left', 'refresh', () => rotate(270), 'mirrored')}
  ${state.photos.length > 1 ? [tool('Previous', 'back', () => showNeighbour(-1)), tool('Next', 'next', () => showNeighbour(1))] : ''}
  ${tool('Rotate right', 'refresh', () => rotate(90))}
  <button class="main" @click=${() => {
    state.isDrawing = true;
  }}>Draw</button>`;
/** The button "Brush" shows a line in the colour of the brush, about half as thick as the brush draws. */
const drawingTools = () => html`
  <button class="tool" aria-label="Brush" aria-expanded=${state.isBrushOpen} @click=${() => {
    state.isBrushOpen = !state.isBrushOpen;
  }}><i
    style="background:${inkOf(state.brush)}; height:${widthOf(state.brush) / 2 + 2}px"></i></button>
  ${tool('Undo', 'reply', undo)}
  <button class="quiet" @click=${revert}>Original</button><button class="quiet" @click=${removeChanges}>Cancel</button>
  <button class="main" @click=${save}>Save</button>`;

const screen: Screen = {
  title: () => (state.isDrawing ? 'Draw on the photo' : `Photo ${state.photoIndex + 1}/${state.photos.length}`),
  cssClass: 'drawing',
  hidesMenu: true,
  hasUnsaved: isChanged,
  async mayLeave() {
    if (!state.isDrawing) return mayLeavePhoto();
    // While somebody draws, Back only ends the drawing and stays on this screen.
    state.isDrawing = false;
    state.isBrushOpen = false;
    return false;
  },
  afterLeaving() {
    gallery?.destroy();
    gallery = undefined;
  },
  view: () => html`<div class="photo" ${ref(setStage)}></div>
    ${state.isDrawing && state.isBrushOpen ? brushPanel() : ''}
    <div class="tools" role="toolbar" aria-label="Photo">${state.isDrawing ? drawingTools() : viewingTools()}</div>`,
};
