/** Screens are functions of state: what is mounted is drawn again whenever state may have changed. */
import { html, render, type TemplateResult } from 'lit-html';

type View = () => TemplateResult | undefined;
const mounted: { view: View; element: HTMLElement }[] = [];
/** Whether the page will be drawn after the running task. */
let isDue = false;
/** Functions that resolve the promises of `drawn()`. */
let waiting: (() => void)[] = [];

/** Draws a view into an element of the page, now and after every change of state. */
export function mount(element: HTMLElement, view: View) {
  mounted.push({ view, element });
  drawNow();
}

/**
 * Draws the page right after the running task, when the message arrives. A timer could be late in hidden windows, and
 * stands still in some tests.
 */
const afterTask = new MessageChannel();
afterTask.port1.onmessage = drawNow;
/** Draws the page after the running task. Several calls within one task draw it only once. */
export function redraw() {
  if (isDue) return;
  isDue = true;
  afterTask.port2.postMessage(0);
}
const followers: (() => void)[] = [];
/** Calls the function each time the page was drawn. */
export const afterDrawing = (follow: () => void) => followers.push(follow);
let drawing = false;
/**
 * Whether the page is being drawn at this moment. A value that is used meanwhile is one that the person sees, so
 * `reading.ts` reads it from the server again if it is old.
 */
export const isDrawing = () => drawing;
export function drawNow() {
  isDue = false;
  drawing = true;
  for (const { view, element } of mounted) {
    try {
      render(view(), element);
    } catch (error) {
      console.error(error);
      render(html`<p role="alert">This screen could not be shown.</p>`, element);
    }
  }
  drawing = false;
  const resolves = waiting;
  waiting = [];
  for (const resolve of resolves) resolve();
  for (const follow of followers) follow();
}
// Some state is in plain variables, for example in which field the person is writing. It changes with these events.
for (const type of ['click', 'input', 'change', 'submit', 'keydown', 'focusin', 'focusout'])
  window.addEventListener(type, redraw, { capture: true, passive: true });

/** Creates the state of a feature. The page is drawn again whenever one of its fields is set. */
export const store = <T extends object>(fields: T): T =>
  new Proxy(fields, {
    set(target, name, value) {
      redraw();
      return Reflect.set(target, name, value);
    },
  });

/** Resolves once the page shows the current state. Await it before you move the focus, scroll or measure. */
export const drawn = () =>
  new Promise<void>(resolve => {
    waiting.push(resolve);
    redraw();
  });

export const wait = (milliseconds: number) => new Promise<void>(resolve => setTimeout(resolve, milliseconds));
