/**
 * Gives the focus back when its button has left the page. A screen reader would go on at the beginning of the page.
 *
 * - A list that reads its records again is drawn anew: the button of the same name gets the focus.
 * - A button such as "Submit" is gone after its work: the screen's heading gets the focus. So it does after "Remove", when
 *   other rows have a button "Remove" too: with the focus there, the next Enter would remove something else.
 */
import { afterDrawing } from './draw.ts';

/** The time that a list has to load again before the heading gets the focus. */
const waitMs = 1500;
const nameOf = (element: Element) => element.getAttribute('aria-label') ?? element.textContent;
const inScreen = (selector: string) => [
  ...document.querySelectorAll<HTMLElement>(`.screen:not(.covered, [inert]) ${selector}`),
];
/** The button that had the focus last. Undefined once something else was focused or tapped. */
let lastButton: HTMLButtonElement | undefined;
/** Whether other buttons of the screen had the same name when that button got the focus. */
let hasNamesakes = false;
let headingTimer: ReturnType<typeof setTimeout> | undefined;

/** Whether the button is gone, and nothing else on this page or another one has the focus since. */
const isFocusLost = () =>
  lastButton?.isConnected === false && document.hasFocus() && document.activeElement === document.body;
const namesakesOf = (button: Element) => {
  const name = nameOf(button);
  return inScreen('button').filter(other => other !== button && nameOf(other) === name);
};
function focusSameName() {
  if (!isFocusLost() || hasNamesakes) return;
  const [button, ...others] = namesakesOf(lastButton!);
  if (!others.length) button?.focus({ preventScroll: true });
}
function focusHeading() {
  headingTimer = undefined;
  if (isFocusLost()) inScreen('h1')[0]?.focus({ preventScroll: true });
  lastButton = undefined;
}

function noteButton(button?: HTMLButtonElement) {
  clearTimeout(headingTimer);
  headingTimer = undefined;
  lastButton = button;
  hasNamesakes = !!button && namesakesOf(button).length > 0;
}
export function keepFocus() {
  window.addEventListener('focusin', ({ target }) =>
    noteButton(target instanceof HTMLButtonElement ? target : undefined),
  );
  window.addEventListener('pointerdown', () => noteButton());
  afterDrawing(() => {
    if (lastButton?.isConnected !== false) return;
    // A screen that has just closed gives the focus to the button that had opened it. That comes first.
    setTimeout(focusSameName);
    headingTimer ??= setTimeout(focusHeading, waitMs);
  });
}
