/**
 * Starts the page of a module in its frame: sets up the kit and the functions that the shell calls, and draws the first
 * screen.
 */
import { callQueue, offer } from '../frame/bridge.ts';
import { connection } from '../frame/server.ts';
import { shell, tell } from '../frame/shell.ts';
import { drawn } from './draw.ts';
import { runWaitingWork } from './focus.ts';
import { afterViewChange, handleAppBack, type Screen, showConfirm, startScreens } from './screens.ts';
import { type KitSettings, settings } from './settings.ts';
import { scrollToTop } from './sight.ts';
import { tellUnanswered } from './unanswered-saves.ts';
import { mountCover } from './waiting.ts';

export interface PageStart extends Partial<KitSettings> {
  // Every page has to set these two of the `KitSettings`: the id of its frame, and its item in the bottom menu.
  frame: string;
  menuItem: string;
  /** The first screen. */
  home: Screen;
  /** Functions that the shell calls by their names, for example when a push message has arrived. */
  callbacks?: Record<string, (args: unknown[]) => unknown>;
  /** Called each time the shell shows this page, as after a visit to another module. */
  whenShown?(): unknown;
}

/** Browsers use these words when the file of a screen can't be loaded, as after an update or without a connection. */
const fileNotLoaded = /dynamically imported module|importing a module script/i;
/**
 * Offers a restart when a screen can't be loaded. Otherwise the button that opens the screen would just do nothing.
 */
async function offerRestart({ reason }: PromiseRejectionEvent) {
  if (!fileNotLoaded.test(String(reason))) return;
  // Without a connection, a restart of the web edition would end on an error page of the browser. Once the connection is
  // back, the button opens its screen.
  if (WEB && !(await connection.check())) return tell('showNoInternet');
  if (await showConfirm('This screen could not be loaded. Restart the app ?')) window.parent.location.reload();
}

/**
 * Has to be called when a module's page has the server's data, or knows that there is none. In the web edition the other
 * modules wait until the first page shows them.
 */
export async function tellFilled() {
  if (!WEB) return;
  await drawn();
  tell('pageFilled', settings.frame);
}

export function startPage({ home, callbacks = {}, whenShown, ...kitSettings }: PageStart) {
  Object.assign(settings, kitSettings);
  /** The shell calls some functions on every page, also where a page has nothing to do then. */
  const doNothing = () => {};
  // The shell and separately installed pages find these in the page's window by their names.
  Object.assign(window, {
    module: kitSettings.frame,
    callQueue,
    setFrameFocus() {
      afterViewChange();
      runWaitingWork();
      void whenShown?.();
    },
    unsetFrameFocus: doNothing,
    resizeUpload: doNothing,
    scrollPageTop: scrollToTop,
  });
  Object.defineProperty(window, 'isInternet', { get: () => connection.online });
  offer({ handleAppBack, ...callbacks });
  startScreens(home);
  window.addEventListener('unhandledrejection', offerRestart);
  // The portal has no shell: its pages look as on a phone.
  if (WEB && shell.checkIfWeb?.()) void import('./desk.ts');
  tell('pageReady', kitSettings.frame);
  tellUnanswered(kitSettings.frame);
  // While the page waits for an answer, this element lies over it and catches the taps.
  const cover = document.createElement('div');
  document.body.append(cover);
  mountCover(cover, handleAppBack);
}
