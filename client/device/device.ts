/**
 * What the app uses of the phone beside files and database. This is the browser's version: functions for which a
 * browser has no means do nothing. Modules reach the device through this folder alone.
 */
import * as keys from './keys.ts';
import { storage } from './storage.ts';

function deviceId() {
  let id = storage.get(keys.device);
  if (!id) {
    id = crypto.randomUUID();
    storage.set(keys.device, id);
  }
  return id;
}

export const device = {
  info: {
    model: /(Firefox|Edg|Chrome|Safari)\/[\d.]+/.exec(navigator.userAgent)?.[0] ?? 'Browser',
    // Pages ask for this name before they offer camera, recorder and documents.
    platform: 'Android',
    version: '14',
    get uuid() {
      return deviceId();
    },
  },

  /**
   * Calls the handler for the back key. A browser would leave the page: an extra step in its history is left instead.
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
  onPause(handler: (paused: boolean) => void) {
    document.addEventListener('visibilitychange', () => handler(document.hidden));
  },

  setStatusBar(colour: string) {
    if (!CSS.supports('color', colour)) return;
    let meta = document.querySelector<HTMLMetaElement>('meta[name=theme-color]');
    if (!meta) {
      meta = document.createElement('meta');
      meta.name = 'theme-color';
      document.head.append(meta);
    }
    meta.content = colour;
  },

  /** Only phones and tablets turn; a window stays as it is. */
  lockOrientation(mode: 'landscape' | 'portrait') {
    const { orientation } = screen as unknown as { orientation?: { lock?(mode: string): Promise<void> } };
    orientation?.lock?.(mode).catch(() => {});
  },

  /** Opens an address outside the app. */
  openOutside(address: string) {
    window.open(address, '_blank', 'noopener');
  },

  /** Asks a login address, which sets cookies. Answers these and the text, or nothing when the server refuses. */
  async signInAt(address: string): Promise<{ cookies: string; text: string } | undefined> {
    const signal = AbortSignal.timeout(30_000);
    const answer = await fetch(address, { credentials: 'include', cache: 'no-store', signal });
    return answer.ok ? { cookies: document.cookie, text: await answer.text() } : undefined;
  },

  exit() {
    window.close();
    // A window that the person opened can't close itself.
    location.replace('about:blank');
  },
};
