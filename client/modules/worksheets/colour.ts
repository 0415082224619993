/** Colours a drawing with crayons. What is on the paper is kept after every stroke. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { drawn, store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import { say } from '../../kit/messages.ts';
import { keepColouring, placeOf, readColouring } from './colourings.ts';
import './drawings.ts';
import { asked, isOwnHomework, openPage, tell, tellChat, workKey } from './page.ts';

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
/** These are so pale that the tick on the chosen crayon has to be dark. */
const pale: readonly Crayon[] = ['Yellow', 'White'];
const state = store({ crayon: 'Red' as Crayon });
const canvas = () => document.querySelector('canvas')!;
const paper = () => canvas().getContext('2d')!;

/** How far from the finger a crayon colours. */
const radius = 13;
/**
 * A crayon leaves grains of wax, some a little lighter and some darker: so one sees that somebody has coloured here,
 * also where the whole sheet has one colour. White has one tone alone, for it rubs out.
 */
const shades = Object.fromEntries(
  Object.entries(crayons).map(([name, colour]) => {
    const parts = [1, 3, 5].map(at => Number.parseInt(colour.slice(at, at + 2), 16));
    const tones = name === 'White' ? [1] : [0.84, 0.92, 1, 1.06, 1.12];
    return [name, tones.map(tone => `rgb(${parts.map(part => Math.min(255, Math.round(part * tone))).join()})`)];
  }),
);
function leaveGrains(x: number, y: number) {
  const context = paper();
  const tones = shades[state.crayon]!;
  for (let grain = 0; grain < 60; grain++) {
    const turn = Math.random() * 2 * Math.PI;
    const far = Math.sqrt(Math.random()) * radius;
    context.fillStyle = tones[grain % tones.length]!;
    context.fillRect(x + Math.cos(turn) * far, y + Math.sin(turn) * far, 2, 2);
  }
}
interface Point {
  x: number;
  y: number;
}
/**
 * Where each finger on the paper was last; nothing before its first dot. All fingers colour: if the first one alone
 * did, a thumb that holds the phone would keep the others from it.
 */
const fingers = new Map<number, Point | undefined>();
function draw(event: PointerEvent) {
  if (!fingers.has(event.pointerId)) return;
  const { left, top, width } = canvas().getBoundingClientRect();
  const to = { x: ((event.clientX - left) * size) / width, y: ((event.clientY - top) * size) / width };
  const from = fingers.get(event.pointerId) ?? to;
  const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / 4));
  for (let step = 1; step <= steps; step++)
    leaveGrains(from.x + ((to.x - from.x) * step) / steps, from.y + ((to.y - from.y) * step) / steps);
  fingers.set(event.pointerId, to);
}
function begin(event: PointerEvent) {
  canvas().setPointerCapture(event.pointerId);
  fingers.set(event.pointerId, undefined);
  draw(event);
}
function end(event: PointerEvent) {
  if (fingers.delete(event.pointerId)) void keep();
}

async function keep() {
  if (!isOwnHomework) return;
  try {
    await keepColouring(workKey, canvas().toDataURL('image/jpeg', 0.6));
    tellChat();
  } catch {
    say('Your picture could not be kept on this device');
  }
}
async function show(picture: string) {
  const image = new Image();
  image.src = picture;
  await image.decode();
  paper().drawImage(image, 0, 0, size, size);
}
/** Puts on the paper what the child coloured the last time. The sheet is shown after that. */
async function restore() {
  await drawn();
  paper().fillStyle = '#fff';
  paper().fillRect(0, 0, size, size);
  const picture = isOwnHomework && (await readColouring(workKey));
  if (picture) await show(picture);
}
/** Where the same sheet is open in two windows, each shows what was coloured in the other. */
window.addEventListener('storage', ({ key, newValue }) => {
  if (key === placeOf(workKey) && newValue && !fingers.size) void show(newValue).catch(console.error);
});

/** The name of the picture that is coloured. Other pages know the table of drawings, so its names are theirs. */
const drawing = window.colordbarr?.[asked('cat')]?.i;
openPage({
  frame: 'WsWorkbook',
  title: 'Colour the picture',
  back() {
    // A stroke is kept when its finger is lifted: one that still colours would lose it.
    if (fingers.size) void keep();
    tell('showSubject');
  },
  view: () => html`
    <div class="paper"><canvas width=${size} height=${size} aria-label="Paper" @pointerdown=${begin}
      @pointermove=${draw} @pointerup=${end} @pointercancel=${end}></canvas>
      <img src="images/drawing/${drawing}.png" alt=""></div>
    <div class="crayons" role="radiogroup" aria-label="Crayons">${(Object.keys(crayons) as Crayon[]).map(
      name => html`<button role="radio" aria-checked=${name === state.crayon} aria-label=${name}
        class=${pale.includes(name) ? 'pale' : ''} style="--crayon:${crayons[name]}" @click=${() => {
          state.crayon = name;
        }}>${name === state.crayon ? icon('check') : ''}</button>`,
    )}</div>`,
});
void restore()
  .catch(console.error)
  .then(() => tell('showWorkSheet'));
