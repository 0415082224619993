/**
 * Makes the browser's back button go back one screen in the portal. On the first screen the button leaves the portal:
 * an institute's site can show the portal in a frame, and people must be able to go back to the page before.
 */

/** The `history.state` of the entries that this page has added to the browser's history. */
const historyMark = 'portal';
let canGoBack = () => false;
let goBack: () => unknown = () => {};

/** `hasScreenBefore` says whether there is a screen to go back to, and `goToScreenBefore` goes there. */
export function connectBackButton(hasScreenBefore: () => boolean, goToScreenBefore: () => unknown) {
  canGoBack = hasScreenBefore;
  goBack = goToScreenBefore;
}
/**
 * Has to be called after each change of screens. The back button then removes the added entry and stays on this page.
 * One entry is enough, because the listener below adds another after each press.
 */
export function addHistoryEntry() {
  if (canGoBack() && history.state !== historyMark) history.pushState(historyMark, '');
}
/**
 * Once a second screen was open, the browser's history has three entries: the page before, the portal, and the added one.
 * People are at the added one. The back button leads from there to the entry of the portal, which shows the same page.
 */
window.addEventListener('popstate', () => {
  if (canGoBack()) {
    // A new entry is added before `goBack`, because a form may ask whether to leave it, and people may then press the
    // button again.
    addHistoryEntry();
    void goBack();
    return;
  }
  // On the first screen people want to leave, so the page goes on to the page before. But when they are at the added entry
  // now, they have pressed the forward button, and stay.
  const isAtAddedEntry = history.state === historyMark;
  if (!isAtAddedEntry) history.back();
});
