/**
 * A finger that taps twice means one thing: its second tap never hits what the first one brought on view. The bottom menu
 * and the frames belong to different pages, so all of them share one memory of the last tap.
 */
interface Taps {
  time: number;
  x: number;
  y: number;
  /** When something else came on view, in whatever page. */
  shown: number;
  /** The last tap was ignored. */
  ignored: boolean;
}
let taps: Taps = { time: 0, x: 0, y: 0, shown: 0, ignored: false };
/** Whether both halves of a double tap started the same thing here, and whether a screen has come of it. */
const here = { twice: false, opened: false };

const doubleTap = 300;
const patience = 1000;
const finger = 30;

export const cameOnView = () => {
  taps.shown = Date.now();
};
/** Answers false when the first half of a double tap has opened something already. */
export function mayOpen() {
  if (here.twice && here.opened) return false;
  here.opened = true;
  return true;
}

function watch(event: MouseEvent) {
  // A key presses buttons too.
  if (!event.detail) return;
  const time = Date.now();
  const { screenX: x, screenY: y } = event;
  // Phones don't count taps. Whoever waits for a slow reply taps again, and later.
  const again =
    event.detail > 1 ||
    ((event as PointerEvent).pointerType === 'touch' &&
      time - taps.time < patience &&
      Math.hypot(x - taps.x, y - taps.y) < finger);
  const ignored = again && time - taps.shown < (taps.ignored ? 2 : 1) * doubleTap;
  here.twice = again && taps.shown < taps.time;
  here.opened &&= here.twice;
  Object.assign(taps, { time, x, y, ignored });
  if (!ignored) return;
  event.preventDefault();
  event.stopPropagation();
}

/** `around` is what the page shares with those beside it. */
export function guardTaps(around: object) {
  const shared = around as { taps?: Taps };
  shared.taps ??= taps;
  taps = shared.taps;
  window.addEventListener('click', watch, { capture: true });
}
