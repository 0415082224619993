/** Screens are functions of state: what is mounted is drawn again whenever state may have changed. */
import { html, render, type TemplateResult } from 'lit-html';

type View = () => TemplateResult | undefined;
const mounted: { view: View; place: HTMLElement }[] = [];
let due = false;
let waiting: (() => void)[] = [];

/** Keeps a place of the page drawn from now on. */
export function mount(place: HTMLElement, view: View) {
  mounted.push({ view, place });
  drawNow();
}

/**
 * Asks for a drawing after the running task; many wishes make one drawing. A message, not a timer: it also comes in
 * hidden windows and under a stopped test clock.
 */
const soon = new MessageChannel();
soon.port1.onmessage = drawNow;
export function redraw() {
  if (due) return;
  due = true;
  soon.port2.postMessage(0);
}
let drawing = false;
/** Whether it is a drawing that asks: then what it asks for is on view. */
export const isDrawing = () => drawing;
export function drawNow() {
  due = false;
  drawing = true;
  for (const { view, place } of mounted) {
    try {
      render(view(), place);
    } catch (error) {
      console.error(error);
      render(html`<p role="alert">This screen could not be shown.</p>`, place);
    }
  }
  drawing = false;
  const done = waiting;
  waiting = [];
  for (const tell of done) tell();
}
for (const type of ['click', 'input', 'change', 'submit', 'keydown', 'focusin', 'focusout'])
  window.addEventListener(type, redraw, { capture: true, passive: true });

/** A feature's state: giving one of its fields a value draws again, whatever was awaited before. */
export const store = <T extends object>(fields: T): T =>
  new Proxy(fields, {
    set(on, name, value) {
      redraw();
      return Reflect.set(on, name, value);
    },
  });

/** Settles when the page shows the state as it is now: for focus, scrolling and measuring. */
export const drawn = () =>
  new Promise<void>(done => {
    waiting.push(done);
    redraw();
  });

export const wait = (milliseconds: number) => new Promise<void>(done => setTimeout(done, milliseconds));
