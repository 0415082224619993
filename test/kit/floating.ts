/**
 * What lies over a screen without covering it: a message in its middle, a tip beside what it is about, a row's options;
 * and overlays that come in ways of their own. No screen of the app has them.
 */
import './floating.css';
import { html, render } from 'lit-html';
import { drawn, wait } from '../../client/kit/draw.ts';
import { prefersLessMotion } from '../../client/kit/motion.ts';
import { go, showMenu, showOverlay } from '../../client/kit/screens.ts';

/** Where the corner of a box comes to lie, beside what it belongs to. */
type Place = (box: DOMRect, beside: DOMRect) => [left: number, top: number];
const middle: Place = ({ width, height }, around) => [(around.width - width) / 2, (around.height - height) / 2];
/** Below what stands high in the window, above all else. */
const near: Place = ({ height }, { left, top, bottom }) => [left + 15, top < innerHeight / 4 ? bottom : top - height];
const before: Place = ({ width }, { left, top }) => [left - width - 5, top + 5];
const over: Place = ({ width, height }, { left, top, width: wide }) => [
  Math.min(Math.max(0, left + (wide - width) / 2), innerWidth - width),
  top - height - 10,
];

/** It goes with a tap elsewhere, and after its time. */
function float(text: string, place: Place, beside?: Element, time?: number) {
  const box = Object.assign(document.createElement('div'), { popover: 'auto', className: 'floating', role: 'status' });
  render(text, box);
  document.body.append(box);
  box.showPopover();
  const [left, top] = place(
    box.getBoundingClientRect(),
    beside?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight),
  );
  Object.assign(box.style, { left: `${left}px`, top: `${top}px` });
  box.addEventListener('toggle', ({ newState }) => newState === 'closed' && box.remove());
  if (time) void wait(time).then(() => box.remove());
}

const ways = {
  fade: { opacity: 0 },
  scale: { scale: 0.7, opacity: 0 },
  newspaper: { transform: 'scale(0) rotate(720deg)' },
  'slide-in-top': { translate: '0 -100vh' },
  'slide-in-left': { translate: '-100vw 0' },
  'slide-in-right': { translate: '100vw 0' },
  'slide-in-bottom': { translate: '0 100vh' },
  'expand-horiz': { scale: '0 1' },
  'expand-vert': { scale: '1 0' },
  'sticky-top': { translate: '0 -50vh', opacity: 0 },
  'sticky-bottom': { translate: '0 50vh', opacity: 0 },
  'rotate-top': { transform: 'perspective(60rem) translateY(-50%) rotateX(90deg)' },
  'rotate-bottom': { transform: 'perspective(60rem) translateY(50%) rotateX(-90deg)' },
  'elastic-flip': { transform: 'perspective(60rem) rotateY(90deg)', easing: 'cubic-bezier(0.3, 1.8, 0.6, 1)' },
  'bounce-zoom': { scale: 0, easing: 'cubic-bezier(0.3, 1.8, 0.6, 1)' },
} satisfies Record<string, Keyframe>;
async function showFrom(way: keyof typeof ways) {
  showOverlay(way, () => html`<p class="ask">${way}</p>`);
  await drawn();
  if (!prefersLessMotion()) document.querySelector('.panel')?.animate([ways[way], {}], 250);
}

const here = (event: Event) => event.currentTarget as Element;
export const openFloating = () =>
  go({
    title: 'Floating',
    view: () => html`<div class="form">
      <button class="main soft" @click=${(event: Event) => float('Below what stands high', near, here(event))}>Tip</button>
      <button class="main soft" @click=${() => float('Here for three seconds', middle, undefined, 3000)}>Message</button>
      <input aria-label="Field" @change=${(event: Event) => float('Can not be empty', over, here(event), 1500)}>
      <button class="main soft" @click=${() =>
        showMenu(
          (Object.keys(ways) as (keyof typeof ways)[]).map(label => ({ label, run: () => showFrom(label) })),
        )}>Dialog</button>
    </div>
    <ul class="list"><li class="row"><span class="text"><b>Row</b></span><button class="chip"
      @click=${(event: Event) => float('Edit', before, here(event))}>Options</button></li></ul>`,
  });
