/** Colours a drawing with crayons. What is on the paper is kept after every stroke. */
import '../../kit/page.css';
import './worksheets.css';
import { html } from 'lit-html';
import { rows, sql } from '../../kit/cache.ts';
import { drawn, store } from '../../kit/draw.ts';
import { icon } from '../../kit/icons.ts';
import './drawings.ts';
import { asked, isHomework, openPage, tell, tellChat, workKey } from './page.ts';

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
const state = store({ crayon: 'Red' as keyof typeof crayons });
const canvas = () => document.querySelector('canvas')!;
const paper = () => canvas().getContext('2d')!;

/** Wax stays on the paper in grains. */
const width = 13;
function rub(x: number, y: number) {
  const context = paper();
  context.fillStyle = crayons[state.crayon];
  for (let grain = 0; grain < 60; grain++) {
    const [turn, far] = [Math.random() * 2 * Math.PI, Math.sqrt(Math.random()) * width];
    context.fillRect(x + Math.cos(turn) * far, y + Math.sin(turn) * far, 2, 2);
  }
}
let last: { x: number; y: number } | undefined;
function draw(event: PointerEvent) {
  const { left, top, width: shown } = canvas().getBoundingClientRect();
  const to = { x: ((event.clientX - left) * size) / shown, y: ((event.clientY - top) * size) / shown };
  const from = last ?? to;
  const steps = Math.max(1, Math.ceil(Math.hypot(to.x - from.x, to.y - from.y) / 4));
  for (let step = 1; step <= steps; step++)
    rub(from.x + ((to.x - from.x) * step) / steps, from.y + ((to.y - from.y) * step) / steps);
  last = to;
}
function begin(event: PointerEvent) {
  canvas().setPointerCapture(event.pointerId);
  last = undefined;
  draw(event);
}
const end = () => {
  if (last) void keep();
  last = undefined;
};

const table = { sql: 'CREATE TABLE IF NOT EXISTS colordb(TID char(50) primary key, DTA text)' };
async function keep() {
  if (!isHomework) return;
  const data = canvas().toDataURL('image/jpeg', 0.6);
  await sql([table, { sql: 'INSERT OR REPLACE INTO colordb(TID, DTA) VALUES(?, ?)', values: [workKey, data] }]);
  tellChat();
}
function clear() {
  paper().fillStyle = '#fff';
  paper().fillRect(0, 0, size, size);
}
async function restore() {
  await drawn();
  clear();
  if (!isHomework) return;
  await sql([table]);
  const [found] = await rows<{ DTA: string }>('SELECT DTA FROM colordb WHERE TID=?', workKey);
  if (!found) return;
  const before = new Image();
  before.src = found.DTA;
  await before.decode().catch(() => {});
  paper().drawImage(before, 0, 0, size, size);
}

openPage({
  frame: 'WsWorkbook',
  title: 'Colour the picture',
  back: () => tell('showSubject'),
  view: () => html`
    <div class="paper"><canvas width=${size} height=${size} aria-label="Paper" @pointerdown=${begin}
      @pointermove=${(event: PointerEvent) => last && draw(event)} @pointerup=${end} @pointercancel=${end}></canvas>
      <img src="images/drawing/${window.colordbarr?.[asked('cat')]?.i}.png" alt=""></div>
    <div class="crayons" role="radiogroup" aria-label="Crayons">${(
      Object.keys(crayons) as (keyof typeof crayons)[]
    ).map(
      name => html`<button role="radio" aria-checked=${name === state.crayon} aria-label=${name}
        style="--crayon:${crayons[name]}" @click=${() => {
          state.crayon = name;
        }}>${name === state.crayon ? icon('check') : ''}</button>`,
    )}</div>`,
});
void restore();
tell('showWorkSheet');
