/**
 * Tips and short messages that float over a screen, and overlays that appear with an effect. Only the page of
 * `npm run kit` shows them, no screen of the app.
 */
import './floating.css';
import { html, render } from 'lit-html';
import { drawn, wait } from '../../client/kit/draw.ts';
import { prefersLessMotion } from '../../client/kit/motion.ts';
import { go, showMenu, showOverlay } from '../../client/kit/screens.ts';

/** Returns the position of a box beside the element to which it belongs. */
type Position = (box: DOMRect, element: DOMRect) => [left: number, top: number];
const inMiddle: Position = (box, element) => [(element.width - box.width) / 2, (element.height - box.height) / 2];
/** Below an element near the top of the window, and above any other. */
const belowOrAbove: Position = (box, { left, top, bottom }) => [
  left + 15,
  top < innerHeight / 4 ? bottom : top - box.height,
];
const toTheLeft: Position = (box, { left, top }) => [left - box.width - 5, top + 5];
/** Above the middle of an element, but never beyond the edges of the window. */
const centredAbove: Position = (box, { left, top, width }) => {
  const centred = left + (width - box.width) / 2;
  const lastInWindow = innerWidth - box.width;
  return [Math.min(Math.max(0, centred), lastInWindow), top - box.height - 10];
};

interface FloatOptions {
  /** The element to which the text belongs. Without one, the text belongs to the whole window. */
  element?: Element;
  closesAfterMs?: number;
}
/** Shows a text until the person taps somewhere else. */
function float(text: string, position: Position, { element, closesAfterMs }: FloatOptions = {}) {
  const box = Object.assign(document.createElement('div'), { popover: 'auto', className: 'floating', role: 'status' });
  render(text, box);
  document.body.append(box);
  box.showPopover();
  const [left, top] = position(
    box.getBoundingClientRect(),
    element?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight),
  );
  Object.assign(box.style, { left: `${left}px`, top: `${top}px` });
  box.addEventListener('toggle', ({ newState }) => {
    if (newState === 'closed') box.remove();
  });
  if (closesAfterMs) void wait(closesAfterMs).then(() => box.remove());
}

/** How an overlay looks at the first moment of each effect. */
const effects = {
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
type Effect = keyof typeof effects;
async function showWithEffect(effect: Effect) {
  showOverlay(effect, () => html`<p class="ask">${effect}</p>`);
  await drawn();
  // The effect ends with the usual look of the overlay, for which the second keyframe is empty.
  if (!prefersLessMotion()) document.querySelector('.panel')?.animate([effects[effect], {}], 250);
}
const chooseEffect = () =>
  showMenu((Object.keys(effects) as Effect[]).map(label => ({ label, run: () => showWithEffect(label) })));

const tappedElement = (event: Event) => event.currentTarget as Element;
const showTip = (event: Event) => float('Below what stands high', belowOrAbove, { element: tappedElement(event) });
const showMessage = () => float('Here for three seconds', inMiddle, { closesAfterMs: 3000 });
const showProblem = (event: Event) =>
  float('Can not be empty', centredAbove, { element: tappedElement(event), closesAfterMs: 1500 });
const showRowOptions = (event: Event) => float('Edit', toTheLeft, { element: tappedElement(event) });
export const openFloating = () =>
  go({
    title: 'Floating',
    view: () => html`<div class="form">
      <button class="main soft" @click=${showTip}>Tip</button>
      <button class="main soft" @click=${showMessage}>Message</button>
      <input aria-label="Field" @change=${showProblem}>
      <button class="main soft" @click=${chooseEffect}>Dialog</button>
    </div>
    <ul class="list"><li class="row"><span class="text"><b>Row</b></span><button class="chip"
      @click=${showRowOptions}>Options</button></li></ul>`,
  });
