/**
 * The browser's way back leads back in the portal. From where somebody began it leaves it, as everywhere: a page in the
 * frame of another site holds nobody there.
 */
const step = 'portal';
let isInside = () => false;
let goBack: () => unknown = () => {};

/** `inside` tells whether there is something to go back to, `back` does. */
export function leadBack(inside: () => boolean, back: () => unknown) {
  isInside = inside;
  goBack = back;
}
/** After every step: the browser has one to take back while there is one here. */
export function keepStep() {
  if (isInside() && history.state !== step) history.pushState(step, '');
}
window.addEventListener('popstate', () => {
  if (!isInside()) return;
  // At once: whoever is asked whether to leave a form can press it again.
  keepStep();
  void goBack();
});
