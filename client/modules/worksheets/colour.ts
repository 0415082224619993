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
/** On these a dark mark shows which one is taken. */
const pale: readonly Crayon[] = ['Yellow', 'White'];
const state = store({ crayon: 'Red' as Crayon });
const canvas = () => document.querySelector('canvas')!;
const paper = () => canvas().getContext('2d')!;

/**
 * Wax stays on the paper in grains, each a little lighter or darker: however much is coloured, it never looks like a sheet
 * that nobody touched. White takes off what is there.
 */
const width = 13;
const shades = Object.fromEntries(
  Object.entries(crayons).map(([name, colour]) => {
    const parts = [1, 3, 5].map(at => Number.parseInt(colour.slice(at, at + 2), 16));
    const tones = name === 'White' ? [1] : [0.84, 0.92, 1, 1.06, 1.12];
    return [name, tones.map(tone => `rgb(${parts.map(part => Math.min(255, Math.round(part * tone))).join()})`)];
  }),
);
function rub(x: number, y: number) {
  const context = paper();
  const tones = shades[state.crayon]!;
  for (let grain = 0; grain < 60; grain++) {
    const turn = Math.random() * 2 * Math.PI;
    const far = Math.sqrt(Math.random()) * width;
    context.fillStyle = tones[grain % tones.length]!;
    context.fillRect(x + Math.cos(turn) * far, y + Math.sin(turn) * far, 2, 2);
  }
}
/** Where each finger was: all of them colour, so that a thumb that holds the phone keeps none from it. */
const fingers = new Map<number, { x: number; y: number }>();
function draw(event: PointerEvent) {
  const finger = fingers.get(event.pointerId);
  if (!finger) return;
  const { left, top, width: shown } = canvas().getBoundingClientRect();
  const to = { x: ((event.clientX - left) * size) / shown, y: ((event.clientY - top) * size) / shown };
  const from = finger.x < 0 ? to : { ...finger };
  const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / 4));
  for (let step = 1; step <= steps; step++)
    rub(from.x + ((to.x - from.x) * step) / steps, from.y + ((to.y - from.y) * step) / steps);
  Object.assign(finger, to);
}
function begin(event: PointerEvent) {
  canvas().setPointerCapture(event.pointerId);
  fingers.set(event.pointerId, { x: -1, y: -1 });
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
  const before = new Image();
  before.src = picture;
  await before.decode();
  paper().drawImage(before, 0, 0, size, size);
}
/** What was coloured before is on the paper before anybody can go on. */
async function restore() {
  await drawn();
  paper().fillStyle = '#fff';
  paper().fillRect(0, 0, size, size);
  const picture = isOwnHomework && (await readColouring(workKey));
  if (picture) await show(picture);
}
/** Two windows colour one sheet: each goes on with what the other one did. */
window.addEventListener('storage', ({ key, newValue }) => {
  if (key === placeOf(workKey) && newValue && !fingers.size) void show(newValue).catch(console.error);
});

openPage({
  frame: 'WsWorkbook',
  title: 'Colour the picture',
  back() {
    // A finger still colours: its stroke would be lost.
    if (fingers.size) void keep();
    tell('showSubject');
  },
  view: () => html`
    <div class="paper"><canvas width=${size} height=${size} aria-label="Paper" @pointerdown=${begin}
      @pointermove=${draw} @pointerup=${end} @pointercancel=${end}></canvas>
      <img src="images/drawing/${window.colordbarr?.[asked('cat')]?.i}.png" alt=""></div>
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
