/**
 * Who closes the app, or opens another account, before a save was answered does not see how it ends. When this page is
 * opened again, it names the screens whose changes may not be saved, and says whether their drafts are still there. The
 * server stores a draft once, even if it is sent again after a first save that went well.
 */
import { storage } from '../device/storage.ts';
import { account } from '../frame/session.ts';
import { isOnView, untilOnView } from './focus.ts';
import { say } from './messages.ts';
import { screensSaving } from './screens.ts';

/** `frame` is the id of the page's frame: every page names its own screens. */
export function tellUnanswered(frame: string) {
  const draftsKey = `unanswered ${account.id} ${frame}`;
  const lostKey = `unanswered without draft ${account.id} ${frame}`;
  const drafts = storage.get(draftsKey);
  const lost = storage.get(lostKey);
  storage.remove(draftsKey);
  storage.remove(lostKey);
  const lines = [
    drafts && `Perhaps not saved: ${drafts}. What you wrote is still there.`,
    lost && `Perhaps not saved: ${lost}. Please look whether your changes are there.`,
  ];
  const message = lines.filter(Boolean).join(' ');
  if (message) say(message);
  // While another page is on view, the named screens can't be opened. So the message comes again once this page is on
  // view.
  if (message && !isOnView()) void untilOnView().then(() => say(message));
  window.addEventListener('pagehide', () => {
    const titlesOf = (losesEntry: boolean) =>
      screensSaving()
        .filter(screen => screen.losesEntry === losesEntry)
        .map(({ title }) => title)
        .join(', ');
    if (titlesOf(false)) storage.set(draftsKey, titlesOf(false));
    if (titlesOf(true)) storage.set(lostKey, titlesOf(true));
  });
}
