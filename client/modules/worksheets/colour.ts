/** The page on which a child colours a drawing with crayons. A student's homework is saved after every stroke. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { drawn, store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { say } from '../../kit/messages.ts';
import { keepColouring, readColouring, storageKey } from './colourings.ts';
import './drawings.ts';
import { tell } from '../../frame/shell.ts';
import { isOwnHomework, openPage, queryValue, refreshHomeworkInChat, workKey } from './page.ts';

/** The width and height of the canvas in pixels. */
const size = 360;
const crayons = {
  Red: '#e0342b',
  Orange: '#f08a1c',
  Yellow: '#f5cf1f',
  Green: '#3d9a3f',
  Blue: '#2f6fd0',
  Purple: '#8146b8',
  Brown: '#85562f',
  White: '#ffffff',
};
type Crayon = keyof typeof crayons;
/** Crayons so pale that the tick on the chosen one has to be dark. */
const paleCrayons: readonly Crayon[] = ['Yellow', 'White'];
const state = store({ crayon: 'Red' as Crayon });
const canvas = () => document.querySelector('canvas')!;
const canvasContext = () => canvas().getContext('2d')!;

/** The radius of a crayon's tip, in pixels of the canvas. */
const radius = 13;
/** How many grains of wax a crayon leaves in one dot. */
const grainsInDot = 60;
/**
 * The shades of each crayon, as colours for the canvas. A crayon leaves grains of wax, some lighter and some darker, so
 * that one sees the strokes even if the whole sheet has one colour. White has a single shade, because children use it to
 * rub out.
 */
const shades = Object.fromEntries(
  Object.entries(crayons).map(([name, colour]) => {
    // A colour such as "#e0342b" has two digits each for red, green and blue.
    const redGreenBlue = [1, 3, 5].map(start => Number.parseInt(colour.slice(start, start + 2), 16));
    // 1 is the crayon's own colour. Lower numbers give darker shades, higher ones lighter shades.
    const brightnesses = name === 'White' ? [1] : [0.84, 0.92, 1, 1.06, 1.12];
    const shadeOf = (brightness: number) => redGreenBlue.map(part => Math.min(255, Math.round(part * brightness)));
    return [name, brightnesses.map(brightness => `rgb(${shadeOf(brightness).join()})`)];
  }),
);
/** Draws a dot: grains at random places around a point. */
function leaveGrains(x: number, y: number) {
  const context = canvasContext();
  const colours = shades[state.crayon]!;
  for (let grain = 0; grain < grainsInDot; grain++) {
    const angle = Math.random() * 2 * Math.PI;
    // Without the square root, most grains would lie near the middle of the dot.
    const distance = Math.sqrt(Math.random()) * radius;
    context.fillStyle = colours[grain % colours.length]!;
    context.fillRect(x + Math.cos(angle) * distance, y + Math.sin(angle) * distance, 2, 2);
  }
}
/** A stroke consists of dots that are at most so many pixels apart. */
const dotDistance = 4;
interface Point {
  x: number;
  y: number;
}
/**
 * The last point of each finger on the paper, by its pointer id; undefined until it has left its first dot. All fingers
 * colour at once. Otherwise a thumb that holds the phone would keep the other fingers from colouring.
 */
const fingers = new Map<number, Point | undefined>();
function draw(event: PointerEvent) {
  if (!fingers.has(event.pointerId)) return;
  const { left, top, width } = canvas().getBoundingClientRect();
  // The canvas is square, and can be larger or smaller on the screen than its `size`.
  const scale = size / width;
  const to = { x: (event.clientX - left) * scale, y: (event.clientY - top) * scale };
  const from = fingers.get(event.pointerId) ?? to;
  // How far the finger has moved to the right and down.
  const right = to.x - from.x;
  const down = to.y - from.y;
  const dots = Math.max(1, Math.ceil(Math.hypot(right, down) / dotDistance));
  for (let dot = 1; dot <= dots; dot++) leaveGrains(from.x + (right * dot) / dots, from.y + (down * dot) / dots);
  fingers.set(event.pointerId, to);
}
function begin(event: PointerEvent) {
  canvas().setPointerCapture(event.pointerId);
  fingers.set(event.pointerId, undefined);
  draw(event);
}
function end(event: PointerEvent) {
  if (!fingers.has(event.pointerId)) return;
  fingers.delete(event.pointerId);
  void savePicture();
}

/** From 0 to 1. A lower quality gives a smaller file. */
const jpegQuality = 0.6;
async function savePicture() {
  if (!isOwnHomework) return;
  try {
    await keepColouring(workKey, canvas().toDataURL('image/jpeg', jpegQuality));
    refreshHomeworkInChat();
  } catch {
    say('Your picture could not be kept on this device');
  }
}
async function drawPicture(picture: string) {
  const image = new Image();
  image.src = picture;
  await image.decode();
  canvasContext().drawImage(image, 0, 0, size, size);
}
/** Draws the picture that was saved the last time, or an empty sheet. */
async function restore() {
  await drawn();
  const context = canvasContext();
  context.fillStyle = '#fff';
  context.fillRect(0, 0, size, size);
  const picture = isOwnHomework && (await readColouring(workKey));
  if (picture) await drawPicture(picture);
}
// If the same sheet is open in two windows, each window shows what the child colours in the other one.
window.addEventListener('storage', ({ key, newValue }) => {
  if (key === storageKey(workKey) && newValue && !fingers.size) void drawPicture(newValue).catch(console.error);
});

/**
 * The file name of the drawing's outline, from the table in `drawings.ts`. Separately installed pages read this table
 * too, so its short names stay.
 */
const outline = window.colordbarr?.[queryValue('cat')]?.i;
openPage({
  frame: 'WsWorkbook',
  title: 'Colour the picture',
  back() {
    // The picture is saved when a finger is lifted. The stroke of a finger that still colours would be lost.
    if (fingers.size) void savePicture();
    tell('showSubject');
  },
  view: () => html`
    <div class="paper"><canvas width=${size} height=${size} aria-label="Paper" @pointerdown=${begin}
      @pointermove=${draw} @pointerup=${end} @pointercancel=${end}></canvas>
      <img src="images/drawing/${outline}.png" alt=""></div>
    <div class="crayons" role="radiogroup" aria-label="Crayons">${(Object.keys(crayons) as Crayon[]).map(
      name => html`<button role="radio" aria-checked=${name === state.crayon} aria-label=${name}
        class=${paleCrayons.includes(name) ? 'pale' : ''} style="--crayon:${crayons[name]}" @click=${() => {
          state.crayon = name;
        }}>${name === state.crayon ? icon('check') : ''}</button>`,
    )}</div>`,
});
// The shell covers this page until `showWorkSheet` is called.
void restore()
  .catch(console.error)
  .then(() => tell('showWorkSheet'));
