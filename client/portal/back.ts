/**
 * The browser's back button goes back one screen in the portal. On the first screen it leaves the portal, as everywhere: a page
 * in the frame of an institute's site must not hold people there.
 */
const step = 'portal';
let isInside = () => false;
let goBack: () => unknown = () => {};

/** `inside`: whether there is a screen to go back to. `back`: goes there. */
export function leadBack(inside: () => boolean, back: () => unknown) {
  isInside = inside;
  goBack = back;
}
/** To be called after every step: the browser goes back within the page only where it has noted a step. */
export function keepStep() {
  if (isInside() && history.state !== step) history.pushState(step, '');
}
window.addEventListener('popstate', () => {
  if (!isInside()) return;
  // Noted at once: a form may ask whether to leave it, and the person may press back again.
  keepStep();
  void goBack();
});
