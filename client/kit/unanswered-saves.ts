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

/** Under which key the titles of the screens are stored, and what the person reads after them. */
const kinds = [
  { losesEntry: false, key: 'unanswered', advice: 'What you wrote is still there.' },
  { losesEntry: true, key: 'unanswered without draft', advice: 'Please look whether your changes are there.' },
];

/** `frame` is the id of the page's frame: every page names its own screens. */
export function tellUnanswered(frame: string) {
  const keyOf = ({ key }: (typeof kinds)[number]) => `${key} ${account.id} ${frame}`;
  const message = kinds
    .map(kind => {
      const titles = storage.get(keyOf(kind));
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
      if (titles.size) storage.set(keyOf(kind), [...titles].join(', '));
    }
  });
}
