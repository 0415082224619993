/**
 * Who opens another account, or closes the app, before a save was answered, is told of it on the way back. What was
 * written there is kept as a draft; saving it again stores it once.
 */
import { storage } from '../device/storage.ts';
import { account } from '../frame/session.ts';
import { isOnView, untilOnView } from './focus.ts';
import { say } from './messages.ts';
import { screensSaving } from './screens.ts';

/** `frame` is the page's: each tells of its own screens. */
export function tellUnanswered(frame: string) {
  const key = `unanswered ${account.id} ${frame}`;
  const names = storage.get(key);
  storage.remove(key);
  const tellNames = () => say(`Perhaps not saved: ${names}. What you wrote is still there.`);
  if (names) tellNames();
  // Another page was on view: the person is told again where the screen can be opened.
  if (names && !isOnView()) void untilOnView().then(tellNames);
  window.addEventListener('pagehide', () => {
    const saving = screensSaving();
    if (saving.length) storage.set(key, saving.join(', '));
  });
}
