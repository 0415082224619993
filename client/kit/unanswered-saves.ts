/**
 * Somebody who closes the app or opens another account while a save is running doesn't see how the save ends. When the
 * page is opened again, it names the screens whose changes may not be saved, and says whether their drafts are still
 * there. People can safely save such a draft again: if the first save went well, the server ignores the second one.
 */
import { storage } from '../device/storage.ts';
import { account } from '../frame/session.ts';
import { isOnView, untilOnView } from './focus.ts';
import { say } from './messages.ts';
import { screensSaving } from './screens.ts';

/** Screens that keep a draft, and screens that lose what was entered. The person reads their titles and the advice. */
const kinds = [
  { losesEntry: false, keyPrefix: 'unanswered', advice: 'What you wrote is still there.' },
  { losesEntry: true, keyPrefix: 'unanswered without draft', advice: 'Please look whether your changes are there.' },
];

/** `frame` is the id of the page's frame: every page names its own screens. */
export function tellUnanswered(frame: string) {
  const keyOf = ({ keyPrefix }: (typeof kinds)[number]) => `${keyPrefix} ${account.id} ${frame}`;
  const message = kinds
    .map(kind => {
      const titles = storage.readText(keyOf(kind));
      storage.remove(keyOf(kind));
      return titles && `Perhaps not saved: ${titles}. ${kind.advice}`;
    })
    .filter(Boolean)
    .join(' ');
  if (message) say(message);
  // While another page is on view, the named screens can't be opened. So the message comes again once this page is on
  // view.
  if (message && !isOnView()) void untilOnView().then(() => say(message));
  window.addEventListener('pagehide', () => {
    const saving = screensSaving();
    for (const kind of kinds) {
      // The same screen can have been left several times.
      const titles = new Set(saving.filter(screen => screen.losesEntry === kind.losesEntry).map(({ title }) => title));
      if (titles.size) storage.writeText(keyOf(kind), [...titles].join(', '));
    }
  });
}
