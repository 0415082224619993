/**
 * Who closes the app, or opens another account, before a save was answered does not see how it ends. When this page is
 * opened again, it names the screens whose changes may not be saved. Their drafts are still there, and the server
 * stores them once, even if the first save went well.
 */
import { storage } from '../device/storage.ts';
import { account } from '../frame/session.ts';
import { isOnView, untilOnView } from './focus.ts';
import { say } from './messages.ts';
import { screensSaving } from './screens.ts';

/** `frame` is the id of the page's frame: every page names its own screens. */
export function tellUnanswered(frame: string) {
  const key = `unanswered ${account.id} ${frame}`;
  const names = storage.get(key);
  storage.remove(key);
  const tellNames = () => say(`Perhaps not saved: ${names}. What you wrote is still there.`);
  if (names) tellNames();
  // If another page is on view, the message comes again on this one, where the person can open the screens.
  if (names && !isOnView()) void untilOnView().then(tellNames);
  window.addEventListener('pagehide', () => {
    const saving = screensSaving();
    if (saving.length) storage.set(key, saving.join(', '));
  });
}
