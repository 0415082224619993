/**
 * Ignores taps that hit something else than the person aimed at. People who tap twice, or again because a reply is
 * slow, hit the same place. The second tap counts only on the control that the first one hit, and not on what has moved
 * or opened there since. A tap on another place always counts. The bottom menu and the frames are different pages, so
 * all pages share one memory of the last tap.
 */
import { isBack } from './back-button.ts';
import { drawNow } from './draw.ts';

/**
 * Modules are updated one by one, so pages of different versions can share this record. Its fields have to keep their
 * names and meanings.
 */
interface Taps {
  /** The browser's time stamp of the last tap. */
  stamp: number;
  /** The browser's count of quick taps: 2 for the second one of a double tap. */
  detail: number;
  /** When the finger of the last tap came down. */
  time: number;
  /** Where on the device's screen the last tap was. */
  x: number;
  y: number;
  /** Whether the last tap was ignored. */
  ignored: boolean;
  /** The control of the last tap that counted. */
  on: Element | null;
  /** The name that this control had then. Its element can show another row by now. */
  name: string | null;
  /** The finger that is down now, and the control under it. */
  finger: { time: number; on: Element | null } | undefined;
  /** When something new came on view, in any of the pages. */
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

/** People need at least this long to see something new, understand it and tap it. */
const aimingMs = 500;
/** The back button takes the next tap sooner: people who go back by several screens tap it again without looking. */
const aimingBackMs = 300;
/** Two taps within this distance are on the same place. */
const samePlacePixels = 30;

/** Called when something new has come on view. */
export function noteViewChange() {
  taps.shown = Date.now();
}
/** Whether the last tap hit the same place as the one before, and nothing new came on view between the two. */
let repeated = false;
export const isRepeatedTap = () => repeated;

/**
 * The time of an event by the device's clock. A busy phone delivers an event late, so `Date.now()` alone is not enough.
 */
const momentOf = ({ timeStamp }: Event) => Date.now() - Math.max(0, performance.now() - timeStamp);

const controlAt = (target: EventTarget | null) =>
  target instanceof Element ? (target.closest('button, a, select, summary, label') ?? target) : null;
const nameOf = (control: Element | null) => control?.getAttribute('aria-label') ?? null;

/** Whether the control still lies under the tap once the changes of the tap before are drawn. */
function isStillThere(control: Element | null, { clientX, clientY }: MouseEvent) {
  drawNow();
  return controlAt(document.elementFromPoint(clientX, clientY)) === control;
}
const isTouch = (event: MouseEvent) => (event as PointerEvent).pointerType === 'touch';
/** Whether the tap hits the same place as the last one. */
function isAtSamePlace(event: MouseEvent) {
  if (event.detail > 1) return true;
  return isTouch(event) && Math.hypot(event.screenX - taps.x, event.screenY - taps.y) < samePlacePixels;
}
/** Whether the tap hits something else than the person aimed at. */
function isMisplaced(event: MouseEvent, time: number, control: Element | null) {
  // If something new came on view while the finger was down, the tap would press that.
  if (taps.finger && time < taps.shown && taps.finger.on !== control) return true;
  if (!isAtSamePlace(event)) return false;
  if (!isStillThere(control, event)) return true;
  const isSameControl = control === taps.on && nameOf(control) === taps.name;
  if (isSameControl) return false;
  // Another control lies there now. The tap counts only if the person had the time to see that control. Whoever taps
  // again at once has not looked.
  if (isBack(control)) return time - taps.shown < aimingBackMs;
  return time - Math.max(taps.shown, taps.time) < aimingMs;
}
/**
 * Whether a click belongs to the last tap: after a tap on a label, the browser sends a second click, for the label's
 * box. The two taps of a double tap can have the same stamp too, but the second one has a higher `detail`.
 */
const isOfLastTap = ({ timeStamp, screenX, screenY, detail }: MouseEvent) =>
  timeStamp === taps.stamp && screenX === taps.x && screenY === taps.y && detail <= taps.detail;
/** Remembers a new tap, and whether it is ignored. */
function noteTap(event: MouseEvent) {
  const { detail, timeStamp: stamp, screenX: x, screenY: y } = event;
  const time = taps.finger?.time ?? Date.now();
  const control = controlAt(event.target);
  repeated = isAtSamePlace(event) && taps.shown < taps.time;
  const ignored = isMisplaced(event, time, control);
  Object.assign(taps, { stamp, detail, time, x, y, ignored, finger: undefined });
  if (!ignored) Object.assign(taps, { on: control, name: nameOf(control) });
}
function checkClick(event: MouseEvent) {
  const isNewTap = !isOfLastTap(event);
  const isByKey = event.detail === 0;
  // Assistive software sends the click of a touch, but no finger came down before.
  const isBySoftware = isNewTap && isTouch(event) && !taps.finger;
  // These clicks always count.
  if (isByKey || isBySoftware) {
    repeated = false;
    return;
  }
  if (isNewTap) noteTap(event);
  if (!taps.ignored) return;
  event.preventDefault();
  event.stopPropagation();
}

/** Starts to check the taps of this page. All pages keep the last tap in the field `taps` of `sharedObject`. */
export function guardTaps(sharedObject: object) {
  const shared = sharedObject as { taps?: Taps };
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
  window.addEventListener('click', checkClick, { capture: true });
}
