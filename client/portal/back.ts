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
window.addEventListener('popstate', () => {
  if (!canGoBack()) {
    // On the first screen, the press has only removed the entry that was added for a later screen. A second step back
    // leaves the portal. After a press on the forward button, the entry is there again and people stay.
    const isEntryRemoved = history.state !== historyMark;
    if (isEntryRemoved) history.back();
    return;
  }
  // The press has removed the entry from the history. A new one is added before `goBack`, because a form may ask
  // whether to leave it, and people may then press the button again.
  addHistoryEntry();
  void goBack();
});
