/**
 * A tap is meant for what stood there when the finger aimed. Who taps twice, or again because a reply is slow, comes
 * down on the same place: that counts only on the control that the first tap hit, and never on what moved or opened
 * beneath. Who taps elsewhere has looked. The bottom menu and the frames belong to different pages, so all of them
 * share one memory of the last tap.
 */
import { isBack } from './back-button.ts';
import { drawNow } from './draw.ts';

interface Taps {
  /** The last tap: as the browser stamps and counts it, when the finger came down, where, and what became of it. */
  stamp: number;
  detail: number;
  time: number;
  x: number;
  y: number;
  ignored: boolean;
  /** The control of the last tap that counted, and what that was called: a row's element can pass to the next row. */
  on: Element | null;
  name: string | null;
  /** The finger that is down now. */
  finger: { time: number; on: Element | null } | undefined;
  /** When something else came on view, in whatever page. */
  shown: number;
}
let taps: Taps = {
  stamp: 0,
  detail: 0,
  time: 0,
  x: 0,
  y: 0,
  ignored: false,
  on: null,
  name: null,
  finger: undefined,
  shown: 0,
};

/** Nobody sees something new, understands it and taps it sooner. */
const aiming = 500;
/** Whoever goes back several screens taps the same arrow again, and need not look before. */
const goingBack = 300;
const sameFinger = 30;

export function noteViewChange() {
  taps.shown = Date.now();
}
/** The last tap here was made once more before anything came of the first: what opens now may do so twice. */
let repeated = false;
export const isRepeatedTap = () => repeated;

/** A busy phone hears of a tap late: what counts is when the finger came down, not when the page got round to it. */
const momentOf = ({ timeStamp }: Event) => Date.now() - Math.max(0, performance.now() - timeStamp);

const controlAt = (target: EventTarget | null) =>
  target instanceof Element ? (target.closest('button, a, select, summary, label') ?? target) : null;
const nameOf = (on: Element | null) => on?.getAttribute('aria-label') ?? null;

/** The first tap may have changed the page, and the browser aimed the second before that was drawn. */
function standsThere(on: Element | null, { clientX, clientY }: MouseEvent) {
  drawNow();
  return controlAt(document.elementFromPoint(clientX, clientY)) === on;
}
function isMisplaced(event: MouseEvent, time: number, on: Element | null) {
  const { pointerType } = event as PointerEvent;
  const again =
    event.detail > 1 ||
    (pointerType === 'touch' && Math.hypot(event.screenX - taps.x, event.screenY - taps.y) < sameFinger);
  repeated = again && taps.shown < taps.time;
  // A new screen came while the finger was down: the tap would press what nobody aimed at.
  if (taps.finger && time < taps.shown && taps.finger.on !== on) return true;
  if (!again) return false;
  if (!standsThere(on, event)) return true;
  if (on === taps.on && nameOf(on) === taps.name) return false;
  if (isBack(on)) return time - taps.shown < goingBack;
  return time - Math.max(taps.shown, taps.time) < aiming;
}
function watch(event: MouseEvent) {
  const { detail, timeStamp: stamp, screenX: x, screenY: y } = event;
  const isTouch = (event as PointerEvent).pointerType === 'touch';
  // A tap on a label is one on its box too. Both halves of a quick double tap can have one stamp as well.
  const isSame = stamp === taps.stamp && x === taps.x && y === taps.y && detail <= taps.detail;
  // Keys press buttons too, and so does what helps people who can't tap: no finger was there.
  if (!detail || (isTouch && !taps.finger && !isSame)) {
    repeated = false;
    return;
  }
  if (!isSame) {
    const time = taps.finger?.time ?? Date.now();
    const on = controlAt(event.target);
    const ignored = isMisplaced(event, time, on);
    Object.assign(taps, { stamp, detail, time, x, y, ignored, finger: undefined });
    if (!ignored) Object.assign(taps, { on, name: nameOf(on) });
  }
  if (!taps.ignored) return;
  event.preventDefault();
  event.stopPropagation();
}

/** `around` is what the page shares with those beside it. */
export function guardTaps(around: object) {
  const shared = around as { taps?: Taps };
  shared.taps ??= taps;
  taps = shared.taps;
  const options = { capture: true, passive: true };
  const down = (event: PointerEvent) => {
    if (!event.isPrimary) return;
    taps.finger = event.pointerType === 'touch' ? { time: momentOf(event), on: controlAt(event.target) } : undefined;
  };
  window.addEventListener('pointerdown', down, options);
  window.addEventListener(
    'pointercancel',
    () => {
      taps.finger = undefined;
    },
    options,
  );
  window.addEventListener('click', watch, { capture: true });
}
