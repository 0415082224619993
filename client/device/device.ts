/**
 * The phone's functions that the app uses. Those that a browser lacks do nothing. All code that uses
 * the device's own functions belongs in this folder.
 */
import * as keys from './keys.ts';
import { storage } from './storage.ts';

function deviceId() {
  let id = storage.readText(keys.device);
  if (!id) {
    id = crypto.randomUUID();
    storage.writeText(keys.device, id);
  }
  return id;
}

export const device = {
  info: {
    model: /(Firefox|Edg|Chrome|Safari)\/[\d.]+/.exec(navigator.userAgent)?.[0] ?? 'Browser',
    // Separately installed pages offer camera, recorder and documents only on Android, so this names an Android phone.
    platform: 'Android',
    version: '14',
    get uuid() {
      return deviceId();
    },
  },

  /**
   * Calls the handler for the browser's back button and for the Escape key. An extra entry in the window's history
   * keeps the back button from leaving the page.
   */
  onBack(handler: () => void) {
    const addStep = () => history.pushState('orvellium', '');
    if (history.state !== 'orvellium') addStep();
    window.addEventListener('popstate', () => {
      addStep();
      handler();
    });
    window.addEventListener('keydown', event => {
      if (event.key === 'Escape' && !event.defaultPrevented) handler();
    });
  },
  /** Calls the handler when the app is hidden (true) and when it is visible again (false). */
  onPause(handler: (paused: boolean) => void) {
    document.addEventListener('visibilitychange', () => handler(document.hidden));
  },

  setStatusBarColour(colour: string) {
    if (!CSS.supports('color', colour)) return;
    let meta = document.querySelector<HTMLMetaElement>('meta[name=theme-color]');
    if (!meta) {
      meta = document.createElement('meta');
      meta.name = 'theme-color';
      document.head.append(meta);
    }
    meta.content = colour;
  },

  /** Turns the screen of a phone or tablet. Has no effect on a computer. */
  lockOrientation(mode: 'landscape' | 'portrait') {
    const { orientation } = screen as unknown as { orientation?: { lock?(mode: string): Promise<void> } };
    orientation?.lock?.(mode).catch(() => {});
  },

  /** Opens an address outside the app. */
  openOutside(address: string) {
    window.open(address, '_blank', 'noopener');
  },

  /**
   * Opens a login address, which sets cookies. Returns all cookies and the text of the reply; undefined when the server
   * refuses the login. Throws when there is no answer.
   */
  async signInAt(address: string): Promise<{ cookies: string; text: string } | undefined> {
    const signal = AbortSignal.timeout(30_000);
    const answer = await fetch(address, { credentials: 'include', cache: 'no-store', signal });
    // A server that is just restarting has not refused the login.
    if (answer.status >= 502) throw new Error(`The server answered ${answer.status}`);
    return answer.ok ? { cookies: document.cookie, text: await answer.text() } : undefined;
  },

  exit() {
    window.close();
    // A script can't close a window that a person has opened. That window shows an empty page then.
    location.replace('about:blank');
  },
};
