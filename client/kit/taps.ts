/**
 * A tap is meant for what stood there when the finger aimed: it never hits what has come on view since. Who taps twice, or
 * again because a reply is slow, comes down on the same place; who taps elsewhere has looked. The bottom menu and the
 * frames belong to different pages, so all of them share one memory of the last tap.
 */
import { drawNow, drawn } from './draw.ts';

interface Taps {
  /** The last tap: as the browser stamps and counts it, when the finger came down, where, on what, and what stood on that. */
  stamp: number;
  detail: number;
  time: number;
  x: number;
  y: number;
  on: Element | null;
  text: string;
  ignored: boolean;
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
  on: null,
  text: '',
  ignored: false,
  finger: undefined,
  shown: 0,
};

/** Nobody sees something new, understands it and taps it sooner. */
const aiming = 500;
/** Who goes back several screens need not look. */
const goingBack = 300;
/** Taps that follow each other like this are one burst. */
const burst = 400;
const sameFinger = 30;

/** What came on view is not drawn yet: what can be tapped may have gone. */
let undrawn = false;
export function cameOnView() {
  taps.shown = Date.now();
  undrawn = true;
  void drawn().then(() => {
    undrawn = false;
  });
}
function hasGone(on: Element | null) {
  if (!undrawn || !on) return false;
  drawNow();
  return !on.isConnected || !!on.closest('[inert]');
}
/** The last tap here was made once more before anything came of the first: what opens now may do so twice. */
let repeated = false;
export const isRepeated = () => repeated;
/** For what has to be loaded before it can cover the page: the second half of a double tap opens nothing. */
export function openingOnce(open: () => unknown) {
  let opening = false;
  return async () => {
    if (opening && repeated) return;
    opening = true;
    try {
      await open();
    } finally {
      opening = false;
    }
  };
}

const controlAt = (target: EventTarget | null) =>
  target instanceof Element ? (target.closest('button, a, select, summary, label') ?? target) : null;

function isMisplaced(event: MouseEvent, time: number, on: Element | null) {
  const { pointerType } = event as PointerEvent;
  const again =
    event.detail > 1 ||
    (pointerType === 'touch' && Math.hypot(event.screenX - taps.x, event.screenY - taps.y) < sameFinger);
  repeated = again && taps.shown < taps.time;
  // It came under the finger.
  if (taps.finger && time < taps.shown) return taps.finger.on !== on;
  const stoodThere = !taps.ignored && on === taps.on && on?.textContent === taps.text;
  if (!again || stoodThere) return false;
  const needed = on?.getAttribute('aria-label') === 'Back' ? goingBack : aiming;
  return time - taps.shown < (taps.ignored && time - taps.time < burst ? 2 : 1) * needed;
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
    const ignored = isMisplaced(event, time, on) || hasGone(on);
    Object.assign(taps, { stamp, detail, time, x, y, on, text: on?.textContent ?? '', ignored, finger: undefined });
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
  const down = ({ pointerType, isPrimary, target }: PointerEvent) => {
    if (isPrimary) taps.finger = pointerType === 'touch' ? { time: Date.now(), on: controlAt(target) } : undefined;
  };
  window.addEventListener('pointerdown', down, options);
  window.addEventListener('pointercancel', () => (taps.finger = undefined), options);
  window.addEventListener('click', watch, { capture: true });
}
