/** Starts a module page in its frame: the kit's settings, the names the shell calls, the first screen. */
import { callQueue, offer } from '../frame/bridge.ts';
import { connection } from '../frame/server.ts';
import { shell, tell } from '../frame/shell.ts';
import { mountCover } from './ask.ts';
import { runWaitingWork } from './focus.ts';
import { scrollBehavior } from './motion.ts';
import { afterViewChange, handleAppBack, type Screen, showConfirm, startScreens } from './screens.ts';
import { type KitSettings, settings } from './settings.ts';
import { tellUnanswered } from './unanswered-saves.ts';

export interface PageStart extends Partial<KitSettings> {
  frame: string;
  item: string;
  home: Screen;
  /** Functions that push messages and others call by name. */
  callbacks?: Record<string, (list: unknown[]) => unknown>;
}

function toTop() {
  // A list can scroll within its screen.
  for (const part of document.querySelectorAll('.screen:not(.covered) :is(.body, .scroll)'))
    part.scrollTo({ top: 0, behavior: scrollBehavior() });
}

/** How browsers say that the file of a screen is not there: of a version that is gone, or without a connection. */
const notLoaded = /dynamically imported module|importing a module script/i;
/** A button whose screen can't be loaded would do nothing, however often it is tapped. */
async function offerRestart({ reason }: PromiseRejectionEvent) {
  if (!notLoaded.test(String(reason))) return;
  if (await showConfirm('This screen could not be loaded. Restart the app ?')) window.parent.location.reload();
}

export function startPage({ home, callbacks = {}, ...own }: PageStart) {
  Object.assign(settings, own);
  const nothing = () => {};
  Object.assign(window, {
    module: own.frame,
    callQueue,
    setFrameFocus() {
      afterViewChange();
      runWaitingWork();
    },
    unsetFrameFocus: nothing,
    resizeUpload: nothing,
    scrollPageTop: toTop,
  });
  Object.defineProperty(window, 'isInternet', { get: () => connection.online });
  offer({ handleAppBack, ...callbacks });
  startScreens(home);
  window.addEventListener('unhandledrejection', offerRestart);
  // The portal has no shell that would say so: its pages are as on a phone.
  if (WEB && shell.checkIfWeb?.()) void import('./desk.ts');
  tell('pageReady', own.frame);
  tellUnanswered(own.frame);
  const cover = document.createElement('div');
  document.body.append(cover);
  mountCover(cover, handleAppBack);
}
